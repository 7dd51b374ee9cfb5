#include "renderer/text/QzUnicode.h"

#include <bit>
#include <cstdint>

std::pair<char32_t, size_t> QzUTF8CharToUnicode(std::string_view text, size_t position) {
  constexpr char32_t replacement = 0xFFFD;
  const auto continues = [&] { return position < text.size() && (text[position] & 0xC0) == 0x80; };
  if (position >= text.size()) return {replacement, position};

  const auto lead = uint8_t(text[position++]);
  const int length = std::countl_one(lead);
  if (length == 0) return {lead, position};
  if (length == 1 || length > 4) {
    while (continues()) ++position;
    return {replacement, position};
  }
  char32_t code = lead & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if (!continues()) return {replacement, position};
    code = code << 6 | (text[position++] & 0x3F);
  }
  return {code, position};
}

std::u32string QzUTF8StringToUnicodeString(std::string_view text) {
  std::u32string codePoints;
  for (size_t position = 0; position < text.size();) {
    const auto [code, next] = QzUTF8CharToUnicode(text, position);
    codePoints += code;
    position = next;
  }
  return codePoints;
}

std::string QzMapGetString(std::u32string_view codePoints) {
  std::string text;
  for (const char32_t code : codePoints) {
    if (code >= 1 && code <= 127) text += char(code);
  }
  return text;
}
