#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/geometry/BaseLatLon.h"

namespace micro {

// A place or an airport that was found. What the map does not tell is empty.
struct PoiItem {
  std::vector<int32_t> categoryIds;
  BaseDoubleLatLon position{0, 0};
  std::string name, doorNumber, streetName, city, state, country, phone;
  uint32_t poiId = 0;  // the feature's index in its set
  std::string airportCode;
  // For ordering only. Squared degrees, but metres from a search by categories near a point and 0
  // from one along a path, unless these were given a reference point.
  double distance = 999999999.9;
  int32_t score = 0;  // of a name that only resembles the text
  uint32_t featureKey = 0;
};

}  // namespace micro
