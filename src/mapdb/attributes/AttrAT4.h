#pragma once

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

class AttrAT4 : public AttrValue {
 public:
  const char* TypeName() const override { return "@4"; }
  virtual const char* GetValueString() const = 0;  // empty for none
};

}  // namespace Qz::MapDb
