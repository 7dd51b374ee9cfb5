#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>

#include "onboard/common/EncapsulatedThread.h"
#include "onboard/routes/Trip.h"
#include "onboard/wrappers/RouteWrappers.h"

namespace Qz::Onboard {

// What the requests of the routing executor do with the engine, and what they leave each other: the
// routes of the last plan. For that executor only, except `abort`.
class RouteMaker {
 public:
  // Held by a request while it works. Tiles wait meanwhile, to leave the processor to the route.
  class Turn {
   public:
    enum Tiles { PauseTiles, LeaveTiles };

    Turn(RouteMaker& maker, Tiles tiles);
    ~Turn() { resumeTiles(); }
    void resumeTiles();

   private:
    const std::unique_lock<std::recursive_mutex> sequence_;
    EncapsulatedThread* paused_;
  };

  using Plan = std::map<std::string, micro::RouteStruct>;  // by the routes' names

  // Gets a piece of a route's maneuvers, and whether it is the last; false stops.
  using PieceReceiver = std::function<bool(INavRoute& piece, bool isLast)>;

  RouteMaker(MicroServiceRouting& routing, MicroServiceGuidance& guidance,
             EncapsulatedThread& mapExecutor)
      : routing_(routing), guidance_(guidance), mapExecutor_(mapExecutor) {}

  // Replaces the routes; a RouteResult. `isAborted` is asked once an abort can no longer be missed.
  int calculate(const Trip& trip, const std::function<bool()>& isAborted);
  const micro::RouteHandleProxy& routes() { return routing_.GetRouteHandleProxy(); }
  // To draw, the coarser the longer the route is. False when the map cannot be read.
  bool shapeOf(int index, double metres, micro::RoutePathPoints& points);
  // 0, or the code of the first failure. The budgets are in metres.
  int guide(const micro::RouteStruct& route, int firstBudget, int laterBudget,
            const PieceReceiver& receive);
  void removeRoutes();

  // Its routes can be driven until the next one is kept, whatever is calculated meanwhile.
  void keep(Plan plan) { plan_ = std::move(plan); }
  // Null for an unknown name.
  const micro::RouteStruct* planned(const std::string& name) const;

  void abort();

 private:
  MicroServiceRouting& routing_;
  MicroServiceGuidance& guidance_;
  EncapsulatedThread& mapExecutor_;
  void* routeHandle_ = nullptr;
  Plan plan_;
};

}  // namespace Qz::Onboard
