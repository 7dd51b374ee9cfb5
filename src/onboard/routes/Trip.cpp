/*
 * Builds the Trip that the engine calculates from the parameters of a request. Plans, navigation
 * and reroutes share directTrip, which sets the options, the origin with the vehicle's motion, and
 * the last waypoint as an address to reach; a plan then adds vias and alternatives. Arrival times
 * use bare positions instead, without addresses, speed or heading.
 */
#include "onboard/routes/Trip.h"

#include "messages/conversions/Units.h"
#include "onboard/common/Positions.h"

namespace Qz::Onboard {
namespace {

using namespace DerUvo::Events;
using Messages::cutToInt;

constexpr int noHeading = -1;
constexpr int fromAddress = 1;  // the kind of a location

micro::Location locationAt(const micro::BaseIntLatLon& position) {
  micro::Location location;
  location.latitude = position.lat;
  location.longitude = position.lon;
  return location;
}

// Of the waypoints from `first` up to, but without, `end`.
std::vector<micro::Location> locationsOf(const NavigationParameters& parameters, int first,
                                         int end) {
  // Waypoints without a location are dropped, so there may be fewer results than waypoints. An
  // `end` at or below `first`, as with no waypoints, gives an empty list.
  std::vector<micro::Location> locations;
  for (int i = first; i < end; ++i)
    if (const PointOfInterest waypoint = parameters.getWaypoints(i); waypoint.hasLocation())
      locations.push_back(locationAt(positionOf(waypoint.getLocation())));
  return locations;
}

micro::Location destinationOf(const PointOfInterest& place) {
  micro::BaseStreetAddress address;
  if (place.hasLocation()) address.position = positionOf(place.getLocation());
  const Address given = place.getAddress();
  // The formatted text is split only when no separate door number came with it; otherwise the
  // separate fields are used as given.
  if (given.getDoorNumber().empty() && !given.getFormattedAddress().empty()) {
    SplitDoorNumber(given.getFormattedAddress(), address.doorNumber, address.streetName);
  } else {
    address.doorNumber = given.getDoorNumber();
    address.streetName = given.getStreetName();
  }
  address.city = given.getCity();
  address.postalCode = given.getPostalCode();
  address.state = given.getProvince();
  address.country = given.getCountry();

  // Reads the position before the address is moved away below.
  micro::Location destination = locationAt(address.position);
  destination.kind = fromAddress;
  destination.address = std::move(address);
  return destination;
}

Trip withOptionsOf(const NavigationParameters& parameters) {
  Trip trip;
  // HOV lanes need an explicit "do not avoid"; a missing field leaves them off.
  trip.criteria = {.bAvoidTollRoads = parameters.getAvoidTollRoads(),
                   .bUseHovLanes = parameters.hasAvoidHovLanes() && !parameters.getAvoidHovLanes(),
                   .bAvoidTraffic = parameters.getAvoidTraffic()};
  // Without a mode the style stays 0, whereas ConvertRouteStyle turns an unknown mode into 1.
  if (parameters.hasComputationMode())
    trip.routeStyle = ConvertRouteStyle(parameters.getComputationMode());
  return trip;
}

template <typename Event>
Trip directTrip(const Event& event, int heading) {
  const NavigationParameters parameters = event.getNav();
  const VehiclePosition vehicle = event.getLocations(0);
  const PointOfInterest first = parameters.getWaypoints(0);
  const Location start = parameters.getIsStaticNavigation() && first.hasLocation()
                             ? first.getLocation()
                             : vehicle.getMatchedLocation();
  // Without a matched position, speed and heading mean nothing, so 0 and noHeading are passed.
  const bool hasVehicle = vehicle.hasMatchedLocation();

  Trip trip = withOptionsOf(parameters);
  trip.origin.Locate(positionOf(start), hasVehicle ? cutToInt(vehicle.getSpeed()) : 0,
                     hasVehicle ? heading : noHeading, "");
  if (const int count = parameters.waypointsCount(); count > 0)
    trip.destination = destinationOf(parameters.getWaypoints(count - 1));
  return trip;
}

}  // namespace

Trip tripOf(const Events::Internal::GetRoutePlan& event) {
  const NavigationParameters parameters = event.getNav();
  Trip trip = directTrip(event, event.getLastKnownHeading());
  // Of waypoints 0, 1 and 2, the last is the destination. From the vehicle, 0 and 1 are vias; in
  // static navigation 0 is the origin and only 1 is a via.
  trip.vias = locationsOf(parameters, parameters.getIsStaticNavigation() ? 1 : 0,
                          parameters.waypointsCount() - 1);
  trip.alternatives = 2;
  return trip;
}

Trip tripOf(const Events::Internal::StartNavigation& event) {
  return directTrip(event, event.getLastKnownHeading());
}

Trip tripOf(const Events::Internal::Reroute& event) {
  return directTrip(event, cutToInt(event.getHeading()));
}

Trip tripOf(const NavigationParameters& parameters) {
  Trip trip = withOptionsOf(parameters);
  trip.origin = locationAt(positionOf(parameters.getWaypoints(0).getLocation()));
  trip.vias = locationsOf(parameters, 1, parameters.waypointsCount());
  // The last waypoint that has a location becomes the destination and must leave the vias, or it
  // would be visited twice. Of four located waypoints, 0 is the origin, 1 and 2 are vias and 3 is
  // the destination.
  if (!trip.vias.empty()) {
    trip.destination = trip.vias.back();
    trip.vias.pop_back();
  }
  return trip;
}

int ConvertRouteStyle(int computationMode) {
  // Mode 3 gives style 4 and mode 5 gives 7; modes outside 1 to 5 give 1.
  constexpr int styles[] = {1, 2, 4, 5, 7};
  return computationMode >= 1 && computationMode <= 5 ? styles[computationMode - 1] : 1;
}

bool SplitDoorNumber(const std::string& text, std::string& doorNumber, std::string& street) {
  // In "12 Main Street" the digits end at index 2, on a blank, which gives "12" and "Main Street".
  // In "12B Main Street" they end on the B, so the whole text is the street. Leading blanks are
  // skipped, and an empty or blank text returns false with both outputs untouched.
  const size_t start = text.find_first_not_of(' ');
  const size_t end = text.find_first_not_of("0123456789", start);
  if (end == text.npos) return false;
  if (text[end] != ' ') {
    street = text;
    return false;
  }
  doorNumber = text.substr(start, end - start);
  street = text.substr(end + 1);
  return true;
}

}  // namespace Qz::Onboard
