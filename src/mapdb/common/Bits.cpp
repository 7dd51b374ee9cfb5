/*
 * Moves runs of bits between byte buffers and appends bit fields to a growing string. Both copies
 * use a plain memcpy when the run begins on a byte boundary and otherwise shift byte by byte; then
 * they clear the unused high bits of the last byte.
 */
#include "mapdb/common/Bits.h"

#include <cstring>

namespace Qz::MapDb {

void ReadBits(void* destination, const void* source, size_t bitOffset, size_t bitCount) {
  if (bitCount == 0) return;
  auto* const to = static_cast<uint8_t*>(destination);
  const uint8_t* const from = static_cast<const uint8_t*>(source) + bitOffset / 8;
  const size_t bytes = (bitCount + 7) / 8;
  const size_t shift = bitOffset % 8;
  if (shift == 0) {
    std::memcpy(to, from, bytes);
  } else {
    for (size_t i = 0; i < bytes; ++i) {
      unsigned byte = from[i] >> shift;
      // The next byte is read only when the run reaches into it: 4 bits at shift 6 need it, as 6 +
      // 4 > 8.
      if (shift + bitCount > 8 * (i + 1)) byte |= unsigned{from[i + 1]} << (8 - shift);
      to[i] = static_cast<uint8_t>(byte);
    }
  }
  if (bitCount % 8 != 0) to[bytes - 1] &= static_cast<uint8_t>((1u << bitCount % 8) - 1);
}

void WriteBits(void* destination, size_t bitOffset, const void* source, size_t bitCount) {
  if (bitCount == 0) return;
  uint8_t* const to = static_cast<uint8_t*>(destination) + bitOffset / 8;
  const auto* const from = static_cast<const uint8_t*>(source);
  const size_t shift = bitOffset % 8;
  const size_t end = shift + bitCount;  // counted from the first byte written
  if (shift == 0) {
    std::memcpy(to, from, (end + 7) / 8);
  } else {
    unsigned carry = to[0] & ((1u << shift) - 1);
    for (size_t i = 0; i < (end + 7) / 8; ++i) {
      // The destination may span one byte more than the source: 8 bits at shift 3 touch two bytes,
      // and the second takes only the carry.
      const unsigned byte = i < (bitCount + 7) / 8 ? from[i] : 0;
      to[i] = static_cast<uint8_t>(carry | byte << shift);
      carry = byte >> (8 - shift);
    }
  }
  if (end % 8 != 0) to[end / 8] &= static_cast<uint8_t>((1u << end % 8) - 1);
}

void BitWriter::write(uint32_t value, unsigned count) {
  // 64 bits hold the longest case, 32 bits shifted by 7.
  uint64_t word = (value & ((uint64_t{1} << count) - 1)) << (bits_ % 8);
  size_t at = bits_ / 8;
  bits_ += count;
  bytes_.resize((bits_ + 7) / 8);
  // Stopping at zero is enough, because resize has already appended zero bytes.
  for (; word != 0; word >>= 8, ++at)
    bytes_[at] = static_cast<char>(bytes_[at] | static_cast<char>(word & 0xFF));
}

void BitWriter::writeBytes(std::string_view bytes) {
  for (const char byte : bytes) write(static_cast<uint8_t>(byte), 8);
}

}  // namespace Qz::MapDb
