/*
 * Keeps the latest steps of map matching in a ring and opens one for each fix. Step takes over the
 * oldest slot, derives motion, search limits and the preferred route from the fix and the step
 * before, and leaves the step without candidates for the searches that follow. Candidates link
 * back to those of the step before, so a slot can only be reused once the links into it are cut.
 * The host's questions read the current step or search the tiles, and turn a place into its edge
 * by index, which can fail once the route or tile is gone.
 */
#include "positioning/matching/QzTrajectory.h"

#include <algorithm>
#include <cmath>

#include "positioning/common/Invariant.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/log/NAVLogWriter.h"
#include "positioning/tiles/QzSolution.h"

namespace CPNL {

namespace {

constexpr int maxJumpGap = 15;  // seconds

bool HasTileTopology() {
  const QzSolution* solution = QzSolution::Instance();
  return solution && solution->b_Tile_TopoTree();
}

// Lets a limit of the search follow its wanted value upwards by a tenth at a time.
void Widen(int32_t& limit, int wanted) { limit = std::min(limit + limit / 10, wanted); }

// Leaves the speed unset, so a caller that knows it adds it. m_nEdgeID receives the place's edge
// index, while m_FeatureID carries the id that SelectCandidate compares.
QzMatIndicator Describe(const QzSnapCandidate& place, const TxEdge& edge) {
  QzMatIndicator road;
  road.m_Location.m_nLat = place.m_dLat;
  road.m_Location.m_nLon = place.m_dLon;
  road.m_Location.m_nHeading = place.m_nHeading;
  road.m_nTileID = place.m_nTileID;
  road.m_nEdgeID = place.m_nEdgeIdx;
  road.m_FeatureID = place.m_FeatureID;
  road.m_StreetName.SafeCopy(edge);
  road.m_Attribute = edge;
  return road;
}

// Brings in how the vehicle moved before.
void SmoothMotion(QzStep& step, const QzStep& previous) {
  const int heading = step.m_Location.m_nHeading;
  const int before = previous.m_Location.m_nHeading;
  // Halves the weight of older fixes each time: an average of 40 followed by speeds of 20 and 20
  // gives 30, then 25.
  step.m_nAverageSpeed =
      static_cast<int>((previous.m_nAverageSpeed + step.m_Location.m_nSpeed) / 2);
  // A negative heading means the fix has none, so the old average stays and the turning rate keeps
  // the 0 set by FollowPrevious. If only the fix before lacked one, the average starts again from
  // the new heading.
  if (heading < 0) {
    step.m_nAverageHeading = previous.m_nAverageHeading;
  } else if (before >= 0) {
    step.m_nTurningRate =
        (QzMath::CalRelativeDeltaHeading(before, heading) + previous.m_nTurningRate) / 2;
    step.m_nAverageHeading = QzMath::AverageHeading(previous.m_nAverageHeading, heading) % 360;
  }
}

}  // namespace

// Reads the kind of topology once; it stays fixed for the life of the object, and the branches on
// it rely on that.
QzTrajectory::QzTrajectory(TxNavEngineUser& user)
    : m_User(user),
      m_bTileTopology(HasTileTopology()),
      m_JumpDetecter(maxJumpGap),
      m_pHazardSpots(HazardSpotTreeFactory::Create(0)) {}

QzStep* QzTrajectory::StepBack(int steps) {
  // Step n lies in slot (n - 1) % 8. With 10 steps, the current one is in slot 1 and the oldest, 7
  // steps back, in slot 2; going further back would reach a slot that was already reused.
  const int index = m_nSteps - 1 - steps;
  return index >= 0 && steps < stepCapacity ? &m_Steps[static_cast<size_t>(index % stepCapacity)]
                                            : nullptr;
}

int QzTrajectory::SecondsBetween(const TxTrack& from, const TxTrack& to) {
  // The division drops anything under a second, so an increment that grew from 0 to 2500 adds 2
  // and one of 900 adds nothing.
  return to.m_nSecTimeTag - from.m_nSecTimeTag + (to.m_nIncMilliSec - from.m_nIncMilliSec) / 1000;
}

TxEdge* QzTrajectory::FindEdge(const QzSnapInfo& place) {
  // The route index decides what m_nEdgeIdx counts: edges of a route's segment if it is 0 or more,
  // else edges of the tile.
  if (place.m_nRouteIdx >= 0) {
    TxRoute* route = m_User.GetRouteManager().GetRoute(place.m_nRouteIdx);
    const TxSegment* segment = route ? route->GetSegment(place.m_nSegIdx) : nullptr;
    return segment ? segment->GetEdge(place.m_nEdgeIdx) : nullptr;
  }
  const TxTile* tile = m_User.GetTileManager().GetTile(place.m_nTileID);
  return tile ? tile->GetEdge(place.m_nEdgeIdx) : nullptr;
}

// ---- A new step

void QzTrajectory::Step(const TxVehicleLocation& fix) {
  // Must be taken before the count goes up, as CurrentStep depends on it. The pointer stays valid
  // because the new step uses another slot.
  const QzStep* previous = CurrentStep();
  ++m_nSteps;
  QzStep& step = *CurrentStep();
  // The oldest step that stays follows the one whose place this one takes.
  for (QzStepCandidate& candidate :
       m_Steps[static_cast<size_t>(m_nSteps % stepCapacity)].m_Candidates)
    candidate.m_Previous.clear();

  step.Reset();
  step.m_Location = fix;
  step.m_nMaxDevCount = MaxDeviations(fix.m_nSpeed);
  // Only a fix with its own time feeds the detector, and it does so before SetSearchLimits asks
  // for a jump or the latched heading.
  if (fix.m_nIncMilliSec == 0) m_JumpDetecter.UpdateGPS(fix);
  // The order matters: the limits need the average speed found here, and the route choice needs
  // m_bRestart.
  FollowPrevious(step, previous);
  SetSearchLimits(step, previous);
  step.m_nRouteIndex = RouteToPrefer(step, previous);
}

int QzTrajectory::MaxDeviations(double speed) const {
  if (!m_bTileTopology) return m_User.GetNavThreshold().m_nRouteStepCount;
  if (!Expect(m_nNEInterval != 0, "0 != m_nNEInterval")) return 1;
  const double milesPerHour = QzMath::SPEED_DM6PS_TO_MPH(speed);
  // Slower vehicles get more time, turned into a count of steps and rounded to the nearest. An
  // interval of 200 gives 10, 8 or 5 steps; one of 1000 gives 2, 2 or 1.
  const uint32_t time = milesPerHour < 30 ? 2000 : milesPerHour < 55 ? 1500 : 1000;
  return static_cast<int>((time + m_nNEInterval / 2) / m_nNEInterval);
}

void QzTrajectory::FollowPrevious(QzStep& step, const QzStep* previous) {
  const TxVehicleLocation& fix = step.m_Location;
  step.m_nAverageSpeed = static_cast<int>(fix.m_nSpeed);
  step.m_nAverageHeading = fix.m_nHeading;
  step.m_nTurningRate = 0;
  step.m_nWalkDistance = 0;
  step.m_bRestart = !previous;
  if (!previous) return;

  const TxVehicleLocation& before = previous->m_Location;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  step.m_nDevCount = previous->m_nDevCount;
  int seconds = SecondsBetween(before, fix);
  // The clock may run backwards between two fixes; one second then keeps the reach below from
  // turning negative.
  if (seconds < 0) seconds = 1;
  const bool isAfterGap = seconds > threshold.m_nMaxTimeGap;
  if (!isAfterGap) {  // else the vehicle may have parked since
    SmoothMotion(step, *previous);
    step.m_nFixesBeside = previous->m_nFixesBeside;
    step.m_dReferenceDistance = previous->m_dReferenceDistance;
  }
  // Speeds of 100 and 80 over 2 seconds allow 36 plus the position threshold. A longer way isn't
  // believed and is replaced by the threshold alone.
  const double reach = (fix.m_nSpeed + before.m_nSpeed) * seconds / 10 + threshold.m_nPosThresh;
  step.m_nWalkDistance = QzMath::CalWalkDist(
      static_cast<int>(before.m_nLat), static_cast<int>(before.m_nLon), before.m_nHeading,
      static_cast<int>(fix.m_nLat), static_cast<int>(fix.m_nLon), fix.m_nHeading);
  if (step.m_nWalkDistance > reach) step.m_nWalkDistance = threshold.m_nPosThresh;

  const QzStepCandidate* best = previous->GetBestCandidate();
  // Once set, the restart lasts until a step has a best candidate whose heading fits well enough,
  // so one bad match after a gap doesn't end it.
  step.m_bRestart =
      isAfterGap || (previous->m_bRestart &&
                     (!best || best->m_nDeltaHeading > threshold.m_nResearchHeadingThresh));
}

void QzTrajectory::SetSearchLimits(QzStep& step, const QzStep* previous) {
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  const TxVehicleLocation& fix = step.m_Location;
  const double speed = step.m_nAverageSpeed * 0.25;
  step.m_bMoving = speed > 2.5;
  // Narrows with speed: 45 up to a speed of 15, 23 at 30, and no less than 10 from 67.5 on.
  step.m_nHeadingWindow = static_cast<int>(speed > 15 ? std::max(15 / speed * 45, 10.0) + 0.5 : 45);
  const double nearest = threshold.m_nPosThresh;
  // With a threshold of 40 the radius is 40 up to a speed of 15, 80 at 30, and 120 from 45 on.
  step.m_nSearchRadius =
      static_cast<int>(std::clamp(nearest * speed / 15, nearest, 3 * nearest) + 0.5);
  if (m_bTileTopology) return;

  step.m_nLatchedHeading =
      m_JumpDetecter.IsJump() ? fix.m_nHeading : m_JumpDetecter.GetLatchedHeading();
  const int speedNow = static_cast<int>(fix.m_nSpeed);
  const int position = threshold.GetPositionThresh(speedNow, fix.m_nErrSize);
  const int matchPosition = threshold.GetMMPositionThresh(speedNow, fix.m_nErrSize);
  const int heading = threshold.GetHeadingThreshBySpeed(step.m_nAverageSpeed);
  step.m_nPosThresh = position;
  step.m_nMMPosThresh = matchPosition;
  step.m_nHeadingThresh = heading;
  // Limits start from the previous ones only if the way between both fixes passes this test;
  // otherwise the wanted values apply directly. From 50 towards a steady 80 they go 55, 60, 66,
  // 72, 79, 80, whereas a lower wanted value applies at once.
  if (previous && LocationJumpDetecter::g_bWalkable(previous->m_Location, fix)) {
    step.m_nPosThresh = previous->m_nPosThresh;
    step.m_nMMPosThresh = previous->m_nMMPosThresh;
    step.m_nHeadingThresh = previous->m_nHeadingThresh;
    Widen(step.m_nPosThresh, position);
    Widen(step.m_nMMPosThresh, matchPosition);
    Widen(step.m_nHeadingThresh, heading);
  }
}

int QzTrajectory::RouteToPrefer(const QzStep& step, const QzStep* previous) {
  if (!(m_User.GetIndicator().m_nNeMode & NE_MODE_ROUTES)) return -1;
  const QzStepCandidate* head = previous ? previous->GetBestCandidateRouteEx() : nullptr;
  // Stays on the route that the last match followed, so that the preference doesn't jump between
  // alternatives. After a restart, or for user index 0, the current route counts instead.
  if (!step.m_bRestart && m_User.GetUserIndex() > 0 && head && head->IsOnRoute())
    return head->m_nRouteIdx;
  return m_User.GetRouteManager().GetCurRoute();
}

// ---- Steps as a whole

void QzTrajectory::Revert(int steps) {
  // Only the count goes back. The slots keep their content until Step resets them, and at 0
  // CurrentStep returns null.
  if (steps > 0) m_nSteps = std::max(m_nSteps - steps, 0);
}

// Keeps the count and the motion of the steps, so the next fix still continues from the last one.
void QzTrajectory::ResetSteps() {
  for (QzStep& step : m_Steps) {
    step.ClearCandidates();
    step.m_nFixesBeside = 0;
  }
}

void QzTrajectory::CleanRouteCandidates() {
  for (QzStep& step : m_Steps)
    for (QzStepCandidate& candidate : step.m_Candidates) candidate.m_nRouteIdx = -1;
}

void QzTrajectory::RoutesChanged() {
  if (QzMpp* path = m_User.GetMpp()) path->ClearMpp();
  if (!m_bTileTopology) ResetSteps();
}

bool QzTrajectory::NotifyDeleteTile(TxTile* tile) {
  // Returns false while a candidate in one of the slots lies on the tile, even in a reverted step
  // that wasn't reset yet.
  return std::ranges::none_of(m_Steps, [tile](const QzStep& step) {
    return std::ranges::any_of(step.m_Candidates, [tile](const QzStepCandidate& candidate) {
      return candidate.m_nTileID == tile->m_nTileID;
    });
  });
}

// ---- The host's questions

bool QzTrajectory::GetAllAroundCandidates(std::vector<QzMatIndicator>& roads, bool widen,
                                          int radius) {
  std::vector<QzSnapCandidate> found;
  SearchCandidatesBaseOnTile(found, widen, radius);
  roads.clear();
  // Places whose edge can't be found are left out, so the result may be empty although the search
  // found something.
  for (const QzSnapCandidate& place : found)
    if (const TxEdge* edge = FindEdge(place)) roads.push_back(Describe(place, *edge));
  return !roads.empty();
}

bool QzTrajectory::GetAllCachedCandidates(std::vector<QzMatIndicator>& roads) {
  roads.clear();
  const QzStep* step = CurrentStep();
  if (!step) return false;
  for (const QzStepCandidate* candidate : step->m_RouteSorted) {
    const TxEdge* edge = FindEdge(*candidate);
    if (!edge) continue;
    roads.push_back(Describe(*candidate, *edge));
    roads.back().m_Location.m_nSpeed = step->m_Location.m_nSpeed;
  }
  return !roads.empty();
}

bool QzTrajectory::SelectCandidate(const TxIndex& edge, bool widen, int radius) {
  QzStep* step = CurrentStep();
  if (!m_bTileTopology || !step) return false;
  NAVLogWriter::GetInstance().SelectRoad(edge);
  m_bUserSelected = true;

  // Follows the links back through at most eight steps, the candidate itself included, so a road
  // the vehicle has just left still selects the candidate that came from it.
  const auto cameOver = [&edge](const QzStepCandidate* candidate) {
    for (int i = 0; candidate && i < stepCapacity; ++i, candidate = candidate->GetPrevious())
      if (candidate->m_FeatureID.IsSame(edge)) return true;
    return false;
  };
  bool selected = false;
  for (QzStepCandidate* candidate : step->m_RouteSorted) {
    const bool matches = cameOver(candidate);
    // Takes effect even if nothing matches: the candidates marked here are then missing from the
    // lists rebuilt below.
    if (!matches) candidate->m_bDeviated = true;
    selected = selected || matches;
  }
  if (selected) return true;

  std::vector<QzSnapCandidate> found;
  if (SearchCandidatesBaseOnTile(found, widen, radius) == TileSearch::NoTile) return false;
  for (const QzSnapCandidate& place : found) {
    if (!place.m_FeatureID.IsSame(edge)) continue;
    // Only the first hit clears the old candidates; further places on the same edge join it.
    if (!selected) step->ClearCandidates();
    selected = true;
    QzStepCandidate candidate(place);
    candidate.m_dReferenceDistance = place.m_dDistance + m_User.GetNavThreshold().m_nPosThresh;
    step->Insert(candidate);
  }
  // As the chosen road isn't around, starts over with what the tiles offer.
  if (!selected && widen) {
    step->ClearCandidates();
    StepSearchCandidatesBaseOnTile();
  }
  // The lists point into m_Candidates, which has changed, so both are built again. They follow the
  // order of insertion until the next ranking.
  step->m_Sorted.clear();
  for (QzStepCandidate& candidate : step->m_Candidates)
    if (!candidate.m_bDeviated) step->m_Sorted.push_back(&candidate);
  step->m_RouteSorted = step->m_Sorted;
  return true;
}

}  // namespace CPNL
