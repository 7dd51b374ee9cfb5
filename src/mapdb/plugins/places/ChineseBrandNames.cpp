#include <array>
#include <string>
#include <vector>

#include "mapdb/plugins/places/BrandNameBuckets.h"
#include "mapdb/plugins/places/BrandNameText.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/OneBrandName.h"
#include "mapdb/text/CommonStringUtil.h"
#include "mapdb/text/PinyinUtil.h"
#include "mapdb/text/PrefixArray.h"

// Names of places as plain texts that are found by their Chinese characters: by the characters
// themselves, by all that sound like them, and by the first letters of their Latin spellings.
namespace Qz::MapDb {
namespace {

// Numerals: digits, plain characters, and those for sums of money.
constexpr const char* numerals[10][3] = {
    {"0", "零", "零"}, {"1", "壹", "一"}, {"2", "贰", "二"}, {"3", "叁", "三"}, {"4", "肆", "四"},
    {"5", "伍", "五"}, {"6", "陆", "六"}, {"7", "柒", "七"}, {"8", "捌", "八"}, {"9", "玖", "九"}};

class CharacterIndex {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);

  bool KeysForQuery(const char* query, AttrKeys& keys) const;
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const;

 private:
  bool AddCharacter(const std::string& character, AttrKeys& keys) const;
  bool AddInitials(const std::vector<std::string>& characters, AttrKeys& keys) const;
  // The entry of the characters that sound like this one, or -1.
  int32_t FindHomophone(const std::string& character) const {
    return homophones_.Find(PinyinUtil::GetInstance().getHomophone(PointerWord{character}));
  }

  // Keys count through the three tables.
  uint32_t FirstHomophone() const { return characters_.Size(); }
  uint32_t FirstInitial() const { return FirstHomophone() + homophones_.Size(); }

  std::vector<uint8_t> block_;
  PrefixArray characters_, homophones_, initials_;
  std::array<std::array<uint32_t, 3>, 10> numerals_ = {};  // their characters' keys
};

int32_t CharacterIndex::Load(InputStream& stream, uint32_t offset) {
  StreamCursor header(stream, offset);
  uint32_t entries[3], tables[3];
  for (uint32_t& count : entries) count = header.read<uint32_t>();
  for (uint32_t& table : tables) table = header.read<uint32_t>();
  const auto size = header.read<uint32_t>();

  StreamCursor in(stream, offset);
  block_ = in.bytes(size);
  if (header.failed() || in.failed()) return -1;
  PrefixArray* const lists[] = {&characters_, &homophones_, &initials_};
  for (size_t i = 0; i < 3; ++i)
    if (tables[i] == 0 || !lists[i]->Set(block_.data(), block_.size(), tables[i], entries[i] - 1))
      return -1;
  for (size_t digit = 0; digit < numerals_.size(); ++digit)
    for (size_t form = 0; form < 3; ++form)
      numerals_[digit][form] = characters_.Find(std::string_view(numerals[digit][form]));
  return static_cast<int32_t>(size);
}

bool CharacterIndex::KeysForAttribute(OrvikReader* reader, const FeatureId& id,
                                      AttrKeys& keys) const {
  SingleName name;
  if (!FindOfficialName(reader, id, name)) return true;
  if (!characters_.Validate()) return false;
  std::string text = name.ToString();
  CommonStringUtil::FormatString(text);
  std::vector<std::string> characters;
  CommonStringUtil::SplitUtf8Str2Words(text, characters);
  for (const std::string& character : characters)
    if (!AddCharacter(character, keys)) return false;
  return AddInitials(characters, keys) && !keys.full();
}

// A numeral is found by each way to write it.
bool CharacterIndex::AddCharacter(const std::string& character, AttrKeys& keys) const {
  const uint32_t key = characters_.Find(std::string_view(character));
  const std::array<uint32_t, 3>* numeral = nullptr;
  for (size_t form = 0; form < 3 && !numeral; ++form)
    for (const auto& forms : numerals_)
      if (!numeral && forms[form] == key) numeral = &forms;
  if (numeral) {
    for (const uint32_t form : *numeral)
      if (!AddKeyOnce(form, keys)) return false;
  } else if (!AddKeyOnce(key, keys)) {
    return false;
  }
  const int32_t homophone = FindHomophone(character);
  return homophone < 0 || AddKeyOnce(FirstHomophone() + static_cast<uint32_t>(homophone), keys);
}

// The pairs of neighbouring letters in all rows of first letters that the name can stand for; the
// letter itself when there is only one.
bool CharacterIndex::AddInitials(const std::vector<std::string>& characters, AttrKeys& keys) const {
  if (!initials_.Validate()) return true;
  const auto add = [&](const std::string& letters) {
    return AddKeyOnce(FirstInitial() + initials_.Find(std::string_view(letters)), keys);
  };
  std::string last;
  size_t count = 0;
  for (const std::string& character : characters) {
    std::string letters;
    PinyinUtil::GetInstance().getFirstChars(PointerWord{character}, letters);
    if (letters.empty()) continue;
    for (const char a : last)
      for (const char b : letters)
        if (!add({a, b})) return false;
    last = letters;
    ++count;
  }
  for (const char letter : last)
    if (count == 1 && !add({letter})) return false;
  return true;
}

// The text is read as the names are; behind "A:" stand first letters, behind "H:" characters that
// sound alike, behind any other byte and ":" the characters themselves.
bool CharacterIndex::KeysForQuery(const char* query, AttrKeys& keys) const {
  constexpr char initials = 'A', homophones = 'H';
  std::string text(query ? query : "");
  char mode = 0;
  if (text.size() > 1 && text[1] == ':') {
    mode = text[0];
    text.erase(0, 2);
  } else {
    CommonStringUtil::FormatString(text);
  }
  if (text.empty()) return true;
  std::vector<KeyRange> found;
  const auto add = [&found](const PrefixArray& table, uint32_t i, uint32_t before) {
    found.push_back({table.GetMatch(i), before + i, before + i});
  };

  if (mode == initials) {
    for (size_t i = 0; i == 0 || i + 1 < text.size(); ++i)
      add(initials_, initials_.Find(text.substr(i, 2)), FirstInitial());
    return AddRarestKeys(std::move(found), keys);
  }
  std::vector<std::string> characters;
  CommonStringUtil::SplitUtf8Str2Words(text, characters);
  for (const std::string& character : characters) {
    if (mode != homophones) {
      add(characters_, characters_.Find(std::string_view(character)), 0);
    } else if (const int32_t homophone = FindHomophone(character); homophone >= 0) {
      add(homophones_, static_cast<uint32_t>(homophone), FirstHomophone());
    }
  }
  return AddRarestKeys(std::move(found), keys);
}

class BrandNameV1 : public OneBrandName<BrandNameV1, CharacterIndex> {
 public:
  static constexpr AttrEncoding attrEncoding{"BrandName", 0x3010200, "Name", true};

  static bool Walk(const Context&, BitSpan& bits, BrandNameV1* value) {
    const std::string_view text = ReadZeroEnded(bits);
    if (value) value->SetText(std::string(text));
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, Text()); }
  int32_t GetRelevance(const char* query) override {
    return query ? RelevanceUseTrimmedEditDist(query, Text()) : -1;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> ChineseBrandNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<BrandNameV1>>()};
}

}  // namespace Qz::MapDb
