#pragma once

#include "engine/geometry/BaseLatLon.h"
#include "foundation/util/Util.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"

// Between the degrees of events and the units of the engine.
namespace Qz::Onboard {

inline micro::BaseIntLatLon positionOf(const DerUvo::Events::Location& location) {
  return {Common::Util::ConvertCoordinate(location.getLatitude()),
          Common::Util::ConvertCoordinate(location.getLongitude())};
}

// `location` is a mutable view.
inline void placeAt(DerUvo::Events::Location location, int latitude, int longitude) {
  location.setLatitude(Common::Util::ConvertCoordinate(latitude))
      .setLongitude(Common::Util::ConvertCoordinate(longitude));
}

}  // namespace Qz::Onboard
