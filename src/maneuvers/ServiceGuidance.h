#pragma once

#include <atomic>
#include <memory>

#include "engine/ServiceObject.h"
#include "maneuvers/route/GuidanceResult.h"
#include "maneuvers/route/INavRoute.h"
#include "routing/model/RouteTypes.h"

namespace micro {

class DerurevuVov;
class ServiceRouting;

// Turns a calculated route into maneuvers, piece by piece:
//
//   guidance->Reset();
//   for (bool more = true; more;) {
//     INavRoute* made = nullptr;
//     const int result = guidance->GeneratePartialGuidance(info, odPoints, metres, &made, more);
//     const std::unique_ptr<INavRoute> piece(made);  // after a failure too
//     if (result != GuidanceResult::success) break;
//     ...
//   }
//
// One call at a time, from any thread; only Abort may come meanwhile. A generating call borrows a
// reader of the engine, and may wait for one.
class ServiceGuidance : public ServiceObject {
 public:
  static ServiceGuidance* GetInstance();

  // Reads the started engine's settings; 1.
  int Initialize();
  using ServiceObject::Initialize;

  // Makes the running call fail. Later ones are not affected.
  void Abort() override { abortFlag_ = true; }
  // Before the first piece of a route.
  void Reset();

  // The next piece: about `budget` metres of whole maneuvers, never beyond a waypoint; all the leg
  // for a negative budget. After a success it has at least one.
  int GeneratePartialGuidance(const BaseRouteInfo& info, const RouteOrigDestPoints& odPoints,
                              int budget, INavRoute** piece, bool& more);

  // Calculates a route from the vehicle to the end of those first maneuvers of a route from
  // elsewhere that lie in the device's map, and says how many they are. Starts a new route.
  int GeneratePartialDivisionGuidance(const ruvadav::Segments& segments,
                                      const ruvadav::Edges& edges, const Location& vehicle,
                                      ServiceRouting* routing, INavRoute** route, int& covered);

 private:
  ServiceGuidance();
  ~ServiceGuidance() override;

  template <typename Generate>
  int WithReader(INavRoute** route, Generate generate);

  std::atomic<bool> abortFlag_ = false;
  const std::unique_ptr<DerurevuVov> builder_;
};

}  // namespace micro
