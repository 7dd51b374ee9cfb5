#pragma once

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// The code of an airport, such as "SFO".
class AttrAirport : public AttrValue {
 public:
  const char* TypeName() const override { return "Airport"; }
  virtual const char* GetName() const = 0;  // null for none
};

}  // namespace Qz::MapDb
