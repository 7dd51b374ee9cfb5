#include "mapdb/codecs/VString.h"

#include <algorithm>

namespace Qz::MapDb {

size_t VarUInt32::BitsSize() const {
  size_t bits = 8;
  for (uint32_t rest = value_ >> 7; rest != 0; rest >>= 7) bits += 8;
  return bits;
}

void VarUInt32::ToBits(BitWriter& out) const {
  for (size_t shift = BitsSize() / 8 * 7 - 7; shift > 0; shift -= 7)
    out.write((value_ >> shift & 0x7F) | 0x80, 8);
  out.write(value_ & 0x7F, 8);
}

bool VarUInt32::FromBits(BitSpan& in) {
  constexpr int mostGroups = 5;
  uint32_t value = 0;
  for (int i = 0; i < mostGroups; ++i) {
    const uint32_t group = in.read(8);
    value = value << 7 | (group & 0x7F);
    if ((group & 0x80) == 0) break;
  }
  if (in.failed()) return false;
  value_ = value;
  return true;
}

bool VInt32::FromBits(BitSpan& in) {
  VarUInt32 coded;
  if (!coded.FromBits(in)) return false;
  const uint32_t bits = coded.GetValue();
  value = static_cast<int32_t>(bits >> 1 ^ (0 - (bits & 1)));
  return true;
}

size_t VString::BitsSize() const {
  return VarUInt32(static_cast<uint32_t>(size())).BitsSize() + 8 * size();
}

void VString::ToBits(BitWriter& out) const {
  VarUInt32(static_cast<uint32_t>(size())).ToBits(out);
  out.writeBytes(*this);
}

bool VString::FromBits(BitSpan& in) {
  VarUInt32 count;
  if (!count.FromBits(in)) return false;
  if (count.GetValue() > in.left() / 8) return in.fail();
  std::string text(count.GetValue(), '\0');
  in.copy(text.data(), text.size());
  text.resize(std::min(text.find('\0'), text.size()));
  assign(std::move(text));
  return true;
}

size_t VString::BitsSize(BitSpan in) {
  const size_t start = in.position();
  VarUInt32 count;
  if (count.FromBits(in))
    in.skip(count.GetValue() <= in.left() / 8 ? size_t{8} * count.GetValue() : BitSpan::noSize);
  return in.passedSince(start);
}

}  // namespace Qz::MapDb
