#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/BaseStreetAddress.h"
#include "routing/model/Edges.h"

// What a caller gives to a route calculation and gets from it. All are plain values.
namespace micro {

struct Location {
  int32_t latitude = 9000001;  // 1e-5 degree; at first outside the world
  int32_t longitude = 18000001;
  int32_t speed = 0;
  int32_t heading = -1;         // compass degrees; -1: none
  int32_t kind = 0;             // 1: taken from a street address
  std::string streetName;       // roads of this name are preferred
  std::string crossStreetName;  // with the street name: a crossing
  BaseStreetAddress address;

  // 0 for a negative speed, which changes nothing, and for a heading outside -1 to 360, which
  // leaves all but the speed; else 1.
  int32_t Locate(const BaseIntLatLon& position, int32_t newSpeed, int32_t newHeading,
                 const std::string& name);
};

struct RouteCriteria {
  bool bAvoidTollRoads = false;
  bool bUseHovLanes = false;   // without it, lanes for full cars are closed
  bool bAvoidTraffic = false;  // the device knows no traffic
};

// One leg: from the origin or a waypoint to the next waypoint or the destination.
struct PartialRoute {
  DirectedEdges edges;   // in travel order; shortcuts occur only in routes with waypoints
  int32_t length = 0;    // metres
  int32_t time = 0;      // hundredths of a second
  Location destination;  // as it was given; unset for a leg on one edge
};

struct BaseRouteInfo {
  std::vector<PartialRoute> legs;

  void Reset() { legs.clear(); }
};

// The points to draw of one leg, edge by edge.
struct PartialRoutePoints {
  std::vector<std::vector<BaseIntLatLon>> edgePoints;
};

struct RoutePathPoints {
  std::vector<PartialRoutePoints> legPoints;

  void Reset() { legPoints.clear(); }
};

// The driven parts of a leg's first and last edge, or of its only one.
struct PartialOrigDestPoints {
  std::vector<BaseIntLatLon> origPoints, destPoints, sameEdgePoints;
};

using RouteOrigDestPoints = std::vector<PartialOrigDestPoints>;  // by leg

struct RouteStruct {
  BaseRouteInfo route;
  RoutePathPoints pathPoints;  // the caller's to fill
  RouteOrigDestPoints odPoints;
};

using RouteHandleProxy = std::vector<RouteStruct>;  // the best route, then the alternatives

struct PartialRouteInfo {
  int32_t length = 0;  // metres
  int32_t time = 0;    // hundredths of a second
};

// How far a route runs on the roads of one name.
struct SummarySegment {
  std::string name;
  int32_t order = 0;   // rises along the route, with gaps
  int32_t length = 0;  // metres
};

inline BinPoint toBinPoint(const Location& location) {
  return toBinPoint(BaseIntLatLon{location.latitude, location.longitude});
}

}  // namespace micro
