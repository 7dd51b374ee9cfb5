#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// Postal codes, each once and in byte order. The getter gives their number and points at the first
// one, or at null; they last until the next decode.
class AttrZipCode : public AttrValue {
 public:
  const char* TypeName() const override { return "Zip Code"; }
  virtual uint32_t GetZipCodeList(const char* const** codes) const = 0;
};

}  // namespace Qz::MapDb
