#pragma once

#include <cstdint>

#include "foundation/util/Util.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

// In 1e-5 degree.
struct GeoPoint {
  double latitudeInDegrees() const { return Common::Util::ConvertCoordinate(latitude); }
  double longitudeInDegrees() const { return Common::Util::ConvertCoordinate(longitude); }

  int32_t latitude = 0;
  int32_t longitude = 0;

  bool operator==(const GeoPoint&) const = default;
};

// As the crow flies, in route units (messages/conversions/Units.h), which measure all traffic.
inline int32_t CountDistance(GeoPoint a, GeoPoint b) {
  return Messages::routeUnitsOfMetres(
      Messages::cutToInt(Common::Util::GeoDistance(a.latitudeInDegrees(), a.longitudeInDegrees(),
                                                   b.latitudeInDegrees(), b.longitudeInDegrees())));
}

template <typename Incident>
GeoPoint pointOfIncident(const Incident& incident) {
  return {incident.getLat(), incident.getLon()};
}

}  // namespace Qz::Navigation
