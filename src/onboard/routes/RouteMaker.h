#pragma once

#include <functional>
#include <map>
#include <string>

#include "onboard/common/EncapsulatedThread.h"
#include "onboard/routes/Trip.h"
#include "onboard/wrappers/RouteWrappers.h"

namespace Qz::Onboard {

// What the requests of the routing executor do with the engine, and what they leave each other: the
// routes of the last calculation, and their names where it was a plan. For that executor only,
// except `abort`.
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
  int guide(int index, int firstBudget, int laterBudget, const PieceReceiver& receive);
  void removeRoutes();

  // A new name, under which the route is found as long as it exists.
  std::string name(int index);
  // -1 for an unknown name.
  int indexOf(const std::string& name) const;

  void abort();

 private:
  MicroServiceRouting& routing_;
  MicroServiceGuidance& guidance_;
  EncapsulatedThread& mapExecutor_;
  void* routeHandle_ = nullptr;
  std::map<std::string, int> routeNames_;
};

}  // namespace Qz::Onboard
