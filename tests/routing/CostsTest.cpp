#include <gtest/gtest.h>

#include "routing/costs/CostModels.h"
#include "routing/costs/RcmMan.h"
#include "support/OpenRegion.h"

namespace {

using namespace micro;

std::string style(int value, const std::string& elements) {
  return R"(<RouteStyle Dataset="" Country="" StyleName="" Version="" StyleValue=")" +
         std::to_string(value) + "\">" + elements + "</RouteStyle>";
}

bool load(const std::string& styles) {
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("rcm.xml"), "<RCMS>" + styles + "</RCMS>");
  return RcmMan::GetInstance()->OpenRcm(folder.path("rcm.xml"));
}

RcmItem modelOf(const std::string& elements) {
  EXPECT_TRUE(load(style(1, elements)));
  return *RcmMan::GetInstance()->GetRcm(1);
}

TEST(RcmMan, KeepsTheLastModelOfAStyleAndStopsAtABrokenOne) {
  EXPECT_FALSE(RcmMan::GetInstance()->OpenRcm("missing.xml"));
  EXPECT_FALSE(load(style(2, R"(<PunishRatio Value="2"/>)") +
                    style(2, R"(<PunishRatio Value="3"/><UTurnPunishTimes Value="-4"/>
                                <Heuristic><HeuristicSpeed Value="30"/></Heuristic>
                                <Promote><Level2 MaxValue="9"/></Promote>)") +
                    R"(<RouteStyle StyleValue="3"/>)" + style(4, "")));
  const auto model = RcmMan::GetInstance()->GetRcm(2);
  ASSERT_TRUE(model);
  EXPECT_EQ(model->punishRatio, 3);
  EXPECT_EQ(model->GetUTurnPunishTimes(), 1);
  EXPECT_EQ(model->heuristicSpeed, 30);
  EXPECT_EQ(model->promotions[2].minValue, 50);
  EXPECT_EQ(model->promotions[2].maxValue, 9);
  EXPECT_FALSE(RcmMan::GetInstance()->GetRcm(3));
  EXPECT_FALSE(RcmMan::GetInstance()->GetRcm(4));
}

TEST(RcmItem, AppliesSpeedsInTheirOrder) {
  const RcmItem model = modelOf(R"(<RoadCost>
      <RoadCost0 RoadType="0-4" SubType="1" SpeedValue="10"/>
      <RoadCostB RoadType="1" SpeedValue="1.5*"/>
      <Other     RoadType="2" SpeedValue="99"/>
      <RoadCost2 RoadType="2" Priority="2-9" SpeedValue="2+"/>
      <RoadCost3 RoadType="3" SpeedCategory="a" SpeedValue="12-"/>
      <RoadCost4 RoadType="4" SpeedValue="fast"/>
      <RoadCost5 RoadType="x-5" SpeedValue="99"/>
      <RoadCost6 RoadType="0"/></RoadCost>)");
  const struct {
    int functionClass, roadType, subType, category;
    double speed;
  } cells[] = {{1, 0, 1, 1, 10}, {1, 1, 1, 1, 15}, {1, 1, 2, 1, 1},   {1, 2, 1, 1, 10},
               {5, 2, 1, 1, 12}, {1, 3, 1, 11, 1}, {1, 3, 1, 10, 10}, {1, 4, 1, 1, 1},
               {1, 5, 6, 3, 27}, {1, 6, 6, 3, 1},  {1, 8, 0, 3, 1},   {0, 31, 1, 3, 27},
               {1, 0, 1, 255, 1}};
  for (const auto& c : cells)
    EXPECT_EQ(model.GetSpeed(c.functionClass, c.roadType, c.subType, c.category), c.speed)
        << "cell " << &c - cells;
}

TEST(RcmItem, ReadsUsagesInSequenceAndTurnCostsByCategory) {
  const RcmItem model = modelOf(R"(<RoadUsage>
      <RoadUsage0 RoadType="A" SubType="*" Navigable="FALSE"/>
      <RoadUsage1 RoadType="a" SubType="2" Navigable="true"/>
      <RoadUsage3 RoadType="*" SubType="*" Navigable="false"/></RoadUsage>
      <TurnCost Value="5,6"/><RampRoadTurnCost Value="7"/>)");
  EXPECT_FALSE(model.GetRoadNavigable(10, 1));
  EXPECT_TRUE(model.GetRoadNavigable(10, 2));
  EXPECT_TRUE(model.GetRoadNavigable(4, 1));
  using enum RCM_TURNCOST_CATEGORY;
  EXPECT_EQ(model.GetTurnCost(0, LowPriority), 5);
  EXPECT_EQ(model.GetTurnCost(0, RampRoad), 7);
  EXPECT_EQ(model.GetTurnCost(8, Ordinary), 60);
}

TEST(CostModels, PriceEdgesAndTurns) {
  // Roads of 100 m at 20 m/s; the drawing's first way is the direction of travel.
  OpenRegion map(R"(
        N   P   Q   R
        |   |   |   |
      A-B-C-D-E-F-G-H-I-J
        |   |
        S   T

      road ABCDEFGHIJ speed=6 class=2
      road BC speed=6 unpaved
      road CD lefthand class=2
      road DE toll hov class=2
      road FG speed=6 type=1 class=2
      road EF type=5 class=2
      road GH subtype=5 class=2
      road FQ subtype=3
      road IJ type=10)");
  RouteAttrsAccess access(map.reader);
  const auto edge = [&](const char* ends) {
    const auto& made = map.map.region();
    const bool isForward =
        made.roads[*made.findRoad(ends[0], ends[1])].from == made.letters.at(*ends);
    return *Edge::read({map.road(ends), isForward}, access);
  };
  const RcmItem model = modelOf(R"(<UTurnPunishTimes Value="3"/>
      <LowPriorityTurnCost Value="2"/><RampRoadTurnCost Value="3"/>)");
  const TravelByCar car(model);
  const TravelOnFoot foot(model);
  const FastestCM fastest(car), choosy(car, {.bAvoidTollRoads = true, .bUseHovLanes = true});
  const auto turn = [&](const BaseCostModel& costs, const char* nodes) {
    return costs.GetTurnCost(edge(std::string(nodes, 2).c_str()), edge(nodes + 1));
  };

  EXPECT_EQ(fastest.GetTravelCost(edge("AB")), 500);
  EXPECT_EQ(fastest.GetTravelCost(edge("BC")), 1250);
  EXPECT_EQ(foot.GetTravelTime(edge("BC")), 500);
  EXPECT_EQ(ShortestCM(car).GetTravelCost(edge("BC")), 10000);
  EXPECT_EQ(PreferHighwayCM(car).GetTravelCost(edge("AB")), 600);
  EXPECT_EQ(PreferHighwayCM(car).GetTravelCost(edge("FG")), 500);
  EXPECT_EQ(PreferLocalStreetCM(car).GetTravelCost(edge("FG")), 10600);
  EXPECT_EQ(AvoidHighwayCM(car).GetPunishCost(edge("FG")), 700);
  EXPECT_EQ(PedestrianCM(foot).GetPunishCost(edge("FG")), 12000);
  EXPECT_EQ(car.GetPunishTime(edge("AB"), 1000), 50);
  EXPECT_EQ(car.GetUTurnPunishTime(edge("AB"), edge("BA")), 3);
  EXPECT_EQ(car.GetUTurnPunishTime(edge("AB"), edge("BN")), 0);

  const std::pair<const char*, int> seconds[] = {
      {"ABC", 0},  {"ABS", 10},   {"ABN", 30}, {"ABA", 60}, {"CDT", 30},
      {"CDP", 10}, {"NBS", 2},    {"GHI", 3},  {"DEF", 10}, {"EFQ", 30 / 2 + 10},
      {"GFE", 10}, {"HIJ", 1200}, {"JIH", 0}};
  for (const auto& [nodes, cost] : seconds) EXPECT_EQ(turn(fastest, nodes), 100 * cost) << nodes;
  EXPECT_EQ(turn(choosy, "CDE"), 721000);
  EXPECT_EQ(turn(ShortestCM(car), "ABA"), 0);
}

}  // namespace
