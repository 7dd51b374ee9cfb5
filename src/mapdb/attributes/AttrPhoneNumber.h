#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// The phone numbers of a place. The getter gives their number and points at the first one, or at
// null; they last until the next decode.
class AttrPhoneNumber : public AttrValue {
 public:
  const char* TypeName() const override { return "Phone Number"; }
  virtual uint32_t GetPhoneNumber(const char* const** numbers) const = 0;
};

}  // namespace Qz::MapDb
