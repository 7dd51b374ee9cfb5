/*
 * Sends route, navigation and arrival-time requests to the adapter on small drawn maps and checks
 * what comes back, then checks the conversion of segments and addresses without an adapter.
 * Requests wait until the clock passes, which lets a test put a cancel, a stop or a second request
 * between a question and its answer. Expected lengths follow from the drawings, where two letters
 * name the middle of the road between them.
 */
#include <set>

#include "maneuvers/route/NavRoute.h"
#include "messages/internal/MISLog.h"
#include "onboard/Device.h"
#include "onboard/routes/RouteConversion.h"
#include "onboard/routes/Trip.h"

namespace onboard_tests {
namespace {

using Texts = std::vector<std::string>;

// One character of the drawing is 50 metres, across and down alike: A to B is 8 columns or 400
// metres, B to E is 4 rows or 200 metres. The lengths expected below are sums of such pieces.
constexpr char block[] = R"(
    A-------B-------C-------G
            |       |
            |       |
            |       |
        D---E-------F-------H
    road ABCG "MAIN STREET"
    road BE "WEST LANE"
    road DEFH "LOW ROAD"
    road CF "EAST LANE")";

struct Routes : testing::Test, Device {
  // ASSERT_TRUE cannot be used in a constructor, so a failed start is reported here but the test
  // still runs on.
  explicit Routes(const char* drawing = block) : Device(drawing) { EXPECT_TRUE(start()); }

  Public::RouteSummary best(const GetRoutePlan& plan) {
    return resultOf(plan).getRoutes(0).getRouteSummary();
  }
};

Texts streetsOf(const Public::RouteSummary& summary) {
  Texts streets;
  for (const auto& turn : summary.allTurn()) streets.push_back(turn.getDisplayStreetName());
  return streets;
}

TEST_F(Routes, APlanTellsLengthTurnsAndShape) {
  // The recorder has to exist before the request, since the usage message is sent while the
  // request is being answered.
  support::Recorder<ReportMISLog> usage;
  const RoutePlanResponse plan = resultOf(request<GetRoutePlan>("AB", {"EF"}, 41));
  EXPECT_EQ(plan.getRequestId(), 41);
  const RouteSummary route = plan.getRoutes(0);
  const Public::RouteSummary summary = route.getRouteSummary();
  // From the middle of AB to B is 200 metres, down to E another 200, and to the middle of EF the
  // last 200.
  EXPECT_NEAR(summary.getTotalDistanceInMeters(), 600, 10);
  EXPECT_NEAR(summary.getTotalTimeInSeconds(), 60, 30);
  EXPECT_EQ(summary.getRouteName(), "1");
  EXPECT_THAT(streetsOf(summary), ElementsAre("MAIN STREET", "WEST LANE", "LOW ROAD"));
  EXPECT_EQ(summary.getTurn(0).getTurnType(), Public::ROUTE_TURN_TYPE_RIGHT);
  EXPECT_EQ(summary.getTurn(1).getTurnType(), Public::ROUTE_TURN_TYPE_LEFT);
  EXPECT_NEAR(summary.getTurn(1).getTotalLegDistanceInMeters(), 200, 5);
  // The shape begins at the vehicle and ends at the goal, not at the nearest crossings; 3e-5
  // degrees of latitude is about 3 metres.
  EXPECT_NEAR(route.getRoute(0).getLongitude(), at("AB").getLongitude(), 3e-5);
  EXPECT_NEAR(route.getRoute(route.routeCount() - 1).getLatitude(), at("EF").getLatitude(), 3e-5);

  ASSERT_EQ(usage.seen.size(), 1u);
  EXPECT_EQ(usage.seen[0].getSendMISLog().getType(), 10);
  EXPECT_EQ(usage.seen[0].getSendMISLog().getLogitems(0).getAttr(), 10003);
}

TEST_F(Routes, APlanListsTheTurnsBehindItsViaPointsToo) {
  // The last waypoint is the goal and BE is passed on the way: 200 metres to B, 200 to E, 400 to F
  // and 200 to the middle of FH make 1000.
  auto plan = request<GetRoutePlan>("AB", {"BE", "FH"});
  const Public::RouteSummary viaLane = best(plan);
  EXPECT_NEAR(viaLane.getTotalDistanceInMeters(), 1000, 15);
  EXPECT_EQ(streetsOf(viaLane).front(), "MAIN STREET");
  EXPECT_EQ(streetsOf(viaLane).back(), "LOW ROAD");

  // A static plan starts at the first waypoint instead of the vehicle. From the middle of BE it is
  // 100 metres to E, 400 to F and 200 more, hence 700.
  plan.mutableNav().setIsStaticNavigation(true);
  EXPECT_NEAR(best(plan).getTotalDistanceInMeters(), 700, 15);
}

TEST_F(Routes, FailuresHaveTheirCodes) {
  // Code 6 is for a goal where the vehicle already is. The last row has seven waypoints, so six
  // via points before the goal, and shares code 1 with the rows whose goal cannot be used.
  const struct {
    std::string vehicle;
    Places waypoints;
    int code;
  } cases[] = {{"AB", {"AB"}, 6},
               {"", {"AB"}, 7},
               {"AB", {""}, 1},
               {"AB", {}, 1},
               {"AB", {"BC", "BE", "CF", "EF", "CG", "BC", "FH"}, 1}};  // one via point too many
  for (const auto& [vehicle, waypoints, code] : cases) {
    const auto plan = ask(request<GetRoutePlan>(vehicle, waypoints, 9));
    // A failure must be told once and not be followed by a result; the assertion also guards the
    // at(0) below.
    ASSERT_EQ(plan.count(), 1u);
    EXPECT_EQ(plan.errors.at(0).getRoutePlanError().getError(), code);
    EXPECT_EQ(plan.errors.at(0).getRoutePlanError().getRequestId(), 9);
  }
  // A start and a reroute use the same numbers as a plan, 7 and 6 here, but carry them in a
  // navigation error instead of a plan error.
  EXPECT_EQ(ask(request<StartNavigation>("", {"AB"})).errors.at(0).getNavError().getError(), 7);
  EXPECT_EQ(ask(request<Reroute>("AB", {"AB"})).errors.at(0).getNavError().getError(), 6);
  EXPECT_EQ(ask(GetMapTile{{tileAt(at("B"))}, 0}).results.size(), 1u) << "tiles go on";
}

struct HovRoutes : Routes {
  // The joined string is a temporary that dies when the base constructor returns, so the map must
  // be finished with the drawing by then.
  HovRoutes() : Routes((std::string(block) + "\nroad BC hov").c_str()) {}
};

// The setting has three states, and leaving it unset counts as avoiding. The way round by E and F
// is 200 + 200 + 400 + 200 + 200 = 1200 metres; straight through BC it is 200 + 400 + 200 = 800.
TEST_F(HovRoutes, TheLanesOpenOnlyForWhoSaysHeDoesNotAvoidThem) {
  auto plan = request<GetRoutePlan>("AB", {"CG"});
  EXPECT_NEAR(best(plan).getTotalDistanceInMeters(), 1200, 15);
  plan.mutableNav().setAvoidHovLanes(true);
  EXPECT_NEAR(best(plan).getTotalDistanceInMeters(), 1200, 15);
  plan.mutableNav().setAvoidHovLanes(false);
  EXPECT_NEAR(best(plan).getTotalDistanceInMeters(), 800, 15);
}

TEST_F(Routes, APlansRoutesCanBeChosenUntilTheNextPlanSucceeds) {
  // The route name in the summary is also the path id by which a later request chooses that route.
  const std::string name = best(request<GetRoutePlan>("AB", {"EF"})).getRouteName();
  NavigateUsingRoute go, look;
  go.setPathId(name).setRequestId(6);
  // One request looks at the route and the other drives it. Looking comes first below, to show
  // that it does not use the route up.
  look.setPathId(name).mutableNav().setIsStaticNavigation(true);

  EXPECT_EQ(ask(NavigateUsingRoute().setPathId("77")).errors.size(), 1u);
  EXPECT_EQ(resultOf(look).getRoutes(0).segmentsCount(), 3);
  const NavigationResponse driven = resultOf(go);
  EXPECT_EQ(driven.getRequestId(), 6);
  EXPECT_EQ(driven.getRoutes(0).getRouteId(), name);

  // A reroute, an estimate and a plan that fails all come between, and the stored route must
  // outlive them. Clearing the routes when a plan begins, rather than when it succeeds, would
  // break the second use of the path id.
  resultOf(request<Reroute>("BC", {"EF"}));
  resultOf(GetEta().appendNav(trip({"AB", "CG"})));
  EXPECT_EQ(ask(request<GetRoutePlan>("AB", {"AB"})).errors.size(), 1u);
  EXPECT_EQ(resultOf(go).getRoutes(0).segmentsCount(), 3);
  // This plan succeeds and replaces the routes. The old name then has to be unknown, so a new plan
  // must not give its route the name of an earlier one.
  best(request<GetRoutePlan>("AB", {"BC"}));
  EXPECT_EQ(ask(go).errors.at(0).getUsingRouteError().getError(), 1);
}

struct TwoRoutes : Routes {
  // The ways by G and H mirror each other, so their lengths cannot rank them; the speed given to
  // the southern one sets their times apart.
  TwoRoutes()
      : Routes(R"(
              G
             / \
        S-A-B   C-T-U
             \ /
              H
        scale 500
        road BGC "NORTH WAY"
        road BHC "SOUTH WAY" speed=11)") {}
};

TEST_F(TwoRoutes, TheAlternativeIsDrivenAsThePlanToldIt) {
  const RoutePlanResponse plan = resultOf(request<GetRoutePlan>("AB", {"CT"}));
  ASSERT_EQ(plan.routesCount(), 2);
  const Public::RouteSummary second = plan.getRoutes(1).getRouteSummary();
  // Without this check the comparison below would also pass if the first route were driven in
  // place of the second.
  EXPECT_NE(streetsOf(second), streetsOf(plan.getRoutes(0).getRouteSummary()));

  const Route driven = resultOf(NavigateUsingRoute().setPathId(second.getRouteName())).getRoutes(0);
  Texts streets;
  for (const Segment& segment : driven.allSegments())
    streets.push_back(segment.getTurn().getDisplayStreetName());
  EXPECT_EQ(streets, streetsOf(second));
  EXPECT_EQ(driven.getRouteId(), second.getRouteName());
}

// Trips of one question succeed or fail on their own. The first gives 600 metres, the second
// starts and ends at the same place and counts as an arrival time of 0, and the third drops out,
// leaving two results in the order asked. For a plan, the second trip would be an error.
TEST_F(Routes, ArrivalTimesKeepWhatSucceeded) {
  GetEta question;
  for (const Places& places : {Places{"AB", "EF"}, Places{"AB", "AB"}, Places{"AB", ""}})
    question.appendNav(trip(places)).setRequestId(3);
  const Public::EtaResponse response = resultOf(question).getEtaResp();
  ASSERT_EQ(response.etaResultsCount(), 2);
  EXPECT_NEAR(response.getEtaResults(0).getDistance(), 600, 10);
  EXPECT_GT(response.getEtaResults(0).getDynamicEta(), 30);
  EXPECT_EQ(response.getEtaResults(0).getEtaParameters().waypointsCount(), 2);
  EXPECT_EQ(response.getEtaResults(1).getStaticEta(), 0);

  // When no trip succeeds, the whole question gets a single error with its request id, not one for
  // each trip.
  const auto none =
      ask(GetEta().appendNav(trip({"AB", ""})).appendNav(trip({"", "AB"})).setRequestId(3));
  EXPECT_EQ(none.count(), 1u);
  EXPECT_EQ(none.errors.at(0).getRequestId(), 3);
}

TEST_F(Routes, OnlyWhatIsCancelledOrReplacedStaysSilent) {
  const auto plan = request<GetRoutePlan>("AB", {"EF"}, 1);
  const auto start = request<StartNavigation>("AB", {"EF"}, 2);
  const auto reroute = request<Reroute>("AB", {"EF"});
  const auto estimate = GetEta().appendNav(trip({"AB", "EF"})).setRequestId(3);
  // Of a plan, a start, a reroute and an estimate that wait when the event comes.
  const auto outcomes = [&](const auto& event) {
    const auto outcomeOf = [&](const auto& waiting) {
      // The answer is still outstanding when send returns. The event therefore meets a waiting
      // request, and only the clock's pass afterwards lets the answers come.
      const auto answers = send(waiting);
      // The event is sent without callbacks, so when it is itself a plan or a start, its own
      // answer is not counted among those of the waiting request.
      adapter.HandleDataServiceAdapterReq(event);
      clock.pass(1000);
      EXPECT_LE(answers->count(), 1u);
      return answers->count() == 0 ? "none" : answers->errors.empty() ? "result" : "error";
    };
    // Braces evaluate their items from left to right, so the four rounds run one after another and
    // the clock has emptied one before the next begins.
    return Texts{outcomeOf(plan), outcomeOf(start), outcomeOf(reroute), outcomeOf(estimate)};
  };
  // Id 2 belongs to the start, so the other three still get their results.
  EXPECT_THAT(outcomes(Public::CancelStartNavigationRequest().setRequestId(2)),
              ElementsAre("result", "none", "result", "result"));
  // Neither id is the plan's own, which is 1, so a cancel has to compare ids and not simply drop
  // the waiting plan.
  for (const int id : {0, 2})  // the second is a start's
    EXPECT_THAT(outcomes(Public::CancelRoutePlanRequest().setRequestId(id)),
                testing::Each("result"));
  // A stop silences plans, starts and reroutes, but whoever waits for an estimate is told with an
  // error.
  EXPECT_THAT(outcomes(Public::StopNavigationRequest()),
              ElementsAre("none", "none", "none", "error"));
  // A new plan silently takes the place of a waiting plan and ends an estimate with an error,
  // while a start and a reroute go on.
  EXPECT_THAT(outcomes(plan), ElementsAre("none", "result", "result", "error"));
  // A reroute replaces a waiting reroute in silence, but a waiting plan gets an error, unlike when
  // another plan replaces it.
  EXPECT_THAT(outcomes(reroute), ElementsAre("error", "result", "none", "error"));
  // A start disturbs nothing that waits, not even an earlier start.
  EXPECT_THAT(outcomes(start), testing::Each("result"));
}

struct LongRoutes : Routes {
  LongRoutes() : Routes(stairs) {}
};

// Walks through the pieces as a receiver would, carrying a segment count and the last point over
// from piece to piece, so that a gap, a repeat or a wrong index at a border shows up.
TEST_F(LongRoutes, ComeInPiecesThatJoin) {
  const auto answers = ask(request<StartNavigation>("AB", {"KL"}, 8));
  ASSERT_EQ(answers.results.size(), 3u);
  int segments = 0;
  double metres = 0;
  std::set<std::string> edgeIds;
  Public::Location end = at("AB");
  for (const NavigationResponse& piece : answers.results) {
    EXPECT_EQ(piece.getRequestId(), 8);
    EXPECT_EQ(piece.getDataSource(), Public::DataSource_Onboard);
    EXPECT_EQ(piece.getFirstOffboardSegmentIndex(), -1);
    // Comparing addresses tells the last piece from the others, because the loop refers to the
    // vector's own elements; with copies it would fail.
    EXPECT_EQ(piece.getCompleted(), &piece == &answers.results.back());
    // The index says how many segments came in earlier pieces: 0 for the first, and after a first
    // piece of n segments, n.
    EXPECT_EQ(piece.getSegmentsChunkStartIndex(), segments);
    EXPECT_EQ(piece.getRoutes(0).getRouteId(), "1");
    for (const Segment& segment : piece.getRoutes(0).allSegments()) {
      ++segments;
      metres += segment.getLengthInMeters();
      for (const Edge& edge : segment.allEdges()) {
        // The second member is false when the id is already in the set, so no edge may come twice,
        // not even in different pieces.
        EXPECT_TRUE(edgeIds.insert(edge.getEdgeId()).second);
        // Each edge must begin where the one before ended, at first at the vehicle. The tolerance
        // of 5e-5 degrees is about 5 metres of latitude.
        EXPECT_NEAR(edge.getPoints(0).getLatitude(), end.getLatitude(), 5e-5);
        EXPECT_NEAR(edge.getPoints(0).getLongitude(), end.getLongitude(), 5e-5);
        end = edge.getPoints(edge.pointsCount() - 1);
      }
    }
  }
  EXPECT_EQ(segments, 11);
  EXPECT_NEAR(metres, 149'000, 2000);
  EXPECT_NEAR(end.getLongitude(), at("KL").getLongitude(), 5e-5);
}

TEST_F(LongRoutes, ComeWholeWhenACancelIsLate) {
  int pieces = 0;
  adapter.HandleDataServiceAdapterReq(request<StartNavigation>("AB", {"KL"}, 8), [&](auto&) {
    ++pieces;
    // The cancel comes from inside the callback, after the first piece has gone out. From then on
    // it is too late, and the other two pieces still follow.
    adapter.HandleDataServiceAdapterReq(Public::CancelStartNavigationRequest().setRequestId(8));
  });
  clock.pass(1000);
  EXPECT_EQ(pieces, 3);
}

TEST_F(LongRoutes, AStopEndsThePieces) {
  int pieces = 0;
  adapter.HandleDataServiceAdapterReq(
      request<Reroute>("AB", {"KL"}),
      [&](auto&) {
        ++pieces;
        // Unlike a cancel, a stop from inside the callback prevents the remaining pieces, and it
        // does so without calling the error callback.
        adapter.HandleDataServiceAdapterReq(Public::StopNavigationRequest());
      },
      [](auto&, auto&) { ADD_FAILURE(); });
  clock.pass(1000);
  EXPECT_EQ(pieces, 1);
  EXPECT_EQ(ask(request<Reroute>("AB", {"KL"})).results.size(), 3u) << "the abort is forgotten";
}

TEST(Conversion, OfAnExit) {
  micro::NavRoute route;
  route.edges.resize(2);
  // The two edges together are as long as the segment below, which covers both of them.
  route.edges[0].length = route.edges[1].length = 100;
  route.edges[0].roadClass = 81;
  route.edges[0].speedLimit = 200;
  route.edges[1].speedCategory = 8;
  ruvadav::Segment exit;
  exit.roadClass = 4;
  exit.length = 200;
  exit.edgeCount = 2;
  exit.segmentFlags = {.tightTurn = true, .hasExitNumber = true};
  // With the exit flag set, the last name is the exit's. It is all digits here, so it also becomes
  // the exit number 12, and no name is left over for an alternate street.
  exit.names = {{"I 80"}, {"12"}};
  exit.lanes = {{.arrows = 5, .routeState = 2}, {.arrows = 6}};

  Segment segment;
  TransferSegmentData(route, segment, exit);
  EXPECT_EQ(segment.getRoadType(), 8);
  EXPECT_EQ(segment.getSegmentType(), 1);
  // The segment tells 88 although its first edge has a limit of 200, which that edge itself keeps
  // below.
  EXPECT_EQ(segment.getSpeedLimitInKMH(), 63 + 25);
  EXPECT_EQ(segment.getExitName(), "12");
  EXPECT_EQ(segment.getTurn().getExitNumber(), 12);
  EXPECT_FALSE(segment.getTurn().hasAlternateDisplayStreetName());
  EXPECT_EQ(segment.getEdges(0).getEdgeId(), std::to_string(0x1C000000));
  EXPECT_EQ(segment.getEdges(0).getRoadType(), 7);
  EXPECT_EQ(segment.getEdges(0).getSpeedLimitInKMH(), 200);
  EXPECT_EQ(segment.getLanes(0).getLaneType(), 1);
  // Route state 2 puts a lane on the route; the second lane leaves the state at its default and
  // stays off it.
  EXPECT_TRUE(segment.getLanes(0).getInRoute());
  EXPECT_EQ(segment.getLanes(1).getLaneType(), 7);
  EXPECT_FALSE(segment.getLanes(1).getInRoute());

  // Now the middle name becomes the alternate street. The exit's name 12B is not a plain number,
  // so it is kept as text and the number stays unset.
  exit.names = {{"I 80"}, {"BAY BRIDGE"}, {"12B"}};
  // Each pair is the type put in and the type told. Several types can share one result, as 62 and
  // 63 both give 26, while 77, 98 and 99 pass through unchanged.
  const std::pair<int, int> turns[] = {{20, 101}, {121, 100}, {98, 98}, {99, 99},  {200, 99},
                                       {77, 77},  {62, 26},   {63, 26}, {113, 27}, {114, 27}};
  for (const auto& [type, told] : turns) {
    exit.turnType = type;
    // A fresh segment for each pair keeps a field set in an earlier round from hiding one that is
    // no longer set.
    Segment other;
    TransferSegmentData(route, other, exit);
    EXPECT_EQ(other.getTurn().getTurnType(), told);
    EXPECT_EQ(other.getTurn().getAlternateDisplayStreetName(), "BAY BRIDGE");
    EXPECT_FALSE(other.getTurn().hasExitNumber());
    EXPECT_EQ(other.getExitName(), "12B");
  }
}

TEST(Conversion, OfADestinationsAddress) {
  // A door number is a run of digits followed by a blank, with leading blanks skipped. In 7-9 OAK
  // the digits end at a dash, so the whole text is the street. A lone 123 gives neither part, and
  // the separate street name does not step in for it.
  const std::string cases[][3] = {{"  7 OAK AVE", "7", "OAK AVE"},
                                  {"7-9 OAK", "", "7-9 OAK"},
                                  {"MAIN ST", "", "MAIN ST"},
                                  {"123", "", ""},
                                  {"", "", "Given"}};
  for (const auto& [formatted, number, streetName] : cases) {
    StartNavigation start;
    start.mutableNav()
        .addWaypoints()
        .mutableAddress()
        .setFormattedAddress(formatted)
        .setStreetName("Given")
        .setCounty("Marin")
        .setCountry("USA");
    const micro::BaseStreetAddress address = tripOf(start).destination.address;
    EXPECT_EQ(address.doorNumber, number);
    EXPECT_EQ(address.streetName, streetName);
    EXPECT_EQ(address.country, "USA");
  }
}

}  // namespace
}  // namespace onboard_tests
