#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

class AttrThemeCode : public AttrValue {
 public:
  const char* TypeName() const override { return "Theme Code"; }
  virtual uint8_t GetThemeCode() const = 0;
  virtual const char* GetCountry() const = 0;  // up to three letters, null for none
};

}  // namespace Qz::MapDb
