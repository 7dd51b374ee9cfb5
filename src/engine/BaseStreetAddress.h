#pragma once

#include <string>

#include "engine/geometry/BaseLatLon.h"

namespace micro {

struct BaseStreetAddress {
  BaseIntLatLon position;
  std::string doorNumber, streetName, city, postalCode, state, country;
};

}  // namespace micro
