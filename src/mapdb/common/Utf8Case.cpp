#include "mapdb/common/Utf8Case.h"

#include <algorithm>
#include <cstdint>

namespace Qz::MapDb {
namespace {

constexpr uint8_t caseBit = 0x20;
constexpr uint8_t latinLead = 0xC3;  // U+00C0 to U+00FF

// Whether this second byte is that of a letter with two forms: not a multiplication or division
// sign, a sharp s or a y with diaeresis.
bool hasCase(uint8_t second) {
  const uint8_t capital = second & ~caseBit;
  return second >= 0x80 && second < 0xC0 && capital != 0x97 && capital != 0x9F;
}

char* changeCase(char* text, char first, char last, bool toUpper) {
  if (!text) return text;
  const auto flip = [toUpper](char byte) {
    return static_cast<char>(toUpper ? byte & ~caseBit : byte | caseBit);
  };
  for (char* at = text; *at;) {
    const auto lead = static_cast<uint8_t>(*at);
    if (lead < 0x80) {
      if (*at >= first && *at <= last) *at = flip(*at);
      ++at;
      continue;
    }
    if (lead == latinLead && hasCase(static_cast<uint8_t>(at[1]))) at[1] = flip(at[1]);
    for (size_t size = CharacterSize(*at); size > 0 && *at; --size) ++at;
  }
  return text;
}

// Capitals of two bytes, and what they are without an accent.
struct PlainLetter {
  uint16_t first, last;
  const char* capital;
};
constexpr PlainLetter plainLetters[] = {
    {0xC0, 0xC5, "A"},   {0xC6, 0xC6, "AE"},  {0xC7, 0xC7, "C"},   {0xC8, 0xCB, "E"},
    {0xCC, 0xCF, "I"},   {0xD0, 0xD0, "D"},   {0xD1, 0xD1, "N"},   {0xD2, 0xD6, "O"},
    {0xD8, 0xD8, "O"},   {0xD9, 0xDC, "U"},   {0xDD, 0xDD, "Y"},   {0x100, 0x105, "A"},
    {0x106, 0x10D, "C"}, {0x10E, 0x111, "D"}, {0x112, 0x11B, "E"}, {0x11C, 0x123, "G"},
    {0x124, 0x127, "H"}, {0x128, 0x131, "I"}, {0x134, 0x135, "J"}, {0x136, 0x137, "K"},
    {0x139, 0x142, "L"}, {0x143, 0x148, "N"}, {0x14C, 0x151, "O"}, {0x152, 0x153, "OE"},
    {0x154, 0x159, "R"}, {0x15A, 0x161, "S"}, {0x162, 0x167, "T"}, {0x168, 0x173, "U"},
    {0x174, 0x175, "W"}, {0x176, 0x178, "Y"}, {0x179, 0x17E, "Z"}, {0x218, 0x219, "S"},
    {0x21A, 0x21B, "T"}, {0x386, 0x386, "Α"}, {0x388, 0x388, "Ε"}, {0x389, 0x389, "Η"},
    {0x38A, 0x38A, "Ι"}, {0x38C, 0x38C, "Ο"}, {0x38E, 0x38E, "Υ"}, {0x38F, 0x38F, "Ω"},
    {0x3AA, 0x3AA, "Ι"}, {0x3AB, 0x3AB, "Υ"}, {0x401, 0x401, "Е"},
};

// Small letters, each step-th of a range, and the way to their capitals.
struct SmallLetters {
  uint16_t first, last;
  int16_t toCapital;
  uint16_t step = 1;
};
constexpr SmallLetters smallLetters[] = {
    {0xE0, 0xF6, -0x20},   {0xF8, 0xFE, -0x20},   {0xFF, 0xFF, 0x79},  // Latin
    {0x101, 0x12F, -1, 2}, {0x133, 0x137, -1, 2}, {0x13A, 0x148, -1, 2}, {0x14B, 0x177, -1, 2},
    {0x17A, 0x17E, -1, 2}, {0x219, 0x21B, -1, 2}, {0x3AC, 0x3AC, -0x26}, {0x3AD, 0x3AF, -0x25},
    {0x3B1, 0x3C1, -0x20},  // Greek
    {0x3C2, 0x3C2, -0x1F}, {0x3C3, 0x3CB, -0x20}, {0x3CC, 0x3CC, -0x40}, {0x3CD, 0x3CE, -0x3F},
    {0x430, 0x44F, -0x20}, {0x450, 0x45F, -0x50}, {0x491, 0x491, -1},  // Cyrillic
};

// A letter of two bytes; 0 where none begins.
int letterAt(const char* bytes) {
  if ((bytes[0] & 0xE0) != 0xC0 || (bytes[1] & 0xC0) != 0x80) return 0;
  return (bytes[0] & 0x1F) << 6 | (bytes[1] & 0x3F);
}

void foldLetter(char* bytes) {
  constexpr int sharpS = 0xDF;
  const int letter = letterAt(bytes);
  if (letter == sharpS) bytes[0] = bytes[1] = 'S';  // in no range
  for (const SmallLetters& small : smallLetters)
    if (letter >= small.first && letter <= small.last && (letter - small.first) % small.step == 0) {
      const int capital = letter + small.toCapital;
      bytes[0] = static_cast<char>(0xC0 | capital >> 6);
      bytes[1] = static_cast<char>(0x80 | (capital & 0x3F));
      return;
    }
}

}  // namespace

size_t CharacterSize(char firstByte) {
  const auto lead = static_cast<uint8_t>(firstByte);
  return lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

char* ToUpperUTF8(char* text) { return changeCase(text, 'a', 'z', true); }
char* ToLowerUTF8(char* text) { return changeCase(text, 'A', 'Z', false); }

std::string StringToUpper(std::string_view text) {
  std::string upper(text.substr(0, text.find('\0')));
  ToUpperUTF8(upper.data());
  return upper;
}

std::string FoldCase(std::string_view text) {
  std::string folded = StringToUpper(text);
  for (char& byte : folded)
    if (byte & 0x80) foldLetter(&byte);  // behind the last one stands a zero
  return folded;
}

std::string FoldText(std::string_view text) {
  constexpr std::string_view curlyApostrophe = "’";
  const std::string capitals = FoldCase(text);
  std::string folded;
  folded.reserve(capitals.size());
  for (size_t at = 0; at < capitals.size(); ++at) {
    const int letter = letterAt(&capitals[at]);
    const auto isOfRange = [letter](const PlainLetter& range) {
      return letter >= range.first && letter <= range.last;
    };
    const PlainLetter* const end = std::end(plainLetters);
    const PlainLetter* const plain = letter ? std::find_if(plainLetters, end, isOfRange) : end;
    if (plain != end)
      folded += plain->capital, ++at;
    else if (capitals.compare(at, curlyApostrophe.size(), curlyApostrophe) == 0)
      at += curlyApostrophe.size() - 1;
    else
      folded += capitals[at];
  }
  return folded;
}

std::string LettersOf(std::string_view text) {
  std::string letters = SpacedLettersOf(text);
  std::erase(letters, ' ');
  return letters;
}

std::string SpacedLettersOf(std::string_view text) {
  std::string letters;
  for (const char byte : FoldText(text))
    if (byte & 0x80 || (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z'))
      letters += byte;
    else if (byte != '\'' && byte != '.' && !letters.empty() && letters.back() != ' ')
      letters += ' ';
  if (letters.ends_with(' ')) letters.pop_back();
  return letters;
}

}  // namespace Qz::MapDb
