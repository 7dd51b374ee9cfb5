#pragma once

#include <memory>
#include <vector>

#include "maneuvers/ServiceGuidance.h"
#include "region/Region.h"
#include "routing/service/ServiceRouting.h"

// A route through the started engine's map, and its maneuvers.
struct Trip {
  using Pieces = std::vector<std::unique_ptr<INavRoute>>;

  static micro::Location at(const region::Point& point) {
    micro::Location location;
    location.latitude = point.y / 10;
    location.longitude = point.x / 10;
    return location;
  }

  // Without a route it has no legs.
  explicit Trip(const std::vector<micro::Location>& stops) {
    micro::ServiceRouting& routing = *micro::ServiceRouting::GetInstance();
    const auto lock = routing.LockSequence();
    routing.Clear();
    routing.SetOrig(stops.front());
    routing.SetWaypoints({stops.begin() + 1, stops.end() - 1});
    routing.SetDest(stops.back());
    void* handle = nullptr;
    result = routing.Calc(handle);
    if (result == 0) routing.GetBaseRoutePath(handle, info, odPoints, 0);
  }
  Trip() = default;

  int next(int budget, std::unique_ptr<INavRoute>& piece, bool& more) const {
    INavRoute* made = nullptr;
    const int guided = micro::ServiceGuidance::GetInstance()->GeneratePartialGuidance(
        info, odPoints, budget, &made, more);
    piece.reset(made);
    return guided;
  }

  // None when one of them fails.
  Pieces guide(int budget = -1) const {
    micro::ServiceGuidance::GetInstance()->Reset();
    Pieces pieces;
    for (bool more = true; more;) {
      if (next(budget, pieces.emplace_back(), more) != 0) return {};
    }
    return pieces;
  }

  int result = 0;  // of routing
  micro::BaseRouteInfo info;
  micro::RouteOrigDestPoints odPoints;
};
