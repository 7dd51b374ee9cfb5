/*
 * Owns the routes, a table of shared edges by id and a search index over both. Setting or taking
 * routes empties the index; resolving registers the edges, points the routes at the registered
 * ones and builds the index again. Linking comes after that, because it writes places and
 * neighbours into the shared edges.
 */
#include "positioning/route/TxRouteManager.h"

#include <utility>

#include "positioning/tiles/QzSolution.h"

namespace CPNL {

TxRoute* TxRouteManager::GetRoute(int i) const {
  return i >= 0 && i < GetRouteCount() ? m_vRoutes[static_cast<size_t>(i)].get() : nullptr;
}

TxEdge* TxRouteManager::GetEdge(int id) const {
  const auto found = m_mapEdges.find(id);
  return found == m_mapEdges.end() ? nullptr : found->second.get();
}

const std::string* TxRouteManager::GetString(int id) const {
  const auto found = m_mapStrings.find(id);
  return found == m_mapStrings.end() ? nullptr : &found->second;
}

TxEdge* TxRouteManager::GetFirstEdge() const {
  const TxRoute* route = GetRoute(0);
  const TxSegment* segment = route ? route->GetSegment(0) : nullptr;
  TxEdge* edge = segment ? segment->GetEdge(0) : nullptr;
  return edge && !edge->m_vPoints.empty() ? edge : nullptr;
}

void TxRouteManager::SetRoutes(Routes routes, int current) {
  m_vRoutes = std::move(routes);
  m_nCurRoute = current < GetRouteCount() ? current : -1;
  m_Index.Clear();
}

TxRouteManager::Routes TxRouteManager::TakeRoutes() {
  // The edge and string tables stay, so routes that come back with more segments get the same edge
  // objects again.
  m_nNavIndex = 0;
  m_nCurRoute = -1;
  m_Index.Clear();
  return std::exchange(m_vRoutes, {});
}

void TxRouteManager::ResolveRoutes() {
  ForEachEdge(m_vRoutes, [this](const std::shared_ptr<TxEdge>& edge, const RIndex&) {
    // An id that is already registered keeps its edge; resolving below then replaces the duplicate
    // in its segment.
    m_mapEdges.try_emplace(edge->m_nEdgeID, edge);
  });
  for (const auto& route : m_vRoutes)
    if (route) route->ResolveMapReferences(*this);
  m_Index.Build(m_vRoutes);
  m_bLinked = false;
}

bool TxRouteManager::FindNearestEdge(const TxVehicleLocation& fix, RIndex& place,
                                     QzSnapCandidate& nearest) const {
  return m_Index.FindNearest(m_vRoutes, fix, place, nearest);
}

void TxRouteManager::ClearRouteData() {
  m_Index.Clear();
  m_vRoutes.clear();
  m_mapEdges.clear();
  m_mapStrings.clear();
  m_nNavIndex = 0;
  m_nCurRoute = -1;
  m_bLinked = false;
}

void TxRouteManager::ResolveLink() {
  const QzSolution* solution = QzSolution::Instance();
  // Without a solution the flag stays false, so a later call can still link.
  if (m_bLinked || m_vRoutes.empty() || m_mapEdges.empty() || !solution) return;
  m_bLinked = true;

  // Edges keep their nodes when a route grows: the trajectory points to them.
  ForEachEdge(m_vRoutes, [](const std::shared_ptr<TxEdge>& edge, const RIndex&) {
    // Clearing needs a pass of its own: an edge shared by two routes comes up twice, and clearing
    // it while linking would drop what the first route added.
    edge->m_vRouteIndex.clear();
    edge->InitLink();
    for (TxEdgeNode& node : edge->m_pLink->m_Node) {
      node.m_vSuccessors.clear();
      node.m_vPredecessors.clear();
    }
  });

  TxEdge* previous = nullptr;
  int route = -1;
  ForEachEdge(m_vRoutes, [&](const std::shared_ptr<TxEdge>& edge, const RIndex& place) {
    edge->m_nRoadDir = 1;
    if (solution->b_Tile_TopoTree()) {
      edge->m_FeatureID.type = FID::TYPE_TILE_FEATURE;
      return;
    }
    // On a shared edge the last place wins here, while m_vRouteIndex collects them all for lookups
    // by route.
    edge->m_FeatureID =
        TxIndex(place.m_nRoute, place.m_nSegment, place.m_nEdge, 0, FID::TYPE_NR_EDGE);
    edge->m_vRouteIndex.push_back(place);
    // Keeps the end of one route from being linked to the start of the next.
    if (previous && place.m_nRoute == route) {
      TxEdgeNode& tail = previous->m_pLink->m_Node[1];
      TxEdgeNode& head = edge->m_pLink->m_Node[0];
      tail.AddSuccessors(&head);
      head.AddPredecessors(&tail);
    }
    previous = edge.get();
    route = place.m_nRoute;
  });
}

}  // namespace CPNL
