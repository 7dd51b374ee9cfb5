/*
 * Runs a TxNavEngine by hand, one OneProc for each second of a drive, and checks what it told the
 * Passenger after each cycle. Fixes go in through SetFix, roads and routes through the passenger,
 * and SetUser tells the engine to take up a new mode or route. The roads are those of TJunction:
 * the route starts at east -1000, turns at east 0 and ends 300 m later, so the metres to the turn
 * are the east coordinate with its sign changed. The last two tests build engines of their own,
 * one fed by vehicle sensors and one that runs its cycles on its own thread.
 */
#include <gtest/gtest.h>

#include <condition_variable>

#include "positioning/engine/Drive.h"
#include "positioning/support/TJunction.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

class Engine : public testing::Test {
 protected:
  // The engine holds a pointer to the passenger, so it lets go of it while both still exist.
  ~Engine() override { engine.SetUser(nullptr, 0); }

  // OneProc works in the calling thread, so a test can read the passenger right after it. A second
  // without reception is an OneProc without SetFix.
  void cycle(const TxVehicleLocation& fix) {
    engine.SetFix(fix);
    engine.OneProc();
  }
  // The route must be there before SetUser, because that call makes the engine take it up.
  void startRoute(int mode) {
    TJunction::setRoute(passenger.GetRouteManager());
    engine.SetUser(&passenger, mode);
    passenger.IniNav(nullptr);
  }

  // Declared before the engine and therefore destroyed after it.
  Passenger passenger;
  TxNavEngine engine{{.m_bGPSfilter = false}};
};

TEST_F(Engine, IdleOneTellsTheFix) {
  engine.OneProc();
  EXPECT_EQ(passenger.notified, 0) << "without a user";

  engine.SetUser(&passenger, 0);
  // Six fixes 10 m apart end at east 60, and each cycle notifies once.
  for (int second = 1; second <= 6; ++second) cycle(fixAt({10.0 * second, 0}, 90, 10, second));
  EXPECT_EQ(passenger.notified, 6);
  EXPECT_EQ(passenger.GetUserIndex(), 6);
  EXPECT_EQ(passenger.seen.m_NavStatus, 0);
  EXPECT_EQ(passenger.seen.m_nGPSSignal, 10);
  EXPECT_NEAR(passenger.place().east, 60, 1);
  EXPECT_EQ(passenger.seen.m_RawLocation.m_nSecTimeTag, 6);
}

TEST_F(Engine, DropsFixesThatCannotBe) {
  struct Case {
    double lat;
    double lon;
    bool taken;
  };
  engine.SetUser(&passenger, 0);
  // A degree has 100000 units, so latitude 9000000 is the pole and still valid, and one unit more
  // is not. Latitude 0 is valid too; only 0 for both coordinates is dropped.
  for (const Case& test :
       {Case{9000000, 5, true}, Case{9000001, 5, false}, Case{-9000001, 5, false},
        Case{5, -18000001, false}, Case{0, 5, true}, Case{0, 0, false}}) {
    // A good fix first, so that a dropped one shows: the raw latitude then stays that of the good
    // fix.
    cycle(fixAt({}, 0, 0, 1));
    TxVehicleLocation fix;
    fix.m_nLat = test.lat;
    fix.m_nLon = test.lon;
    cycle(fix);
    EXPECT_EQ(passenger.seen.m_RawLocation.m_nLat == test.lat, test.taken) << test.lat;
  }
}

TEST_F(Engine, AsksForTilesFromTheFirstFixOn) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  for (int second = 0; second < 10; ++second) {
    engine.OneProc();
    EXPECT_FALSE(passenger.has(NAV_STATUS_TILES_NEEDED)) << second;
  }
  // The first fix gives the engine a place to ask tiles for. The request ends once the tile is
  // there.
  cycle(fixAt({0, 0}, 90, 10, 1));
  EXPECT_EQ(passenger.seen.m_NavStatus, NAV_STATUS_NO_TILE | NAV_STATUS_TILES_NEEDED);
  EXPECT_TRUE(passenger.AddMmTile(TJunction::makeTile()));
  // 10 m beyond the junction and 2 m beside the road, so the edge must be the one straight ahead.
  cycle(fixAt({10, 2}, 90, 10, 2));
  EXPECT_EQ(passenger.seen.m_NavStatus, NAV_STATUS_ROAD | NAV_STATUS_ALIGNED);
  EXPECT_EQ(passenger.seen.m_MatIndicator.m_nEdgeID, TJunction::ahead);
}

// As in a garage.
TEST_F(Engine, StandsAtTheStartOfItsRouteUntilTheFirstFix) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  engine.OneProc();
  startRoute(NE_MODE_TILES | NE_MODE_ROUTES);
  for (int second = 0; second < 5; ++second) {
    engine.OneProc();
    EXPECT_TRUE(passenger.has(onRoute)) << second;
    // All 1000 m are still to go, in each of the five cycles.
    EXPECT_NEAR(passenger.metresToTurn(), 1000, 2) << second;
  }
  // Without the route mode the place at its start is given up. No tiles are asked for, as there
  // still was no fix.
  engine.SetUser(&passenger, NE_MODE_TILES);
  engine.OneProc();
  EXPECT_EQ(passenger.seen.m_NavStatus, NAV_STATUS_NO_TILE);
}

// Without fixes the vehicle moves on for four seconds, and then it stands.
TEST_F(Engine, CarriesTheVehicleThroughAShortOutage) {
  startRoute(NE_MODE_ROUTES);
  for (int second = 0; second <= 10; ++second)
    cycle(fixAt({30.0 * second - 700, 0}, 90, 30, second + 1));
  ASSERT_NEAR(passenger.place().east, -400, 2);
  for (int second = 1; second <= 10; ++second) {
    engine.OneProc();
    // 30 m a second for four seconds: from -400 to -280, where it stays from the fourth second on.
    EXPECT_NEAR(passenger.place().east, -400 + 30 * std::min(second, 4), 8) << second;
    EXPECT_TRUE(passenger.has(onRoute)) << second;
  }
  // 11 cycles with a fix and 10 without, each of which notifies.
  EXPECT_EQ(passenger.notified, 21);
  EXPECT_EQ(passenger.seen.m_VehicleLocation.m_nSpeed, 0);
  // This is 210 m ahead of where the vehicle stood, and the engine must follow at once.
  cycle(fixAt({-70, 0}, 90, 30, 21));
  EXPECT_NEAR(passenger.place().east, -70, 2);
  EXPECT_TRUE(passenger.has(onRoute));
}

// A parked host sends the same fix again and again, and these never reach the engine.
TEST_F(Engine, GoesOnWorkingForAParkedVehicle) {
  const auto wait = [this] {
    for (int second = 0; second < 10; ++second) engine.OneProc();
    return passenger.seen.m_NavStatus;
  };
  engine.SetUser(&passenger, 0);
  // The only fix of this test. The new mode, the tile and the route must each take effect from it
  // alone.
  cycle(fixAt({-500, 3}, 90, 0, 1));
  wait();
  engine.SetUser(&passenger, NE_MODE_TILES);
  EXPECT_EQ(wait(), NAV_STATUS_NO_TILE | NAV_STATUS_TILES_NEEDED);
  passenger.AddMmTile(TJunction::makeTile());
  EXPECT_EQ(wait(), NAV_STATUS_ROAD | NAV_STATUS_ALIGNED);
  startRoute(NE_MODE_TILES | NE_MODE_ROUTES);
  EXPECT_EQ(wait(), onRoute);
  EXPECT_NEAR(passenger.metresToTurn(), 500, 2);
}

TEST_F(Engine, LogsOneRecordForEachFix) {
  const support::TemporaryFolder folder;
  startRoute(NE_MODE_ROUTES);
  engine.SetNavlog(true, folder.path());
  for (int second = 1; second <= 3; ++second)
    cycle(fixAt({second * 10.0 - 500, 0}, 90, 10, second));
  // Cycles without a new fix must add no record.
  for (int second = 0; second < 100; ++second) engine.OneProc();
  engine.SetNavlog(false, {});
  // The engine makes a folder of its own in the given one and writes the log there.
  const std::string log =
      support::readFile(std::filesystem::directory_iterator(folder.path())->path() / "Navlog.xml");
  int records = 0;
  // Each search starts one character behind the last find, so no record counts twice.
  for (size_t at = log.find("<Navigation_session solution=\"SDK\" version=\"Nav");
       (at = log.find("<Nav_loop", at + 1)) != std::string::npos;)
    ++records;
  EXPECT_EQ(records, 3);
}

// The first answer of a server may have no shape yet.
TEST_F(Engine, WaitsForTheShapeOfTheRoute) {
  // A route of one segment that has no edges. The engine must stay silent instead of telling a
  // place on it.
  setRoute(passenger.GetRouteManager(), 1, listOf(segmentOf({})));
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  passenger.IniNav(nullptr);
  cycle(fixAt({-500, 0}, 90, 10, 1));
  EXPECT_EQ(passenger.notified, 0);

  TJunction::setRoute(passenger.GetRouteManager());
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  cycle(fixAt({-490, 0}, 90, 10, 2));
  EXPECT_EQ(passenger.notified, 1);
  EXPECT_TRUE(passenger.has(onRoute));
  EXPECT_NEAR(passenger.metresToTurn(), 490, 2);
}

// Nothing refers to the old edges when the engine runs between the change and SetUser.
TEST_F(Engine, LivesThroughAChangeOfRoutes) {
  startRoute(NE_MODE_ROUTES);
  for (int second = 1; second <= 3; ++second)
    cycle(fixAt({second * 10.0 - 500, 0}, 90, 10, second));
  // The next two cycles run without a route and then with one that the engine wasn't told of. What
  // they tell isn't checked; only after SetUser must the vehicle be on the new route.
  passenger.GetRouteManager().ClearRouteData();
  cycle(fixAt({-460, 0}, 90, 10, 4));
  TJunction::setRoute(passenger.GetRouteManager());
  cycle(fixAt({-450, 0}, 90, 10, 5));
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  cycle(fixAt({-440, 0}, 90, 10, 6));
  EXPECT_TRUE(passenger.has(onRoute));
  EXPECT_NEAR(passenger.metresToTurn(), 440, 2);
}

TEST_F(Engine, DrivesARouteWithoutFixes) {
  startRoute(NE_MODE_SIMULATION);
  // Gives one command, runs the cycles and returns the metres left to the destination, of 1300 in
  // all.
  const auto drive = [this](simMode command, short value, int cycles) {
    engine.SimNav(command, value);
    for (int i = 0; i < cycles; ++i) engine.OneProc();
    return passenger.seen.m_OnRoute.m_nDist2Dest * metresPerUnit;
  };
  // 20 cycles of 10 m leave 1100 m and lead to east -800.
  EXPECT_NEAR(drive(SIM_SPEED, 90, 20), 1100, 2);
  EXPECT_TRUE(passenger.has(onRoute));
  EXPECT_NEAR(passenger.place().east, -800, 2);
  EXPECT_NEAR(drive(SIM_PAUSE, 0, 5), 1100, 2);
  // To the turn, from where 300 m are left, and then back to the start.
  EXPECT_NEAR(drive(SIM_NEXT, 0, 1), 300, 2);
  EXPECT_NEAR(drive(SIM_PREVIOUS, 0, 1), 1300, 2);
  EXPECT_NEAR(drive(SIM_TO_END, 0, 1), 0, 1);
  EXPECT_NEAR(drive(SIM_TO_START, 0, 1), 1300, 2);
}

TEST_F(Engine, TellsAlertPointsAhead) {
  auto approach = TJunction::makeRoad(TJunction::approach);
  // Offsets count from the start of their edge, in units like those of the coordinates.
  approach->m_vHazardSpots = {{.m_nId0 = 1, .m_nOffset = 100}, {.m_nId0 = 2, .m_nOffset = 500}};
  auto turn = TJunction::makeRoad(TJunction::turn);
  turn->m_vHazardSpots = {{.m_nId0 = 3, .m_nOffset = 50}};
  setRoute(passenger.GetRouteManager(), 1,
           listOf(segmentOf(listOf(std::move(approach))), segmentOf(listOf(std::move(turn)))));
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  // 200 units along the approach: spot 1 is behind the vehicle and must not be told, spot 2 is 300
  // units ahead.
  cycle(fixAt({-1000 + 200 * metresPerUnit, 0}, 90, 10, 1));
  const QzMatIndicator& road = passenger.seen.m_MatIndicator;
  ASSERT_EQ(road.m_vHazardSpots.size(), 2u);
  EXPECT_NEAR(road.m_vHazardSpots[0].m_nDistance, 300, 2);
  // The approach has about 898 units, so spot 3 is 898 - 200 + 50 = 748 units ahead.
  EXPECT_NEAR(road.m_vHazardSpots[1].m_nDistance, 748, 2);
  // Spot 3 lies on the next segment and is left out here.
  ASSERT_EQ(road.m_vSegmentHazardSpots.size(), 1u);
  EXPECT_EQ(road.m_vSegmentHazardSpots[0].m_Spot.m_nId0, 2);
}

// A tunnel: 20 s without fixes, but with the speed and turning rate of the vehicle's own sensors.
TEST(EngineWithSensors, CarriesTheVehicleThroughALongOutage) {
  // Declared before the engine, so that the folder outlives it.
  const support::TemporaryFolder folder;
  Passenger passenger;
  TJunction::setRoute(passenger.GetRouteManager());
  TxNavEngine engine({.m_bDR = true, .m_DRFolder = folder.path()});
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  for (int second = 1; second <= 80; ++second) {
    const double east = second * 10.0 - 1000;
    for (int tenth = 0; tenth < 10; ++tenth) {
      const unsigned time = static_cast<unsigned>(second * 1000 + tenth * 100);
      // 36 km/h are the 10 m a second by which `east` grows, and the road is straight.
      engine.SetVssData(time, 36);
      engine.SetYawData(time, 0);
    }
    TxVehicleLocation fix = fixAt({east, 0}, 90, 10, second);
    // On the clock of the sensors, at the time of their last reading in this second.
    fix.m_nSysMilliSec = static_cast<uint32_t>(second * 1000 + 900);
    fix.m_nDimension = 2;
    fix.m_NumSats = 9;
    fix.m_nHdop = 10;
    // The last 20 cycles have sensor data only, and the place must still be within 5 m.
    if (second <= 60) engine.SetFix(fix);
    engine.OneProc();
    ASSERT_TRUE(passenger.has(onRoute)) << second;
    ASSERT_NEAR(passenger.place().east, east, 5) << second;
  }
  engine.SetUser(nullptr, 0);
}

// Two seconds of a drive in a few milliseconds, with every other call from another thread.
TEST(EngineThread, RunsCyclesUntilItIsStopped) {
  struct Waiter : Passenger {
    std::condition_variable changed;
    void GotNotification() override {
      // The count goes up before the waiting thread is woken, since that thread checks it.
      Passenger::GotNotification();
      changed.notify_all();
    }
  } passenger;
  const support::TemporaryFolder folder;
  TxNavEngine engine({.m_nInterval = 1});
  passenger.AddMmTile(TJunction::makeTile());
  TJunction::setRoute(passenger.GetRouteManager());
  ASSERT_TRUE(engine.Start());
  EXPECT_FALSE(engine.Start());
  engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);

  for (int second = 1; second <= 40; ++second) {
    engine.SetFix(fixAt({second * 10.0 - 900, 0}, 90, 10, second));
    // On for seconds 1 to 4, off for 5 to 9, and so on, while cycles are running.
    engine.SetNavlog(second % 10 < 5, folder.path());
    auto lock = passenger.Lock();
    const int before = passenger.notified;
    // Waits for two notifications, since the first may come from a cycle that began before this
    // fix was set. The wait gives the lock free meanwhile.
    passenger.changed.wait(lock, [&] { return passenger.notified > before + 1; });
  }
  {
    // The engine's thread still writes to the passenger. The last fix was at 400 - 900 = -500.
    const auto lock = passenger.Lock();
    EXPECT_TRUE(passenger.has(onRoute));
    EXPECT_NEAR(passenger.place().east, -500, 40);
  }
  engine.SetUser(nullptr, 0);
  engine.Stop();
  // Read without the lock, as no cycle runs after Stop. A second Stop must do no harm.
  const int last = passenger.notified;
  EXPECT_FALSE(engine.Start()) << "a stopped engine stays stopped";
  engine.Stop();
  EXPECT_EQ(passenger.notified, last);
}

}  // namespace
