/*
 * Calculates routes on one small drawn region and checks what the service hands out about them:
 * lengths, times, summaries, shapes, display points, parking routes and connected edges. The
 * fixture builds a fresh region for each test, and a test first calculates a route and then asks
 * for its details, since the answers come from the last calculation. Some tests bypass the service
 * and drive the search, the network and the logs with a reader of their own. The tests at the end
 * check helpers that need no map.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "engine/ReaderGuard.h"
#include "mapdb/records/TimePoint.h"
#include "routing/RoutedRegion.h"
#include "routing/network/BaseNetwork.h"
#include "routing/search/BidirDijkstra.h"
#include "routing/search/NetworkLog.h"
#include "routing/service/ConnectionCheck.h"
#include "routing/service/Islands.h"
#include "routing/service/RouteShapes.h"
#include "routing/service/RouterUtil.h"

// What the service tells of its routes.
namespace {

using namespace micro;
using testing::ElementsAre;
using testing::FieldsAre;

// One column or one row of the drawing is 50 m, so BC is 500 m, CD 300 m and DF 150 m. K to N hang
// together with nothing else and serve as places that cannot be reached.
class Service : public testing::Test {
 protected:
  BaseIntLatLon point(const char* letters, double share = 0.5) const {
    const Location location = map.at(letters, share);
    return {location.latitude, location.longitude};
  }
  // Positions are cut, not rounded, to 1e-5 degree.
  auto near(const char* letters, double share = 0.5) const {
    // The lambda holds a copy of the point, because the matcher outlives this call.
    const BaseIntLatLon p = point(letters, share);
    return testing::Truly([p](const BaseIntLatLon& q) {
      return std::abs(p.lat - q.lat) <= 1 && std::abs(p.lon - q.lon) <= 1;
    });
  }
  // Needs a calculation that found a route; at() throws when there is none.
  const RouteStruct& best() const { return map.routes().at(0); }

  // At 20 m/s.
  RoutedRegion map{R"(
      A---B---------C-----D-------E
                          |
                          |
                          F-G-+
                              |
                              H-I-J
      K--L--M--N

      road ABC "ASH" speed=6
      road CD "BIRCH" speed=6
      road DF "ASH" speed=6
      road GH "CEDAR"
      road HI "DOGWOOD")"};
  ServiceRouting& service = map.service;
};

TEST_F(Service, MeasuresALegFromProjectionToProjection) {
  ASSERT_EQ(map.tell(map.at("BC", 0.2), map.at("DF", 1 / 3.0)), "BCDF");
  const PartialRoute& leg = best().route.legs[0];
  // 0.8 of BC, the whole of CD and a third of DF.
  EXPECT_NEAR(leg.length, 400 + 300 + 50, 2);
  // Times are hundredths of a second: at 20 m/s a metre takes 5, and the turn adds 10 s.
  EXPECT_NEAR(leg.time, 750 * 5 + 1000, 10);  // with a turn to the right
  EXPECT_NEAR(service.GetRouteCost(), leg.time, 2);
  EXPECT_EQ(leg.destination.latitude, point("DF", 1 / 3.0).lat);
  EXPECT_THAT(best().odPoints[0].origPoints, ElementsAre(near("BC", 0.2), near("C")));
  EXPECT_THAT(best().odPoints[0].destPoints, ElementsAre(near("D"), near("DF", 1 / 3.0)));
}

TEST_F(Service, TimesALegOnOneEdgeInHundredthsLikeAnyOther) {
  // Both places lie on one road and the goal is behind the start in drawing order, so the road is
  // driven from C to B.
  ASSERT_EQ(map.tell(map.at("BC", 0.9), map.at("BC", 0.1)), "CB");
  const PartialRoute& leg = best().route.legs[0];
  EXPECT_NEAR(leg.length, 400, 2);
  EXPECT_NEAR(leg.time, 2000, 10);
  EXPECT_THAT(best().odPoints[0].sameEdgePoints, ElementsAre(near("BC", 0.9), near("BC", 0.1)));
  std::vector<PartialRouteInfo> infos;
  EXPECT_EQ(service.GetRouteInfo(0, infos), 1);
  EXPECT_THAT(infos, ElementsAre(FieldsAre(leg.length, leg.time)));
}

TEST_F(Service, SummarisesAndDrawsARoute) {
  ASSERT_EQ(map.tell(map.at("AB"), map.at("HI")), "ABCDFGHI");
  std::vector<SummarySegment> streets;
  service.GetRouteSummary(best().route, streets);
  // A street driven twice is listed once, where it first begins: 850 m is the sum of half of AB,
  // BC, DF and FG, 100 + 500 + 150 + 100. The last street, DOGWOOD, is not listed.
  EXPECT_THAT(streets, ElementsAre(FieldsAre("ASH", 0, 850), FieldsAre("BIRCH", 2, 300),
                                   FieldsAre("CEDAR", 4, 200)));

  std::vector<int32_t> shape;
  // Counts points, while shape holds two numbers for each. Six roads give two points and GH gives
  // three with its bend, so nodes between roads appear twice.
  EXPECT_EQ(service.GetRouteShapePointsAll(best().route, shape), 15);
  EXPECT_THAT((BaseIntLatLon{shape[0], shape[1]}), near("A"));

  BaseIntLatLon southWest, northEast;
  EXPECT_EQ(service.GetRouteDisplayRectangle(map.handle, southWest, northEast), 1);
  // The corners are mixed to get the north-west and the south-east one. They reach A and I,
  // although the route starts and ends halfway along their roads.
  EXPECT_THAT((BaseIntLatLon{northEast.lat, southWest.lon}), near("A"));
  EXPECT_THAT((BaseIntLatLon{southWest.lat, northEast.lon}), near("I"));

  // A road is passed over while less than the scale has gone by since the last point.
  RoutePathPoints points;
  service.GetRouteDisplayPoints(map.handle, points, 350, {}, {}, 0);
  // There is only route 0, so this call must leave the points of the first one as they are.
  service.GetRouteDisplayPoints(map.handle, points, 350, {}, {}, 1);
  ASSERT_EQ(points.legPoints.size(), 1u);
  // CD adds 300 m, which is below 350, so it gets no points. With DF it is 450 and F is shown. FG
  // and GH make 300 again and are passed over, but the last road is drawn to the destination.
  EXPECT_THAT(points.legPoints[0].edgePoints,
              ElementsAre(ElementsAre(near("AB"), near("B")), ElementsAre(near("B"), near("C")),
                          ElementsAre(), ElementsAre(near("F")), ElementsAre(), ElementsAre(),
                          ElementsAre(near("H"), near("HI"))));
}

TEST_F(Service, HandsOutCopiesUntilTheRouteIsRemoved) {
  // Six waypoints are not taken: the call gives 0, and the route below ends at CD without a trip
  // to DE.
  EXPECT_EQ(service.SetWaypoints(std::vector(6, map.at("DE"))), 0);
  ASSERT_EQ(map.tell(map.at("AB"), map.at("CD")), "ABCD");
  BaseRouteInfo info;
  RouteOrigDestPoints ends;
  // A handle that is not the service's own is refused, and so is the number of a route that does
  // not exist.
  EXPECT_EQ(service.GetBaseRoutePath(&info, info, ends, 0), -1);
  EXPECT_EQ(service.GetBaseRoutePath(map.handle, info, ends, 1), -1);
  ASSERT_EQ(service.GetBaseRoutePath(map.handle, info, ends, 0), 0);
  EXPECT_EQ(service.RemoveRoute(nullptr), 1);
  EXPECT_EQ(service.GetCandidateRouteCount(map.handle), 0);
  // info still has its edges after the service has dropped the route, so the caller owns a copy.
  EXPECT_EQ(map.tell(info.legs.at(0).edges), "ABCD");

  map.proxy().Clear();
  EXPECT_EQ(map.calculate(map.at("AB"), map.at("CD")), RouteResult::noReader);
}

TEST_F(Service, KeepsARouteToEachParkingPlaceThatCanBeReached) {
  ASSERT_EQ(service.CalcParkingRoutes({map.at("DE"), map.at("LM"), map.at("DF")}, map.at("BC")), 0);
  BaseRouteInfo info;
  RouteOrigDestPoints ends;
  // LM cannot be reached and leaves no gap in the numbering: 0 is the route to DE, 1 the one to
  // DF, and 2 is past the end.
  ASSERT_EQ(service.GetParkingRoutesPath(nullptr, info, ends, 1), 0);
  EXPECT_EQ(map.tell(info.legs.at(0).edges), "BCDF");
  EXPECT_THAT(ends.at(0).destPoints.back(), near("DF"));
  EXPECT_EQ(service.GetParkingRoutesPath(nullptr, info, ends, 2), -5);
}

TEST_F(Service, TellsTheEdgesThatLeaveOrArrive) {
  const ReaderGuard reader(ServiceId::guidance);
  const auto met = [&](const DirectedEdgeId& edge, AbstractNetwork::SEARCH_DIRECTION direction) {
    BaseNetwork network(reader.get(), direction);
    DirectedEdges edges(ServiceRouting::mostConnectedEdges);
    // The buffer has room for the largest possible answer and is then cut to the number that was
    // written.
    edges.resize(ServiceRouting::GetConnectedEdges(edge, edges.data(), &network));
    return edges;
  };
  using testing::UnorderedElementsAre;
  EXPECT_THAT(met(map.edge("CD"), AbstractNetwork::Forward),
              UnorderedElementsAre(map.edge("DE"), map.edge("DF")));
  // Backward gives the edges that arrive where DC begins, in their own driving direction. The
  // opposite edge CD is not among them.
  EXPECT_THAT(met(map.edge("DC"), AbstractNetwork::Backward),
              UnorderedElementsAre(map.edge("ED"), map.edge("FD")));
  // E is a dead end, and turning round does not count as a connection.
  EXPECT_THAT(met(map.edge("DE"), AbstractNetwork::Forward), ElementsAre());
  EXPECT_THAT(met({}, AbstractNetwork::Forward), ElementsAre());

  BaseNetwork network(reader.get(), AbstractNetwork::Forward);
  // The direction in the call goes before the one the network was built with.
  EXPECT_EQ(network.GetLinks({map.edge("CD")}, AbstractNetwork::Backward, 0).at(0).node.edge,
            map.edge("BC"));
  EXPECT_EQ(network.GetLinks({map.edge("CD")}, 0).size(), 2u);
}

TEST_F(Service, ThePartsOfACalculationWorkOnTheirOwn) {
  const ReaderGuard reader(ServiceId::routing);
  RouteAttrsAccess access(reader.get());
  const RcmItem model;
  const TravelByCar car(model);
  const FastestCM costs(car);
  const auto place = [&](const char* road, double share) {
    OrigDestInfos places =
        RouterUtil::ReverseGeoCode(toBinPoint(map.at(road, share)), 0.002, 9, reader.get());
    FilterOrigDestCandidate(places);
    // A road open both ways is found once for each direction. The search below needs one of them,
    // or it could start the other way.
    EXPECT_EQ(places.size(), 2u);
    std::erase_if(places, [&](const OrigDestInfo& p) { return p.edge != map.edge(road); });
    return places;
  };
  const OrigDestInfos from = place("CD", 0.8), to = place("DF", 0.5);  // 60 m before D
  // The place is 0.8 of 300 m, or 240 m, along CD, so the answer changes between 235 and 245.
  EXPECT_FALSE(IsDirectEdgeConnectOrigDest(map.edge("CD"), 235, from, RouteEnd::Origin, access));
  EXPECT_TRUE(IsDirectEdgeConnectOrigDest(map.edge("CD"), 245, from, RouteEnd::Origin, access));

  const std::atomic<bool> aborted = false;
  BidirDijkstra search(access, costs, aborted);
  search.SetMaxRouteResultNum(3);
  ASSERT_TRUE(search.SetOrigin(from) && search.SetDestination(to));
  // The prediction needs the search to have its origin and destination, and has to be in place
  // before FindRoute.
  DerivePredict(from, 5, search, access);
  ASSERT_TRUE(search.FindRoute());
  const BaseRouteInfo route{{{.edges = search.RouteRetrieve(), .destination = {}}}};
  EXPECT_EQ(map.tell(route.legs[0].edges), "CDF");
  EXPECT_THAT(
      RouteShapes::displayPoints(route, from[0], to[0], 1, access).edgePoints,
      ElementsAre(ElementsAre(near("CD", 0.8), near("D")), ElementsAre(near("D"), near("DF"))));
  std::set<int32_t> seen;
  EXPECT_THAT(search.GetMeetCandidate(seen), ElementsAre());

  BidirDijkstra tooFast(access, costs, aborted);
  ASSERT_TRUE(tooFast.SetOrigin(from) && tooFast.SetDestination(place("HI", 0.5)));
  DerivePredict(from, 20, tooFast, access);
  ASSERT_TRUE(tooFast.FindRoute());
  // At a speed of 20 the 60 m to D are too short for the turn into DF, so the route goes on to E,
  // turns round and comes back through D. At 5 it turned at once.
  EXPECT_EQ(map.tell(tooFast.RouteRetrieve()), "CDEDFGHI");
}

TEST(Islands, HoldBothEndsOrNot) {
  Islands islands;
  islands.LoadOrigDestIsland({"10", "20", "10.5", "20.5"});
  islands.LoadOrigDestIsland({"10", "20", "12", "22"});
  const auto at = [](int32_t latitude) {
    Location location;
    location.Locate({latitude, 2010000}, 0, -1, "");
    return location;
  };
  EXPECT_TRUE(islands.IsOrigDestOnSameIsland(at(1010000), at(1040000)));
  // Positions are in 1e-5 degree, so these are 10.1 and 11.0. The second box holds both, but the
  // first holds just one of them, and that is enough for a no.
  EXPECT_FALSE(islands.IsOrigDestOnSameIsland(at(1010000), at(1100000)));
  // Two equal places outside both boxes are on no island, so they do not count as being on the
  // same one.
  EXPECT_FALSE(islands.IsOrigDestOnSameIsland(at(0), at(0)));
}

TEST_F(Service, UtilitiesFindAndWriteRoads) {
  const ReaderGuard reader(ServiceId::guidance);
  const OrigDestInfos places =
      RouterUtil::ReverseGeoCode(toBinPoint(map.at("BC", 0.2)), 0.002, 3, reader.get());
  ASSERT_EQ(places.size(), 3u);
  EXPECT_EQ(places[0].edge, map.edge("BC"));
  EXPECT_NEAR(places[0].fraction, 0.2, 0.01);
  // The same road in the other direction comes second, with its fraction counted from C. The third
  // place is on another road, 100 m away at B.
  EXPECT_NEAR(places[1].fraction, 0.8, 0.01);
  EXPECT_NEAR(places[2].distance, 100, 2);

  std::ostringstream text;
  RouteAttrsAccess access(reader.get());
  RouterUtil::GenerateRoadPlombResult(map.edge("AB"), text, access);
  EXPECT_THAT(text.str(),
              testing::MatchesRegex(R"(RF;\([0-9]+,[0-9]+\);(37[0-9]{5},-12[0-9]{6},){2};{12}.)"));
}

TEST_F(Service, LogsAreAppendedOnRequest) {
  const ReaderGuard reader(ServiceId::guidance);
  // The log has a relative name, so the test moves into the region's folder to write and find it
  // there.
  std::filesystem::current_path(map.folder.path());
  // The log shows the state in hexadecimal: 26 appears as 1a.
  const NodeId node{.edge = map.edge("AB"), .state = 26};
  NetworkLog::LogNode(reader.get(), true, node, node, 3, 4);
  NetworkLog::ToRF2("network_log.txt", node.edge.id, reader.get(), true, false);
  EXPECT_THAT(support::readFile("network_log.txt"),
              testing::MatchesRegex(
                  R"(.search backward.FromNode bits=\(1a\)dir=\(1\)ifrom=\(3\)FID=.*ito=\(4\).*)"
                  R"(EdgeId=\(null\).RF;[0-9]+-[0-9]+-u1-j0;([-0-9]+,){3}[-0-9]+;{12}.)"));
}

TEST(RouterUtil, CountsAnglesClockwiseFromEast) {
  // North is positive, so a point to the south gives 90. The point just north of east lies at
  // 359.94 degrees and is rounded to 360, not brought back to 0.
  const std::pair<BinPoint, int> angles[] = {
      {{900, 0}, 0},    {{900, -900}, 45}, {{0, -900}, 90},    {{-900, -900}, 135},
      {{-900, 0}, 180}, {{0, 900}, 270},   {{90000, 90}, 360}, {{0, 0}, 0}};
  for (const auto& [to, angle] : angles) EXPECT_EQ(RouterUtil::GetAngle_Ex({0, 0}, to), angle);
}

TEST(RouterUtil, ReadsTimesAndTexts) {
  // Seconds are dropped, and a text without minutes gives 0.
  EXPECT_EQ(RouterUtil::DecodingTimeString("2024-05-17 08:30:59"),
            (Qz::MapDb::TimePoint{2024, 5, 17, 8, 30}.ToSeconds()));
  EXPECT_EQ(RouterUtil::DecodingTimeString("2024-05-17 08"), 0u);
  // The zone holds for the whole process, and tzset makes the C library take it over.
  setenv("TZ", "UTC", 1);
  tzset();
  const double day = 86400;  // by which the scale begins earlier
  EXPECT_NEAR(RouterUtil::GetCurrentUTCSeconds(), static_cast<double>(time(nullptr)) + day, 120);

  std::vector<std::string> parts;
  RouterUtil::SplitString("a,,b,", parts, ",");
  EXPECT_THAT(parts, ElementsAre("a", "", "b", ""));
}

TEST(Location, TakesOnlySoundPositions) {
  Location location;
  EXPECT_EQ(location.Locate({1, 2}, -1, 0, "A"), 0);
  EXPECT_EQ(location.Locate({1, 2}, 5, 361, "A"), 0);
  // A refused call is not without effect: the speed is stored before the heading of 361 is turned
  // down. The latitude keeps its initial value, just beyond 90 degrees, while a heading of -1 is
  // accepted.
  EXPECT_EQ(std::tie(location.speed, location.latitude), std::tuple(5, 9000001));
  EXPECT_EQ(location.Locate({1, 2}, 6, -1, "A"), 1);
  EXPECT_EQ(std::tie(location.latitude, location.longitude, location.streetName),
            std::tuple(1, 2, "A"));
}

}  // namespace
