#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/Admin.h"

namespace Qz::MapDb {

// The names of a place in one or more languages. Lists last until the next decode; each getter
// gives the number of elements and points at the first one, or at null.
class AttrAdminArea : public AttrValue {
 public:
  const char* TypeName() const override { return "admin area"; }
  virtual uint32_t GetLangTagList(const LangTag** tags) const = 0;
  // Of one language, or of all for null.
  virtual uint32_t GetAdminArea(const LangTag* tag, const AdminArea** areas) const = 0;
};

class AttrIndexedAdminArea : public AttrAdminArea {
 public:
  const char* TypeName() const override { return "indexed admin area"; }
  virtual uint32_t GetAdminKey() const = 0;  // by which streets are searched
};

}  // namespace Qz::MapDb
