#include "maneuvers/records/Angles.h"

#include <cmath>
#include <numbers>
#include <optional>

namespace ruvadav {
namespace {

constexpr double radiansPerUnit = std::numbers::pi / 180 / 100000;

// Its first metres swing away from the road that it leaves, and say little about where it goes.
bool swingsOut(const Edge& edge) {
  return edge.isRamp() || edge.subRoadType == 2 ||
         (edge.roadType == road::sideRoad && edge.subRoadType != 7);
}

// The two points between which the heading is taken; `at` counts from the junction outwards.
template <typename Iterator>
std::pair<RUVADAV_POINT, RUVADAV_POINT> smoothedPiece(const Edge& edge, Iterator at) {
  constexpr double span = 25;
  const int count = static_cast<int>(edge.points.size());
  int inner = 0, outer = 0;
  double covered = 0;
  if (swingsOut(edge) && count > 2) {
    outer = 1;
    covered = distance(at[0], at[1]);
    if (covered < span) {
      inner = 1;
      covered = 0;
    }
  }
  int steps = 0;
  double step = 0;
  for (; covered < span && outer + 1 < count; ++outer, ++steps) {
    step = distance(at[outer], at[outer + 1]);
    covered += step;
  }
  if (covered > span && steps > 1 && (steps > 3 || (step >= span && covered - step > 10))) --outer;
  return {at[covered <= 3 ? 0 : inner], at[outer]};
}

// What a cut leaves of a road may be a single place, twice: it has no direction.
bool hasShape(const Edge& edge) { return edge.points.size() > 1 && edge.length > 0; }
bool haveShapes(const Edge& a, const Edge& b) { return hasShape(a) && hasShape(b); }

}  // namespace

double distance(const RUVADAV_POINT& p, const RUVADAV_POINT& q) {
  const double middle = (static_cast<double>(p.latitude) + q.latitude) / 2;
  const double east =
      (static_cast<double>(q.longitude) - p.longitude) * std::cos(middle * radiansPerUnit);
  const double north = static_cast<double>(q.latitude) - p.latitude;
  return std::sqrt(east * east + north * north) * metresPerUnit;
}

double exactBearing(const RUVADAV_POINT& p, const RUVADAV_POINT& q) {
  const double east =
      (static_cast<double>(q.longitude) - p.longitude) * std::cos(p.latitude * radiansPerUnit);
  return 90 -
         std::atan2(static_cast<double>(q.latitude) - p.latitude, east) / std::numbers::pi * 180;
}

int bearing(const RUVADAV_POINT& p, const RUVADAV_POINT& q) {
  return norm(static_cast<int>(std::floor(exactBearing(p, q))));
}

double leftness(const RUVADAV_POINT& p, const RUVADAV_POINT& q, const RUVADAV_POINT& point) {
  const auto east = [&](const RUVADAV_POINT& to) { return 1.0 * to.longitude - p.longitude; };
  const auto north = [&](const RUVADAV_POINT& to) { return 1.0 * to.latitude - p.latitude; };
  return east(q) * north(point) - north(q) * east(point);
}

int shapeRel(const Edge& from, const Edge& to) {
  if (!haveShapes(from, to)) return relOf(from, to);
  return norm(bearing(to.points[0], to.points[1]) -
              bearing(from.points.end()[-2], from.points.back()));
}

int smoothTurn(const Edge& from, const Edge& to) {
  if (!haveShapes(from, to)) return relOf(from, to);
  const auto [end, before] = smoothedPiece(from, from.points.rbegin());
  const auto [start, after] = smoothedPiece(to, to.points.begin());
  return norm(bearing(start, after) - bearing(before, end));
}

int curviness(const std::vector<RUVADAV_POINT>& points) {
  if (points.size() <= 2) return 0;
  int sum = 0;
  std::optional<int> previous;
  for (std::size_t i = 1; i < points.size(); ++i) {
    if (points[i - 1] == points[i]) continue;
    const int heading = bearing(points[i - 1], points[i]);
    sum += fold(heading - previous.value_or(heading));
    previous = heading;
  }
  return sum;
}

}  // namespace ruvadav
