/*
 * Decodes group-coded numbers, with a shortcut table in front of the Huffman lookup. Init tries
 * every possible next byte once and stores the groups it finds, and LookUp handles the codes left
 * marked unknownGroup.
 */
#include "mapdb/codecs/GroupDecoder.h"

#include <cstdio>

namespace Qz::MapDb {

bool GroupDecoder::Init(const uint8_t* table, size_t size) {
  Reset();
  if (size == 0) return true;
  if (!rows_.Init(table, size)) return false;
  for (size_t next = 0; next < shortCodes_.size(); ++next) {
    if (shortCodes_[next].size != unknownGroup) continue;
    const uint8_t bytes[4] = {static_cast<uint8_t>(next)};
    BitSpan in(bytes, sizeof bytes);
    GroupLookupTableRow row;
    // A code within the first byte does not depend on the zeros after it. Staying below 32 bits
    // lets FromBits take code and offset from one 32-bit look-ahead.
    if (!rows_.FromBits(in, row) || in.position() > 8 || in.position() + row.bits >= 32) continue;
    const ShortCode code{row.base, static_cast<uint8_t>(in.position()),
                         static_cast<uint8_t>(in.position() + row.bits)};
    // A 3-bit code found at 5 also fills 13, 21 and so on, which share its low three bits.
    for (size_t same = next; same < shortCodes_.size(); same += size_t{1} << code.codeBits)
      shortCodes_[same] = code;
  }
  return true;
}

bool GroupDecoder::LookUp(BitSpan& in, int32_t& value) const {
  GroupLookupTableRow row;
  if (!rows_.FromBits(in, row)) {
    // A catch-all code, which stands for no group. Bits that merely end are no news.
    if (!in.failed()) std::printf("\n[GroupDecoder] Can not decode input stream. . . ");
    return in.fail();
  }
  const uint32_t offset = in.read(row.bits);
  if (in.failed()) return false;
  value = static_cast<int32_t>(static_cast<uint32_t>(row.base) + offset);
  return true;
}

bool GroupDecoder::FromBitsSeq(BitSpan& in, size_t count, int32_t* values) const {
  for (size_t i = 0; i < count; ++i)
    if (!FromBits(in, values[i])) return false;
  return true;
}

}  // namespace Qz::MapDb
