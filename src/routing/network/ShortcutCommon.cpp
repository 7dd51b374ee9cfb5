/*
 * Climbs from an edge to the shortcut above it, and unfolds a shortcut into the edges below it or
 * right down to the roads. ShortcutChains follows the network, with records fetched through
 * RouteAttrsAccess, while the functions here choose the level, check the chain and bring it into
 * travel order. The roads come either from unfolding level by level or from the list stored with
 * the shortcut.
 */
#include "routing/network/ShortcutCommon.h"

#include <algorithm>
#include <span>

#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/helpers/ShortcutChains.h"
#include "mapdb/plomb/PlombSymbol.h"

namespace micro::ShortcutCommon {

using namespace Qz::MapDb;

namespace {

constexpr int32_t topLevel = 5;

// The chains fetch records through the caller's access, held by reference, so they must not
// outlive it.
ShortcutChains chainsOf(RouteAttrsAccess& access) {
  return ShortcutChains([&access](const FeatureId& id) { return access.GetRouteAttrs(id); });
}

// The parts of a shortcut are known as it is travelled forward.
void appendAsTravelled(const DirectedEdgeId& shortcut, std::span<const DirectedEdgeId> parts,
                       DirectedEdges& edges) {
  // Backward, both the order and each part turn round: a, b, c becomes c, b, a, each in its other
  // direction.
  if (shortcut.direction)
    edges.insert(edges.end(), parts.begin(), parts.end());
  else
    std::transform(parts.rbegin(), parts.rend(), std::back_inserter(edges), reversed);
}

// The recursion ends, since each expansion leads to a lower level.
bool appendRoads(const DirectedEdgeId& shortcut, DirectedEdges& roads, RouteAttrsAccess& access) {
  // On failure roads may already hold some parts, so callers pass a list that they can throw away.
  DirectedEdges parts;
  if (!ExpandFcShortcut(shortcut, parts, access)) return false;
  for (const DirectedEdgeId& part : parts) {
    // An edge of unknown level, -1, is also taken as it is and not unfolded.
    if (GetFeatureScLevel(part.id, access.Reader()) <= 1)
      roads.push_back(part);
    else if (!appendRoads(part, roads, access))
      return false;
  }
  // The limit applies to all roads gathered so far, not just to those of this shortcut.
  return roads.size() < ShortcutChains::longest;
}

AttrScExpand* storedExpansion(const DirectedEdgeId& shortcut, OrvikReader* reader) {
  return ReadAttr<AttrScExpand>(reader, shortcut.id, PlombSymbol::ATTRNAME_SC_EXPAND);
}

}  // namespace

// The levels here are one above those of RouteAttrsItem::GetShortcutLevel: its 1 to 4 become 2 to
// 5, which leaves 1 for roads.
int32_t GetFeatureScLevel(const FeatureId& id, OrvikReader* reader) {
  if (OrvikHelperEx::IsBaseEdge(id, reader)) return 1;
  const int32_t level = RouteAttrAccess::GetShortcutLevel(id, reader);
  return level > 0 ? level + 1 : -1;
}

bool GetUplink(const DirectedEdgeId& edge, DirectedEdgeId& uplink, DirectedEdges& chain,
               RouteAttrsAccess& access) {
  const RouteAttrsItem* const record = access.GetRouteAttrs(edge.id);
  const int32_t level = GetFeatureScLevel(edge.id, access.Reader()) + 1;
  // The level sought is one above the edge's own: 2 for a road, while an edge at level 5 has
  // nothing above it and one of unknown level gives 0. The function class must be no smaller than
  // that level, so a road of class 1 has no shortcut over it.
  if (!record || level < 2 || level > topLevel || record->GetFunctionClass() < level) return false;
  const ShortcutChains chains = chainsOf(access);
  const ShortcutChains::Kind kind{record->GetFunctionClass(),
                                  OrvikHelperEx::GetTrafficDirectionFlow(edge, *record), level};
  chain = chains.TraceFcShortcutForward(edge, kind, 0);
  // An edge names the shortcut that ends with it, so the first that names one ends the chain.
  const auto last = std::ranges::find_if(chain, [&](const DirectedEdgeId& part) {
    // The search also fills uplink, which stays as it was if no part names a shortcut.
    const RouteAttrsItem* const item = access.GetRouteAttrs(part.id);
    return item && item->GetUpLink(uplink, part.direction);
  });
  if (last == chain.end()) return false;
  // What lies beyond the naming edge belongs to no part of this shortcut, so it goes before the
  // chain is extended backward from the edge.
  chain.erase(last + 1, chain.end());
  chains.TraceFcShortcutBackward(chain, kind);
  return true;
}

bool ExpandFcShortcut(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                      RouteAttrsAccess& access, bool useCount) {
  OrvikReader* const reader = access.Reader();
  const RouteAttrsItem* const record = access.GetRouteAttrs(shortcut.id);
  DirectedEdgeId first;
  if (!record || record->GetShortcutLevel() == 0 || !record->GetDownLink(first)) return false;
  // This brings the record's level to the scale of GetFeatureScLevel, so that the two can be
  // compared. Each part must lie below it, and appendRoads relies on that to come to an end.
  const int32_t level = record->GetShortcutLevel() + 1;
  const int32_t levelBelow = GetFeatureScLevel(first.id, reader);
  if (levelBelow >= level || (levelBelow <= 1 && !reader->GetFileName(first.id))) return false;

  // The count is taken before the trace, which asks the access for further records and may push
  // this one out of the cache.
  const uint32_t count = useCount ? record->GetDownLinkCount() : 0;
  const DirectedEdges parts = chainsOf(access).TraceDown(shortcut.id, level, count);
  // With a count of 5, a trace of 4 parts is refused. Without the count, only the upper limit is
  // checked.
  const bool isWhole = parts.size() >= count && parts.size() < ShortcutChains::longest;
  if (!isWhole || std::ranges::any_of(parts, [&](const DirectedEdgeId& part) {
        return GetFeatureScLevel(part.id, reader) >= level;
      }))
    return false;
  appendAsTravelled(shortcut, parts, edges);
  return true;
}

bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                RouteAttrsAccess& access) {
  // The roads are gathered apart, so that a failure halfway leaves the caller's edges untouched.
  DirectedEdges roads;
  if (!appendRoads(shortcut, roads, access)) return false;
  edges.insert(edges.end(), roads.begin(), roads.end());
  return true;
}

bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                OrvikReader* reader) {
  const AttrScExpand* const stored = storedExpansion(shortcut, reader);
  const DirectedEdgeId* roads = nullptr;
  // Without a stored expansion the count is 0, and the empty span appends nothing.
  const uint32_t count = stored ? stored->GetExpandShortcuts(&roads) : 0;
  appendAsTravelled(shortcut, {roads, count}, edges);
  return count > 0;
}

DirectedEdges GetBaseEdges(const DirectedEdgeId& shortcut, RouteAttrsAccess& access) {
  DirectedEdges roads;
  // The stored list takes a single read, so it is tried before the network is followed. If it
  // fails it has appended nothing, and the second way starts from an empty list.
  if (!ExpandFcShortcutToBaseEdge(shortcut, roads, access.Reader()))
    ExpandFcShortcutToBaseEdge(shortcut, roads, access);
  return roads;
}

std::vector<BaseEdgeSummary> GetShortcutSummary(const DirectedEdgeId& shortcut,
                                                OrvikReader* reader) {
  const AttrScExpand* const stored = storedExpansion(shortcut, reader);
  const BaseEdgeSummary* first = nullptr;
  const uint32_t count = stored ? stored->GetEdgeSummarys(&first) : 0;
  // The streets are copied, so the result does not depend on the reader's value, and reversing
  // them leaves that value alone.
  std::vector<BaseEdgeSummary> streets(first, first + count);
  if (!shortcut.direction) std::ranges::reverse(streets);
  return streets;
}

int32_t GetMaxConnectRoadFc(const DirectedEdgeId& edge, int32_t functionClass,
                            OrvikReader* reader) {
  std::array<DirectedEdgeId, OrvikHelperEx::mostConnectedEdges> edges;
  const uint32_t count = OrvikHelperEx::GetConnectedEdges(edge, edges, reader);
  const FeatType type = reader->GetFeatType(edge.id);
  // The largest number wins: given 3, with classes 2 and 4 met, the result is 4. If no edge is
  // met, the given class comes back.
  for (const DirectedEdgeId& met : std::span(edges).first(count))
    functionClass =
        std::max(functionClass, OrvikHelperEx::GetOptimizedFeatureFc(met.id, type, reader));
  return functionClass;
}

bool VerifyShortcutShapePoints(const DirectedEdges& chain, OrvikReader* reader) {
  std::vector<BinPoint> shape;
  for (const DirectedEdgeId& edge : chain)
    OrvikHelperEx::GetDirectedEdgeShapePoints(edge, shape, reader->GetFeatType(edge.id), reader);
  return true;
}

}  // namespace micro::ShortcutCommon
