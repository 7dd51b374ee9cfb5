#pragma once

#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"

namespace Qz::Misc {

// Where the vehicle last was; without fields until a position has named a place.
class LastLocation {
 public:
  void update(const DerUvo::Events::VehiclePosition& position) {
    const DerUvo::Events::Location matched = position.getMatchedLocation();
    if (matched.getLatitude() != 0 && matched.getLongitude() != 0) location_ = matched;
  }
  const DerUvo::Events::Location& get() const { return location_; }

 private:
  DerUvo::Events::Location location_;
};

}  // namespace Qz::Misc
