#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "mapdb/codecs/HuffmanDecoder.h"

namespace Qz::MapDb {

// A group of consecutive numbers: 2^bits of them from the base on. Groups are ordered by base.
struct GroupLookupTableRow {
  static constexpr uint32_t storedSize = 8;

  int32_t base = 0;
  uint8_t bits = 0;

  static GroupLookupTableRow Load(const uint8_t* bytes) {
    return {LoadLittle<int32_t>(bytes), bytes[4]};
  }
  void Store(uint8_t* bytes) const {
    StoreLittle(bytes, base);
    bytes[4] = bits;
    bytes[5] = bytes[6] = bytes[7] = 0;
  }

  bool operator<(const GroupLookupTableRow& other) const { return base < other.base; }
  bool operator==(const GroupLookupTableRow&) const = default;
};

// Reads group-coded numbers: the Huffman code of the number's group, then its distance from the
// group's base in plain bits. Shared by threads as HuffmanDecoder is.
class GroupDecoder {
 public:
  GroupDecoder() = default;
  GroupDecoder(const uint8_t* table, size_t size) { Init(table, size); }

  // The table's bytes stay the caller's. An idle decoder, or one whose Init failed, reads nothing.
  // An empty table, as a column without such numbers has, leaves it idle.
  bool Init(const uint8_t* table, size_t size);
  void Reset() { *this = {}; }

  // False, with a failed span, when there is no number.
  bool FromBits(BitSpan& in, int32_t& value) const {
    const uint32_t next = in.ahead();
    const ShortCode& code = shortCodes_[next % shortCodes_.size()];
    if (code.size == unknownGroup) return LookUp(in, value);
    if (!in.skip(code.size) || in.failed()) return false;
    const uint32_t offset = next >> code.codeBits & ~(~uint32_t{0} << (code.size - code.codeBits));
    value = static_cast<int32_t>(static_cast<uint32_t>(code.base) + offset);
    return true;
  }

  // Reads count numbers in a row, or fails as FromBits does.
  bool FromBitsSeq(BitSpan& in, size_t count, int32_t* values) const;

 private:
  static constexpr uint8_t unknownGroup = 0xFF;

  // A group whose code is not longer than 8 bits, as most are.
  struct ShortCode {
    int32_t base = 0;
    uint8_t codeBits = 0;
    uint8_t size = unknownGroup;  // bits, with the distance from the base; less than 32
  };

  bool LookUp(BitSpan& in, int32_t& value) const;

  HuffmanDecoder<GroupLookupTableRow> rows_;
  std::array<ShortCode, 256> shortCodes_;  // by the next 8 bits
};

}  // namespace Qz::MapDb
