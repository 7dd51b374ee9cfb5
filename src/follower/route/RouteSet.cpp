/*
 * Joins arriving pieces into routes and hands back the part of each that the engine can take next.
 * CopyRoute, MixRoute and MergeRoute append segments through SaveRouteData, and FillEdges puts in
 * shapes that came later; passOn then moves passedOnCount over the complete segments that follow.
 * Segments are shared, not copied, between the pieces, the set and the results, so a change to one
 * shows in all of them.
 */
#include "follower/route/RouteSet.h"

#include <algorithm>
#include <unordered_map>

#include "follower/route/RouteUtil.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Navigation {

namespace {

// A route with the id, the time and the velocity of another one.
std::shared_ptr<Route> headOf(const Route& source) {
  auto route = std::make_shared<Route>();
  route->routeId = source.routeId;
  route->timestamp = source.timestamp;
  route->velocityNorthInMS = source.velocityNorthInMS;
  route->velocityEastInMS = source.velocityEastInMS;
  return route;
}

// Appends the piece's segments. A piece with a delay makes the route's delay reach over the length
// of that piece, which is now the route's end. Time and distance to the destination need every
// segment up to it, so they are set only for a complete route.
void SaveRouteData(const Route& piece, Route& route, bool completeRoute) {
  route.segments.insert(route.segments.end(), piece.segments.begin(), piece.segments.end());
  if (piece.delayTime > 0) {
    route.delayTime = piece.delayTime;
    route.delayLength = piece.GetLength();
  }
  route.completeRoute = completeRoute;
  if (completeRoute) route.CalculateTimeAndDistanceToDestination();
}

// Stops at the first segment without its shapes, even if later ones have theirs. With five
// segments, two passed on and the fourth incomplete, it gives the third and the count becomes 3.
// When nothing can go, the result is a route without segments.
std::shared_ptr<Route> passOn(Route& route) {
  auto grown = headOf(route);
  for (auto next = route.segments.begin() + route.passedOnCount;
       next != route.segments.end() && (*next)->CheckIfComplete(); ++next)
    grown->segments.push_back(*next);
  route.passedOnCount += grown->GetSegmentCount();
  return grown;
}

}  // namespace

Route* RouteSet::GetRouteById(int32_t routeId) const {
  for (auto route = routes.rbegin(); route != routes.rend(); ++route)
    if ((*route)->routeId == routeId) return route->get();
  return nullptr;
}

Segment* RouteSet::GetSegmentByIndex(int32_t routeId, int32_t segment) const {
  const Route* route = GetRouteById(routeId);
  return route ? route->GetSegment(segment) : nullptr;
}

const Edge* RouteSet::GetEdgeByIndex(int32_t routeId, int32_t segment, int32_t edge) const {
  const Segment* holder = GetSegmentByIndex(routeId, segment);
  if (!holder || edge < 0 || edge >= std::ssize(holder->edges)) return nullptr;
  return &holder->edges[static_cast<size_t>(edge)];
}

const Edge* RouteSet::FindEdgeById(int32_t routeId, int32_t edgeId, int32_t& segment,
                                   int32_t& edge) const {
  const Route* route = GetRouteById(routeId);
  for (int32_t i = 0; route && i < route->GetSegmentCount(); ++i) {
    const std::vector<Edge>& edges = route->GetSegment(i)->edges;
    const auto found = std::ranges::find(edges, edgeId, &Edge::id);
    if (found == edges.end()) continue;
    segment = i;
    edge = static_cast<int32_t>(found - edges.begin());
    return &*found;
  }
  return nullptr;
}

Routes RouteSet::CopyRoute(const Routes& pieces, bool dataSource2, bool completeRoute) {
  // The pieces must not be this set's own list, which is emptied here before they are read.
  routes.clear();
  Routes grown;
  for (const auto& piece : pieces) {
    Route& route = *routes.emplace_back(headOf(*piece));
    route.dataSource2 = dataSource2;
    SaveRouteData(*piece, route, completeRoute);
    grown.push_back(passOn(route));
  }
  return grown;
}

Routes RouteSet::MixRoute(const Route& piece, int32_t routeId, int32_t index) {
  const auto joined = headOf(piece);
  joined->routeId = routeId;
  joined->mixed = true;
  joined->mixSegmentIndex = index;
  Route* held = GetRouteById(routeId);
  SaveRouteData(piece, *joined, !held);
  if (held) {
    const auto begin = held->segments.begin();
    // An index below zero erases nothing and one beyond the end erases all; index 3 of 10 segments
    // leaves 7. This must come before SaveRouteData, which takes over whatever is left.
    held->segments.erase(begin, begin + std::clamp(index, 0, held->GetSegmentCount()));
    SaveRouteData(*held, *joined, held->completeRoute);
    joined->destinationAudio = held->destinationAudio;
    // The set may hold the last reference to the old route, so `held` must not be used after this.
    std::ranges::replace_if(
        routes, [routeId](const auto& route) { return route->routeId == routeId; }, joined);
  } else {
    routes = {joined};
  }
  // A driver who left the route and joins it farther back hears those maneuvers again.
  for (const auto& segment : joined->segments)
    segment->infoDone = segment->prepareDone = segment->actionDone = segment->adiDone = false;
  // The joined route's count starts at 0, so the engine gets it from its first segment.
  return {passOn(*joined)};
}

Routes RouteSet::MergeRoute(const Routes& pieces, bool completeRoute) {
  Routes grown;
  for (const auto& piece : pieces) {
    Route* route = GetRouteById(piece->routeId);
    if (!route) continue;
    SaveRouteData(*piece, *route, completeRoute);
    grown.push_back(passOn(*route));
  }
  return grown;
}

Routes RouteSet::FillEdges(const std::vector<Edge>& edges, int32_t routeId, int32_t first,
                           int32_t last) {
  Route* route = GetRouteById(routeId);
  if (!route) return {};
  std::unordered_map<int32_t, const Edge*> byId;
  // Edges without a shape are left out so that they can't overwrite a known one. Of two with the
  // same id the first counts.
  for (const Edge& edge : edges)
    if (!edge.points.empty()) byId.try_emplace(edge.id, &edge);

  // What the engine has must not change under it: its positions are indices into these shapes.
  bool hasCompleted = false;
  // With four segments passed on, a range of 2 to 6 touches only 4, 5 and 6. `last` belongs to the
  // range, and a null segment ends the loop at the route's end.
  for (int32_t i = std::max(first, route->passedOnCount); i <= last && route->GetSegment(i); ++i) {
    Segment& segment = *route->GetSegment(i);
    for (Edge& edge : segment.edges)
      if (const auto found = byId.find(edge.id); found != byId.end()) edge = *found->second;
    hasCompleted |= segment.CheckIfComplete();
  }
  return hasCompleted ? Routes{passOn(*route)} : Routes();
}

void RouteSet::LogRoute() const {
  using Common::Util;
  constexpr Common::TaggedLog log{"RouteSet"};
  using Files = Foundation::SimpleFileSystem;
  const std::string folder = Files::ConcatenatePath(Files::GetDataCachePath(), "routeset");
  if (const int error = Files::IsDirectory(folder) ? 0 : Files::MakeDirectory(folder))
    log("LogRoute() fail  err = ", error, " path = ", folder);
  std::string json;
  RouteUtil::ConvertToJson(routes, json);
  log("LogRoute()");
  Util::WriteFileToPath(Files::ConcatenatePath(folder, std::to_string(Util::GetTimestamp())), json);
}

}  // namespace Qz::Navigation
