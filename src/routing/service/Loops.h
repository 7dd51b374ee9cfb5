#pragma once

#include <cstdint>
#include <optional>

#include "routing/search/TravelNetwork.h"

namespace micro {

// A shortcut can only be left at its end, so the way over one may pass a turn and come back to it.
// Gives the route, which begins at that time, without what lies between two of its roads that may
// be driven one after the other. The network must be a forward one.
DirectedEdges WithoutLoops(const DirectedEdges& route, uint32_t startTime, TravelNetwork& network,
                           RouteAttrsAccess& access);

// Where a search forward stands when it has followed the route to its last road; nothing where it
// wouldn't follow it.
std::optional<NodeId> FollowToEnd(const DirectedEdges& route, uint32_t startTime,
                                  TravelNetwork& network, RouteAttrsAccess& access);

}  // namespace micro
