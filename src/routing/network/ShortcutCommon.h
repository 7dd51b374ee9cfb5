#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/records/BaseEdgeSummary.h"
#include "routing/network/BaseNetwork.h"

// Up and down between the levels of shortcuts, whose rules stand in ShortcutChains. These functions
// run on the reader's thread. Chains are in travel order.
namespace micro::ShortcutCommon {

// 1 for roads, 2 to 5 for shortcuts, else -1.
int32_t GetFeatureScLevel(const FeatureId& id, OrvikReader* reader);

// The shortcut over an edge as it is travelled, and the chain around the edge.
bool GetUplink(const DirectedEdgeId& edge, DirectedEdgeId& uplink, DirectedEdges& chain,
               RouteAttrsAccess& access);

// These append all that a shortcut covers, or nothing and answer false: the edges of the level
// below; the roads, by following the network; the roads, as the shortcut lists them.
bool ExpandFcShortcut(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                      RouteAttrsAccess& access, bool useCount = true);
bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                RouteAttrsAccess& access);
bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                OrvikReader* reader);
// The roads by whichever of the two ways works; none when neither does.
DirectedEdges GetBaseEdges(const DirectedEdgeId& shortcut, RouteAttrsAccess& access);

// The streets that a shortcut runs on, in travel order.
std::vector<Qz::MapDb::BaseEdgeSummary> GetShortcutSummary(const DirectedEdgeId& shortcut,
                                                           OrvikReader* reader);

// For writers of databases. The class of the best road at the edge's end, at least the given one.
int32_t GetMaxConnectRoadFc(const DirectedEdgeId& edge, int32_t functionClass, OrvikReader* reader);
// Reads the shape of every edge. It compares nothing, so it is always true.
bool VerifyShortcutShapePoints(const DirectedEdges& chain, OrvikReader* reader);

}  // namespace micro::ShortcutCommon
