#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/ActualAddress.h"
#include "mapdb/records/Admin.h"
#include "mapdb/records/SingleName.h"

// Where a place is. What the getters give lasts until the next decode; those of lists give the
// number of elements and point at the first one, or at null.
namespace Qz::MapDb {

class AttrPoiAddress : public AttrValue {
 public:
  const char* TypeName() const override { return "POI Address"; }
  // Without a street or number: an empty text or null, as the encoding has it.
  virtual const char* GetName() const = 0;
  virtual const char* GetHouseNumber() const = 0;
  virtual const Admin* GetAdminArea() const = 0;  // never null
};

class AttrMultiPoiAddress : public AttrValue {
 public:
  const char* TypeName() const override { return "POI Multi Address"; }
  // The names of the place's street.
  virtual uint32_t GetON(const SingleName** names) const = 0;  // official
  virtual uint32_t GetAN(const SingleName** names) const = 0;  // alternate
  virtual uint32_t GetRN(const SingleName** names) const = 0;  // route numbers
  virtual uint32_t GetEX(const SingleName** names) const = 0;  // exit numbers
  virtual uint32_t GetAddress(const ActualAddress** addresses) const = 0;
  virtual const RoadAdmin* GetAdminArea() const = 0;  // never null
};

class AttrActualAddress : public AttrValue {
 public:
  const char* TypeName() const override { return "Actual Address"; }
  virtual uint32_t GetAddress(const ActualAddress** addresses) const = 0;
};

}  // namespace Qz::MapDb
