#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/codecs/BufferedTrie.h"
#include "mapdb/codecs/EnumTrie.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/plugins/names/NameDictionary.h"
#include "mapdb/text/GeocodeStringUtils.h"
#include "mapdb/text/PinyinUtil.h"
#include "mapdb/text/Query.h"

// Names of streets, packed by a dictionary, with the tries by which searches find them.
namespace Qz::MapDb {
namespace {

// Where a text stands among the sorted names of a trie: all that begin with it, and the longest
// that it begins with. Names count from 1 in keys.
using Match = PrefixMatch;

// The names of each admin area in a trie of their own, and all names in one for the areas without.
class StreetTries {
 public:
  struct Found {
    Match match;
    bool isOfArea;
    uint32_t firstNumber;  // of the first name in the trie
    const BinEnumTrie* trie;
  };

  bool Load(StreamCursor& in) { return all_.Load(in) && LoadTries(in, ofAreas_); }

  // The other tries' names, if given, are numbered before these.
  Found Find(uint32_t area, std::string_view text, const StreetTries* before = nullptr) const {
    const BinEnumTrie* const own = ofAreas_.InitTrie(area);
    const BinEnumTrie& trie = own ? *own : all_.trie;
    uint32_t first = 1;
    if (before)
      first += own ? before->ofAreas_.GetStringNumByIndex(area) : before->all_.trie.GetWordCount();
    return {MatchPrefix(BinEnumTrie::Entry(trie), trie.GetWordCount(), text), own != nullptr, first,
            &trie};
  }

 private:
  StoredTrie<BinEnumTrie> all_;
  MultiLzTrieSearch ofAreas_;  // by the index of the "AD" feature
};

// What differs between the three generations.
struct Generation1 {
  static constexpr uint32_t formatVersion = 0x3050000;
  static constexpr bool hasPinyin = true, hasList = false, isNormalised = false;
  static constexpr bool hasPrefixesWithoutArea = true;
  static constexpr unsigned stateBit = 24, stateBits = 6;
  using AdminInfo = AttrAdminAreaInfoIndex;
  static uint32_t AdminKey(const AdminInfo& info) { return info.GetAdminIndex(); }
};
struct Generation2 {
  static constexpr uint32_t formatVersion = 0x3070100;
  static constexpr bool hasPinyin = false, hasList = false, isNormalised = true;
  static constexpr bool hasPrefixesWithoutArea = false;
  static constexpr unsigned stateBit = 18, stateBits = 9;
  using AdminInfo = AttrIndexedAdminArea;
  static uint32_t AdminKey(const AdminInfo& info) { return info.GetAdminKey(); }
};
struct Generation3 : Generation2 {
  static constexpr uint32_t formatVersion = 0x3080000;
  static constexpr bool hasList = true;
};

template <typename Generation>
class StreetNameTables : public ReadOnlyCommonData {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);

  const NameDictionary& Dictionary() const { return dictionary_; }

  bool KeysForQuery(const char* pattern, AttrKeys& keys) const;
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& street, AttrKeys& keys) const;

 private:
  static constexpr uint32_t listKey = 0x80000000;

  static std::string Normalise(const std::string& name, bool isUnfinished = false) {
    std::string normalised;
    if (!Generation::isNormalised) return name;
    GeocodeStringUtils::NormalizeStreetName(name, normalised, isUnfinished);
    return normalised;
  }

  // Calls back with the numbers, from 0, of names beside those that begin with the text, until that
  // answers false: the singular behind a plural, and where none begins with it those whose
  // letters do.
  template <typename Entry, typename Take>
  static void ForEachVariant(Entry root, uint32_t count, const std::string& text,
                             const Match& match, Take take) {
    if (match.count() > 0) {
      const std::string_view singular = GeocodeStringUtils::SingularStreetName(text);
      if (singular.size() == text.size()) return;
      const Match one = MatchPrefix(root, count, singular);
      if (one.isWord()) take(one.first);
    } else {
      std::vector<uint32_t> numbers;  // from 1
      MatchLetters(root, count, text, numbers);
      for (const uint32_t number : numbers)
        if (!take(number - 1)) break;
    }
  }

  // The key of a name's number. Names without an admin area's trie share the range of their state.
  static uint32_t Key(const StreetTries::Found& found, uint32_t name, uint32_t area,
                      uint32_t adminKey) {
    const uint32_t number = found.firstNumber + name;
    if (found.isOfArea) return number | area << 12;
    const uint32_t state = adminKey >> Generation::stateBit & ((1u << Generation::stateBits) - 1);
    return state == 0 ? 0xFFFF0000 | (number & 0xFFFF) : number | (0xFFFFF - state) << 12;
  }

  Match FindInList(std::string_view text) const {
    return MatchPrefix(list_.GetEntry(), list_.GetWordCount(), text);
  }

  NameDictionary dictionary_;
  StreetTries names_, pinyins_;
  BufferedListTrie list_;
};

template <typename Generation>
int32_t StreetNameTables<Generation>::Load(InputStream& stream, uint32_t offset) {
  StreamCursor in(stream, offset);
  const uint16_t words = in.read<uint16_t>();
  if (!dictionary_.Load(in, words, {NameDictionary::Characters, NameDictionary::Words}) ||
      !names_.Load(in) || (Generation::hasPinyin && !pinyins_.Load(in)))
    return -1;
  if (Generation::hasList) {
    const std::vector<uint8_t> bytes = in.bytes(in.read<uint32_t>());
    BufferedResource resource;
    resource.Reset(bytes.size());
    std::copy(bytes.begin(), bytes.end(), resource.data());
    if (in.failed() || !list_.Open({resource, 0, bytes.size()})) return -1;
  }
  return static_cast<int32_t>(in.position() - offset);
}

template <typename Generation>
bool StreetNameTables<Generation>::KeysForQuery(const char* pattern, AttrKeys& keys) const {
  StreetQuery query(QueryType::Exact);
  if (!query.ParseQuery(pattern)) return true;
  const bool isPrefix = query.type == QueryType::Prefix;
  if (!isPrefix && query.type != QueryType::Exact) return true;
  const bool isUnfinished = query.nameKind == StreetQuery::Unfinished;
  const std::string text = Normalise(StringToUpper(query.name), isUnfinished);
  const uint32_t area = query.adminId.index;
  const bool hasArea = area != noFeatIndex;

  if (Generation::hasList && !hasArea) {
    const Match match = FindInList(text);
    if (match.count() == 0 && match.longest != Match::noMatch)
      keys.add((match.longest + 1) | listKey);
    for (uint32_t i = 0; i < (isPrefix ? match.count() : std::min(match.count(), 1u)); ++i)
      if (!keys.add((match.first + i + 1) | listKey)) break;
    if (!isPrefix) return true;
    const auto take = [&](uint32_t name) {
      const bool isTaken = name >= match.first && name < match.first + match.count();
      return isTaken || keys.add((name + 1) | listKey);
    };
    ForEachVariant(list_.GetEntry(), list_.GetWordCount(), text, match, take);
    // What is ST JOHNS ROAD in one town may be ST JOHN'S ROAD in another. Typed accents are meant.
    if (match.count() > 0 && FoldText(text) == text)
      ForEachVariant(list_.GetEntry(), list_.GetWordCount(), text, Match(), take);
    return true;
  }

  StreetTries::Found found;
  if (query.nameKind == StreetQuery::AsWritten || !Generation::hasPinyin)
    found = names_.Find(area, text);
  else if (query.nameKind == StreetQuery::Pinyin)
    found = pinyins_.Find(area, text, &names_);
  else
    return true;
  const Match& match = found.match;
  if (isPrefix && match.count() > 0 && (hasArea || Generation::hasPrefixesWithoutArea)) {
    for (uint32_t i = match.first; i < match.end; ++i)
      if (!keys.add(Key(found, i, area, query.adminKey))) break;
  } else if (match.longest != Match::noMatch) {
    keys.add(Key(found, match.longest, area, query.adminKey));
  }
  if (isPrefix && (hasArea || Generation::hasPrefixesWithoutArea))
    ForEachVariant(BinEnumTrie::Entry(*found.trie), found.trie->GetWordCount(), text, match,
                   [&](uint32_t name) { return keys.add(Key(found, name, area, query.adminKey)); });
  return true;
}

template <typename Generation>
bool StreetNameTables<Generation>::KeysForAttribute(OrvikReader* reader, const FeatureId& street,
                                                    AttrKeys& keys) const {
  AttrFeatureId* adminId = nullptr;
  AttrSingleName* value = nullptr;
  const uint32_t noAdmin = FindAttribute(reader, street, PlombSymbol::ATTRNAME_AD_ID, adminId);
  const uint32_t noName = FindAttribute(reader, street, PlombSymbol::ATTRNAME_STREET_NAME, value);
  if (noAdmin != 0) return noAdmin != 1 || noName != 1;  // false: these are no streets
  if (noName != 0) return false;
  const FeatureId admin = adminId->GetFeatureId();
  const std::string name = value->GetName() ? value->GetName() : "";
  const std::string text = Normalise(name);

  std::vector<StreetTries::Found> found{names_.Find(admin.index, text)};
  if (found[0].match.longest == Match::noMatch) return true;
  if (Generation::hasPinyin) {
    std::vector<std::string> spellings;
    PinyinUtil::GetInstance().GetPinyiStrings(name, spellings);
    for (const std::string& spelling : spellings) {
      found.push_back(pinyins_.Find(admin.index, spelling, &names_));
      if (found.back().match.longest != Match::noMatch) continue;
      found.pop_back();
      break;
    }
  }

  typename Generation::AdminInfo* info = nullptr;
  FindAttribute(reader, admin, PlombSymbol::ATTRNAME_ADMIN_INFO, info);
  const uint32_t adminKey = info ? Generation::AdminKey(*info) : 0;
  for (const StreetTries::Found& place : found) {
    if (!place.isOfArea && !info) return false;
    keys.add(Key(place, place.match.longest, admin.index, adminKey));
  }
  if (Generation::hasList) {
    const Match match = FindInList(text);
    const uint32_t number = match.count() > 0 ? match.first : match.longest;
    if (number != Match::noMatch) keys.add((number + 1) | listKey);
  }
  return true;
}

template <typename Generation>
class StreetName
    : public AttrValueOf<StreetName<Generation>, AttrSingleName, StreetNameTables<Generation>> {
 public:
  static constexpr AttrEncoding attrEncoding{"SingleName", Generation::formatVersion,
                                             "Single Name"};

  static bool Walk(const AttrContext<StreetNameTables<Generation>>& context, BitSpan& bits,
                   StreetName* value) {
    const NameDictionary& dictionary = context.common.Dictionary();
    return dictionary.ReadName(bits, value ? &value->name_ : nullptr) >= (value ? 1 : 0);
  }
  void Clear() { name_.clear(); }
  const char* GetName() const override { return name_.c_str(); }
  const char* GetLangTag() const override { return nullptr; }

  uint32_t FromFeature(const FeatureId& feature) override {
    AttrSingleName* other = nullptr;
    const uint32_t failure =
        FindAttribute(this->Reader(), feature, PlombSymbol::ATTRNAME_STREET_NAME, other);
    const char* const name = other ? other->GetName() : nullptr;
    name_ = std::string(name ? name : "");
    return failure;
  }
  bool ToPlomb(OutputStream* out) override {
    std::string text = name_;
    PlombPreCoder::Encode(text);
    return this->WriteText(out, text);
  }

 private:
  std::string name_;
};
using StreetNameLzTrieV1 = StreetName<Generation1>;
using StreetNameLzTrieV2 = StreetName<Generation2>;
using StreetNameLzTrieV3 = StreetName<Generation3>;

}  // namespace

std::vector<RegisterAttrImpl> StreetNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<StreetNameLzTrieV1>>(),
          RegisterAttrImpl::Of<AttrImpl<StreetNameLzTrieV2>>(),
          RegisterAttrImpl::Of<AttrImpl<StreetNameLzTrieV3>>()};
}

}  // namespace Qz::MapDb
