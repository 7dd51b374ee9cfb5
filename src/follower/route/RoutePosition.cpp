/*
 * Answers where the vehicle is and what lies ahead of it by looking its index up in the route set.
 * The questions about the road ahead are visitors for ForEachEdgeAhead, which hands them one edge
 * after another from the vehicle's on and ends when they answer false. Places within an edge are
 * measured along its shape, while edges and segments farther on count with their stated lengths.
 */
#include "follower/route/RoutePosition.h"

#include <utility>

#include "follower/route/Shapes.h"

namespace Qz::Navigation {

namespace {

// Over so many pieces of a shape, or as many as it has.
double lengthOf(std::span<const Point> shape, ptrdiff_t pieces) {
  double metres = 0;
  for (size_t i = 0; std::cmp_less(i, pieces) && i + 1 < shape.size(); ++i)
    metres += distanceBetween(shape[i], shape[i + 1]);
  return metres;
}

}  // namespace

Point RoutePosition::GetPointOnCurrentEdge(int32_t point) const {
  const Edge* current = GetEdge();
  if (!current || point < 0 || point >= std::ssize(current->points)) return {};
  return current->points[static_cast<size_t>(point)];
}

Point RoutePosition::GetCurrentPoint() const {
  const Point passed = GetPointOnCurrentEdge(index.point);
  const Point next = GetPointOnCurrentEdge(index.point + 1);
  if (next == Point()) return passed;
  const double length = distanceBetween(passed, next);
  // An offset of 30 m on a piece of 120 m gives a share of 0.25. The cap keeps the place on the
  // piece when the offset is longer than it.
  return length > 0 ? between(passed, next, std::min(index.offset / length, 1.0)) : passed;
}

int32_t RoutePosition::GetDistanceToDestination() const {
  const Segment* current = GetSegment();
  if (!current || current->distanceToDestInMeters < 0) return -1;
  return distanceToTurn + current->distanceToDestInMeters;
}

float RoutePosition::GetTimeToDestination() const {
  const Segment* current = GetSegment();
  if (!current || !GetRoute()->completeRoute) return -1;
  const float time = current->timeToDestination + current->SecondsFor(distanceToTurn, 0);
  const int32_t delay = GetRoute()->delayTime, delayLength = GetRoute()->delayLength;
  if (delay <= 0 || delayLength <= 0) return time;
  // Only the delay still ahead counts: with 120 s lost over the last 2000 m and 500 m to go, 500 *
  // 120 / 2000 adds 30 s.
  const int64_t delayedMetres = std::min(GetDistanceToDestination(), delayLength);
  return time + static_cast<float>(delayedMetres * delay / delayLength);
}

int32_t RoutePosition::GetSegmentIdByEdgeId(int32_t edgeId) const {
  int32_t found = -1;
  ForEachEdgeAhead([&](int32_t segmentIndex, const Edge& next, auto) {
    if (next.id == edgeId) found = segmentIndex;
    return found < 0;
  });
  return found;
}

float RoutePosition::GetDistanceToEdgePoint(int32_t edgeId, const Point& point,
                                            float maximum) const {
  const Edge* current = GetEdge();
  if (!current) return -1;
  // Starts below zero because the current edge is counted from the beginning of the vehicle's
  // piece. With an offset of 20, 100 m from there to the edge's end, a next edge of 300 and a foot
  // 50 m into the third, the sum is 430.
  double metres = -index.offset;
  float result = -1;
  ForEachEdgeAhead([&](int32_t, const Edge& next, std::span<const Point> shape) {
    const bool isCurrent = &next == current;
    if (next.id != edgeId) {
      metres += isCurrent ? lengthOf(shape, std::ssize(shape)) : next.lengthInMeters;
      return isCurrent || metres <= maximum;
    }
    const PointCalculationRecord snap = SnapPointToLines(point, next.points);
    const bool hasShape = snap.pieceIndex >= 0;
    if (hasShape)
      metres += lengthOf(next.points, snap.pieceIndex) -
                lengthOf(next.points, isCurrent ? index.point : 0) +
                distanceBetween(next.points[snap.pieceIndex], snap.foot);
    // A later edge without a shape still gives the distance to its beginning; the vehicle's own
    // edge without one leaves -1.
    if (!isCurrent || (hasShape && metres <= maximum)) result = static_cast<float>(metres);
    return false;
  });
  return result;
}

bool RoutePosition::HasPassedIncident(const Point& incident, int32_t edgeId,
                                      int32_t incidentRouteId) const {
  if (incidentRouteId != routeId) return true;
  OnRouteIndex place;
  const Edge* holder = routes_->FindEdgeById(routeId, edgeId, place.segment, place.edge);
  if (!holder) return false;
  // On a different edge, segment and edge alone decide the comparison below, so the point may stay
  // -1.
  if (holder == GetEdge()) {
    const PointCalculationRecord snap = SnapPointToLines(incident, holder->points);
    if (snap.pieceIndex < 0) return false;
    place.point = snap.pieceIndex;
    place.offset = static_cast<float>(distanceBetween(holder->points[snap.pieceIndex], snap.foot));
  }
  return index >= place;
}

void RoutePosition::AppendShapeAhead(std::vector<Point>& points, int64_t limit) const {
  int32_t walked = index.segment;
  int64_t segmentStart = 0;  // the vehicle's segment counts whole
  int64_t edgeStart = 0;
  ForEachEdgeAhead([&](int32_t segmentIndex, const Edge& next, std::span<const Point> shape) {
    for (; walked < segmentIndex; ++walked)
      edgeStart = segmentStart += GetRoute()->GetSegment(walked)->lengthInMeters;
    // Tested before the edge is added, so the one that crosses the limit goes in whole: with edges
    // beginning at 0, 300 and 600 and a limit of 500, two are added.
    if (edgeStart >= limit) return false;
    edgeStart += next.lengthInMeters;
    points.insert(points.end(), shape.begin(), shape.end());
    return true;
  });
}

}  // namespace Qz::Navigation
