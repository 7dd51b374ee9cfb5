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

void MapViews::ShowRoutes(const OGLMapView& view, const std::vector<std::string>& ids) {
  m_engine.Notify(view.m_view, eEvent_ReloadRoutes);
  m_engine.DisableAllRoutes(view.m_view);
  for (const std::string& id : ids) m_engine.EnableRoute(view.m_view, id);
  m_engine.ReorderRoutes(view.m_view, view.m_routeIds);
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
  ShowRoutes(view, named);

  std::string said = view.m_routeIds.empty() ? "Disable all routes" : "Show routes: ";
  for (const std::string& id : view.m_routeIds) said += id + " ";
  logFor(request, ' ', said);
}

void MapViews::RefreshEngineRouteCache() {
  for (const auto& [name, view] : m_views) {
    if (view.m_routeIds.empty()) continue;
    ShowRoutes(view, view.m_routeIds);
    log("[RefreshEngineRouteCache] viewName:", name);
  }
}

void MapViews::handle(const MapViewEnableTurnArrowsRequest& request, OGLMapView& view) {
  switchArrows(request, [&](int index) {
    m_engine.EnableTurnArrow(view.m_view, request.getRouteName(), index);
  });
}

void MapViews::handle(const MapViewDisableTurnArrowsRequest& request, OGLMapView& view) {
  switchArrows(request, [&](int index) {
    m_engine.DisableTurnArrow(view.m_view, request.getRouteName(), index);
  });
}

void MapViews::handle(const MapViewEnableAllTurnArrowsRequest& request, OGLMapView& view) {
  m_engine.EnableAllTurnArrows(view.m_view);
  logFor(request);
}

void MapViews::handle(const MapViewDisableAllTurnArrowsRequest& request, OGLMapView& view) {
  m_engine.DisableAllTurnArrows(view.m_view);
  logFor(request);
}

}  // namespace Qz::MapEngine
