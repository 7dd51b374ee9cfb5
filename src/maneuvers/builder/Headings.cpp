#include "maneuvers/builder/Headings.h"

namespace micro {
namespace {

using namespace ruvadav;

// The look-aheads below are in the units of the points.
double span(const RUVADAV_POINT& p, const RUVADAV_POINT& q) {
  return distance(p, q) / metresPerUnit;
}

int heading(const RUVADAV_POINT& p, const RUVADAV_POINT& q) {
  return norm(static_cast<int>(exactBearing(p, q)));
}

double spanOf(const Shape& shape) {
  double sum = 0;
  for (std::size_t i = 1; i < shape.size(); ++i) sum += span(shape[i - 1], shape[i]);
  return sum;
}

// `along(a, b)` is the heading of travel between the points a and b places from the edge's end.
template <typename Iterator, typename Along>
std::uint16_t headingNear(Iterator points, std::size_t count, double lookAhead, Along along) {
  std::size_t reached = 1;
  double covered = count > 2 ? span(points[0], points[1]) : lookAhead;
  for (; covered < lookAhead && reached + 1 < count; ++reached) {
    covered += span(points[reached], points[reached + 1]);
  }
  const int nearest = along(points[0], points[1]);
  const bool turnsBack =
      reached == 1 || fold(nearest - along(points[reached - 1], points[reached])) > 150;
  return static_cast<std::uint16_t>(turnsBack ? nearest : along(points[0], points[reached]));
}

// The mean heading of the first stretch, which ends early at a corner.
int branchHeading(const Shape& shape, double lookAhead) {
  const int first = heading(shape[0], shape[1]);
  int mean = first;
  double covered = span(shape[0], shape[1]);
  for (std::size_t i = 2; i < shape.size() && covered < lookAhead; ++i) {
    const int change = norm(heading(shape[i - 1], shape[i]) - mean);
    if (fold(change) > 75 && covered > 1) break;
    const double step = std::min(span(shape[i - 1], shape[i]), lookAhead - covered);
    covered += step;
    if (step > 0)
      mean = norm(static_cast<int>(mean + (change > 180 ? change - 360 : change) * step / covered));
  }
  return fold(first - mean) > 90 && spanOf(shape) < 3 * lookAhead ? first : mean;
}

}  // namespace

int lengthOf(const Shape& shape) { return static_cast<int>(spanOf(shape) * metresPerUnit); }

void CalcHeading(Edge& edge) {
  const Shape& points = edge.points;
  edge.startHeading = edge.endHeading = Edge::unknownHeading;
  if (points.size() < 2) return;
  const double lookAhead = edge.isRoundabout() ? 1 : edge.isRamp() || edge.isLink() ? 10 : 20;
  edge.startHeading = headingNear(points.begin(), points.size(), lookAhead, heading);
  edge.endHeading = headingNear(points.rbegin(), points.size(), lookAhead,
                                [](auto& later, auto& earlier) { return heading(earlier, later); });
}

int branchAngle(const Edge& route, const Shape& branch, bool atFork) {
  if (branch.size() < 2) return 0;
  if (atFork && route.points.size() >= 2) {
    return norm(heading(branch[0], branch[1]) - heading(route.points[0], route.points[1]));
  }
  const int angle = norm(branchHeading(branch, 20) - route.startHeading);
  if (angle != 0 || route.points.size() < 2) return angle;
  // A ramp may start just as the highway does. What counts is where it goes.
  for (const double lookAhead : {40, 80, 160, 10}) {
    const int apart =
        norm(branchHeading(branch, lookAhead) - branchHeading(route.points, lookAhead));
    if (apart != 0) return apart;
  }
  return 0;
}

}  // namespace micro
