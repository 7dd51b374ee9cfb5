/*
 * Drives a simulated vehicle over a fork of three roads and checks what the navigation engine
 * tells its user. A cycle passes one fix to the engine with SetFix and runs OneProc; the tests
 * then read the outcome from passenger.seen. The passenger supplies the tile with the roads and,
 * where a test sets one, the route, and has to be set as the engine's user before the first cycle.
 * The test of the steps bypasses the engine and feeds fixes to a trajectory directly.
 */
#include <gtest/gtest.h>

#include "positioning/engine/Drive.h"
#include "positioning/matching/QzTrajectory.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// Tiles numbered by coordinates, with their roads linked: a road from the west that forks into one
// ahead and one to the south. All of it lies in one tile.
//
//   1 (250 m)     3 (250 m)
//   ------------+-----------
//               | 2 (250 m)
struct LinkedTown {
  static std::unique_ptr<TxEdge> makeRoad(int id) {
    auto edge = id == 1   ? road(1, {{0, 0}, {250, 0}})
                : id == 2 ? road(2, {{250, 0}, {250, -250}})
                          : road(3, {{250, 0}, {500, 0}});
    // The route's copies of the roads get the same index as the tile's, so both name the same
    // road.
    edge->m_FeatureID = indexOf(id);
    edge->m_OfficialNames.m_vNames.resize(1);
    edge->m_OfficialNames.m_vNames[0].SetOwnText(id == 2 ? "Side" : "Main");
    return edge;
  }
  static TxIndex indexOf(int id) { return {id, 0, 0, 0, FID::TYPE_TILE_FEATURE}; }

  static std::unique_ptr<TxTile> makeTile() {
    auto tile = std::make_unique<TxTile>();
    // The tile's number is worked out from the origin and gives back its south-west corner, so
    // that the box of 1024 by 1024 units holds the origin.
    TxTile::Coord2Ti(originLon, originLat, tile->m_nTileID);
    int west;
    int south;
    TxTile::Ti2Coord(tile->m_nTileID, west, south);
    tile->SetBoundingBox(west, south, west + 1024, south + 1024);
    for (int id = 1; id <= 3; ++id) {
      auto edge = makeRoad(id);
      edge->InitLink();
      // Road 1 meets the others at its last point, roads 2 and 3 at their first, so the indices go
      // to the tail or the head list.
      for (int other = 1; other <= 3; ++other)
        if (other != id)
          (id == 1 ? edge->m_pLink->m_vTailConnect : edge->m_pLink->m_vHeadConnect)
              .push_back(indexOf(other));
      tile->AddEdge(indexOf(id), std::move(edge));
    }
    return tile;
  }
};

class LinkedTiles : public testing::Test {
 protected:
  LinkedTiles() { passenger.AddMmTile(LinkedTown::makeTile()); }
  ~LinkedTiles() override { engine.SetUser(nullptr, 0); }

  void cycle(Drive& drive) {
    engine.SetFix(drive.fix());
    engine.OneProc();
  }
  std::string nameOfRoad() const {
    const auto& names = passenger.seen.m_MatIndicator.m_StreetName.m_OfficialNames.m_vNames;
    return names.empty() ? "" : *names[0].Text();
  }

  Passenger passenger{SOLUTION_AUTO};
  TxNavEngine engine{{}};
};

TEST_F(LinkedTiles, FollowTheVehicleWithoutARoute) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  const QzMatIndicator& matched = passenger.seen.m_MatIndicator;
  for (Drive drive({{0, 0}, {250, 0}, {250, -250}}, 10, 2); !drive.isOver(); drive.goOn()) {
    cycle(drive);
    SCOPED_TRACE(drive.driven());
    ASSERT_TRUE(passenger.has(NAV_STATUS_ROAD | NAV_STATUS_ALIGNED));
    ASSERT_LT(distanceOf(passenger.place(), drive.place()), 10);
    // The fork is 250 m along; before it the distance ahead is compared, after it the distance
    // back.
    const bool before = drive.driven() <= 250;
    ASSERT_EQ(matched.m_nEdgeID, before ? 1 : 2);
    ASSERT_EQ(nameOfRoad(), before ? "Main" : "Side");
    const int toFork =
        before ? matched.m_nDistToNextBifurcation : matched.m_nDistFromLastBifurcation;
    ASSERT_NEAR(toFork * metresPerUnit, std::abs(250 - drive.driven()), 10);
  }
}

TEST_F(LinkedTiles, FollowTheRouteUntilTheVehicleLeavesIt) {
  // The route turns south onto road 2, while the drive goes straight on to road 3.
  setRoute(passenger.GetRouteManager(), 1,
           listOf(segmentOf(listOf(LinkedTown::makeRoad(1))),
                  segmentOf(listOf(LinkedTown::makeRoad(2)))));
  engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);
  passenger.IniNav(nullptr);
  for (Drive drive({{0, 0}, {250, 0}, {500, 0}}, 10, 2); !drive.isOver(); drive.goOn()) {
    cycle(drive);
    SCOPED_TRACE(drive.driven());
    if (drive.driven() <= 250) {
      ASSERT_TRUE(passenger.has(NAV_STATUS_ROUTE));
      ASSERT_NEAR(passenger.metresToTurn(), 250 - drive.driven(), 4);
    } else if (drive.driven() >= 300) {
      // Between 250 and 300 m nothing is checked, which leaves the engine time to notice the
      // departure.
      ASSERT_FALSE(passenger.has(NAV_STATUS_ROUTE));
      ASSERT_EQ(passenger.seen.m_MatIndicator.m_nEdgeID, 3);
    }
  }
}

TEST_F(LinkedTiles, TakeTheUsersWordForTheRoad) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  Drive drive({{200, 0}, {250, 0}, {500, 0}}, 10);
  const auto driveTo = [&](double metres) {
    for (; drive.driven() < metres; drive.goOn()) cycle(drive);
  };
  driveTo(50);
  std::vector<QzMatIndicator> roads;
  EXPECT_TRUE(passenger.GetAllAroundCandidates(roads, true, 30));
  EXPECT_EQ(roads.size(), 2u) << "the third leads elsewhere";
  EXPECT_TRUE(passenger.GetAllCachedCandidates(roads));
  EXPECT_EQ(roads[0].m_FeatureID, LinkedTown::indexOf(1));

  EXPECT_TRUE(passenger.SelectCandidate(LinkedTown::indexOf(3), true, 30));
  driveTo(60);
  EXPECT_TRUE(passenger.seen.m_MatIndicator.m_bUserSelected);
  EXPECT_EQ(passenger.seen.m_MatIndicator.m_nEdgeID, 3);
  driveTo(70);
  EXPECT_FALSE(passenger.seen.m_MatIndicator.m_bUserSelected);
}

TEST_F(LinkedTiles, TellWhereTheRoadLeads) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  Drive drive({{0, 0}, {250, 0}}, 10);
  for (int second = 0; second < 5; ++second, drive.goOn()) cycle(drive);
  const TxVehicleLocation& fix = passenger.seen.m_RawLocation;
  TxVehicleLocation ahead;
  // There is nothing to predict for 0 m; 500 m would pass the fork at 250, where the way is open;
  // 100 m end before it.
  EXPECT_EQ(passenger.Snap_MMpredict(fix, 0, ahead), TxNavEngineUser::PREDICT_FAILED);
  EXPECT_EQ(passenger.Snap_MMpredict(fix, 500, ahead), TxNavEngineUser::PREDICT_FORK);
  EXPECT_EQ(passenger.Snap_MMpredict(fix, 100, ahead), TxNavEngineUser::PREDICT_DONE);
  EXPECT_NEAR(QzMath::distance_DM5(fix.m_nLat, fix.m_nLon, ahead.m_nLat, ahead.m_nLon), 100, 1);
}

TEST_F(LinkedTiles, StayWhileAStepNeedsThem) {
  engine.SetUser(&passenger, NE_MODE_TILES);
  Drive drive({{0, 0}, {250, 0}}, 10);
  cycle(drive);
  // Nothing is removed while the steps refer to the tile's roads; after ResetSteps the same call
  // drops it.
  EXPECT_EQ(passenger.GetTileManager().CleanTiles({}, 100), 0);
  passenger.GetTrajectory().ResetSteps();
  EXPECT_EQ(passenger.GetTileManager().CleanTiles({}, 100), 1);
}

// Fixes as they come, without any road.
TEST_F(LinkedTiles, StepsKnowHowTheVehicleMoves) {
  struct Case {
    const char* what;
    double metres;  // from the fix before, to the east
    int seconds;
    bool restart;
    int walked;  // in units
  };
  // 10 m are about 9 units. After 21 seconds the step restarts but still counts its 200 m as 180;
  // 300 m in one second are cut to 16 units, and a move against the heading counts as 0.
  for (const Case& test :
       {Case{"a normal step", 10, 1, false, 9}, Case{"a gap", 200, 21, true, 180},
        Case{"too far for the speed", 300, 1, false, 16}, Case{"back in time", 10, -5, false, 9},
        Case{"backwards", -10, 1, false, 0}}) {
    QzTrajectory trajectory(passenger);
    trajectory.Step(fixAt({0, 0}, 90, 10, 100));
    EXPECT_TRUE(trajectory.CurrentStep()->m_bRestart);
    EXPECT_EQ(trajectory.PreviousStep(), nullptr);
    // Cleared so that the flag of the second step has to come from its own fix.
    trajectory.CurrentStep()->m_bRestart = false;
    trajectory.Step(fixAt({test.metres, 0}, 90, 10, 100 + test.seconds));
    EXPECT_EQ(trajectory.CurrentStep()->m_bRestart, test.restart) << test.what;
    EXPECT_NEAR(trajectory.CurrentStep()->m_nWalkDistance, test.walked, 1) << test.what;
    trajectory.Revert(1);
    EXPECT_EQ(trajectory.PreviousStep(), nullptr);
  }
}

// Between the roads the vehicle is where the fix is, and the street nearby gives its name.
TEST(BesideLinkedTiles, TheUserDecodesTheNameOfTheStreet) {
  // The override replaces the name Main of road 1, so finding Decoded shows that the engine asked
  // the user.
  struct Decoder : Passenger {
    Decoder() : Passenger(SOLUTION_AUTO) {}
    void DecodingEdgeAdminNames(TxEdge& edge) override {
      edge.m_OfficialNames.m_vNames[0].SetOwnText("Decoded");
    }
  } passenger;
  passenger.AddMmTile(LinkedTown::makeTile());
  TxNavEngine engine{{}};
  engine.SetUser(&passenger, NE_MODE_TILES);
  // 60 m south of road 1: too far to count as on the road, near enough for the street's name.
  engine.SetFix(fixAt({100, -60}, 90, 10, 1));
  engine.OneProc();
  // Done before the checks, because ASSERT_EQ may leave the test early.
  engine.SetUser(nullptr, 0);
  EXPECT_FALSE(passenger.has(NAV_STATUS_ROAD));
  EXPECT_NEAR(passenger.place().north, -60, 1);
  const auto& names = passenger.seen.m_MatIndicator.m_StreetName.m_OfficialNames.m_vNames;
  ASSERT_EQ(names.size(), 1u);
  EXPECT_EQ(*names[0].Text(), "Decoded");
}

}  // namespace
