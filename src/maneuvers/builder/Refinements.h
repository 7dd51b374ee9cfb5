#pragma once

#include <span>

#include "maneuvers/builder/Relations.h"
#include "maneuvers/route/NavRoute.h"

// What is done to the maneuvers of a piece after the generator has made them, in this order.
namespace micro {

// Whether a piece begins or ends at a waypoint that the trip passes on its way along a road.
struct Passing {
  bool atStart = false, atEnd = false;
};

// A first or last maneuver of no length joins its neighbour, unless it is a turn that somebody who
// drives on must make: at a waypoint, or back along the road.
void MergeExtraSegment(NavRoute& route, Passing waypoints = {});

// Folds a fork that follows a turn at once into it, and marks twin turns, bridges, tunnels, strong
// names, toll booths and the kinds of exits.
void AddNavInfo(std::span<const Relations> relations, NavRoute& route);

// Whoever has driven some way in a roundabout is told to leave it.
void AddExtraTurnType(NavRoute& route);

// Chooses the three longest roads.
void AddSummary(NavRoute& route);

}  // namespace micro
