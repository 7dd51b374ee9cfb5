#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// A text of up to 16 bytes.
class AttrSimpleValueString : public AttrValue {
 public:
  const char* TypeName() const override { return "Simple Value String"; }
  virtual char GetValue(uint32_t index) const = 0;  // 0 behind the last byte
  virtual const char* GetValue() const = 0;  // all 16 bytes, not always with a zero at the end
};

}  // namespace Qz::MapDb
