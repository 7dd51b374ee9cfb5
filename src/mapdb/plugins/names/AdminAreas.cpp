#include <algorithm>
#include <set>

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/EnumTrie.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/text/Query.h"

// The places of admin features in several languages: as texts, or as numbers in shared lists.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Family, typename Common = NoCommonData>
class AdminAreaValue : public AttrValueOf<Value, Family, Common> {
 public:
  void Clear() { areas_.Clear(); }
  uint32_t GetLangTagList(const LangTag** tags) const override {
    return static_cast<uint32_t>(areas_.GetLangTagList(tags));
  }
  uint32_t GetAdminArea(const LangTag* tag, const AdminArea** areas) const override {
    return static_cast<uint32_t>(areas_.GetAdminArea(tag, areas));
  }

 protected:
  RoadAdmin areas_;
};

// The length of the texts, then the texts.
class AdminAreaStd : public AdminAreaValue<AdminAreaStd, AttrAdminArea> {
 public:
  static constexpr AttrEncoding attrEncoding{"AdminArea", 0x3000001, "admin area", true};

  static bool Walk(const Context&, BitSpan& bits, AdminAreaStd* value) {
    const uint32_t length = bits.read(16);
    BitSpan texts = bits.sub(size_t{length} * 8);
    if (length == 0) return false;
    while (value && texts.left() > 0) {
      AdminArea area;
      if (!area.FromString(ReadZeroEnded(texts))) return false;
      value->areas_.AddAdminArea(area);
    }
    return true;
  }
};

// States and cities carry the number by which searches find them in two bytes behind the name.
class AdminAreaNames : public ReadOnlyCommonData {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    countries_ = ReadSortedTexts<std::string>(in);
    languages_ = ReadSortedTexts<LangTag>(in);
    if (!LoadTries(in, states_) || !LoadOptional(in, cities_) || !LoadOptional(in, subCities_))
      return -1;
    return static_cast<int32_t>(in.position() - offset);
  }

  std::string GetCountry(uint32_t number) const {
    return number < countries_.size() ? countries_[number] : "";
  }
  LangTag GetLanguage(uint32_t number) const {
    return number < languages_.size() ? languages_[number] : "";
  }
  std::string GetStateStringByIndex(uint32_t country, uint32_t state) const {
    constexpr uint32_t noState = 1023;
    std::string name;
    if (state != noState) states_.GetStringByKey(country, state, name);
    return WithoutNumber(std::move(name));
  }
  std::string GetCityStringByIndex(uint32_t city) const {
    return WithoutNumber(EnumTrieSearcher(cities_.trie).GetStringFromId(city));
  }
  std::string GetSubCityStringByIndex(uint32_t subCity) const {
    return EnumTrieSearcher(subCities_.trie).GetStringFromId(subCity);
  }

  bool KeysForQuery(const char* pattern, AttrKeys& keys) const;

 private:
  static constexpr size_t numberSize = 2;
  using Numbers = std::set<uint8_t>;

  static std::string WithoutNumber(std::string name) {
    name.resize(name.size() - std::min(name.size(), numberSize));
    return name;
  }
  static bool LoadOptional(StreamCursor& in, StoredTrie<BinEnumTrie>& trie) {
    StreamCursor size = in;
    if (size.read<uint32_t>() != 0 || size.failed()) return trie.Load(in);
    trie.trie = {};
    in.skip(sizeof(uint32_t));
    return true;
  }

  // The numbers of the names that begin with the text, or, if exact, are the text. An empty text is
  // no exact name.
  static Numbers FindNumbers(const BinEnumTrie* names, const std::string& text, bool isExact);

  std::vector<std::string> countries_;
  std::vector<LangTag> languages_;
  MultiLzTrieSearch states_;  // by country
  StoredTrie<BinEnumTrie> cities_, subCities_;
};

AdminAreaNames::Numbers AdminAreaNames::FindNumbers(const BinEnumTrie* names,
                                                    const std::string& text, bool isExact) {
  Numbers numbers;
  if (!names || (isExact && text.empty())) return numbers;
  const EnumTrieSearcher searcher(*names);
  const std::string letters = LettersOf(text);
  std::vector<uint32_t> ids;
  searcher.GetCasePrefixIDs(text, ids);
  for (const uint32_t id : ids) {
    const std::string name = searcher.GetStringFromId(id);
    if (name.size() >= numberSize && (!isExact || LettersOf(WithoutNumber(name)) == letters))
      numbers.insert(static_cast<uint8_t>(name.back()));
  }
  return numbers;
}

bool AdminAreaNames::KeysForQuery(const char* pattern, AttrKeys& keys) const {
  constexpr unsigned countryShift = 27, stateShift = 18;
  CityQuery query(QueryType::Exact);
  if (!query.ParseQuery(pattern)) return true;
  const Admin& names = query.admin;
  if (names.GetCountry().empty()) {
    for (uint32_t i = 0; i < countries_.size(); ++i)
      if (!keys.add(i << countryShift)) break;
    return true;
  }
  const auto found = std::lower_bound(countries_.begin(), countries_.end(), names.GetCountry());
  if (found == countries_.end() || *found != names.GetCountry()) return true;
  const auto country = static_cast<uint32_t>(found - countries_.begin());

  const bool isExact = query.type == QueryType::Exact, isPrefix = query.type == QueryType::Prefix;
  const std::string &state = names.GetState(), &city = names.GetCity();
  Numbers states{0}, cities{0};
  if (!isPrefix || !state.empty() || city.empty())
    states = FindNumbers(states_.InitTrie(country), state, isExact);
  if (!isPrefix || !city.empty()) {
    cities.clear();
    for (const uint8_t number : FindNumbers(&cities_.trie, city, isExact))
      cities.insert(number / 5);
  }
  for (const uint32_t stateNumber : states)
    for (const uint32_t cityNumber : cities)
      if (!keys.add(country << countryShift | stateNumber << stateShift | cityNumber)) return true;
  return true;
}

class MultiLangAdminSection
    : public AdminAreaValue<MultiLangAdminSection, AttrIndexedAdminArea, AdminAreaNames> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiLangAdmin", 0x3000101, "Multi Lang Admin", true};

  static bool Walk(const Context& context, BitSpan& bits, MultiLangAdminSection* value) {
    constexpr size_t recordBits = 64;
    const AdminAreaNames& names = context.common;
    const uint32_t key = bits.read(32), count = bits.read(8);
    bits.skip(8);
    const uint32_t country = bits.read(8);
    bits.skip(8);
    if (!value) return bits.skip(count * recordBits);
    value->key_ = key;
    for (uint32_t i = 0; i < count && !bits.failed(); ++i) {
      const uint32_t subCity = bits.read(32), city = bits.read(16), state = bits.read(10);
      value->areas_.AddAdminArea(
          {names.GetCountry(country), names.GetStateStringByIndex(country, state),
           names.GetCityStringByIndex(city), names.GetSubCityStringByIndex(subCity),
           names.GetLanguage(bits.read(6)).GetTag()});
    }
    return true;
  }
  void Clear() {
    AdminAreaValue::Clear();
    key_ = 0;
  }
  uint32_t GetAdminKey() const override { return key_; }

  uint32_t FromFeature(const FeatureId& feature) override {
    AttrAdminArea* other = nullptr;
    if (FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_ADMIN_INFO, other) != 0)
      return ResultCode::unreadable;
    const AdminArea* areas = nullptr;
    const uint32_t count = other->GetAdminArea(nullptr, &areas);
    RoadAdmin copy;
    std::for_each(areas, areas + count, [&](const AdminArea& area) { copy.AddAdminArea(area); });
    areas_ = std::move(copy);
    return 0;
  }
  bool FromPlomb(const char*, size_t) override { return true; }

 private:
  uint32_t key_ = 0;
};

}  // namespace

std::vector<RegisterAttrImpl> AdminAreaPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AdminAreaStd>>(),
          RegisterAttrImpl::Of<AttrImpl<MultiLangAdminSection>>()};
}

}  // namespace Qz::MapDb
