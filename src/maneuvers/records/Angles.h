#pragma once

#include <algorithm>
#include <initializer_list>

#include "maneuvers/records/Records.h"

// Angles between edges, in whole degrees. A "rel" is clockwise, 0 to 359, so that 1 to 179 is to
// the right; a "turn" is the size alone, 0 to 180.
namespace ruvadav {

constexpr int norm(int angle) {
  angle %= 360;
  return angle < 0 ? angle + 360 : angle;
}
constexpr int fold(int angle) { return std::min(norm(angle), 360 - norm(angle)); }
constexpr bool within(int value, int low, int high) { return low <= value && value <= high; }
constexpr bool isOneOf(int value, std::initializer_list<int> values) {
  return std::find(values.begin(), values.end(), value) != values.end();
}

inline int relOf(const Edge& from, const Edge& to) {
  return norm(to.startHeading - from.endHeading);
}
inline int turnOf(const Edge& from, const Edge& to) { return fold(relOf(from, to)); }
// From the end of one edge to the end of another.
inline int relOfEnds(const Edge& from, const Edge& to) {
  return norm(to.endHeading - from.endHeading);
}
// Between an edge's own start and end.
inline int bend(const Edge& edge) { return fold(edge.endHeading - edge.startHeading); }
// Between a branch and the route.
inline int spread(const Fan& fan) { return fold(fan.angle); }

inline constexpr double metresPerUnit = 1.117;  // of latitude; the rules' limits rest on it

double distance(const RUVADAV_POINT& p, const RUVADAV_POINT& q);  // metres
// Clockwise from north, -90 to 270.
double exactBearing(const RUVADAV_POINT& p, const RUVADAV_POINT& q);
int bearing(const RUVADAV_POINT& p, const RUVADAV_POINT& q);
// Positive when `point` lies to the left of the way from p to q, negative when to its right.
double leftness(const RUVADAV_POINT& p, const RUVADAV_POINT& q, const RUVADAV_POINT& point);

// Between the two pieces of shape that meet. Without a shape, the headings stand in.
int shapeRel(const Edge& from, const Edge& to);
inline int shapeTurn(const Edge& from, const Edge& to) { return fold(shapeRel(from, to)); }
// A rel that is measured over about 25 metres on either side.
int smoothTurn(const Edge& from, const Edge& to);
// The sum of all bends along the shape.
int curviness(const std::vector<RUVADAV_POINT>& points);
inline int curviness(const Edge& edge) { return curviness(edge.points); }

}  // namespace ruvadav
