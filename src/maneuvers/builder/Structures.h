#pragma once

#include "maneuvers/route/NavRoute.h"

namespace micro {

// Notes the bridges and tunnels that have Chinese names as such. A maneuver keeps such a name only
// if it lies wholly on the one structure, or has no other.
void ParseEdgeSpecialFlag(NavRoute& route);

}  // namespace micro
