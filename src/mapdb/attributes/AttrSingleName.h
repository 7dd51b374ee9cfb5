#pragma once

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// One name, such as that of a street. The texts last until the next decode.
class AttrSingleName : public AttrValue {
 public:
  const char* TypeName() const override { return "Single Name"; }
  virtual const char* GetName() const = 0;     // null for an empty name
  virtual const char* GetLangTag() const = 0;  // null for none
};

}  // namespace Qz::MapDb
