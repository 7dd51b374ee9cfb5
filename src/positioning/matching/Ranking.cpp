/*
 * Orders the candidates of a step by rules that compare two at a time, into a general list and one
 * with additional rules and scores for routes. A rule either decides or passes the pair on, so the
 * order of the rules is their priority, and the last one has to decide. A restarted step uses a
 * short set of rules without history; otherwise position, shape and history count too. At the end
 * the best roads receive a bonus as their history score, which must wait until both lists are
 * ranked because the general ranking reads that score. Both lists point into m_Candidates and hold
 * only while it stays unchanged.
 */
#include "positioning/matching/Ranking.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/model/TxEdge.h"

namespace CPNL {

namespace {

using ScoreTypes = std::initializer_list<QzSnapScoreType>;

struct Criteria {
  bool routeList;
  // Doesn't own its values: the array behind it lives as long as the call of Rank that it is
  // written in, so a copy of the criteria mustn't outlive that call.
  ScoreTypes scores;
  int route;         // to prefer
  double gpsOffset;  // within which a candidate on a route wins
  int scoreMargin;
};

int SumOf(const QzStepCandidate& candidate, ScoreTypes types) {
  int sum = 0;
  for (const QzSnapScoreType type : types) sum += candidate.m_Score.Score(type);
  return sum;
}

double DistanceOf(const QzStepCandidate& a, const QzStepCandidate& b) {
  return QzMath::distance_DM5(a.m_dLat, a.m_dLon, b.m_dLat, b.m_dLon);
}

int HeadingBetween(const QzStepCandidate& a, const QzStepCandidate& b) {
  return QzMath::CalDeltaHeading(a.m_nHeading, b.m_nHeading);
}

int ShapeScoreGap(const QzStepCandidate& a, const QzStepCandidate& b) {
  return std::abs(a.m_Score.Score(SNAP_SCORE_SHAPE) - b.m_Score.Score(SNAP_SCORE_SHAPE));
}

// Decides when at least one of the two lies on a route and scores at least as well.
std::optional<bool> CompareRouteScores(const QzStepCandidate& a, const QzStepCandidate& b) {
  const bool bothOnRoute = a.IsOnRoute() && b.IsOnRoute();
  const auto sum = [&](const QzStepCandidate& candidate) {
    const int scores = SumOf(candidate, {SNAP_SCORE_DISTANCE, SNAP_SCORE_ROUTE, SNAP_SCORE_SPEED});
    // Heading counts only where two route candidates point clearly apart; otherwise it merely
    // breaks a tie below.
    const bool byHeading = bothOnRoute && HeadingBetween(a, b) > 45;
    return scores + (byHeading ? candidate.m_Score.Score(SNAP_SCORE_HEADING) : 0);
  };
  const int difference = sum(a) - sum(b);
  // A candidate off the routes can't win here. On the route with 30 against 25 wins, but with 20
  // against 25 the pair goes to the next rule.
  if (difference > 0 && a.IsOnRoute()) return true;
  if (difference < 0 && b.IsOnRoute()) return false;
  if (difference == 0 && bothOnRoute)
    return a.m_Score.Score(SNAP_SCORE_HEADING) > b.m_Score.Score(SNAP_SCORE_HEADING);
  return {};
}

// The second one needs a better score and the better fitting shape.
bool IsFirstAheadByShape(const QzStepCandidate& a, const QzStepCandidate& b,
                         const Criteria& criteria) {
  // A shape gap of at least the margin makes shape alone decide who is better; below it the sum of
  // the scores does.
  const bool byShape = ShapeScoreGap(a, b) >= criteria.scoreMargin;
  const bool better = byShape
                          ? b.m_Score.Score(SNAP_SCORE_SHAPE) > a.m_Score.Score(SNAP_SCORE_SHAPE)
                          : SumOf(b, criteria.scores) > SumOf(a, criteria.scores);
  // Without a history bonus on both sides the first one stays ahead, whatever the scores say.
  const bool haveHistory =
      a.m_Score.Score(SNAP_SCORE_HISTORY) != 0 && b.m_Score.Score(SNAP_SCORE_HISTORY) != 0;
  return !(better && haveHistory && b.m_nShapeMeanA >= a.m_nShapeMeanA &&
           b.m_nShapeDevC <= a.m_nShapeDevC && b.m_nShapeMeanC <= a.m_nShapeMeanC);
}

bool IsFirstAheadAtStart(const QzStepCandidate& a, const QzStepCandidate& b,
                         const Criteria& criteria) {
  if (const auto ahead = Compare_PreferRoute(a, b, criteria.route)) return *ahead;
  // A tie keeps the present order.
  return SumOf(b, criteria.scores) <= SumOf(a, criteria.scores);
}

bool IsFirstAhead(const QzStepCandidate& a, const QzStepCandidate& b, const Criteria& criteria) {
  if (const auto ahead = Compare_PreferRoute(a, b, criteria.route)) return *ahead;
  // These two rules come before the general ones, so that in the route list nearness and score on
  // the route outweigh shape.
  if (criteria.routeList) {
    if (const auto ahead = Compare_GPSOffset(a, b, criteria.gpsOffset)) return *ahead;
    if (const auto ahead = CompareRouteScores(a, b)) return *ahead;
  }
  if (const auto ahead = Compare_Route_DistandHeading(a, b)) return *ahead;
  if (const auto ahead = Compare_Parallel_roads(a, b)) return *ahead;
  // On a roundabout that belongs to the route, the route candidate leads before shape is compared.
  if (criteria.routeList && a.IsOnRoute() != b.IsOnRoute() &&
      (a.IsOnRoute() ? a : b).m_nRoadType == roundaboutRoadType)
    return a.IsOnRoute();
  return IsFirstAheadByShape(a, b, criteria);
}

// The rules aren't transitive, so the order of the comparisons belongs to the result.
template <class Rule>
void Rank(CandidateList& list, const Criteria& criteria, Rule isFirstAhead) {
  // A sort from the standard library needs a consistent order and can't replace this. If B beats
  // A, A beats C and C beats B, then A, B, C becomes B, A, C, then C, A, B, and finally C, B, A.
  for (size_t i = 0; i < list.size(); ++i)
    for (size_t j = i + 1; j < list.size(); ++j)
      if (!isFirstAhead(*list[i], *list[j], criteria)) std::swap(list[i], list[j]);
}

// Roads that scored nearly as well as the best one go into the next step with a bonus.
void SetSortBonus(const CandidateList& ranked, const TxNavThreshold& threshold) {
  int best = 0;
  for (QzStepCandidate* candidate : ranked) {
    const int score =
        SumOf(*candidate, {SNAP_SCORE_DISTANCE, SNAP_SCORE_HISTORY, SNAP_SCORE_SPEED});
    const bool first = candidate == ranked.front();
    if (first) best = score;
    // With a best score of 80 and a margin of 10, a score of 71 gets the bonus and 70 doesn't. The
    // first one gets it even with a margin of 0. The sum above still contains the old history
    // score, which this line replaces.
    const bool close = first || score > best - threshold.m_nScoreMargin;
    candidate->m_Score.SetScore(SNAP_SCORE_HISTORY, close ? threshold.m_nSortBonus : 0);
  }
}

// An edge can be part of several routes, so each of its places is checked.
bool BelongsTo(const TxEdge& edge, int route) {
  return std::ranges::any_of(edge.m_vRouteIndex,
                             [route](const RIndex& place) { return place.m_nRoute == route; });
}

// Several nodes of the same edge don't make a fork. An empty list yields true, so callers test for
// that themselves.
bool AreOfOneEdge(const std::vector<TxEdgeNode*>& nodes) {
  return std::ranges::all_of(
      nodes, [&](const TxEdgeNode* node) { return node->m_pQzEdge == nodes.front()->m_pQzEdge; });
}

}  // namespace

void QzStep::TrainSort(const TxNavThreshold& threshold) {
  const auto isUsable = [](const QzStepCandidate& candidate) { return !candidate.m_bDeviated; };
  // With nothing usable the lists and scores stay as they were.
  if (std::ranges::none_of(m_Candidates, isUsable)) return;
  m_Sorted.clear();
  for (QzStepCandidate& candidate : m_Candidates)
    if (isUsable(candidate)) m_Sorted.push_back(&candidate);
  m_RouteSorted = m_Sorted;
  CalPositionConfidence();

  // A restarted step has no history to trust, so distance and heading decide, and the offset and
  // margin of 0 are never read.
  if (m_bRestart) {
    Rank(m_Sorted, {false, {SNAP_SCORE_DISTANCE, SNAP_SCORE_HEADING}, m_nRouteIndex, 0, 0},
         IsFirstAheadAtStart);
    Rank(m_RouteSorted,
         {true, {SNAP_SCORE_DISTANCE, SNAP_SCORE_HEADING, SNAP_SCORE_ROUTE}, m_nRouteIndex, 0, 0},
         IsFirstAheadAtStart);
  } else {
    // The distance expected from earlier fixes may raise the limit but not lower it: with a
    // threshold of 40, 37.8 gives 40 and 52.9 gives 52.
    const double gpsOffset =
        std::max(std::trunc(m_dReferenceDistance), static_cast<double>(threshold.m_nPosThresh));
    const int margin = threshold.m_nScoreMargin;
    Rank(m_Sorted,
         {false,
          {SNAP_SCORE_DISTANCE, SNAP_SCORE_HISTORY, SNAP_SCORE_SPEED},
          m_nRouteIndex,
          gpsOffset,
          margin},
         IsFirstAhead);
    Rank(m_RouteSorted,
         {true, {SNAP_SCORE_DISTANCE, SNAP_SCORE_SPEED}, m_nRouteIndex, gpsOffset, margin},
         IsFirstAhead);
  }
  // Goes by the general list, so route scores have no part in who gets the bonus.
  SetSortBonus(m_Sorted, threshold);
}

std::optional<bool> Compare_PreferRoute(const QzStepCandidate& a, const QzStepCandidate& b,
                                        int route) {
  // A negative route means no preference, as RouteToPrefer returns it without routes.
  if (route < 0) return {};
  if (!Expect(a.m_pNode && a.m_pNode->m_pQzEdge && b.m_pNode && b.m_pNode->m_pQzEdge, "false"))
    return {};
  const TxEdge& edgeA = *a.m_pNode->m_pQzEdge;
  const TxEdge& edgeB = *b.m_pNode->m_pQzEdge;
  // Unless both ids are of this type, membership in the route isn't compared.
  if (edgeA.m_FeatureID.type != FID::TYPE_NR_EDGE || edgeB.m_FeatureID.type != FID::TYPE_NR_EDGE)
    return {};
  const bool first = BelongsTo(edgeA, route);
  // Both or neither on the route tells nothing.
  if (first == BelongsTo(edgeB, route)) return {};
  return first;
}

std::optional<bool> Compare_GPSOffset(const QzStepCandidate& a, const QzStepCandidate& b,
                                      double limit) {
  if (a.IsOnRoute() == b.IsOnRoute()) return {};
  const QzStepCandidate& onRoute = a.IsOnRoute() ? a : b;
  // A forward candidate is measured from its rival, others by their own distance. With a limit of
  // 40, an offset of 39.9 wins and 40 doesn't.
  const double offset = onRoute.m_bForwardCandidate ? DistanceOf(a, b) : onRoute.m_dDistance;
  if (offset >= limit) return {};
  return a.IsOnRoute();
}

std::optional<bool> Compare_Route_DistandHeading(const QzStepCandidate& a,
                                                 const QzStepCandidate& b) {
  if (a.IsOnRoute() == b.IsOnRoute() || DistanceOf(a, b) > 25) return {};
  const QzStepCandidate& onRoute = a.IsOnRoute() ? a : b;
  const QzStepCandidate& other = a.IsOnRoute() ? b : a;
  // Deltas of 50 on the route and 20 beside it leave the pair open; 50 and 35 still favour the
  // route.
  if (onRoute.m_nDeltaHeading >= 45 && other.m_nDeltaHeading <= 30) return {};
  return a.IsOnRoute();
}

std::optional<bool> Compare_Parallel_roads(const QzStepCandidate& a, const QzStepCandidate& b) {
  // All four must be close for the roads to count as parallel; one clear difference leaves the
  // pair to later rules.
  if (std::abs(a.m_nShapeMeanC - b.m_nShapeMeanC) > 10 || HeadingBetween(a, b) > 10 ||
      ShapeScoreGap(a, b) > 5 || DistanceOf(a, b) > 40)
    return {};
  if (!a.IsOnRoute() && !b.IsOnRoute()) {
    constexpr int limit = 150;
    int distanceA;
    int distanceB;
    TxIndex forkA;
    TxIndex forkB;
    const bool found =
        g_FindPriBifurcation(a.m_pNode, static_cast<int>(a.m_dOffset), limit, distanceA, forkA) &&
        g_FindPriBifurcation(b.m_pNode, static_cast<int>(b.m_dOffset), limit, distanceB, forkB);
    // Roads that split at the same fork a short way back can still be told apart by shape. The
    // distances and forks are read only if both searches succeeded, as the second one may not have
    // run.
    if (found && distanceA < limit && distanceB < limit && forkA.IsSame(forkB)) return {};
  }
  // False only if the second one alone is on a route; in all other cases the present order stays,
  // which avoids flipping between equal roads.
  return a.IsOnRoute() || !b.IsOnRoute();
}

bool g_FindPriBifurcation(const TxEdgeNode* node, int offset, int limit, int& distance,
                          TxIndex& edge) {
  // Set first, so the outputs are defined even when the search fails.
  distance = std::numeric_limits<int>::max();
  edge.ReSet();
  int walked = 0;
  // The limit is tested before an edge is added, so the distance found can exceed it: 140 walked
  // plus an edge of 60 returns 200. Callers compare again.
  while (node && walked <= limit) {
    // Where several edges join, the way back is ambiguous and the search gives up.
    if (node->m_vPredecessors.empty() || !AreOfOneEdge(node->m_vPredecessors)) return false;
    const TxEdgeNode* before = node->m_vPredecessors.front();
    // Starting 30 up an edge, with a fork at the far end of the 80 long edge behind it, the sums
    // are 30, then 110.
    walked += offset;
    if (!before->m_vSuccessors.empty() && !AreOfOneEdge(before->m_vSuccessors)) {
      distance = walked;
      edge = before->m_pQzEdge->m_FeatureID;
      return true;
    }
    node = before->TwinNode();
    offset = static_cast<int>(before->m_pQzEdge->m_dLength);
  }
  return false;
}

}  // namespace CPNL
