/*
 * Tests the decisions of NavAgent apart from any map matching. ScriptedEngine records which
 * segments it is given and finds nothing by itself; a test makes up a finding with onRoute or
 * offRoute, hands it to the engine's listener and lets the clock pass, which runs the agent's
 * cycle. Owner::take then returns the statuses, prompts, requests and host calls since the last
 * take, so a test that skips a take sees older events mixed in. SpeakingFollower adds real audio
 * whose clips are text, so that spoken sentences can be compared.
 */
#include <gmock/gmock.h>

#include "follower/Owner.h"
#include "follower/engine/MatchingTiles.h"
#include "messages/internal/SearchPoi.h"
#include "support/TextClips.h"

// The follower with an engine that finds what the test says.
namespace follower_test {
namespace {

using namespace testing;

class ScriptedEngine : public NavEngineAdapter {
 public:
  NavEngineAdapterListener* listener = nullptr;
  std::vector<int> firstEdges;  // of the segments that it was given
  bool isMatching = false;      // on roads

  void SetListener(NavEngineAdapterListener* next) override { listener = next; }
  // Does not clear the list. When a test finds just the new route in firstEdges, the agent has
  // stopped the old one first.
  void StartRouting(const NavLocation&, bool, const Routes& routes) override {
    AppendSegments(routes);
  }
  void AppendSegments(const Routes& routes) override {
    // Looks at the first route of the set only, and needs an edge in each segment: a segment
    // without its shape must not get here.
    for (const auto& segment : routes.at(0)->segments) firstEdges.push_back(segment->edges[0].id);
  }
  // Ending the routing ends the matching as well, so an agent that still wants matching has to
  // start it again.
  void StopRouting() override {
    firstEdges.clear();
    isMatching = false;
  }
  // Gives the full count back for whatever tiles it is asked about.
  // TilesAheadAreAskedForInEverySixthCycleWhileItMoves expects a whole block of requests on that
  // answer.
  int CheckTileCatched(int64_t*, unsigned count) override { return static_cast<int>(count); }

  void InitializeEngine() override {}
  void ReleaseEngine() override {}
  void StartMatching() override { isMatching = true; }
  void StopMatching() override { isMatching = false; }
  void SetGpsFix(const NavLocation&) override {}
  void AddMapMatchingTile(std::unique_ptr<CPNL::TxTile>) override {}
  void SetNavLog(bool, const std::string&) override {}
};

// Eastward, each leg of two edges, and each edge of two pieces.
MadeRoute straight(int legs, double metres = 1000, int id = 1) {
  // With 1000 m to a leg, leg 1 has the edges 1000-1250-1500 and 1500-1750-2000. The tests count
  // on the edge ids that follow from the place: 1 and 2 in leg 0, 10001 and 10002 in leg 1, 20001
  // and 20002 in leg 2.
  MadeRoute route{{}, id};
  for (int i = 0; i < legs; ++i) {
    const auto point = [&](int quarter) { return at((i + quarter / 4.0) * metres, 0); };
    route.legs.push_back({"Street " + std::to_string(i),
                          {{point(0), point(1), point(2)}, {point(2), point(3), point(4)}}});
  }
  return route;
}

// Heads east, as the straight routes do.
NavLocation fixAt(const Point& point, float speed = 10) {
  return {point.latitude, point.longitude, speed, 90, 1000};
}

// A vehicle on the route, toTurn metres before the end of the segment. The fix stays at at(0, 0)
// whatever the segment is; progress lies in the segment and the distance alone, so onRoute(1, 750)
// means 250 m into the second leg of 1000 m.
NavEngineNotification onRoute(int segment, int toTurn, float speed = 10) {
  const NavLocation fix = fixAt(at(0, 0), speed);
  return {{.isTileMatching = true,
           .isRouteMatching = true,
           .isOnRoad = true,
           .isOnRoute = true,
           .gpsLocation = fix,
           .matchedLocation = fix,
           .gpsSignal = 10,
           .distanceToTurn = toTurn},
          NavEngineOnRoute{0, 1, segment, 0, 0, 0, fix}};
}

// Keeps the last place on the route but says that the vehicle has left it. isOnRoad makes the
// difference between a driver on another road, who may need a new route, and one off the roads,
// who is led back.
NavEngineNotification offRoute(const Point& place, bool isOnRoad, int segment = 1,
                               int toTurn = 500) {
  auto found = onRoute(segment, toTurn);
  found.indicator.isOnRoute = false;
  found.indicator.isOnRoad = isOnRoad;
  found.indicator.gpsLocation = found.indicator.matchedLocation = fixAt(place);
  return found;
}

class Follower : public Test {
 protected:
  explicit Follower(std::shared_ptr<Qz::Guidance::AudioManager> audio = {})
      : owner_(engine_, std::move(audio)) {}

  // Starts as the host does with a route from the device and returns what the start itself caused.
  // complete is false when more segments are to follow.
  Heard start(const Internal::Route& route = straight(3).event(), bool complete = true) {
    agent_.StartNewRouteNormal({route}, false, true, complete);
    return owner_.take();
  }
  Heard cycle(const NavEngineNotification& found) {
    // The notification only leaves its finding with the agent; the work happens when the clock
    // passes. A start or stop in between can therefore still discard it.
    engine_->listener->GotNotification(found);
    clock_.pass();
    return owner_.take();
  }
  NavigationStatus status(const NavEngineNotification& found) {
    // Throws, and so fails the test, when the cycle brought no status or one without navigation.
    return cycle(found).statuses.at(0).navigationStatus.value();
  }

  support::QuickClock& clock_ = support::QuickClock::get();
  // engine_ stands before owner_ because the constructor passes it on, and agent_ comes after the
  // owner it refers into.
  const std::shared_ptr<ScriptedEngine> engine_ = std::make_shared<ScriptedEngine>();
  Owner owner_;
  NavAgent& agent_ = *owner_.agent;
};

// ---- Intake

TEST_F(Follower, TheEngineGetsEachSegmentOnceAndInOrderHoweverTheShapesCome) {
  const MadeRoute route = straight(5);
  // Legs 0 and 1 come with their shapes, and leg 3 is put in by hand. The engine still gets just 0
  // and 1, since 3 must wait for 2. The request names the gap from its first to its last missing
  // leg, 2 to 4, with 3 in between.
  auto event = route.event(0, 5, 2);
  event.setSegments(3, route.event(3, 4).getSegments(0));
  EXPECT_FALSE(start(event).summaries.at(0).second);
  EXPECT_THAT(engine_->firstEdges, ElementsAre(1, 10001));
  clock_.pass(1000);
  EXPECT_THAT(owner_.take().edgeRequests, ElementsAre(Pair(2, 4)));

  agent_.AppendEdges(route.edges(4, 4), 1, 4, 4);
  // One edge of the two does not complete leg 2, and in the next line the route id 9 is not that
  // of the running route. Neither moves anything on.
  agent_.AppendEdges({route.edges(2, 2)[0]}, 1, 2, 2);
  agent_.AppendEdges(route.edges(0, 4), 9, 0, 4);
  EXPECT_THAT(engine_->firstEdges, ElementsAre(1, 10001));
  // Bounds far outside the route are tolerated. Legs 0 and 1 are not passed on twice, while leg 2
  // closes the gap and releases 3 and 4 along with it.
  agent_.AppendEdges(route.edges(0, 2), 1, -5, INT32_MAX);
  EXPECT_THAT(engine_->firstEdges, ElementsAre(1, 10001, 20001, 30001, 40001));
  clock_.pass(5000);
  const Heard heard = owner_.take();
  EXPECT_TRUE(heard.summaries.back().second);
  EXPECT_THAT(heard.edgeRequests, IsEmpty());
}

TEST_F(Follower, OneLoopAsksForShapesUpToALimitUntilTheStop) {
  // Legs 3 to 19 lack their shapes. At 300 km each, a request stops at leg 9, after 2100 km. Two
  // starts followed by two seconds give two requests; a loop left over from the first start would
  // add more.
  auto event = straight(20).event(0, 20, 3);
  for (unsigned i = 0; i < 20; ++i) event.mutableSegments(i).setLengthInMeters(300'000);
  start(event);
  start(event);
  clock_.pass(2000);
  EXPECT_THAT(owner_.take().edgeRequests, ElementsAre(Pair(3, 9), Pair(3, 9)));
  agent_.StopNavigation();
  clock_.pass(2000);
  EXPECT_THAT(owner_.take().edgeRequests, IsEmpty());
}

TEST_F(Follower, AJoinedRouteHasTheNewBeginningAndTheRestOfTheOld) {
  // The index is the first leg of the old route to keep, clamped to its range: -3 keeps the old
  // route from its beginning, 9 keeps none of it. 30001 is missing throughout because leg 3 has no
  // shape yet.
  const std::pair<int, std::vector<int>> cases[] = {
      {2, {77, 20001}}, {-3, {77, 1, 10001, 20001}}, {9, {77}}};
  auto beginning = straight(1, 400, 5).event();
  // Without its own id this edge would be 1, just like the first edge of the old route.
  beginning.mutableSegments(0).mutableEdges(0).setEdgeId("77");
  for (const auto& [index, firstEdges] : cases) {
    agent_.StartNewRouteNormal({straight(4).event(0, 4, 3)}, false, false, true);
    agent_.StartNewRouteMixed({beginning}, 1, index);
    EXPECT_EQ(engine_->firstEdges, firstEdges);
    const RouteSummary summary = owner_.take().summaries.back().first;
    EXPECT_EQ(summary.getRouteName(), "1");
    EXPECT_FALSE(summary.getTrafficDataAvailable());
    // 400 m of new beginning and 1000 m for each old leg kept: 2400 m for index 2, 4400 m for -3
    // and 400 m for 9.
    EXPECT_EQ(agent_.GetCurrentRouteLength(), 400 + 1000 * (4 - std::clamp(index, 0, 4)));
  }
}

TEST_F(Follower, TheSummaryListsTheLegsAndAtLastTheArrival) {
  owner_.destination.mutableAddress().setCity("A").setStateCode("C");
  const MadeRoute route = straight(3);
  auto [summary, finished] = start(route.event(0, 2), false).summaries.at(0);
  EXPECT_FALSE(finished);
  // As long as the route is incomplete there is an entry for each leg but none for the arrival.
  // Once the last leg is in, three legs give four entries.
  EXPECT_EQ(summary.turnCount(), 2);

  agent_.AppendSegments({route.event(2)}, true, true);
  std::tie(summary, finished) = owner_.take().summaries.at(0);
  EXPECT_TRUE(finished);
  EXPECT_EQ(summary.getTotalDistanceInMeters(), 3000);
  EXPECT_EQ(summary.getTotalTimeInSeconds(), 300);
  EXPECT_EQ(summary.getWaypoints(0).getLocation().getLongitude(), at(0, 0).longitude);
  ASSERT_EQ(summary.turnCount(), 4);
  EXPECT_TRUE(summary.getTurn(0).getCurrentLeg() && !summary.getTurn(0).hasTurnType());
  EXPECT_EQ(summary.getTurn(1).getTurnLocation().getLongitude(), at(1000, 0).longitude);
  EXPECT_EQ(summary.getTurn(3).getTurnType(), RouteTurnType_19);
  EXPECT_EQ(summary.getTurn(3).getDisplayStreetName(), "A, C");

  owner_.destination.setAirportCode("MDT").mutableAddress().setFormattedAddress("Street 2");
  // The first flag marks a route that is only looked at: it gets a summary, but the engine holds
  // no segments afterwards, not even those of the drive before.
  agent_.StartNewRouteNormal({route.event()}, true, false, true);
  summary = owner_.take().summaries.at(0).first;
  EXPECT_EQ(summary.turnCount(), 3);
  EXPECT_EQ(summary.getTotalTimeInSeconds(), 300);
  EXPECT_TRUE(summary.getTrafficDataAvailable() && !summary.getTurn(0).hasCurrentLeg());
  EXPECT_THAT(engine_->firstEdges, IsEmpty());
}

// ---- Cycles

TEST_F(Follower, WhatTheEngineFoundBeforeAStartOrStopIsDropped) {
  support::Recorder<Internal::NavigationModeUpdate> modes;
  agent_.SetBacklightPreference(BACK_LIGHT_OPTION_ALWAYS_ON);
  EXPECT_THAT(start().calls, ElementsAre("light on", "sensor on", "raw positions off"));
  // Waits for a cycle when the new start comes. Had it been used, 10 m would be left instead of
  // the full 3000.
  engine_->listener->GotNotification(onRoute(2, 10));
  start();
  clock_.pass();
  EXPECT_EQ(agent_.GetDistanceToDestination(), 3000);
  engine_->listener->GotNotification(onRoute(2, 10));
  agent_.StopNavigation();
  clock_.pass();
  const Heard heard = owner_.take();
  EXPECT_THAT(heard.statuses, IsEmpty());
  EXPECT_THAT(heard.calls, ElementsAre("light off", "raw positions on", "sensor off"));
  EXPECT_EQ(modes.seen.back().getMode(), Internal::NavigationMode_Stopped);
  EXPECT_FALSE(agent_.IsRouteRetreived(1));
}

TEST_F(Follower, AReleaseInMidDriveEndsIt) {
  support::Recorder<Internal::NavigationModeUpdate> modes;
  start();
  agent_.StartNewRouteNormal({straight(3).event()}, true, false, true);  // only looked at
  agent_.Release();
  clock_.pass();
  // Two modes in all, one for the start and one for the release: the route that was only looked at
  // changes no mode.
  ASSERT_THAT(modes.seen, SizeIs(2));
  EXPECT_EQ(modes.seen[1].getMode(), Internal::NavigationMode_Stopped);
}

TEST_F(Follower, LanesBacklightAndJunctionViewComeNearTheTurn) {
  auto event = straight(3).event();
  // Only the second leg has lanes, so the cycle at 359 m of the first shows none.
  event.mutableSegments(1).addLanes().setInRoute(true).setLaneType(Internal::LaneType_Left);
  agent_.SetEnableLaneAssist(true);
  agent_.SetLaneAssistPreference(true);
  agent_.SetEnableJunctionView(true);
  agent_.SetBacklightPreference(BACK_LIGHT_OPTION_NEAR_MANEUVER);
  start(event);
  // Segment, metres to the turn, the host calls expected and the number of lanes. Pairs of
  // neighbouring values pin the limits: the junction view comes at 359 but not at 360, the lanes
  // at 250 but not at 251. The rows run in driving order, since passing the first turn is what
  // puts the light out at 800.
  const std::tuple<int, int, std::vector<std::string>, int> cases[] = {
      {0, 900, {}, 0},
      {0, 360, {"light on"}, 0},
      {0, 359, {"junction", "light on"}, 0},
      {1, 800, {"junction", "light off"}, 0},
      {1, 450, {}, 0},
      {1, 251, {"junction", "light on"}, 0},
      {1, 250, {"junction", "light on"}, 1}};
  for (const auto& [segment, toTurn, calls, lanes] : cases) {
    const Heard heard = cycle(onRoute(segment, toTurn));
    EXPECT_EQ(heard.calls, calls) << toTurn;
    EXPECT_EQ(heard.statuses.at(0).navigationStatus->laneAssistInfoCount(), lanes) << toTurn;
  }
  EXPECT_EQ(status(onRoute(1, 9)).getLaneAssistInfo(0).getLaneTurnType(), ROUTE_TURN_TYPE_LEFT);
  agent_.SetIsPedestrian(true);
  EXPECT_EQ(status(onRoute(1, 9)).laneAssistInfoCount(), 0);
}

TEST_F(Follower, TheLightGoesOutWithTheTurnOrTheDriveThatItWasFor) {
  const auto nearTurn = [&] {
    agent_.SetBacklightPreference(BACK_LIGHT_OPTION_NEAR_MANEUVER);
    start();
    EXPECT_THAT(cycle(onRoute(0, 300)).calls, Contains("light on"));
  };
  nearTurn();
  // The new start leaves the light burning; the next cycle, 900 m before the turn, puts it out.
  start();  // a reroute
  EXPECT_THAT(cycle(onRoute(0, 900)).calls, ElementsAre("light off"));
  nearTurn();
  // Giving up control of the light must not leave it on. Both the next start and a stop put out
  // what the agent has lit.
  agent_.SetBacklightPreference(BACK_LIGHT_OPTION_NOT_CONTROLLED);
  EXPECT_THAT(start().calls, Contains("light off"));
  nearTurn();
  agent_.SetBacklightPreference(BACK_LIGHT_OPTION_NOT_CONTROLLED);
  agent_.StopNavigation();
  EXPECT_THAT(owner_.take().calls, Contains("light off"));
}

TEST_F(Follower, ADriveThatEndsInTheBackgroundLeavesTheMatchingOffUntilTheReturn) {
  // The map shown before the drive still wants matching afterwards, but in the background the
  // agent must not start it again. It does so on the return to the foreground.
  agent_.StartFollowMeMap();
  EXPECT_TRUE(engine_->isMatching);
  start();
  agent_.GoBackground();
  agent_.StopNavigation();
  EXPECT_FALSE(engine_->isMatching);
  agent_.GoForeground();
  EXPECT_TRUE(engine_->isMatching);
}

TEST_F(Follower, SpeedsGiveAlertsAndTimes) {
  auto event = straight(2).event();
  event.mutableSegments(0).mutableEdges(0).setSpeedLimitInKMH(50);
  event.mutableSegments(1).setSpeedLimitInKMH(0);
  start(event);
  // 20 m/s are 72 km/h against a limit of 50, and 500 m take 25 s at that speed. A standing
  // vehicle cannot be timed that way, so the 10 m/s of the route count and give 50 s.
  const NavAgentStatus fast = cycle(onRoute(0, 500, 20)).statuses.at(0);
  EXPECT_TRUE(fast.speedLimitExceeded);
  EXPECT_EQ(fast.navigationStatus->getCurrentSpeedLimit(), 50);
  EXPECT_EQ(fast.navigationStatus->getNextTurn().getSecondsToTurn(), 25);
  const NavAgentStatus standing = cycle(onRoute(0, 500, 0)).statuses.at(0);
  EXPECT_TRUE(standing.cancelLimitExceeded);
  EXPECT_EQ(standing.navigationStatus->getNextTurn().getSecondsToTurn(), 50);

  agent_.UpdateTrafficTotalDelay(120);
  // 1000 m at 10 m/s and the delay of 120 s. The second leg, whose limit was set to 0, adds no
  // time.
  EXPECT_EQ(status(onRoute(0, 1000)).getTimeToGoInSeconds(), 100u + 120);
  const NavigationStatus unknown = status(onRoute(1, 750, 0));
  // With the vehicle standing on that leg there is no time for the turn itself. The 60 s come from
  // the delay alone: once the delay is 0, the field is absent.
  EXPECT_EQ(unknown.getTimeToGoInSeconds(), 60u);
  EXPECT_FALSE(unknown.getNextTurn().hasSecondsToTurn());
  EXPECT_FALSE(unknown.getRouteProgress().hasSecondsSinceLastManeuver());
  agent_.UpdateTrafficTotalDelay(0);  // the jam has dissolved
  EXPECT_FALSE(status(onRoute(1, 750, 0)).hasTimeToGoInSeconds());
}

TEST_F(Follower, OffRoadTheTurnLeadsBackToTheRoute) {
  start();
  // The vehicle is 80 m south of the route, so the way back points north. Heading 90 needs a left
  // turn and 270 a right one; 2 is near enough to go straight on. Behind it, 177 and 182 get
  // different types, and -1, no heading, is treated like straight on.
  const std::pair<float, int> cases[] = {{90, 6}, {270, 2}, {2, 0}, {177, 100}, {182, 4}, {-1, 0}};
  for (const auto& [heading, turn] : cases) {
    owner_.locate(Position().setHeading(heading));
    const NavigationStatus told = status(offRoute(at(0, -80), false));
    EXPECT_EQ(told.getStatus(), NAVIGATION_ROUTE_STATUS_CODE_OFF_ROAD);
    EXPECT_EQ(told.getNextTurn().getTurnType(), turn) << heading;
    EXPECT_NEAR(told.getRouteProgress().getMetersToNextManeuver(), 80, 0.1);
    EXPECT_EQ(told.getAdiRoadLocation().getLatitude(), at(0, 0).latitude);
  }
  // A position of zeros is no place, so no vehicle is shown.
  EXPECT_FALSE(cycle(offRoute({}, false)).statuses.at(0).vehiclePosition);
}

TEST_F(Follower, ArrivalShowsInWhereAVehicleOffTheRouteIsSent) {
  const Point end = at(3000, 0);
  owner_.destination.mutableLocation().setLatitude(end.latitude).setLongitude(end.longitude);
  start();
  // A finding, whether IsArrived holds after it, and whether a vehicle that then leaves the road
  // is led to the destination rather than to the nearest point of the route. On the route these
  // begin at 200 m and at 60 m. Beside it, 150 m before the end, both hold off the roads and
  // neither on another road.
  const std::tuple<NavEngineNotification, bool, bool> cases[] = {
      {onRoute(2, 201), false, false},
      {onRoute(2, 200), true, false},
      {onRoute(2, 61), true, false},
      {onRoute(2, 60), true, true},
      {offRoute(at(2750, 0), true, 2, 150), false, false},
      {offRoute(at(2750, 0), false, 2, 150), true, true}};
  for (const auto& [found, isNear, hasArrived] : cases) {
    cycle(found);
    EXPECT_EQ(agent_.IsArrived(), isNear) << found.indicator.distanceToTurn;
    // 90 m north of the route's beginning the nearest point lies 3000 m west of the destination,
    // so the longitude tells which of the two was chosen.
    const Location goal = status(offRoute(at(0, 90), false)).getAdiRoadLocation();
    EXPECT_EQ(goal.getLongitude() == end.longitude, hasArrived) << found.indicator.distanceToTurn;
  }
}

TEST_F(Follower, ReroutesKeepTheirDistanceInTimeAndPlace) {
  const auto asks = [&](double north) {
    return !cycle(offRoute(at(0, north), true)).reroutes.empty();
  };
  start();
  // The next request must wait about 120 s, even from a new place: 119 s later it is refused, 2 s
  // after that it is granted.
  EXPECT_TRUE(asks(100));
  clock_.pass(119'000);
  EXPECT_FALSE(asks(200));
  clock_.pass(2000);
  EXPECT_TRUE(asks(200));
  start();
  // A new route lifts the wait but not the distance. The last request came from 200 m north; 31 m
  // further is too close, 33 m is enough.
  EXPECT_FALSE(asks(231));
  EXPECT_TRUE(asks(233));

  start();
  agent_.SetEnableAutoReroute(false);
  EXPECT_EQ(status(offRoute(at(0, 900), true)).getStatus(), NAVIGATION_ROUTE_STATUS_CODE_DEVIATED);
}

TEST_F(Follower, WithoutTilesAFastVehicleDeviatesInTheEighthCycle) {
  start();
  cycle(onRoute(0, 900));
  // Off the roads because the tiles are missing, which may not mean that the driver has left the
  // route. Hence the patience of seven cycles.
  auto lost = offRoute(at(0, 200), false);
  lost.indicator.needsTiles = lost.indicator.isOutOfTiles = true;
  for (int i = 1; i <= 8; ++i) EXPECT_EQ(cycle(lost).reroutes.size(), i == 8 ? 1u : 0u) << i;
}

TEST_F(Follower, AtTheEndOfTheKnownRouteItAsksForANewOne) {
  // Only the first leg has its shape, so standing at its end means standing at the end of what is
  // known. The request then carries no route id, and the same wait of about 120 s applies to
  // repeating it.
  start(straight(3).event(0, 3, 1));
  const Heard heard = cycle(onRoute(0, 0));
  EXPECT_TRUE(heard.statuses.at(0).vehiclePosition && !heard.statuses[0].navigationStatus);
  EXPECT_FALSE(heard.reroutes.at(0).route.hasRouteId() || heard.reroutes[0].complete);
  clock_.pass(119'000);
  EXPECT_THAT(cycle(onRoute(0, 0)).reroutes, IsEmpty());
  clock_.pass(2000);
  EXPECT_THAT(cycle(onRoute(0, 0)).reroutes, SizeIs(1));
  agent_.SetEnableAutoReroute(false);
  EXPECT_EQ(status(onRoute(0, 0)).getStatus(), NAVIGATION_ROUTE_STATUS_CODE_DEVIATED);
}

TEST_F(Follower, TilesAheadAreAskedForInEverySixthCycleWhileItMoves) {
  start();
  for (int i = 1; i <= 12; ++i) {
    // The place looked at is 500 m ahead of the vehicle. The twelfth cycle, still at the same
    // place, does not request the same tiles again.
    const auto tiles = cycle(onRoute(0, 1000)).tiles;
    if (i == 6)
      EXPECT_THAT(tiles, ElementsAreArray(tileBlockAround(at(500, 0))));
    else
      EXPECT_THAT(tiles, IsEmpty()) << i;
  }
}

// ---- Questions

TEST_F(Follower, PlacesOnTheRouteAreMeasuredFromTheVehicle) {
  start(straight(30).event());
  // Shape point 1 of leg 1 lies at 1250 m, and 50 m beyond it is 1300 m, which agrees with 700 m
  // left to the turn at 2000 m.
  auto found = onRoute(1, 700);
  found.onRoute->shapePointIndex = 1;
  found.onRoute->offsetOnShape = 50;
  cycle(found);

  // Distances count from 1300 m and are negative behind the vehicle on its own edge: 1250 gives
  // -50. A plain -1 stands for no distance, be it beyond the limit, on an edge already left or on
  // an unknown one; HasPassedIncident tells these apart.
  const std::tuple<int, double, float, float, bool> cases[] = {
      // edge, metres east, limit, distance, passed
      {10001, 1250, 1e6, -50, true},  {10001, 1500, 1e6, 200, false},
      {10001, 1500, 100, -1, false},  {20002, 2500, 1e6, 1200, false},
      {20002, 2500, 1000, -1, false}, {2, 900, 1e6, -1, true},
      {99, 0, 1e6, -1, false},        {10001, 1200, 1e6, -100, true}};
  for (const auto& [edge, east, limit, distance, isPassed] : cases) {
    // The point lies 5 m beside the road, so the distances hold only if it is measured along the
    // route.
    const Point point = at(east + 0.01, 5);
    EXPECT_NEAR(agent_.GetDistanceToEdgePoint(edge, point, limit), distance, 1) << east;
    EXPECT_EQ(agent_.HasPassedIncident(point.latitude, point.longitude, edge, 1), isPassed) << east;
  }
  EXPECT_TRUE(agent_.HasPassedIncident(0, 0, 20002, 8));
  EXPECT_FALSE(agent_.IsFutureEdge(2));
  EXPECT_EQ(agent_.GetSegmentIdByEdgeId(20002), 2);
  EXPECT_THAT(agent_.GetSegmentEdges(1), ElementsAre("10001", "10002"));
  EXPECT_LT(support::metresBetween(agent_.GetCurrentPoint(), at(1300, 0)), 1);
  // The current edge has the points 0 to 2; an index beyond them gives an empty point.
  EXPECT_EQ(agent_.GetPointOnCurrentEdge(3), Point());

  for (const auto& [requestId, lastEast] : {std::pair(-1, 26000), std::pair(4, 29000)}) {
    std::vector<Point> points;
    Internal::RouteIndex index;
    int range = 0;
    agent_.GetRouteInfo(points, index, range, requestId);
    // The list begins with the shape point just behind the vehicle, not with the vehicle's own
    // place. How far it reaches depends on the request id.
    EXPECT_EQ(points.front(), at(1250, 0));
    EXPECT_EQ(points.end()[-2], at(lastEast, 0));
    EXPECT_EQ(index.getShapePointId(), 1);
  }
}

TEST_F(Follower, OnlyARealSessionIdIsGivenBackWhenItIsReplaced) {
  // The new id and what the call must return. Repeating an id replaces nothing. The -1 is never
  // given back, and the empty id leaves it in place.
  const std::pair<const char*, const char*> steps[] = {
      {"A", ""}, {"A", ""}, {"B", "A"}, {"-1", "B"}, {"", ""}};
  for (const auto& [id, replaced] : steps) EXPECT_EQ(agent_.UpdateNavSessionId(id), replaced);
  EXPECT_EQ(agent_.GetNavSessionId(), "-1");
}

// ---- Prompts

struct Speakers {
  Speakers() {
    support::QuickClock::get();
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path("cache"));
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder_.path());
    audio_ = std::make_shared<Qz::Guidance::AudioManager>();
    audio_->Init(nullptr);
    audio_->SetDistanceUnit(DistanceUnit_0);
    clips_.install(*audio_);
  }

  // Delivers what is still waiting and then empties the recorder, so a call gives the speech since
  // the last one. Tests also call it just to drop what was said.
  std::string said() {
    support::deliverAll();
    return played_.seen.empty() ? "" : support::TextClips::said(played_.take());
  }

  const support::TemporaryFolder folder_;
  const support::TextClips clips_{folder_.path()};
  support::Recorder<PlayAudio> played_;
  std::shared_ptr<Qz::Guidance::AudioManager> audio_;
};

// Speakers has to be the first base: bases are built in this order, and Follower takes the audio_
// that Speakers has made.
class SpeakingFollower : public Speakers, public Follower {
 protected:
  SpeakingFollower() : Follower(audio_) {}
};

TEST_F(SpeakingFollower, AServersRouteWaitsForItsClipsAndFetchesThoseThatAreMissing) {
  support::Recorder<Internal::GetMissingAudio> requests;
  // The second flag is false for a route from the server, whose prompts wait until AddAudio has
  // been called.
  agent_.StartNewRouteNormal({straight(3).event()}, false, false, true);
  EXPECT_THAT(cycle(onRoute(0, 1000)).prompts, IsEmpty());

  Internal::Guidance guidance;
  auto audio = guidance.addRouteAudio().setRouteId("1");
  // Segment 7 is outside the route of three, so its clip is not fetched. Of segment 2, 70000
  // brings its bytes and 12 is not asked for either, which leaves 70001 as the one missing.
  audio.addSegmentAudio().setSegmentIndex(7).addData().setAudioId(80000);
  auto clips = audio.addSegmentAudio().setSegmentIndex(2);
  clips.addData().setAudioId(70000).setAudioData("bytes");
  clips.addData().setAudioId(12);
  clips.addData().setAudioId(70001);
  agent_.AddAudio(guidance);
  EXPECT_THAT(cycle(onRoute(0, 990)).prompts, ElementsAre(VOICE_GUIDANCE_TYPE_INFO));
  ASSERT_EQ(requests.seen.at(0).missingAudioCount(), 1);
  EXPECT_EQ(requests.seen[0].getMissingAudio(0).getAudioId(), 70001);

  ASSERT_EQ(cycle(offRoute(at(0, 100), true)).reroutes.size(), 1u);  // a detour cancels nothing
  Internal::GetMissingAudioResponse answer;
  answer.addAudioData().setAudioId(70001).setAudioData("bytes");
  support::publish(answer);
  EXPECT_TRUE(audio_->CheckAudioCache(Qz::Guidance::AudioData::Recorded(70001)));
}

TEST_F(SpeakingFollower, EachPieceOfARouteLeadsOnFromTheTurnBeforeIt) {
  Internal::Route whole = straight(4).event();
  // The last segment keeps its own turn, as no further street follows it.
  for (unsigned i = 0; i < 3; ++i)
    whole.mutableSegments(i).mutableTurn().setTurnType(RouteTurnType{70});
  const auto piece = [&](int first, int end) {
    // An empty event with the same route id, which then takes segments of the whole route.
    Internal::Route route = straight(4).event(0, 0);
    for (int i = first; i < end; ++i) route.appendSegments(whole.getSegments(i));
    return route;
  };
  // The cuts lie after segments 0 and 2, so the sentences for both need the street from a piece
  // that came later.
  start(piece(0, 1), false);
  agent_.AppendSegments({piece(1, 3)}, true, false);
  agent_.AppendSegments({piece(3, 4)}, true, true);
  clock_.pass();
  for (int i = 0; i < 3; ++i) {
    agent_.PlayUserVoiceGuidance(true, i);
    EXPECT_EQ(said(),
              "in one kilometer take the ramp on the right toward Street " + std::to_string(i + 1));
  }
}

TEST_F(SpeakingFollower, ExitsAreSpokenAsTheirSignsSay) {
  // Exit number, exit name and the words expected. A number other than -1 wins over the name;
  // otherwise the name is read as digits with at most one letter, and a range such as 48A-B is
  // shortened to its number.
  const std::tuple<int, const char*, const char*> cases[] = {
      {-1, "", "the exit"},    {48, "", "exit 48"},      {2, "2", "exit 2"},
      {-1, "1B", "exit 1 B"},  {-1, "23a", "exit 23 A"}, {-1, "48A-B", "exit 48"},
      {12, "East", "exit 12"}, {12, "7B", "exit 12"}};
  for (const auto& [number, name, words] : cases) {
    auto event = straight(2).event();
    auto segment = event.mutableSegments(0).setExitName(name);
    segment.mutableTurn().setTurnType(RouteTurnType{13}).setExitNumber(number);
    start(event);
    clock_.pass();
    agent_.PlayUserVoiceGuidance(true, 0);
    EXPECT_EQ(said(),
              std::string("in one kilometer take ") + words + " on the right onto Street 1");
  }
}

TEST_F(SpeakingFollower, TheDriverHearsWhatHeAsksFor) {
  // Nothing to say before a route has started.
  EXPECT_FALSE(agent_.PlayUserVoiceGuidance(true, 0));
  start();
  clock_.pass();
  cycle(offRoute(at(0, 50), false, 0));
  EXPECT_THAT(said(), AllOf(HasSubstr("east"), HasSubstr("Street")));
  cycle(onRoute(2, 400));
  // Drops the prompt of the cycle, so that the next check hears just the answer to the question.
  said();
  // false asks for the present situation, here 400 m before the destination. true asks for the
  // segment with the given index over its full length; an index outside the route must do no harm.
  EXPECT_TRUE(agent_.PlayUserVoiceGuidance(false, 0));
  EXPECT_THAT(said(), AllOf(HasSubstr("400"), HasSubstr("destination")));
  // Answers to the driver's questions are not reported to the host as prompts.
  EXPECT_THAT(owner_.take().prompts, IsEmpty());
  EXPECT_TRUE(agent_.PlayUserVoiceGuidance(true, 0));
  EXPECT_THAT(said(), HasSubstr("kilometer"));
  agent_.PlayUserVoiceGuidance(true, INT32_MAX);
  said();

  agent_.PlaySpeedTrap(300);
  EXPECT_NE(said(), "");
  agent_.SetEnableAudio(false);
  agent_.PlaySpeedTrap(300);
  cycle(onRoute(2, 90));
  // The announcement of the switching off is the last thing heard: neither the speed trap nor the
  // prompt due 90 m before the end follows it.
  EXPECT_EQ(said(), "voice guidance is off");
}

}  // namespace
}  // namespace follower_test
