#pragma once

#include <optional>

#include "maneuvers/records/Records.h"
#include "routing/model/RouteTypes.h"

// How far the device's map can take over a route that was made elsewhere. Such a route is input
// from outside: its indexes and shapes are checked here.
namespace micro {

// How many of the first maneuvers lie in the map, end on one of its roads, and together have at
// most so many metres.
int coveredManeuvers(OrvikReader& reader, const ruvadav::Segments& segments,
                     const ruvadav::Edges& edges, int mostMetres);

// The end of an edge, as the place to route to; none when it has no heading.
std::optional<Location> SetDivisionDest(ruvadav::Edge edge);

}  // namespace micro
