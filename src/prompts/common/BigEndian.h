#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The 32-bit numbers of rule files and MP3 information frames.
namespace Qz::Guidance {

// The four bytes lie inside.
inline std::uint32_t readBigEndian(std::string_view bytes, std::size_t offset) {
  std::uint32_t value = 0;
  for (const char byte : bytes.substr(offset, 4))
    value = value << 8 | static_cast<std::uint8_t>(byte);
  return value;
}

inline std::string bigEndian(std::uint32_t value) {
  return {static_cast<char>(value >> 24), static_cast<char>(value >> 16),
          static_cast<char>(value >> 8), static_cast<char>(value)};
}

}  // namespace Qz::Guidance
