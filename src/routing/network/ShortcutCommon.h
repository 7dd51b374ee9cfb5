#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/records/BaseEdgeSummary.h"
#include "routing/network/BaseNetwork.h"

// A shortcut stands for a chain of like edges of the level below, which no other edge of its level
// joins. These functions find such chains, and go up and down between the levels. They run on the
// reader's thread. Chains are in travel order.
namespace micro::ShortcutCommon {

constexpr size_t longestChain = 65535;  // more edges than this run in a circle

// 1 for roads, 2 to 5 for shortcuts, else -1.
int32_t GetFeatureScLevel(const FeatureId& id, OrvikReader* reader);

bool IsShortcutCandidate(const RouteAttrsValue& record, int32_t minClass);
bool IsSameTrafficCondition(const RouteAttrsValue& a, const RouteAttrsValue& b);
// Whether both edges belong to one restriction; on request also when driven the other way.
bool IsTurnRestriction(const DirectedEdgeId& from, const DirectedEdgeId& to, bool alsoReverse,
                       RouteAttrsAccess& access);

// What the edges of one chain have in common.
struct ChainKind {
  int32_t functionClass;
  uint8_t flow;      // as the chain is travelled
  int32_t minClass;  // of the edges whose joining ends it
};

// Steps to the chain's next edge in the network's direction; false where the chain ends.
bool GetFcScNextDE(DirectedEdgeId& edge, BaseNetwork& network, const ChainKind& kind,
                   RouteAttrsAccess& access, bool skipTurnCheck);
// The chain from the edge on. With a count above 0 it ends there, and not at restrictions.
DirectedEdges TraceFcShortcutForward(const DirectedEdgeId& start, const ChainKind& kind,
                                     RouteAttrsAccess& access, uint32_t maxCount);
// Puts the edges before the chain's first one in front of it.
void TraceFcShortcutBackward(DirectedEdges& chain, const ChainKind& kind, RouteAttrsAccess& access);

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
// The word of a compressed record, which announces a count of down links only where following the
// network gives another.
uint32_t GetShortcutCombinedAttrsEx(const FeatureId& shortcut, RouteAttrsAccess& access);

}  // namespace micro::ShortcutCommon
