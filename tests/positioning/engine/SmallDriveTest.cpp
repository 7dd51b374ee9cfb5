/*
 * Runs the complete engine on simulated drives over a T-junction and compares what the passenger
 * is told with where the drive really is. The fixture gives the passenger a tile and a route and
 * makes it the user of the engine. A cycle hands over one fix and runs the engine once, after
 * which the passenger's view can be checked.
 */
#include <gtest/gtest.h>

#include "positioning/engine/Drive.h"
#include "positioning/support/TJunction.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

class SmallDrive : public testing::Test {
 protected:
  SmallDrive() {
    passenger.AddMmTile(TJunction::makeTile());
    TJunction::setRoute(passenger.GetRouteManager());
    engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);
  }
  ~SmallDrive() override { engine.SetUser(nullptr, 0); }

  void cycle(Drive& drive) {
    engine.SetFix(drive.fix());
    engine.OneProc();
  }

  // Declared before the engine, so it is destroyed after it.
  Passenger passenger;
  TxNavEngine engine{{}};
};

TEST_F(SmallDrive, FollowsTheRouteRoundTheCorner) {
  Drive drive({{-1000, 0}, {0, 0}, {0, -300}}, 10, 2);
  const TxVehicleLocation start = drive.fix();
  {
    const auto lock = passenger.Lock();
    passenger.IniNav(&start);
  }
  // One step of 10 m more than the 1000 m to the corner, so that the first comparison holds too.
  double lastToTurn = 1010;
  for (; !drive.isOver(); drive.goOn()) {
    cycle(drive);
    SCOPED_TRACE(drive.driven());
    const Place place = passenger.place();
    ASSERT_TRUE(passenger.has(onRoute));
    // One road has north 0, the other east 0, so the smaller value is the distance from the nearer
    // road.
    ASSERT_LT(std::min(std::abs(place.east), std::abs(place.north)), 0.8) << "beside both roads";
    ASSERT_LT(distanceOf(place, drive.place()), 9);

    const double toTurn = passenger.metresToTurn();
    if (drive.driven() < 1000) {
      ASSERT_NEAR(toTurn, 1000 - drive.driven(), 3);
      ASSERT_NEAR(lastToTurn - toTurn, 10, 3);
      ASSERT_EQ(passenger.seen.m_OnRoute.m_nCurTurnType, TJunction::turnRight);
    }
    lastToTurn = toTurn;
  }
  EXPECT_LE(passenger.seen.m_OnRoute.m_nDist2Dest, 2);
  EXPECT_EQ(passenger.seen.m_OnRoute.m_nEta2Dest, 0);
}

TEST_F(SmallDrive, PredictsAPlaceOnTheRouteBeyondTheCorner) {
  TxLocation ahead;
  EXPECT_FALSE(passenger.GetPredictedLocAlongRouteBySec(20, ahead));
  // Stops 100 m before the corner. 20 s at 10 m/s are 200 m, which puts the prediction 100 m south
  // of it.
  for (Drive drive({{-1000, 0}, {0, 0}}, 10, 2); drive.driven() <= 900; drive.goOn()) cycle(drive);
  ASSERT_TRUE(passenger.GetPredictedLocAlongRouteBySec(20, ahead));
  EXPECT_NEAR(ahead.m_nLon, originLon, 1);
  EXPECT_NEAR((ahead.m_nLat - originLat) * metresPerUnit, -100, 10);
}

TEST_F(SmallDrive, TellsWhenTheVehicleLeavesTheRoute) {
  Drive drive({{-1000, 0}, {0, 0}, {300, 0}}, 10, 2);
  for (; !drive.isOver(); drive.goOn()) {
    cycle(drive);
    SCOPED_TRACE(drive.driven());
    if (drive.driven() <= 1000) {
      ASSERT_TRUE(passenger.has(onRoute));
    }
    // Between 1000 m and 1060 m nothing is checked, as the engine needs some way to notice that
    // the route was left.
    if (drive.driven() < 1060) continue;
    ASSERT_TRUE(passenger.has(NAV_STATUS_ROAD | NAV_STATUS_ALIGNED));
    ASSERT_FALSE(passenger.has(NAV_STATUS_ROUTE));
    ASSERT_EQ(passenger.seen.m_MatIndicator.m_nEdgeID, TJunction::ahead);
    ASSERT_NEAR(passenger.place().north, 0, 0.8);
    ASSERT_NEAR(passenger.place().east, drive.place().east, 3);
  }
}

}  // namespace
