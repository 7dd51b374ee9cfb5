#pragma once

#include <atomic>
#include <string>

#include "onboard/common/MicroRequest.h"
#include "onboard/routes/RouteMaker.h"

// The kinds of request that the routing executor runs.
namespace Qz::Onboard {

template <typename Event>
class RouteRequest : public MicroRequest<Event> {
 public:
  RouteRequest(Request<Event> request, RouteMaker& maker)
      : MicroRequest<Event>(std::move(request)), maker_(maker) {}

 protected:
  virtual bool MustStop() const { return this->IsAborted(); }
  int Calculate(const Trip& trip) {
    return maker_.calculate(trip, [this] { return MustStop(); });
  }
  // With the error for an engine's result.
  void Fail(int result);

  RouteMaker& maker_;

 private:
  void AbortEngine() override { maker_.abort(); }
};

// A request on which no drive depends: it fails when it has to give way.
template <typename Event>
class YieldingRequest : public RouteRequest<Event> {
 public:
  using RouteRequest<Event>::RouteRequest;

  void GiveWay(bool isRunning) final {
    givesWay_ = true;
    if (isRunning) this->maker_.abort();
  }

 protected:
  bool MustStop() const final { return givesWay_ || this->IsAborted(); }

 private:
  std::atomic<bool> givesWay_ = false;
};

// Up to three routes, summed up. If all goes well, they stay for MicroUsingRouteRequest.
class MicroRoutePlanRequest : public YieldingRequest<Internal::GetRoutePlan> {
 public:
  using YieldingRequest::YieldingRequest;
  void RequestAndResponse() override;

 private:
  int Summarise(int index, const micro::RouteStruct& route, Internal::RouteSummary entry);
  int CaclRouteSegments(const micro::RouteStruct& route, Public::RouteSummary& summary);
};

// Answers with the maneuvers of one route in several responses, the first of them short, so that
// the vehicle is soon guided.
template <typename Event>
class NavigationRequest : public RouteRequest<Event> {
 public:
  using RouteRequest<Event>::RouteRequest;

 protected:
  // Of a route of its own, which it removes.
  void navigateAnew(RouteMaker::Turn* resumedEarly);
  // Tiles go on after the first response where the turn is given.
  void deliver(const micro::RouteStruct& route, const std::string& routeId,
               RouteMaker::Turn* resumedEarly);
};

class MicroRoutingRequest : public NavigationRequest<Internal::StartNavigation> {
 public:
  using NavigationRequest::NavigationRequest;
  void RequestAndResponse() override;
};

class MicroRerouteRequest : public NavigationRequest<Internal::Reroute> {
 public:
  using NavigationRequest::NavigationRequest;
  void RequestAndResponse() override;
};

// Along a route of the last plan.
class MicroUsingRouteRequest : public NavigationRequest<Internal::NavigateUsingRoute> {
 public:
  using NavigationRequest::NavigationRequest;
  void RequestAndResponse() override;
};

// One response with the trips that have a route, or one error when none has.
class MicroEtaRequest : public YieldingRequest<Internal::GetEta> {
 public:
  using YieldingRequest::YieldingRequest;
  void RequestAndResponse() override;
};

}  // namespace Qz::Onboard
