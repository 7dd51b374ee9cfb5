#include <algorithm>
#include <cmath>

#include "positioning/common/Invariant.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/matching/QzTrajectory.h"
#include "positioning/matching/TxTopoTree.h"
#include "positioning/snapping/Snap.h"

// How the trajectory finds the candidates of its current step and keeps them up to date.

namespace CPNL {

namespace {

constexpr int rateBoth = SNAP_RATE_HEADING | SNAP_RATE_DISTANCE;

bool HighBaseScore(const QzStepCandidate& a, const QzStepCandidate& b) {
  if (a.m_bRouteCandidate != b.m_bRouteCandidate) return b.m_bRouteCandidate;
  return BaseScore(a) > BaseScore(b);
}

// A search without history: every piece near the fix, and while the vehicle moves, only those that
// lead where it goes.
SnapOptions SearchOptions(const QzStep& step, const TxNavThreshold& threshold) {
  return {.flags = rateBoth | SNAP_LIMIT_DISTANCE | (step.m_bMoving ? SNAP_LIMIT_HEADING : 0),
          .distWeight = threshold.m_nDistWeight,
          .headingWeight = threshold.m_nHeadingWeight};
}

// A fix of unknown heading takes over an edge's heading, so every edge gets its own copy.
bool SnapTo(TxEdge& edge, TxVehicleLocation fix, const SnapOptions& options,
            QzSnapCandidate& place) {
  return Snap::Snap2Edge(edge, fix, options, place) > 0;
}

// A place found without history starts one.
QzStepCandidate FirstOf(const QzSnapCandidate& place) {
  QzStepCandidate candidate(place);
  candidate.m_Score.SetScore(SNAP_SCORE_HISTORY, BaseScore(place));
  candidate.m_dReferenceDistance = place.m_dDistance;
  return candidate;
}

// As many of the best as the step has room for, in the order in which they were found.
void InsertBest(QzStep& step, const std::vector<QzSnapCandidate>& found) {
  std::vector<const QzSnapCandidate*> best;
  for (const QzSnapCandidate& place : found) best.push_back(&place);
  if (best.size() > maxStepCandidates) {
    std::ranges::stable_sort(best, {}, [](const QzSnapCandidate* place) {
      return std::pair(-BaseScore(*place), place->m_dDistance);
    });
    best.resize(maxStepCandidates);
    std::ranges::sort(best);
  }
  for (const QzSnapCandidate* place : best) step.Insert(FirstOf(*place));
}

double NearestOf(const std::vector<QzSnapCandidate>& places) {
  return std::ranges::min_element(places, {}, &QzSnapCandidate::m_dDistance)->m_dDistance;
}

// At most the farthest offset.
double DistanceToRoutes(const TxVehicleLocation& fix, const RouteEdgeIndex& edges) {
  constexpr SnapOptions options{.flags = SNAP_RATE_DISTANCE | SNAP_LIMIT_DISTANCE,
                                .maxDist = farthestOffset,
                                .distWeight = farthestOffset};
  double nearest = farthestOffset;
  for (const auto* entry : edges.FindAround(fix, farthestOffset))
    if (QzSnapCandidate place; SnapTo(*entry->m_pEdge, fix, options, place))
      nearest = std::min(nearest, place.m_dDistance);
  return nearest;
}

double ErrorOf(const TxVehicleLocation& fix) {
  constexpr int unknown = 0xFFFF, usual = 15;
  return fix.m_nErrSize == unknown ? usual : fix.m_nErrSize;
}

// A standing vehicle's fix doesn't tell two passes of its route apart, such as the way out and the
// way back. Of the places about as near as the nearest one, that which the route comes to next
// counts, and of all others only those around it. A later one of these must also be clearly nearer:
// where the vehicle has to turn round first, the way back lies among them.
void KeepNextPass(std::vector<QzSnapCandidate>& found, const TxVehicleLocation& fix,
                  const RouteEdgeIndex& edges, const TxOnRoute& position) {
  constexpr double aroundIt = 100, clearly = 3;
  if (found.empty()) return;
  const double driven = edges.Driven(position);
  const auto aheadOf = [&](const QzSnapCandidate& place) {
    const RIndex edge = {place.m_nRouteIdx, place.m_nSegIdx, place.m_nEdgeIdx};
    const auto* use = edges.Find(edges.NextUse(edge, place.m_dDist2Head, driven));
    return use->m_dStart + place.m_dDist2Head - driven;
  };
  const double near = NearestOf(found) + std::clamp(ErrorOf(fix), 16., 40.);
  const auto isNear = [&](const QzSnapCandidate& place) { return place.m_dDistance <= near; };
  const auto isNext = [&](const QzSnapCandidate& a, const QzSnapCandidate& b) {
    if (isNear(a) != isNear(b)) return isNear(a);
    return RouteEdgeIndex::ComesFirst(aheadOf(a), aheadOf(b));
  };
  const QzSnapCandidate next = *std::ranges::min_element(found, isNext);
  const double aheadOfNext = aheadOf(next);
  std::erase_if(found, [&](const QzSnapCandidate& place) {
    const double later = aheadOf(place) - aheadOfNext;
    return std::abs(later) > aroundIt ||
           (later > 0 && place.m_dDistance > next.m_dDistance - clearly);
  });
}

}  // namespace

void QzTrajectory::StepSearchCandidates() {
  QzStep* step = CurrentStep();
  const QzStep* previous = PreviousStep();
  if (!step) return;
  if (!m_bTileTopology && IsBesideRoute(*step)) {
    step->m_bRestart = true;  // so that nobody searches the route again
    return;
  }
  if (!step->m_bRestart && previous && previous->GetBestCandidate()) {
    StepSearchCandidatesBaseOnTopo();
    return;
  }
  step->m_bRestart = true;  // without history, each place is ranked by its own fit
  if (m_bTileTopology)
    StepSearchCandidatesBaseOnTile();
  else
    StepSearchCandidatesBaseOnRoute();
}

// On a road that leaves the route at a small angle and runs beside it, a vehicle never gets too far
// off: each fix is near enough to the place of the one before. But the fixes fit that road better,
// and by more than they may be wrong.
bool QzTrajectory::IsBesideRoute(QzStep& step) {
  constexpr int enoughFixes = 5;
  constexpr double clearly = 10;
  constexpr double farthestLeap = 30;
  constexpr int mode = NE_MODE_ROUTES | NE_MODE_TILES;
  const TxVehicleLocation& fix = step.m_Location;
  if ((m_User.GetIndicator().m_nNeMode & mode) != mode) return false;
  const bool wasBeside = step.m_nFixesBeside >= enoughFixes;
  std::vector<QzSnapCandidate> roads;
  if (!step.m_bMoving || fix.m_nIncMilliSec != 0 ||
      SearchCandidatesBaseOnTile(roads, false, 0) != TileSearch::Found)
    return wasBeside;

  const RouteEdgeIndex& edges = m_User.GetRouteManager().GetEdgeIndex();
  const double toRoute = DistanceToRoutes(fix, edges);
  const double toRoad = std::min(toRoute, NearestOf(roads));
  const double nearer = toRoute - toRoad;
  // A vehicle that turns off is seen on a road all the time. Fixes that drift or leap to a road
  // beside the route lie between the two first, and are wrong by up to twice that distance.
  double& between = step.m_dReferenceDistance;
  if (nearer <= clearly) {
    step.NoteOffset(toRoad);
  } else if (const QzStep* previous = PreviousStep()) {
    const double leap = toRoute - DistanceToRoutes(previous->m_Location, edges);
    between = std::max(between, std::min(leap, farthestLeap) / 2);
  }
  const double error = wasBeside ? 0 : std::max(ErrorOf(fix), 2 * between);
  step.m_nFixesBeside = nearer > clearly + error ? step.m_nFixesBeside + 1 : 0;
  return step.m_nFixesBeside >= enoughFixes;
}

// ---- From the candidates of the step before, along the roads

bool QzTrajectory::StepSearchCandidatesBaseOnTopo() {
  QzStep* previous = PreviousStep();
  if (!previous || previous->m_Candidates.empty()) return false;
  const int route = previous->GetBestCandidate() ? previous->GetBestCandidate()->m_nRouteIdx : -1;
  for (QzStepCandidate* source : previous->m_Sorted) {
    const bool passedEdge =
        source->m_bRouteCandidate && source != previous->GetBestCandidateRouteEx();
    if (!source->m_bDeviated && !passedEdge && source->m_pNode) FollowCandidate(*source, route);
  }
  return true;
}

void QzTrajectory::FollowCandidate(QzStepCandidate& source, int route) {
  QzStep& step = *CurrentStep();
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  TxTopoTree tree(source.m_pNode, source.m_dOffset);
  tree.Expand(step.m_nWalkDistance);

  std::vector<QzStepCandidate> reached;
  const auto reach = [&](const TxTopoTree::Place& place, bool routeCandidate) {
    auto candidate = ReadTarget(source, place, route);
    if (!candidate) return;
    candidate->m_bRouteCandidate = routeCandidate;
    reached.push_back(std::move(*candidate));
  };
  const size_t passed = source.IsOnRoute() ? tree.GetPassedEdges().size() : 0;
  const bool onlyTarget = tree.GetEndPoints().size() + passed == 1;
  for (const TxTopoTree::Place& place : tree.GetEndPoints())
    reach(place, source.m_bRouteCandidate && onlyTarget);
  for (size_t i = 0; i < passed; ++i) reach(tree.GetPassedEdges()[i], true);
  std::ranges::stable_sort(reached, HighBaseScore);

  const int ahead =
      std::min(std::max(QzMath::GetDynamicDist(step.m_nAverageSpeed, step.m_nTurningRate),
                        threshold.m_nMinForwardSearchDist),
               80);
  for (QzStepCandidate& candidate : reached) {
    candidate.m_nForwardDistance = ahead;
    step.InsertAndlinkPrev(candidate, source);
    QzForwardSearchTree forward(candidate, step.m_Location, threshold);
    forward.Expand(ahead);
    for (const QzForwardSearchTree::Found& found : forward.GetFound()) {
      QzStepCandidate turn = candidate;
      static_cast<QzSnapCandidate&>(turn) = found.m_Place;
      turn.m_bForwardCandidate = true;
      turn.m_nForwardDistance = found.m_nDistance;
      step.InsertAndlinkPrev(turn, source);
    }
  }
}

std::optional<QzStepCandidate> QzTrajectory::ReadTarget(const QzStepCandidate& source,
                                                        const TxTopoTree::Place& target,
                                                        int route) {
  const TxVehicleLocation& fix = CurrentStep()->m_Location;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  QzSnapNode node;
  node.m_pNode = target.m_pNode;
  node.m_dOffset = target.m_dOffset;
  QzStepCandidate candidate;
  if (!Snap::ReadSnapNode(fix, node, candidate, threshold, route)) return {};

  const double offset = candidate.m_dDistance;
  if (std::abs(offset - source.m_dReferenceDistance) > 500) {
    candidate.m_bDeviated = true;
    candidate.m_dReferenceDistance = -1;
  } else {
    const bool aligned = candidate.m_nDeltaHeading < threshold.m_nStrictHeadingThresh;
    const bool renew =
        fix.m_nSpeed < threshold.m_nMinHeadingSpeed || (aligned && candidate.m_nInside);
    candidate.m_dReferenceDistance = renew ? offset : source.m_dReferenceDistance;
  }

  const int seconds = SecondsBetween(PreviousStep()->m_Location, fix);
  const int turned = QzMath::CalRelativeDeltaHeading(source.m_nHeading, candidate.m_nHeading);
  candidate.m_nRoadW = (turned / (seconds < 1 ? 65535 : seconds) + source.m_nRoadW) / 2;
  Expect(candidate.m_nRoadW < 180, "cdd.m_nRoadW < 180");
  return candidate;
}

// ---- Anew, from the routes or the tiles

bool QzTrajectory::StepSearchCandidatesBaseOnRoute() {
  QzStep& step = *CurrentStep();
  SnapOptions options = SearchOptions(step, m_User.GetNavThreshold());
  options.maxDist = std::min(std::max(step.m_nPosThresh, step.m_nSearchRadius), farthestOffset);
  options.headingLimit = std::max(step.m_nHeadingThresh, step.m_nHeadingWindow);
  options.heading2 = step.m_nLatchedHeading;
  const RouteEdgeIndex& edges = m_User.GetRouteManager().GetEdgeIndex();
  std::vector<QzSnapCandidate> found;
  for (const auto* entry : edges.FindAround(step.m_Location, options.maxDist)) {
    QzSnapCandidate place;
    if (!SnapTo(*entry->m_pEdge, step.m_Location, options, place)) continue;
    place.m_nRouteIdx = entry->m_Place.m_nRoute;
    place.m_nSegIdx = entry->m_Place.m_nSegment;
    place.m_nEdgeIdx = entry->m_Place.m_nEdge;
    // An edge counts once, however many routes use it.
    const auto isSame = [&](const QzSnapCandidate& other) {
      return other.m_FeatureID.IsSame(place.m_FeatureID);
    };
    if (std::ranges::none_of(found, isSame)) found.push_back(place);
  }
  if (!step.m_bMoving || step.m_Location.m_nHeading < 0)
    KeepNextPass(found, step.m_Location, edges, m_User.GetIndicator().m_OnRoute);
  InsertBest(step, found);
  return !step.m_Candidates.empty();
}

QzTrajectory::TileSearch QzTrajectory::SearchCandidatesBaseOnTile(
    std::vector<QzSnapCandidate>& found, bool widen, int radius) {
  found.clear();
  const QzStep* step = CurrentStep();
  if (!step) return TileSearch::Nothing;
  const TxVehicleLocation& fix = step->m_Location;
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  const TxTileManager& manager = m_User.GetTileManager();
  if (!manager.GetTile(fix)) return TileSearch::NoTile;

  SnapOptions options = SearchOptions(*step, threshold);
  options.maxDist = widen ? radius : step->m_nSearchRadius;
  options.headingLimit = step->m_nHeadingWindow;
  const int near = std::max(2 * threshold.m_nPosThresh, widen ? radius : 0);
  const int lon = static_cast<int>(fix.m_nLon);
  const int lat = static_cast<int>(fix.m_nLat);

  std::vector<const TxTile*> tiles;
  manager.GetCoverdTiles(fix, 128, tiles);
  for (const TxTile* tile : tiles)
    for (const auto& [index, edge] : tile->m_mapEdges) {
      QzSnapCandidate place;
      if (!edge->BoundingBoxCheck(lon, lat, near) || !SnapTo(*edge, fix, options, place)) continue;
      place.m_nTileID = tile->m_nTileID;
      place.m_nEdgeIdx = edge->m_nEdgeID;
      found.push_back(place);
    }
  return found.empty() ? TileSearch::Nothing : TileSearch::Found;
}

bool QzTrajectory::StepSearchCandidatesBaseOnTile() {
  QzStep& step = *CurrentStep();
  std::vector<QzSnapCandidate> found;
  const TileSearch result = SearchCandidatesBaseOnTile(found, false, 50);
  if (result == TileSearch::NoTile)
    step.m_nRawFlags |= NAV_STATUS_NO_TILE | NAV_STATUS_TILES_NEEDED;
  if (result != TileSearch::Found) return false;

  if (m_bTileTopology) {
    TxIndex start;
    const bool hasStart = m_User.GetInitFeatureID(start);
    const auto isStart = [&](const QzSnapCandidate& place) {
      return hasStart && place.m_FeatureID.IsSame(start);
    };
    const auto chosen = std::ranges::find_if(found, isStart);
    if (chosen != found.end()) found = {*chosen};
    InsertBest(step, found);
  } else {
    step.m_RawCandidate = *std::ranges::max_element(found, {}, BaseScore);
  }
  m_User.SetInitFeatureID(false, {});
  return true;
}

void QzTrajectory::Recover() {
  QzStep* step = CurrentStep();
  if (!step || step->GetBestCandidate() || step->m_bRestart) return;
  step->ClearCandidates();
  step->m_bRestart = true;
  if (m_bTileTopology) {
    StepSearchCandidatesBaseOnTile();
    MergeRoute();
  } else {
    StepSearchCandidatesBaseOnRoute();
  }
  HandleScore();
  SortCandidates();
}

void QzTrajectory::HandleRawMM() {
  QzStep* step = CurrentStep();
  if (m_bTileTopology || !step || step->GetBestCandidate()) return;
  step->m_nRawFlags = 0;
  if (!StepSearchCandidatesBaseOnTile()) return;
  step->m_nRawFlags |= NAV_STATUS_ROAD;
  if (step->m_RawCandidate.m_nDeltaHeading < m_User.GetNavThreshold().m_nResearchHeadingThresh)
    step->m_nRawFlags |= NAV_STATUS_ALIGNED;
}

// ---- Scores and places

void QzTrajectory::HandleScore() {
  QzStep* step = CurrentStep();
  if (!step) return;
  for (QzStepCandidate& candidate : step->m_Candidates) {
    if (candidate.IsOnRoute())
      candidate.m_Score.SetScore(SNAP_SCORE_ROUTE, m_User.GetNavThreshold().m_nMarkScore);
    int history = 0;
    for (const QzStepCandidate* previous : candidate.m_Previous)
      history = std::max(history, previous->m_Score.Score(SNAP_SCORE_HISTORY));
    candidate.m_Score.SetScore(SNAP_SCORE_HISTORY, history);
  }
}

void QzTrajectory::SortCandidates() {
  QzStep* step = CurrentStep();
  if (!step) return;
  step->TrainSort(m_User.GetNavThreshold());
  if (!m_bTileTopology && !step->m_Sorted.empty()) step->m_Sorted.resize(1);
}

void QzTrajectory::AdjustCandidate() {
  QzStep* step = CurrentStep();
  if (!step) return;
  for (QzStepCandidate& candidate : step->m_Candidates)
    if (!candidate.m_bDeviated) AdjustCandidate(candidate);
}

void QzTrajectory::AdjustCandidate(QzStepCandidate& candidate) {
  const QzStep& step = *CurrentStep();
  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  const bool slow = step.m_Location.m_nSpeed < threshold.m_nMinHeadingSpeed;
  if (!Expect(candidate.m_pNode && candidate.m_pNode->m_pQzEdge, "nSnapEdge > 0")) return;
  TxEdge& edge = *candidate.m_pNode->m_pQzEdge;

  constexpr double range = 50;
  SnapOptions options = {
      .flags = rateBoth,
      .maxDist = threshold.m_nPosThresh,
      .headingLimit = threshold.m_nStrictHeadingThresh,
      .distWeight = threshold.m_nDistWeight,
      .headingWeight = edge.m_nRoadType == roundaboutRoadType ? threshold.m_nHeadingWeight : 0,
      .from = std::max(candidate.m_dDist2Head - range, 0.0),
      .to = std::min(candidate.m_dDist2Head + range, edge.m_dLength)};
  if (candidate.IsOnRoute() && !slow)
    options.dir = candidate.m_bReserved ? ROAD_DIRECTION_FORWARD : ROAD_DIRECTION_BACKWARD;
  QzSnapCandidate place;
  if (!Expect(SnapTo(edge, step.m_Location, options, place), "nSnapEdge > 0")) return;

  QzSnapNode node = candidate;
  if (place.m_pNode == candidate.m_pNode) {
    node.m_dOffset = place.m_dOffset;
    candidate.m_nOffsetChange = static_cast<int>(place.m_dOffset - candidate.m_dOffset);
  } else if (slow) {
    node.m_dOffset = edge.m_dLength - place.m_dOffset;
  } else if (place.m_pNode && place.m_pNode->BeWalk2TwinNode()) {
    node.m_pNode = place.m_pNode;
    node.m_dOffset = place.m_dOffset;
  } else {
    candidate.m_bDeviated = true;
    return;
  }
  Snap::ReadSnapNode(step.m_Location, node, candidate, threshold, step.m_nRouteIndex);
}

}  // namespace CPNL
