#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

class AttrSpeed : public AttrValue {
 public:
  const char* TypeName() const override { return "Speed"; }
  virtual uint8_t GetSpeed() const = 0;     // metres per second
  virtual uint8_t GetCategory() const = 0;  // 1, the fastest, to 16
};

}  // namespace Qz::MapDb
