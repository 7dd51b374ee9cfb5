/*
 * Answers two questions about directed edges: whether the step from one to the next is forbidden
 * at a given time, and whether an edge belongs to a route. The first combines maneuvers, closures
 * of the entered edge and its closed directions, all with the same test of time. The second goes
 * straight to the place for a route's own edges and searches the routes for others.
 */
#include "positioning/horizon/Restrictions.h"

#include <algorithm>

#include "positioning/route/TxRouteManager.h"

namespace CPNL {

namespace {

using Items = std::vector<TxEdgeAdas::RestrictionItem>;

// Of a maneuver's items: on the edge that it leaves and on the one that it enters.
constexpr int leavesHere = 1;
constexpr int entersHere = 3;

// Without a time domain an item always holds.
bool IsInForce(const TxEdgeAdas::RestrictionItem& item, TimePoint utc) {
  return item.m_vTimeDomain.empty() || IsTimeDependent(item.m_vTimeDomain, item.m_vLocalTime, utc);
}

// Each direction of travel has its own list. The edge must have its m_pAdas, which the callers
// check.
const Items& Maneuvers(const TxEdgeNode& node) {
  const TxEdgeAdas& adas = *node.m_pQzEdge->m_pAdas;
  return node.IsTail() ? adas.m_vRestrictions2 : adas.m_vRestrictions1;
}

// A maneuver is split over two edges and joined by its id: type 1 with id 7 on the first needs
// type 3 with id 7 on the second. The time domain of the first item alone decides.
bool ConnectionRestriction(const TxEdgeNode& from, const TxEdgeNode& to, TimePoint utc) {
  if (!from.m_pQzEdge->m_pAdas) return false;
  return std::ranges::any_of(Maneuvers(from), [&](const TxEdgeAdas::RestrictionItem& item) {
    const auto continues = [&item](const TxEdgeAdas::RestrictionItem& other) {
      return other.m_nId == item.m_nId && other.m_nType == entersHere;
    };
    return item.m_nType == leavesHere && std::ranges::any_of(Maneuvers(to), continues) &&
           IsInForce(item, utc);
  });
}

// Direction plays no part here.
bool ConstructStatus(const TxEdgeNode& node, TimePoint utc) {
  return std::ranges::any_of(node.m_pQzEdge->m_pAdas->m_vRestrictions3,
                             [utc](const auto& item) { return IsInForce(item, utc); });
}

// An item that always holds closes both directions.
bool DirectionFlow(const TxEdgeNode& node, TimePoint utc) {
  return std::ranges::any_of(node.m_pQzEdge->m_pAdas->m_vRestrictions4, [&](const auto& item) {
    const bool applies = !(node.IsTail() ? item.m_bNotAgainst : item.m_bNotAlong);
    return (applies || item.m_vTimeDomain.empty()) && IsInForce(item, utc);
  });
}

}  // namespace

bool RestrictionCheck(const TxEdgeNode& from, const TxEdgeNode& to, TimePoint utc) {
  // Missing data forbids nothing. The helpers below rely on the target's m_pAdas being there.
  if (!from.m_pQzEdge || !to.m_pQzEdge || !to.m_pQzEdge->m_pAdas) return false;
  return ConnectionRestriction(from, to, utc) || ConstructStatus(to, utc) || DirectionFlow(to, utc);
}

bool IsEdgeOnRoute(const TxEdge& edge, bool fromStart, const TxRouteManager* routes,
                   bool checkEndPoint) {
  if (!routes || edge.m_vPoints.empty()) return false;
  // The entry point depends on the direction of travel; the empty list was ruled out above, so
  // front() and back() are valid.
  const TxPoint& entry = fromStart ? edge.m_vPoints.front() : edge.m_vPoints.back();
  const auto isThis = [&](const TxEdge* other) {
    return other && edge.m_FeatureID.IsSame(other->m_FeatureID) &&
           (!checkEndPoint || (!other->m_vPoints.empty() && other->m_vPoints.front() == entry));
  };

  // The index of a route's own edge tells where it is.
  const TxIndex& index = edge.m_FeatureID;
  // The ids lead to route, segment and edge. The edge found there is still compared, as the routes
  // may hold another one at that place.
  if (index.type == FID::TYPE_NR_EDGE) {
    const TxRoute* route = routes->GetRoute(index.m_nId0);
    const TxSegment* segment = route ? route->GetSegment(index.m_nId1) : nullptr;
    return segment && isThis(segment->GetEdge(index.m_nId2));
  }
  for (const auto& route : routes->GetRoutes()) {
    if (!route) return false;
    for (const TxSegment& segment : route->m_vSegments)
      for (const auto& other : segment.Edges())
        if (isThis(other.get())) return true;
  }
  return false;
}

}  // namespace CPNL
