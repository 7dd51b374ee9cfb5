/*
 * Fixes the factors and the rounding of the unit conversions with worked values. A route unit is
 * about 1.113 metres, and a route speed unit about 0.4007 km/h. Most results are cut towards zero,
 * and values beyond an int end at its limits.
 */
#include <gtest/gtest.h>

#include <limits>

#include "messages/conversions/Units.h"

namespace {

using namespace Qz::Messages;

constexpr int greatest = std::numeric_limits<int>::max();

TEST(Units, WholeMetres) {
  // 1000 units are 1113.16 metres, cut to 1113. The greatest int gives more metres than an int
  // holds, hence the 64-bit result.
  const struct {
    int units;
    std::int64_t metres;
  } cases[] = {{0, 0},         {1, 1},         {1000, 1113},
               {25000, 27829}, {-1000, -1113}, {greatest, 2390491135}};
  for (const auto& [units, metres] : cases) EXPECT_EQ(metresOfRouteUnits(units), metres) << units;
  EXPECT_NEAR(exactMetresOfRouteUnits(1000), 1113.16, 0.001);
}

TEST(Units, SpeedsOfRoutes) {
  EXPECT_NEAR(kmhOfRouteSpeed(250), 100.18, 0.005);
  EXPECT_NEAR(kmhOfRouteSpeed(1000), 400.7376, 0.0001);
  // 100 units are 40.07 km/h or 11.13 m/s; -5 units are -0.56 m/s, which is cut to 0 and not to
  // -1.
  const struct { int speed, metresPerSecond; } cases[] = {{100, 11}, {-15, -1}, {9, 1}, {-5, 0}};
  for (const auto& [speed, metresPerSecond] : cases)
    EXPECT_EQ(metresPerSecondOfRouteSpeed(speed), metresPerSecond) << speed;
}

TEST(Units, SpeedsAndErrorsOfFixes) {
  const struct {
    float metresPerSecond;
    int speed;
  } speeds[] = {{0, 0}, {10, 89}, {13.9f, 124}, {25, 224}, {1e30f, greatest}};
  for (const auto& [metresPerSecond, speed] : speeds)
    EXPECT_EQ(routeSpeedOfMetresPerSecond(metresPerSecond), speed) << metresPerSecond;

  // 5.9 tells the steps apart: cut to 5 metres first, it is 4.49 units and rounds to 4, while 5.9
  // metres directly would be 5.3. One metre is 0.9 units and rounds up to 1.
  const struct {
    float metres;
    int size;
  } errors[] = {{0, 0}, {1, 1}, {5.9f, 4}, {10, 9}, {100, 90}, {200, 180}};
  for (const auto& [metres, size] : errors) EXPECT_EQ(errorSizeOfMetres(metres), size) << metres;
}

TEST(Units, CutsTowardsZeroAndWithinAnInt) {
  const struct {
    double value;
    int cut;
  } cases[] = {{359.9, 359},
               {-0.5, 0},
               {-1.9, -1},
               {1e300, greatest},
               {-1e300, std::numeric_limits<int>::min()},
               {std::numeric_limits<double>::quiet_NaN(), 0}};
  for (const auto& [value, cut] : cases) EXPECT_EQ(cutToInt(value), cut) << value;
}

}  // namespace
