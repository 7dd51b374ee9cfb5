#include "geometry/LatLonHeight.h"

#include <algorithm>
#include <limits>

#include "geometry/Angle.h"
#include "geometry/GlobalCoordinates.h"
#include "geometry/Quat.h"

namespace Qz::math {

void LatLonHeight::Wrap() { SetLongitude(wrapDeg(Longitude())); }

double haversine(double angle) {
  const double sine = std::sin(angle / 2);
  return sine * sine;
}

double inverseHaversine(double h) { return 2 * std::asin(std::sqrt(std::min(h, 1.0))); }

double sphericalDistance(const LatLonHeight& a, const LatLonHeight& b) {
  return inverseHaversine(haversine(toRadians(a.Latitude() - b.Latitude())) +
                          std::cos(toRadians(a.Latitude())) * std::cos(toRadians(b.Latitude())) *
                              haversine(toRadians(a.Longitude() - b.Longitude())));
}

Vec3d latLonToNormal(const LatLonHeight& position) {
  const double lat = toRadians(position.Latitude());
  const double lon = toRadians(position.Longitude());
  return {std::cos(lat) * std::cos(lon), std::cos(lat) * std::sin(lon), std::sin(lat)};
}

LatLonHeight normalToLatLon(const Vec3d& unit) {
  return {toDegrees(std::asin(std::clamp(unit.z(), -1.0, 1.0))),
          toDegrees(std::atan2(unit.y(), unit.x())), 0};
}

LatLonHeight slerp(const LatLonHeight& a, const LatLonHeight& b, double t) {
  const Vec3d from = latLonToNormal(a);
  const Vec3d to = latLonToNormal(b);
  const Vec3d axis = cross(from, to);
  // The arc cosine of the dot product alone is blind below a few decimetres.
  const double angle = std::atan2(magnitude(axis), dot(from, to)) * t;
  if (angle <= std::numeric_limits<double>::epsilon()) return a;
  return normalToLatLon(transform(Quat<double>(angle, axis), from));
}

double getMercatorHeading(const LatLonHeight& from, const LatLonHeight& to) {
  const Vec3d way = latLonToGlobal(to.Latitude(), to.Longitude(), 0) -
                    latLonToGlobal(from.Latitude(), from.Longitude(), 0);
  return 90 - toDegrees(std::atan2(way.y(), way.x()));
}

}  // namespace Qz::math
