/*
 * Tests how a step collects candidate roads for one fix, links them to those of the step before
 * and ranks them. Insert fills m_Candidates, PointerPrev keeps the history, and Sort or TrainSort
 * then fill lists of pointers to the candidates. The pairwise comparisons answer with an optional:
 * true puts the first candidate ahead, false the second, and an empty one leaves the choice open.
 * Scores are set directly, and a road network is built just for the fork test.
 */
#include <gtest/gtest.h>

#include "positioning/matching/Ranking.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

QzStepCandidate candidate(int id, int distanceScore = 0, int headingScore = 0) {
  QzStepCandidate result;
  result.m_FeatureID = TxIndex(id, 0, 0, 0, FID::TYPE_TILE_EDGE);
  result.m_Score.SetScore(SNAP_SCORE_DISTANCE, distanceScore);
  result.m_Score.SetScore(SNAP_SCORE_HEADING, headingScore);
  return result;
}

std::vector<int> idsOf(const CandidateList& list) {
  std::vector<int> ids;
  for (const QzStepCandidate* entry : list) ids.push_back(entry->m_FeatureID.m_nId0);
  return ids;
}

TEST(Step, HoldsEachEdgeOnceAndTenAtMost) {
  QzStep step;
  for (int id = 1; id <= 10; ++id) EXPECT_NE(step.Insert(candidate(id)), nullptr);
  // Edge 3 is already there and 11 finds the step full; both are refused with null.
  EXPECT_EQ(step.Insert(candidate(3)), nullptr);
  EXPECT_EQ(step.Insert(candidate(11)), nullptr);
  EXPECT_EQ(step.m_Candidates.size(), 10u);
}

// A feature that a tile's border cuts.
TEST(Step, KeepsTheLongestPieceOfAFeature) {
  const auto piece = [](TxEdge& edge, double length) {
    edge.m_dLength = length;
    edge.InitLink();
    QzStepCandidate result = candidate(1);
    result.m_FeatureID.type = FID::TYPE_TILE_FEATURE;
    result.m_pNode = &edge.m_pLink->m_Node[0];
    return result;
  };
  TxEdge edges[3];
  QzStep before;
  QzStepCandidate* previous = before.Insert(candidate(9));
  QzStep step;
  // The piece of 10 is replaced by that of 30, and that of 20 is turned away; the link made here
  // has to survive the exchange.
  step.InsertAndlinkPrev(piece(edges[0], 10), *previous);
  step.Insert(piece(edges[1], 30));
  step.Insert(piece(edges[2], 20));
  ASSERT_EQ(step.m_Candidates.size(), 1u);
  EXPECT_EQ(step.m_Candidates[0].m_pNode->m_pQzEdge, &edges[1]);
  EXPECT_EQ(step.m_Candidates[0].GetPrevious(), previous) << "the links stay";
}

TEST(Step, LinksTheBestOfThePast) {
  std::vector<QzStepCandidate> past;
  // Filled completely before PointerPrev takes addresses, since a growing vector would move its
  // elements.
  for (int i = 0; i < 11; ++i) past.push_back(candidate(i, i));
  QzStepCandidate now = candidate(1, 100);
  for (QzStepCandidate& previous : past) now.PointerPrev(previous);
  now.PointerPrev(past[5]);
  // Ten links are kept: the one with score 0 drops out, and linking 5 again adds nothing.
  EXPECT_EQ(idsOf(now.m_Previous), (std::vector{10, 9, 8, 7, 6, 5, 4, 3, 2, 1}));
  // Its own 100 plus the best predecessor's 10.
  EXPECT_EQ(now.History(1), 110);
}

TEST(Step, SortsByTotal) {
  QzStep step;
  for (const auto& entry : {candidate(1, 5), candidate(2, 9), candidate(3, 5)}) step.Insert(entry);
  step.Sort();
  EXPECT_EQ(idsOf(step.m_Sorted), (std::vector{2, 1, 3}));
  step.Insert(candidate(4, 50));
  step.Sort();
  EXPECT_EQ(idsOf(step.m_Sorted), (std::vector{2, 1, 3, 4})) << "the order of before stays";
}

TEST(Step, RatesTheLeadOfEachCandidate) {
  struct Case {
    std::vector<int> shapeScores;
    std::vector<double> confidences;
  };
  // Confidence is the share of the total: 30 and 10 give 0.75 and 0.25. A lone candidate gets 1
  // even with score 0, two zeros get nothing, and a negative score counts as none.
  for (const Case& test : {Case{{30}, {1}}, Case{{0}, {1}}, Case{{30, 10}, {0.75, 0.25}},
                           Case{{0, 0}, {0, 0}}, Case{{10, -10}, {1, 0}}}) {
    QzStep step;
    int id = 0;
    for (const int score : test.shapeScores)
      step.Insert(candidate(++id))->m_Score.SetScore(SNAP_SCORE_SHAPE, score);
    step.Sort();
    step.CalPositionConfidence();
    for (size_t i = 0; i < test.confidences.size(); ++i)
      EXPECT_DOUBLE_EQ(step.m_Candidates[i].m_dPositionConfidence, test.confidences[i]);
  }
}

TEST(Ranking, StartsWithTheBestScores) {
  QzStep step;
  step.m_bRestart = true;
  for (const auto& entry : {candidate(1, 10, 10), candidate(2, 30, 20), candidate(3, 50, 50)})
    step.Insert(entry);
  // The route score counts for m_RouteSorted alone: there candidate 1 has 20 + 40 against 50, in
  // m_Sorted 20 against 50.
  step.m_Candidates[0].m_Score.SetScore(SNAP_SCORE_ROUTE, 40);
  // This one has the best score, 100, but a deviated candidate is left out of both lists.
  step.m_Candidates[2].m_bDeviated = true;
  step.TrainSort({});
  EXPECT_EQ(idsOf(step.m_Sorted), (std::vector{2, 1}));
  EXPECT_EQ(idsOf(step.m_RouteSorted), (std::vector{1, 2}));

  for (QzStepCandidate& entry : step.m_Candidates) entry.m_bDeviated = true;
  step.TrainSort({});
  EXPECT_EQ(idsOf(step.m_Sorted), (std::vector{2, 1})) << "without usable ones the lists stay";
}

TEST(Ranking, GivesABonusToCloseSeconds) {
  QzStep step;
  step.m_bRestart = true;
  // Candidate 2 is 4 behind the best and gets the bonus of 10; candidate 3, 5 behind, gets none.
  for (const auto& entry : {candidate(1, 60), candidate(2, 56), candidate(3, 55), candidate(4, 40)})
    step.Insert(entry);
  step.TrainSort({});
  std::vector<int> bonuses;
  for (const QzStepCandidate& entry : step.m_Candidates)
    bonuses.push_back(entry.m_Score.Score(SNAP_SCORE_HISTORY));
  EXPECT_EQ(bonuses, (std::vector{10, 10, 0, 0}));
}

// With history another road needs the better shape, too.
TEST(Ranking, StaysOnTheRoadUnlessTheOtherFitsBetter) {
  struct Case {
    int history;
    int shapeMean;
    std::vector<int> order;
  };
  // In the last case there is no history, and candidate 1 leads in spite of the lower distance
  // score, 20 against 40.
  for (const Case& test : {Case{10, 50, {2, 1}}, Case{10, 40, {1, 2}}, Case{0, 50, {1, 2}}}) {
    QzStep step;
    for (const auto& entry : {candidate(1, 20), candidate(2, 40)}) step.Insert(entry);
    for (QzStepCandidate& entry : step.m_Candidates) {
      entry.m_Score.SetScore(SNAP_SCORE_HISTORY, test.history);
      entry.m_nShapeMeanA = 45;
    }
    step.m_Candidates[1].m_nShapeMeanA = test.shapeMean;
    step.m_Candidates[1].m_dLat = 100;
    step.TrainSort({});
    EXPECT_EQ(idsOf(step.m_Sorted), test.order);
  }
}

TEST(Ranking, PrefersTheRouteCloseBy) {
  struct Case {
    double apart;
    int routeHeading;
    int otherHeading;
    std::optional<bool> first;  // the one on the route
  };
  // The route may fit the heading somewhat worse: a difference larger by 20 or 19 still wins, one
  // larger by 30 doesn't. At 26 apart it has no advantage.
  for (const Case& test :
       {Case{10, 40, 20, true}, Case{10, 50, 20, {}}, Case{10, 50, 31, true}, Case{26, 0, 0, {}}}) {
    QzStepCandidate onRoute = candidate(1);
    QzStepCandidate other = candidate(2);
    onRoute.m_bOnRoute = true;
    onRoute.m_nDeltaHeading = static_cast<int16_t>(test.routeHeading);
    other.m_nDeltaHeading = static_cast<int16_t>(test.otherHeading);
    other.m_dLat = test.apart;
    EXPECT_EQ(Compare_Route_DistandHeading(onRoute, other), test.first);
    const auto second = Compare_Route_DistandHeading(other, onRoute);
    EXPECT_EQ(second, test.first ? std::optional(!*test.first) : std::nullopt);
  }
}

TEST(Ranking, KeepsParallelRoadsApartUntilTheirForkIsForgotten) {
  QzStepCandidate a = candidate(1);
  QzStepCandidate b = candidate(2);
  b.m_dLat = 41;
  EXPECT_EQ(Compare_Parallel_roads(a, b), std::nullopt);
  b.m_dLat = 39;
  EXPECT_EQ(Compare_Parallel_roads(a, b), true);
  b.m_bOnRoute = true;
  EXPECT_EQ(Compare_Parallel_roads(a, b), false);
  b.m_bOnRoute = false;

  // Both come from one fork 100 m back.
  const auto trunk = road(1, {{0, 0}, {100, 0}});
  const auto left = road(2, {{100, 0}, {300, 10}});
  const auto right = road(3, {{100, 0}, {300, -10}});
  for (TxEdge* edge : {trunk.get(), left.get(), right.get()}) edge->InitLink();
  TxEdgeNode& fork = trunk->m_pLink->m_Node[1];
  // Linked both ways, so that the walk back from either branch finds the fork.
  for (TxEdge* edge : {left.get(), right.get()}) {
    fork.AddSuccessors(&edge->m_pLink->m_Node[0]);
    edge->m_pLink->m_Node[0].AddPredecessors(&fork);
  }
  a.m_pNode = &left->m_pLink->m_Node[0];
  b.m_pNode = &right->m_pLink->m_Node[0];
  a.m_dOffset = b.m_dOffset = 100;
  EXPECT_EQ(Compare_Parallel_roads(a, b), std::nullopt);
  // Now a has gone 160 from the fork and the shared origin no longer counts.
  a.m_dOffset = 160;
  EXPECT_EQ(Compare_Parallel_roads(a, b), true);
}

}  // namespace
