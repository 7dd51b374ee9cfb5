#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace region {

// Bytes and bit fields in the order of a data file: the least significant bit first, whole numbers
// little-endian. A number may begin at any bit.
class Bytes {
 public:
  Bytes& bits(uint64_t value, unsigned count) {
    if (spare_ == 0 && count % 8 == 0) {
      for (; count > 0; count -= 8, value >>= 8) data_ += static_cast<char>(value);
      return *this;
    }
    for (unsigned i = 0; i < count; ++i, --spare_) {
      if (spare_ == 0) {
        data_ += '\0';
        spare_ = 8;
      }
      data_.back() = static_cast<char>(data_.back() | (value >> i & 1) << (8 - spare_));
    }
    return *this;
  }
  Bytes& u8(uint32_t value) { return bits(value, 8); }
  Bytes& u16(uint32_t value) { return bits(value, 16); }
  Bytes& u24(uint32_t value) { return bits(value, 24); }
  Bytes& u32(uint32_t value) { return bits(value, 32); }
  Bytes& i32(int32_t value) { return bits(static_cast<uint32_t>(value), 32); }
  Bytes& f32(float value) {
    uint32_t word;
    std::memcpy(&word, &value, sizeof word);
    return u32(word);
  }

  // On to the next whole byte.
  Bytes& align() {
    spare_ = 0;
    return *this;
  }
  // The text as it stands; it begins at a whole byte, as do the next two.
  Bytes& append(std::string_view text) {
    align();
    data_ += text;
    return *this;
  }
  Bytes& zeroEnded(std::string_view text) { return append(text).u8(0); }
  // The text in a field of this width, cut or filled with zeros; there is always an end byte.
  Bytes& padded(std::string_view text, size_t width) {
    append(text.substr(0, width - 1));
    data_.append(width - std::min(text.size(), width - 1), '\0');
    return *this;
  }

  // Writes a number into a place that was left for it.
  void patch32(size_t at, uint32_t value) {
    for (int i = 0; i < 4; ++i) data_[at + i] = static_cast<char>(value >> 8 * i);
  }

  uint32_t size() const { return static_cast<uint32_t>(data_.size()); }
  const std::string& data() const { return data_; }

 private:
  std::string data_;
  unsigned spare_ = 0;  // bits left in the last byte
};

}  // namespace region
