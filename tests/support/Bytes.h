#pragma once

#include <cctype>
#include <string>

namespace support {

// bytes("0a 1F ff") is the text of these three bytes; blanks count for nothing.
inline std::string bytes(const std::string& hex) {
  std::string result, digits;
  for (const char c : hex)
    if (std::isxdigit(static_cast<unsigned char>(c))) digits += c;
  for (size_t i = 0; i + 1 < digits.size(); i += 2)
    result += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
  return result;
}

// Feeds a decoder every prefix of a good input, and the good input with single bytes changed. Each
// input lies in a buffer of just its size, so that the address sanitizer sees a read past its end.
template <typename Decode>
void feedDamaged(const std::string& good, Decode decode) {
  for (size_t size = 0; size < good.size(); ++size) decode(std::string(good.data(), size));
  for (size_t i = 0; i < good.size(); ++i)
    for (const unsigned char flip : {0x01, 0x80, 0xff}) {
      std::string damaged = good;
      damaged[i] = static_cast<char>(damaged[i] ^ flip);
      decode(damaged);
    }
}

}  // namespace support
