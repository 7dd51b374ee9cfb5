#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// A speed camera. What is not given is 0xFFFF.
class AttrCameraInfoComp : public AttrValue {
 public:
  const char* TypeName() const override { return "Camera Info Comp"; }
  virtual uint16_t GetAngle() const = 0;
  virtual uint16_t GetSpeedLimit() const = 0;
  virtual uint16_t GetSpeedCategory() const = 0;
};

}  // namespace Qz::MapDb
