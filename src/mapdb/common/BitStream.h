#pragma once

#include <cstddef>
#include <cstdint>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

// Bit fields over bytes that the caller owns, the most significant bit first: the order of index
// residuals, the opposite of BitSpan's. Writes past the end are dropped; reads past it give fewer
// bits, then 0.
class BitStream {
 public:
  // A null buffer leaves the stream as it was. Written bits are only ever set: hand over zeros.
  void SetWriteStream(uint8_t* buffer, size_t byteLength);
  void SetReadStream(const uint8_t* buffer, size_t byteLength);

  void WriteBit(unsigned bit) { WriteBits(bit, 1); }
  void WriteByte(uint8_t value) { WriteBits(value, 8); }
  void WriteWord(uint16_t value) { WriteBits(value, 16); }
  void WriteDWord(uint32_t value) { WriteBits(value, 32); }
  // The lowest count bits of the value, at most 32.
  void WriteBits(uint32_t value, unsigned count);
  // The elements of an array of 8, 16 or 32 bits each.
  template <typename Number>
  void WriteData(const Number* array, size_t count) {
    if (array)
      for (size_t i = 0; i < count; ++i) WriteBits(array[i], 8 * sizeof(Number));
  }

  uint8_t ReadBit() { return static_cast<uint8_t>(ReadBits(1)); }
  uint8_t ReadByte() { return static_cast<uint8_t>(ReadBits(8)); }
  uint16_t ReadWord() { return static_cast<uint16_t>(ReadBits(16)); }
  uint32_t ReadDWord() { return ReadBits(32); }
  template <typename Number>
  void ReadData(Number* array, size_t count) {
    if (array)
      for (size_t i = 0; i < count; ++i)
        array[i] = static_cast<Number>(ReadBits(8 * sizeof(Number)));
  }

  // The next count bits, at most 32, right-aligned. Fewer when fewer are left.
  uint32_t ReadBits(unsigned count) {
    const size_t left = bitLength_ - position_;
    if (count > 32) count = 32;
    if (count > left) count = static_cast<unsigned>(left);
    if (count == 0) return 0;
    const uint32_t bits = Field(readBuffer_, bitLength_ / 8, position_, count);
    position_ += count;
    return bits;
  }

  // The count bits, 1 to 32, that begin at a bit of the bytes, which hold them all.
  static uint32_t Field(const uint8_t* bytes, size_t size, size_t bit, unsigned count) {
    const uint8_t* const at = bytes + bit / 8;
    const size_t left = size - bit / 8;
    uint64_t word = 0;
    if (left >= sizeof word)
      word = __builtin_bswap64(LoadLittle<uint64_t>(at));
    else
      for (size_t i = 0; i < left; ++i) word |= uint64_t{at[i]} << (56 - 8 * i);
    return static_cast<uint32_t>(word << bit % 8 >> (64 - count));
  }

  // The next read begins at this bit, or at the end when the stream is shorter.
  void SeekRead(size_t bit) { position_ = bit < bitLength_ ? bit : bitLength_; }

 private:
  uint8_t* writeBuffer_ = nullptr;
  const uint8_t* readBuffer_ = nullptr;
  size_t bitLength_ = 0;
  size_t position_ = 0;  // bits
};

}  // namespace Qz::MapDb
