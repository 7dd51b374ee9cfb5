#pragma once

#include "positioning/horizon/TimePoint.h"
#include "positioning/model/TxEdge.h"

namespace CPNL {

class TxRouteManager;

// Whether the way from one directed edge onto the next one is forbidden at this time (UTC).
bool RestrictionCheck(const TxEdgeNode& from, const TxEdgeNode& to, TimePoint utc);

// Whether an edge is part of a route; never without routes. With `checkEndPoint` the route must
// also enter it at its first point (`fromStart`) or at its last one.
bool IsEdgeOnRoute(const TxEdge& edge, bool fromStart, const TxRouteManager* routes,
                   bool checkEndPoint);

}  // namespace CPNL
