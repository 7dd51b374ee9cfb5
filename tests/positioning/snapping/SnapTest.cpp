/*
 * Checks how a position fix is projected onto an edge and how a stored result is read back.
 * Snap2Edge looks for the best piece within the limits and direction asked for, then fills the
 * candidate with place, distances, heading, scores and, on a linked edge, the node where travel
 * enters. ReadSnapNode rebuilds such a candidate from the node and the offset along the edge. The
 * fix is passed as a changeable object, because an unknown heading is written back to it.
 */
#include <gtest/gtest.h>

#include "positioning/snapping/Snap.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// The limit flags rule pieces out, and the rate flags give points to those that remain.
constexpr int everything =
    SNAP_LIMIT_HEADING | SNAP_LIMIT_DISTANCE | SNAP_RATE_HEADING | SNAP_RATE_DISTANCE;

SnapOptions options(int flags) {
  return {.flags = flags, .maxDist = 50, .headingLimit = 45, .distWeight = 50, .headingWeight = 50};
}

TEST(Snap, FindsThePlaceBesideTheFix) {
  const auto edge = road(1, {{0, 0}, {100, 0}, {100, -200}});
  edge->InitLink();
  // Heading 355 is 5 degrees from north, while the second piece is digitised southwards. Travel
  // thus enters at the tail, and the offset is counted from there: 200 - 60 = 140 m.
  TxVehicleLocation fix = fixAt({110, -60}, 355, 10, 0);
  QzSnapCandidate out;
  ASSERT_EQ(Snap::Snap2Edge(*edge, fix, options(everything), out), 1);

  EXPECT_EQ(out.m_nPointIdx, 1);
  EXPECT_TRUE(out.m_nInside);
  EXPECT_NEAR(out.m_dLat, at({100, -60}).m_nLat, 0.5);
  EXPECT_NEAR(out.m_dLon, at({100, -60}).m_nLon, 0.5);
  EXPECT_NEAR(out.m_dDistance, units(10), 0.5);
  EXPECT_NEAR(out.m_dDist2Head, units(160), 1);
  EXPECT_NEAR(out.m_dDist2Tail, units(140), 1);
  // Travel goes against the digitised direction.
  EXPECT_EQ(out.m_nDirection, ROAD_DIRECTION_BACKWARD);
  EXPECT_EQ(out.m_nHeading, 0);
  EXPECT_EQ(out.m_nDeltaHeading, 5);
  EXPECT_EQ(out.m_pNode, &edge->m_pLink->m_Node[1]);
  EXPECT_EQ(out.m_dOffset, out.m_dDist2Tail);
  EXPECT_EQ(out.m_Score.Score(SNAP_SCORE_DISTANCE), 40);
  // 5 of the 45 degrees allowed cost a ninth of the weight: 50 * (1 - 5 / 45) = 44, without the
  // fraction.
  EXPECT_EQ(out.m_Score.Score(SNAP_SCORE_HEADING), 44);
  EXPECT_EQ(out.m_Score.Total(), 84);
}

TEST(Snap, FixBeyondTheEndSnapsToTheEnd) {
  const auto edge = road(1, {{0, 0}, {100, 0}});
  TxVehicleLocation fix = fixAt({130, 0}, 90, 10, 0);
  QzSnapCandidate out;
  ASSERT_EQ(Snap::Snap2Edge(*edge, fix, options(SNAP_LIMIT_DISTANCE), out), 1);
  EXPECT_FALSE(out.m_nInside);
  // The fix lies in line with the road, so the overshoot is the whole distance.
  EXPECT_NEAR(out.m_dOvershoot, units(30), 1);
  EXPECT_NEAR(out.m_dDistance, units(30), 1);
  EXPECT_EQ(out.m_dDist2Tail, 0);
  EXPECT_EQ(out.m_dLon, at({100, 0}).m_nLon);
  EXPECT_EQ(out.m_pNode, nullptr) << "the edge isn't linked";
}

TEST(Snap, NothingWithinTheLimitsLeavesTheCandidate) {
  const auto edge = road(1, {{0, 0}, {100, 0}});
  TxVehicleLocation far = fixAt({50, 80}, 90, 10, 0);
  TxVehicleLocation across = fixAt({50, 0}, 0, 10, 0);
  QzSnapCandidate out;
  // A mark to show that a failed call writes nothing to the candidate.
  out.m_dLat = 5;
  EXPECT_EQ(Snap::Snap2Edge(*edge, far, options(everything), out), 0);
  // On the road but at right angles to it: 90 degrees exceed the limit of 45.
  EXPECT_EQ(Snap::Snap2Edge(*edge, across, options(everything), out), 0);
  EXPECT_EQ(out.m_dLat, 5);
}

// The road leads to the east.
TEST(Snap, HeadingDependsOnTheDirectionOfTheRoad) {
  struct {
    int roadDir;
    int flags;
    int heading;
    int difference;
    RoadDirection direction;
  } const cases[] = {
      {2, everything & ~SNAP_LIMIT_HEADING, 270, 0, ROAD_DIRECTION_BACKWARD},
      {1, everything & ~SNAP_LIMIT_HEADING, 270, 180, ROAD_DIRECTION_FORWARD},
      {0, everything & ~SNAP_LIMIT_HEADING, 270, 0, ROAD_DIRECTION_BACKWARD},
      {3, everything & ~SNAP_LIMIT_HEADING, 90, 180, ROAD_DIRECTION_FORWARD},
      {4, everything, 280, 10, ROAD_DIRECTION_BACKWARD},
      {1, SNAP_LIMIT_HEADING | SNAP_LIMIT_DISTANCE, 270, 180, ROAD_DIRECTION_BACKWARD},
  };
  for (const auto& each : cases) {
    const auto edge = road(1, {{0, 0}, {100, 0}}, each.roadDir);
    TxVehicleLocation fix = fixAt({50, 5}, each.heading, 10, 0);
    QzSnapCandidate out;
    SnapOptions request = options(each.flags);
    // Two headings differ by 180 at most, so this limit rejects nothing and each case shows the
    // chosen direction and the difference alone.
    request.headingLimit = 360;
    ASSERT_EQ(Snap::Snap2Edge(*edge, fix, request, out), 1);
    EXPECT_EQ(out.m_nDeltaHeading, each.difference) << each.roadDir;
    EXPECT_EQ(out.m_nDirection, each.direction) << each.roadDir;
  }
}

TEST(Snap, SecondHeadingMayFitInstead) {
  const auto edge = road(1, {{0, 0}, {100, 0}}, 2);
  TxVehicleLocation fix = fixAt({50, 5}, 0, 10, 0);
  QzSnapCandidate out;
  SnapOptions request = options(everything);
  // The first heading is 90 degrees off either way along the road; the second is 10 off the way
  // back, 270, and saves the snap.
  request.heading2 = 260;
  ASSERT_EQ(Snap::Snap2Edge(*edge, fix, request, out), 1);
  EXPECT_EQ(out.m_nDeltaHeading, 10);
  EXPECT_EQ(out.m_nHeading, 270);
}

TEST(Snap, UnknownHeadingBecomesThatOfTheRoad) {
  for (const int roadDir : {0, 1}) {
    const auto edge = road(1, {{0, 0}, {100, 0}}, roadDir);
    TxVehicleLocation fix = fixAt({50, 5}, -1, 10, 0);
    QzSnapCandidate out;
    EXPECT_EQ(Snap::Snap2Edge(*edge, fix, options(everything), out), 1);
    // The fix itself is changed: it takes the heading in which the road may be travelled, east for
    // 1 and west for 0.
    EXPECT_EQ(fix.m_nHeading, roadDir == 1 ? 90 : 270);
  }
}

// A hairpin: 300 m to the east and 20 m farther north back again.
TEST(Snap, ChoosesBetweenThePiecesOfAHairpin) {
  const auto edge = road(1, {{0, 0}, {300, 0}, {300, 20}, {0, 20}});
  QzSnapCandidate out;
  // Gives the number of the chosen piece, or -1 when nothing fits.
  const auto pieceFor = [&](Place place, int heading, const SnapOptions& request) {
    TxVehicleLocation fix = fixAt(place, heading, 10, 0);
    return Snap::Snap2Edge(*edge, fix, request, out) ? out.m_nPointIdx : -1;
  };
  EXPECT_EQ(pieceFor({150, 4}, 90, options(everything)), 0);
  // The road may be used both ways, so the piece 4 m away wins although it is digitised westwards.
  EXPECT_EQ(pieceFor({150, 16}, 90, options(everything)), 2);

  SnapOptions forward = options(everything);
  forward.dir = ROAD_DIRECTION_FORWARD;
  EXPECT_EQ(pieceFor({150, 16}, 90, forward), 0) << "only this piece leads east";

  SnapOptions stretch = options(everything);
  // The last piece starts 300 + 20 = 320 m along the edge, so from 330 m on it is the one left,
  // even with the first piece nearer.
  stretch.from = units(330);
  EXPECT_EQ(pieceFor({150, 4}, 90, stretch), 2);
}

TEST(Snap, ReadsTheSamePlaceFromItsNode) {
  const auto edge = road(1, {{0, 0}, {100, 0}, {100, 0}, {100, -200}});
  edge->InitLink();
  edge->m_FeatureID = TxIndex(0, 1, 2, 0, FID::TYPE_NR_EDGE);
  // The feature id holds the place in route 0; the list also has the one in route 1, which the
  // call below asks for.
  edge->m_vRouteIndex = {{0, 1, 2}, {1, 3, 4}};
  TxVehicleLocation fix = fixAt({105, -60}, 180, 10, 0);
  QzSnapCandidate snapped;
  SnapOptions request = options(everything);
  const TxNavThreshold threshold;
  // Both ways must score against the same distance limit, or the totals below couldn't be equal.
  request.maxDist = threshold.m_nPosThresh;
  ASSERT_EQ(Snap::Snap2Edge(*edge, fix, request, snapped), 1);

  QzSnapCandidate read;
  ASSERT_TRUE(Snap::ReadSnapNode(fix, snapped, read, threshold, 1));
  EXPECT_NEAR(read.m_dLat, snapped.m_dLat, 1e-3);
  EXPECT_NEAR(read.m_dLon, snapped.m_dLon, 1e-3);
  EXPECT_NEAR(read.m_dDistance, snapped.m_dDistance, 1e-2);
  EXPECT_EQ(read.m_nHeading, 180);
  EXPECT_EQ(read.m_Score.Total(), snapped.m_Score.Total());
  EXPECT_EQ(read.m_nPointIdx, 2);
  EXPECT_TRUE(read.m_nInside);
  EXPECT_EQ(read.m_nRouteIdx, 1) << "the numbers of the route that was asked for";
  EXPECT_EQ(read.m_nSegIdx, 3);
  EXPECT_EQ(read.m_nEdgeIdx, 4);

  // From the other end, on the corner: the piece without length takes its neighbour's heading.
  read.m_pNode = &edge->m_pLink->m_Node[1];
  // The full length counted from the tail leads to the first point. Piece 0 is then travelled
  // westwards, which gives 270, and a place on the very end isn't inside.
  read.m_dOffset = edge->m_dLength;
  ASSERT_TRUE(Snap::ReadSnapCandidate(read));
  EXPECT_EQ(read.m_nHeading, 270);
  EXPECT_EQ(read.m_nPointIdx, 0);
  EXPECT_FALSE(read.m_nInside);

  // A snap node that was never filled can't be read.
  EXPECT_FALSE(Snap::ReadSnapNode(fix, QzSnapNode(), read, threshold, -1));
}

}  // namespace
