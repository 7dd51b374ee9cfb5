#pragma once

#include "follower/FollowerState.h"

// The parts of a navigation status that only tell the follower's state. The caller holds the route
// lock.
namespace Qz::Navigation {

// For a vehicle on the route.
void reportSpeedLimitAndLanes(const FollowerState& state, DerUvo::Events::NavigationStatus& status);

// Street, next turn and progress. For a status "off road" the turn is that from the vehicle back to
// its place on the route.
void reportProgress(const FollowerState& state, const Point& vehicle, const Point& placeOnRoute,
                    DerUvo::Events::NavigationStatus& status);

}  // namespace Qz::Navigation
