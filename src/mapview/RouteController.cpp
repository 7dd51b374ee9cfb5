#include "mapview/RouteController.h"

#include <algorithm>
#include <map>

#include "foundation/util/TaggedLog.h"
#include "mapview/OGLMapService.h"
#include "mapview/sources/MapClientSupport.h"

namespace Qz {
namespace {

using namespace Events::Internal;
using MapEngine::OGLMapService;

// Each update has the map cut the whole route anew.
constexpr std::chrono::seconds betweenPartialUpdates(5);

// Those of two plans, as the host may still show the one before. It may plan and look all day.
constexpr size_t keptPreviews = 12;

constexpr Common::TaggedLog log{"RouteController"};

// A route of the device may come in several.
bool isLaterPiece(const NavigationResponse& response) {
  return response.getDataSource() == DerUvo::Events::DataSource_Onboard &&
         response.getSegmentsChunkStartIndex() > 0;
}

}  // namespace

std::shared_ptr<RouteController> RouteController::GetInstance() {
  static const auto* const instance = new std::shared_ptr<RouteController>(new RouteController);
  return *instance;
}

RouteController::RouteController() {
  OGLMapService::GetInstance()->WhenEngineIsMade([this] { RunNow([this] { Publish(); }); });
}

// ---- The order of work

void RouteController::Post(std::function<void()> work) {
  if (!m_taskManager) return;
  const std::lock_guard lock(m_waitingLock);
  m_waiting.push_back(std::move(work));
  m_taskManager->RunTask(
      __FILE__, __LINE__, [this] { RunNow([] {}); }, 0, Foundation::TaskPriority::Medium, false);
}

void RouteController::RunNow(const std::function<void()>& work) {
  const std::lock_guard lock(m_mutex);
  std::unique_lock waitingLock(m_waitingLock);
  const auto earlier = std::exchange(m_waiting, {});
  waitingLock.unlock();
  for (const auto& waiting : earlier) waiting();
  work();
}

// ---- The routes of the navigation

void RouteController::handle(const RoutesTaken& event) {
  const NavigationResponse response = event.getAnswer();
  if (response.routesCount() == 0) return ForgetRoutes();
  log("Handle NavigationResponse begin");
  Post([this, response, isNewTrip = event.getIsNewTrip()] {
    HandleNavigationResponseTask(response, isNewTrip);
  });
  log("Handle NavigationResponse end");
}

void RouteController::handle(const GetEdgesResponse& response) {
  log("Handle GetEdgesResponse begin");
  if (!response.hasRouteId() || response.edgesCount() == 0 || !response.hasStartSegmentIndex() ||
      !response.hasEndSegmentIndex())
    return;
  Post([this, response] { HandleAppendEdgesTask(response); });
  log("Handle GetEdgesResponse end");
}

void RouteController::ForgetRoutes() {
  // What still waits is about a navigation that is over.
  std::unique_lock lock(m_waitingLock);
  m_waiting.clear();
  lock.unlock();
  Post([this] {
    m_previews.clear();
    m_routes.clear();
    Publish();
  });
}

RouteController::MapEdge RouteController::EdgeOf(const Edge& source) {
  MapEdge edge{source.getEdgeId(), {}};
  edge.m_points.reserve(source.pointsCount());
  for (const auto& point : source.allPoints())
    edge.m_points.push_back({point.getLatitude(), point.getLongitude(), 0});
  return edge;
}

void RouteController::AppendSegmentsToRoute(MapRoute& route, const Route& source) {
  for (const Segment& segment : source.allSegments()) {
    MapSegment& edges = route.m_segments.emplace_back();
    for (const Edge& edge : segment.allEdges()) edges.push_back(EdgeOf(edge));
  }
}

void RouteController::HandleNavigationResponseTask(const NavigationResponse& response,
                                                   bool isNewTrip) {
  if (isLaterPiece(response)) {
    const Route piece = response.getRoutes(0);
    if (m_routes.empty() || piece.getRouteId() != m_routes.front().m_routeId) return;
    AppendSegmentsToRoute(m_routes[0], piece);
    if (response.getCompleted() || IsUpdateDue()) UpdateRoutes();
    return;
  }
  m_routes.clear();
  if (isNewTrip) m_previews.clear();
  for (const Route& route : response.allRoutes()) {
    if (!route.hasRouteId()) continue;
    m_routes.push_back({route.getRouteId(), "default", {}});
    AppendSegmentsToRoute(m_routes.back(), route);
  }
  UpdateRoutes();
}

void RouteController::HandleAppendEdgesTask(const GetEdgesResponse& response) {
  log("HandleAppendEdgesTask begin");
  const auto route = std::ranges::find(m_routes, response.getRouteId(), &MapRoute::m_routeId);
  if (route == m_routes.end()) return;
  std::map<std::string, MapEdge> edges;
  for (const Edge& edge : response.allEdges())
    if (edge.hasEdgeId()) edges.emplace(edge.getEdgeId(), EdgeOf(edge));

  const uint64_t count = route->m_segments.size();
  const uint64_t end = uint64_t{static_cast<uint32_t>(response.getEndSegmentIndex())} + 1;
  for (auto index = static_cast<uint32_t>(response.getStartSegmentIndex());
       index < std::min(end, count); ++index)
    for (MapEdge& slot : route->m_segments[index])
      if (const auto full = edges.find(slot.m_edgeId); full != edges.end()) slot = full->second;

  if (end >= count || IsUpdateDue()) {
    UpdateRoutes();
    log("HandleAppendEdgesTask notify map engine load route data finished");
  }
  log("HandleAppendEdgesTask end");
}

bool RouteController::IsUpdateDue() const {
  return std::chrono::steady_clock::now() - m_lastUpdateTime > betweenPartialUpdates;
}

void RouteController::UpdateRoutes() {
  log("UpdateRoute begin");
  std::string names;
  for (const MapRoute& route : m_routes) names += " " + route.m_routeId;
  log("[UpdateRoutes] name:" + names);
  Publish();
  m_lastUpdateTime = std::chrono::steady_clock::now();
  log("UpdateRoute end");
  broadcast(NotifyMapEngineLoadRouteDataFinished());
}

void RouteController::Publish() {
  const auto support = OGLMapService::GetInstance()->GetMapClientSupport();
  if (!support) return;
  IQzMapRouteProxyControl& proxy = support->Routes();
  proxy.Clear();
  // A new route may have the name of an old preview.
  for (const auto* routes : {&m_previews, &m_routes}) {
    for (const MapRoute& route : *routes) {
      proxy.NewRoute(route.m_routeId, route.m_style, "default");
      for (const MapSegment& segment : route.m_segments) {
        proxy.NewSegment();
        for (const MapEdge& edge : segment) {
          proxy.NewEdge();
          for (const auto& [latitude, longitude, altitude] : edge.m_points)
            proxy.AddPoint(latitude, longitude, altitude);
        }
      }
    }
  }
  proxy.SetRequestResult(eQzMapRequestResult_Complete);
  OGLMapService::GetInstance()->RefreshEngineRouteCache();
}

// ---- Previews

void RouteController::handle(const RoutePlanResponse& plan) {
  static constexpr Preview previews[] = {
      {0, "Unselected", "routeA"},   {0, "Selected", "routeABold"}, {1, "Unselected", "routeB"},
      {1, "Selected", "routeBBold"}, {2, "Unselected", "routeC"},   {2, "Selected", "routeCBold"}};
  RunNow([&] { ShowPreviews(plan, previews); });
  log("handle RoutePlanResponse");
}

void RouteController::handle(const DeciRerouteResponse& reroute) {
  static constexpr Preview previews[] = {{0, "Decimated", "route"},
                                         {1, "", "trafficAlternateRoute"}};
  if (!reroute.hasRoutePlan()) return;
  RunNow([&] { ShowPreviews(reroute.getRoutePlan(), previews); });
  log("handle DeciRerouteResponse");
}

void RouteController::ShowPreviews(const RoutePlanResponse& plan,
                                   std::span<const Preview> previews) {
  for (const Preview& preview : previews) {
    const RouteSummary summary = plan.getRoutes(preview.index);
    if (!summary.getRouteSummary().hasRouteName()) continue;
    MapEdge shape;
    for (const auto& point : summary.allRoute())
      if (point.hasLatitude() && point.hasLongitude())
        shape.m_points.push_back({point.getLatitude(), point.getLongitude(), point.getAltitude()});
    const std::string name = summary.getRouteSummary().getRouteName() + preview.nameEnding;
    std::erase_if(m_previews, [&](const MapRoute& old) { return old.m_routeId == name; });
    m_previews.push_back({name, preview.style, {{std::move(shape)}}});
  }
  if (m_previews.size() > keptPreviews)
    m_previews.erase(m_previews.begin(), m_previews.end() - keptPreviews);
  Publish();
}

}  // namespace Qz
