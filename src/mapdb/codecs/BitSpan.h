#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "mapdb/common/Bits.h"

namespace Qz::MapDb {

// The bounded reader below every decoder of map data: a run of bits in bytes that somebody else
// owns, read from the front. Bit p is bit p % 8 of byte p / 8, the least significant one first.
// A read past the end gives 0 and leaves the span failed and empty for good, so that a decoder may
// read a whole record and ask once. Pass it by value: it travels in two registers.
//
// What reads is always inlined: a call would send the position through memory, and the next read
// would wait for it.
class BitSpan {
 public:
  static constexpr size_t mostBytes = 0x7FFFFFFF / 8;  // what lies behind them cannot be read

  BitSpan() = default;
  BitSpan(const void* data, size_t bytes)
      : data_(static_cast<const uint8_t*>(data)),
        range_(uint64_t{bytes < mostBytes ? bytes : mostBytes} * 8 << 32) {}
  explicit BitSpan(std::string_view bytes) : BitSpan(bytes.data(), bytes.size()) {}

  // The size of a field that cannot be read. To skip as many bits makes a span fail, so that
  // span.skip(coder.BitSize(span)) needs no test of its own.
  static constexpr size_t noSize = SIZE_MAX;

  bool failed() const { return range_ & failedBit; }
  size_t left() const { return end() - position(); }                 // bits
  size_t position() const { return static_cast<uint32_t>(range_); }  // since the start of the data
  const uint8_t* data() const { return data_; }  // the start of the data, not of what is left

  // The next count bits, 0 to 32, as an unsigned number.
  [[gnu::always_inline]] uint32_t read(unsigned count) {
    if (count > 32 || count > left()) return fail();
    const uint32_t value = static_cast<uint32_t>(window() & ((uint64_t{1} << count) - 1));
    range_ += count;
    return value;
  }

  // The same bits as read gives, without passing them.
  uint32_t peek(unsigned count) const {
    BitSpan copy = *this;
    return copy.read(count);
  }

  // The next 32 bits without passing them; what lies past the end counts as 0.
  uint32_t ahead() const {
    if (left() == 0) return 0;
    const auto word = static_cast<uint32_t>(window());
    return left() < 32 ? word & ((uint32_t{1} << left()) - 1) : word;
  }

  // A field anywhere in the data, counted as position() counts; 0 when it is not all there.
  uint32_t at(size_t bit, unsigned count) const {
    BitSpan field = *this;
    field.moveTo(bit < end() ? bit : end());
    return field.read(count);
  }

  // The next count bits as a number in two's complement.
  int32_t readSigned(unsigned count) {
    const uint32_t value = read(count);
    if (count == 0 || count >= 32) return static_cast<int32_t>(value);
    const uint32_t sign = uint32_t{1} << (count - 1);
    return static_cast<int32_t>((value ^ sign) - sign);
  }

  uint64_t read64() {
    const uint64_t low = read(32);
    return low | uint64_t{read(32)} << 32;
  }

  [[gnu::always_inline]] bool skip(size_t bits) {
    if (bits > left()) return fail() != 0;
    range_ += bits;
    return true;
  }

  // Goes on at the next whole byte, counted from the start of the data.
  [[gnu::always_inline]] bool align() { return skip((8 - position() % 8) % 8); }

  // The next count whole bytes, after an align; null when they are not there.
  [[gnu::always_inline]] const uint8_t* bytes(size_t count) {
    if (!align() || count > left() / 8) {
      fail();
      return nullptr;
    }
    const uint8_t* const found = data_ + position() / 8;
    range_ += count * 8;
    return found;
  }

  // Copies the next count bytes, which may begin at any bit.
  bool copy(void* to, size_t count) {
    if (count > left() / 8) return fail() != 0;
    if (count > 0) ReadBits(to, data_, position(), count * 8);
    range_ += count * 8;
    return true;
  }

  // The next bits as a span of their own, which this one passes.
  BitSpan sub(size_t bits) {
    BitSpan part = *this;
    if (!skip(bits)) return *this;
    part.range_ -= uint64_t{left()} << 32;
    return part;
  }

  // The bits passed since an earlier position(), or noSize when a read has failed.
  size_t passedSince(size_t start) const { return failed() ? noSize : position() - start; }

  // For decoders that find the data wrong; the result is 0.
  uint32_t fail() {
    moveTo(end());
    range_ |= failedBit;
    return 0;
  }

 private:
  static constexpr uint64_t failedBit = uint64_t{1} << 63;

  size_t end() const { return range_ >> 32 & 0x7FFFFFFF; }  // bits
  void moveTo(size_t bit) { range_ = (range_ >> 32 << 32) | bit; }

  // At least the next 32 bits; what lies behind the last byte counts as 0.
  uint64_t window() const {
    const uint8_t* const from = data_ + position() / 8;
    const size_t available = (end() + 7) / 8 - position() / 8;
    uint64_t word = 0;
    if constexpr (std::endian::native == std::endian::little) {
      if (available >= sizeof word)
        std::memcpy(&word, from, sizeof word);
      else if (available > 0)
        std::memcpy(&word, from, available);
    } else {
      for (size_t i = 0; i < available && i < sizeof word; ++i)
        word |= uint64_t{from[i]} << (8 * i);
    }
    return word >> (position() % 8);
  }

  const uint8_t* data_ = nullptr;
  // The position, from bit 32 on the end, on top whether a read has failed. One word, for to copy
  // two that were just written stalls the processor.
  uint64_t range_ = 0;
};

}  // namespace Qz::MapDb
