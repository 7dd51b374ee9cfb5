#include "mapview/views/MapViews.h"
#include "mapview/views/ServiceLog.h"

namespace Qz::MapEngine {
namespace {

using namespace DerUvo::Events;

template <typename Request, typename Switch>
void switchArrows(const Request& request, Switch switchOne) {
  std::string indexes;
  for (int number = 0; number < request.segmentIndexesCount(); ++number) {
    switchOne(request.getSegmentIndexes(number));
    indexes += join(request.getSegmentIndexes(number), ',');
  }
  logFor(request, " routename: ", request.getRouteName(), " indexes: ", indexes, ';');
}

}  // namespace

void MapViews::showRoutes(const OGLMapView& view, const std::vector<std::string>& ids) {
  engine_.Notify(view.m_view, eEvent_ReloadRoutes);
  engine_.DisableAllRoutes(view.m_view);
  for (const std::string& id : ids) engine_.EnableRoute(view.m_view, id);
  engine_.ReorderRoutes(view.m_view, view.m_routeIds);
}

void MapViews::handle(const MapViewDisplayRoutesRequest& request, OGLMapView& view) {
  std::vector<std::string> named(request.routeNamesCount());
  for (int index = 0; index < request.routeNamesCount(); ++index)
    named[index] = request.getRouteNames(index);
  view.m_routeIds = named;
  // It is drawn last. One that is not among the names shows from the next refresh on.
  if (request.hasHighlightRoute()) {
    std::erase(view.m_routeIds, request.getHighlightRoute());
    view.m_routeIds.push_back(request.getHighlightRoute());
  }
  showRoutes(view, named);

  std::string said = view.m_routeIds.empty() ? "Disable all routes" : "Show routes: ";
  for (const std::string& id : view.m_routeIds) said += id + " ";
  logFor(request, ' ', said);
}

void MapViews::RefreshEngineRouteCache() {
  for (const auto& [name, view] : m_views) {
    if (view.m_routeIds.empty()) continue;
    showRoutes(view, view.m_routeIds);
    log("[RefreshEngineRouteCache] viewName:", name);
  }
}

void MapViews::handle(const MapViewEnableTurnArrowsRequest& request, OGLMapView& view) {
  switchArrows(request, [&](int index) {
    engine_.EnableTurnArrow(view.m_view, request.getRouteName(), index);
  });
}

void MapViews::handle(const MapViewDisableTurnArrowsRequest& request, OGLMapView& view) {
  switchArrows(request, [&](int index) {
    engine_.DisableTurnArrow(view.m_view, request.getRouteName(), index);
  });
}

void MapViews::handle(const MapViewEnableAllTurnArrowsRequest& request, OGLMapView& view) {
  engine_.EnableAllTurnArrows(view.m_view);
  logFor(request);
}

void MapViews::handle(const MapViewDisableAllTurnArrowsRequest& request, OGLMapView& view) {
  engine_.DisableAllTurnArrows(view.m_view);
  logFor(request);
}

}  // namespace Qz::MapEngine
