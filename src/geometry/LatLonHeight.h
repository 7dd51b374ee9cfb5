#pragma once

#include "geometry/Vec.h"

namespace Qz::math {

// A geographic position in degrees and metres.
class LatLonHeight {
 public:
  LatLonHeight() = default;
  LatLonHeight(double latitude, double longitude, double heightMeters)
      : point_(longitude, latitude, heightMeters) {}

  double Latitude() const { return point_.y(); }
  double Longitude() const { return point_.x(); }
  double HeightMeters() const { return point_.z(); }
  void SetLatitude(double degrees) { point_.y() = degrees; }
  void SetLongitude(double degrees) { point_.x() = degrees; }
  void SetHeightMeters(double meters) { point_.z() = meters; }

  // Longitude, latitude, height.
  double operator[](int i) const { return point_[i]; }
  double& operator[](int i) { return point_[i]; }

  bool Valid() const { return std::abs(Latitude()) <= 90 && std::abs(Longitude()) <= 180; }
  // Brings the longitude into [-180, 180).
  void Wrap();

  bool operator==(const LatLonHeight&) const = default;

 private:
  Point3d point_;
};

// On the unit sphere, in radians.
double haversine(double angle);
double inverseHaversine(double h);
double sphericalDistance(const LatLonHeight& a, const LatLonHeight& b);
Vec3d latLonToNormal(const LatLonHeight& position);
LatLonHeight normalToLatLon(const Vec3d& unit);
// A fraction t of the way along the great circle, at height 0; a itself when that is no way at all.
LatLonHeight slerp(const LatLonHeight& a, const LatLonHeight& b, double t);

// The compass heading of the straight line on the map, from -90 up to 270 degrees.
double getMercatorHeading(const LatLonHeight& from, const LatLonHeight& to);

}  // namespace Qz::math
