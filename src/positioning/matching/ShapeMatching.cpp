/*
 * Works on the candidates of the trajectory's current step, in place and before they are ranked.
 * It marks those that lie on a route, penalises roads whose speed limit the vehicle exceeds, flags
 * those that the vehicle has strayed from, and rates how well a candidate's past follows the shape
 * of the fixes. Results stay on the candidates as flags and scores. The deviation check asks
 * whether a candidate is on the route, and the shape rating sums distance scores of earlier steps,
 * so both rely on these being set beforehand.
 */
#include <algorithm>
#include <cmath>

#include "positioning/common/Invariant.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/matching/QzTrajectory.h"
#include "positioning/snapping/Snap.h"

// The filters between the search for candidates and their ranking.

namespace CPNL {

namespace {

// Projects a candidate's place onto an edge of the route and records it if it is the best so far.
void SetNodeRouteFlag(QzStepCandidate& candidate, TxEdge& routeEdge, const TxVehicleLocation& fix,
                      const TxNavThreshold& threshold) {
  // The copy keeps the fix's heading but takes the candidate's coordinates, so the distance
  // measured is the one between the tile's road and the route's, not the vehicle's own offset.
  TxVehicleLocation place = fix;
  place.m_nLat = candidate.m_dLat;
  place.m_nLon = candidate.m_dLon;
  QzSnapCandidate onRoute;
  // The distance limit is asked for only until a first route edge is accepted. From then on a
  // further edge has to beat the stored score instead.
  const int limit = candidate.m_bOnRoute ? 0 : SNAP_LIMIT_DISTANCE;
  if (Snap::Snap2Edge(routeEdge, place,
                      {.flags = SNAP_RATE_HEADING | SNAP_RATE_DISTANCE | limit,
                       .maxDist = threshold.m_nPosThresh,
                       .headingLimit = threshold.m_nHeadingThresh,
                       .distWeight = threshold.m_nDistWeight,
                       .headingWeight = threshold.m_nHeadingWeight},
                      onRoute) <= 0)
    return;
  const int score = BaseScore(onRoute);
  // An equal score keeps the edge that was found first.
  if (candidate.m_bOnRoute && score <= candidate.m_nRouteScore) return;
  candidate.m_bOnRoute = true;
  candidate.m_nRouteScore = score;
  candidate.m_nRouteEdgeID = routeEdge.m_nEdgeID;
}

// A road has one id for each direction. A tile holds it under the id of the way it was digitised, a
// route under that of the way it is travelled. A street digitised to the east, a route to the west:
// the ids are the same but for the direction, so m_bReserved is false. A vehicle that goes west
// runs backward on the tile's edge, and is on the route; one that goes east is not. While it
// stands, either direction counts. AdjustCandidate later takes the route's direction from
// m_bReserved.
void CheckEdgeFlag(QzStepCandidate& candidate, TxEdge& routeEdge, const TxVehicleLocation& fix,
                   const TxNavThreshold& threshold, bool moving) {
  if (!candidate.m_FeatureID.IsSame(routeEdge.m_FeatureID)) return;
  const bool routeRunsForward = candidate.m_FeatureID == routeEdge.m_FeatureID;
  const bool vehicleRunsForward = candidate.m_nDirection == ROAD_DIRECTION_FORWARD;
  candidate.m_bReserved = routeRunsForward;
  if (!moving || vehicleRunsForward == routeRunsForward)
    SetNodeRouteFlag(candidate, routeEdge, fix, threshold);
}

// A candidate and those that it came from, newest first.
std::vector<const QzStepCandidate*> HistoryOf(const QzStepCandidate& candidate, int steps) {
  // The candidate itself is the first entry, so index k is k steps back, which is also how
  // ShapeMatch numbers its fixes.
  std::vector<const QzStepCandidate*> history;
  for (const QzStepCandidate* past = &candidate; past && steps > 0; past = past->GetPrevious()) {
    history.push_back(past);
    --steps;
  }
  return history;
}

template <class Value, class Function>
std::vector<Value> Series(const std::vector<const QzStepCandidate*>& history, Function valueOf) {
  std::vector<Value> values;
  for (const QzStepCandidate* past : history) values.push_back(valueOf(*past));
  return values;
}

// Adding 0.5 before the cut rounds values that aren't negative to the nearest: 2 and 3 give 2.5,
// then 3. It needs at least one value, as it divides by their number.
template <class Value>
int RoundedMean(const std::vector<Value>& values) {
  double sum = 0;
  for (const Value value : values) sum += value;
  return static_cast<int>(sum / static_cast<double>(values.size()) + 0.5);
}

}  // namespace

void QzTrajectory::MergeRoute() {
  QzStep* step = CurrentStep();
  if (!step) return;
  // Cleared before the mode is looked at, so that no candidate stays on the route after the routes
  // are switched off.
  for (QzStepCandidate& candidate : step->m_Candidates) candidate.m_bOnRoute = false;
  const TxIndicator& indicator = m_User.GetIndicator();
  if (!(indicator.m_nNeMode & NE_MODE_ROUTES)) return;

  TxRoute* route = indicator.m_OnRoute.GetCurrentRoute();
  int first = 0;
  if (!Expect(route && indicator.m_OnRoute.FindLastPassedWayPointSegIndex(first), "pRoute!=NULL"))
    return;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  const TxVehicleLocation& fix = step->m_Location;
  const QzStep* previous = PreviousStep();
  const int slow = threshold.m_nMinHeadingSpeed;
  // Both this fix and the one before must be faster than the limit. With a limit of 5, speeds of 3
  // and then 8 still count as standing, and the direction of travel is ignored. The first step has
  // only its own speed to go by.
  const bool moving = fix.m_nSpeed > slow && (!previous || previous->m_Location.m_nSpeed > slow);
  for (int i = first; i < route->SegmentCount(); ++i) {
    const TxSegment& segment = *route->GetSegment(i);
    for (const auto& edge : segment.Edges())
      for (QzStepCandidate& candidate : step->m_Candidates)
        if (edge) CheckEdgeFlag(candidate, *edge, fix, threshold, moving);
    // The segment with the next waypoint is still searched, but nothing after it. A road that the
    // route uses only beyond that waypoint doesn't count as on the route yet.
    if (segment.m_Flag.IsUnpassedWaypoint()) break;
  }
}

void QzTrajectory::SpeedLimitFilter() {
  QzStep* step = CurrentStep();
  // A penalty only shifts the ranking between rivals, so a single candidate is left alone.
  if (!step || step->m_Candidates.size() == 1) return;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  for (QzStepCandidate& candidate : step->m_Candidates) {
    if (!candidate.m_pNode || !candidate.m_pNode->m_pQzEdge) continue;
    const TxEdge& edge = *candidate.m_pNode->m_pQzEdge;
    const int limit = candidate.m_pNode->IsTail() ? edge.m_nSpeedLimitB : edge.m_nSpeedLimitF;
    // With a limit of 50 and 10 percent the tolerance is 5, and the penalty starts above 55. A
    // limit of 0 gives no penalty, nor does one below m_nSpeedingMinLimit.
    const int tolerance = limit * threshold.m_nSpeedingPercent / 100;
    if (limit != 0 && limit >= threshold.m_nSpeedingMinLimit &&
        step->m_Location.m_nSpeed > limit + tolerance)
      candidate.m_Score.SetScore(SNAP_SCORE_SPEED, threshold.m_nSpeedingPenalty);
  }
}

void QzTrajectory::DetectDeviation() {
  QzStep* step = CurrentStep();
  if (!step) return;
  // A candidate that is already flagged isn't tested again; nothing here takes the flag back.
  for (QzStepCandidate& candidate : step->m_Candidates)
    if (!candidate.m_bDeviated) candidate.m_bDeviated = IsDeviated(*step, candidate);
}

// Compares the candidate's distance with a limit that grows with speed, turning and the reference
// distance, then lets off those near a junction, beside their edge's end or close to the route. It
// also changes m_dReferenceDistance, so calling it is not a mere query.
bool QzTrajectory::IsDeviated(const QzStep& step, QzStepCandidate& candidate) {
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  const TxVehicleLocation& fix = step.m_Location;
  const int turned = QzMath::CalDeltaHeading(candidate.m_nHeading, step.m_nAverageHeading);
  const int off = candidate.m_nDeltaHeading;

  const int slow = threshold.m_nMinHeadingSpeed;
  // Both the average heading and the fix must point against the road, and both speeds must be high
  // enough for a heading to mean something. The distance then no longer matters.
  if (turned > 90 && off > 90 && fix.m_nSpeed > slow && step.m_nAverageSpeed > slow) {
    candidate.m_dReferenceDistance = 0;
    return true;
  }

  int slack = 5;
  const int aligned = threshold.m_nHeadingThresh;
  if (turned < aligned && off < aligned && candidate.m_nInside)
    slack = std::max(slack, QzMath::GetDynamicDist(step.m_nAverageSpeed,
                                                   step.m_nTurningRate - candidate.m_nRoadW));
  const double floor = turned <= 59 && off <= 59 ? 25 : threshold.m_nPosThresh;
  // With a slack of 5 and a reference of 12 the sum is 17.5, which the floor of 25 lifts to 25.
  // With a reference of 30 it is 35.5. In either case farthestOffset is the most that is allowed.
  const double limit = std::min(std::max(slack + candidate.m_dReferenceDistance + 0.5, floor),
                                double{farthestOffset});
  if (candidate.m_dDistance <= limit) return false;

  if (IsAtJunction(step, candidate) && candidate.m_dOffset < limit) {
    // The distance tolerated at the junction becomes the new reference, from which the limit above
    // is built. It can only rise here.
    candidate.m_dReferenceDistance =
        std::max(candidate.m_dReferenceDistance, candidate.m_dDistance);
    return false;
  }
  const bool besideItsEnd = !candidate.m_nInside && off < threshold.m_nStrictHeadingThresh &&
                            candidate.m_dOvershoot < candidate.m_dPerpDistance;
  // This can still save a candidate when the average heading is off by more than 59 degrees, since
  // the floor is then m_nPosThresh, which may be less than 25.
  const bool closeToRoute = candidate.IsOnRoute() && candidate.m_dDistance < 25 && off <= 44;
  return !besideItsEnd && !closeToRoute;
}

// Whether the vehicle may be on its way round the corner that leads to the candidate's edge.
bool QzTrajectory::IsAtJunction(const QzStep& step, const QzStepCandidate& candidate) const {
  if (candidate.m_bForwardCandidate) return true;
  const int reach = std::max(QzMath::GetDynamicDist(step.m_nAverageSpeed, step.m_nTurningRate),
                             m_User.GetNavThreshold().m_nPosThresh);
  const QzStepCandidate* previous = candidate.GetPrevious();
  // The candidate must be near the start of an edge other than the previous one, with the fix's
  // heading between the two. Coming from a road at 0 degrees onto one at 90, a heading of 40 fits.
  return static_cast<int>(candidate.m_dOffset) < reach && previous &&
         previous->m_pNode != candidate.m_pNode &&
         QzMath::bBetweenHeading(previous->m_nHeading, candidate.m_nHeading,
                                 step.m_Location.m_nHeading);
}

void QzTrajectory::ShapeMatch() {
  QzStep* step = CurrentStep();
  if (!step || step->m_Candidates.empty()) return;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();

  std::vector<const TxVehicleLocation*> fixes;
  for (int i = 0; const QzStep* past = StepBack(i); ++i) fixes.push_back(&past->m_Location);
  std::vector<std::vector<const QzStepCandidate*>> histories;
  size_t count = fixes.size();
  for (const QzStepCandidate& candidate : step->m_Candidates) {
    histories.push_back(HistoryOf(candidate, stepCapacity));
    // Candidates are compared over the same number of steps, that of the shortest history. With 8
    // fixes and histories of 8 and 3, just the newest 3 count for both.
    count = std::min(count, histories.back().size());
  }

  for (size_t i = 0; i < histories.size(); ++i) {
    QzStepCandidate& candidate = step->m_Candidates[i];
    const auto& history = histories[i];
    std::vector<int> north;
    std::vector<int> east;
    int score = 0;
    for (size_t k = 0; k < count; ++k) {
      north.push_back(static_cast<int>(history[k]->m_dLat) - static_cast<int>(fixes[k]->m_nLat));
      east.push_back(static_cast<int>(history[k]->m_dLon) - static_cast<int>(fixes[k]->m_nLon));
      score += history[k]->m_Score.Score(SNAP_SCORE_DISTANCE);
    }
    // Rates the spread of the differences, not their size. A track that runs evenly 7 units beside
    // the road has a deviation of 0, so a constant offset costs nothing here.
    const auto rate = [&](const std::vector<int>& differences) {
      return static_cast<int>(QzMath::CalScore(QzMath::STDDEV(differences), threshold.m_nPosThresh,
                                               threshold.m_nDistWeight));
    };
    candidate.m_Score.SetScore(SNAP_SCORE_SHAPE, rate(north) + rate(east));

    // From here on the means and deviations of distance and heading cover the candidate's whole
    // history, not just the steps shared by all.
    const auto offsets =
        Series<double>(history, [](const QzStepCandidate& past) { return past.m_dDistance; });
    const auto headings =
        Series<int>(history, [](const QzStepCandidate& past) { return past.m_nDeltaHeading; });
    candidate.m_nShapeMeanA = score / static_cast<int>(count);
    candidate.m_dShapeDevB = QzMath::STDDEV(offsets);
    candidate.m_nShapeDevC = static_cast<int>(QzMath::STDDEV(headings));
    candidate.m_nShapeMeanB = RoundedMean(offsets);
    candidate.m_nShapeMeanC = RoundedMean(headings);
  }
}

}  // namespace CPNL
