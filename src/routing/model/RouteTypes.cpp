/*
 * Stores a position fix in a location, each check standing right before the store that it guards.
 */
#include "routing/model/RouteTypes.h"

namespace micro {

int32_t Location::Locate(const BaseIntLatLon& position, int32_t newSpeed, int32_t newHeading,
                         const std::string& name) {
  if (newSpeed < 0) return 0;
  speed = newSpeed;
  if (newHeading < -1 || newHeading > 360) return 0;
  heading = newHeading;
  streetName = name;
  latitude = position.lat;
  longitude = position.lon;
  return 1;
}

}  // namespace micro
