// The builder's steps that need no map.
#include <gmock/gmock.h>

#include "Scene.h"
#include "maneuvers/builder/Headings.h"
#include "maneuvers/builder/Lanes.h"
#include "maneuvers/builder/Refinements.h"
#include "maneuvers/builder/Signs.h"

namespace micro {
namespace {

using namespace ruvadav;
using testing::ElementsAre;

// A segment ends at each "/", with the next of these turn types. The last edge is left out.
NavRoute routeOf(const std::string& text, const std::vector<int>& types = {}) {
  Scene scene(text + " > 0");
  scene.start();
  NavRoute route;
  route.edges.assign(scene.edges.begin(), scene.edges.end() - 1);
  route.attributes.resize(route.edges.size());
  route.segments = scene.segments;
  for (size_t i = 0; i < types.size(); ++i) route.segments[i].turnType = types[i];
  return route;
}

void refine(NavRoute& route) { AddNavInfo(std::vector<Relations>(route.edges.size()), route); }

// clang-format off
TEST(Builder, Headings) {
  const struct { RoadClass kind; Shape shape; int start, end; } cases[] = {
    {ROAD_CLASS_LOCAL, {{0, 0}}, 1023, 1023},
    {ROAD_CLASS_LOCAL, {{0, 0}, {0, -50}}, 270, 270},
    {ROAD_CLASS_LOCAL, {{0, 0}, {12, 0}, {12, 12}, {12, 50}}, 45, 90},
    {ROAD_CLASS_RAMP, {{0, 0}, {12, 0}, {12, 12}, {12, 50}}, 0, 90},
    {ROAD_CLASS_LOCAL, {{0, 0}, {5, 0}, {-30, 1}}, 0, 178},  // turns back
  };
  for (const auto& [kind, shape, start, end] : cases) {
    Edge edge;
    edge.roadClass = kind;
    edge.points = shape;
    CalcHeading(edge);
    EXPECT_THAT((std::array{edge.startHeading, edge.endHeading}), ElementsAre(start, end));
  }
}

TEST(Builder, AnglesOfBranches) {
  const Edge north = Scene("0").edges[0];
  EXPECT_EQ(branchAngle(north, {{0, 0}, {10, 0}, {30, 20}}, false), 22);  // the mean of 20 units
  EXPECT_EQ(branchAngle(north, {{0, 0}, {10, 10}, {30, 10}}, true), 45);
  EXPECT_EQ(branchAngle(north, {{0, 0}, {5, -5}, {0, -30}}, false), 278);
  EXPECT_EQ(branchAngle(north, {{0, 0}, {5, -5}, {-30, -5}}, false), 315);  // up to a corner
  EXPECT_EQ(branchAngle(north, {{0, 0}, {30, 0}, {60, 30}}, false), 11);  // parts farther on
  EXPECT_EQ(branchAngle(north, {{0, 0}, {30, 0}}, false), 0);
}

TEST(Builder, LaneNumbersAndArrows) {
  EXPECT_THAT(ParseLC("1/10,2/11,/4,3/12,2/1,99999999999/1,14/"), ElementsAre(1, 2, 3, 14));
  const std::array<int, 3> cases[] = {  // marks, direction, arrows
    {0x1, 0, 1}, {0x45, TURN_RIGHT, 3}, {0x45, TURN_LEFT, 5}, {0x44, 121, 2}, {0x44, 0, 4},
    {0x1001, 0, 3}, {0x111, 4, 9}, {0x110, 121, 8}, {0x100, 0, 8}, {0x2400, 0, 0}};
  for (const auto& [marks, direction, arrows] : cases) EXPECT_EQ(arrowsOf(marks, direction), arrows) << marks;
}

TEST(Builder, TextsOfSigns) {
  const std::pair<const char*, const char*> cases[] = {
    {"Main", "Main"}, {"A:x", "A"}, {"A//B:x\\tail", "A B"}, {"A:x//B", "A B"}, {"A\\x//B", "A"}, {"A//", "A"}};
  for (const auto& [text, standard] : cases) EXPECT_EQ(StandardizerStreetName(text), standard);

  const CVexSignage signage = ConvertSRInfoToCVexSignage(
      {.officialNames = "%ON=4,Main St|&L&|%ON=99999999999999999999999,Elm|%ON=3|%XX=1,x", .placeNames = "%PN=-1,x",
       .otherDestinations = "%OD=3,Zoo", .exitNumbers = "%@X=2,12", .routeNumbers = "%&R=3,I-5"});
  EXPECT_EQ(textsOf(signage.signs), "I-5,Main,Elm,12,Zoo");
}

TEST(Builder, NavigationInformation) {
  const struct { const char* scene; std::vector<int> types; const char* turns; const char* names; std::vector<NavInfoItem> items; } cases[] = {
    {"0 / 90 20m / 90", {2, 26}, "1:2 1:26 1:0", "MAIN", {}},
    {"0 / 290 (340) (320) (90)", {6}, "1:6 1:0", "MAIN", {{1, 77}}},
    {"0 / 30 inner (20) | 90 (340)", {2}, "1:2 2:0", "MAIN", {{1, 61}}},
    {"0 / 90 ramp 5m / 0", {2, 6}, "1:2 1:6 1:0", "MAIN", {{0, -1}}},
    {"0 tunnel =人民路 =延安隧道 | 0 tunnel | 0 inner", {}, "3:0", "延安隧道", {{7, 0}}},
    {"0 =人民路 =大桥 | 0 bridge =大桥 | 0 5m | 0 bridge =二桥 | 0 | 0 bridge =三桥", {}, "6:0", "人民路", {{4, 1}, {4, 5}}},
    {"0 bridge =桥头大桥 =人民路", {}, "1:0", "桥头大桥,人民路", {}},
  };
  for (const auto& [scene, types, turns, names, items] : cases) {
    NavRoute route = routeOf(scene, types);
    refine(route);
    EXPECT_EQ(turnsOf(route.segments), turns) << scene;
    EXPECT_EQ(textsOf(route.segments[0].names), names) << scene;
    EXPECT_EQ(route.navInfos[0], items) << scene;
    EXPECT_EQ(route.navInfos.size(), route.segments.size());
  }
}
// clang-format on

TEST(Builder, StrongNamesAndServiceAreas) {
  NavRoute route = routeOf("0 / 20 ramp / 0 hwy | 0 hwy / 20 ramp");
  for (Edge& edge : route.edges) edge.admins.push_back({"CHN", {}, {"上海"}});
  route.exits = {{{{"阳澄湖服务区"}, {"沪宁高速"}, {"昆山"}}, 2}};
  refine(route);
  EXPECT_THAT(route.navInfos, ElementsAre(ElementsAre(NavInfoItem{3, 1}), testing::IsEmpty(),
                                          testing::IsEmpty(), testing::IsEmpty()));
  const Names& signs = route.exits[0].signs;
  EXPECT_THAT((std::array{signs[0].signKind, signs[1].signKind, signs[2].signKind}),
              ElementsAre(3, 2, 1));
  EXPECT_TRUE(route.edges[3].afterServiceArea);
}

TEST(Builder, EmptyEndsJoinTheirNeighbours) {
  NavRoute route = routeOf("0 0m / 90 ring 21m / 0 =ELM / 90 1m =OAK", {20, 0, 2, 19});
  route.segments[2].segmentFlags.tightTurn = true;
  MergeExtraSegment(route);
  AddExtraTurnType(route);
  EXPECT_EQ(turnsOf(route.segments), "2:21 2:19");
  const Segment& last = route.segments.back();
  EXPECT_EQ(textsOf(last.names), "ELM");  // at the corner, but not round it
  EXPECT_FALSE(last.segmentFlags.tightTurn);

  NavRoute back = routeOf("0 0m / 180", {TURN_U_TURN, TURN_DESTINATION});
  MergeExtraSegment(back);
  EXPECT_EQ(turnsOf(back.segments), "1:4 1:19");  // a driver must hear of it
}

TEST(Builder, SummaryNamesTheThreeLongestRoads) {
  NavRoute route = routeOf(
      "0 =AA 300m / 0 =AA 200m / 0 =RR ramp 900m / 0 =BB 50m / 0 =CC 400m / 0 =AA 450m / 0 =DD "
      "60m");
  VALID_SEGMENT roads[3];
  EXPECT_EQ(route.GetValidSegment(roads), 0);
  AddSummary(route);
  ASSERT_EQ(route.GetValidSegment(roads), 3);
  EXPECT_EQ(roads[0].name + roads[1].name + roads[2].name, "AACCDD");
}

TEST(Builder, IndexesOutOfRangeGiveNothing) {
  NavRoute route = routeOf("0 | 0");
  route.attributes[1] = {.id = {}, .tmcIds = {7, 8}, .junctionViews = {{}}, .cameras = {{}}};
  std::vector<NavJunctionMedia> views;
  std::vector<QZ_CAMERA> cameras;
  for (const int index : {-1, 2}) {
    EXPECT_FALSE(route.GetSegmentAt(index) || route.GetEdgeAt(index) ||
                 route.GetQzFeatIdAt(index) || route.GetJunctionView(index, views) ||
                 route.GetCameraDataBySegment(0, index, cameras));
  }
  for (const int round : {1, 2}) {  // the one appends, the other replaces
    EXPECT_EQ(route.GetJunctionView(0, views), round);
    EXPECT_EQ(route.GetCameraDataBySegment(0, 1, cameras), 1);
  }
  unsigned id = 0;
  EXPECT_EQ(route.GetTmcIds(1, &id, 1), 1);
  EXPECT_EQ(id, 7u);
}

}  // namespace
}  // namespace micro
