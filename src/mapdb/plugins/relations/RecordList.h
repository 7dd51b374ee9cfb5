#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/records/RoadRelations.h"

namespace Qz::MapDb {

// The value of a list: a count of so many bits, then the records. The value class says how one is
// passed; the record is null when only the bits count:
//
//   static bool PassRecord(BitSpan& bits, Record* record);
template <typename Value, typename Family, typename Record, unsigned countBits = 32>
class RecordList : public AttrValueOf<Value, Family> {
 public:
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, RecordList* value) {
    for (uint32_t left = bits.read(countBits); left > 0; --left) {
      Record record;
      if (!Value::PassRecord(bits, value ? &record : nullptr) || bits.failed()) return false;
      if (value) value->records_.push_back(std::move(record));
    }
    return true;
  }
  void Clear() { records_.clear(); }

 protected:
  uint32_t Give(const Record** records) const { return GiveAll(records_, records); }

 private:
  std::vector<Record> records_;
};

inline void PassHead(BitSpan& bits, RelationHead* head) {
  const uint32_t id = bits.read(32);
  const auto role = static_cast<uint8_t>(bits.read(8)), end = static_cast<uint8_t>(bits.read(8));
  if (!head) return;
  head->id = id;
  head->role = role;
  head->end = end;
}

// Latitude first, other than in geometry.
inline BinPoint ReadLatLon(BitSpan& bits) {
  const int32_t latitude = bits.readSigned(32);
  return {bits.readSigned(32), latitude};
}

}  // namespace Qz::MapDb
