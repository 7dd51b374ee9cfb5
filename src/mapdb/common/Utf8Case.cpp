#include "mapdb/common/Utf8Case.h"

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

}  // namespace

char* ToUpperUTF8(char* text) { return changeCase(text, 'a', 'z', true); }
char* ToLowerUTF8(char* text) { return changeCase(text, 'A', 'Z', false); }

std::string StringToUpper(std::string_view text) {
  std::string upper(text.substr(0, text.find('\0')));
  ToUpperUTF8(upper.data());
  return upper;
}

}  // namespace Qz::MapDb
