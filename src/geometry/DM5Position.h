#pragma once

#include <cmath>

#include "geometry/GlobalCoordinates.h"
#include "geometry/LatLonHeight.h"

namespace Qz::math {

// A position in global coordinates with its elevation in metres.
class DM5Position {
 public:
  DM5Position() = default;
  DM5Position(double x, double y, double elevationMeters) : point_(x, y, elevationMeters) {}
  explicit DM5Position(const Point3d& point) : point_(point) {}
  explicit DM5Position(const Point2d& point) : point_(point.x(), point.y(), 0) {}
  // The longitude is not wrapped.
  explicit DM5Position(const LatLonHeight& p)
      : point_(latLonToGlobalNoWrap(p.Latitude(), p.Longitude(), p.HeightMeters())) {}

  double X() const { return point_.x(); }
  double Y() const { return point_.y(); }
  double ElevationMeters() const { return point_.z(); }
  void SetX(double x) { point_.x() = x; }
  void SetY(double y) { point_.y() = y; }
  void SetElevationMeters(double meters) { point_.z() = meters; }
  const Point3d& Raw() const { return point_; }

  void Wrap() { globalWrapAndClamp(point_); }

  // Drops the fractions of all three coordinates.
  static LatLonHeight toLatLonHeight(const DM5Position& p) {
    return {globalToLat(std::trunc(p.Y())), globalToLon(std::trunc(p.X())),
            std::trunc(p.ElevationMeters())};
  }

  bool operator==(const DM5Position&) const = default;

 private:
  Point3d point_;
};

}  // namespace Qz::math
