/*
 * Splits route work into two classes: routing takes the ends and options, calculates and hands out
 * route data, and guidance turns that data into navigation routes. Both refer to instances that
 * the engine gives out, so the settings and routes live in the services and not in the wrappers.
 * Clear and Reset therefore act on the service itself, whichever wrapper they are called through.
 */
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "maneuvers/ServiceGuidance.h"
#include "routing/service/ServiceRouting.h"

// Each forwards to the engine's service, whose header tells the rules, and logs a line for each
// call. Making one sets its service up: the engine must run, and nobody may be using the service.
namespace Qz::Onboard {

class MicroServiceRouting {
 public:
  MicroServiceRouting(const std::string& configFolder, const std::string& dataFolder);

  // The result must be kept for as long as the sequence lasts; a lock dropped at once would guard
  // nothing. Setting the ends, calculating and reading the route are separate calls, and none of
  // them takes this lock in the wrapper.
  [[nodiscard]] auto LockSequence() { return service_.LockSequence(); }

  int SetOrig(const micro::Location& location);
  int SetDest(const micro::Location& location);
  int SetWaypoints(const std::vector<micro::Location>& locations);
  void SetWayPointsOrderFlag(bool keepOrder);
  void SetRouteStyle(int style);
  void SetMaxAlternativeRouteCount(int count);
  void SetRouteCriteria(const micro::RouteCriteria& criteria);
  int Calc(void*& handle);
  int GetBaseRoutePath(void* handle, micro::BaseRouteInfo& info,
                       micro::RouteOrigDestPoints& odPoints, int index);
  int GetRouteDisplayPoints(void* handle, micro::RoutePathPoints& points, int scale, int index);
  int GetRouteShapePointsAll(const micro::BaseRouteInfo& info, std::vector<int>& points);
  void GetRouteSummary(const micro::BaseRouteInfo& info,
                       std::vector<micro::SummarySegment>& segments);
  const micro::RouteHandleProxy& GetRouteHandleProxy();
  int RemoveRoute(void* handle);
  void Clear();
  void Abort();

 private:
  micro::ServiceRouting& service_ = *micro::ServiceRouting::GetInstance();
};

class MicroServiceGuidance {
 public:
  MicroServiceGuidance() { service_.Initialize(); }

  int GeneratePartialGuidance(const micro::BaseRouteInfo& info,
                              const micro::RouteOrigDestPoints& odPoints, int budget,
                              INavRoute** piece, bool& more);
  // Takes the engine's own routing service, not the wrapper above.
  int GeneratePartialDivisionGuidance(const ruvadav::Segments& segments,
                                      const ruvadav::Edges& edges, const micro::Location& location,
                                      micro::ServiceRouting* routing, INavRoute** route,
                                      int& covered);
  void Reset();
  void Abort();

 private:
  micro::ServiceGuidance& service_ = *micro::ServiceGuidance::GetInstance();
};

}  // namespace Qz::Onboard
