#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/Admin.h"

namespace Qz::MapDb {

// The places that an admin feature stands for. What the getters give lasts until the next decode.
class AttrAdminAreaInfo : public AttrValue {
 public:
  const char* TypeName() const override { return "Admin Info"; }
  virtual const char* GetValueString() const = 0;  // the texts of all places, as they are stored
  virtual int32_t GetAdminCount() const = 0;
  virtual const Admin& GetAdmin(int32_t index) const = 0;  // an empty one when there is none
};

class AttrAdminAreaInfoIndex : public AttrAdminAreaInfo {
 public:
  virtual uint32_t GetAdminIndex() const = 0;  // the place's key, by which streets are searched
};

}  // namespace Qz::MapDb
