/*
 * Points a bit stream at a caller's buffer and writes bit fields into it. Setting one direction
 * drops the other buffer and starts again at bit 0.
 */
#include "mapdb/common/BitStream.h"

#include <algorithm>

namespace Qz::MapDb {

void BitStream::SetWriteStream(uint8_t* buffer, size_t byteLength) {
  if (!buffer) return;
  writeBuffer_ = buffer;
  readBuffer_ = nullptr;
  bitLength_ = byteLength * 8;
  position_ = 0;
}

void BitStream::SetReadStream(const uint8_t* buffer, size_t byteLength) {
  if (!buffer) return;
  readBuffer_ = buffer;
  writeBuffer_ = nullptr;
  bitLength_ = byteLength * 8;
  position_ = 0;
}

void BitStream::WriteBits(uint32_t value, unsigned count) {
  if (!writeBuffer_) return;
  // Value 5 in 3 bits at position 6 sets 0x02 in byte 0, then 0x80 in byte 1.
  for (count = std::min(count, 32u); count-- > 0 && position_ < bitLength_; ++position_)
    if (value >> count & 1)
      writeBuffer_[position_ / 8] |= static_cast<uint8_t>(0x80 >> position_ % 8);
}

}  // namespace Qz::MapDb
