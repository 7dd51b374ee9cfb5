#pragma once

#include <cstdint>
#include <string>

#include "mapdb/codecs/BitSpan.h"

namespace Qz::MapDb {

// Numbers and texts in a variable number of whole bytes, which may begin at any bit. FromBits gives
// false, leaves the value as it was and the span failed when the bytes are not there.

// Groups of 7 bits, the highest first; bit 7 says that another group follows, five at most.
class VarUInt32 {
 public:
  VarUInt32(uint32_t value = 0) : value_(value) {}
  uint32_t GetValue() const { return value_; }

  size_t BitsSize() const;
  void ToBits(BitWriter& out) const;
  bool FromBits(BitSpan& in);

 private:
  uint32_t value_;
};

// 0, -1, 1, -2, 2 ... as the VarUInt32 0, 1, 2, 3, 4 ...
struct VInt32 {
  int32_t value = 0;

  size_t BitsSize() const { return VarUInt32(ZigZag()).BitsSize(); }
  void ToBits(BitWriter& out) const { VarUInt32(ZigZag()).ToBits(out); }
  bool FromBits(BitSpan& in);

 private:
  uint32_t ZigZag() const {
    return static_cast<uint32_t>(value) << 1 ^ static_cast<uint32_t>(value >> 31);
  }
};

// The byte count as a VarUInt32, then the bytes. A text ends at its first zero byte; the size is
// always that of all its bytes.
struct VString : std::string {
  using std::string::string;
  VString(std::string text) : std::string(std::move(text)) {}

  size_t BitsSize() const;
  void ToBits(BitWriter& out) const;
  bool FromBits(BitSpan& in);

  // The size of the text at the front of the span, or BitSpan::noSize.
  static size_t BitsSize(BitSpan in);
};

}  // namespace Qz::MapDb
