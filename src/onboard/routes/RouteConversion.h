#pragma once

#include <cstdint>

#include "maneuvers/route/INavRoute.h"
#include "messages/internal/Navigation.h"
#include "routing/model/RouteTypes.h"

// The engine's routes and maneuvers as the records of events. For the routing executor only, which
// alone draws ids.
namespace Qz::Onboard {

int AllocNewRouteId();
// Always above those of the servers' edges.
int AllocNewEdgeId();

struct RouteTotals {
  double metres = 0;
  int64_t seconds = 0;
};
RouteTotals totalsOf(const micro::BaseRouteInfo& route);

// Of a RouteResult or a GuidanceResult.
DerUvo::Events::NavigationErrorCode errorCodeOf(int result);

// The type and the street names of a maneuver's turn.
void describeTurn(const ruvadav::RUVADAV_SEGMENT& maneuver, DerUvo::Events::RouteTurn& turn);
// All of one of the route's maneuvers, with its edges and lanes.
void TransferSegmentData(INavRoute& route, Events::Internal::Segment& segment,
                         const ruvadav::RUVADAV_SEGMENT& maneuver);

}  // namespace Qz::Onboard
