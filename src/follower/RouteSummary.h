#pragma once

#include "follower/FollowerState.h"

// The overview of a route. The caller holds the route lock.
namespace Qz::Navigation {

// False while a part of the route is missing. Without a route the summary stays as it is.
bool summarizeRoute(const FollowerState& state, const Route* route,
                    DerUvo::Events::RouteSummary& summary);

// Hands a summary of the current route to the service, if there is one.
void publishRouteSummary(const FollowerState& state);

DerUvo::Events::PointOfInterest destinationOf(const FollowerState& state);

}  // namespace Qz::Navigation
