/*
 * Exercises a road edge with its two end nodes, the index that identifies map features, and the
 * bounding box check. An edge is first given its points and the producer's values; Resolve then
 * derives lengths, heading, bounds and time cost from them. InitLink creates the node pair that
 * connections and successors hang on, so tests that touch m_pLink call it first. Places are metres
 * east and north, turned into coordinates by the helpers.
 */
#include <gtest/gtest.h>

#include "positioning/model/TxEdge.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// Entry i of m_vPointDist is the length of the piece from point i to the next. The last point
// starts no piece, so it holds 0, and the others add up to 300 + 400 = 700 m.
TEST(Edge, DerivesItsGeometryFromThePoints) {
  TxEdge edge;
  edge.m_vPoints = {at({0, 0}), at({300, 0}), at({300, -400})};
  edge.m_nLength = 1000;
  edge.m_nSpeedLimitF = 100;
  edge.Resolve();

  ASSERT_EQ(edge.m_vPointDist.size(), 3u);
  EXPECT_NEAR(edge.m_vPointDist[0], units(300), 1);
  EXPECT_NEAR(edge.m_vPointDist[1], units(400), 1);
  EXPECT_EQ(edge.m_vPointDist[2], 0);
  EXPECT_NEAR(edge.m_dLength, units(700), 1);
  EXPECT_EQ(edge.m_nLength, 1000) << "the producer's length stays";
  EXPECT_EQ(edge.m_nStartHeading, 90);
  EXPECT_EQ(edge.m_nMinLat, at({0, -400}).m_nLat);
  EXPECT_EQ(edge.m_nMaxLon, at({300, 0}).m_nLon);
  // The cost rests on the producer's length, not the derived one: 1000 * 160 / 100 = 1600.
  EXPECT_EQ(edge.m_nTimeCost, 1600);
  EXPECT_NEAR(edge.GetRestLength(1), units(400), 1);
  EXPECT_EQ(edge.GetRestLength(3), 0);
}

// The time speed goes before the limit, and the limit before the default speed; with none of them
// the result is that of a speed of 40. So 1000 * 160 / 80 = 2000, though the default is 50. Each
// unit of delay adds 16, and the extra cost is added as it is.
TEST(Edge, TimeCostTakesTheFirstSpeedThereIs) {
  TxEdge edge;
  edge.m_nLength = 1000;
  EXPECT_EQ(edge.ResolveTimeCost(), 4000);
  edge.m_nDefaultSpeed = 50;
  edge.m_nSpeedLimitB = 80;
  EXPECT_EQ(edge.ResolveTimeCost(), 2000);
  edge.m_nTimeSpeed = 160;
  edge.m_nDelay = 2;
  edge.m_nExtraCost = 5;
  EXPECT_EQ(edge.ResolveTimeCost(), 1000 + 32 + 5);
}

TEST(Edge, NodesKnowTheirEndAndItsHeadings) {
  // The first two points coincide.
  const auto edge = road(1, {{0, 0}, {0, 0}, {100, 0}, {100, 100}}, 1);
  edge->InitLink();
  TxEdgeNode& head = edge->m_pLink->m_Node[0];
  TxEdgeNode& tail = edge->m_pLink->m_Node[1];
  EXPECT_EQ(head.TwinNode(), &tail);
  EXPECT_EQ(tail.TwinNode(), &head);

  // The heading inwards looks from the node into the edge. At the head the piece without length is
  // skipped, which gives 90; at the tail it is 180, and outwards the opposite, 0.
  short heading = 0;
  ASSERT_TRUE(head.GetInDirHeading(heading));
  EXPECT_EQ(heading, 90);
  ASSERT_TRUE(tail.GetInDirHeading(heading));
  EXPECT_EQ(heading, 180);
  ASSERT_TRUE(tail.GetOutDirHeading(heading));
  EXPECT_EQ(heading, 0);

  struct {
    int direction;
    bool fromHead;
    bool fromTail;
  } const cases[] = {{0, false, true}, {1, true, false}, {2, true, true}, {4, true, true}};
  for (const auto& each : cases) {
    edge->m_nRoadDir = static_cast<int8_t>(each.direction);
    EXPECT_EQ(head.BeWalk2TwinNode(), each.fromHead) << each.direction;
    EXPECT_EQ(tail.BeWalk2TwinNode(), each.fromTail) << each.direction;
  }

  int lat;
  int lon;
  const TxEdgeNode detached;
  EXPECT_EQ(detached.TwinNode(), nullptr);
  EXPECT_FALSE(detached.GetCoordinates(lat, lon));
  EXPECT_FALSE(detached.GetInDirHeading(heading));
}

// Direction 0 leaves the edge by its head and 1 by its tail, so just the connections at that end
// count.
TEST(Edge, FollowersDependOnTheDirectionOfTravel) {
  TxEdge edge;
  TxEdge atHead;
  TxEdge atTail;
  edge.m_FeatureID = TxIndex(1, 0, 0, 0, FID::TYPE_TILE_EDGE);
  atHead.m_FeatureID = TxIndex(2, 0, 0, 0, FID::TYPE_TILE_EDGE);
  atTail.m_FeatureID = TxIndex(3, 0, 0, 0, FID::TYPE_TILE_EDGE);
  EXPECT_FALSE(edge.IsConnect(atHead));
  edge.InitLink();
  edge.m_pLink->m_vHeadConnect = {atHead.m_FeatureID};
  edge.m_pLink->m_vTailConnect = {atTail.m_FeatureID};

  struct {
    int direction;
    bool head;
    bool tail;
  } const cases[] = {
      {0, true, false}, {1, false, true}, {2, true, true}, {3, false, false}, {4, false, false}};
  for (const auto& each : cases) {
    edge.m_nRoadDir = static_cast<int8_t>(each.direction);
    EXPECT_EQ(edge.IsConnect(atHead), each.head) << each.direction;
    EXPECT_EQ(edge.IsConnect(atTail), each.tail) << each.direction;
  }
  edge.m_nRoadDir = 2;
  // A listed neighbour with direction 3 is no follower, although the edge itself may be left at
  // that end.
  atHead.m_nRoadDir = 3;
  EXPECT_FALSE(edge.IsConnect(atHead));
}

TEST(Edge, CopyHasNodesOfItsOwnWithoutTheLinks) {
  const auto edge = road(1, {{0, 0}, {100, 0}});
  const auto next = road(2, {{100, 0}, {200, 0}});
  edge->InitLink();
  next->InitLink();
  edge->m_pLink->m_vTailConnect = {TxIndex(2, 0, 0, 0, FID::TYPE_TILE_EDGE)};
  edge->m_pLink->m_Node[1].AddSuccessors(&next->m_pLink->m_Node[0]);
  // Adding the same successor again must not make a second entry.
  edge->m_pLink->m_Node[1].AddSuccessors(&next->m_pLink->m_Node[0]);
  EXPECT_EQ(edge->m_pLink->m_Node[1].m_vSuccessors.size(), 1u);

  const TxEdge copy(*edge);
  EXPECT_EQ(copy.m_vPoints, edge->m_vPoints);
  EXPECT_EQ(copy.m_pLink->m_vTailConnect, edge->m_pLink->m_vTailConnect);
  // The copied node has to point back to the copy, or it would lead to the source edge.
  EXPECT_EQ(copy.m_pLink->m_Node[1].m_pQzEdge, &copy);
  EXPECT_TRUE(copy.m_pLink->m_Node[1].m_vSuccessors.empty());
}

TEST(Edge, PackedPointsComeBack) {
  TxEdge edge;
  edge.m_vPoints = {{100, 200}, {103, 198}, {110, 198}};
  const auto points = edge.m_vPoints;
  edge.ConvertPointToRelative();
  // Each point after the first becomes the step from its predecessor: 103 - 100 = 3 and 198 - 200
  // = -2.
  EXPECT_EQ(edge.m_vPoints, (std::vector<TxPoint>{{100, 200}, {3, -2}, {7, 0}}));
  edge.ConvertPointToAbsolute();
  EXPECT_EQ(edge.m_vPoints, points);

  // CalcLength counts the bytes of a signed number; -8388609 is one below what three bytes hold.
  // CalcPointLength has seven bits per byte, so one byte ends at 63 and two at 8191.
  EXPECT_EQ(TxEdge::CalcLength(-128), 1);
  EXPECT_EQ(TxEdge::CalcLength(128), 2);
  EXPECT_EQ(TxEdge::CalcLength(-8388609), 4);
  EXPECT_EQ(TxEdge::CalcPointLength(63), 1);
  EXPECT_EQ(TxEdge::CalcPointLength(-65), 2);
  EXPECT_EQ(TxEdge::CalcPointLength(8192), 3);
}

TEST(Index, FeaturesAreTheSameInBothDirections) {
  TxIndex index(1, 2, 3, 4, FID::TYPE_TILE_FEATURE);
  TxIndex turned = index;
  turned.Reverse();
  EXPECT_FALSE(index == turned);
  EXPECT_TRUE(index.IsSame(turned));
  turned.m_nId3 = 5;
  EXPECT_FALSE(index.IsSame(turned));

  index.type = FID::TYPE_TILE_EDGE;
  turned = index;
  turned.Reverse();
  EXPECT_TRUE(index == turned);
}

// At 60 degrees the cosine is one half, so a margin of 100 reaches 200 units in longitude but 100
// in latitude. A negative margin shrinks the box, and boxes that touch at a corner still overlap.
TEST(BoundingBox, MarginGrowsWithTheLatitude) {
  const QzBoundingBox box(0, 6000000, 1000, 6001000);
  EXPECT_TRUE(box.BoundingBoxCheck(1190, 6000000, 100));
  EXPECT_FALSE(box.BoundingBoxCheck(1210, 6000000, 100));
  EXPECT_FALSE(box.BoundingBoxCheck(500, 6001101, 100));
  EXPECT_FALSE(box.BoundingBoxCheck(500, 6000050, -68));
  EXPECT_TRUE(box.BoundingBoxCheck(QzBoundingBox(1000, 6001000, 2000, 6002000)));
  EXPECT_FALSE(box.BoundingBoxCheck(QzBoundingBox(1001, 6001000, 2000, 6002000)));
}

}  // namespace
