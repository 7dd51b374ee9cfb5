#pragma once

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/TimeRelatedInfo.h"

namespace Qz::MapDb {

class AttrTimeZone : public AttrValue {
 public:
  const char* TypeName() const override { return "Time Zone"; }
  virtual const TimeZoneInfo& GetTimeZone() const = 0;
};

}  // namespace Qz::MapDb
