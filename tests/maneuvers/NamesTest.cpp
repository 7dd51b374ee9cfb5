#include <gtest/gtest.h>

#include <climits>

#include "Scene.h"
#include "maneuvers/markets/Markets.h"
#include "maneuvers/names/AmericanNameLogic.h"

namespace ruvadav {
namespace {

constexpr int us = 0, cn = 1, eu = 2, sa = 3;

// clang-format off
TEST(Names, SimilarInEachMarket) {
  const struct { int region; const char *a, *b; bool similar, withoutDirection; } cases[] = {
    {us, "MAIN ST N", "MAIN STREET NORTH", true, true},
    {us, "MAIN ST S", "MAIN STREET NORTH", true, true},
    {us, "MAIN ST N", "MAIN ST S", false, true},
    {us, "MAIN ST NE", "MAIN ST N", false, true},
    {us, "5TH AVE NB", "N. 5TH AVENUE", true, true},
    {us, "AVENUE A", "STREET A", false, false},
    {us, "Old Mill", "OLD MILL", true, true},
    {sa, "RUA-A", "RUA A", true, true},
    {sa, "AV. PAULISTA", "AV PAULISTA", false, false},
    {eu, "Rue de Paris", "RUE DE PARIS", true, true},
    {eu, "Main Rd", "Main Road", false, false},
    {cn, "人民路辅路", "人民路", true, true},
    {cn, " ", "辅路", true, true},
    {cn, "中山路北", "中山北路", false, true},
    {cn, "北京大街", "北京路", true, true},
    {cn, "", "人民路", false, false},
    {cn, "人民\xE8", "人民路", false, true},  // cut off in a character
  };
  for (const auto& [region, a, b, similar, withoutDirection] : cases) {
    const INameLogic& logic = marketOf(region).names;
    EXPECT_EQ(logic.SimilarName({a}, {b}, false), similar) << a << " " << b;
    EXPECT_EQ(logic.SimilarName({b}, {a}, true), withoutDirection) << a << " " << b;
  }
}

TEST(Names, KindsOfName) {
  const struct { int region; const char* text; bool poor, highway, number; } cases[] = {
    {us, "US-101", false, true, true},
    {us, "FM 1960", false, true, true},
    {us, "I-95", false, false, true},
    {us, "LOOP HWY", false, false, false},
    {us, "5TH ST", false, false, false},
    {us, "Street Intersection", true, false, false},
    {us, "", true, false, false},
    {sa, "OLD STATE HWY", false, true, false},
    {sa, "CR 45 HWY", false, false, true},
    {eu, "RAMP", false, false, false},
    {cn, "匝道", true, false, false},
    {cn, "S12高速", false, true, false},
    {cn, "G4", false, true, false},
  };
  for (const auto& [region, text, poor, highway, number] : cases) {
    const INameLogic& logic = marketOf(region).names;
    EXPECT_EQ(std::tuple(logic.IsPoorName({text}), logic.IsHighwayName({text}), logic.IsRouteNumber({text})),
              std::tuple(poor, highway, number)) << text;
  }
}

TEST(Names, CleanUp) {
  const std::pair<int, const char*> cases[] = {
    {us, " ,RAMP,匝道3号, , "},
    {sa, "Connecting Road,RAMP,匝道3号,A, "},
    {eu, " Connecting Road ,RAMP TO I-5,  匝道3号,A, "},
    {cn, "Connecting Road,RAMP TO I-5,匝道,A,"},
  };
  for (const auto& [region, clean] : cases) {
    Names names = {{" Connecting Road "}, {"RAMP TO I-5"}, {"  匝道3号"}, {"A"}, {""}}, none;
    marketOf(region).names.CleanUp(names);
    marketOf(region).names.CleanUp(none);
    EXPECT_EQ(textsOf(names), clean);
    EXPECT_EQ(textsOf(none), " ");
  }
}
// clang-format on

TEST(Names, OutsideChinaTheKindCountsToo) {
  const RUVADAV_NAME street{"A1"}, number{"A1", RUVADAV_NAME::RouteNumber};
  for (const int region : {us, eu, sa, cn}) {
    EXPECT_EQ(marketOf(region).names.SimilarName(street, number, false), region == cn);
    EXPECT_TRUE(marketOf(region).names.SimilarName(number, number, true, false, false));
    EXPECT_FALSE(marketOf(region).names.SimilarName(number, number, true, true, false));
  }
}

TEST(Names, RouteNumbersSaturate) {
  EXPECT_EQ(USNameLogic::ParseRouteNumber("US-101"), 101);
  EXPECT_EQ(USNameLogic::ParseRouteNumber(""), -1);
  EXPECT_EQ(USNameLogic::ParseRouteNumber(std::string(30, '9')), INT_MAX);
}

}  // namespace
}  // namespace ruvadav
