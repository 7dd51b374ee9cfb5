/*
 * Pins down how route options become the numbers of a route request: the style for each
 * computation mode, the sum of avoid bits, and the id read from a text.
 */
#include <gtest/gtest.h>

#include <string>

#include "messages/conversions/RouteOptions.h"
#include "messages/public/NavigationSDKBase/NavigationData.h"

namespace {

using namespace Qz::Messages;

TEST(RouteOptions, StyleOfTheComputationMode) {
  // The index is the mode, so the loop bound has to match the length.
  const int styles[] = {1, 1, 2, 3, 5, 7, 1};
  for (int mode = 0; mode < 7; ++mode) EXPECT_EQ(routeStyle(mode), styles[mode]) << mode;
}

TEST(RouteOptions, AvoidBits) {
  Qz::DerUvo::Events::NavigationParameters parameters;
  EXPECT_EQ(avoidSetting(parameters), 0);
  parameters.setAvoidTollRoads(true).setAvoidTraffic(false);
  // Toll roads alone give 2, and an option set to false adds nothing.
  EXPECT_EQ(avoidSetting(parameters), 2);
  parameters.setAvoidHovLanes(true).setAvoidTraffic(true);
  EXPECT_EQ(avoidSetting(parameters), 7);
}

TEST(RouteOptions, IdOfText) {
  // Parsing skips leading spaces, takes one sign and stops at the first other character. Too large
  // numbers wrap: 4294967295 is 2^32 - 1 and becomes -1.
  const struct {
    std::string text;
    int id;
  } cases[] = {{"", 0},
               {"  ", 0},
               {"12", 12},
               {"12ab", 12},
               {"ab12", 0},
               {"-1", -1},
               {" +7", 7},
               {"-", 0},
               {"--7", 0},
               {"007", 7},
               {"1.9", 1},
               {"2147483647", 2147483647},
               {"4294967295", -1},
               {"-2147483648", -2147483647 - 1}};
  for (const auto& [text, id] : cases) EXPECT_EQ(idOfText(text), id) << text;
}

}  // namespace
