// Whole runs of the generator over edges that are built by hand. Segments are written EDGES:TYPE.
#include <gtest/gtest.h>

#include <random>

#include "Scene.h"
#include "maneuvers/generator/RuvadavProxy.h"
#include "maneuvers/templates/Templates.h"

namespace ruvadav {
namespace {

using Cases = std::initializer_list<std::pair<const char*, const char*>>;

template <typename Describe>
void check(Cases cases, Describe describe) {
  for (const auto& [text, expected] : cases) {
    Scene scene(text);
    ASSERT_EQ(scene.guide(), 1);
    EXPECT_EQ(describe(scene.segments), expected) << text;
  }
}

template <Names Segment::*list>
std::string listsOf(const Segments& segments) {
  std::string text;
  for (const Segment& segment : segments) text += "[" + textsOf(segment.*list) + "]";
  return text;
}

// clang-format off
TEST(Generator, TurnsInEachMarket) {
  check({
    {"0", "1:19"},
    {"0 | 0 (90) (270) | 90 =ELM (180) (270) | 0 =OAK (90)", "2:2 1:6 1:19"},
    {"0 | 0 =ELM", "1:0 1:19"},
    {"0 | 120 =ELM (90 x)", "1:3 1:19"},
    {"0 | 150 (179 before)", "1:3 1:19"},  // a hairpin
    {"0 @sa | 100 =ELM 40m (260) | 200 =OAK (100)", "1:3 2:19"},  // right twice
    {"0 | 10 =ELM (340 before)", "1:27 1:19"},
    {"0 | 20 =ELM (340 before)", "1:1 1:19"},
    {"0 | 125 =ELM (70) (160) (235)", "1:3 1:19"},
    {"0 @sa | 125 =ELM (70) (160) (235)", "1:2 1:19"},
    {"0 | 125 =ELM (130) (180) (235 before) @gcc", "1:2 1:19"},
    {"0 | 125 =ELM (130) (180) (235 before) @nt", "1:2 1:19"},
    {"0 @eu | 90 10m =ELM (100) | 0 (90)", "3:19"},
    {"0 @eu lht | 20 turn lht (330 turn) (100) =ELM", "1:27 1:19"},
    {"0 | 354~20 60m (297) | 100 =ELM (180)", "2:2 1:19"},  // that only seems to turn
    {"0 @eu | 0 (90) | 20 (310)", "2:27 1:19"},
    // What is told of a fork, and what of a name
    {"0 | 0 (20) (340)", "1:61 1:19"},
    {"0 = | 0 = (20 type6) (340)", "1:27 1:19"},
    {"0 hwy | 0 hwy (30 ramp) (330 ramp)", "1:61 1:19"},
    {"0 @eu | 0 (340 ramp)", "2:19"},  // past an exit
    {"0 @eu | 0 (20 ramp) (90)", "2:19"},
    {"0 @eu | 0 bf (10 ramp)", "1:26 1:19"},
    {"0 @eu | 0 bf (10)", "1:26 1:19"},
    {"0 @sa | 0 (340 ramp)", "2:19"},
    {"0 | 0 =ELM (45 before)", "1:26 1:19"},
    {"0 | 10 =ELM (340 before) (90 type6)", "1:27 1:19"},
    {"0 | 343 =ELM (34) (287 type6)", "1:26 1:19"},
    {"0 ow fc2 | 0 ow fc2 (340 type6)", "2:19"},
    {"0 | 345~330 (6 reach42)", "1:26 1:19"},  // both ways bend
    {"0 | 322 (83)", "1:7 1:19"},
    {"0 | 332 (73)", "2:19"},  // the street itself is plainly straighter
    {"0 | 42 =ELM (270) (90 x)", "1:1 1:19"},  // slantwise over a crossing
    {"0 | 42 (270) (90 x)", "2:19"},
    {"0 @eu | 0~20 ramp = (90) | 20 hwy =I-5", "1:0 2:19"},
    {"0 | 0 hwy (90)", "2:19"},
    {"0 hwy =ELM =MAIN | 0 (90)", "2:19"},  // he knows that it is MAIN
    {"0 =ELM =MAIN | 0 hwy (90)", "1:0 1:19"},
    {"0 hwy sign:ELM | 20 ramp = (340 hwy) | 20 20m =ELM (170) | 20 =OAK", "1:13 2:0 1:19"},
    {"0 hwy | 20 ramp = (340 hwy) | 20 =ELM", "1:13 2:19"},
    {"0 =ELM | 90 | 90 (90)", "3:19"},
    // U-turns
    {"0 @eu | 170 (90)", "1:3 1:19"},
    {"0 @cn | 170 (90)", "1:3 1:19"},
    {"0 ow | 270 20m ow = (90) | 180 ow (90 x) | 180 ow", "1:4 1:0 2:19"},
    {"0 ow @alt | 270 20m ow = (90) | 180 ow (90 x) | 180 ow", "1:4 3:19"},
    {"0 | 270 15m inner (90) | 180 (90) | 180", "1:4 3:19"},
    {"0 | 270 15m inner (90) | 180 (90)", "1:4 2:19"},
    {"0 @cn | 90 15m inner (270) | 180 (270)", "1:121 2:19"},
    // Highways
    {"0 | 20 ramp (340) | 10 ramp | 0 hwy =I-5 (170 x) | 0 hwy =I-5 (20 ramp) | 20 ramp (340 hwy) | 110 (180)", "1:1 4:13 1:2 1:19"},
    {"0 @cn | 20 ramp (340) | 10 ramp | 0 hwy =G4 (170 x) | 0 hwy =G4 (20 ramp) | 20 ramp (340 hwy) | 110 (180)", "1:27 2:10 2:13 1:2 1:19"},
    {"0 hwy @eu lht | 0 hwy lht 101m (330 ramp) | 0 hwy lht (30 ramp)", "2:26 1:19"},
    {"0 hwy @eu | 0 hwy 101m (330 ramp) | 0 hwy (30 ramp)", "1:27 2:19"},
    {"0 hwy @cn | 0 hwy (330 ramp) (30 ramp)", "1:16 1:19"},
    {"0 hwy @cn @alt | 0 hwy (330 ramp) (30 ramp)", "1:0 1:19"},
    // Ferries and roundabouts
    {"0 | 0 ferry | 40 ferry | 0", "1:50 2:0 1:19"},
    {"0 ferry | 40 ferry | 0", "2:51 1:19"},
    {"0 @cn | 0 ferry | 0 | 0 ferry | 0", "1:50 1:51 1:50 1:51 1:19"},
    {"0 | 45 ring | 0 inner | 315 ring | 0 inner | 0", "1:20 3:21 2:19"},
    {"0 | 20 turn | 45 ring (200 x) | 90", "1:20 2:21 1:19"},
    {"0 @alt | 45 ring | 135 =ELM (270 ring)", "1:20 1:2 1:19"},
    {"0 ramp @eu | 0 ring 20m | 90 (270 ring)", "2:2 1:19"},
    // A turning lane belongs before the turn, and the straight way into a ramp is no maneuver.
    {"0 | 340 turn 40m (20) | 280 =ELM (100 x)", "2:6 1:19"},
    {"0 =ELM @alt | 90 (270) | 90 ramp | 90 hwy | 90 hwy (20 hwy)", "1:2 1:0 2:26 1:19"},
    {"0 @alt | 90 =ELM (270) | 90 ramp | 90 ramp (20 ramp) | 90 hwy", "1:2 2:26 2:19"},
    // China joins what follows closely.
    {"0 @cn | 270 =ELM 94m (90) | 180 (90)", "1:4 2:19"},
    {"0 @cn | 270 =ELM 95m (90) | 180 (90)", "1:6 1:6 1:19"},
    {"0 @cn | 45 =ELM 40m (315) | 110 =OAK (295)", "1:2 2:19"},
    {"0 @cn | 0 54m (20) | 0 (340)", "1:61 2:19"},
    {"0 @cn @alt | 0 54m (20) | 0 (340)", "1:26 1:27 1:19"},
    {"0 @cn | 0 =ELM 54m | 90 =OAK (270)", "2:2 1:19"},
    {"0 @cn | 0 =ELM 55m | 90 =OAK (270)", "1:0 1:2 1:19"},
    {"0 @cn | 30 20m (330) | 0 side", "1:114 2:19"},
  }, turnsOf);
}

TEST(Generator, Names) {
  check({
    {"0 #I-5 =ELM", "[ELM,I-5]"},
    {"0 hwy =ELM =FM1 #I-5", "[I-5,FM1,ELM]"},
    {"0 hwy exit:12 sign:OAK sign:ELM | 20 ramp = (340 hwy) | 110 =ELM (180)", "[MAIN,12][ELM,OAK,12][ELM]"},
    {"0 hwy | 20 ramp = (340 hwy) | 110 =ELM (180)", "[MAIN][ELM][ELM]"},
    {"0 ramp | 0 hwy =I-5 exit:8 (170 x) | 20 ramp (340 hwy)", "[I-5,8][8]"},
    {"0 | 90 =ELM =MAIN (270) | 0 (90)", "[MAIN][MAIN,ELM][MAIN]"},
    {"0 | 45 ring = | 0 ring = (90) | 315 ring = (90 x) | 270 ring = (90) | 270 =ELM", "[MAIN][ ,3][ELM]"},
    {"0 @alt | 45 ring = | 0 ring = (90) | 0 =ELM", "[MAIN,2][ ][ELM]"},
    {"0 @cn | 45 ring = | 0 ring = (90) | 0 =ELM", "[MAIN][无名路,2][ELM]"},
    {"0 @cn side =人民路 =长江大桥 | 90 ramp = (270)", "[人民路辅路,长江大桥][匝道]"},
    {"0 @cn hwy =沪宁高速 =京沪高速 #G2 | 0 hwy =京沪高速", "[京沪高速,G2]"},
  }, listsOf<&Segment::names>);
}

TEST(Generator, ChineseSignsSayWhereTheyLead) {
  check({
    {"0 @cn sign:北京出口 sign:G4 | 20 ramp (340) | 20 hwy =G4 (170 x)", "[G4入口,北京入口][][]"},
    {"0 @cn hwy sign:北京方向 sign:EXIT5 exit:5 | 20 ramp (340 hwy) | 110 (180)", "[北京出口,EXIT5,5][][]"},
    {"0 @cn hwy | 0 hwy sign:北京 | 20 ramp (340 hwy) | 110 (180)", "[北京出口][][]"},
    {"0 @cn hwy | 0 hwy sign:北京 | 0 hwy | 20 ramp (340 hwy) | 110 (180)", "[][][]"},
  }, listsOf<&Segment::signs>);
}

TEST(Generator, TightTurns) {
  check({
    {"0 | 90 =ELM limit50 194m (270) | 0 (90)", "tight"},
    {"0 | 90 =ELM limit50 195m (270) | 0 (90)", ""},
    {"0 | 90 =ELM limit2 14m (270) | 180 =OAK (90)", "tight"},
    {"0 @cn | 90 =ELM limit72 280m (270) | 0 (90)", "tight"},
    {"0 @cn | 90 =ELM limit36 150m (270) | 0 (90)", ""},
    {"0 @cn | 90 =ELM 20m (270)", ""},
  }, [](const Segments& segments) { return std::string(segments[0].segmentFlags.tightTurn ? "tight" : ""); });
}

TEST(Generator, IconsOfRoundabouts) {
  check({
    {"0 @cn | 45 ring | 67", "3"},
    {"0 @cn | 45 ring | 68", "2"},
    {"0 @cn | 315 ring lht | 225", "1"},
  }, [](const Segments& segments) { return std::to_string(segments[1].turnIcon); });
}

TEST(Generator, SideOfTheDestination) {
  // The road ends at latitude 90, with the even numbers on its left.
  const struct { const char* scene; RUVADAV_ADDRESS address; int type; } cases[] = {
    {"0", {90, 20, "12B"}, TURN_DESTINATION_LEFT},
    {"0", {90, -20, "A-1023"}, TURN_DESTINATION_RIGHT},
    {"0 @alt", {90, 20, "12"}, TURN_DESTINATION_RIGHT},
    {"0", {90, -20}, TURN_DESTINATION_LEFT},
    {"0", {90, -4}, TURN_DESTINATION},
    {"0 | 90 1m", {120, 20}, TURN_DESTINATION_RIGHT},  // at the corner
    {"0", {.latitude = 90, .longitude = -20, .addressKind = 2}, TURN_DESTINATION},
    {"0 @cn", {90, -8}, TURN_DESTINATION},
    {"0 @cn", {90, -10}, TURN_DESTINATION_LEFT},
    {"0 @cn", {90, 10}, TURN_DESTINATION_RIGHT},
  };
  for (const auto& [text, address, type] : cases) {
    for (const bool atBend : {false, true}) {  // there the way's last piece is cut to nothing
      Scene scene(text);
      scene.edges[0].leftAddressParity = Edge::Even;
      scene.edges[0].rightAddressParity = Edge::Odd;
      if (atBend) scene.edges[0].points.push_back(RUVADAV_POINT(scene.edges[0].points.back()));
      scene.guide(&address);
      EXPECT_EQ(scene.segments.back().turnType, type) << text << " " << address.longitude;
    }
  }
}
// clang-format on

TEST(Generator, ATurningLaneThatBendsGivesItsStraightStartAway) {
  Scene scene("0 | 340~280 turn 60m (20) | 270 =ELM (100 x)");
  scene.guide();
  EXPECT_EQ(turnsOf(scene.segments), "1:6 2:19");
  EXPECT_EQ(scene.edges[0].points.size(), 3u);
  EXPECT_EQ(scene.edges[0].points.back(), scene.edges[1].points.front());
}

TEST(Generator, InChinaLongLinksAreRoadsAndShortRampsAreLinks) {
  const std::pair<const char*, RoadClass> cases[] = {
      {"0 @cn | 30 turn 60m | 60 turn 51m | 150 =ELM", ROAD_CLASS_LOCAL},
      {"0 @cn | 30 turn 60m | 60 turn 50m | 150 =ELM", ROAD_CLASS_JUNCTION},
      {"0 @cn | 30 turn 60m | 60 turn 51m | 150", ROAD_CLASS_JUNCTION},  // for a U-turn
      {"0 @cn | 0 | 30 ramp 59m | 90", ROAD_CLASS_JUNCTION},
      {"0 @cn | 0 | 30 ramp 60m | 90", ROAD_CLASS_RAMP}};
  for (const auto& [text, roadClass] : cases) {
    Scene scene(text);
    scene.guide();
    EXPECT_EQ(scene.edges[2].roadClass, roadClass) << text;
  }
}

TEST(Generator, TheSuffixOfASignIsSpokenToo) {
  Scene scene("0 @cn @alt hwy sign:北京 | 20 ramp (340 hwy) | 110 (180)");
  scene.edges[0].signs[0].parts = {"bei3 jing1:PYT"};
  scene.guide();
  EXPECT_EQ(scene.segments[0].signs.at(0).parts[0], "bei3 jing1 chu1 kou3:PYT");
}

TEST(Generator, RampTransitionFollowsRampsToTheirFork) {
  Scene scene("0 ramp > 0 ramp | 10 ramp (340) | 20 ramp | 20");
  LocalDataLogic logic = scene.start();
  TemplateRampTransition(Junction(logic));
  EXPECT_EQ(turnsOf(scene.segments), "2:27 2:0");
}

TEST(Generator, RefusesWithoutContextAndWhenAborted) {
  Scene scene("0 | 90");
  RuvadavProxy proxy(scene.abortFlag);
  EXPECT_EQ(proxy.GenerateGuidance(scene.edges, scene.segments, nullptr, nullptr, 0), -10);
  proxy.Abort();
  EXPECT_EQ(scene.guide(), -18);
  EXPECT_TRUE(scene.segments.empty());
}

std::string randomScene(std::mt19937& random) {
  const auto one = [&](std::initializer_list<const char*> words) {
    return std::string(words.begin()[random() % words.size()]) + ' ';
  };
  const auto kind = [&] {
    return one(
        {"street", "street", "hwy", "ramp", "ramp", "ring", "turn", "inner", "side", "ferry"});
  };
  std::string text;
  unsigned heading = 0;
  const auto swing = [&] {
    return std::to_string((heading += random() % 2 ? 340 + random() % 40 : random() % 360) % 360);
  };
  for (int count = 1 + random() % 7; count-- > 0;) {
    const std::string separator = text.empty() ? "" : "| " + one({"fc0", "fc0", "bf"});
    text += separator + swing() + '~';
    text += swing() + ' ' + kind() + one({"0m", "8m", "25m", "150m"}) +
            one({"=", "=MAIN", "=ELM"}) + one({"ow", "fc3", "lht", "exit:1"});
    for (int fans = random() % 4; fans-- > 0;) {
      text += '(' + one({"10", "40", "90", "180", "270", "340"}) + kind() +
              one({"x)", "before)", "p1)"});
    }
  }
  return text;
}

// No rule may read beyond the route or a shape, lose an edge, or leave a segment without a name.
TEST(Generator, AnyRouteIsCoveredOnce) {
  std::mt19937 random(1);
  for (int round = 0; round < 6000; ++round) {
    const std::string text = randomScene(random);
    Scene scene(text);
    scene.context = {round % 6, round / 6 % 2};
    scene.mode = round / 12 % 3;
    if (round % 7 == 0) scene.edges.back().points.resize(round % 2);
    const RUVADAV_ADDRESS address;
    ASSERT_EQ(scene.guide(&address), 1);
    int next = 0, metres = 0;
    for (const Segment& segment : scene.segments) {
      ASSERT_TRUE(segment.firstEdge == next && segment.edgeCount > 0 && !segment.names.empty())
          << text;
      next = segment.endEdge();
      metres += static_cast<int>(segment.length);
    }
    for (const Edge& edge : scene.edges) metres -= edge.length;
    ASSERT_EQ(std::pair(next, metres), std::pair(static_cast<int>(scene.edges.size()), 0)) << text;
  }
}

}  // namespace
}  // namespace ruvadav
