/*
 * Walks a small road network in units of the map and checks which places the trees and helper
 * functions reach. A TxEdgeNode stands for one end of an edge and for travel that starts there:
 * head(0) with an offset runs along the first road, tail(1) runs back along the second. At the far
 * end the walk goes on to that end's successors. Lengths of 100 units let the expected figures be
 * added up by hand.
 */
#include <gtest/gtest.h>

#include "positioning/matching/HazardSpotTree.h"
#include "positioning/matching/RoadWalk.h"
#include "positioning/matching/TxTopoTree.h"
#include "positioning/snapping/Snap.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// The map's unit of length, which is a round number here.
Place unitsEast(double units) { return {units * metresPerUnit, 0}; }

// Three roads of 100 units in a row from the west, each with a name of its number and the last one
// with the first one's, and a road to the south from the end of the first.
class Roads : public testing::Test {
 protected:
  Roads() {
    edges.push_back(road(0, {unitsEast(0), unitsEast(100)}));
    edges.push_back(road(1, {unitsEast(100), unitsEast(200)}));
    edges.push_back(road(2, {unitsEast(200), unitsEast(300)}));
    edges.push_back(road(3, {unitsEast(100), {111.316, -111.316}}));
    for (const auto& edge : edges) {
      // Has to precede the joins below, which use the end nodes inside m_pLink.
      edge->InitLink();
      edge->m_OfficialNames.m_vNames.resize(1);
      edge->m_OfficialNames.m_vNames[0].SetOwnText(edge->m_nEdgeID == 3 ? "Side" : "Main");
    }
    join({&tail(0), &head(1), &head(3)});
    join({&tail(1), &head(2)});
  }

  TxEdgeNode& head(size_t edge) { return edges[edge]->m_pLink->m_Node[0]; }
  TxEdgeNode& tail(size_t edge) { return edges[edge]->m_pLink->m_Node[1]; }
  static void join(const std::vector<TxEdgeNode*>& ends) {
    for (TxEdgeNode* from : ends)
      for (TxEdgeNode* to : ends) {
        if (from == to) continue;
        from->AddSuccessors(to);
        to->AddPredecessors(from);
      }
  }

  std::vector<std::unique_ptr<TxEdge>> edges;
};

// By edge and whole units.
std::vector<std::pair<int, int>> numbers(const std::vector<TxTopoTree::Place>& places) {
  std::vector<std::pair<int, int>> result;
  for (const auto& place : places)
    result.emplace_back(place.m_pNode->m_pQzEdge->m_nEdgeID,
                        static_cast<int>(std::lround(place.m_dOffset)));
  std::ranges::sort(result);
  return result;
}

using Numbers = std::vector<std::pair<int, int>>;

TEST_F(Roads, TreeReachesWhatTravelAllows) {
  struct Case {
    double distance;
    int sideDirection;
    Numbers ends;
    Numbers passed;
  };
  // From offset 20, a distance of 120 uses 80 up to the joint and 40 on both roads after it. With
  // direction 0 the side road can't be entered from its head. With 1000 the roads run out, so
  // there are no end points, just passed edges.
  for (const Case& test : {Case{30, 2, {{0, 50}}, {}}, Case{120, 2, {{1, 40}, {3, 40}}, {{0, 100}}},
                           Case{120, 0, {{1, 40}}, {{0, 100}}},
                           Case{1000, 1, {}, {{0, 100}, {1, 100}, {2, 100}, {3, 100}}}}) {
    SCOPED_TRACE(test.distance);
    edges[3]->m_nRoadDir = static_cast<int8_t>(test.sideDirection);
    TxTopoTree tree(&head(0), 20);
    tree.Expand(test.distance);
    EXPECT_EQ(numbers(tree.GetEndPoints()), test.ends);
    EXPECT_EQ(numbers(tree.GetPassedEdges()), test.passed);
  }
}

TEST_F(Roads, TreeGoesOnInTheNextTile) {
  const auto beyond = road(4, {unitsEast(290), unitsEast(400)});
  beyond->InitLink();
  // The next tile's road overlaps by 10 units, so the walk enters it at offset 10: 130 - 100 + 10
  // = 40.
  tail(2).m_Clone = {&beyond->m_pLink->m_Node[0], 10};
  TxTopoTree tree(&head(2), 0);
  tree.Expand(130);
  EXPECT_EQ(numbers(tree.GetEndPoints()), (Numbers{{4, 40}}));
}

TEST_F(Roads, ForwardSearchFindsTheTurnThatFitsBetter) {
  const TxNavThreshold threshold;
  const auto find = [&](Place place, int heading) {
    TxVehicleLocation fix = fixAt(place, heading, 10, 1);
    QzStepCandidate source;
    QzSnapNode node;
    node.m_pNode = &head(0);
    // The last place is 5 units before the fork; a fix south of the fork with heading 170 then
    // points to the side road.
    node.m_dOffset = 95;
    EXPECT_TRUE(Snap::ReadSnapNode(fix, node, source, threshold, -1));
    QzForwardSearchTree tree(source, fix, threshold);
    tree.Expand(50);
    std::vector<int> found;
    for (const auto& entry : tree.GetFound())
      found.push_back(entry.m_Place.m_pNode->m_pQzEdge->m_nEdgeID);
    return found;
  };
  EXPECT_EQ(find({111, -10}, 170), std::vector{3});
  EXPECT_EQ(find({111, -2}, 95), std::vector<int>{}) << "still on its way ahead";
}

TEST_F(Roads, FindsForksOnBothSides) {
  QzSnapNode place;
  place.m_pNode = &head(0);
  place.m_dOffset = 30;
  EXPECT_NEAR(DistanceToFork(place), 70, 1);
  EXPECT_EQ(DistanceFromFork(place), QzMatIndicator::noBifurcation);
  place.m_pNode = &head(2);
  EXPECT_EQ(DistanceToFork(place), QzMatIndicator::noBifurcation);
  // 30 on the third road and 100 on the second; the joint between them has two ends and is no
  // fork.
  EXPECT_NEAR(DistanceFromFork(place), 130, 1);
}

TEST_F(Roads, PlaceMovesAheadWhileTheRoadIsStraight) {
  QzSnapCandidate place;
  place.m_pNode = &head(0);
  place.m_dOffset = 30;
  place.m_nHeading = 90;
  QzSnapCandidate moved;
  EXPECT_NEAR(PropagateTopo(place, 100, 45, moved), 100, 0.01);
  EXPECT_EQ(moved.m_pNode, &head(1));
  EXPECT_NEAR(moved.m_dOffset, 30, 1);
  EXPECT_NEAR(PropagateTopo(place, 1000, 45, moved), 270, 2) << "up to the dead end";
  EXPECT_EQ(moved.m_pNode, &head(2));
}

std::vector<int> spotsOf(HazardSpotTree& tree, TxEdgeNode& root, double offset, double limit) {
  // The tree is used again for another root, so it is emptied first; the names must be set before
  // Expand, which passes over spots on roads named differently.
  tree.Clear();
  tree.SetRoot(&root, offset);
  tree.SetEdgeNames(root.m_pQzEdge);
  tree.Expand(limit);
  std::vector<int> distances;
  for (const HazardSpotIndi& spot : tree.GetSpots()) distances.push_back(spot.m_nDistance);
  std::ranges::sort(distances);
  return distances;
}

TEST_F(Roads, AlertPointsBelongToTheRoadAndTheDirection) {
  edges[0]->m_vHazardSpots = {{.m_nOffset = 20}, {.m_nOffset = 60}};
  edges[1]->m_vHazardSpots = {{.m_nOffset = 50, .m_nDirection = 2}};
  edges[2]->m_vHazardSpots = {{.m_nOffset = 10, .m_nDirection = 1}};
  edges[3]->m_vHazardSpots = {{.m_nOffset = 5}};

  const auto ahead = HazardSpotTreeFactory::Create(0);
  // Ahead of offset 20: 60 - 20 = 40 and 80 + 100 + 10 = 190. The spot with direction 2 counts
  // just for travel against the road, and the side road has another name.
  EXPECT_EQ(spotsOf(*ahead, head(0), 20, 2000), (std::vector{40, 190}));
  EXPECT_EQ(spotsOf(*ahead, tail(1), 0, 2000), (std::vector{50, 139, 179}));
  const auto around = HazardSpotTreeFactory::Create(1);
  // This kind also looks back: 20 - 30 = -10. The spot on the third road, 180 ahead, is beyond
  // 170.
  EXPECT_EQ(spotsOf(*around, head(0), 30, 170), (std::vector{-10, 30}));
  EXPECT_EQ(HazardSpotTreeFactory::Create(2), nullptr);
}

}  // namespace
