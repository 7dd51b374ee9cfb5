/*
 * Turns one engine notification into a vehicle position, a navigation status, a prompt and
 * requests for tiles or a route. Evaluate works under the route lock: TakePosition first updates
 * the shared position, then the cycle is handled as free driving, as the end of the known route,
 * or as guidance in Guide. The Outcome is played and published after the lock is released. Speed,
 * arrival status and the count of fast cycles live in FollowerState and carry over between cycles.
 */
#include "follower/CycleProcessor.h"

#include <cmath>

#include "follower/RouteSummary.h"
#include "follower/StatusReport.h"
#include "follower/route/Shapes.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

namespace {

using namespace DerUvo::Events;

// Metres.
constexpr int32_t junctionViewReach = 360;
constexpr int32_t backlightReach = 449;
constexpr int32_t arrivingReach = 200;
constexpr int32_t arrivedReach = 60;

// Without tiles, who is so fast for so long must be on some road. 75 is 30 km/h.
constexpr int32_t fastestOffRoadSpeed = 75;
constexpr int32_t mostFastCyclesOffRoad = 7;

// What is shown of a vehicle that is on no route.
NavLocation freeLocation(const NavEngineIndicator& found) {
  if (!found.isOnRoad || !found.isTileMatching) return found.gpsLocation;
  NavLocation matched = found.matchedLocation;
  matched.m_accuracy = found.gpsLocation.m_accuracy;
  return matched;
}

NavLocation onRouteLocation(const NavEngineNotification& notification) {
  return notification.onRoute.value_or(NavEngineOnRoute()).onRouteLocation;
}

NavLocation shownLocation(const NavEngineNotification& notification) {
  const NavEngineIndicator& found = notification.indicator;
  return found.isOnRoute ? onRouteLocation(notification) : freeLocation(found);
}

// Nothing for the 0, 0 of a receiver that has had no fix yet.
std::optional<VehiclePosition> vehiclePosition(NavLocation shown, const NavEngineIndicator& found) {
  // A matched or on-route location takes the receiver's time, so that the lag logged below is
  // measured from the fix.
  shown.m_time = found.gpsLocation.m_time;
  VehiclePosition position;
  shown.ToLocation(position);
  if (found.isRouteMatching && found.gpsSignal <= 0)
    position.setPositionStatus(POSITION_STATUS_VALID);  // the route carries it through the outage
  else
    NavLocation::CheckPositionStatus(position);
  agentLog.toFile("GPS lag log: ", shown.m_time, ',',
                  int64_t{Common::Util::GetTimestamp()} - shown.m_time);
  if (std::abs(shown.m_latitude) < 1e-5 && std::abs(shown.m_longitude) < 1e-5) return std::nullopt;
  return position;
}

Point destinationPoint(const FollowerState& state) {
  const Location location = destinationOf(state).getLocation();
  return {location.getLatitude(), location.getLongitude()};
}

}  // namespace

void CycleProcessor::ProcessNavEngineNotification(const NavEngineNotification& notification) {
  if (notification.indicator.isIdle) return;
  Outcome outcome = Evaluate(notification);
  if (outcome.hasAskedForRoute) voice_.AnnounceReroute();
  if (outcome.prompt) voice_.Play(*outcome.prompt, false);
  if (outcome.status) state_.service->UpdateNavigationStatus(std::move(*outcome.status));
}

void CycleProcessor::StopPrediction() {
  if (predictor_) predictor_->StopPrediction();
}

CycleProcessor::Outcome CycleProcessor::Evaluate(const NavEngineNotification& notification) {
  const std::lock_guard lock(state_.routes.lock);
  const NavEngineIndicator& found = notification.indicator;
  // This comes first because the branches below read state_.position, whose route may change here.
  TakePosition(notification);
  if (found.isTileMatching && found.isRouteMatching) tiles_.PrefetchMapTile();
  if (found.isTileMatching && found.needsTiles) tiles_.GetMapTileSync(found.gpsLocation);

  if (found.isRouteMatching) {
    const RoutePosition& position = state_.position;
    agentLog.toFile("ProcessNavEngineNotification()  flags: ", position.routeId, ',',
                    position.index.segment, ',', position.index.edge, ',', position.distanceToTurn,
                    ',', found.isOnRoute, ',', found.isOnRoad, "; ",
                    position.GetEdge() ? "" : "error null route edge!");
    return IsAtEndOfKnownRoute() ? EndOfKnownRoute(notification) : Guide(notification);
  }
  Outcome outcome;
  outcome.status.emplace().vehiclePosition = vehiclePosition(freeLocation(found), found);
  return outcome;
}

void CycleProcessor::TakePosition(const NavEngineNotification& notification) {
  RoutePosition& position = state_.position;
  // Both flags are set even when the notification has no on-route part, in which case the position
  // below keeps its last values.
  state_.onRoute = notification.indicator.isOnRoute;
  state_.onRoad = notification.indicator.isOnRoad;
  if (!notification.onRoute) return;  // the distances of a route that is only held stay whole

  const NavEngineOnRoute& place = *notification.onRoute;
  position.index = {place.segmentIndex, place.edgeIndex, place.shapePointIndex,
                    place.offsetOnShape};
  position.distanceToTurn = notification.indicator.distanceToTurn;
  state_.drive.speed = place.onRouteLocation.m_speed;
  if (place.routeId == position.routeId) return;
  // This has to be asked before the id is replaced, since it is about the previous route.
  const bool hadRoute = position.GetRoute() != nullptr;
  position.routeId = place.routeId;
  state_.service->OnCurrentRouteChanged(place.routeId, hadRoute);
  publishRouteSummary(state_);
}

// The known route ends at this turn when the next segment exists but is incomplete, or when there
// is none and the route is not marked complete. Without a route, or with distance left to the
// turn, the answer is false.
bool CycleProcessor::IsAtEndOfKnownRoute() const {
  const Route* route = state_.position.GetRoute();
  if (!route || state_.position.distanceToTurn > 0) return false;
  const Segment* next = state_.position.GetSegment(1);
  return next ? !next->CheckIfComplete() : !route->completeRoute;
}

CycleProcessor::Outcome CycleProcessor::EndOfKnownRoute(const NavEngineNotification& notification) {
  Outcome outcome;
  NavAgentStatus& record = outcome.status.emplace();
  record.vehiclePosition = vehiclePosition(shownLocation(notification), notification.indicator);
  // The route is not null here: Evaluate comes this way only after IsAtEndOfKnownRoute has found
  // one, under the same lock.
  if (state_.enableAutoReroute)
    rerouting_.RequestBeyondKnownRoute(*state_.position.GetRoute());
  else
    record.navigationStatus.emplace().setStatus(NAVIGATION_ROUTE_STATUS_CODE_DEVIATED);
  return outcome;
}

CycleProcessor::Outcome CycleProcessor::Guide(const NavEngineNotification& notification) {
  const NavEngineIndicator& found = notification.indicator;
  // UpdateArrival runs further down, so this is still the status that the previous cycle left.
  const bool isDriving = state_.arrivalStatus == Arrival::Driving;
  Outcome outcome;
  NavAgentStatus& record = outcome.status.emplace();
  NavigationStatus& status = record.navigationStatus.emplace();
  status.setStatus(found.isOnRoute || found.isOnRoad ? NAVIGATION_ROUTE_STATUS_CODE_ON_ROAD
                                                     : NAVIGATION_ROUTE_STATUS_CODE_OFF_ROAD);
  if (found.isOnRoute) {
    FollowOnRoute(record);
  } else {
    CheckSpeed(0, otherRoadType, record);
    // Called even when rerouting is off or the vehicle has arrived, because it also keeps the
    // count of fast cycles.
    const bool deviates = HasDeviated(found);
    if (state_.enableAutoReroute)
      outcome.hasAskedForRoute = deviates && isDriving && rerouting_.CheckDeviation(found);
    else if (deviates && !state_.drive.deviationRerouting)
      status.setStatus(NAVIGATION_ROUTE_STATUS_CODE_DEVIATED);
  }
  // An open route request mutes the prompts. On the route, FollowOnRoute has just cleared that
  // flag, so prompts resume in the same cycle.
  if ((isDriving || found.isOnRoute) && !state_.drive.deviationRerouting)
    outcome.prompt = voice_.ChoosePrompt(false, -1);

  SignalLog& signalLog = state_.service->GetTripSummaryLogger();
  found.gpsSignal > 0 ? signalLog.GpsRecover() : signalLog.GpsLoss();

  const NavLocation onRoute = onRouteLocation(notification), shown = shownLocation(notification);
  record.vehiclePosition = vehiclePosition(shown, found);
  if (status.getStatus() != NAVIGATION_ROUTE_STATUS_CODE_ON_ROAD) {
    // A vehicle that is not on a road also gets a road location: the destination once it has
    // arrived, otherwise its place on the route. The arrival status is again that of the previous
    // cycle.
    const Point goal =
        state_.arrivalStatus == Arrival::Arrived ? destinationPoint(state_) : pointOf(onRoute);
    status.mutableAdiRoadLocation().setLatitude(goal.latitude).setLongitude(goal.longitude);
  }
  UpdateArrival(found);
  reportProgress(state_, pointOf(shown), pointOf(onRoute), status);
  Predict(record);
  return outcome;
}

// Off the route: whether the vehicle is on another road.
bool CycleProcessor::HasDeviated(const NavEngineIndicator& found) {
  const bool isFastWithoutTiles =
      !found.isOnRoad && state_.drive.hasBeenOnRoute && found.needsTiles && found.isOutOfTiles &&
      Messages::routeSpeedOfMetresPerSecond(found.gpsLocation.m_speed) > fastestOffRoadSpeed;
  // Only consecutive cycles count, as one that does not qualify sets the count back to 0. Seven in
  // a row still answer with isOnRoad; the eighth reports a deviation although no road was found.
  int32_t& cycles = state_.drive.noTileFastCycles;
  cycles = isFastWithoutTiles ? cycles + 1 : 0;
  if (cycles <= mostFastCyclesOffRoad) return found.isOnRoad;
  agentLog("[FATAL] should devaite as speed is fast and no map tile available for ADI judgement");
  return true;
}

void CycleProcessor::FollowOnRoute(NavAgentStatus& record) {
  NavAgentService& service = *state_.service;
  const RoutePosition& position = state_.position;
  const Segment* segment = position.GetSegment();
  const int32_t toTurn = position.distanceToTurn;
  state_.drive.hasBeenOnRoute = true;
  state_.drive.noTileFastCycles = 0;
  state_.drive.deviationRerouting = false;  // else a request that is never answered mutes the route

  if (state_.enableJunctionView) {
    // The view is open from 360 m before a turn until 360 m after it. With 700 m left of a 1000 m
    // segment, 300 m are driven, so the view of the turn behind stays open. The first segment has
    // no turn behind it.
    const bool isAtJunction =
        segment &&
        (toTurn < junctionViewReach ||
         (position.index.segment > 0 && segment->lengthInMeters - toTurn < junctionViewReach));
    isAtJunction ? service.EnterJunctionView() : service.LeaveJunctionView();
  }
  if (state_.backlightPreference == BACK_LIGHT_OPTION_NEAR_MANEUVER) {
    // The old value is needed so that the backlight is switched off once, on leaving the reach,
    // and only if the follower had switched it on.
    const bool wasOn = std::exchange(state_.isBacklightOn, segment && toTurn <= backlightReach);
    if (state_.isBacklightOn)
      service.TurnOnBacklight();
    else if (wasOn)
      service.TurnOffBacklight();
  }
  if (const Edge* edge = position.GetEdge())
    CheckSpeed(edge->speedLimitInKMH, segment->roadType, record);
  // The navigation status must hold a value by now; Guide creates it before it calls this method.
  reportSpeedLimitAndLanes(state_, *record.navigationStatus);
}

void CycleProcessor::CheckSpeed(float limit, int32_t roadType, NavAgentStatus& record) {
  // From metres per second: 20 becomes 72 km/h.
  const float kmh = static_cast<float>(state_.drive.speed) * 3600 / 1000;
  const SpeedAlertResult alert = state_.service->GetSpeedLimitAlerter().CheckSpeedAlert(
      kmh, limit, Events::Internal::NavigationRoadType{roadType});
  // Without a change the record stays empty, so an alert or its cancellation is not repeated in
  // every cycle.
  if (!alert.changed) return;
  if (alert.severity == SpeedAlertResult::exceeded)
    record.speedLimitExceeded.emplace();
  else
    record.cancelLimitExceeded.emplace();
}

// Works the status out anew in each cycle. On the route, 150 m left means Arriving and 60 m
// Arrived. Off both route and road, with tiles at hand, being within 200 m by route is enough for
// Arrived. Otherwise the receiver's fix must also lie within 200 m of the destination. A negative
// distance leaves the status at Driving.
void CycleProcessor::UpdateArrival(const NavEngineIndicator& found) {
  const int32_t left = state_.position.GetDistanceToDestination();
  Arrival arrival = Arrival::Driving;
  if (left >= 0 && left <= arrivingReach) {
    state_.drive.nearDestination = true;
    if (!found.isOnRoute && !found.isOnRoad && !found.isOutOfTiles)
      arrival = Arrival::Arrived;  // in the yard or the car park
    else if (found.isOnRoute ||
             distanceBetween(pointOf(found.gpsLocation), destinationPoint(state_)) <= arrivingReach)
      arrival = left <= arrivedReach ? Arrival::Arrived : Arrival::Arriving;
  }
  state_.arrivalStatus = arrival;
}

void CycleProcessor::Predict(const NavAgentStatus& record) {
  // Switching prediction off destroys the predictor, and the first cycle after it is switched on
  // again creates a new one.
  if (!state_.enablePredictor) return predictor_.reset();
  if (!predictor_) predictor_.emplace(state_.service->GetThreadPool());
  const RoutePosition& position = state_.position;
  // On the route but without a usable position, a running prediction is neither fed nor stopped.
  if (!state_.onRoute)
    predictor_->StopPrediction();
  else if (record.vehiclePosition)
    predictor_->DoPrediction(*record.vehiclePosition, position.GetSegment(), position.index.edge,
                             position.index.point);
}

}  // namespace Qz::Navigation
