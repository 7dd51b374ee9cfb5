#include <gtest/gtest.h>

#include <functional>

#include "region/Drawing.h"
#include "routing/RoutedRegion.h"

namespace {

using namespace micro;

// Straight through, or the long way round; and an island.
const std::string bypass = R"(
                 x
    R--S--A------B------C--T--U
          |             |
          D------E------F

    K--L--M--N
)";

// A boulevard with a junction of four inner roads.
const std::string boulevard = R"(
          N
          |
          O
          |
    W--X--a-b--Y--Z
          | |     |
    G--H--c-d--I--J

    road ZYbaXW oneway
    road GHcdIJ oneway
    road ba subtype=4
    road ac subtype=4
    road cd subtype=4
    road db subtype=4 oneway
)";

struct Case {
  const char* name;
  std::string drawing;
  const char *from, *to;
  const char* expected;
  std::function<void(RoutedRegion&, Location& from, Location& to)> prepare = {};
};

auto startingAt(const char* time) {
  return [=](RoutedRegion& map, auto&...) { map.service.SetCurrentTime(time); };
}
auto with(RouteCriteria criteria) {
  return [=](RoutedRegion& map, auto&...) { map.service.SetRouteCriteria(criteria); };
}
auto inStyle(int style) {
  return [=](RoutedRegion& map, auto&...) { map.service.SetRouteStyle(style); };
}
auto avoiding(const char* road) {
  return [=](RoutedRegion& map, auto&...) { map.service.SetRouteInvalidEdgeIDs({map.edge(road)}); };
}
auto via(std::vector<const char*> roads, bool keepOrder) {
  return [=](RoutedRegion& map, auto&...) {
    std::vector<Location> waypoints;
    for (const char* road : roads) waypoints.push_back(map.at(road));
    map.service.SetWaypoints(waypoints);
    map.service.SetWayPointsOrderFlag(keepOrder);
    map.service.SetMaxAlternativeRouteCount(2);
  };
}
void viaJustBehindA(RoutedRegion& map, Location&, Location&) {
  map.service.SetWaypoints({map.at("AS", 0.01)});
}
void wantAlternatives(RoutedRegion& map, Location&, Location&) {
  map.service.SetMaxAlternativeRouteCount(2);
}

const std::string oneWayRound = bypass + "road ADEFC oneway\n";
const std::string mornings = oneWayRound + "turn ABC period=010007010002";  // from 7 to 9
const char *const straight = "SABCT", *const around = "SADEFCT";

const Case drawnCases[] = {
    {"Plain", bypass, "SA", "CT", straight},
    {"OneWay", bypass + "road CB oneway", "SA", "CT", around},
    {"OneWayWithIt", bypass + "road CB oneway", "CT", "SA", "TCBAS"},
    {"RestrictionOverThreeRoads", oneWayRound + "turn SABC", "SA", "CT", around},
    {"RestrictionEnteredInItsMiddle", bypass + "turn SABC", "DA", "BC", "DABC"},
    {"RestrictionBegunAtTheOrigin", oneWayRound + "turn ABCT", "AB", "CT", "BADEFCT"},
    {"RestrictionThatOnlyCosts", oneWayRound + "turn ABC type=5", "SA", "CT", around},
    {"TimedRestrictionInForce", mornings, "SA", "CT", around, startingAt("2024-05-17 08:00")},
    {"TimedRestrictionAboutToBe", mornings, "SA", "CT", around, startingAt("2024/05/17T05.30")},
    {"TimedRestrictionOver", mornings, "SA", "CT", straight, startingAt("2024-05-17 10:00")},
    {"Toll", bypass + "road BC toll", "SA", "CT", straight},
    {"TollAvoided", bypass + "road BC toll", "SA", "CT", around, with({.bAvoidTollRoads = true})},
    {"Hov", bypass + "road BC hov", "SA", "CT", around},
    {"HovAllowed", bypass + "road BC hov", "SA", "CT", straight, with({.bUseHovLanes = true})},
    {"PrivateRoadOnTheWay", bypass + "road BC private", "SA", "CT", around},
    {"PrivateRoadAtTheEnd", bypass + "road CTU private", "SA", "TU", "SABCTU"},
    {"RoadOnAnotherLevel", bypass + "road BC level=1,0", "SA", "CT", around},
    {"ClosedByTheModel", bypass + "road BC type=6", "SA", "CT", around,
     [](RoutedRegion& map, auto&...) {
       map.setModel(
           R"(<RoadUsage><RoadUsage0 RoadType="6" SubType="*" Navigable="false"/></RoadUsage>)");
     }},
    {"Fastest", bypass + "road ABC speed=15", "SA", "CT", around},
    {"Shortest", bypass + "road ABC speed=15", "SA", "CT", straight, inStyle(2)},
    {"PreferringStreets", bypass + "road ABC type=2", "SA", "CT", around, inStyle(3)},
    {"PreferringHighways", bypass + "road ADEFC type=2", "SA", "CT", around,
     [](RoutedRegion& map, auto&...) {
       map.setModel(R"(<PunishRatio Value="9"/>)");
       map.service.SetRouteStyle(5);
     }},
    {"AvoidedEdge", bypass, "SA", "CT", around, avoiding("BC")},
    {"AvoidedEdgeTheOtherWay", bypass, "SA", "CT", straight, avoiding("CB")},
    {"AvoidedEdgeWithoutChoice", bypass, "RS", "TU", "RSABCTU", avoiding("CT")},

    {"BothEndsOnOneEdge", bypass, "AB", "AB", "BA",
     [](RoutedRegion& map, Location& from, Location&) { from = map.at("AB", 0.8); }},
    {"DestinationBehindOnOneWay", bypass + "road ABCFEDA oneway", "AB", "AB", "ABCFEDAB",
     [](RoutedRegion& map, Location& from, Location&) { from = map.at("AB", 0.8); }},
    {"JustOppositeOnOneWay", bypass + "road ABCFEDA oneway", "AB", "AB", "AB",
     [](RoutedRegion&, Location&, Location& to) { to.latitude += 10; }},
    {"HeadingAway", bypass, "AB", "BC", "BABC",
     [](RoutedRegion&, Location& from, Location&) { from.heading = 270; }},
    {"HeadingIntoALongDeadEnd", "A---------------B---------C---D", "AB", "CD", "BABCD",
     [](RoutedRegion& map, Location& from, Location&) {
       map.service.SetRouteStyle(2);
       from.heading = 270;
     }},
    {"HeadingThatNoRoadHas", bypass, "AB", "CT", "ABCT",
     [](RoutedRegion&, Location& from, Location&) { from.heading = 45; }},
    {"BesideTheRoad", bypass, "x", "CT", "BCT"},
    {"BehindManyBends", R"(
            S--A-+ +-+ +-+ +-+ +-+ +--B
                 | | | | | | | | | |
                 +-+ +-+ +-+ +-+ +-+)",
     "SA", "B", "SAB"},
    {"StreetNameBeforeDistance", bypass + "road EF \"ELM STREET\"", "BC", "CT", "EFCT",
     [](RoutedRegion&, Location& from, Location&) { from.streetName = "Elm Street"; }},
    {"StreetNameThatNoRoadHas", bypass, "BC", "CT", "BCT",
     [](RoutedRegion&, Location& from, Location&) { from.streetName = "Elm Street"; }},
    {"Crossing", bypass + "road DEF \"ELM STREET\"\nroad AD \"OAK AVENUE\"", "SA", "AB", "SAD",
     [](RoutedRegion&, Location&, Location& to) {
       to.streetName = "ELM";
       to.crossStreetName = "OAK";
     }},
    {"CrossingWithAHeading", bypass + "road DEF \"ELM STREET\"\nroad AD \"OAK AVENUE\"", "AD", "EF",
     "ADEF",
     [](RoutedRegion&, Location& from, Location&) {
       from.streetName = "ELM";
       from.crossStreetName = "OAK";
       from.heading = 180;
     }},
    {"OneWayFromItsBeginning", "A---B---C\nroad ABC motorway oneway", "AB", "BC", "ABC"},
    {"OneWayOffAnAvoidedHighway", "A---B---C---D\nroad ABCD oneway\nroad AB type=2 oneway", "AB",
     "BC", "ABC", inStyle(3)},
    {"NoStopOnAMotorway", bypass + "road ABC motorway", "SA", "x", "SADE"},
    {"OriginThatLeadsNowhere", bypass + "road ASR oneway", "SA", "CT", "ABCT"},

    {"TooClose", bypass, "AB", "AB", "-7"},
    {"NoRoadNearTheOrigin", bypass, "AB", "CT", "-8",
     [](RoutedRegion&, Location& from, Location&) { from.latitude += 6000; }},
    {"DestinationNeverSet", bypass, "AB", "CT", "-9",
     [](RoutedRegion&, Location&, Location& to) { to = {}; }},
    {"Island", bypass, "SA", "LM", "-11"},
    {"NoCostModel", bypass, "SA", "CT", "-11",
     [](RoutedRegion& map, auto&...) { map.setModel("<broken"); }},

    {"ViaPointsInTheirOrder", bypass, "SA", "CT", "SABC,CBA,ABCT", via({"BC", "AB"}, true)},
    {"ViaPointsReordered", bypass, "SA", "CT", "SAB,ABC,BCT", via({"BC", "AB"}, false)},
    {"ViaPointsTooClose", bypass, "SA", "CT", "-12", via({"AB", "AB"}, true)},
    {"ViaPointsAtBothEnds", bypass, "AB", "CT", "AB,ABCT,CT", via({"AB", "CT"}, true)},
    {"ViaPointOnARoadThatLeadsNowhere", bypass + "road ASR oneway", "AB", "CT", "BASR,ABCT",
     via({"SR"}, true)},
    {"ViaPointJustBehindACorner", bypass, "ED", "CT", "EDA,DABCT", viaJustBehindA},
    {"ViaPointJustBehindACornerAndBack", bypass, "ED", "EF", "EDAS,SADEF", viaJustBehindA},
    {"ViaPointJustBehindARoundabout", bypass + "road DABCFED roundabout oneway", "ED", "CT",
     "EDAS,SABCT", viaJustBehindA},
    {"ViaPointOnAForbiddenWaysEnd", bypass + "turn EDAB", "ED", "CT", "EDAS,SABCT", viaJustBehindA},
    {"ViaPointOnAForbiddenWaysStart", bypass + "turn DABC", "ED", "CT", "EDAS,SABCT",
     viaJustBehindA},
    {"ViaPointOnAnIsland", bypass, "SA", "CT", "-11", via({"AB", "LM"}, true)},

    {"Alternative", R"(
                  G
                 / \
            S-A-B   C-T-U
                 \ /
                  H
            scale 500
            road BHC speed=11)",
     "AB", "CT", "ABGCT ABHCT", wantAlternatives},
    {"AlternativeTooDear", bypass, "SA", "CT", straight, wantAlternatives},
    {"AlternativeThatComesBack", R"(
              +-------------------G-------------------+
              |                                       |
          S-A-B-D                                     C-T-U
              |                                       |
              +-------------------H-------------------+
          scale 150
          turn ABH)",
     "AB", "CT", "ABGCT", wantAlternatives},

    {"ThroughAJunction", boulevard, "GH", "NO", "GHcaON"},
    {"RestrictionThroughAJunction", boulevard + "turn HcaO", "GH", "NO", "GHcdIJZYbaON"},
    {"RestrictionThatEndsInAJunction", boulevard + "turn GHca", "GH", "NO", "GHcdbaON"},
    {"JunctionBeforeTheDestination", boulevard, "GH", "aX", "GHcaX"},
};

class DrawnRoute : public testing::TestWithParam<size_t> {};

TEST_P(DrawnRoute, IsAsExpected) {
  const Case& test = drawnCases[GetParam()];
  RoutedRegion map(test.drawing);
  Location from = map.at(test.from), to = map.at(test.to);
  if (test.prepare) test.prepare(map, from, to);
  EXPECT_EQ(map.tell(from, to), test.expected);
  for (const RouteStruct& route : map.routes())
    for (size_t i = 0; i < route.odPoints.size(); ++i)
      EXPECT_EQ(map.plain.faults(route.route.legs[i], route.odPoints[i]), "");
}

TEST(DrawnRoutes, UseRoadsWithoutThroughTrafficOnlyAtTheirEnds) {
  region::Region drawn;
  ASSERT_EQ(region::readDrawing(bypass, drawn), "");
  drawn.roads[*drawn.findRoad('B', 'C')].through = false;
  RoutedRegion map(std::move(drawn));
  EXPECT_EQ(map.tell(map.at("SA"), map.at("CT")), around);
  EXPECT_EQ(map.tell(map.at("SA"), map.at("BC")), "SABC");
}

TEST(DrawnRoutes, PayForTurningRoundInAJunction) {
  RoutedRegion map(boulevard);
  ASSERT_EQ(map.tell(map.at("GH"), map.at("XW")), "GHcaXW");
  const int32_t cost = map.service.GetRouteCost();
  map.setModel(R"(<UTurnPunishTimes Value="2"/>)");
  ASSERT_EQ(map.tell(map.at("GH"), map.at("XW")), "GHcaXW");
  EXPECT_EQ(map.service.GetRouteCost(), cost + 3000);
}

INSTANTIATE_TEST_SUITE_P(, DrawnRoute, testing::Range<size_t>(0, std::size(drawnCases)),
                         [](const auto& row) { return drawnCases[row.param].name; });

}  // namespace
