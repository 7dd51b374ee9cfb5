/*
 * Translates places and position fixes between the host's value classes and the servers' protobuf
 * messages. Coordinates pass through Util::ConvertCoordinate in both directions.
 * destinationOfPlace starts from stopOfPlace and then replaces type and label, while placeOfStop
 * goes the other way and also splits texts at backslashes. A place without a location or an
 * address leaves the stop's fields for it unset.
 */
#include "messages/conversions/Places.h"

#include <string>

#include "foundation/util/Util.h"
#include "messages/conversions/Units.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"
#include "messages/server/ProtoGpsFix.pb.h"
#include "messages/server/ProtoStop.pb.h"

namespace Qz::Messages {

using com::quilfex::framework::protocol::ProtoGpsFix;
using com::quilfex::framework::protocol::ProtoStop;
using Common::Util;
using DerUvo::Events::Address;
using DerUvo::Events::Location;
using DerUvo::Events::PointOfInterest;

namespace {

constexpr int postalAddress = 0;
constexpr int airport = 4;

}  // namespace

ProtoStop stopOfPlace(const PointOfInterest& place) {
  ProtoStop stop;
  stop.set_label(place.getName());
  if (place.hasLocation()) {
    const Location location = place.getLocation();
    stop.set_lat(Util::ConvertCoordinate(location.getLatitude()));
    stop.set_lon(Util::ConvertCoordinate(location.getLongitude()));
  }
  if (place.hasAddress()) {
    const Address address = place.getAddress();
    stop.set_stoptype(postalAddress);
    stop.set_streetname(address.getStreetName());
    stop.set_crossstreetname(address.getCrossStreetName());
    stop.set_firstline(address.getFormattedAddress());
    stop.set_city(address.getCity());
    stop.set_county(address.getCounty());
    stop.set_state(address.getProvince().empty() ? address.getStateCode() : address.getProvince());
    stop.set_country(address.getCountry());
    stop.set_zip(address.getPostalCode());
    stop.set_door(address.getDoorNumber());
  }
  // Comes after the address so that the airport wins: a place with both ends up with type 4 and
  // the code as its label, and keeps the address fields.
  if (place.hasAirportCode()) {
    stop.set_stoptype(airport);
    stop.set_label(place.getAirportCode());
  }
  return stop;
}

ProtoStop destinationOfPlace(const PointOfInterest& place, int destinationType) {
  ProtoStop stop = stopOfPlace(place);
  stop.set_stoptype(destinationType);
  // stopOfPlace sets a label even when the name is empty. Clearing it leaves the field absent if
  // the place has nothing to offer for the given type.
  stop.clear_label();
  if (destinationType == airport) {
    if (place.hasAirportCode()) stop.set_label(place.getAirportCode());
  } else if (place.hasName()) {
    stop.set_label(place.getName());
  }
  return stop;
}

PointOfInterest placeOfStop(const ProtoStop& stop) {
  PointOfInterest place;
  place.mutableLocation()
      .setLatitude(Util::ConvertCoordinate(stop.lat()))
      .setLongitude(Util::ConvertCoordinate(stop.lon()));

  // A view that writes into the place, so the address needs no storing back.
  Address address = place.mutableAddress();
  // Of the first line only the part before a backslash is kept; without one, find gives npos and
  // substr takes the whole text.
  address.setCrossStreetName(stop.crossstreetname())
      .setCity(stop.city())
      .setCountry(stop.country())
      .setCounty(stop.county())
      .setStateCode(stop.state())
      .setPostalCode(stop.zip())
      .setDoorNumber(stop.door())
      .setFormattedAddress(stop.firstline().substr(0, stop.firstline().find('\\')));
  if (stop.has_addressscore()) address.setMatchingScore(stop.addressscore());

  const std::string& streets = stop.streetname();
  auto end = streets.find('\\');
  address.setStreetName(streets.substr(0, end));
  // For "A\B\C" the street name is "A" and the alternates are "B" and "C". In the last round end
  // is npos, and substr cuts the oversized length to what is left.
  while (end != std::string::npos) {
    const auto start = end + 1;
    end = streets.find('\\', start);
    address.appendAlternateRoadName(streets.substr(start, end - start));
  }

  if (stop.stoptype() == airport && stop.has_label())
    place.setAirportCode(stop.label()).setName(stop.label());
  return place;
}

ProtoGpsFix gpsFixOfPosition(const DerUvo::Events::VehiclePosition& position) {
  ProtoGpsFix fix;
  // Only the matched location counts; without one the fix carries no coordinates.
  if (position.hasMatchedLocation()) {
    const Location location = position.getMatchedLocation();
    fix.set_latitude(Util::ConvertCoordinate(location.getLatitude()));
    fix.set_lontitude(Util::ConvertCoordinate(location.getLongitude()));
  }
  fix.set_speed(routeSpeedOfMetresPerSecond(position.getSpeed()));
  fix.set_heading(cutToInt(position.getHeading()));
  fix.set_type(0);
  fix.set_errorsize(errorSizeOfMetres(position.getPositionErrorRadiusInMeters()));
  fix.set_timetag(position.getTime() * 1000);
  return fix;
}

}  // namespace Qz::Messages
