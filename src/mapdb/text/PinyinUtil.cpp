/*
 * Turns Chinese characters in UTF-8 into 16-bit codes and looks these up in two tables, a
 * homophone number by position and a list of spellings by code. The constructor fills both tables,
 * and the other methods only read them. GetInstance builds one shared object from the paths that
 * stand in paths() at its first call. GetPinyiStrings rests on the rest: it walks a text, asks
 * getFirstChars for the letters of each character and multiplies its rows by them.
 */
#include "mapdb/text/PinyinUtil.h"

#include <fstream>
#include <iterator>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/Utf8Case.h"
#include "mapdb/text/CommonStringUtil.h"
#include "mapdb/text/GeocodeStringUtils.h"

namespace Qz::MapDb {
namespace {

constexpr uint16_t firstCode = 0x4E00, lastCode = 0x9FA5;
constexpr uint16_t noHomophone = 0xFFFF;
constexpr size_t mostSpellings = 4096;

struct Paths {
  std::string homophones = "hz2py.dict";
  std::string spellings = "pinyin_one.txt";
};
Paths& paths() {
  static auto* const instance = new Paths;
  return *instance;
}

bool isWide(std::string_view character) {
  return character.size() == 3 && (static_cast<uint8_t>(character[0]) & 0xF0) == 0xE0;
}

uint16_t codeOf(std::string_view wide) {
  // Needs three bytes, of which the masks keep 4, 6 and 6 bits: E4 B8 80 gives 0x4000 | 0x0E00 | 0
  // = 0x4E00, which is firstCode.
  return static_cast<uint16_t>((wide[0] & 0x0F) << 12 | (wide[1] & 0x3F) << 6 | (wide[2] & 0x3F));
}

bool isLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
using CommonStringUtil::isDigit;

}  // namespace

void PinyinUtil::SetPinyinUtilParam(const char* homophonePath, const char* spellingPath) {
  if (homophonePath) paths().homophones = homophonePath;
  if (spellingPath) paths().spellings = spellingPath;
}

const PinyinUtil& PinyinUtil::GetInstance() {
  // The paths are read when this object is built, once; changing them later has no effect.
  static const auto* const instance = new PinyinUtil(paths().homophones, paths().spellings);
  return *instance;
}

PinyinUtil::PinyinUtil(const std::string& homophonePath, const std::string& spellingPath) {
  std::ifstream homophones(homophonePath, std::ios::binary);
  // A missing file or a single byte left at the end makes the read fail, which ends the loop.
  for (char bytes[2]; homophones.read(bytes, sizeof bytes);)
    homophones_.push_back(LoadLittle<uint16_t>(bytes));

  // The length is given because the first blank is a zero byte, at which the literal would
  // otherwise end.
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF", blanks("\0 \t\n", 4);
  std::ifstream file(spellingPath, std::ios::binary);
  bool isFirst = true;
  for (std::string text; std::getline(file, text); isFirst = false) {
    std::string_view line = text;
    if (isFirst && line.starts_with(byteOrderMark)) line.remove_prefix(byteOrderMark.size());
    // For a line of blanks only, npos + 1 wraps to 0 and the line becomes empty.
    line = line.substr(0, line.find_last_not_of(blanks) + 1);
    // Three bytes of the character and one of the separator must be there before substr and codeOf
    // may run.
    if (line.size() < 4) continue;
    Spellings spellings;
    GeocodeStringUtils::Split(line.substr(4), "|", spellings);
    // A "|" at the end of the line leaves an empty last spelling.
    if (spellings.back().empty()) spellings.pop_back();
    // A later line for the same character replaces the earlier one.
    spellings_[codeOf(line)] = std::move(spellings);
  }
}

const PinyinUtil::Spellings* PinyinUtil::get_pinyin(uint16_t code) const {
  const auto found = spellings_.find(code);
  return found == spellings_.end() ? nullptr : &found->second;
}

const std::string* PinyinUtil::getFirstPinyin(uint16_t code) const {
  const Spellings* const spellings = get_pinyin(code);
  return spellings && !spellings->empty() ? &spellings->front() : nullptr;
}

uint16_t PinyinUtil::getHomophone(uint16_t code) const {
  // A code below firstCode wraps to a huge index and so fails the size test.
  const size_t index = static_cast<size_t>(code) - firstCode;
  return code <= lastCode && index < homophones_.size() ? homophones_[index] : noHomophone;
}

uint16_t PinyinUtil::getHomophone(PointerWord word) const {
  return isWide(word.bytes) ? getHomophone(codeOf(word.bytes)) : noHomophone;
}

void PinyinUtil::getFirstChars(uint16_t code, std::string& letters) const {
  letters.clear();
  const Spellings* const spellings = get_pinyin(code);
  if (!spellings) return;
  for (const std::string& spelling : *spellings)
    if (!spelling.empty() && letters.find(spelling[0]) == letters.npos) letters += spelling[0];
}

void PinyinUtil::getFirstChars(std::string_view character, std::string& letters) const {
  constexpr char digitInitials[] = "lyesswlqbj";
  if (isWide(character)) return getFirstChars(codeOf(character), letters);
  const char c = character.size() == 1 ? character[0] : '\0';
  if (isLetter(c) || isDigit(c) || c == ' ')
    letters += c;
  else
    letters.clear();
  // The digit itself is in already, so "5" adds "5w".
  if (isDigit(c)) letters += digitInitials[c - '0'];
}

void PinyinUtil::getFirstChars(PointerWord word, std::string& letters) const {
  // Differs from the overload for plain bytes, which adds a blank as a letter.
  if (word.bytes == " ")
    letters.clear();
  else
    getFirstChars(word.bytes, letters);
}

int32_t PinyinUtil::GetPinyiStrings(std::string_view text,
                                    std::vector<std::string>& spellings) const {
  spellings.clear();
  for (size_t at = 0, size; (size = GeocodeStringUtils::NextCharSize(text, at)) > 0; at += size) {
    // No rows are left over from the part before such a character.
    if (size != 1 && size != 3) return spellings.clear(), -1;
    std::string letters;
    getFirstChars(text.substr(at, size), letters);
    if (letters.empty()) continue;
    // The first row waits for a character that has letters, so a text without any gives 0 rows,
    // not one empty row.
    if (spellings.empty()) spellings.emplace_back();
    const size_t count = spellings.size();
    // The copies for the second and later letters are made while the old rows still lack this
    // character; the first letter goes to the old rows last. With letters "zc" and then "x", the
    // rows are "z", "c" and then "zx", "cx". At the limit further letters are dropped, but each
    // row still grows by one.
    for (size_t letter = 1; letter < letters.size(); ++letter)
      for (size_t i = 0; i < count && spellings.size() < mostSpellings; ++i)
        spellings.push_back(spellings[i] + letters[letter]);
    for (size_t i = 0; i < count; ++i) spellings[i] += letters[0];
  }
  for (std::string& spelling : spellings) ToUpperUTF8(spelling.data());
  return static_cast<int32_t>(spellings.size());
}

}  // namespace Qz::MapDb
