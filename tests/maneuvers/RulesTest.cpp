// Each rule on a scene in which it applies. Where a scene says {this/that}, the rule must no longer
// apply with "that", which lies just beyond one of its limits.
#include <gtest/gtest.h>

#include "Scene.h"
#include "maneuvers/markets/Markets.h"

namespace ruvadav {
namespace {

constexpr int untouched = -1;

struct Case {
  Rule* rule;
  const char* scene;
  int result;
  int turnType = untouched;
};

// With "that" in the one place given and "this" in all others; empty when there is no such place.
std::string variant(std::string scene, int place) {
  int count = 0;
  for (size_t open; (open = scene.find('{')) != std::string::npos; ++count) {
    const size_t slash = scene.find('/', open), close = scene.find('}', open);
    const size_t from = count == place ? slash : open, to = count == place ? close : slash;
    scene.replace(open, close + 1 - open, scene.substr(from + 1, to - from - 1));
  }
  return place < count ? scene : "";
}

std::pair<int, int> outcome(Rule* rule, const std::string& text) {
  Scene scene(text);
  LocalDataLogic logic = scene.start();
  scene.segments.back().turnType = untouched;
  const int result = rule(Junction(logic));
  return {result, scene.segments.back().turnType};
}

void check(std::initializer_list<Case> cases) {
  for (const Case& each : cases) {
    EXPECT_EQ(outcome(each.rule, variant(each.scene, -1)), std::pair(each.result, each.turnType))
        << each.scene;
    std::string miss;
    for (int place = 0; !(miss = variant(each.scene, place)).empty(); ++place) {
      EXPECT_EQ(outcome(each.rule, miss), std::pair(0, untouched)) << miss << " of " << each.scene;
    }
  }
}

// clang-format off
TEST(Rules, Continue) {
  check({
    {TEMPLATE_CONTINUE_BREAK_0, "0 {fc0/fc1} > {45/46} hwy {=ELM/=MAIN} ({45/44})", breaks},
    {TEMPLATE_CONTINUE_BREAK_1, "0 ramp = > {16/17} ramp {=/=ELM} (90) ({270/100} x) | 0 {hwy/art}", breaks},
    {TEMPLATE_CONTINUE_BREAK_2, "0 {/@alt} > {37/38} {=ELM/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_BREAK_2, "0 turn > {344/343} =ELM", goesOn},
    {TEMPLATE_CONTINUE_BREAK_2, "0 =ELM | 90 > 90 {=OAK/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_BREAK_3, "0 > 30 inner =ELM | {35/36} {=ELM/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_BREAK_4, "0 {10m/9m} > {60/61} ramp | 60 ramp | 60 {hwy/art}", breaks},
    {TEMPLATE_CONTINUE_0, "0 > {150/151} (90 {minor/street})", goesOn},
    {TEMPLATE_CONTINUE_1, "0 > 40 {24m/23m} (70) ({270/290}) | 90 =ELM", goesOn},
    {TEMPLATE_CONTINUE_2, "0 > {31/32} ({45/44})", goesOn},
    {TEMPLATE_CONTINUE_3, "0 {/ow} > {60/61} ow (300 x {before/after})", goesOn},
    {TEMPLATE_CONTINUE_4, "0 ow > {70/80} ({135/134} x before)", goesOn},
    {TEMPLATE_CONTINUE_5, "0 > 20 {/bf} ({40/39})", goesOn},
    {TEMPLATE_CONTINUE_5_1, "0 > {50/51} ({120/119} {x/p0})", goesOn},
    {TEMPLATE_CONTINUE_6, "0 > {35/36}~41 {45m/44m} (20 {x/p0})", goesOn},
    {TEMPLATE_CONTINUE_7, "0 > {45/46} ({75/74}) (180) (200)", goesOn},
    {TEMPLATE_CONTINUE_7, "0 | 0 inner > {5/6} (90) (180) (270)", goesOn},
    {TEMPLATE_CONTINUE_8, "0 > {16/17} ({26/25} {p0/p1})", goesOn},
    {TEMPLATE_CONTINUE_9, "0 > 40 (60) ({260/270}) (180) {=MAIN/=ELM}", goesOn},
    {TEMPLATE_CONTINUE_10, "0 > 0 ({45/46} ramp) ({300/301})", goesOn},
    {TEMPLATE_CONTINUE_11, "0 > 0 {/ow} ({300/299} {p0/p1})", goesOn},
    {TEMPLATE_CONTINUE_11, "0 > 0 {=MAIN/=ELM} (340) {/(20)}", goesOn},
    {TEMPLATE_CONTINUE_12, "{0/1}~45 > 45~90 ({90/89}) {=MAIN/=ELM}", goesOn},
    {TEMPLATE_CONTINUE_14, "{15/16}~0 > 0 ({25/26}) (340)", breaks},
    {TEMPLATE_CONTINUE_15, "0 > {11/15} ({27/26}) {=MAIN/=ELM}", goesOn},
    {TEMPLATE_CONTINUE_16, "0 > {150/151} {fc2/fc1} (240 {nameless/after})", goesOn},
    {TEMPLATE_CONTINUE_17, "0 > 25 (75) ({260/261})", goesOn},
    {TEMPLATE_CONTINUE_18, "0 > {60/61} inner | {45/46} inner | {30/31}", 3},
    {TEMPLATE_CONTINUE_19, "0 > {26/27} ({75/74})", goesOn},
    {TEMPLATE_CONTINUE_20, "0 > {57/63} {=MAIN/=ELM}", goesOn},
  });
}

TEST(Rules, ATurnThatStartsStraightIsATurn) {
  for (const int heading : {60, 61}) {
    Scene scene("0 > " + std::to_string(heading) + " (60) (270) (180)");
    scene.edges[1].points[1] = {200, 0};  // its first metres lead on
    LocalDataLogic logic = scene.start();
    EXPECT_EQ(TEMPLATE_CONTINUE_9(Junction(logic)), heading == 60 ? goesOn : 0);
  }
}

TEST(Rules, Complex) {
  check({
    {TEMPLATE_TURN_COMPLEX_0, "0 | 0 | {20/88}~90 inner > 90 (90) (180) (270)", breaks, TURN_RIGHT},
    {TEMPLATE_TURN_COMPLEX_1, "0 > 80~{20/21} {side/street} ({305/306}) (90) (180)", breaks},
  });
}

TEST(Rules, TurnRight) {
  check({
    {TEMPLATE_TURN_RIGHT_0, "0 > 90 {20m/19m} (270) ({180/80})", 1},
    {TEMPLATE_TURN_RIGHT_1, "0 > 90 ({295/296})", 1},
    {TEMPLATE_TURN_RIGHT_2, "0 > 90 ({136/135} {after/before})", 1},
    {TEMPLATE_TURN_RIGHT_3, "0 > 30 turn {190m/191m} ({300/299}) | 136 {street/ring}", 2, TURN_SHARP_RIGHT},
    {TEMPLATE_TURN_RIGHT_4, "0 > 30~{38/37} 40m (330 {p0/x}) | 50 =ELM (90 x)", 2, TURN_RIGHT},
    {TEMPLATE_TURN_RIGHT_4, "0 > 20~40 {80m/81m} (330) | 90 =ELM (90 x)", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_0, "0 > {25/24} {/bf} (335)", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_1, "0 > 90 {25m/26m} (270) | {25/26}", 2, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_1, "0 > 90 4m (270) | 90 5m | {27/28} 40m", 3, TURN_KEEP_RIGHT},
  });
}

TEST(Rules, TurnLeft) {
  check({
    {TEMPLATE_TURN_LEFT_0, "0 > 270 (90) ({180/280})", 1},
    {TEMPLATE_TURN_LEFT_1, "0 > 270 ({135/136} {p0/x})", 1},
    {TEMPLATE_TURN_LEFT_3, "0 > {310/311} inner (50 {before/after}) | {300/301}", 2},
    {TEMPLATE_TURN_LEFT_4, "0 > {344/345} inner {50m/51m} (300) (90) | {245/244}", 2},
    {TEMPLATE_TURN_LEFT_5, "0 > 330 inner | 300 inner | {234/179}", 3, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_5, "0 > 330 turn {120m/121m} | 234", 2, TURN_LEFT},
    {TEMPLATE_TURN_SLIGHT_LEFT_0, "0 > {335/336} ({25/60})", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_TURN_SLIGHT_LEFT_1, "0 > 270 {18m/19m} | {335/334}", 2, TURN_SLIGHT_LEFT},
    {TEMPLATE_TURN_SLIGHT_LEFT_1, "0 > {315/316} 9m | 0", 2, TURN_KEEP_LEFT},
  });
}

TEST(Rules, UTurn) {
  check({
    {TEMPLATE_U_TURN_0, "90 | 0 > {180/170}", 1},
    {TEMPLATE_U_TURN_0, "90 | 0~90 > {270~180/180~270}", 1},
    {TEMPLATE_U_TURN_0, "0 40m > 180 {=MAIN/=ELM}", 1},
    {TEMPLATE_U_TURN_1, "0 > {270/90} inner 15m | 180 {=MAIN/=ELM} (90)", 2},
    {TEMPLATE_U_TURN_1, "0 lht > {90/270} inner 15m | 180", 2},
    {TEMPLATE_U_TURN_2, "0 ow > 270 ow {50m/51m} =ELM | {180/200} (90)", 2, TURN_U_TURN},
    {TEMPLATE_U_TURN_2, "0 ow > 270 ow 20m | 197 =ELM (90 {x/p0})", 2, TURN_SHARP_LEFT},
    {TEMPLATE_U_TURN_2, "0 ow > 270 ow 20m | 180 =ELM (90 {x/p0})", 2, TURN_U_TURN},
    {TEMPLATE_U_TURN_3, "0 > 0 ow 60m | 120 60m {=MAIN/=ELM} | {240/230} 60m | 180", 4},
    {TEMPLATE_U_TURN_5, "0 ow > {132/131}~145 {ow/street}", 1},
  });
}

TEST(Rules, Fork) {
  check({
    {TEMPLATE_LEFT_FORK_0, "0 > 0 ({335/334} {p0/marked})", breaks},
    {TEMPLATE_LEFT_FORK_0, "0 fc4 > {25/26} fc4 (340)", goesOn},
    {TEMPLATE_RIGHT_FORK_0, "0 > 0 ({15/26})", breaks},
    {TEMPLATE_RIGHT_FORK_0, "0 > 0 ({25/26})", goesOn},
    {TEMPLATE_RIGHT_FORK_0, "0 > 0 =ELM ({25/26})", breaks},
    {TEMPLATE_FORK_1, "0 > {45/46} (30) ({315/314})", breaks, TURN_KEEP_MIDDLE},
    {TEMPLATE_FORK_2, "0~45 > 45~90 {bf/street} ({285/284})", breaks, TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_3, "0 > 10 ({40/41} {before/after})", breaks, TURN_KEEP_LEFT},
    {TEMPLATE_FORK_4, "0 > 0 {=/=MAIN} ({315/314})", breaks, TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_5, "0 > 20 ramp ({350/351}) ({70/69})", breaks, TURN_SLIGHT_RIGHT},
    {TEMPLATE_FORK_6, "0 > 16 (340 {after/nameless}) ({70/69}) (180)", breaks, TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_7, "0 > 0 (20 {both/before})", breaks, TURN_KEEP_LEFT},
  });
}

TEST(Rules, HighwayEnter) {
  check({
    {TEMPLATE_LOCAL2RAMP_0, "0 {street/hwy} > 30 ramp ({346/347})", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_LOCAL2RAMP_0, "0 > 350 ramp (20 ramp {p0/x})", 1, TURN_KEEP_LEFT},
    {TEMPLATE_LOCAL2RAMP_1, "0 | 10 inner > {30/31} ramp (90) (180) (270 x)", 1},
    {TEMPLATE_RAMP2HIGHWAY_0, "0 ramp > {50/51} ramp (90 {x/p0}) | {105/106} {hwy/art}", 2},
  });
}

TEST(Rules, HighwayContinue) {
  check({
    {TEMPLATE_HIGHWAY_HOV_ENTER_0, "0 hwy > 0 hwy {hov/fc0} (10 hwy before) | 0 hwy =ELM (170 x)", breaks, TURN_KEEP_LEFT},
    {TEMPLATE_HIGHWAY_HOV_ENTER_0, "0 hwy {/hov} > 0 hwy hov (10 hwy before) | 0 hwy (170 x)", goesOn},
    {TEMPLATE_HIGHWAY_BREAK_0, "0 hwy > 0 hwy ({45/46} ramp) (340 {ramp/hwy})", breaks},
    {TEMPLATE_HIGHWAY_BREAK_1, "0 hwy > 0 hwy {100m/101m} (20 ramp) | 0 hwy ({340/20} ramp)", 2, TURN_KEEP_MIDDLE},
    {TEMPLATE_HIGHWAY_BREAK_2, "0 hwy > 0 hwy ({315/314} hwy)", 1, TURN_KEEP_RIGHT},
    {TEMPLATE_HIGHWAY_BREAK_2, "0 hwy > 0 hwy =ELM (20 {hwy/ramp})", 1, TURN_HIGHWAY_LEFT},
    {TEMPLATE_HIGHWAY_BREAK_NT_0, "0 hwy {@eu/@sa} > 0 hwy {bf/fc0} (60 ramp)", 1, TURN_KEEP_LEFT},
    {TEMPLATE_HIGHWAY_CONTINUE_0, "0 hwy > {45/46} hwy {=MAIN/=ELM}", goesOn},
    {TEMPLATE_HIGHWAY_CONTINUE_1, "0 hwy > 0 hwy {/lht} ({45/46} ramp)", goesOn},
    {TEMPLATE_HIGHWAY_CONTINUE_1, "0 hwy lanes4 > 0 hwy lanes3 lht ({315/314} ramp lanes2 numbered)", breaks},
    {TEMPLATE_HIGHWAY_CONTINUE_2, "0 hwy > 0 hwy (325 ramp {p0/x})", breaks},
    {TEMPLATE_HIGHWAY_CONTINUE_2, "0 hwy > 0 hwy ({315/314} ramp)", goesOn},
    {TEMPLATE_HIGHWAY_CONTINUE_4, "0 hwy > 0 hwy (20 {ramp/hwy}) ({315/316} ramp)", goesOn},
  });
}

TEST(Rules, HighwayTransition) {
  check({
    {TEMPLATE_HIGHWAY_TRANSITION_0, "0 hwy #I-5 > 0 hwy {#I-80/#I-5} ({316/315})", 1, TURN_HIGHWAY_RIGHT},
    {TEMPLATE_HIGHWAY_TRANSITION_1, "0 hwy > 350 ramp (10 hwy) | 340 ramp | 330 hwy (170 {x/p0})", 3, TURN_HIGHWAY_RAMP_LEFT},
    {TEMPLATE_HIGHWAY_TRANSITION_2, "0 hwy > 10 ramp (350 hwy) | 20 ramp | {80/81} hwy", 1, TURN_HIGHWAY_RAMP_RIGHT},
  });
}

TEST(Rules, HighwayExit) {
  check({
    {TEMPLATE_HIGHWAY2LOCAL_0, "0 hwy > 64 {street/ramp} (320 hwy)", 1, TURN_EXIT_RIGHT},
    {TEMPLATE_HIGHWAY2LOCAL_0, "0 hwy > 295 (40 {hwy/x})", 1, TURN_LEFT},
    {TEMPLATE_HIGHWAY2RAMP_0, "0 hwy > {60/61} ramp ({301/300} hwy) | 60 {art/hwy}", 1, TURN_EXIT_RIGHT},
    {TEMPLATE_HIGHWAY2RAMP_1, "0 hwy > 350 ramp (10 hwy) ({50/310})", 1, TURN_EXIT_LEFT},
    {TEMPLATE_HIGHWAY2RAMP_2, "0 hwy > 20~90 ramp {99m/100m} (340 hwy)", 1, TURN_RIGHT},
    {TEMPLATE_RAMP2LOCAL_0, "0 ramp > {299/300}", 1, TURN_LEFT},
    {TEMPLATE_RAMP2LOCAL_1, "0 ramp > {60/61} {=MAIN/=ELM} ({90/89})", 1},
    {TEMPLATE_RAMP2LOCAL_2, "0 ramp > {45/46} inner | {45/44}", 1, TURN_RIGHT},
    {TEMPLATE_RAMP2LOCAL_3, "0 ramp > 40 turn | {85/86}", 2, TURN_RIGHT},
    {TEMPLATE_RAMP2LOCAL_4, "0 ramp > {16/17} (30 turn) | 16 {=ELM/=MAIN} (90) (270)", 1, TURN_CONTINUE},
    {TEMPLATE_RAMP2LOCAL_5, "0 ramp > {270/269} inner | {240/239}", 1, TURN_LEFT},
    {TEMPLATE_RAMP2RAMP_0, "0 ramp > {90/91} ramp ({55/56})", breaks, TURN_KEEP_LEFT},
    {TEMPLATE_RAMP2RAMP_TA_01, "0 ramp {@sa/@eu} > 20 ramp {120m/121m} (330) | 90 (180 {x/p0})", 2, TURN_RIGHT},
    {TEMPLATE_RAMP2RAMP_TA_01, "0 ramp > 340 ramp (30) | {270/90} (180 x)", 2, TURN_LEFT},
  });
}

TEST(Rules, RoundAbout) {
  check({
    {TEMPLATE_ROUNDABOUT_U_TURN_0, "0 > 45 ring 25m | 270 ring {25m/26m} | {200/201}", 3, TURN_U_TURN},
    {TEMPLATE_ROUNDABOUT_0, "0 > {45/46} ring 20m | 350 ring {20m/21m} {/(90)} | {25/26}", 3},
  });
}

TEST(Rules, SideRoad) {
  check({
    {TEPLATE_F2Z_0, "0 side {54m/53m} > 320 20m ({40/56}) | {30/31}", 2, TURN_SIDE_TO_MAIN_LEFT},
    {TEPLATE_F2Z_1, "0 side > {10/9} inner | 10 inner | 0 {street/side}", 3, TURN_SIDE_TO_MAIN_RIGHT},
    {TEMPLATE_Z2F_0, "0 > 40 20m ({320/300}) | 0 {side/street}", 2, TURN_MAIN_TO_SIDE_RIGHT},
    {TEMPLATE_Z2F_1, "0 > 330 side {20m/19m} (30)", 1, TURN_MAIN_TO_SIDE_LEFT},
  });
}

TEST(Rules, TA) {
  check({
    {TEMPLATE_CONTINUE_TA_0, "0 > 0 ({90/91} turn {after/before}) | {60/61}", goesOn},
    {TEMPLATE_CONTINUE_TA_1, "0 > 0 fc1 =ELM ({20/19} {p0/p1})", goesOn},
    {TEMPLATE_CONTINUE_TA_2, "0 > {16/17} ({300/299} turn)", goesOn},
    {TEMPLATE_CONTINUE_TA_3, "0 > 0 (330 {turn/street}) ({45/44} {nameless/after})", goesOn},
    {TEMPLATE_CONTINUE_TA_4, "{0/15}~30 > 30~70 ({345/346})", goesOn},
    {TEMPLATE_TURN_LEFT_TA_0, "0 > 330 turn ({60/61}) | {270/269}", 2, TURN_LEFT},
    {TEMPLATE_TURN_LEFT_TA_1, "0 > 350~210 {180m/181m} (10)", 1, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_TA_1, "0 > 350~{300/301} 150m (10)", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_TURN_LEFT_TA_1, "0 > 350~240 ({10/40}) | 240 art", 2, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_TA_1, "0 > 350~240 ({10/40}) | 330 art (180)", 1, TURN_LEFT},
    {TEMPLATE_TURN_LEFT_TA_2, "0 > {315/314} inner (45 before) | {244/209}", 2, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_TA_3, "0 > 270 {30m/31m} (90) | 250 =ELM (90 {p0/x})", 2, TURN_LEFT},
  });
}

TEST(Rules, GCC) {
  check({
    {TEMPLATE_TURN_RIGHT_NT_0, "0 > {139/140} (230 {before/after}) (150) (180)", 1, TURN_RIGHT},
    {TEMPLATE_TURN_RIGHT_GCC_0, "0 > {60/61} turn {180m/181m} (300) (100) | {140/141}", 2, TURN_RIGHT},
    {TEMPLATE_TURN_LEFT_GCC_0, "0 > {300/299} inner {50m/51m} (60) (270) | 230 {street/ring}", 2, TURN_LEFT},
    {TEMPLATE_CONTINUE_GCC_0, "0 ramp > {16/17} ({76/75}) (270)", goesOn},
    {TEMPLATE_FORK_GCC_0, "0 > {45/46} {bf/fc0} (181)", TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_GCC_1, "0 > 0 ({16/17} {street/side})", TURN_KEEP_LEFT},
    {TEMPLATE_U_TURN_GCC_0, "0 ow > 270~{195/196} {ow/street} ({125/126})", 1},
    {TEMPLATE_U_TURN_GCC_1, "0 | 300 ow {32m/33m} > 240 ow 30m | {195/196} {=MAIN/=ELM}", 2},
  });
}

TEST(Rules, SA) {
  check({
    {TEMPLATE_CONTINUE_SA_0, "0 > {16/15}~0 {=MAIN/=ELM} (80) (260)", goesOn},
    {TEMPLATE_CONTINUE_SA_1, "{300/330}~0 > 0 ({90/89})", goesOn},
    {TEMPLATE_CONTINUE_SA_2, "0 > 0 fc1 (330 nameless {reach10/reach9})", goesOn},
    {TEMPLATE_CONTINUE_SA_3, "0 > {45/46} {fc1/fc0} (330 {type6/type5})", goesOn},
    {TEMPLATE_CONTINUE_SA_4, "0 ramp > {110/109} {=ELM/=MAIN} (180 x)", goesOn},
    {TEMPLATE_CONTINUE_SA_5, "0 inner > {60/61} ({10/9})", goesOn},
    {TEMPLATE_CONTINUE_SA_6, "0 > {35/36} ({45/44}) (180) (270)", goesOn},
    {TEMPLATE_TURN_RIGHT_SA_1, "0 > 45 {45m/46m} (315) | {105/106} art", 2},
    {TEMPLATE_TURN_RIGHT_SA_2, "0~{10/9} {50m/51m} (180 x) > 90 (270)", 1},
    {TEMPLATE_TURN_RIGHT_SA_3, "0 > 90 {50m/51m} (270) | {135/134} (90)", 2},
    {TEMPLATE_TURN_LEFT_SA_0, "0 > 300 inner {30m/31m} {bf/fc0} (60) | {270/269}", 2, TURN_LEFT},
    {TEMPLATE_FORK_SA_1, "0 > 0 ({25/26}) ({315/316} turn)", breaks, TURN_KEEP_LEFT},
    {TEMPLATE_FORK_SA_2, "0 > 0 (340) ({80/79})", breaks, TURN_KEEP_RIGHT},
    {TEMPLATE_U_TURN_SA_0, "0 > 300~{210/211} | {199/200} art", 2, TURN_U_TURN},
    {TEMPLATE_U_TURN_SA_1, "0 > {300/299}~240 | {209/210} art =ELM", 2, TURN_SHARP_LEFT},
    {TEMPLATE_COMPLEX_SA_0, "0 > {130/131} ({60/59}) (180) (230)", 1, TURN_RIGHT},
  });
}

TEST(Rules, EUTurns) {
  check({
    {TEMPLATE_TURN_SLIGHT_RIGHT_EU_0, "0 {10m/11m} > {20/21}~50 (330)", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_RIGHT_EU_1, "0 > 30~60 ow {50m/51m} (330) | {170/171}", 2},
    {TEMPLATE_TURN_RIGHT_EU_2, "0 > 100 {10m/11m} (260) | {40/24} (90)", 2, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_RIGHT_EU_2, "0 > 60 10m (300) | {135/134} (90)", 2, TURN_SHARP_RIGHT},
    {TEMPLATE_TURN_RIGHT_EU_3, "0 ow > {64/39} ow (300 marked) (100 {marked/p0})", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_RIGHT_EU_4, "0 > {45/44} inner (315) (90 {x/p0}) | 60 inner | {125/126}", 2, TURN_RIGHT},
    {TEMPLATE_TURN_RIGHT_EU_5, "0 ow > 90 ow {bf/fc0} ({300/301}) (90)", 1, TURN_RIGHT},
    {TEMPLATE_TURN_LEFT_EU_1, "0 > 320 inner 50m | 320 inner {50m/51m} | {300/301}", 3, TURN_LEFT},
    {TEMPLATE_TURN_LEFT_EU_2, "0 > 270 10m =ELM (90) | 330 {=OAK/=MAIN} (90)", 2, TURN_SLIGHT_LEFT},
    {TEMPLATE_TURN_LEFT_EU_2, "0 > 270 10m =ELM (90) | {170/140} =OAK (90)", 2, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_EU_3, "0 > 270 10m ow (90 x) | {210/209} ({45/46})", 2, TURN_SHARP_LEFT},
    {TEMPLATE_TURN_LEFT_EU_4, "0 > 330 turn ow ({66/67}) | {240/239} (90) (270)", 2, TURN_LEFT},
    {TEMPLATE_TURN_LEFT_EU_5, "0 > {315/314} {25m/26m} (45 x) (270 {p0/x}) | 270", 2, TURN_LEFT},
    {TEMPLATE_U_TURN_EU_1, "0 > 340 ow ({45/46}) | {189/191} {=MAIN/=ELM}", 2},
    {TEMPLATE_U_TURN_EU_2, "0 ow > {146/145} ow (90)", 1, TURN_U_TURN},
    {TEMPLATE_U_TURN_EU_2, "0 > 170 {(90)/}", 1, TURN_SHARP_RIGHT},
    {TEMPLATE_U_TURN_EU_2, "0 > 200 =ELM {(90)/}", 1, TURN_SHARP_LEFT},
    {TEMPLATE_U_TURN_EU_3, "0 > 320 20m (40) | 230 {20m/21m} = (90) (270) | 180 {=MAIN/=ELM}", 3, TURN_U_TURN},
    {TEMPLATE_U_TURN_EU_4, "0 ow > 90 {25m/26m} (270) | 180 {ow/street} {=MAIN/=ELM}", 2, TURN_U_TURN},
  });
}

TEST(Rules, EUHighways) {
  check({
    {TEMPLATE_LOCAL2RAMP_EU_0, "0 > 340 ramp {=ELM/=MAIN} (20 ramp)", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_LOCAL2RAMP_EU_1, "0 > 10 ramp (340 {ramp/street}) ({45/44})", 1, TURN_CONTINUE},
    {TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_1, "0 hwy > 0 hwy ({45/46} {ramp/hwy})", breaks},
    {TEMPLATE_HIGHWAY_CONTINUE_LEFTDRIVE_2, "0 hwy > 0 hwy ({315/314} ramp)", goesOn},
    {TEMPLATE_ROUNDABOUT_EU_0, "0 {ramp/street} > 30~{40/41} ring {25m/26m} | 90", 1},
  });
}

TEST(Rules, EUContinue) {
  check({
    {TEMPLATE_FORK_EU_1, "0 > 30 ({300/350})", TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_EU_2, "0 > 0 {=ELM/=MAIN} (25)", TURN_KEEP_LEFT},
    {TEMPLATE_FORK_EU_3, "0 > 0 ({315/314} {street/side}) ({60/59})", TURN_KEEP_RIGHT},
    {TEMPLATE_FORK_EU_5, "0 > 0 ({30/330} x) ({75/76})", TURN_KEEP_LEFT},
    {TEMPLATE_CONTINUE_EU_GRC, "0 > 20 inner {50m/51m} ({344/343}) (75) | {45/46}", 2},
    {TEMPLATE_CONTINUE_EU_DEU, "0 > 90 {10m/11m} (180) | 0 {=MAIN/=ELM} (90)", 2},
    {TEMPLATE_CONTINUE_EU_BEL_0, "0 > {70/71} ow ({150/149}) (90 x)", 1},
    {TEMPLATE_CONTINUE_EU_BEL_1, "0 ow {lanes2/lanes1} > 0 ow inner 25m ({35/36} turn) (90) (270)", 1},
    {TEMPLATE_CONTINUE_4_1, "0 ow > {45/46} {/ow} (90) (180) (270)", goesOn},
    {TEMPLATE_CONTINUE_4_2, "0 | 330 inner > {30/31}", goesOn},
    {TEMPLATE_CONTINUE_4_3, "0 > {15/16} (340 {inner/street}) (90) (270)", goesOn},
    {TEMPLATE_CONTINUE_4_4, "0 > 0 ({110/109} {p0/p1})", goesOn},
    {TEMPLATE_CONTINUE_EU_0, "0 > 10~70 ({65/64})", goesOn},
    {TEMPLATE_CONTINUE_GB_0, "0 > 0~{60/61} ({270/269} turn)", goesOn},
    {TEMPLATE_CONTINUE_GB_1, "0 > {15/14} turn ({300/299} turn) (100)", breaks},
  });
}

TEST(Rules, CHNTurns) {
  check({
    {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_0, "0 > {60/61} {street/turn} (300)", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_2, "0 > {45/44} 20m (340 {nameless/before}) | {25/26}", 2, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_3, "0 | 0 inner > {50/51}", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_SLIGHT_RIGHT_CHN_4, "0 > 20 turn {100m/99m} (340 before) | 90 (180 {turn/street})", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_RIGHT_CHN_0, "0 > {16/15} inner | {130/165}", 2, TURN_SHARP_RIGHT},
    {TEMPLATE_TURN_RIGHT_CHN_0, "0 > 30 turn | {20/12} ramp", 1, TURN_RIGHT},
    {TEMPLATE_TURN_RIGHT_CHN_1, "0 > 45 ({90/330})", 1, TURN_SLIGHT_RIGHT},
    {TEMPLATE_TURN_LEFT_CHN_0, "0 > 330 ({25/24})", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_TURN_LEFT_CHN_00, "0 > {315/316} inner (45 before) | {200/199}", 2},
    {TEMPLATE_TURN_LEFT_CHN_02, "0 > 270 ({135/136} x)", 1},
    {TEMPLATE_TURN_LEFT_CHN_04, "0 > 330 ({330/350})", 1},
    {TEMPLATE_TURN_LEFT_CHN_05, "0 > {325/326} (20) (120) (180) (240)", 1},
    {TEMPLATE_TURN_SLIGHT_LEFT_CHN_1, "0 > 330 turn {20m/19m} ({46/47})", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_U_TURN_CHN_0, "0 > 270 inner | 240 inner | {200/201}", 3},
    {TEMPLATE_U_TURN_CHN_2, "0 > 270 turn | {230/231} {=MAIN/=ELM}", 2, TURN_U_TURN},
    {TEMPLATE_CHN_FORK_0, "0 > 0 (340) ({350/10})", breaks, TURN_KEEP_FAR_RIGHT},
    {TEMPLATE_CHN_FORK_1, "0 > 0 (340) ({10/350})", breaks, TURN_KEEP_MIDDLE},
    {TEMPLATE_CHN_FORK_3, "0 > 50 (10) (20) {/(350)}", breaks, TURN_KEEP_FAR_LEFT},
    {TEMPLATE_CHN_FORK_3, "0 > 0 (90)", goesOn},
  });
}

TEST(Rules, CHNContinue) {
  check({
    {TEMPLATE_CONTINUE_BREAK_CHN_00, "0 > 20 turn | {47/40} {street/ring}", breaks},
    {TEMPLATE_CONTINUE_BREAK_CHN_02, "0 > 30 ({345/346}) | 0 {side/street}", breaks},
    {TEMPLATE_CONTINUE_BREAK_CHN_1, "0 {@cn/@alt} > {34/41} {=ELM/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_BREAK_CHN_1, "0 @cn =G107 | 90 > 90 {=ELM/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_BREAK_CHN_1, "0 @cn =G107 > 0 {=ELM/=G107} (90)", breaks},
    {TEMPLATE_CONTINUE_BREAK_CHN_2, "0 > 20 inner | {35/36} {=ELM/=MAIN}", breaks},
    {TEMPLATE_CONTINUE_CHN_0_HYBRID, "0 > {37/44} {=MAIN/=ELM}", goesOn},
    {TEMPLATE_CONTINUE_CHN_1, "0 > {10/350} (90) (270)", goesOn},
    {TEMPLATE_CONTINUE_CHN_2, "0 > {42/46} (45 turn {20m/19m})", goesOn},
    {TEMPLATE_CONTINUE_CHN_5, "0 > {11/15} ({26/25})", goesOn},
    {TEMPLATE_CONTINUE_CHN_01_HYBRID, "0 > {60/61} inner | {24/25}", goesOn},
    {TEMPLATE_CONTINUE_CHN_01_WOL, "0 turn {54m/55m} > {60/61}", goesOn},
    {TEMPLATE_CONTINUE_CHN_03, "0 > {82/89} {/(90)}", goesOn},
    {TEMPLATE_CONTINUE_CHN_05, "0 > {45/46} {fc0/fc1} (90)", goesOn},
  });
}

TEST(Rules, CHNHighways) {
  check({
    {TEMPLATE_LOCAL2RAMP_CHN_0, "0 > 50 ramp ({326/327})", 1, TURN_RIGHT},
    {TEMPLATE_LOCAL2RAMP_CHN_1, "0 {street/art} > 0 ramp (10) (20)", 1, TURN_KEEP_FAR_LEFT},
    {TEMPLATE_LOCAL2RAMP_CHN_2, "0 > 30 ramp (90 {x/p0}) (335)", 1, TURN_KEEP_RIGHT},
    {TEMPLATE_LOCAL2RAMP_CHN_3, "0 > 20 ramp ({90/340})", 1, TURN_CONTINUE},
    {TEMPLATE_LOCAL2RAMP_CHN_4, "0 > 310 ramp ({45/46})", 1, TURN_SLIGHT_LEFT},
    {TEMPLATE_RAMP2RAMP_CHN_0, "0 ramp > 45 ramp | 45 ramp | {90/91} hwy", 2},
    {TEMPLATE_RAMP2HIGHWAY_CHN_1, "0 ramp > 10 {hwy/art} (160 x after)", 1, TURN_ENTER_HIGHWAY_LEFT},
    {TEMPLATE_RAMP2HIGHWAY_CHN_1, "0 {ramp/art} > 10 hwy", 1, TURN_ENTER_HIGHWAY_RIGHT},
    {TEMPLATE_HIGHWAY_CONTINUE_CHN_1, "0 hwy > 0 hwy {bf/fc0} (20 hwy bf)", breaks},
    {TEMPLATE_HIGHWAY_CONTINUE_CHN_1, "0 hwy > 0 hwy ({45/46} ramp)", goesOn},
    {TEMPLATE_HIGHWAY_TRANSITION_CHN_1, "0 hwy > 10 ramp (350 hwy) | 20 ramp | 30 hwy (170 {x/p0})", 2, TURN_HIGHWAY_RAMP_RIGHT},
    {TEMPLATE_HIGHWAY_TRANSITION_CHN_3, "0 hwy {/@alt} > {57/63} hwy {=ELM/=MAIN}", 1, TURN_STAY_ON_HIGHWAY},
    {TEMPLATE_HIGHWAY_TRANSITION_CHN_4, "0 hwy {60m/59m} > 0 hwy =ELM 29m", 1},
    {TEMPLATE_HIGHWAY2RAMP_CHN_0, "0 hwy > 340 ramp (20 {hwy/art})", 1, TURN_EXIT_LEFT},
    {TEMPLATE_RAMP2LOCAL_CHN_0, "0 ramp > {42/49}", 1},
    {TEMPLATE_RAMP2LOCAL_CHN_1, "0 ramp > 0 ({340/270})", 1, TURN_KEEP_RIGHT},
    {CHNRampCommonCondition, "0 ramp > 0 ramp ({45/46}) (340 {x/p0})", 1, TURN_KEEP_LEFT},
    {TEMPLATE_CHNEXIT_RAMP2RAMP_1, "0 ramp > {45/46} ramp | 90 ramp | 90 ramp (20)", 2},
    {TEMPLATE_ROUNDABOUT_CHN_0, "0 > 30 ring 30m | 0 ring {30m/31m} | {20/21}", 2},
  });
}
// clang-format on

}  // namespace
}  // namespace ruvadav
