#pragma once

#include <span>
#include <string_view>

#include "maneuvers/builder/Relations.h"
#include "maneuvers/route/NavRoute.h"

namespace micro {

// The lanes that lead on, from pairs such as "1/10,2/11".
std::vector<int> ParseLC(std::string_view pairs);

// The arrows that are shown for a lane with these marks, to a driver who turns by this type.
int arrowsOf(std::uint32_t marks, int direction);

// Gives each maneuver but the last the lanes before it, from left to right, if the map says which
// of them lead along the route.
void HandleLaneInfo(std::span<const Relations> relations, NavRoute& route);

}  // namespace micro
