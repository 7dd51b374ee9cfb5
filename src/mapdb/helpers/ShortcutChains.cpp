/*
 * Follows roads from node to node to find the chain of edges that makes up a shortcut.
 * CandidatesAt walks round a node and collects the edges that could continue, GetFcScNextDE
 * accepts one only if it is the sole choice and fits the wanted kind, and the trace functions
 * repeat that step until it fails, a limit is reached or the chain closes. Records come from
 * records_, and a later read may overwrite an earlier record, so what is needed longer is copied
 * out first.
 */
#include "mapdb/helpers/ShortcutChains.h"

#include <algorithm>
#include <iostream>
#include <optional>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/records/RoadKinds.h"

namespace Qz::MapDb {
namespace {

constexpr uint8_t privateRoad = 7;
constexpr uint8_t bothWays = 3;
constexpr uint32_t mostEdgesOfNode = 1024;  // where the walk ends in a ring that never closes

// Direction 0 becomes 1 and any other becomes 0.
DirectedEdgeId turnedRound(const DirectedEdgeId& edge) {
  return {edge.id, static_cast<uint8_t>(edge.direction == 0)};
}

// Whether it is open to through traffic, and whether only to full cars.
std::optional<std::pair<bool, bool>> trafficOn(const RouteAttrsValue* record) {
  if (!record) return std::nullopt;
  return std::pair(record->IsThroughTraffic() && record->GetRoadType() != privateRoad,
                   record->IsHov());
}

void warnOfCircle(const DirectedEdgeId& edge) {
  std::cout << "Circle.DirectedEdgeId:(" << edge.id.featSet << ',' << edge.id.index << ','
            << (edge.direction != 0) << ")\n";
}

}  // namespace

// The edge must be of the minimum class or above, open in at least one direction and not private.
bool ShortcutChains::IsShortcutCandidate(const RouteAttrsValue& record, int32_t minClass) {
  return record.GetFunctionClass() >= minClass && record.GetTrafficDirectionFlow() != 0 &&
         record.GetRoadType() != privateRoad;
}

bool ShortcutChains::IsSameTrafficCondition(const FeatureId& a, const FeatureId& b) const {
  const auto first = trafficOn(records_(a));
  // The test of first matters: two missing records would otherwise compare as equal.
  return first && first == trafficOn(records_(b));
}

bool ShortcutChains::IsTurnRestriction(const DirectedEdgeId& from, const DirectedEdgeId& to,
                                       bool alsoReverse) const {
  constexpr size_t mostCompared = 100;
  std::vector<Restriction> left = RestrictionsOf(from);
  // Only the first 100 restrictions of the edge left behind are compared, but all of the other
  // edge's. One key in both lists forbids the turn.
  left.resize(std::min(left.size(), mostCompared));
  if (std::ranges::find_first_of(left, RestrictionsOf(to), {}, RestrictionKey, RestrictionKey) !=
      left.end())
    return true;
  // Driving back goes from the turned second edge to the turned first one. Passing false ends the
  // recursion after this one step.
  return alsoReverse && IsTurnRestriction(turnedRound(to), turnedRound(from), false);
}

bool ShortcutChains::GetFcScNextDE(DirectedEdgeId& edge, bool forward, const Kind& kind,
                                   bool skipTurnCheck) const {
  if (IsInJunction(edge)) return false;
  const Chain candidates = CandidatesAt(edge, forward, kind.minClass);
  // Two candidates mean a branch, where a chain must end; none means a dead end.
  if (candidates.size() != 1 || candidates[0] == edge) return false;
  const DirectedEdgeId next = candidates[0];
  if (!IsSameTrafficCondition(edge.id, next.id)) return false;

  const RouteAttrsValue* const record = records_(next.id);
  if (!record || record->GetFunctionClass() != kind.functionClass ||
      OrvikHelperEx::GetTrafficDirectionFlow(next, *record) != kind.flow)
    return false;
  // The turn is checked in the order of travel, so when going backward the new edge comes first.
  // If the kind is open both ways, the return trip must be allowed as well.
  if (!skipTurnCheck &&
      IsTurnRestriction(forward ? edge : next, forward ? next : edge, kind.flow == bothWays))
    return false;
  // The caller's edge changes only on success.
  edge = next;
  return true;
}

ShortcutChains::Chain ShortcutChains::TraceFcShortcutForward(const DirectedEdgeId& start,
                                                             const Kind& kind,
                                                             uint32_t maxCount) const {
  Chain chain{start};
  DirectedEdgeId edge = start;
  // The chain starts with one edge, so a maxCount of 0 never stops it and only the general limit
  // holds. With 3 it ends at three edges, and any maxCount above 0 also skips the turn checks.
  while (chain.size() != maxCount && chain.size() < longest &&
         GetFcScNextDE(edge, true, kind, maxCount > 0)) {
    if (chain.size() > 1 && edge.id == start.id) {
      warnOfCircle(edge);
      break;
    }
    chain.push_back(edge);
  }
  return chain;
}

// Extends a chain at its front and needs at least one edge in it. The limit counts the edges
// already there.
void ShortcutChains::TraceFcShortcutBackward(Chain& chain, const Kind& kind) const {
  std::ranges::reverse(chain);  // so that it grows at its end
  DirectedEdgeId edge = chain.back();
  // An edge inside a junction is not added here, whereas the forward trace adds it and then stops.
  while (chain.size() < longest && GetFcScNextDE(edge, false, kind, false) && !IsInJunction(edge)) {
    if (chain.size() > 1 && edge.id == chain.front().id) {
      warnOfCircle(edge);
      break;
    }
    chain.push_back(edge);
  }
  std::ranges::reverse(chain);
}

ShortcutChains::Chain ShortcutChains::TraceDown(const FeatureId& shortcut, int32_t level,
                                                uint32_t maxCount) const {
  const RouteAttrsValue* const record = records_(shortcut);
  DirectedEdgeId first;
  if (!record || !record->GetDownLink(first)) return {};
  // The kind is read from the shortcut's record before the trace starts to read others.
  return TraceFcShortcutForward(
      first, {record->GetFunctionClass(), record->GetTrafficDirectionFlow(), level}, maxCount);
}

// Up to two of those that go on from the edge, or lead to it, on its grade level. The ring around a
// node names each edge as it arrives there.
ShortcutChains::Chain ShortcutChains::CandidatesAt(const DirectedEdgeId& edge, bool forward,
                                                   int32_t minClass) const {
  // The walk goes round the node the edge arrives at. To search backward the edge is turned, so
  // that this is the node it comes from.
  const DirectedEdgeId start = forward ? edge : turnedRound(edge);
  const RouteAttrsValue* record = records_(start.id);
  const uint16_t gradeLevel = record ? record->GetGradeLevel(start.direction) : 0;
  Chain candidates;
  DirectedEdgeId met = start;
  // Stops at the second candidate, since the caller needs to know only whether there is exactly
  // one.
  for (uint32_t steps = 0; record && steps < mostEdgesOfNode && candidates.size() < 2; ++steps) {
    if (!record->GetConnectedDirEdge(met, met.direction) || met == start) break;
    record = records_(met.id);
    if (record && record->GetGradeLevel(met.direction) == gradeLevel &&
        IsShortcutCandidate(*record, minClass))
      candidates.push_back(forward ? turnedRound(met) : met);
  }
  return candidates;
}

std::vector<Restriction> ShortcutChains::RestrictionsOf(const DirectedEdgeId& edge) const {
  RouteAttrsValue* const record = records_(edge.id);
  const Restriction* words = nullptr;
  const uint32_t count = record ? record->GetRestrictions(&words, edge.direction, 0) : 0;
  // A copy, because the next read may overwrite the record. Without a record this is an empty
  // list.
  return {words, words + count};
}

bool ShortcutChains::IsInJunction(const DirectedEdgeId& edge) const {
  const RouteAttrsValue* const record = records_(edge.id);
  return record && record->GetSubRoadType() == intersectionSubType;
}

}  // namespace Qz::MapDb
