#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace Qz::MapDb {

// Copies of bit runs between buffers. Bit p is bit p % 8 of byte p / 8, the least significant one
// first. The caller answers for the size of both buffers.

// Copies bitCount bits, the first one at bitOffset of the source, to the front of the destination.
// The rest of the last byte becomes 0.
void ReadBits(void* destination, const void* source, size_t bitOffset, size_t bitCount);

// Copies the first bitCount bits of the source to bitOffset of the destination. What lies below
// them stays, the rest of the last byte becomes 0: write in rising order.
void WriteBits(void* destination, size_t bitOffset, const void* source, size_t bitCount);

// Collects the bit fields of a record, one behind the other.
class BitWriter {
 public:
  void write(uint32_t value, unsigned count);  // the low count bits, 0 to 32
  void writeBytes(std::string_view bytes);     // at any bit
  void align() { bits_ = bytes_.size() * 8; }  // the padding is 0

  size_t position() const { return bits_; }  // bits written
  const std::string& bytes() const { return bytes_; }

 private:
  std::string bytes_;
  size_t bits_ = 0;
};

// The 32 bits in opposite order.
constexpr uint32_t ReverseBits(uint32_t bits) {
  bits = (bits >> 1 & 0x55555555) | (bits & 0x55555555) << 1;
  bits = (bits >> 2 & 0x33333333) | (bits & 0x33333333) << 2;
  bits = (bits >> 4 & 0x0F0F0F0F) | (bits & 0x0F0F0F0F) << 4;
  bits = (bits >> 8 & 0x00FF00FF) | (bits & 0x00FF00FF) << 8;
  return bits >> 16 | bits << 16;
}

}  // namespace Qz::MapDb
