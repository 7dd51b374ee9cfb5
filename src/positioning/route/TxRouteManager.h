#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "positioning/route/RouteEdgeIndex.h"
#include "positioning/route/TxRoute.h"

namespace CPNL {

// The routes of a navigation and their edges, of which each exists once however many routes use it.
// It has no lock: callers hold the lock of the engine's user. To set up routes:
//   manager.ClearRouteData();
//   manager.SetRoutes(std::move(routes), 0);
//   manager.ResolveRoutes();
// and switch the engine to routes, which calls ResolveLink.
class TxRouteManager {
 public:
  using Routes = std::vector<std::unique_ptr<TxRoute>>;
  using EdgeMap = std::map<int32_t, std::shared_ptr<TxEdge>>;

  TxStringTable m_mapStrings;  // of the names of edges and segments

  TxRouteManager() = default;
  TxRouteManager(const TxRouteManager&) = delete;
  TxRouteManager& operator=(const TxRouteManager&) = delete;

  // Counts the cycles since the routes were set. Returns the number before.
  int IncNavIndex() { return m_nNavIndex++; }

  const Routes& GetRoutes() const { return m_vRoutes; }
  int GetRouteCount() const { return static_cast<int>(m_vRoutes.size()); }
  // Null for an invalid index.
  TxRoute* GetRoute(int i) const;
  int GetCurRoute() const { return m_nCurRoute; }  // -1 for none
  // By id.
  const EdgeMap& GetEdges() const { return m_mapEdges; }
  TxEdge* GetEdge(int id) const;
  const std::string* GetString(int id) const;
  // The first route's first edge, which a position on the routes needs; null while it has no shape.
  TxEdge* GetFirstEdge() const;

  // Of the resolved routes.
  const RouteEdgeIndex& GetEdgeIndex() const { return m_Index; }
  // Finds the edge that is nearest to a vehicle off its route, looking at each route up to its next
  // waypoint. False without edges. A long route hardly makes it slower.
  bool FindNearestEdge(const TxVehicleLocation& fix, RIndex& place, QzSnapCandidate& nearest) const;

  // Replaces the routes. An index beyond their count means that none is current.
  void SetRoutes(Routes routes, int current);
  // Hands the routes out to have segments added; give them back with SetRoutes and resolve them
  // again. The cycle counter starts anew.
  Routes TakeRoutes();
  // Registers every edge of the routes by its id, the first one for each id, and resolves the
  // routes with them.
  void ResolveRoutes();
  void ClearRouteData();

  // Links the edges along the routes, once for each time that they were set.
  void ResolveLink();

 private:
  int32_t m_nNavIndex = 0;
  EdgeMap m_mapEdges;
  Routes m_vRoutes;
  int32_t m_nCurRoute = -1;
  bool m_bLinked = false;
  RouteEdgeIndex m_Index;
};

}  // namespace CPNL
