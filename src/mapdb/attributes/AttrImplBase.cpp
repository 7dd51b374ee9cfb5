/*
 * Copies a packed field bit for bit, with the length taken from the codec's own BitSize.
 */
#include "mapdb/attributes/AttrImplBase.h"

#include <vector>

#include "mapdb/common/Bits.h"

namespace Qz::MapDb {

int32_t AttrImplBase::CopyValue(OutputStream* out, BitSpan field) const {
  if (!out || !field.data()) return -1;
  const int32_t size = BitSize(nullptr, FeatureId(), field);
  if (size <= 0) return size;
  const size_t bits = static_cast<size_t>(size);
  // A size that runs past the span's end fails here, before anything is written.
  if (bits > field.left()) return -1;
  std::vector<uint8_t> copy((bits + 7) / 8);
  ReadBits(copy.data(), field.data(), field.position(), bits);
  return out->WriteBits(copy.data(), bits) ? size : -1;
}

}  // namespace Qz::MapDb
