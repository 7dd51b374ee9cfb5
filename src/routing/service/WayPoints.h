#pragma once

#include <vector>

#include "routing/model/RouteTypes.h"

namespace micro {

constexpr size_t mostWayPoints = 5;

// Into the order of the shortest straight tour; among equal ones the given order comes first.
void OptimizeWayPoints(const Location& origin, std::vector<Location>& waypoints,
                       const Location& destination);

bool isTooClose(const Location& a, const Location& b);  // under 2 metres

}  // namespace micro
