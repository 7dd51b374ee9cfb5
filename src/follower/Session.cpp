#include "follower/Session.h"

#include "follower/RouteSummary.h"

namespace Qz::Navigation {

namespace {

using namespace DerUvo::Events;
using Events::Internal::NavigationModeUpdate;
using Foundation::TaskPriority;

constexpr uint32_t edgeCheckMs = 1000;

// A request for edges ends behind so many metres, but not within so many segments.
constexpr int64_t mostMetresPerRequest = 1'000'000;
constexpr int32_t fewestSegmentsPerRequest = 7;

int32_t lastSegmentOfRequest(const Route& route, int32_t first) {
  int64_t metres = 0;
  int32_t last = first;
  for (; last + 1 < route.GetSegmentCount(); ++last) {
    metres += route.GetSegment(last)->lengthInMeters;
    if (metres > mostMetresPerRequest && last - first + 1 >= fewestSegmentsPerRequest) break;
  }
  return last;
}

}  // namespace

// ---- The engine's notifications

void Session::GotNotification(const NavEngineNotification& notification) {
  std::unique_lock lock(tokenLock_);
  const std::weak_ptr<void> token = IsGuiding() ? routeToken_ : followMeToken_;
  const uint64_t number = ++notificationCount_;
  lock.unlock();
  if (notification.indicator.isIdle) return;
  state_.post(token, 0, TaskPriority::High, [this, notification, number] {
    // While it waited for the lock, a later one may have passed it, or the route may have changed.
    const std::lock_guard process(state_.processLock);
    if (number <= lastOutdated_) return;
    lastOutdated_ = number;
    cycles_.ProcessNavEngineNotification(notification);
  });
}

void Session::Replace(FollowerState::Token& token, FollowerState::Token next) {
  const std::lock_guard lock(tokenLock_);
  token = std::move(next);
  if (&token == &routeToken_ || !IsGuiding()) lastOutdated_ = notificationCount_;
}

void Session::OnLocationUpdated(const NavLocation& fix) {
  if (!simulation_.IsRunning()) state_.engine->SetGpsFix(fix);
}

// ---- Start and stop

void Session::StartNewRouteNormal(const RouteEvents& events, bool isStatic, bool dataSource2,
                                  bool complete) {
  const std::lock_guard process(state_.processLock);
  state_.navigationMode = isStatic ? NavigationMode::StaticRoute : NavigationMode::Guidance;
  if (!isStatic)
    broadcast(NavigationModeUpdate().setMode(Events::Internal::NavigationMode_Started));
  LeaveRoute();
  const Routes pieces = PrepareRouteData(events, dataSource2);
  StartNewRoute([&] { return state_.routes.CopyRoute(pieces, dataSource2, complete); },
                dataSource2);
}

void Session::StartNewRouteMixed(const RouteEvents& events, int32_t routeId, int32_t segmentIndex) {
  if (events.empty()) return;
  const std::lock_guard process(state_.processLock);
  LeaveRoute();
  const Routes pieces = PrepareRouteData(events, false);
  StartNewRoute([&] { return state_.routes.MixRoute(*pieces[0], routeId, segmentIndex); }, true);
}

void Session::LeaveRoute() {
  NavAgentService& service = *state_.service;
  if (IsGuiding()) {
    if (state_.backlightPreference == BACK_LIGHT_OPTION_ALWAYS_ON) {
      state_.isBacklightOn = true;
      service.TurnOnBacklight();
    } else if (state_.backlightPreference == BACK_LIGHT_OPTION_NOT_CONTROLLED) {
      TurnOffBacklight();
    }
    StartAccelerator();
  } else {
    WithdrawSignals();
  }
  service.GetLocationProvider().StopUpdateVehiclePosition();
  state_.engine->StopRouting();
  voice_.ForgetClips();
}

// Also what was lit before the preference changed.
void Session::TurnOffBacklight() {
  if (!std::exchange(state_.isBacklightOn, false) &&
      state_.backlightPreference == BACK_LIGHT_OPTION_NOT_CONTROLLED)
    return;
  state_.service->TurnOffBacklight();
}

// The host shows them until it is told otherwise.
void Session::WithdrawSignals() {
  TurnOffBacklight();
  if (!state_.service->GetSpeedLimitAlerter().ClearStatus()) return;
  NavAgentStatus status;
  status.cancelLimitExceeded.emplace();
  state_.service->UpdateNavigationStatus(std::move(status));
}

// A later piece begins with the turn at the end of what its route already has.
Routes Session::PrepareRouteData(const RouteEvents& events, bool buildStreetAudio, bool isLater) {
  const auto lastTurn = [this](int32_t routeId) -> std::optional<int32_t> {
    const std::lock_guard lock(state_.routes.lock);
    const Route* route = state_.routes.GetRouteById(routeId);
    if (!route || route->segments.empty()) return std::nullopt;
    return route->segments.back()->turnType;
  };
  Routes routes;
  for (const auto& event : events) {
    Route& route = *routes.emplace_back(std::make_shared<Route>());
    route.FromRoute(event);
    for (const auto& segment : route.segments) segment->CalculateThresholds();
    if (buildStreetAudio)
      voice_.SynthesizeStreetNames(route, isLater ? lastTurn(route.routeId) : std::nullopt);
  }
  return routes;
}

void Session::StartNewRoute(const std::function<Routes()>& takeIn, bool isAudioReady) {
  const std::lock_guard lock(state_.routes.lock);
  ResetPerRouteStatus();
  state_.drive.audioReady = isAudioReady;
  const Routes routes = takeIn();
  StartEngine(routes);

  const auto token = FollowerState::newToken();
  Replace(routeToken_, token);
  PostEdgeCheck(token);

  RoutePosition& position = state_.position;
  position.index = {0, 0, 0};
  if (!routes.empty()) position.routeId = routes[0]->routeId;
  if (const Segment* first = position.GetSegment()) position.distanceToTurn = first->lengthInMeters;
  publishRouteSummary(state_);
  if (IsGuiding()) state_.service->GotNavigationEvent(NavAgentEventType::GuidanceStarted);
}

void Session::StartEngine(const Routes& routes) {
  std::optional<NavLocation> start;
  if (IsGuiding() && state_.enableSimulation)
    start = simulation_.StartSimulateLocation();
  else
    simulation_.StopSimulateNavigation();  // its place was one on the routes before
  if (!IsGuiding()) return state_.engine->StartMatching();
  if (!start) start = state_.service->GetLocationProvider().GetRecentLocation();
  state_.engine->StartRouting(*start, true, routes);
}

void Session::StopNavigation() {
  const std::lock_guard process(state_.processLock);
  NavAgentService& service = *state_.service;
  LocationSource& locations = service.GetLocationProvider();
  if (IsGuiding()) {
    WithdrawSignals();
    state_.engine->StopRouting();
    service.GotNavigationEvent(NavAgentEventType::GuidanceStopped);
  }
  // Matched positions or raw ones: with both, the vehicle would jump between them.
  if (followMeMap_)
    StartMatchingOnRoads();
  else if (IsGuiding())
    locations.StartUpdateVehiclePosition();
  voice_.Silence();
  accelerometerStarted_ = false;
  locations.StopLocationUpdate();

  const std::lock_guard lock(state_.routes.lock);
  Replace(routeToken_, nullptr);
  simulation_.StopSimulateNavigation();
  ResetPerRouteStatus();
  state_.onRoute = state_.onRoad = true;
  state_.arrivalStatus = Arrival::Driving;
  state_.routes.routes.clear();
  state_.navigationMode = NavigationMode::NoRoute;
  broadcast(NavigationModeUpdate().setMode(Events::Internal::NavigationMode_Stopped));
}

void Session::ResetPerRouteStatus() {
  state_.position = RoutePosition(state_.routes);
  state_.drive = {};
  cycles_.StopPrediction();
}

void Session::StartAccelerator() {
  if (!accelerometerStarted_.exchange(true))
    state_.service->GetLocationProvider().StartLocationUpdate();
}

// ---- What comes later of a route

void Session::AppendSegments(const RouteEvents& events, bool dataSource2, bool complete) {
  const Routes pieces = PrepareRouteData(events, dataSource2, true);
  const std::lock_guard lock(state_.routes.lock);
  PassOn(state_.routes.MergeRoute(pieces, complete));
}

void Session::AppendEdges(const std::vector<Events::Internal::Edge>& events, int32_t routeId,
                          int32_t first, int32_t last) {
  std::vector<Edge> edges;
  for (const auto& event : events) edges.emplace_back().FromEdge(event);
  const std::lock_guard lock(state_.routes.lock);
  PassOn(state_.routes.FillEdges(edges, routeId, first, last));
}

void Session::PassOn(Routes grown) {
  if (grown.empty()) return;
  std::erase_if(grown, [](const auto& route) { return route->segments.empty(); });
  if (IsGuiding() && !grown.empty()) state_.engine->AppendSegments(grown);
  publishRouteSummary(state_);
}

void Session::PostEdgeCheck(const std::weak_ptr<void>& route) {
  state_.post(route, edgeCheckMs, TaskPriority::Medium, [this, route] {
    GetEdges();
    agentLog.toFile("GetEdges() Schedule looping task.");
    PostEdgeCheck(route);
  });
}

void Session::GetEdges() {
  agentLog.toFile("GetEdges() Check incompleted segments.");
  if (state_.service->IsRequestingEdges()) return;
  // The lock stays, so that no request goes out for a route that was just stopped.
  const std::lock_guard lock(state_.routes.lock);
  const Route* route = state_.position.GetRoute();
  if (!route || route->passedOnCount == route->GetSegmentCount()) return;
  const int32_t first = route->passedOnCount;
  state_.service->GetEdges(route->routeId, first, lastSegmentOfRequest(*route, first));
}

// ---- Matching on roads; guidance goes on whatever the map and the application do

void Session::StartMatchingOnRoads() {
  state_.service->GetLocationProvider().StopUpdateVehiclePosition();
  if (!isInBackground_) state_.engine->StartMatching();
}

void Session::StartFollowMeMap() {
  const std::lock_guard process(state_.processLock);
  if (std::exchange(followMeMap_, true)) return;
  if (!IsGuiding()) StartMatchingOnRoads();
  Replace(followMeToken_, FollowerState::newToken());
}

void Session::StopFollowMeMap() {
  const std::lock_guard process(state_.processLock);
  if (!std::exchange(followMeMap_, false)) return;
  if (!IsGuiding()) {
    state_.service->GetLocationProvider().StopUpdateVehiclePosition();
    state_.engine->StopMatching();
  }
  Replace(followMeToken_, nullptr);
}

void Session::GoBackground() {
  const std::lock_guard process(state_.processLock);
  isInBackground_ = true;
  if (followMeMap_ && !IsGuiding()) state_.engine->StopMatching();
}

void Session::GoForeground() {
  const std::lock_guard process(state_.processLock);
  isInBackground_ = false;
  if (followMeMap_ && !IsGuiding()) StartMatchingOnRoads();
}

}  // namespace Qz::Navigation
