/*
 * Moves a position along a route and checks where it ends up and what it reports about the way
 * ahead. The fixture's route runs 1000 m east to a corner and then 300 m south, as two segments of
 * one edge each. SetRouteManager puts the position on the first point; walking by distance or by
 * edges then changes its indices, its range within the current piece and its location together.
 * UpdateFragment refreshes the stored distances, times and turn types, so it follows the walk.
 */
#include <gtest/gtest.h>

#include "positioning/route/TxOnRoute.h"
#include "positioning/support/TJunction.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

struct OnRoute : testing::Test {
  TxRouteManager manager;
  // Declared after the manager, so it is destroyed first and its pointer to the manager does not
  // dangle.
  TxOnRoute position;

  OnRoute() {
    TJunction::setRoute(manager);
    EXPECT_TRUE(position.SetRouteManager(&manager));
  }

  TxSegment& segment(int i) { return *manager.GetRoute(0)->GetSegment(i); }
  void expectAt(Place place) const {
    EXPECT_NEAR(position.m_Location.m_nLat, at(place).m_nLat, 3);
    EXPECT_NEAR(position.m_Location.m_nLon, at(place).m_nLon, 3);
  }
  // The distance is cut to whole units, which is one reason why places are compared with a
  // tolerance.
  void walk(double metres) { position.WalkRoute(static_cast<int>(units(metres)), WALK_ALL); }
};

TEST_F(OnRoute, WalksRoundTheCornerAndBack) {
  EXPECT_EQ(position.GetCurrentRouteID(), TJunction::routeId);
  expectAt({-1000, 0});
  EXPECT_EQ(position.m_Location.m_nHeading, 90);

  // 1000 m use up the first segment and the other 100 m lead south, leaving 200 m of the second.
  walk(1100);
  EXPECT_EQ(position.segment_index, 1);
  expectAt({0, -100});
  EXPECT_EQ(position.m_Location.m_nHeading, 180);
  EXPECT_NEAR(position.GetDistanceToTurn(), units(200), 3);
  EXPECT_NEAR(position.GetDistPassed(), units(1100), 3);

  walk(-600);
  EXPECT_EQ(position.segment_index, 0);
  expectAt({-500, 0});
  position.WalkRoute(0, WALK_ALL);
  expectAt({-500, 0});
  // From 500 m, going back 600 m stops at the first point, and the surplus 100 m are dropped.
  walk(-600);
  expectAt({-1000, 0});
  EXPECT_EQ(position.range, 0);
}

TEST_F(OnRoute, StaysOnTheLastPoint) {
  EXPECT_FALSE(position.IsAtTheEndOfRoute());
  walk(1350);
  EXPECT_TRUE(position.IsAtTheEndOfRoute());
  // Here range keeps the 1350 - 1300 = 50 m walked too far, while the location stays on the last
  // point. Code that reads range must expect this at the end.
  EXPECT_NEAR(position.range, units(50), 3);
  expectAt({0, -300});
  EXPECT_EQ(position.GetDistanceToDestination(), 0);
  EXPECT_EQ(position.GetEta2Dest(), 0);
}

TEST_F(OnRoute, TellsDistancesAndTimesAhead) {
  // Set after the route was resolved, so the delay shows up in the times ahead but not in the
  // stored cost. The cost passed is therefore 100 - (60 + 8) = 32.
  manager.GetEdge(TJunction::approach)->m_nDelay = 8;
  segment(0).m_nSegmentType = 1;
  segment(1).m_nTurnType = 9;
  segment(0).m_Flag.m_bWaypoint = true;
  walk(400);
  position.UpdateFragment();
  EXPECT_NEAR(position.m_nDist2Turn, units(600), 3);
  EXPECT_NEAR(position.m_nDist2Dest, units(900), 3);
  EXPECT_NEAR(position.m_nDist2Waypoint, units(600), 3);
  // 10 m/s, and the delay at the corner.
  EXPECT_NEAR(position.m_nEta2Waypoint, 60 + 8, 1);
  EXPECT_NEAR(position.m_nEta2Dest, 90 + 8, 1);
  EXPECT_NEAR(position.GetCostPassed(), 40 - 8, 1) << "the edge's own cost was made before";
  EXPECT_EQ(position.m_nCurTurnType, TJunction::turnRight);
  EXPECT_EQ(position.m_nNextTurnType, 9);

  // With its waypoint passed, the next goal is the destination, 600 + 300 = 900 m ahead.
  segment(0).m_Flag.m_bPassed = true;
  EXPECT_NEAR(position.GetDistanceToUnPassedWaypoint(), units(900), 3);
  EXPECT_NEAR(position.GetEta2UnPassedWaypoint(), 90 + 8, 1);
}

TEST_F(OnRoute, PropagatesOnlyWhileTheRoadKeepsItsHeading) {
  // A heading tolerance of 0 allows no movement at all, even on a straight road.
  position.PropagateRoute(units(500), 0);
  expectAt({-1000, 0});
  position.PropagateRoute(units(500), 30);
  expectAt({-500, 0});
  // The corner turns the road by 90 degrees, more than the 30 allowed, so the position stops there
  // with 100 m left over and keeps the old heading.
  position.PropagateRoute(units(600), 30);
  expectAt({0, 0});
  EXPECT_EQ(position.m_Location.m_nHeading, 90);
}

TEST_F(OnRoute, WalksByEdgesWithinTheRoute) {
  position.WalkEdge(1, false);
  expectAt({0, 0});
  EXPECT_EQ(position.m_Location.m_nHeading, 180);
  // Edge counts beyond the route stop at its ends in both directions.
  position.WalkEdge(5, true);
  expectAt({0, -300});
  position.WalkEdge(-5, false);
  expectAt({-1000, 0});
}

TEST_F(OnRoute, LooksAheadAndBackAcrossSegments) {
  // Each edge has its own end points, so the corner counts twice: the route has four shape points,
  // and the third after the first is the last.
  EXPECT_EQ(*position.NextShape(3), at({0, -300}));
  EXPECT_EQ(position.NextShape(4), nullptr);
  EXPECT_EQ(position.GetNextEdge(), manager.GetEdge(TJunction::turn));
  EXPECT_EQ(position.GetPrevEdge(), nullptr);
  ASSERT_TRUE(position.ResetIndicies(0, 1, 0, 1, 0));
  EXPECT_EQ(*position.PrevShape(3), at({-1000, 0}));
  EXPECT_EQ(position.PrevShape(4), nullptr);
  EXPECT_EQ(position.GetPrevSegment(), &segment(0));
  EXPECT_NEAR(position.CalcDistanceFromHead(), units(1300), 3);
}

TEST_F(OnRoute, RefusesPlacesThatAreNotThere) {
  const double piece = position.GetCurrentDeltaR();
  // A range may exceed its piece by a rounding error, not by more. Refused calls leave the
  // position as it was, which the check of range after them shows.
  EXPECT_TRUE(position.ResetIndicies(0, 0, 0, 0, piece + 5e-7));
  EXPECT_FALSE(position.ResetIndicies(0, 0, 0, 0, piece + 1e-3));
  EXPECT_FALSE(position.ResetIndicies(0, 0, 0, 0, -1));
  EXPECT_FALSE(position.ResetIndicies(1, 0, 0, 0, 0));
  EXPECT_FALSE(position.ResetIndicies(0, 2, 0, 0, 0));
  EXPECT_FALSE(position.ResetIndicies(0, 0, 0, 2, 0));
  EXPECT_EQ(position.range, piece + 5e-7);
  EXPECT_EQ(position.GetDeltaR(0, 0, 1, 0), -1);
}

TEST_F(OnRoute, FindsWaypoints) {
  int found = -1;
  EXPECT_TRUE(position.FindFirstUnPassedWayPointSegIndex(found));
  // Without a marked waypoint the last segment stands in as the goal.
  EXPECT_EQ(found, 1);
  segment(0).m_Flag.m_bWaypoint = true;
  EXPECT_TRUE(position.FindFirstUnPassedWayPointSegIndex(found));
  EXPECT_EQ(found, 0);

  ASSERT_TRUE(position.ResetIndicies(0, 1, 0, 0, 0));
  EXPECT_TRUE(position.FindLastPassedWayPointSegIndex(found));
  // The waypoint behind the position is reported while it isn't marked as passed; once it is, the
  // answer is the last segment.
  EXPECT_EQ(found, 0);
  segment(0).m_Flag.m_bPassed = true;
  EXPECT_TRUE(position.FindLastPassedWayPointSegIndex(found));
  EXPECT_EQ(found, 1);
}

// A route's first answer may come without any geometry.
TEST(OnRouteAttach, WaitsForAFirstEdge) {
  TxRouteManager manager;
  TxOnRoute position;
  EXPECT_FALSE(position.SetRouteManager(&manager));
  setRoute(manager, 1, listOf(TxSegment()));
  EXPECT_FALSE(position.SetRouteManager(&manager));
  // The manager stays attached although the call returned false. The indices remain -1, and
  // walking, propagating or updating must leave them so.
  EXPECT_EQ(position.m_pRouteManager, &manager);
  EXPECT_EQ(position.route_index, -1);
  EXPECT_EQ(position.GetCurrentRoute(), nullptr);
  position.WalkRoute(100, WALK_ALL);
  position.WalkEdge(1, false);
  position.PropagateRoute(100, 30);
  position.UpdateFragment();
  EXPECT_EQ(position.m_nDist2Dest, 0);
  EXPECT_EQ(position.point_index, -1);
}

}  // namespace
