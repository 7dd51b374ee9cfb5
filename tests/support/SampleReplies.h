#pragma once

#include <string>

#include "support/StandInServer.h"

// What a navigation server says about one straight road, "Main St": 1002 m northward from 37.77490,
// -122.41940, route 7 of session "S1", edge 5, 50 km/h. All bytes are laid by hand.
namespace support {

// Whole bodies.
std::string samplePlan();
std::string sampleStart(int routeId = 7);  // in units
std::string sampleSearch();                // "Cafe", id 11

// Fills the server's table: the three above, the same route for a static start and, as route 8, for
// a reroute; a bare success for the other actions; "/speed.png" and "/heartbeat.png" for the probes
// of the network; "/BigTileConfig" with levels 0 and 1, each big tile holding one tile.
void serveSamples(StandInServer& server);

// The reply to "/<layer>/<y>/<x>" under that configuration, of a serialised VectorMapTile.
HttpReply bigTileOf(const std::string& tile);

}  // namespace support
