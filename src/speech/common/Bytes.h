#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The files of this room and their little-endian numbers.
namespace Qz::Tts {

// None when it can't be read: an empty file is another thing.
std::optional<std::string> readWholeFile(const std::string& path);

// From the first four bytes, or as many as there are.
std::uint32_t readLittleEndian(std::string_view bytes);
// All whole floats.
std::vector<float> readFloats(std::string_view bytes);

inline void appendLittleEndian(std::string& bytes, std::uint32_t value, int size = 4) {
  for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
}
void appendFloats(std::string& bytes, std::span<const float> values);

}  // namespace Qz::Tts
