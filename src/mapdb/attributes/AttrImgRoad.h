#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

// What the map needs to know to draw roads and areas, in the codes of the database.
namespace Qz::MapDb {

class AttrImgRdAttrs : public AttrValue {
 public:
  const char* TypeName() const override { return "AttrImgRdAttrs"; }
  virtual uint8_t GetDirection() const = 0;
  virtual uint8_t GetDisplayClass() const = 0;
  virtual uint8_t GetRoadType() const = 0;
  virtual uint8_t GetRoadSubType() const = 0;
  virtual uint8_t GetSpeedCategory() const = 0;
};

class AttrImgShareAttrs : public AttrValue {
 public:
  const char* TypeName() const override { return "AttrImgShareAttrs"; }
  virtual uint8_t GetDisplayClass() const = 0;
  virtual uint16_t GetFeatureCode() const = 0;
};

}  // namespace Qz::MapDb
