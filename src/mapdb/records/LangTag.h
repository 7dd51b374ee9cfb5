#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace Qz::MapDb {

// Negative, 0 or positive, as strcmp, with the ASCII letters a to z taken for capitals.
int CompareNoCase(std::string_view a, std::string_view b);

// A short language code such as "ENG": the first four characters of the text it is made from. Codes
// that differ only in letter case are equal.
class LangTag {
 public:
  static constexpr uint32_t storedSize = 5;

  // Not empty, and behind every code in letters, but it names no language.
  LangTag() { std::memset(tag_, 0xFF, sizeof tag_ - 1); }
  LangTag(const char* text) {
    if (text) std::string_view(text).copy(tag_, sizeof tag_ - 1);
  }

  static LangTag Load(const uint8_t* bytes) {
    LangTag tag;
    std::memcpy(tag.tag_, bytes, sizeof tag.tag_ - 1);
    return tag;
  }
  void Store(uint8_t* bytes) const { std::memcpy(bytes, tag_, sizeof tag_); }

  const char* GetTag() const { return tag_; }
  // For people and names: "" for a tag that names no language.
  const char* GetCode() const { return static_cast<uint8_t>(tag_[0]) < 0x80 ? tag_ : ""; }
  bool IsEmpty() const { return tag_[0] == '\0'; }

  bool operator<(const LangTag& other) const { return CompareNoCase(tag_, other.tag_) < 0; }
  bool operator==(const LangTag& other) const { return CompareNoCase(tag_, other.tag_) == 0; }

 private:
  char tag_[storedSize] = {};
};

}  // namespace Qz::MapDb
