#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// One number that a speed camera has, such as its angle.
class AttrCameraInfo : public AttrValue {
 public:
  const char* TypeName() const override { return "Camera Info"; }
  virtual uint16_t GetCameraInfo() const = 0;
};

}  // namespace Qz::MapDb
