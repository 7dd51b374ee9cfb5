/*
 * Checks the follower's parts one at a time, without a running agent. Most route tests start from
 * corner, turn its event into a Route with routeOf(), and follow it into engine routes, JSON or a
 * log file, and in some cases back again. The others feed hand-picked numbers to the prompt, tile
 * and prediction code, often one value on either side of a limit, so a shifted limit shows up as a
 * failure.
 */
#include <gmock/gmock.h>

#include "follower/engine/MatchingTiles.h"
#include "follower/engine/RouteTransformation.h"
#include "follower/prediction/NavPredictor.h"
#include "follower/route/PromptDecision.h"
#include "follower/route/RouteSet.h"
#include "follower/route/RouteUtil.h"
#include "foundation/util/FileSystem.h"
#include "support/MadeRoute.h"
#include "support/TemporaryFolder.h"

namespace Qz::Navigation {
namespace {

using namespace testing;
using support::at;
namespace Internal = Events::Internal;

// Two ways meeting at a right angle, 100 m and then 50 m long. The expected lengths, points and
// ids below rest on these numbers.
const support::MadeRoute corner{
    {{"Alder", {{at(0, 0), at(100, 0)}}}, {"Birch", {{at(100, 0), at(100, 50)}}}}, 7, 50};

std::shared_ptr<Route> routeOf(const Internal::Route& event) {
  auto route = std::make_shared<Route>();
  route->FromRoute(event);
  return route;
}

TEST(Route, AnEventComesBackUpToItsFirstSegmentWithoutShape) {
  auto event = corner.event(0, 2, 1);
  // The copy in first still writes into event, which is why lanes added through it are expected in
  // the result. The fraction in 1234.9 tells cutting from rounding: 1234 must come back.
  auto first = event.mutableSegments(0).setDistanceToDestInMeters(1234.9);
  first.addLanes().setInRoute(true).setLaneType(Internal::LaneType_Left);
  first.addLanes().setInRoute(false);
  Internal::Route back;
  routeOf(event)->ToRoute(back, true);
  ASSERT_EQ(back.segmentsCount(), 1);
  const auto segment = back.getSegments(0);
  EXPECT_EQ(back.getRouteId(), "7");
  EXPECT_FALSE(back.hasDelayTime() || segment.getTurn().hasExitNumber());
  EXPECT_EQ(segment.getDistanceToDestInMeters(), 1234);
  EXPECT_EQ(segment.getTurn().getTurnType(), DerUvo::Events::ROUTE_TURN_TYPE_LEFT);
  // Two lanes went in, but just the one marked as in the route comes back.
  EXPECT_EQ(segment.lanesCount(), 1);
  EXPECT_EQ(segment.getEdges(0).getPoints(1).getLongitude(), at(100, 0).longitude);
}

Segment segmentAt(float kmh, int roadType = 0) {
  Segment segment;
  segment.speedLimitInKMH = kmh;
  segment.roadType = roadType;
  // Has to come last, as the thresholds are worked out from the speed limit and road type set
  // above.
  segment.CalculateThresholds();
  return segment;
}

TEST(Route, ThresholdsGrowWithTheSpeed) {
  const auto thresholds = [](const Segment& segment) {
    return std::vector{segment.prepareTimeInSeconds, segment.actionTimeInSeconds,
                       segment.prepareMinDistance, segment.actionMinDistance};
  };
  EXPECT_THAT(thresholds(segmentAt(0)), ElementsAre(15, 7, 250, 55));
  EXPECT_THAT(thresholds(segmentAt(100)), ElementsAre(20, 7, 693, 259));
  // The road type lengthens the prepare time alone, from 20 to 25 s; the distances stay as they
  // were.
  EXPECT_THAT(thresholds(segmentAt(100, 2)), ElementsAre(25, 7, 693, 259));
}

// At 10 m/s the prepare prompt reaches 278 m and the action prompt 102 m.
TEST(PromptDecision, EachApproachGetsItsPrompts) {
  // The calls of a row share one segment, and earlier prompts affect later answers, so their order
  // matters. In the first row 278 m gives P, 103 m is still too far for A, 102 m gives it, and 90
  // m does not repeat it.
  const struct {
    int length, turnType;
    std::vector<Approach> calls;
    const char* prompts;  // Prepare, Action, Info, Direction or none for each call
  } cases[] = {
      {1000, 2, {{1000, 10}, {279, 10}, {278, 10}, {103, 10}, {102, 10}, {90, 10}}, "I-P-A-"},
      {800, 2, {{800, 10}, {270, 10}, {100, 10}}, "P-A"},
      {200, 2, {{200, 10}, {100, 10}}, "P-"},
      {1000, 2, {{1000, 10}, {200, 10}, {29, 10}}, "I--"},
      {1000, 0, {{1000, 10}, {270, 10}, {100, 10}}, "I--"},
      {1000, 2, {{1000, 0}, {250, 0}, {249, 0}, {54, 0}}, "I-PA"},
      {1000, 2, {{1000, 10}, {.distance = 900, .repeat = true}}, "II"},
      {1000, 2, {{.distance = 200, .muted = true}, {.distance = 50, .muted = true}}, "-A"},
      {1000, 2, {{900, 0}, {900, 0, false, true}, {900, 0, false, true}, {900, 0}}, "ID-I"},
      {1000, 2, {{900, 0, false, false}, {900, 0, false, false, true}}, "-D"},
  };
  for (const auto& [length, turnType, calls, expected] : cases) {
    Segment segment = segmentAt(36);
    const Segment next = segment;
    segment.lengthInMeters = length;
    segment.turnType = turnType;
    std::string prompts, trace;
    for (const Approach& approach : calls) {
      const auto kind = decidePrompt(segment, &next, approach, trace);
      // The prompt kind is used as an index into "PAID", so the letters must keep the order of its
      // values.
      prompts += kind ? "PAID"[*kind] : '-';
    }
    EXPECT_EQ(prompts, expected) << trace;
  }
}

TEST(RouteTransformation, TheEngineGetsItsOwnUnitsAndGivesThemBack) {
  auto event = corner.event();
  event.mutableSegments(0).setRoadType(Internal::NavigationRoadType_Highway);
  auto routes = ConvertRoutes({routeOf(event)});
  // Refers into routes[0], so it is read before the merges below change that route.
  const CPNL::TxSegment& first = routes[0]->m_vSegments[0];
  EXPECT_THAT((std::vector{first.m_Length, first.m_nSpeedLimit, first.m_nRoadType}),
              ElementsAre(90, 124, 0));
  // Points are in hundred-thousandths of a degree: a latitude of 40.25 becomes 4025000.
  EXPECT_EQ(first.GetEdge(0)->m_vPoints[1], (CPNL::TxPoint{4025000, -7684882}));

  MergeSegments(*TransformWholeRoute(*routeOf(corner.event(1))), routes);
  // Merging goes by route id. Route 7 grows from two segments to three by the line above, while
  // route 9 matches nothing and adds none; otherwise there would be five.
  MergeSegments(*TransformWholeRoute(*routeOf(corner.event().setRouteId("9"))), routes);
  const Internal::Route back = ReverseTransformWholeRoute(*routes[0]);
  ASSERT_EQ(back.segmentsCount(), 3);
  EXPECT_EQ(back.getSegments(0).getLengthInMeters(), 100);
  EXPECT_NEAR(back.getSegments(0).getSpeedLimitInKMH(), 49.7, 0.05);
  EXPECT_EQ(back.getSegments(0).getRoadType(), Internal::NavigationRoadType_Highway);
  EXPECT_EQ(back.getSegments(2).getRoadType(), Internal::NavigationRoadType_Other);
  // An engine length unit is a little over a metre, as 100 m became 90, so a 50 m edge may come
  // back about one unit off.
  EXPECT_NEAR(back.getSegments(2).getEdges(0).getLengthInMeters(), 50, 1.2);
}

TEST(RouteUtil, EachDialectIsReadBackByItsOwnReaderOnly) {
  const Routes routes{routeOf(corner.event())};
  std::string ours, engines, events, again;
  RouteUtil::ConvertToJson(routes, ours);
  RouteUtil::ConvertToJson(ConvertRoutes(routes), engines);
  RouteUtil::ConvertToJson(std::vector{corner.event()}, events);
  EXPECT_THAT(events, AllOf(HasSubstr("\"id\":\t\"10001\""), HasSubstr("[40.25, -76.85, ")));

  Routes read;
  RouteUtil::EngineRoutes readForEngine;
  ASSERT_TRUE(RouteUtil::ConvertFromJson(read, ours));
  ASSERT_TRUE(RouteUtil::ConvertFromJson(readForEngine, engines));
  EXPECT_FALSE(RouteUtil::ConvertFromJson(read, engines));
  EXPECT_FALSE(RouteUtil::ConvertFromJson(readForEngine, events));
  // Also shows that a refused text leaves the target alone: read still holds the routes from ours
  // after failing on engines.
  RouteUtil::ConvertToJson(read, again);
  EXPECT_EQ(again, ours);
  RouteUtil::ConvertToJson(readForEngine, again);
  EXPECT_EQ(again, engines);

  // Each shorter piece of the text must be refused, which also means that ours may not end in a
  // newline. With one byte replaced the text may or may not be readable, so that result is
  // ignored; the call just has to return.
  for (size_t i = 0; i < ours.size(); ++i) {
    EXPECT_FALSE(RouteUtil::ConvertFromJson(read, ours.substr(0, i)));
    RouteUtil::ConvertFromJson(read, std::string(ours).replace(i, 1, "7"));
  }
  // A missing road type reads as 8, and the fifth number, having no partner, is dropped.
  ASSERT_TRUE(RouteUtil::ConvertFromJson(read, R"({"Description": "Qz::Navigation::Route",
      "Routes": [{"segments": [{"edges": [{"id": "4", "points": [1, 2, 3, 4, 5]}]}]}]})"));
  EXPECT_EQ(read.at(0)->GetSegment(0)->roadType, 8);
  EXPECT_THAT(read[0]->GetSegment(0)->edges.at(0).points, ElementsAre(Point{1, 2}, Point{3, 4}));
}

TEST(RouteSet, ItsLogIsAFileOfItsRoutes) {
  const support::TemporaryFolder folder;
  // Set before logging, so that the log lands in the fresh folder, where the first entry found is
  // taken to be the log.
  Foundation::SimpleFileSystem::SetDataCachePath(folder.path());
  RouteSet set;
  set.CopyRoute({routeOf(corner.event())}, false, true);
  set.LogRoute();
  EXPECT_THAT(
      support::readFile(std::filesystem::directory_iterator(folder.path("routeset"))->path()),
      HasSubstr("Birch"));
}

TEST(MatchingTiles, StepsAreSummedBeforeTheyAreCut) {
  namespace proto = com::quilfex::proto;
  proto::VectorMapTile source;
  // Neither a lone value nor a line without values makes an edge, so there is no tile at all.
  source.add_rf()->add_lines()->add_latlon(1);
  auto& road = *source.add_rf();
  road.set_roadtype(proto::RoadType_Ramp);
  road.add_lines();
  EXPECT_FALSE(makeMatchingTile(1, source, false));

  for (auto& line = *road.add_lines(); const int value : {25, -25, 17, -17, 9})
    line.add_latlon(value);
  // Returns the edge by value, since the tile it belongs to is gone when the call ends.
  const auto edgeOf = [&](bool hasPositions) {
    return *makeMatchingTile(1, source, hasPositions)->m_mapEdges.begin()->second;
  };
  using CPNL::TxPoint;
  // As steps, 25 and 17 add up to 42, and dividing by ten gives 2 and 4; cutting each step first
  // would give 2 and 3. As positions the values stay unchanged. The unpaired 9 is dropped either
  // way.
  EXPECT_THAT(edgeOf(false).m_vPoints, ElementsAre(TxPoint{2, -2}, TxPoint{4, -4}));
  EXPECT_THAT(edgeOf(true).m_vPoints, ElementsAre(TxPoint{25, -25}, TxPoint{17, -17}));
  EXPECT_EQ(edgeOf(true).m_nRoadType, 1);
}

TEST(Prediction, OnlyABelievableBaseIsCarriedOn) {
  const std::vector shape{at(0, 0), at(20, 0), at(20, 10)};
  const auto base = [&](Point place, int time) {
    return PredictionBase::CheckBasePosition({place, time}, {at(0, 0), 100}, shape);
  };
  // 15 m in one second is 15 m/s, so 600 ms add 9 m: 5 m to the corner and 4 m beyond it. After
  // 5000 ms the shape has run out and its last point is the answer.
  EXPECT_LT(distanceBetween(base(at(15, 0), 101)->GetPositionAlongRoute(600), at(20, 4)), 0.3);
  EXPECT_EQ(base(at(15, 0), 101)->GetPositionAlongRoute(5000), shape.back());
  // Refused in turn: no time passed, six seconds passed, no movement, a 41 m leap in one second,
  // and a place 31 m off the shape.
  EXPECT_FALSE(base(at(15, 0), 100) || base(at(15, 0), 106) || base(at(0, 0), 101) ||
               base(at(41, 0), 101) || base(at(0, -31), 101));
}

TEST(Prediction, ThreeMissesInFiveEndTheConfidence) {
  NavPredictionEvaluator evaluator;
  // Here -11 and 31 are misses, while -9 and 29 still pass. The fifth step brings the third miss
  // and ends the confidence; the sixth pushes the first miss out of the window of five, leaving
  // two, and it returns.
  const std::pair<double, bool> steps[] = {{-11, true}, {31, true},   {29, true},
                                           {-9, true},  {-11, false}, {0, true}};
  for (const auto& [miss, isConfident] : steps) {
    evaluator.UpdatePredictionResult(at(10 + miss, 0), at(10, 0), at(0, 0));
    EXPECT_EQ(evaluator.HasEnoughConfidence(), isConfident) << miss;
  }
}

}  // namespace
}  // namespace Qz::Navigation
