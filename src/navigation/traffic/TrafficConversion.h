#pragma once

#include "follower/NavAgent.h"

// The server's traffic records as the host gets them: in metres, km/h and degrees, and placed on
// the follower's route. What a record lacks stays unset. Any thread may call.
namespace Qz::Navigation {

DerUvo::Events::TrafficIncident Convert(const Events::Internal::TrafficIncident& incident,
                                        const NavAgent& agent);

// With its incidents in the order of travel; those off the route come first.
DerUvo::Events::TrafficDetail Convert(const Events::Internal::TrafficSegment& segment,
                                      const NavAgent& agent);

}  // namespace Qz::Navigation
