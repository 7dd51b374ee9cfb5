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
    for (int size = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4; size > 0 && *at; --size) ++at;
  }
  return text;
}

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

}  // namespace

char* ToUpperUTF8(char* text) { return changeCase(text, 'a', 'z', true); }
char* ToLowerUTF8(char* text) { return changeCase(text, 'A', 'Z', false); }

std::string StringToUpper(std::string_view text) {
  std::string upper(text.substr(0, text.find('\0')));
  ToUpperUTF8(upper.data());
  return upper;
}

void FoldLetter(char* bytes) {
  constexpr int sharpS = 0xDF;
  if ((bytes[0] & 0xE0) != 0xC0 || (bytes[1] & 0xC0) != 0x80) return;
  const int letter = (bytes[0] & 0x1F) << 6 | (bytes[1] & 0x3F);
  if (letter == sharpS) bytes[0] = bytes[1] = 'S';  // in no range
  for (const SmallLetters& small : smallLetters)
    if (letter >= small.first && letter <= small.last && (letter - small.first) % small.step == 0) {
      const int capital = letter + small.toCapital;
      bytes[0] = static_cast<char>(0xC0 | capital >> 6);
      bytes[1] = static_cast<char>(0x80 | (capital & 0x3F));
      return;
    }
}

std::string FoldCase(std::string text) {
  text.resize(std::min(text.find('\0'), text.size()));
  ToUpperUTF8(text.data());
  for (char& byte : text)
    if (byte & 0x80) FoldLetter(&byte);  // behind the last one stands a zero
  return text;
}

}  // namespace Qz::MapDb
