#include <gmock/gmock.h>

#include "search/reverse/ServiceRgc.h"
#include "support/StartedEngine.h"

namespace {

using namespace micro;
using testing::ElementsAre;

// East of Greenwich and far north, where longitudes are short.
const char* const village = R"(
  1                                  2
      G
      |
  A---B---------C-------D---E
      |    p    |           |
      |q        U    r      |        s
      |                     F
      H---I
  4                                  3

  scale 20
  origin 60 25
  city "SPRINGTOWN"
  road ABCDE "MAIN STREET"
  road GBH "OAK AVENUE"
  road EF also="THE LANE" number="SR 9"
  road HI "ELM LANE"
  state 1234 "NEW YORK"
)";

class ReverseGeocoding : public testing::Test {
 protected:
  ReverseGeocoding() { EXPECT_EQ(service.Initialize(), 1); }

  BaseIntLatLon at(char letter) const {
    const region::Point point = engine.map.region().nodes[engine.map.region().letters.at(letter)];
    return {point.y / 10, point.x / 10};
  }
  std::vector<std::string> streets(char letter, double heading = ServiceRgc::noHeading) {
    std::vector<RgcAddress> addresses;
    service.Process(at(letter), heading, 0, addresses);
    std::vector<std::string> names;
    for (const RgcAddress& address : addresses)
      names.push_back(address.streetName + '/' + address.crossStreet);
    return names;
  }

  StartedEngine engine{village};
  ServiceRgc& service = *ServiceRgc::GetInstance();
};

TEST_F(ReverseGeocoding, GivesEachStreetOfTheSmallestSquareNearestFirst) {
  EXPECT_THAT(streets('p'), ElementsAre("MAIN STREET/OAK AVENUE"));
  EXPECT_THAT(streets('G'), ElementsAre("OAK AVENUE/MAIN STREET", "MAIN STREET/OAK AVENUE"));
  EXPECT_THAT(streets('U'), ElementsAre("MAIN STREET/OAK AVENUE"));  // on a road without a name
  EXPECT_THAT(streets('s'), ElementsAre("SR 9/MAIN STREET", "MAIN STREET/THE LANE"));
  EXPECT_EQ(streets('q').size(), 3u);

  BaseStreetAddress address;
  EXPECT_EQ(service.Process(at('p'), address), 0);
  EXPECT_EQ(address.city + '|' + address.state + '|' + address.country,
            "SPRINGTOWN|CALIFORNIA|USA");
  EXPECT_NEAR(address.position.lat, at('B').lat, 1);
  EXPECT_NEAR(address.position.lon, at('p').lon, 1);
  for (const BaseIntLatLon& far : {BaseIntLatLon{6005000, 2500000}, {9000000, 0}, {}})
    EXPECT_EQ(service.Process(far, address), -5);
}

TEST_F(ReverseGeocoding, TheCrossStreetIsTheOneAhead) {
  for (const auto& [letter, heading, wanted] : {std::tuple{'p', 95, "MAIN STREET/THE LANE"},
                                                {'r', 265, "MAIN STREET/OAK AVENUE"},
                                                {'r', 180, "MAIN STREET/THE LANE"},
                                                {'q', 175, "OAK AVENUE/ELM LANE"},
                                                {'q', 355, "OAK AVENUE/MAIN STREET"},
                                                {'G', 5, "OAK AVENUE/"}})
    EXPECT_EQ(streets(letter, heading).at(0), wanted) << letter << ' ' << heading;
}

TEST_F(ReverseGeocoding, FollowsItsSettings) {
  support::writeFile(engine.folder.path("micro_service.xml"), R"(<MicroService><ServiceRgc>
      <MaxSearchRadius value="0.001"/><MaxResultRecords value="1"/></ServiceRgc></MicroService>)");
  ASSERT_EQ(engine.restart(), 0);
  service.Initialize();
  EXPECT_EQ(streets('q').size(), 1u);
  EXPECT_EQ(streets('s').size(), 0u);
}

TEST_F(ReverseGeocoding, TellsTheState) {
  std::string code;
  EXPECT_EQ(service.getStateName(at('p'), code), 0);
  EXPECT_EQ(code, "NY");
  EXPECT_EQ(service.getStateName({0, 0}, code), -5);
  engine.proxy().Clear();
  EXPECT_EQ(service.getStateName(at('p'), code), -2);
}

}  // namespace
