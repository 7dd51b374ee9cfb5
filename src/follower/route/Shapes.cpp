/*
 * Geometry on points in degrees. Distances and snapping go through Common::Util, while headings
 * and points in between are reckoned as if latitude and longitude were a flat grid.
 */
#include "follower/route/Shapes.h"

#include <cmath>
#include <numbers>

#include "foundation/util/Util.h"

namespace Qz::Navigation {

double distanceBetween(const Point& a, const Point& b) {
  return Common::Util::GeoDistance(a.latitude, a.longitude, b.latitude, b.longitude);
}

double flatDegreesBetween(const Point& a, const Point& b) {
  return std::hypot(a.latitude - b.latitude, a.longitude - b.longitude);
}

Point between(const Point& a, const Point& b, double share) {
  return {a.latitude + share * (b.latitude - a.latitude),
          a.longitude + share * (b.longitude - a.longitude)};
}

float GetHeadingToNorth(const Point& from, const Point& to) {
  const auto exists = [](const Point& point) {
    return std::abs(point.latitude) < 90 && std::abs(point.longitude) <= 180;
  };
  if (!exists(from) || !exists(to) || from == to) return -1;
  // Longitude comes first, which makes 0 north and 90 east; due west gives -90 and so 270.
  const double angle = std::atan2(to.longitude - from.longitude, to.latitude - from.latitude);
  const auto heading = static_cast<float>(angle * 180 / std::numbers::pi + (angle < 0 ? 360 : 0));
  // A tiny negative angle plus 360 can round to 360 as a float, which is north again.
  return heading < 360 ? heading : 0;
}

PointCalculationRecord SnapPointToLines(const Point& point, std::span<const Point> line) {
  PointCalculationRecord nearest;
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const Point &from = line[i], &to = line[i + 1];
    Point foot;
    const double distance = Common::Util::GetDistanceToLine(
        point.latitude, point.longitude, from.latitude, from.longitude, to.latitude, to.longitude,
        foot.latitude, foot.longitude);
    // The first piece is taken whatever its distance, and of equally near pieces the earlier
    // stays. With fewer than two points the record stays as constructed; callers test for a
    // negative pieceIndex.
    if (i == 0 || distance < nearest.distance)
      nearest = {static_cast<int32_t>(i), foot, distance, flatDegreesBetween(from, foot)};
  }
  return nearest;
}

}  // namespace Qz::Navigation
