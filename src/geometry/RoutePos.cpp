/*
 * Moves a position along a route by metres and reads its coordinates and heading off the segment
 * it ends in. The sign of the distance picks the walker, which uses up whole segments and turns
 * the remainder into a fraction. Past the start it stops at index 0 and t 0, still on the route;
 * past the end it returns the last point's index, which no segment starts from.
 */
#include "geometry/RoutePos.h"

#include <limits>

#include "foundation/util/Earth.h"

namespace Qz::math {
namespace {

constexpr double noLength = std::numeric_limits<double>::epsilon();

// Empty is tested first, as size() - 1 would wrap to a huge number.
bool hasSegment(const RoutePtr& route, uint32_t index) {
  return !route->empty() && index < route->size() - 1;
}

// With segments of 100 m and 50 m, 70 m from the middle of the first use up 50 there and leave 20
// for the second: index 1, t 0.4. Landing exactly on a segment's end stays in it with t 1.
std::pair<uint32_t, double> moveAhead(const RoutePtr& route, uint32_t index, double t,
                                      double meters) {
  double length = segmentLength(route, index);
  double rest = (1 - t) * length;
  while (hasSegment(route, index) && rest < meters) {
    meters -= rest;
    rest = length = segmentLength(route, ++index);
  }
  return {index, length > noLength ? 1 - (rest - meters) / length : 0};
}

std::pair<uint32_t, double> moveBack(const RoutePtr& route, uint32_t index, double t,
                                     double meters) {
  double length = segmentLength(route, index);
  double done = t * length;
  while (index > 0 && done < meters) {
    meters -= done;
    done = length = segmentLength(route, --index);
  }
  return {index, length > noLength && done > meters ? (done - meters) / length : 0};
}

}  // namespace

LatLonHeight RoutePos::getLatLon() const {
  return valid() ? slerp((*route_)[index_], (*route_)[index_ + 1], t_) : LatLonHeight();
}

double RoutePos::getHeading() const {
  return valid() ? getMercatorHeading((*route_)[index_], (*route_)[index_ + 1]) : 0;
}

double segmentLength(const RoutePtr& route, uint32_t index) {
  if (!hasSegment(route, index)) return 0;
  return sphericalDistance((*route)[index], (*route)[index + 1]) * Foundation::Earth::meanRadius;
}

std::pair<uint32_t, double> move(const RoutePtr& route, uint32_t index, double t, double meters) {
  return meters >= 0 ? moveAhead(route, index, t, meters) : moveBack(route, index, t, -meters);
}

RoutePos operator+(const RoutePos& position, double meters) {
  // move dereferences the route, so a position without one must stop here.
  if (!position.valid()) return position;
  const auto [index, t] = move(position.getRoute(), position.getIndex(), position.getT(), meters);
  return RoutePos(position.getRoute(), index, t);
}

}  // namespace Qz::math
