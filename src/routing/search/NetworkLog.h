#pragma once

#include <string>

#include "routing/network/AbstractNetwork.h"

// For hunting faults of a search by hand: each call appends to a file, the first two to one in the
// working folder. Nothing calls them in a shipped library.
namespace micro::NetworkLog {

// Names an edge in gs_problem.txt.
void Log(OrvikReader* reader, const DirectedEdgeId& edge);
// Names a step between two vertices in network_log.txt.
void LogNode(OrvikReader* reader, bool backward, const NodeId& from, const NodeId& to,
             int32_t fromIndex, int32_t toIndex);
// These write a road's shape as a line that map tools read.
void LogNode(OrvikReader* reader, const NodeId& node, const std::string& path);
void ToRF2(const std::string& path, const FeatureId& id, OrvikReader* reader, bool up,
           bool junction);

}  // namespace micro::NetworkLog
