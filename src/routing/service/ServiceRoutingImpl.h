#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "routing/model/RouteTypes.h"

namespace micro {

class RouteAttrsAccess;

// The state of the routing service, and its calculations over a reader that the caller lends. It
// keeps nothing of a reader between calls. Used by one thread at a time, but for `aborted`.
class ServiceRoutingImpl {
 public:
  // What to calculate next.
  struct Trip {
    Location origin, destination;
    std::vector<Location> waypoints;
    uint32_t startTime = 0;  // 0: each leg starts now
  };
  struct Settings {
    int32_t style = 1;
    RouteCriteria criteria;
    uint32_t mostRoutes = 1;
    bool keepsOrder = true;
    DirectedEdges invalidEdges;
  };

  // A RouteResult. Replaces the routes.
  int32_t Calc(RouteAttrsAccess& access);
  void CalcParkingRoutes(const std::vector<Location>& parkings, const Location& from,
                         RouteAttrsAccess& access);
  void Clear();  // all but the settings

  Trip trip;
  Settings settings;
  std::atomic<bool> aborted = false;

  RouteHandleProxy routes;
  std::vector<PartialRouteInfo> routeInfos;  // of the best route's legs on one edge
  int32_t routeCost = INT32_MAX;             // of the last leg
  std::vector<RouteStruct> parkingRoutes;

 private:
  class Binding;

  void ForgetRoutes();
  int32_t DeriveRoutes(Binding& binding, const std::vector<Location>& stops);
};

}  // namespace micro
