#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/records/Admin.h"
#include "mapdb/records/HouseNumber.h"

namespace Qz::MapDb {

// The streets that run along a road, with the house numbers there, and the places on its two sides.
// Each list getter gives the number of streets and points at the first one, or at null. All of it
// lasts until the next decode.
template <typename Place>
class AttrStreetAddressOf : public AttrValue {
 public:
  enum Side : uint32_t { NoSide = 0, Left = 1, Right = 2 };

  const char* TypeName() const override { return "StreetAddress"; }
  virtual uint32_t GetAddressOfON(const StreetAddressEx** list) const = 0;  // by official name
  virtual uint32_t GetAddressOfAN(const StreetAddressEx** list) const = 0;  // by alternate name
  virtual uint32_t GetAddressOfRN(const StreetAddressEx** list) const = 0;  // by route number
  virtual const Place* GetAdminLeft() = 0;                                  // null for none
  virtual const Place* GetAdminRight() = 0;
  // The side on which the street runs; the left one when it runs on both.
  virtual uint32_t CheckAdminSide(const FeatureId& street) const = 0;
};

using AttrStreetAddress = AttrStreetAddressOf<Admin>;
using AttrMultiLanguageStreetAddress = AttrStreetAddressOf<RoadAdmin>;

}  // namespace Qz::MapDb
