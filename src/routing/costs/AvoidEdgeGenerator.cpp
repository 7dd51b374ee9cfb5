/*
 * Enters penalties for avoided edges into the costs, then climbs to the shortcuts over them, one
 * level per round, until handUp finds no further uplinks. AddEdges starts from base edges and
 * leaves existing penalties of those alone, while SetAvoidDirectEdgeIDs starts from the edges as
 * given and overwrites theirs.
 */
#include "routing/costs/AvoidEdgeGenerator.h"

#include "routing/model/Cost.h"
#include "routing/network/ShortcutCommon.h"

namespace micro::AvoidEdgeGenerator {
namespace {

// Adds the penalties of edges of one level to the shortcuts over them, which it returns.
DirectedEdges handUp(const DirectedEdges& edges, AvoidEdgeIdMap& avoided,
                     RouteAttrsAccess& access) {
  std::unordered_map<DirectedEdgeId, DirectedEdgeId, DirectedEdgeHash> covered;
  DirectedEdges uplinks;
  for (const DirectedEdgeId& edge : edges) {
    DirectedEdgeId uplink;
    if (const auto known = covered.find(edge); known != covered.end()) {
      uplink = known->second;
    } else {
      DirectedEdges chain;
      if (!ShortcutCommon::GetUplink(edge, uplink, chain, access)) continue;
      // Remembers the uplink for the whole chain under it, so its other edges need no lookup of
      // their own.
      for (const DirectedEdgeId& part : chain) covered[part] = uplink;
    }
    // Has to be tested before the next line creates the entry. Of two edges under one new
    // shortcut, the first lists it and the second only adds its penalty.
    if (!avoided.IsContain(uplink)) uplinks.push_back(uplink);
    avoided[uplink] = sumOf(avoided.Get(uplink), avoided.Get(edge));
  }
  return uplinks;
}

}  // namespace

void AddEdges(const DirectedEdges& edges, DynamicCM& costs, RouteAttrsAccess& access) {
  DirectedEdges roads;
  for (const DirectedEdgeId& edge : edges) {
    // Level 1 is a base edge already; anything else is expanded into its base edges first.
    if (ShortcutCommon::GetFeatureScLevel(edge.id, access.Reader()) == 1)
      roads.push_back(edge);
    else
      ShortcutCommon::ExpandFcShortcutToBaseEdge(edge, roads, access);
  }

  DirectedEdges level;
  for (const DirectedEdgeId& id : roads) {
    const std::optional<Edge> road = Edge::read(id, access);
    // Handing up the penalty of an edge that already has one, or is listed twice, would add it to
    // the shortcuts again.
    if (!road || costs.avoided.IsContain(id)) continue;
    costs.avoided[id] = costs.CalcAvoidPunishCost(*road);
    level.push_back(id);
  }
  while (!level.empty()) level = handUp(level, costs.avoided, access);
}

void SetAvoidDirectEdgeIDs(DirectedEdges edges, DynamicCM& costs, RouteAttrsAccess& access) {
  for (; !edges.empty(); edges = handUp(edges, costs.avoided, access))
    for (const DirectedEdgeId& id : edges)
      if (const std::optional<Edge> edge = Edge::read(id, access))
        costs.avoided[id] = costs.CalcAvoidPunishCost(*edge);
}

}  // namespace micro::AvoidEdgeGenerator
