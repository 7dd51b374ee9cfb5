#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Qz::MapDb {

// The bytes of one character.
struct PointerWord {
  std::string_view bytes;
};

// How Chinese characters are written in Latin letters, and which of them sound alike. Read once
// from two files; a file that is missing leaves its part empty. Any thread.
class PinyinUtil {
 public:
  using Spellings = std::vector<std::string>;

  // The files "hz2py.dict" (a 16-bit class for each character) and "pinyin_one.txt" (a line for
  // each character: itself, a separator, its spellings with "|" between them). A null path leaves
  // that name. Only before the first GetInstance.
  static void SetPinyinUtilParam(const char* homophonePath, const char* spellingPath);
  static const PinyinUtil& GetInstance();

  PinyinUtil(const std::string& homophonePath, const std::string& spellingPath);

  const Spellings* get_pinyin(uint16_t code) const;        // null for none
  const std::string* getFirstPinyin(uint16_t code) const;  // null for none

  // The number that characters of one sound share, 0xFFFF for none.
  uint16_t getHomophone(uint16_t code) const;
  uint16_t getHomophone(PointerWord word) const;

  // The letters that the character's spellings begin with, each once. A letter, a digit or a blank
  // is added to the letters as it is, a digit with the first letter of its Chinese reading as well;
  // any other character replaces them.
  void getFirstChars(uint16_t code, std::string& letters) const;
  void getFirstChars(std::string_view character, std::string& letters) const;
  void getFirstChars(PointerWord word, std::string& letters) const;  // a blank has none

  // Replaces the spellings by all rows of first letters that the text can stand for, in capitals;
  // the first 4096 of them. Their number, or -1 when a character has two or four bytes.
  int32_t GetPinyiStrings(std::string_view text, std::vector<std::string>& spellings) const;

 private:
  std::vector<uint16_t> homophones_;  // from firstCode on
  std::unordered_map<uint16_t, Spellings> spellings_;
};

}  // namespace Qz::MapDb
