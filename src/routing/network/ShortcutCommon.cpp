#include "routing/network/ShortcutCommon.h"

#include <algorithm>
#include <iostream>
#include <span>

#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/helpers/RouteRecordBuilders.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/records/CombinedAttrs.h"
#include "routing/network/Edge.h"

namespace micro::ShortcutCommon {

using namespace Qz::MapDb;

namespace {

constexpr int32_t topLevel = 5;
constexpr uint8_t bothWays = 3;

void warnOfCircle(const DirectedEdgeId& edge) {
  std::cout << "Circle.DirectedEdgeId:(" << edge.id.featSet << ',' << edge.id.index << ','
            << (edge.direction != 0) << ")\n";
}

std::span<const Restriction> restrictionsOf(const DirectedEdgeId& edge, RouteAttrsAccess& access) {
  RouteAttrsItem* const record = access.GetRouteAttrs(edge.id);
  const Restriction* words = nullptr;
  const uint32_t count = record ? record->GetRestrictions(&words, edge.direction, 0) : 0;
  return {words, count};
}

// The parts of a shortcut are known as it is travelled forward.
void appendAsTravelled(const DirectedEdgeId& shortcut, std::span<const DirectedEdgeId> parts,
                       DirectedEdges& edges) {
  if (shortcut.direction)
    edges.insert(edges.end(), parts.begin(), parts.end());
  else
    std::transform(parts.rbegin(), parts.rend(), std::back_inserter(edges), reversed);
}

// The recursion ends, since each expansion leads to a lower level.
bool appendRoads(const DirectedEdgeId& shortcut, DirectedEdges& roads, RouteAttrsAccess& access) {
  DirectedEdges parts;
  if (!ExpandFcShortcut(shortcut, parts, access)) return false;
  for (const DirectedEdgeId& part : parts) {
    if (GetFeatureScLevel(part.id, access.reader()) <= 1)
      roads.push_back(part);
    else if (!appendRoads(part, roads, access))
      return false;
  }
  return roads.size() < longestChain;
}

AttrScExpand* storedExpansion(const DirectedEdgeId& shortcut, OrvikReader* reader) {
  return ReadAttr<AttrScExpand>(reader, shortcut.id, PlombSymbol::ATTRNAME_SC_EXPAND);
}

}  // namespace

int32_t GetFeatureScLevel(const FeatureId& id, OrvikReader* reader) {
  if (OrvikHelperEx::IsBaseEdge(id, reader)) return 1;
  const int32_t level = RouteAttrAccess::GetShortcutLevel(id, reader);
  return level > 0 ? level + 1 : -1;
}

bool IsShortcutCandidate(const RouteAttrsValue& record, int32_t minClass) {
  return record.GetFunctionClass() >= minClass && record.GetTrafficDirectionFlow() != 0 &&
         record.GetRoadType() != privateRoadType;
}

bool IsSameTrafficCondition(const RouteAttrsValue& a, const RouteAttrsValue& b) {
  const auto isThrough = [](const RouteAttrsValue& record) {
    return record.IsThroughTraffic() && record.GetRoadType() != privateRoadType;
  };
  return isThrough(a) == isThrough(b) && a.IsHov() == b.IsHov();
}

bool IsTurnRestriction(const DirectedEdgeId& from, const DirectedEdgeId& to, bool alsoReverse,
                       RouteAttrsAccess& access) {
  constexpr size_t mostCompared = 100;
  std::span<const Restriction> left = restrictionsOf(from, access);
  left = left.first(std::min(left.size(), mostCompared));
  if (std::ranges::find_first_of(left, restrictionsOf(to, access), {}, RestrictionKey,
                                 RestrictionKey) != left.end())
    return true;
  return alsoReverse && IsTurnRestriction(reversed(to), reversed(from), false, access);
}

bool GetFcScNextDE(DirectedEdgeId& edge, BaseNetwork& network, const ChainKind& kind,
                   RouteAttrsAccess& access, bool skipTurnCheck) {
  if (isInJunction(edge, access) || !network.SetCurrentEdge(edge)) return false;
  DirectedEdgeId next;
  uint32_t candidates = 0;
  RouteAttrsItem* record;
  for (DirectedEdgeId met; candidates < 2 && network.NextEdge(met, record);) {
    if (met == reversed(edge) || !IsShortcutCandidate(*record, kind.minClass)) continue;
    ++candidates;
    next = met;
  }
  if (candidates != 1 || next == edge) return false;

  const RouteAttrsItem* const own = access.GetRouteAttrs(edge.id);
  record = access.GetRouteAttrs(next.id);
  if (!own || !record || !IsSameTrafficCondition(*own, *record) ||
      record->GetFunctionClass() != kind.functionClass ||
      OrvikHelperEx::GetTrafficDirectionFlow(next, *record) != kind.flow)
    return false;
  const bool isForward = network.direction() == AbstractNetwork::Forward;
  if (!skipTurnCheck && IsTurnRestriction(isForward ? edge : next, isForward ? next : edge,
                                          kind.flow == bothWays, access))
    return false;
  edge = next;
  return true;
}

DirectedEdges TraceFcShortcutForward(const DirectedEdgeId& start, const ChainKind& kind,
                                     RouteAttrsAccess& access, uint32_t maxCount) {
  BaseNetwork network(access, AbstractNetwork::Forward);
  DirectedEdges chain{start};
  DirectedEdgeId edge = start;
  while (chain.size() != maxCount && chain.size() < longestChain &&
         GetFcScNextDE(edge, network, kind, access, maxCount > 0)) {
    if (chain.size() > 1 && edge.id == start.id) {
      warnOfCircle(edge);
      break;
    }
    chain.push_back(edge);
  }
  return chain;
}

void TraceFcShortcutBackward(DirectedEdges& chain, const ChainKind& kind,
                             RouteAttrsAccess& access) {
  BaseNetwork network(access, AbstractNetwork::Backward);
  std::ranges::reverse(chain);  // so that it grows at its end
  DirectedEdgeId edge = chain.back();
  while (chain.size() < longestChain && GetFcScNextDE(edge, network, kind, access, false) &&
         !isInJunction(edge, access)) {
    if (chain.size() > 1 && edge.id == chain.front().id) {
      warnOfCircle(edge);
      break;
    }
    chain.push_back(edge);
  }
  std::ranges::reverse(chain);
}

bool GetUplink(const DirectedEdgeId& edge, DirectedEdgeId& uplink, DirectedEdges& chain,
               RouteAttrsAccess& access) {
  const RouteAttrsItem* const record = access.GetRouteAttrs(edge.id);
  const int32_t level = GetFeatureScLevel(edge.id, access.reader()) + 1;
  if (!record || level < 2 || level > topLevel || record->GetFunctionClass() < level) return false;
  const ChainKind kind{record->GetFunctionClass(),
                       OrvikHelperEx::GetTrafficDirectionFlow(edge, *record), level};
  chain = TraceFcShortcutForward(edge, kind, access, 0);
  // An edge names the shortcut that ends with it, so the first that names one ends the chain.
  const auto last = std::ranges::find_if(chain, [&](const DirectedEdgeId& part) {
    const RouteAttrsItem* const item = access.GetRouteAttrs(part.id);
    return item && item->GetUpLink(uplink, part.direction);
  });
  if (last == chain.end()) return false;
  chain.erase(last + 1, chain.end());
  TraceFcShortcutBackward(chain, kind, access);
  return true;
}

bool ExpandFcShortcut(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                      RouteAttrsAccess& access, bool useCount) {
  OrvikReader* const reader = access.reader();
  const RouteAttrsItem* const record = access.GetRouteAttrs(shortcut.id);
  DirectedEdgeId first;
  if (!record || record->GetShortcutLevel() == 0 || !record->GetDownLink(first)) return false;
  const int32_t level = record->GetShortcutLevel() + 1;
  const int32_t levelBelow = GetFeatureScLevel(first.id, reader);
  if (levelBelow >= level || (levelBelow <= 1 && !reader->GetFileName(first.id))) return false;

  const uint32_t count = useCount ? record->GetDownLinkCount() : 0;
  const ChainKind kind{record->GetFunctionClass(), record->GetTrafficDirectionFlow(), level};
  const DirectedEdges parts = TraceFcShortcutForward(first, kind, access, count);
  const bool isWhole = parts.size() >= count && parts.size() < longestChain;
  if (!isWhole || std::ranges::any_of(parts, [&](const DirectedEdgeId& part) {
        return GetFeatureScLevel(part.id, reader) >= level;
      }))
    return false;
  appendAsTravelled(shortcut, parts, edges);
  return true;
}

bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                RouteAttrsAccess& access) {
  DirectedEdges roads;
  if (!appendRoads(shortcut, roads, access)) return false;
  edges.insert(edges.end(), roads.begin(), roads.end());
  return true;
}

bool ExpandFcShortcutToBaseEdge(const DirectedEdgeId& shortcut, DirectedEdges& edges,
                                OrvikReader* reader) {
  const AttrScExpand* const stored = storedExpansion(shortcut, reader);
  const DirectedEdgeId* roads = nullptr;
  const uint32_t count = stored ? stored->GetExpandShortcuts(&roads) : 0;
  appendAsTravelled(shortcut, {roads, count}, edges);
  return count > 0;
}

DirectedEdges GetBaseEdges(const DirectedEdgeId& shortcut, RouteAttrsAccess& access) {
  DirectedEdges roads;
  if (!ExpandFcShortcutToBaseEdge(shortcut, roads, access.reader()))
    ExpandFcShortcutToBaseEdge(shortcut, roads, access);
  return roads;
}

std::vector<BaseEdgeSummary> GetShortcutSummary(const DirectedEdgeId& shortcut,
                                                OrvikReader* reader) {
  const AttrScExpand* const stored = storedExpansion(shortcut, reader);
  const BaseEdgeSummary* first = nullptr;
  const uint32_t count = stored ? stored->GetEdgeSummarys(&first) : 0;
  std::vector<BaseEdgeSummary> streets(first, first + count);
  if (!shortcut.direction) std::ranges::reverse(streets);
  return streets;
}

int32_t GetMaxConnectRoadFc(const DirectedEdgeId& edge, int32_t functionClass,
                            OrvikReader* reader) {
  std::array<DirectedEdgeId, OrvikHelperEx::mostConnectedEdges> edges;
  const uint32_t count = OrvikHelperEx::GetConnectedEdges(edge, edges, reader);
  const FeatType type = reader->GetFeatType(edge.id);
  for (const DirectedEdgeId& met : std::span(edges).first(count))
    functionClass =
        std::max(functionClass, OrvikHelperEx::GetOptimizedFeatureFc(met.id, type, reader));
  return functionClass;
}

uint32_t GetShortcutCombinedAttrsEx(const FeatureId& shortcut, RouteAttrsAccess& access) {
  using FcShortcutCombinedAttrsEx::HasDownLinkCount;
  DirectedEdges parts;
  ExpandFcShortcut({shortcut, 1}, parts, access, false);
  RouteAttrsValue* const record = access.GetRouteAttrsDirectly(shortcut);
  if (!record) return 0;
  return (OrvikHelperEx::GetShortcutCombinedAttrsEx(*record) & ~HasDownLinkCount.with(1)) |
         HasDownLinkCount.with(parts.size() != record->GetDownLinkCount());
}

}  // namespace micro::ShortcutCommon
