/*
 * Feeds made-up drives to the GPS filter and the jump detecter. QzGPSFilter::Proc rewrites the fix
 * in place from what it remembers of earlier ones, so the order of the calls matters and each
 * filter test starts with a fresh filter. The detecter instead answers whether the move to a new
 * fix suits the speed.
 */
#include <gtest/gtest.h>

#include "positioning/matching/LocationJumpDetecter.h"
#include "positioning/matching/QzGPSFilter.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

double northOf(const TxLocation& location) { return (location.m_nLat - originLat) * metresPerUnit; }

TEST(GPSFilter, HalvesTheNoiseOfAStraightDrive) {
  QzGPSFilter filter;
  double raw = 0;
  double filtered = 0;
  for (int second = 1; second <= 100; ++second) {
    const double error = second % 2 ? 4 : -4;
    TxVehicleLocation fix = fixAt({0, 20.0 * second + error}, 0, 20, second);
    filter.Proc(fix);
    // The first nine seconds let the filter settle; the 91 after them give a raw error of 364 m,
    // so the filtered sum must stay below 182 m.
    if (second < 10) continue;
    raw += std::abs(error);
    filtered += std::abs(northOf(fix) - 20 * second);
  }
  EXPECT_LT(filtered, raw / 2);
}

TEST(GPSFilter, HoldsAStandingVehicle) {
  QzGPSFilter filter;
  TxVehicleLocation fix;
  for (int second = 1; second <= 10; ++second) {
    fix = fixAt({0, 10.0 * second}, 0, 10, second);
    filter.Proc(fix);
  }
  double held = 0;
  for (int second = 11; second <= 20; ++second) {
    // The standing vehicle's fixes wander between 96 and 104 m while their heading turns by 90
    // degrees a second.
    fix = fixAt({0, 100.0 + (second % 3 - 1) * 4}, 90 * second % 360, 0, second);
    filter.Proc(fix);
    EXPECT_EQ(fix.m_nHeading, 0) << "below walking speed the heading is noise";
    EXPECT_EQ(fix.m_nSecTimeTag, second);
    // The position may still move in second 11; from the next one it must stay exactly the same.
    if (second == 12) held = fix.m_nLat;
    if (second > 12) {
      EXPECT_EQ(fix.m_nLat, held);
    }
  }
  EXPECT_NEAR(northOf(fix), 100, 8) << "braking doesn't throw the position back";
  EXPECT_NEAR(fix.m_nSpeed, 0, 2);
}

TEST(GPSFilter, StartsAnewAfterGapsAndOnDemand) {
  QzGPSFilter filter;
  const auto filtered = [&filter](double north, int second, uint32_t source = 1) {
    TxVehicleLocation fix = fixAt({0, north}, 0, 10, second);
    fix.m_nFixSource = source;
    filter.Proc(fix);
    return northOf(fix);
  };
  filtered(0, 1);
  const double once = filtered(30, 2);
  // At 10 m/s about 10 m were expected, so the fix at 30 m is pulled back.
  EXPECT_LT(once, 20);
  EXPECT_EQ(filtered(50, 2), once) << "a second fix of the same second";
  EXPECT_NEAR(filtered(300, 4), 300, 1);
  EXPECT_NEAR(filtered(500, 5, QzGPSFilter::restartSource), 500, 1);
}

TEST(LocationJumpDetecter, ComparesMovesWithSpeeds) {
  LocationJumpDetecter detecter(15);
  const auto isJump = [&detecter](double north, int second) {
    detecter.UpdateGPS(fixAt({0, north}, 90, 10, second));
    return detecter.IsJump();
  };
  EXPECT_FALSE(isJump(0, 1));
  EXPECT_FALSE(isJump(10, 2));
  EXPECT_EQ(detecter.GetLatchedHeading(), 0) << "the course, not the fix's heading";
  EXPECT_TRUE(isJump(100, 3));
  EXPECT_FALSE(isJump(30, 4)) << "compared with the last fix that was none";
  EXPECT_FALSE(isJump(9000, 20)) << "never after a long gap";
}

TEST(LocationJumpDetecter, FollowsTheVelocity) {
  const TxVehicleLocation start = fixAt({0, 0}, 0, 30, 1);
  const auto reaches = [&start](Place place, int second) {
    return LocationJumpDetecter::g_bWalkable(start, fixAt(place, 0, 30, second));
  };
  EXPECT_TRUE(reaches({0, 30}, 2));
  EXPECT_TRUE(reaches({0, 38}, 2));
  EXPECT_FALSE(reaches({0, 45}, 2));
  // At 30 m/s north, 8 m too far along the course pass, but 10 m to the side don't.
  EXPECT_FALSE(reaches({10, 30}, 2));
  EXPECT_TRUE(reaches({500, 500}, 1)) << "of the same second";
}

}  // namespace
