/*
 * Checks the conversions between places, protobuf stops and GPS fixes by building one side by hand
 * and comparing fields of the other. Coordinates travel as whole hundred-thousandths of a degree,
 * cut towards zero. Much of the checking is about presence: an unset text field and one set to an
 * empty text read alike, so the tests ask has_ or compare encoded bytes. The tests share no state,
 * and airport() gives several of them a well filled place to start from.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "messages/conversions/Places.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"
#include "messages/server/ProtoGpsFix.pb.h"
#include "messages/server/ProtoStop.pb.h"

namespace {

using namespace Qz::Messages;
using com::quilfex::framework::protocol::ProtoGpsFix;
using com::quilfex::framework::protocol::ProtoStop;
using Qz::DerUvo::Events::Address;
using Qz::DerUvo::Events::PointOfInterest;
using Qz::DerUvo::Events::VehiclePosition;

// The longitude has one decimal more than a stop keeps: -122.000019 becomes -12200001, where
// rounding would give -12200002.
PointOfInterest airport() {
  PointOfInterest place;
  place.setName("Airport").setAirportCode("SFO");
  place.mutableLocation().setLatitude(37.3789).setLongitude(-122.000019);
  place.mutableAddress().setStreetName("Main St").setStateCode("CA").setDoorNumber("1");
  return place;
}

TEST(Places, StopOfAPlaceWithEverything) {
  const ProtoStop stop = stopOfPlace(airport());
  EXPECT_EQ(stop.stoptype(), 4);
  EXPECT_EQ(stop.label(), "SFO");
  EXPECT_EQ(stop.lat(), 3737890);
  EXPECT_EQ(stop.lon(), -12200001);
  EXPECT_EQ(stop.streetname(), "Main St");
  EXPECT_EQ(stop.state(), "CA");
  EXPECT_EQ(stop.door(), "1");
  // airport() sets none of these, so a place with an address has to fill these fields of the stop
  // even when it does not know them.
  EXPECT_TRUE(stop.has_crossstreetname() && stop.has_firstline() && stop.has_city() &&
              stop.has_county() && stop.has_country() && stop.has_zip());
}

TEST(Places, ProvinceComesBeforeTheStateCode) {
  PointOfInterest place = airport();
  place.mutableAddress().setProvince("California");
  EXPECT_EQ(stopOfPlace(place).state(), "California");
}

TEST(Places, StopOfABarePlaceHasOnlyALabel) {
  // The encoded bytes show presence too. A label set to "" still takes space, so a stop type,
  // coordinate or address field that crept in would make the two texts differ.
  ProtoStop expected;
  expected.set_label("");
  EXPECT_EQ(stopOfPlace(PointOfInterest()).SerializeAsString(), expected.SerializeAsString());
}

// Type 4 takes the label from the airport code, the other types here from the name. If that source
// is unset there is no label at all: "Home" has no airport code, so type 4 leaves it unlabelled
// instead of falling back to the name.
TEST(Places, LabelOfADestinationFollowsItsType) {
  PointOfInterest named;
  named.setName("Home");
  const struct {
    PointOfInterest place;
    int type;
    bool labelled;
    std::string label;
  } cases[] = {{airport(), 4, true, "SFO"},
               {airport(), 0, true, "Airport"},
               {named, 4, false, ""},
               {named, 2, true, "Home"},
               {PointOfInterest(), 0, false, ""}};
  for (const auto& [place, type, labelled, label] : cases) {
    const ProtoStop stop = destinationOfPlace(place, type);
    EXPECT_EQ(stop.stoptype(), type);
    EXPECT_EQ(stop.has_label(), labelled) << type;
    EXPECT_EQ(stop.label(), label);
  }
}

TEST(Places, PlaceOfAStop) {
  ProtoStop stop;
  stop.set_lat(3737890);
  stop.set_lon(-12200001);
  stop.set_stoptype(4);
  stop.set_label("SFO");
  // The backslash separates parts of the line, and only the part before it becomes the formatted
  // address.
  stop.set_firstline("1 Main St\\1 Highway 5");
  stop.set_state("CA");
  stop.set_addressscore(0.5f);
  const PointOfInterest place = placeOfStop(stop);
  EXPECT_DOUBLE_EQ(place.getLocation().getLatitude(), 37.3789);
  EXPECT_DOUBLE_EQ(place.getLocation().getLongitude(), -122.00001);
  EXPECT_EQ(place.getName(), "SFO");
  // A stop of type 4 hands its one label to both the name and the airport code.
  EXPECT_EQ(place.getAirportCode(), "SFO");
  const Address address = place.getAddress();
  EXPECT_EQ(address.getFormattedAddress(), "1 Main St");
  EXPECT_EQ(address.getStateCode(), "CA");
  EXPECT_EQ(address.getMatchingScore(), 0.5f);
  // The stop has no city, yet the address gets one, so hasCity() does not tell whether the stop
  // knew it.
  EXPECT_TRUE(address.hasCity());
}

TEST(Places, PlaceOfAnEmptyStop) {
  ProtoStop stop;
  stop.set_stoptype(4);
  const PointOfInterest place = placeOfStop(stop);
  EXPECT_TRUE(place.hasLocation());
  EXPECT_TRUE(place.getAddress().hasStreetName());
  EXPECT_FALSE(place.getAddress().hasMatchingScore());
  EXPECT_FALSE(place.hasName());
  EXPECT_FALSE(place.hasAirportCode());
}

// Each "\\" is one separator. The piece before the first is the street name and the others follow
// in order, empty ones included: two separators alone give an empty name and two empty others.
TEST(Places, AlternateRoadNamesOfAStop) {
  const struct {
    std::string streets, name;
    std::vector<std::string> others;
  } cases[] = {{"", "", {}},
               {"a", "a", {}},
               {"a\\b\\c", "a", {"b", "c"}},
               {"a\\", "a", {""}},
               {"\\\\", "", {"", ""}}};
  for (const auto& [streets, name, others] : cases) {
    ProtoStop stop;
    stop.set_streetname(streets);
    const PointOfInterest place = placeOfStop(stop);
    const Address address = place.getAddress();
    EXPECT_EQ(address.getStreetName(), name);
    std::vector<std::string> found;
    for (int i = 0; i < address.alternateRoadNameCount(); ++i)
      found.push_back(address.getAlternateRoadName(static_cast<unsigned>(i)));
    EXPECT_EQ(found, others) << streets;
  }
}

TEST(Places, FixOfAPosition) {
  VehiclePosition position;
  position.setSpeed(13.9f).setHeading(359.9f).setPositionErrorRadiusInMeters(10);
  position.setTime(1400000000);
  ProtoGpsFix fix = gpsFixOfPosition(position);
  // Without a matched location the coordinates stay absent, so a reader can not mistake them for
  // the point 0, 0.
  EXPECT_FALSE(fix.has_latitude() || fix.has_lontitude());
  EXPECT_TRUE(fix.has_type());
  // 13.9 m/s is 50.04 km/h, or 124.9 units of about 0.4007 km/h, cut to 124.
  EXPECT_EQ(fix.speed(), 124);
  EXPECT_EQ(fix.heading(), 359);
  EXPECT_EQ(fix.errorsize(), 9);
  // The position counts seconds, the fix milliseconds.
  EXPECT_EQ(fix.timetag(), 1400000000000);

  position.mutableMatchedLocation().setLatitude(-0.000009).setLongitude(90);
  fix = gpsFixOfPosition(position);
  EXPECT_TRUE(fix.has_latitude());
  // -0.000009 degrees is -0.9 units, which is cut to 0 and must still count as present.
  EXPECT_EQ(fix.latitude(), 0);
  EXPECT_EQ(fix.lontitude(), 9000000);
}

}  // namespace
