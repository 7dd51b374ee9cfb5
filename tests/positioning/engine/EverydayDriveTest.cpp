/*
 * Drives a simulated vehicle along a way, second by second, and checks in each of them that the
 * engine keeps it on the route, or lets it leave where it really does. The fixture turns a way
 * into a route of short edges and hands it to the engine; each test then spoils the fixes of a
 * Drive before they go in, by taking out fields, shifting them or leaving some out. Where cases
 * must not inherit the history of the one before, they use a fresh engine through NavProc or let a
 * long time pass between them. The true place comes from the Drive, so the checks don't depend on
 * the spoiled fix.
 */
#include <gtest/gtest.h>

#include "positioning/engine/Drive.h"

// Drives as a real host gives them: short edges, fixes with missing fields, routes that grow.
namespace {

using namespace CPNL;
using namespace CPNL::Test;

// Straight roads of 25 m along a way. A stretch that the way passes twice is the same road.
std::vector<std::unique_ptr<TxEdge>> shortRoads(const std::vector<Place>& way) {
  std::vector<std::unique_ptr<TxEdge>> roads;
  for (size_t i = 1; i < way.size(); ++i) {
    // The count is rounded and the step fitted to it, so that the roads end exactly at the next
    // point: 60 m become two roads of 30 m. A stretch below 12.5 m gives no road, and its step is
    // never used.
    const double count = std::round(distanceOf(way[i - 1], way[i]) / 25);
    const Place step{(way[i].east - way[i - 1].east) / count,
                     (way[i].north - way[i - 1].north) / count};
    for (int k = 0; k < count; ++k) {
      const Place from{way[i - 1].east + k * step.east, way[i - 1].north + k * step.north};
      auto edge = road(static_cast<int>(roads.size()) + 1,
                       {from, {from.east + step.east, from.north + step.north}});
      // A third pass finds the number of the first one too, since the second has already taken it
      // over.
      for (const auto& earlier : roads)
        if (earlier->m_vPoints == edge->m_vPoints) edge->m_nEdgeID = earlier->m_nEdgeID;
      roads.push_back(std::move(edge));
    }
  }
  return roads;
}

class EverydayDrive : public testing::Test {
 protected:
  ~EverydayDrive() override { engine.SetUser(nullptr, 0); }

  // Tests also call this in mid-drive, to hand the same route over again. It leaves the engine
  // with routes only, so a test that wants tiles too calls SetUser after it.
  void follow(const std::vector<Place>& way) {
    setRoute(passenger.GetRouteManager(), 1, listOf(segmentOf(shortRoads(way))));
    engine.SetUser(&passenger, NE_MODE_ROUTES);
    passenger.IniNav(nullptr);
  }
  void cycle(const TxVehicleLocation& fix) {
    engine.SetFix(fix);
    engine.OneProc();
  }
  // Asks for less than `onRoute`, which also wants the vehicle on a road and aligned with it.
  bool isOnRoute() const { return passenger.has(NAV_STATUS_ROUTE); }

  const std::vector<Place> straight = {{0, 0}, {2000, 0}};
  Passenger passenger;
  TxNavEngine engine{{}};
};

TEST_F(EverydayDrive, NeverJumpsBackWhereItsHistoryBreaksOff) {
  follow(straight);
  int second = 0;
  // Every 23 seconds: SetUser at 5, the whole route anew at 10, no fixes from 15 to 20. From 21 on
  // the place must be within 3 m again, at the very first fix.
  for (Drive drive(straight, 17); !drive.isOver(); drive.goOn(), ++second) {
    if (second % 23 == 5)
      engine.SetUser(&passenger, NE_MODE_ROUTES);  // as when the route has grown
    if (second % 23 == 10) follow(straight);
    if (second % 23 >= 15 && second % 23 < 21) {
      engine.OneProc();  // no reception
      // The drive and the clock go on all the same, as both advance in the loop's head.
      continue;
    }
    cycle(drive.fix());
    ASSERT_NEAR(passenger.place().east, drive.place().east, 3) << second;
  }
}

TEST_F(EverydayDrive, AnOutageBeforeABendDoesntLeadOffTheRoute) {
  // The route turns from heading 90 to 225 at 600 m.
  const std::vector<Place> way = {{0, 0}, {600, 0}, {0, -600}};
  follow(way);
  for (Drive drive(way, 25); !drive.isOver(); drive.goOn()) {
    // At 25 m a second the last fix is right at the bend and still says heading 90. The eight
    // cycles from 625 to 800 m have none, so the engine must not carry the vehicle straight on.
    const bool hasFix = drive.driven() <= 600 || drive.driven() > 800;
    hasFix ? cycle(drive.fix()) : engine.OneProc();
    ASSERT_TRUE(isOnRoute()) << drive.driven();
  }
}

// Where satellites fail, a phone hands on what the network knows.
TEST_F(EverydayDrive, ACoarseFixInATunnelDoesntLeadOffTheRoute) {
  // Road 1 is the route as a map road. Road 2 runs beside it, just where the coarse fixes will
  // lie.
  passenger.AddMmTile(tileOf(1, listOf(road(1, straight), road(2, {{0, 140}, {2000, 140}}))));
  follow(straight);
  // After follow, which would take the tiles away again.
  engine.SetUser(&passenger, NE_MODE_ROUTES | NE_MODE_TILES);
  for (Drive drive(straight, 17); !drive.isOver(); drive.goOn()) {
    TxVehicleLocation fix = drive.fix();
    const bool isInTunnel = drive.driven() > 500 && drive.driven() < 1000;
    if (isInTunnel) {
      // Exactly on road 2, but the error of 150 m still reaches the route. Without speed and
      // heading nothing else tells the roads apart.
      fix.m_nLat += units(140);
      fix.m_nErrSize = static_cast<uint16_t>(units(150));
      fix.m_nSpeed = fix.m_nHeading = -1;
    }
    cycle(fix);
    ASSERT_TRUE(isOnRoute()) << drive.driven();
  }
}

TEST_F(EverydayDrive, AFixWithoutAccuracyFindsItsRoadAndCanLeaveTheRoute) {
  for (const uint16_t error : {0xFFFF, 150}) {  // unknown, and overstated
    SCOPED_TRACE(error);
    // The route turns south at east 1000, but the vehicle drives straight on.
    follow({{0, 0}, {1000, 0}, {1000, -500}});
    for (Drive drive({{600, 0}, {2000, 0}}, 17); !drive.isOver(); drive.goOn()) {
      TxVehicleLocation fix = drive.fix();
      fix.m_nErrSize = error;
      cycle(fix);
      const double east = drive.place().east;
      // Only with an unknown error is the place checked before the bend. With the overstated one
      // it is enough that the vehicle leaves the route later.
      if (east < 1000 && error == 0xFFFF) {
        ASSERT_TRUE(isOnRoute()) << east;
        ASSERT_NEAR(passenger.place().east, east, 3);
      }
      // 130 m beyond the bend, some eight seconds at this speed, it must have left.
      ASSERT_FALSE(east > 1130 && isOnRoute()) << east;
    }
  }
}

TEST_F(EverydayDrive, OfManyEdgesInReachTheBestAreKept) {
  std::vector<std::unique_ptr<TxEdge>> roads;
  // Edges of 3 m, so that the error of the fix covers many at once. The right one goes from 99 to
  // 102.
  for (int i = 0; i < 40; ++i) roads.push_back(road(i + 1, {{3.0 * i, 0}, {3.0 * i + 3, 0}}));
  setRoute(passenger.GetRouteManager(), 1, listOf(segmentOf(std::move(roads))));
  engine.SetUser(&passenger, NE_MODE_ROUTES);
  TxVehicleLocation fix = fixAt({100, 0}, 90, 10, 1);
  fix.m_nErrSize = 25;
  cycle(fix);
  EXPECT_NEAR(passenger.place().east, 100, 3);
}

// Round the block and along the same road again, as where a turn to the left is forbidden.
TEST_F(EverydayDrive, ARoadThatTheRouteUsesTwiceCountsEachTimeInItsTurn) {
  // The stretch from east 0 to 100 comes after 200 m and again after 600 m, with the same edge
  // numbers. The first time 600 m are left and the second time 200, so a mix-up misses by 400 m.
  const std::vector<Place> way = {{-200, 0}, {100, 0}, {100, -100}, {0, -100},
                                  {0, 0},    {100, 0}, {100, 100}};
  follow(way);
  for (Drive drive(way, 8, 3); !drive.isOver(); drive.goOn()) {
    cycle(drive.fix());
    ASSERT_NEAR(passenger.seen.m_OnRoute.m_nDist2Dest * metresPerUnit,
                lengthOf(way) - drive.driven(), 25)
        << drive.driven();
  }
}

TEST_F(EverydayDrive, FixesThatMoveMoveTheVehicleWhateverTheyLack) {
  const struct {
    bool hasHeading, hasSpeed;
    double speed;
    bool saysZero = false;  // for a speed that it doesn't know
  } cases[] = {{false, true, 15},        {true, false, 15},   {false, false, 15},
               {false, false, 30},       {false, false, 1.4}, {true, false, 15, true},
               {false, false, 1.4, true}};
  const std::vector<Place> way = {{0, 0}, {500, 0}, {500, -300}};
  for (const auto& [hasHeading, hasSpeed, speed, saysZero] : cases) {
    SCOPED_TRACE(testing::Message() << hasHeading << hasSpeed << saysZero << " at " << speed);
    // The speed and heading learnt in one case must not help the next.
    TxNavEngine fresh({});
    follow(way);
    fresh.SetUser(&passenger, NE_MODE_ROUTES);
    for (Drive drive(way, speed, 2); !drive.isOver(); drive.goOn()) {
      TxVehicleLocation fix = drive.fix();
      if (!hasHeading) fix.m_nHeading = -1;
      // The velocity is worked out from 0, and only then is the speed marked as unknown. With
      // `saysZero` the 0 stays, as if the vehicle stood.
      if (!hasSpeed) fix.m_nSpeed = 0;
      fix.SpeedToVelocity();
      if (!hasSpeed && !saysZero) fix.m_nSpeed = -1;
      fresh.NavProc({&fix, 1});
      const double strides = saysZero ? 2.5 : 1;  // until it is believed to move
      ASSERT_TRUE(isOnRoute()) << drive.driven();
      // 20 m at walking speed and at 15 m/s, 35 m at 30 m/s, and 2.5 times as much where the fix
      // claims a speed of 0.
      ASSERT_LT(distanceOf(passenger.place(), drive.place()), strides * std::max(speed + 5, 20.0))
          << drive.driven();
    }
  }
}

TEST_F(EverydayDrive, AVehicleThatSaysItStandsStandsWhileItsFixesJumpAndDrift) {
  follow(straight);
  int second = 0;
  const auto stand = [&](Place place) {
    cycle(fixAt(place, -1, 0, ++second));
    EXPECT_EQ(passenger.seen.m_VehicleLocation.m_nSpeed, 0) << second;
  };
  // 300 m off the route, so only the speed is checked here.
  for (int i = 0; i < 10; ++i) stand({100, 300});  // a first guess of the receiver
  // A jump of 300 m onto the route, which must count at once, then a drift to 24 m beside it and
  // back. None of this may look like driving.
  for (const double north : {0, 0, 0, 0, 0, 0, 4, 8, 12, 16, 20, 24, 16, 8, 0}) {
    stand({100, north});
    EXPECT_TRUE(isOnRoute()) << second;
  }
}

TEST_F(EverydayDrive, ANetworksPlaceCountsOnlyOnceTheSatellitesAreLost) {
  constexpr int unknown = -1;
  int second = 0;
  // Hands in a fix and tells whether the engine took it, known by its error size. That works
  // because the network's errors differ from the 8 of the satellites.
  const auto takes = [&](double east, int speed, uint16_t error) {
    TxVehicleLocation fix = fixAt({east, 0}, -1, 0, ++second);
    fix.m_nSpeed = speed;
    fix.m_nErrSize = error;
    cycle(fix);
    return passenger.seen.m_RawLocation.m_nErrSize == error;
  };
  struct Case {
    int speed, ofNetwork;
    uint16_t error;  // the network's
  };
  for (const auto& [speed, ofNetwork, error] :
       {Case{0, unknown, 50}, Case{0, unknown, 10}, Case{0, 0, 50}, Case{unknown, unknown, 50}}) {
    SCOPED_TRACE(testing::Message() << speed << " and " << ofNetwork << ", " << error);
    follow(straight);
    for (int i = 0; i < 20; ++i) {
      // Every fourth fix is the network's and 40 m away. It must be refused as long as the others
      // keep coming.
      EXPECT_TRUE(i % 4 == 3 ? !takes(60, ofNetwork, error) : takes(100, speed, 8)) << i;
      EXPECT_EQ(passenger.seen.m_VehicleLocation.m_nSpeed, 0) << i;
    }
    // Counts the network's fixes until one is taken, which must be the fifth at the latest.
    int lost = 1;
    while (lost < 10 && !takes(60, ofNetwork, error)) ++lost;
    EXPECT_LT(lost, 6);
    EXPECT_TRUE(takes(100, 50, 8));
    EXPECT_TRUE(takes(105, 0, 50)) << "it stops where the satellites are seen badly";
    // Time enough that the next case doesn't depend on this one.
    second += 200;
  }
}

TEST_F(EverydayDrive, AParkedCarIsOnItsRouteHoweverTheTripBeforeEnded) {
  int second = 0;
  for (int heading = 0; heading < 360; heading += 30) {  // the noise of a standing receiver
    follow(straight);
    // The trip before ends at east 635 with 15 m/s. An hour later the car is at 700, 4 m beside
    // the road, and must be on the route from the first fix.
    for (int i = 0; i < 10; ++i) cycle(fixAt({500.0 + 15 * i, 0}, 90, 15, ++second));
    second += 3600;
    follow(straight);
    for (int i = 0; i < 5; ++i) {
      cycle(fixAt({700, 4}, heading, 0, ++second));
      EXPECT_TRUE(isOnRoute()) << heading << " after " << i;
    }
  }
}

// Out and back again, on the same road or on the other carriageway.
TEST_F(EverydayDrive, AStandingCarIsWhereTheRouteComesFirst) {
  struct Case {
    double apart;
    double driven;
    int heading;  // that the receiver tells of the standing car; -1 for none
    double out = 400;
  };
  int second = 0;
  // The headings are those of the other direction: 270 on the way out and 90 on the way back.
  for (const auto& [apart, driven, heading, out] :
       {Case{0, 0, 270}, Case{0, 0, -1}, Case{10, 0, 270}, Case{10, 0, -1}, Case{0, 300, 270},
        Case{10, 300, 270}, Case{10, 300, -1}, Case{10, 500, 90}, Case{0, 0, 270, 50},
        Case{0, 0, -1, 50}}) {
    SCOPED_TRACE(testing::Message()
                 << apart << " m apart, after " << driven << " of " << out << ", " << heading);
    const std::vector<Place> way = {{0, 0}, {out, 0}, {out, apart}, {-50, apart}};
    follow(way);
    Drive drive(way, 10);
    for (; drive.driven() < driven; drive.goOn()) {
      TxVehicleLocation fix = drive.fix();
      // Each Drive starts its clock anew, but for the engine time must go on through all cases.
      fix.m_nSecTimeTag = ++second;
      cycle(fix);
    }
    second += 200;  // a long halt: the receiver has nothing new to tell
    // Nearer to the wrong carriageway: with 10 m between them, 7 m north on the way out and 3 m
    // north on the way back.
    const Place place = {drive.place().east, drive.place().north > 0 ? apart * 0.3 : apart * 0.7};
    for (int i = 0; i < 6; ++i) {
      if (i % 2 == 0) engine.SetUser(&passenger, NE_MODE_ROUTES);  // as when the route has grown
      // The distance left tells the directions apart. After 300 m of the way out some 560 m are
      // left, but from the same place on the way back only 350.
      cycle(fixAt(place, heading, 0, ++second));
      EXPECT_NEAR(passenger.seen.m_OnRoute.m_nDist2Dest * metresPerUnit, lengthOf(way) - driven, 20)
          << i;
    }
  }
}

// It leaves the route at a small angle.
TEST_F(EverydayDrive, ARoadBesideTheRouteIsToldFromIt) {
  double north = 0;
  for (const auto& [apart, speed] : {std::pair{30., 12.}, {30., 20.}, {50., 12.}, {80., 20.}}) {
    // Each case lies 500 m north of the last, away from the roads that earlier tiles brought.
    const Place fork{600, north += 500};
    const std::vector<Place> route = {{0, north}, fork, {2500, north}};
    // It leaves by 1 m in 4, about 14 degrees, and then runs parallel to the route.
    const std::vector<Place> side = {
        {0, north}, fork, {600 + 4 * apart, north + apart}, {2500, north + apart}};
    passenger.AddMmTile(tileOf(std::lround(north), listOf(road(1, route), road(2, side))));
    for (const auto* way : {&route, &side}) {
      SCOPED_TRACE(testing::Message() << apart << " m apart at " << speed << " m/s");
      TxNavEngine fresh({});
      follow(route);
      fresh.SetUser(&passenger, NE_MODE_ROUTES | NE_MODE_TILES);
      for (int second = 0; second < 5; ++second) {  // the fixes of the trip before were far off
        const TxVehicleLocation fix = fixAt({second * speed, north - 25}, 90, speed, second);
        fresh.NavProc({&fix, 1});
      }
      for (Drive drive(*way, speed, 5); !drive.isOver(); drive.goOn()) {
        const TxVehicleLocation fix = drive.fix();
        fresh.NavProc({&fix, 1});
        // Metres driven since the fork, or 0 on the route itself. From 0 to 300 m the engine may
        // still be undecided, and both answers pass.
        const double astray = way == &route ? 0 : drive.driven() - 600;
        ASSERT_FALSE(astray <= 0 && !isOnRoute()) << drive.driven();
        ASSERT_FALSE(astray > 300 && isOnRoute()) << astray;
      }
      // This engine ends here, but the passenger goes on to the next one.
      fresh.SetUser(nullptr, 0);
    }
  }
}

// First in a street of high houses, later while the car stands at a light.
TEST_F(EverydayDrive, FixesThatDriftToARoadBesideTheRouteDontLeaveIt) {
  const std::vector<Place> way = {{0, 0}, {4000, 0}};
  const std::vector<Place> beside = {{0, 25}, {4000, 25}};
  passenger.AddMmTile(tileOf(1, listOf(road(1, way), road(2, beside))));
  follow(way);
  engine.SetUser(&passenger, NE_MODE_ROUTES | NE_MODE_TILES);
  int second = 0;
  for (Drive drive(way, 12); !drive.isOver(); ++second) {
    // The car stands for 30 s while the second drift begins, and its headings are random then.
    const bool stands = second >= 200 && second < 230;
    const int drifting = second % 200;
    TxVehicleLocation fix = stands ? drive.standingFix() : drive.fix();
    // The drift grows for 20 s to 25 m, which is right on the other road, stays until 60 and is
    // gone at 80: at 10 and at 70 it is 12.5 m. Later values are negative and clamped to 0.
    fix.m_nLat += units(25 * std::clamp(std::min(drifting, 80 - drifting) / 20.0, 0.0, 1.0));
    cycle(fix);
    ASSERT_TRUE(isOnRoute()) << second;
    stands ? drive.stand() : drive.goOn();
  }
}

}  // namespace
