#pragma once

#include <cstdint>
#include <span>

#include "follower/route/Point.h"

// Geometry of a route's shapes. "Flat" takes a degree of longitude to be as long as one of
// latitude.
namespace Qz::Navigation {

// Metres on the globe.
double distanceBetween(const Point& a, const Point& b);
double flatDegreesBetween(const Point& a, const Point& b);
// At this share of the way from a to b.
Point between(const Point& a, const Point& b, double share);

// Flat, in degrees from north; -1 for equal points and for coordinates that don't exist.
float GetHeadingToNorth(const Point& from, const Point& to);

// The place of a polyline that is nearest to a point; all numbers -1 when it has no piece.
struct PointCalculationRecord {
  int32_t pieceIndex = -1;  // of its first point; of equally near pieces the first
  Point foot = {};
  double distance = -1;  // flat metres from the point
  double offset = -1;    // flat degrees from the piece's first point
};
PointCalculationRecord SnapPointToLines(const Point& point, std::span<const Point> line);

}  // namespace Qz::Navigation
