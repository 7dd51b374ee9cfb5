#pragma once

#include <cstdint>
#include <string>

#include "follower/NavAgent.h"
#include "navigation/traffic/GeoPoint.h"

namespace Qz::Navigation {

// Where on its route the vehicle is, as a traffic request tells the server.
struct TrafficAnchor {
  int32_t routeId = -1;
  int32_t segment = -1;
  int32_t edge = -1;
  int32_t point = -1;
  int32_t offset = 0;
  std::string sessionId;

  // The four fields that every traffic request has.
  template <typename Request>
  void writeTo(Request& request) const {
    request.setRoutePathId(std::to_string(routeId))
        .setSegmentIndex(segment)
        .setEdgeIndex(edge)
        .setNavSessionId(sessionId);
  }
};

// The follower's route in the units of traffic records: GeoPoints and route units. Any thread may
// call.
class FollowedRoute {
 public:
  explicit FollowedRoute(const NavAgent& agent) : agent_(agent) {}

  TrafficAnchor Position() const;
  int32_t Id() const { return Position().routeId; }

  GeoPoint GetCurrentPoint() const;
  GeoPoint GetPointOnCurrentEdge(int32_t index) const;
  // Along the route; -1 when the point isn't ahead within the limit.
  int32_t GetDistanceToEdgePoint(int32_t edgeId, GeoPoint point, int32_t limit) const;

 private:
  const NavAgent& agent_;
};

}  // namespace Qz::Navigation
