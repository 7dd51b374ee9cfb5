#pragma once

#include "follower/FollowerState.h"

// The overview of the current route. The caller holds the route lock.
namespace Qz::Navigation {

// False while a part of the route is missing. Without a route the summary stays as it is.
bool summarizeRoute(const FollowerState& state, DerUvo::Events::RouteSummary& summary);

// Hands a summary to the service, if there is a route.
void publishRouteSummary(const FollowerState& state);

DerUvo::Events::PointOfInterest destinationOf(const FollowerState& state);

}  // namespace Qz::Navigation
