#pragma once

#include <algorithm>
#include <compare>
#include <span>
#include <vector>

#include "follower/route/RouteSet.h"

namespace Qz::Navigation {

// A place on a route; the later one is the greater.
struct OnRouteIndex {
  int32_t segment = -1;
  int32_t edge = -1;
  int32_t point = -1;  // that begins the piece
  float offset = 0;    // metres beyond it

  auto operator<=>(const OnRouteIndex&) const = default;  // NOLINT(modernize-use-nullptr)
};

// Where the vehicle is on the routes of a set, and what lies ahead of it. Metres and seconds, -1
// for what isn't known. It belongs to the set's lock.
class RoutePosition {
 public:
  explicit RoutePosition(const RouteSet& routes) : routes_(&routes) {}

  int32_t routeId = -1;
  OnRouteIndex index;
  int32_t distanceToTurn = -1;

  // Null where there is none.
  Route* GetRoute() const { return routes_->GetRouteById(routeId); }
  Segment* GetSegment(int32_t ahead = 0) const {
    return routes_->GetSegmentByIndex(routeId, index.segment + ahead);
  }
  const Edge* GetEdge() const {
    return routes_->GetEdgeByIndex(routeId, index.segment, index.edge);
  }

  // 0, 0 where there is none.
  Point GetPointOnCurrentEdge(int32_t point) const;
  Point GetCurrentPoint() const;  // the offset beyond the last point of the shape
  int32_t GetDistanceToDestination() const;
  float GetTimeToDestination() const;
  int32_t GetSegmentIdByEdgeId(int32_t edgeId) const;
  float GetDistanceToEdgePoint(int32_t edgeId, const Point& point, float maximum) const;
  bool HasPassedIncident(const Point& incident, int32_t edgeId, int32_t incidentRouteId) const;
  // Appends the shape ahead, edge by edge, until about so many metres are reached.
  void AppendShapeAhead(std::vector<Point>& points, int64_t limit) const;

  // Calls the function with the vehicle's edge and each one behind it, as long as it answers true:
  // with the segment's index, the edge, and what of its shape isn't passed.
  template <class Visit>
  void ForEachEdgeAhead(Visit visit) const {
    if (index.segment < 0 || index.edge < 0) return;
    auto firstEdge = static_cast<size_t>(index.edge);
    auto firstPoint = static_cast<size_t>(std::max(index.point, 0));
    for (int32_t ahead = 0; const Segment* next = GetSegment(ahead); ++ahead) {
      for (size_t i = firstEdge; i < next->edges.size(); ++i, firstPoint = 0) {
        const std::span<const Point> shape = next->edges[i].points;
        if (!visit(index.segment + ahead, next->edges[i],
                   shape.subspan(std::min(firstPoint, shape.size()))))
          return;
      }
      firstEdge = firstPoint = 0;
    }
  }

 private:
  const RouteSet* routes_;
};

}  // namespace Qz::Navigation
