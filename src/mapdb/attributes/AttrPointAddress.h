#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/PointAddressInfo.h"

namespace Qz::MapDb {

// Where the houses of a street stand.
class AttrPointAddress : public AttrValue {
 public:
  const char* TypeName() const override { return "Point Address"; }
  virtual uint32_t GetPointAddressCount() const = 0;
  // Points at the first house, or at null, until the next decode; the number of houses.
  virtual uint32_t GetOnePointAddress(const PointAddressInfo** houses) const = 0;
};

}  // namespace Qz::MapDb
