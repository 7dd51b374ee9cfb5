/*
 * Passes routing and guidance calls on to the engine and logs each of them. Setters, Clear, Reset
 * and the aborts log first, so the line stands even if the call does not return. Calls whose line
 * tells a code or a count log afterwards. Calc works on a handle that the calls for one route
 * take; GetBaseRoutePath fills the route info from it, and the shape points, the summary and the
 * partial guidance are made from that info.
 */
#include "onboard/wrappers/RouteWrappers.h"

#include "onboard/wrappers/CallLog.h"

namespace Qz::Onboard {
namespace {

using namespace micro;

constexpr CallLog logRouting{"MicroEngine:ServiceRouting"},
    logGuidance{"MicroEngine:ServiceGuidance"};

// Shared by origin and destination, so that both lines have the same form and differ in the call's
// name alone.
void logEnd(const char* call, const Location& end) {
  logRouting(call, ":lat=", end.latitude, ",lon=", end.longitude, ",heading=", end.heading,
             ",speed=", end.speed);
}

}  // namespace

MicroServiceRouting::MicroServiceRouting(const std::string& configFolder,
                                         const std::string& dataFolder) {
  service_.Initialize(configFolder.c_str(), dataFolder.c_str());
}

int MicroServiceRouting::SetOrig(const Location& location) {
  logEnd("SetOrig", location);
  // The code goes to the caller only; the line was written before it was known.
  return service_.SetOrig(location);
}

int MicroServiceRouting::SetDest(const Location& location) {
  logEnd("SetDest", location);
  return service_.SetDest(location);
}

int MicroServiceRouting::SetWaypoints(const std::vector<Location>& locations) {
  // Collected first, so that all the points fit into the call's one line, such as
  // "(48.1,11.5)(48.2,11.6)" after a count of 2. An empty list gives a count of 0 and no points.
  std::ostringstream points;
  for (const Location& point : locations)
    points << '(' << point.latitude << ',' << point.longitude << ')';
  logRouting("SetWaypoints:count=", locations.size(), ",points=", points.str());
  return service_.SetWaypoints(locations);
}

void MicroServiceRouting::SetWayPointsOrderFlag(bool keepOrder) {
  logRouting("SetWayPointsOrderFlag:", keepOrder);
  service_.SetWayPointsOrderFlag(keepOrder);
}

void MicroServiceRouting::SetRouteStyle(int style) {
  logRouting("SetRouteStyle:style=", style);
  service_.SetRouteStyle(style);
}

void MicroServiceRouting::SetMaxAlternativeRouteCount(int count) {
  logRouting("SetMaxAlternativeRouteCount:count=", count);
  service_.SetMaxAlternativeRouteCount(count);
}

void MicroServiceRouting::SetRouteCriteria(const RouteCriteria& criteria) {
  logRouting("SetRouteCriteria:bAvoidTollRoads=", criteria.bAvoidTollRoads,
             ",bUseHovLanes=", criteria.bUseHovLanes, ",bAvoidTraffic", criteria.bAvoidTraffic);
  service_.SetRouteCriteria(criteria);
}

int MicroServiceRouting::Calc(void*& handle) {
  // The engine calculates while the arguments are evaluated, so the line appears when the
  // calculation is over, not when it starts.
  return logRouting.result("Calc", service_.Calc(handle));
}

int MicroServiceRouting::GetBaseRoutePath(void* handle, BaseRouteInfo& info,
                                          RouteOrigDestPoints& odPoints, int index) {
  return logRouting.result("GetBaseRoutePath",
                           service_.GetBaseRoutePath(handle, info, odPoints, index));
}

int MicroServiceRouting::GetRouteDisplayPoints(void* handle, RoutePathPoints& points, int scale,
                                               int index) {
  // The two arguments between scale and index are always passed empty; callers of the wrapper have
  // no way to set them. The line below has neither the result nor the number of points.
  const int result = service_.GetRouteDisplayPoints(handle, points, scale, {}, {}, index);
  logRouting("GetRouteDisplayPoints");
  return result;
}

int MicroServiceRouting::GetRouteShapePointsAll(const BaseRouteInfo& info,
                                                std::vector<int>& points) {
  const int result = service_.GetRouteShapePointsAll(info, points);
  // The count is read after the service has filled the list; the result itself is returned but not
  // logged.
  logRouting("GetRouteShapePointsAll:points=", points.size());
  return result;
}

void MicroServiceRouting::GetRouteSummary(const BaseRouteInfo& info,
                                          std::vector<SummarySegment>& segments) {
  service_.GetRouteSummary(info, segments);
  logRouting("GetRouteSummary:segments=", segments.size());
}

const RouteHandleProxy& MicroServiceRouting::GetRouteHandleProxy() {
  // The service must point this at its list of routes, since the size is read right after the
  // call. The caller gets a reference to that same object and not a copy, so it must not be used
  // longer than the service keeps it.
  RouteHandleProxy* routes = nullptr;
  service_.GetRouteHandleProxy(routes);
  logRouting("GetRouteHandleProxy:routeNum=", routes->size());
  return *routes;
}

int MicroServiceRouting::RemoveRoute(void* handle) {
  const int result = service_.RemoveRoute(handle);
  // Here a result other than 0 means success: 1 is logged as "success" and 0 as "fail". The caller
  // gets the number itself.
  logRouting("RemoveRoute:", result != 0 ? "success" : "fail");
  return result;
}

void MicroServiceRouting::Clear() {
  logRouting("Clear");
  service_.Clear();
}

void MicroServiceRouting::Abort() {
  logRouting("Abort");
  service_.Abort();
}

int MicroServiceGuidance::GeneratePartialGuidance(const BaseRouteInfo& info,
                                                  const RouteOrigDestPoints& odPoints, int budget,
                                                  INavRoute** piece, bool& more) {
  return logGuidance.result("GeneratePartialGuidance",
                            service_.GeneratePartialGuidance(info, odPoints, budget, piece, more));
}

int MicroServiceGuidance::GeneratePartialDivisionGuidance(const ruvadav::Segments& segments,
                                                          const ruvadav::Edges& edges,
                                                          const Location& location,
                                                          ServiceRouting* routing,
                                                          INavRoute** route, int& covered) {
  // Behind the code the line describes the input: how many segments and edges there were, and the
  // location. What the call hands back in route and covered is not logged.
  return logGuidance.result(
      "GeneratePartialDivisionGuidance",
      service_.GeneratePartialDivisionGuidance(segments, edges, location, routing, route, covered),
      ", segcount=", segments.size(), ", edgecount=", edges.size(), ", lat,lon=", location.latitude,
      ',', location.longitude);
}

void MicroServiceGuidance::Reset() {
  logGuidance("Reset");
  service_.Reset();
}

void MicroServiceGuidance::Abort() {
  logGuidance("Abort");
  service_.Abort();
}

}  // namespace Qz::Onboard
