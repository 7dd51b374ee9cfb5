/*
 * A decoded attribute value that consists of one 16-bit number, read through its getter.
 */
#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

class AttrFeatureCode : public AttrValue {
 public:
  const char* TypeName() const override { return "Feature Code"; }
  virtual uint16_t GetFeatureCode() const = 0;
};

}  // namespace Qz::MapDb
