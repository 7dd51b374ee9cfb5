#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// How important a feature is on the map.
class AttrPriority : public AttrValue {
 public:
  const char* TypeName() const override { return "Priority"; }
  virtual uint8_t GetDisplayClass() const = 0;
};

}  // namespace Qz::MapDb
