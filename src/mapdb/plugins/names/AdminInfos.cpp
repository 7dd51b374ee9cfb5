/*
 * Reads, writes and searches the administrative places of features. Two stored forms hold the text
 * itself and parse it into Admin entries; two others hold a 32-bit key, which AdminNames splits by
 * a KeyLayout and turns back into names. AdminNames must be loaded before a key can be resolved,
 * and values reach it through the context rather than owning it. It also works the other way, from
 * the text of a query to the keys to look for. AdminInfoValue keeps the text and the entries
 * behind the getters for all four forms.
 */
#include <algorithm>
#include <set>

#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/EnumTrie.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/text/AdminAreaInfoHelper.h"
#include "mapdb/text/Query.h"

// The places of admin features: as texts, or as keys into shared lists of names.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Family, typename Common = NoCommonData>
class AdminInfoValue : public AttrValueOf<Value, Family, Common> {
 public:
  void Clear() {
    text_.clear();
    admins_.clear();
  }
  const char* GetValueString() const override { return text_.c_str(); }
  int32_t GetAdminCount() const override { return static_cast<int32_t>(admins_.size()); }
  const Admin& GetAdmin(int32_t index) const override {
    // An index out of range gets one shared empty Admin, so there is an object to refer to in
    // either case. It is made on first use and not deleted here, so the reference stays valid.
    static const Admin* const none = new Admin;
    return index >= 0 && index < GetAdminCount() ? admins_[static_cast<size_t>(index)] : *none;
  }

 protected:
  std::string text_;
  std::vector<Admin> admins_;
};

// --- Texts

template <uint32_t version>
class AdminInfoText : public AdminInfoValue<AdminInfoText<version>, AttrAdminAreaInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"AdminInfo", version, "Admin Info", true};

  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, AdminInfoText* value) {
    const std::string_view text = ReadZeroEnded(bits);
    // Without a value the text is only passed over. Reading it is still needed, since its end is
    // found by its zero.
    if (!value) return true;
    value->text_ = text;
    AdminAreaInfoHelper::ParseAdminInfo(text, value->admins_, false);
    return true;
  }
};

class AdminAreaInfoStd : public AdminInfoText<0x3000000> {
 public:
  int32_t ToOrvik(OutputStream* out) override {
    if (!out || text_.empty()) return -1;
    // The result is in bits: the padding up to the next byte, then the text with its zero. With 5
    // bits of padding and "USA" it is 5 + 8 * 4 = 37.
    const uint32_t padding = out->ByteAlign();
    return WriteZeroEnded(*out, text_) ? static_cast<int32_t>(padding + 8 * (text_.size() + 1))
                                       : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    admins_.clear();
    AdminAreaInfoHelper::ParseRawAdminInfo({text, length}, admins_, false, "%IC", "%L2", "%L3",
                                           "%L4");
    // The text is rebuilt from the parsed entries, so that GetValueString and GetAdmin tell of the
    // same places.
    text_ = JoinPlomb(admins_, ';');
    return true;
  }
  bool ToPlomb(OutputStream* out) override {
    // Encode works in place, so it gets a copy and text_ keeps its stored form.
    std::string text = text_;
    PlombPreCoder::Encode(text);
    return WriteText(out, text);
  }
};
using AdminAreaInfoParsed = AdminInfoText<0x3010000>;

// --- Keys

// The fields of a key from the highest bit down: the number of the country, of its state, of the
// city and, if there are bits left, of the sub-city. In keys of searches the last two are the
// city's number / 5 and 0.
template <uint32_t version, unsigned countryBit, unsigned stateBit, unsigned cityBit,
          typename CityTrie>
struct KeyLayout {
  static constexpr uint32_t formatVersion = version;
  static constexpr unsigned countryShift = countryBit, stateShift = stateBit, cityShift = cityBit;
  // The two highest numbers of a field are reserved. With shifts 30 and 24 a state has 6 bits, so
  // 63 means any state and 62 means none; real numbers must stay below these.
  static constexpr uint32_t anyState = (1u << (countryShift - stateShift)) - 1,
                            noState = anyState - 1;
  static constexpr uint32_t anyCity = (1u << (stateShift - cityShift)) - 1, noCity = anyCity - 1;
  static constexpr bool hasSubCity = cityShift > 0;
  using Trie = CityTrie;

  // Nothing is masked, so each number must fit its field or it spills into the one above. With
  // shifts 30, 24 and 14, country 1, state 5 and city 20 give 0x45050000.
  static uint32_t Key(uint32_t country, uint32_t state, uint32_t city) {
    return country << countryShift | state << stateShift | city << cityShift;
  }
};

// The number of a country is its index in countries_, so the order of that list is part of the key
// format. States are numbered within their country, while the city tries are shared by all
// countries.
template <typename Layout>
class AdminNames : public ReadOnlyCommonData {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);
  Admin Find(uint32_t key) const;
  bool KeysForQuery(const char* pattern, AttrKeys& keys) const;

 private:
  using Searcher = BasicEnumTrieSearcher<typename Layout::Trie>;

  void KeysForPrefix(uint32_t country, const Admin& names, AttrKeys& keys) const;
  void KeysForName(uint32_t country, const Admin& names, AttrKeys& keys) const;

  std::vector<std::string> countries_;  // in byte order
  MultiLzTrieSearch states_;            // by country
  StoredTrie<typename Layout::Trie> cities_, subCities_;
};

// The parts lie one behind the other and are read in that order; the sub-city trie is read only
// where the layout has bits for it. Returns the bytes taken, or -1.
template <typename Layout>
int32_t AdminNames<Layout>::Load(InputStream& stream, uint32_t offset) {
  StreamCursor in(stream, offset);
  countries_ = ReadSortedTexts<std::string>(in);
  if (!LoadTries(in, states_) || !cities_.Load(in) || (Layout::hasSubCity && !subCities_.Load(in)))
    return -1;
  return static_cast<int32_t>(in.position() - offset);
}

// Takes the fields apart in the way Key puts them together. A state or city marked as none is not
// looked up and stays empty, and so does a country beyond the list.
template <typename Layout>
Admin AdminNames<Layout>::Find(uint32_t key) const {
  const uint32_t country = key >> Layout::countryShift;
  const uint32_t state = key >> Layout::stateShift & Layout::anyState;
  const uint32_t city = key >> Layout::cityShift & Layout::anyCity;
  std::string stateName, cityName, subCityName;
  if (state != Layout::noState) states_.GetStringByKey(country, state, stateName);
  if (city != Layout::noCity) cityName = Searcher(cities_.trie).GetStringFromId(city);
  if constexpr (Layout::hasSubCity)  // 0 names none
    subCityName = Searcher(subCities_.trie).GetStringFromId(key & ((1u << Layout::cityShift) - 1));
  return Admin(country < countries_.size() ? countries_[country] : "", stateName, cityName,
               subCityName);
}

// Collects the keys that a text query may match. An unreadable pattern or an unknown country adds
// no keys and still returns true. A query without a country gets one key per country, with any
// state and any city.
template <typename Layout>
bool AdminNames<Layout>::KeysForQuery(const char* pattern, AttrKeys& keys) const {
  CityQuery query(QueryType::Exact);
  if (!query.ParseQuery(pattern)) return true;
  const std::string& name = query.admin.GetCountry();
  if (name.empty()) {
    for (uint32_t i = 0; i < countries_.size(); ++i)
      if (!keys.add(Layout::Key(i, Layout::anyState, Layout::anyCity))) break;
    return true;
  }
  const auto found = std::lower_bound(countries_.begin(), countries_.end(), name);
  if (found == countries_.end() || *found != name) return true;
  const auto country = static_cast<uint32_t>(found - countries_.begin());
  if (query.type == QueryType::Prefix) KeysForPrefix(country, query.admin, keys);
  if (query.type == QueryType::Exact) KeysForName(country, query.admin, keys);
  return true;
}

template <typename Layout>
void AdminNames<Layout>::KeysForPrefix(uint32_t country, const Admin& names, AttrKeys& keys) const {
  const std::string &state = names.GetState(), &city = names.GetCity();
  IdRange states{0, 1};  // a city without its state
  // Only a city given without a state keeps the range of the single state number 0. Otherwise the
  // trie gives the states that begin with the text.
  if (!state.empty() || city.empty()) {
    states = {};
    states_.GetPrefixIdRange(country, state, states);
  }
  // Where there are sub-cities, a state that is named in full stands for all its cities.
  std::string found;
  const bool isOneState = Layout::hasSubCity && !state.empty() && states.count == 1 &&
                          states_.GetStringByKey(country, states.first, found) == 1 &&
                          found == state;
  if (city.empty() && !isOneState) {
    for (uint32_t i = 0; i < states.count; ++i)
      if (!keys.add(Layout::Key(country, states.first + i, Layout::anyCity))) return;
    return;
  }
  const IdRange cities = Searcher(cities_.trie).GetPrefixIdRange(city);
  // An empty range has no last number: first + count - 1 would fall below first and spoil the
  // bound of the loop.
  if (cities.count == 0) return;
  // Five neighbouring cities share one search key. Cities 7 to 12 give 7 / 5 = 1 up to 12 / 5 = 2,
  // hence two keys for each state.
  for (uint32_t i = 0; i < states.count; ++i)
    for (uint32_t number = cities.first / 5; number <= (cities.first + cities.count - 1) / 5;
         ++number)
      if (!keys.add(Layout::Key(country, states.first + i, number))) return;
}

// An exact search needs both state and city, each known by its full name, and adds a single key;
// otherwise it adds none. City 23 is searched as 23 / 5 = 4.
template <typename Layout>
void AdminNames<Layout>::KeysForName(uint32_t country, const Admin& names, AttrKeys& keys) const {
  int32_t state = -1;
  if (names.GetState().empty() || names.GetCity().empty() ||
      states_.GetKeyByString(country, names.GetState(), state) != 1)
    return;
  const int32_t city = Searcher(cities_.trie).GetIdFromString(names.GetCity());
  if (city == -1) return;
  keys.add(Layout::Key(country, static_cast<uint32_t>(state), static_cast<uint32_t>(city) / 5));
}

template <typename Layout>
class AdminSectionValue
    : public AdminInfoValue<AdminSectionValue<Layout>, AttrAdminAreaInfoIndex, AdminNames<Layout>> {
  using Base = AdminInfoValue<AdminSectionValue, AttrAdminAreaInfoIndex, AdminNames<Layout>>;
  using Base::admins_;
  using Base::text_;

 public:
  static constexpr AttrEncoding attrEncoding{"AdminInfo", Layout::formatVersion, "Admin Info",
                                             true};

  static bool Walk(const AttrContext<AdminNames<Layout>>& context, BitSpan& bits,
                   AdminSectionValue* value) {
    const uint32_t key = bits.read(32);
    // A short read also returns true; the failure stays recorded in bits, and the value is left as
    // it was.
    if (!value || bits.failed()) return true;
    value->key_ = key;
    // The text is taken from entry 0, so admins_ must be empty before the walk; that is what Clear
    // provides.
    value->admins_.push_back(context.common.Find(key));
    value->text_ = value->admins_[0].ToString();
    return true;
  }
  void Clear() {
    Base::Clear();
    key_ = 0;
  }
  uint32_t GetAdminIndex() const override { return key_; }

  // Takes over the places of another feature as plain text and parses them anew. Nothing in this
  // value changes if that attribute can't be found.
  uint32_t FromFeature(const FeatureId& feature) override {
    AttrAdminAreaInfo* other = nullptr;
    if (FindAttribute(this->Reader(), feature, PlombSymbol::ATTRNAME_ADMIN_INFO, other) != 0)
      return ResultCode::unreadable;
    std::string text = other->GetValueString();
    // Each mark runs from its colon up to the next '!' or the end, and the '!' stays as separator.
    // "USA:en!CA:en" becomes "USA!CA:en", then "USA!CA".
    for (size_t colon; (colon = text.find(':')) != text.npos;)  // language marks
      text.erase(colon, std::min(text.find('!', colon), text.size()) - colon);
    text_ = std::move(text);
    admins_.clear();
    AdminAreaInfoHelper::ParseAdminInfo(text_, admins_, false);
    return 0;
  }
  bool FromPlomb(const char* text, size_t length) override {
    text_.assign(text ? text : "", text ? length : 0);
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return this->WriteText(out, text_); }

 private:
  uint32_t key_ = 0;
};
using AdminSection = AdminSectionValue<KeyLayout<0x3020000, 30, 24, 14, BinEnumLzTrie>>;
using AdminSectionV1 = AdminSectionValue<KeyLayout<0x3030000, 27, 19, 0, BinEnumTrie>>;

}  // namespace

std::vector<RegisterAttrImpl> AdminInfoPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AdminAreaInfoParsed>>(),
          RegisterAttrImpl::Of<AttrImpl<AdminAreaInfoStd>>(),
          RegisterAttrImpl::Of<AttrImpl<AdminSection>>(),
          RegisterAttrImpl::Of<AttrImpl<AdminSectionV1>>()};
}

}  // namespace Qz::MapDb
