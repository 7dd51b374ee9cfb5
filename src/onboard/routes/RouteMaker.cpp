/*
 * Drives the routing and guidance services for the request that holds the Turn. Such a request
 * calculates, reads the shapes and maneuvers of the new routes, and may keep them as a plan. Each
 * calculation drops the engine's previous routes and their handle, so shapeOf speaks of the latest
 * one only.
 */
#include "onboard/routes/RouteMaker.h"

#include <utility>

namespace Qz::Onboard {

using namespace micro;

// The lock comes before the pause and, being a member, is released only after the destructor's
// body has resumed the tiles.
RouteMaker::Turn::Turn(RouteMaker& maker, Tiles tiles)
    : sequence_(maker.routing_.LockSequence()),
      paused_(tiles == PauseTiles ? &maker.mapExecutor_ : nullptr) {
  if (paused_) paused_->Pause();
}

void RouteMaker::Turn::resumeTiles() {
  // Clearing the pointer makes a second call, such as the destructor's, do nothing.
  if (paused_) std::exchange(paused_, nullptr)->Resume();
}

int RouteMaker::calculate(const Trip& trip, const std::function<bool()>& isAborted) {
  routing_.Clear();  // forgets an abort too
  routeHandle_ = nullptr;

  routing_.SetOrig(trip.origin);
  routing_.SetDest(trip.destination);
  routing_.SetRouteStyle(trip.routeStyle);
  routing_.SetMaxAlternativeRouteCount(trip.alternatives);
  routing_.SetRouteCriteria(trip.criteria);
  if (!trip.vias.empty()) {
    if (!routing_.SetWaypoints(trip.vias)) return RouteResult::noRoute;
    routing_.SetWayPointsOrderFlag(false);
  }
  // Clear has wiped any earlier abort from the engine, but isAborted still knows of it.
  return isAborted() ? RouteResult::noRoute : routing_.Calc(routeHandle_);
}

bool RouteMaker::shapeOf(int index, double metres, RoutePathPoints& points) {
  return routing_.GetRouteDisplayPoints(routeHandle_, points, static_cast<int>(metres / 1000),
                                        index) != 0;
}

int RouteMaker::guide(const RouteStruct& route, int firstBudget, int laterBudget,
                      const PieceReceiver& receive) {
  guidance_.Reset();
  for (int budget = firstBudget;; budget = laterBudget) {
    INavRoute* made = nullptr;
    bool more = false;
    const int result =
        guidance_.GeneratePartialGuidance(route.route, route.odPoints, budget, &made, more);
    // Frees the piece after `receive` returns, so a receiver must not hold on to it. A receiver
    // that stops still yields success.
    const std::unique_ptr<INavRoute> piece(made);
    if (result != GuidanceResult::success || !receive(*piece, !more) || !more) return result;
  }
}

void RouteMaker::removeRoutes() { routing_.RemoveRoute(std::exchange(routeHandle_, nullptr)); }

const RouteStruct* RouteMaker::planned(const std::string& name) const {
  const auto found = plan_.find(name);
  return found == plan_.end() ? nullptr : &found->second;
}

void RouteMaker::abort() {
  routing_.Abort();
  guidance_.Abort();
}

}  // namespace Qz::Onboard
