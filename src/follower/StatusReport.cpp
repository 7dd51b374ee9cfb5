#include "follower/StatusReport.h"

#include <array>
#include <cmath>

#include "follower/RouteSummary.h"
#include "follower/route/Shapes.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

namespace {

using namespace DerUvo::Events;
using Messages::cutToInt;

constexpr int32_t leastLaneDistance = 30;

RouteTurnType ConvertLaneType(int32_t laneType) {
  constexpr std::array turns = {ROUTE_TURN_TYPE_CONTINUE,     ROUTE_TURN_TYPE_SLIGHT_LEFT,
                                ROUTE_TURN_TYPE_SLIGHT_RIGHT, ROUTE_TURN_TYPE_LEFT,
                                ROUTE_TURN_TYPE_RIGHT,        ROUTE_TURN_TYPE_SHARP_LEFT,
                                ROUTE_TURN_TYPE_SHARP_RIGHT};
  const auto index = static_cast<size_t>(laneType);
  return index < turns.size() ? turns[index] : ROUTE_TURN_TYPE_CONTINUE;
}

RouteTurnType turnTowards(float bearing, float heading) {
  if (!(heading >= 0 && heading < 360))
    heading = static_cast<float>((cutToInt(heading) % 360 + 360) % 360);
  const float angle = std::abs(bearing - heading);
  if (angle < 5 || angle >= 355) return ROUTE_TURN_TYPE_CONTINUE;
  if (angle >= 175 && angle < 185) return angle < 180 ? RouteTurnType_100 : ROUTE_TURN_TYPE_U_TURN;
  return (heading < bearing) == (angle < 180) ? ROUTE_TURN_TYPE_RIGHT : ROUTE_TURN_TYPE_LEFT;
}

std::string labelOf(const PointOfInterest& place) {
  const Address address = place.getAddress();
  if (!place.getName().empty()) return place.getName();
  if (!address.getFormattedAddress().empty()) return address.getFormattedAddress();
  std::string label = address.getCity();
  for (const std::string* area : {&address.getCounty(), &address.getProvince()})
    if (!label.empty() && !area->empty()) label += ", " + *area;
  return label;
}

void nameStreet(const Segment& segment, RouteTurn& turn) {
  turn.setDisplayStreetName(segment.displayStreetName);
  if (!segment.alternateDisplayStreetName.empty())
    turn.setAlternateDisplayStreetName(segment.alternateDisplayStreetName);
}

void describeWayBack(const FollowerState& state, float bearing, RouteTurn& turn) {
  if (bearing >= 0)
    turn.setTurnType(
        turnTowards(bearing, state.service->GetLocationProvider().GetRecentLocation().m_heading));
  if (const Segment* segment = state.position.GetSegment()) nameStreet(*segment, turn);
}

void describeManeuver(const FollowerState& state, RouteTurn& turn) {
  const Segment* segment = state.position.GetSegment();
  if (!segment) return;
  turn.setTurnType(RouteTurnType{segment->turnType});
  if (segment->exitNumber > 0) turn.setExitNumber(segment->exitNumber);
  if (!segment->exitName.empty()) turn.setExitName(segment->exitName);
  if (const Segment* next = state.position.GetSegment(1)) return nameStreet(*next, turn);
  const bool isLast = state.onRoute && state.position.GetRoute()->completeRoute;
  turn.setDisplayStreetName(isLast ? labelOf(destinationOf(state)) : "");
}

// At the vehicle's speed, and while it stands at the segment's. Negative when neither is known.
float secondsFor(const FollowerState& state, int32_t metres) {
  if (state.drive.speed > 0) return static_cast<float>(metres / state.drive.speed);
  const Segment* segment = state.position.GetSegment();
  return segment ? segment->SecondsFor(metres, -1) : -1;
}

}  // namespace

void reportSpeedLimitAndLanes(const FollowerState& state, NavigationStatus& status) {
  if (state.isPedestrian) return;
  const Edge* edge = state.position.GetEdge();
  if (edge && edge->speedLimitInKMH > 0) status.setCurrentSpeedLimit(edge->speedLimitInKMH);

  const Segment* segment = state.position.GetSegment();
  if (!segment || !state.enableLaneAssist || !state.laneAssistPreference ||
      segment->lanesInRoute.size() != segment->laneTypes.size() ||
      state.position.distanceToTurn > std::max(segment->prepareMinDistance, leastLaneDistance))
    return;
  for (size_t i = 0; i < segment->laneTypes.size(); ++i)
    status.addLaneAssistInfo()
        .setLaneIsInRoute(segment->lanesInRoute[i])
        .setLaneTurnType(ConvertLaneType(segment->laneTypes[i]));
}

void reportProgress(const FollowerState& state, const Point& vehicle, const Point& placeOnRoute,
                    NavigationStatus& status) {
  const RoutePosition& position = state.position;
  const Segment* segment = position.GetSegment();
  const float secondsToTurn = secondsFor(state, position.distanceToTurn);

  RouteTurn turn = status.mutableNextTurn();
  if (status.getStatus() == NAVIGATION_ROUTE_STATUS_CODE_OFF_ROAD) {
    describeWayBack(state, GetHeadingToNorth(vehicle, placeOnRoute), turn);
    turn.setDistanceToTurnInMeters(distanceBetween(vehicle, placeOnRoute));
  } else {
    if (segment) status.setCurrentStreetName(segment->displayStreetName);
    describeManeuver(state, turn);
    turn.setDistanceToTurnInMeters(position.distanceToTurn);
    if (secondsToTurn >= 0) turn.setSecondsToTurn(cutToInt(secondsToTurn));
  }

  RouteProgress progress = status.mutableRouteProgress();
  progress.setNextTurnIndex(position.index.segment + 1);
  progress.setMetersToNextManeuver(turn.getDistanceToTurnInMeters());
  if (secondsToTurn >= 0) progress.setSecondsToNextManeuver(cutToInt(secondsToTurn));
  if (segment) {
    // The engine rounds each edge, so its distance may exceed the segment's.
    const int32_t driven = std::max(segment->lengthInMeters - position.distanceToTurn, 0);
    progress.setMetersSinceLastManeuver(driven);
    if (const float seconds = secondsFor(state, driven); seconds >= 0)
      progress.setSecondsSinceLastManeuver(cutToInt(seconds));
  }
  if (const int32_t metres = position.GetDistanceToDestination(); metres >= 0)
    progress.setMetersToDestination(metres);
  if (const float seconds = position.GetTimeToDestination(); seconds > 0) {
    progress.setSecondsToDestination(seconds);
    status.setTimeToGoInSeconds(static_cast<uint64_t>(cutToInt(seconds)));
  }
}

}  // namespace Qz::Navigation
