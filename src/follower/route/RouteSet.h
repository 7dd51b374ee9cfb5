#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "follower/route/Route.h"

namespace Qz::Navigation {

// The routes of a session, put together from the pieces in which they arrive. The caller holds
// `lock` for every call, and for as long as it uses what a call gave.
//
// The engine must count segments as the set does, so it gets of each route only the unbroken
// beginning that has its shapes. What takes a piece in returns by how much those beginnings have
// grown, as routes that share their segments with the set's.
class RouteSet {
 public:
  static constexpr char noSession[] = "-1";

  // ---- Null when there is no such thing.
  // Of two routes with one id, the later.
  Route* GetRouteById(int32_t routeId) const;
  Segment* GetSegmentByIndex(int32_t routeId, int32_t segment) const;
  const Edge* GetEdgeByIndex(int32_t routeId, int32_t segment, int32_t edge) const;
  // The first of this id. The indices are set only when there is one.
  const Edge* FindEdgeById(int32_t routeId, int32_t edgeId, int32_t& segment, int32_t& edge) const;

  // ---- Intake
  // Replaces all routes.
  Routes CopyRoute(const Routes& pieces, bool dataSource2, bool completeRoute);
  // Puts the piece in the place of a held route's segments before the index; without such a route
  // the piece stands alone.
  Routes MixRoute(const Route& piece, int32_t routeId, int32_t index);
  // Puts each piece behind the route of its id; gives nothing for an unknown one.
  Routes MergeRoute(const Routes& pieces, bool completeRoute);
  // Replaces edges by their ids, in a range of segments. Gives nothing unless a segment in it then
  // has all its shapes.
  Routes FillEdges(const std::vector<Edge>& edges, int32_t routeId, int32_t first, int32_t last);

  // Writes the routes into a file of the folder "routeset" in the data cache path.
  void LogRoute() const;

  mutable std::recursive_mutex lock;
  Routes routes;
  std::string navSessionId = noSession;
};

}  // namespace Qz::Navigation
