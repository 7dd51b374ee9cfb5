#include "follower/RouteSummary.h"

#include "messages/conversions/Units.h"

namespace Qz::Navigation {

namespace {

using namespace DerUvo::Events;

const Point* firstPointOf(const Segment* segment) {
  if (!segment || segment->edges.empty() || segment->edges[0].points.empty()) return nullptr;
  return &segment->edges[0].points[0];
}

void set(Location location, const Point& point) {
  location.setLatitude(point.latitude).setLongitude(point.longitude);
}

bool isDriven(const FollowerState& state, const Route& route) {
  return state.navigationMode == NavigationMode::Guidance && &route == state.position.GetRoute();
}

void addTime(const FollowerState& state, const Route& route, RouteSummary& summary) {
  const Segment* first = route.GetSegment(0);
  if (isDriven(state, route))
    summary.setTotalTimeInSeconds(Messages::cutToInt(state.position.GetTimeToDestination()));
  else if (state.navigationMode != NavigationMode::NoRoute && first)
    summary.setTotalTimeInSeconds(
        Messages::cutToInt(first->timeToDestination + first->SecondsFor(first->lengthInMeters, 0)));
}

PointOfInterest originOf(const FollowerState& state, const Route& route) {
  PointOfInterest origin;
  if (state.service->GetOrigin(origin)) return origin;
  const Location location = origin.mutableLocation();
  if (const Point* first = firstPointOf(route.GetSegment(0))) set(location, *first);
  return origin;
}

void describeLeg(const Segment& segment, RouteTurn& turn) {
  turn.setDisplayStreetName(segment.displayStreetName);
  if (!segment.alternateDisplayStreetName.empty())
    turn.setAlternateDisplayStreetName(segment.alternateDisplayStreetName);
  turn.setTotalLegDistanceInMeters(segment.lengthInMeters);
  turn.setTurnIsTight(segment.EndsInTightTurn());
  if (const Point* first = firstPointOf(&segment)) set(turn.mutableTurnLocation(), *first);
}

void describeArrival(const PointOfInterest& destination, RouteTurn& turn) {
  const Address address = destination.getAddress();
  const std::string& region =
      address.getProvince().empty() ? address.getStateCode() : address.getProvince();
  const bool isFormatted = !address.getFormattedAddress().empty();
  turn.setDisplayStreetName(isFormatted || region.empty() ? address.getFormattedAddress()
                                                          : address.getCity() + ", " + region);
  const Location location = destination.getLocation();
  set(turn.mutableTurnLocation(), {location.getLatitude(), location.getLongitude()});
}

// Each leg with the maneuver that leads into it, and then the arrival.
void addTurns(const FollowerState& state, const Route& route, const PointOfInterest& destination,
              RouteSummary& summary) {
  const int32_t legs = route.GetSegmentCount();
  // The arrival would only say the same again.
  const bool endsOnAirport = legs > 0 && !destination.getAirportCode().empty() &&
                             route.GetSegment(legs - 1)->displayStreetName ==
                                 destination.getAddress().getFormattedAddress();
  for (int32_t i = 0; i < legs + (route.completeRoute ? 1 : 0); ++i) {
    if (endsOnAirport && i == legs - 1) continue;
    RouteTurn turn = summary.addTurn();
    if (i > 0) turn.setTurnType(RouteTurnType{route.GetSegment(i - 1)->turnType});
    if (isDriven(state, route) && i == state.position.index.segment) turn.setCurrentLeg(true);
    if (i < legs)
      describeLeg(*route.GetSegment(i), turn);
    else
      describeArrival(destination, turn);
  }
}

}  // namespace

PointOfInterest destinationOf(const FollowerState& state) {
  PointOfInterest destination;
  state.service->GetDestination(destination);
  return destination;
}

bool summarizeRoute(const FollowerState& state, const Route* route, RouteSummary& summary) {
  if (!route) return true;
  const PointOfInterest destination = destinationOf(state);
  summary.setRouteName(std::to_string(route->routeId));
  summary.setTotalDistanceInMeters(route->GetLength());
  addTime(state, *route, summary);
  summary.appendWaypoints(originOf(state, *route)).appendWaypoints(destination);
  addTurns(state, *route, destination, summary);
  summary.setTrafficDataAvailable(!route->dataSource2 && !route->mixed);
  return route->completeRoute && route->passedOnCount == route->GetSegmentCount();
}

void publishRouteSummary(const FollowerState& state) {
  RouteSummary summary;
  const bool isFinished = summarizeRoute(state, state.position.GetRoute(), summary);
  if (summary.turnCount() > 0) state.service->UpdateRouteSummary(summary, isFinished);
}

}  // namespace Qz::Navigation
