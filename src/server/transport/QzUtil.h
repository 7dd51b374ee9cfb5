#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// The little-endian words of the servers' formats.
class QzUtil {
 public:
  static constexpr size_t wordSize = 4;

  // 0 when the word does not lie within the bytes.
  static uint32_t readInt(std::string_view bytes, size_t offset) {
    if (bytes.size() < wordSize || offset > bytes.size() - wordSize) return 0;
    uint32_t value = 0;
    for (size_t i = 0; i < wordSize; ++i)
      value |= uint32_t{static_cast<unsigned char>(bytes[offset + i])} << (8 * i);
    return value;
  }

  // Appends to a string or a vector.
  template <typename Bytes>
  static void writeInt(Bytes& bytes, size_t value) {
    for (size_t i = 0; i < wordSize; ++i) bytes.push_back(static_cast<char>(value >> (8 * i)));
  }
};
