/*
 * Checks the small parts beneath the follower one by one: the conversion of fixes to and from the
 * engine's units, the ageing of a position, the arithmetic of map tiles and the reading of vehicle
 * motion from accelerometer samples. Position ageing, tile arithmetic and the accelerometer keep
 * state between calls, so within those tests the order of the steps is part of what is checked.
 */
#include <gmock/gmock.h>

#include "follower/location/AccelerateManager.h"
#include "follower/location/NavDataUtil.h"
#include "follower/location/NavLocation.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "positioning/model/TxVehicleLocation.h"
#include "support/QuickClock.h"

namespace Qz::Navigation {
namespace {

using namespace DerUvo::Events;

// Takes a public position the whole way to the engine's form, by way of NavLocation.
CPNL::TxVehicleLocation forEngine(const Position& position) {
  NavLocation fix;
  fix.FromLocation(position);
  CPNL::TxVehicleLocation location;
  fix.ToLocation(location);
  return location;
}

TEST(NavLocation, AFixReachesTheEngineInItsUnits) {
  Position position;
  position.setLatitude(37.123456789).setLongitude(-0.000019).setTimestamp(5999).setValid(true);
  const auto bare = forEngine(position);
  // Degrees become units of 1e-5 and milliseconds become seconds, both cut towards zero: -0.000019
  // gives -1, not -2, and 5999 ms gives 5 s. Accuracy, speed and heading were not set and come out
  // as 0xFFFF, 0 and -1.
  EXPECT_EQ(std::tie(bare.m_nLat, bare.m_nLon, bare.m_nSecTimeTag), std::tuple(3712345, -1, 5));
  EXPECT_EQ(std::tie(bare.m_nErrSize, bare.m_nSpeed, bare.m_nHeading), std::tuple(0xFFFF, 0, -1));
  // Times that are negative or too large for 32 bits of seconds become 0. INT32_MAX * 1001 ms is
  // the near miss: about 2,149.6 million seconds against a limit of 2,147.5 million.
  for (const int64_t absurd : {INT64_MIN, int64_t{-5000}, INT32_MAX * int64_t{1001}, INT64_MAX})
    EXPECT_EQ(forEngine(position.setTimestamp(absurd)).m_nSecTimeTag, 0) << absurd;

  const auto full = forEngine(position.setHorAccuracy(10).setSpeedInMS(1).setHeading(90.9f));
  EXPECT_EQ(std::tie(full.m_nErrSize, full.m_nSpeed, full.m_nHeading), std::tuple(9, 8, 90));
  NavLocation back;
  back.FromLocation(full);
  // Speed loses precision on the way: a unit is about 0.111 m/s, so 1 m/s is cut to 8 units, which
  // read back as 0.8905.
  EXPECT_NEAR(back.m_speed, 0.8905, 1e-4);
  EXPECT_TRUE(back.m_bValid);

  NavLocation other = back;
  other.m_accelerateStatus = 4;
  EXPECT_TRUE(NavLocation::IsSameGps(back, other));
  other.m_bValid = false;
  EXPECT_FALSE(NavLocation::IsSameGps(back, other));
}

TEST(NavLocation, APositionWhoseTimeStandsGrowsStale) {
  auto& clock = support::QuickClock::get();
  const int64_t start = clock.nowMs() / 1000;
  // Seconds to let pass, the time the position carries, and the status expected. The check
  // remembers earlier calls, so the rows build on each other. Time start + 1 is first seen at
  // second 1; at second 62 it still counts as valid, at 63 it is stale, at 1263 invalid, and a
  // newer time makes it valid at once.
  const std::tuple<int, int64_t, PositionStatus> steps[] = {
      {0, 0, POSITION_STATUS_NO_FIX},
      {0, start, POSITION_STATUS_INVALID},
      {1, start + 1, POSITION_STATUS_VALID},
      {1, start + 1, POSITION_STATUS_VALID},
      {60, start + 1, POSITION_STATUS_VALID},
      {1, start + 1, POSITION_STATUS_STALE},
      {1200, start + 1, POSITION_STATUS_INVALID},
      {0, start + 2, POSITION_STATUS_VALID}};
  for (const auto& [seconds, time, status] : steps) {
    clock.pass(seconds * 1000);
    VehiclePosition position;
    NavLocation::CheckPositionStatus(position.setTime(time));
    EXPECT_EQ(position.getPositionStatus(), status) << clock.nowMs() / 1000 - start;
  }
}

TEST(NavDataUtil, TilesAreWidenedExceptAtTheEdgeOfTheGrid) {
  // These two need the state before Init and SetTileSize; afterwards the same functions give other
  // results.
  EXPECT_EQ(NavDataUtil::earthLatToGlobal(0), 0);
  EXPECT_EQ(NavDataUtil::calcGlobalCenterByIndex(3, 0), 3);
  NavDataUtil::Init();
  NavDataUtil::SetTileSize(300);
  EXPECT_EQ(NavDataUtil::calcGlobalYIndex(NavDataUtil::earthLatToGlobal(0), 1), 32768);
  EXPECT_EQ(NavDataUtil::calcGlobalCenterByIndex(0, 1), 256);

  const auto box = [](int64_t column, int64_t row, int zoom) {
    std::array<int32_t, 4> sides;
    // A tile key holds the column from bit 32, the row from bit 8 and the zoom in the lowest byte.
    // The sides are south, west, north and east in 1e-5 degrees.
    NavDataUtil::calcEarthBoundBoxOfTile(column << 32 | row << 8 | zoom, sides[0], sides[1],
                                         sides[2], sides[3]);
    return sides;
  };
  using testing::_, testing::AnyOf, testing::ElementsAre;
  // A tile is 360 / 65536 degrees wide, about 549 units. Widened by some 2 units it reaches from
  // -2 to 551. In the corner tiles below, the outer sides stay at the grid's edge.
  EXPECT_THAT(box(32768, 32768, 1), ElementsAre(AnyOf(-551, -552), -2, AnyOf(2, 3), 551));
  EXPECT_THAT(box(0, 0, 1), ElementsAre(_, -18000000, 8505112, -17999448));
  EXPECT_THAT(box(65535, 65535, 1), ElementsAre(-8505112, 17999448, _, 18000000));
  box(0xFFFFFF, 0xFFFFFF, 255);  // for the sanitizer
}

class Accelerometer : public testing::Test {
 protected:
  // Publishes the same reading so many times and gives the status after the last one.
  int feed(int samples, double x, double y, double z) {
    AccelerometerUpdateRequest update;
    update.mutableData().setX(x).setY(y).setZ(z);
    while (samples-- > 0) support::publish(update);
    return manager_.GetLastKnownAccelerateStatus();
  }

  AccelerateManager manager_;
};

TEST_F(Accelerometer, AnUprightDeviceTellsHowTheVehicleMoves) {
  constexpr double up = -1.003;
  // Ten samples are too few to tell anything. After a movement, level readings first mean steady
  // and turn into still once they last, so each line depends on those before it.
  EXPECT_EQ(feed(10, 0, up, 0), 0);
  EXPECT_EQ(feed(3000, 0, up, 0), AccelerateManager::still);
  EXPECT_EQ(feed(12, 0, up, 0.18), AccelerateManager::forwardPositive);
  EXPECT_EQ(feed(12, 0, up, 0), AccelerateManager::steady);
  EXPECT_EQ(feed(20, 0, up, -0.18), AccelerateManager::forwardNegative);
  EXPECT_EQ(feed(14, 0, up, 0), AccelerateManager::steady);
  EXPECT_EQ(feed(50, 0, up, 0), AccelerateManager::still);
  int status = 0;
  // The forward readings alternate between 0.1 and -0.1 and cancel out, which leaves the sideways
  // pull to decide.
  for (int i = 0; i < 12; ++i) status = feed(1, 0.18, up, i % 2 ? 0.1 : -0.1);  // a rough bend
  EXPECT_EQ(status, AccelerateManager::lateralPositive);
}

TEST_F(Accelerometer, AFlatDeviceTellsNothingUntilItIsStoodUp) {
  // Lying flat gives 0 however long it lasts. Once gravity lies along x, 40 samples are not yet
  // enough, but 80 are.
  EXPECT_EQ(feed(200, 0, 0, -1), 0);
  EXPECT_EQ(feed(40, -1, 0, 0), 0);
  EXPECT_EQ(feed(40, -1, 0, 0), AccelerateManager::still);
}

}  // namespace
}  // namespace Qz::Navigation
