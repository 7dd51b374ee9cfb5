/*
 * Turns the trajectory's current step into what the user's indicator shows: the place on the road
 * and the route, the status flags, the confidence, the forks and hazard spots around it and the
 * messages on the path ahead. HandleIndicate matches either with the routes alone or with linked
 * tiles. Both ways keep the last status for a limited number of cycles when the route is lost,
 * counted in the step's m_nDevCount. HandleMpp and HandleHazardSpot read the place and status that
 * HandleIndicate leaves in the indicator, so they need it to have run first in the cycle.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "positioning/common/Invariant.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/matching/MatchQuality.h"
#include "positioning/matching/QzTrajectory.h"
#include "positioning/matching/RoadWalk.h"
#include "positioning/snapping/Snap.h"

// What the trajectory tells of its current step.

namespace CPNL {

namespace {

constexpr int keptHeading = 45;  // how far a road may turn while the place is moved ahead on it

void TakePlace(TxLocation& location, const QzSnapCandidate& place, double speed) {
  location.m_nLat = place.m_dLat;
  location.m_nLon = place.m_dLon;
  location.m_nHeading = place.m_nHeading;
  location.m_nSpeed = speed;
  // Takes no arguments and works from the location itself, so heading and speed have to be in
  // place by now.
  location.SpeedToVelocity();
}

// Everything that isn't the place itself is the fix's.
void TakeVehicleLocation(TxIndicator& out, const TxVehicleLocation& fix) {
  out.m_VehicleLocation = fix;
  // Only the TxLocation part is overwritten. The order matters: the other way round, the fix would
  // cover the matched place. The road's m_Location must therefore be final before this is called.
  static_cast<TxLocation&>(out.m_VehicleLocation) = out.m_MatIndicator.m_Location;
}

// Moves the position to a place on an edge of the routes, at the use of it that comes next.
void MoveTo(TxOnRoute& position, const RouteEdgeIndex& edges, const RIndex& edge,
            const QzSnapCandidate& place) {
  // A route may use the same edge more than once. The distance driven so far is read from the old
  // position, before ResetIndicies changes it, and picks the use.
  const RIndex use = edges.NextUse(edge, place.m_dDist2Head, edges.Driven(position));
  position.ResetIndicies(use.m_nRoute, use.m_nSegment, use.m_nEdge, place.m_nPointIdx,
                         place.m_dSegOffset);
}

// The first edge near the position; the search grows until there is one.
TxEdge* FindEdgeNear(const TxTile& tile, const TxLocation& location, int radius) {
  const int lon = static_cast<int>(location.m_nLon);
  const int lat = static_cast<int>(location.m_nLat);
  // The radius doubles with each round: 30 gives 60, 120, 240, 480 and at last 960, after which
  // the search gives up. Only bounding boxes are tested, so the edge found need not be the
  // nearest. The tile keeps ownership of it.
  for (int i = 1; i <= 5; ++i)
    for (const auto& [index, edge] : tile.m_mapEdges)
      if (edge->BoundingBoxCheck(lon, lat, radius << i)) return edge.get();
  return nullptr;
}

}  // namespace

void QzTrajectory::FindBifurcation() {
  if (!m_bTileTopology) return;
  const QzStep* step = CurrentStep();
  const QzStepCandidate* best = step ? step->GetBestCandidate() : nullptr;
  QzMatIndicator& road = m_User.GetIndicator().m_MatIndicator;
  // Without a best candidate both distances are reset, so that those of an earlier place don't
  // linger.
  road.m_nDistToNextBifurcation = best ? DistanceToFork(*best) : QzMatIndicator::noBifurcation;
  road.m_nDistFromLastBifurcation = best ? DistanceFromFork(*best) : QzMatIndicator::noBifurcation;
}

void QzTrajectory::HandleIndicate() {
  QzStep* step = CurrentStep();
  if (!step) return;
  TxIndicator& out = m_User.GetIndicator();
  if (m_bTileTopology)
    HandleTileTopoIndi(*step, out);
  else
    HandleRouteTopoIndi(*step, out);
  m_bIndicated = true;
  // Stored only after the handlers have run, because they read m_nLastStatus as the status of the
  // cycle before.
  m_nLastStatus = out.m_NavStatus;
}

// How far ahead of the fix the place is shown.
double QzTrajectory::PredictDistance(const QzStepCandidate& candidate,
                                     const TxVehicleLocation& fix) const {
  const double turned = candidate.m_nDeltaHeading * std::numbers::pi / 180;
  // With a predict time of 2 and a speed of 50 the place moves 10 ahead on a road in line with the
  // vehicle, and 5 on one that is 60 degrees off. Beyond 90 degrees the cosine is negative, and
  // the floor of 0 keeps the place from moving backward.
  return std::max(std::cos(turned) * m_User.GetPredictTime() * fix.m_nSpeed / 10, 0.0);
}

// Counts a cycle without a match on the route. A fix that was carried forward leaves the road at
// the next bend, and so only confirms one that came before it. A coarse one without a speed, which
// no satellites gave, says nothing while the route lies within twice its error, beyond which hardly
// any fix is off.
void QzTrajectory::CountDeviation(QzStep& step) const {
  const TxVehicleLocation& fix = step.m_Location;
  if (fix.m_nIncMilliSec != 0 && step.m_nDevCount == 0) return;
  RIndex edge;
  QzSnapCandidate place;
  // The order saves the search for fixes that are coarse and without speed, and fills `place`
  // before its distance is read. With an error of 40, a route 70 away prevents the count and one
  // 90 away doesn't.
  const bool mayBeOnRoute = fix.IsCoarse() && m_User.GetIndicator().m_RawLocation.m_nSpeed <= 0 &&
                            m_User.GetRouteManager().FindNearestEdge(fix, edge, place) &&
                            place.m_dDistance < 2 * fix.m_nErrSize;
  if (!mayBeOnRoute) ++step.m_nDevCount;
}

// Whether the vehicle still counts as on its route after one more cycle without a match there.
bool QzTrajectory::HoldsRoute(const QzStep& step) const {
  Expect(step.m_nMaxDevCount > 0, "step.m_nMaxDevCount > 0");
  // The callers count the current cycle first. With a maximum of 3, the first and second cycle
  // without a match hold the route and the third gives it up. A last status without
  // NAV_STATUS_ROUTE leaves nothing to hold.
  return step.m_nDevCount < step.m_nMaxDevCount && m_bIndicated &&
         (m_nLastStatus & NAV_STATUS_ROUTE);
}

// ---- Matched with the routes alone

void QzTrajectory::HandleRouteTopoIndi(QzStep& step, TxIndicator& out) {
  // The status is built anew each cycle; only the flag for needed tiles is carried over from the
  // indicator.
  int status = out.m_NavStatus & NAV_STATUS_TILES_NEEDED;
  if (!(out.m_nNeMode & NE_MODE_ROUTES)) {
    step.m_nDevCount = 0;
  } else if (const QzStepCandidate* best = step.GetBestCandidate()) {
    step.m_nDevCount = 0;
    status |= NAV_STATUS_ROAD | NAV_STATUS_ROUTE | NAV_STATUS_ALIGNED;
    IndicateOnRoute(*best, step.m_Location, out);
  } else {
    CountDeviation(step);
    // When the route is held, the last status brings NAV_STATUS_ROUTE along. The block below is
    // then skipped and the place in `out` stays as it was.
    if (HoldsRoute(step))
      status |= m_nLastStatus;
    else
      MoveToNearestEdge(step.m_Location, out.m_OnRoute);
  }

  // Reached when the routes are off or the route has been given up. The tile match made for the
  // raw fix is shown if tiles are in use, otherwise the fix itself.
  if (!(status & NAV_STATUS_ROUTE)) {
    if (out.m_nNeMode & NE_MODE_TILES) {
      status |= step.m_nRawFlags;
      IndicateRawMatch(step, out);
    } else {
      out.m_VehicleLocation = step.m_Location;
    }
  }
  out.m_NavStatus = status;
}

void QzTrajectory::IndicateOnRoute(const QzStepCandidate& best, const TxVehicleLocation& fix,
                                   TxIndicator& out) {
  TxOnRoute& position = out.m_OnRoute;
  MoveTo(position, m_User.GetRouteManager().GetEdgeIndex(),
         {best.m_nRouteIdx, best.m_nSegIdx, best.m_nEdgeIdx}, best);
  static_cast<TxTrack&>(position.m_Location) = fix;
  // The matched coordinates go in before the position is moved ahead; written afterwards they
  // would undo the move.
  TakePlace(position.m_Location, best, fix.m_nSpeed);
  const double ahead = PredictDistance(best, fix);
  if (ahead > 0) position.PropagateRoute(ahead, keptHeading);
  position.UpdateFragment();

  out.m_MatIndicator.Read(position);
  // No tile took part in this match, so the tile id is -1 and the edge id is the index within the
  // route's segment.
  out.m_MatIndicator.m_nTileID = -1;
  out.m_MatIndicator.m_nEdgeID = best.m_nEdgeIdx;
  out.m_MatIndicator.m_FeatureID = best.m_FeatureID;
  TakeVehicleLocation(out, fix);
}

void QzTrajectory::MoveToNearestEdge(const TxVehicleLocation& fix, TxOnRoute& position) {
  RIndex edge;
  QzSnapCandidate place;
  // Without a nearest edge the position stays where it was. In neither case does the caller set
  // NAV_STATUS_ROUTE, so the position follows the vehicle without claiming a match.
  if (!m_User.GetRouteManager().FindNearestEdge(fix, edge, place)) return;
  MoveTo(position, m_User.GetRouteManager().GetEdgeIndex(), edge, place);
  position.WalkRoute(0, WALK_ALL);
}

void QzTrajectory::IndicateRawMatch(const QzStep& step, TxIndicator& out) {
  QzMatIndicator& road = out.m_MatIndicator;
  const QzSnapCandidate& match = step.m_RawCandidate;
  if (step.m_nRawFlags & NAV_STATUS_ROAD) {
    TakePlace(road.m_Location, match, step.m_Location.m_nSpeed);
    road.m_nTileID = match.m_nTileID;
    road.m_nEdgeID = match.m_nEdgeIdx;
    // The two halves of the tile's id, below and above bit 32, go in separately, together with the
    // edge's index.
    road.m_FeatureID = TxIndex(QzMath::LOW(match.m_nTileID), QzMath::LOW(match.m_nTileID >> 32),
                               match.m_nEdgeIdx, 0, FID::TYPE_TILE_EDGE);
    TxEdge* edge = FindEdge(match);
    if (Expect(edge != nullptr, "pTxEdge != NULL")) {
      m_User.DecodingEdgeAdminNames(*edge);
      road.m_StreetName.SafeCopy(*edge);
      road.m_Attribute = *edge;
    }
  } else {
    // Off the road the fix is shown as it is, and the ids are reset so that they don't point to
    // the last road.
    road.m_Location = step.m_Location;
    road.m_nTileID = -1;
    road.m_nEdgeID = -1;
    road.m_FeatureID.ReSet();
  }
  TakeVehicleLocation(out, step.m_Location);
}

// ---- Matched with linked tiles

void QzTrajectory::HandleTileTopoIndi(QzStep& step, TxIndicator& out) {
  out.m_NavStatus &= NAV_STATUS_TILES_NEEDED;
  QzMatIndicator& road = out.m_MatIndicator;
  // The flag is read and cleared at once, so a selection by the user is reported for one cycle.
  road.m_bUserSelected = std::exchange(m_bUserSelected, false);

  const QzStepCandidate* head = step.GetBestCandidateRouteEx();
  if (!head) {
    IndicateOffRoad(step.m_Location, out);
  } else {
    // Done whether or not the head is on the route, as it concerns only how well the vehicle sits
    // on its road.
    UpdateReferenceDistance(step, *head);
    if (head->IsOnRoute()) {
      step.m_nDevCount = 0;
      IndicateRouteEdge(*head, step.m_Location, out);
    } else if (!HoldsRouteBeside(step, out)) {
      IndicateTileEdge(*head, step.m_Location, out);
    }
  }

  road.m_dPositionConfidence = head ? head->m_dPositionConfidence : 0;
  road.m_dMMProbability = head ? MatchProbability(*head) : 0;
  // Uses the position confidence set just above, so the order of these lines matters.
  road.m_dMMConfidence = MatchConfidence(out.m_RawLocation, road.m_dPositionConfidence);
  TakeVehicleLocation(out, step.m_Location);
}

void QzTrajectory::UpdateReferenceDistance(QzStep& step, const QzStepCandidate& head) const {
  // Compares addresses, so `head` must refer to the candidate in the step itself; a copy would
  // never be certain. Only an offset from a place within the edge and nearly in line with it is
  // noted.
  const bool certain = &head == step.GetBestCandidate() && head.m_nInside &&
                       head.m_nDeltaHeading < m_User.GetNavThreshold().m_nStrictHeadingThresh;
  if (certain) step.NoteOffset(head.m_dDistance);
}

// The best road isn't on the route, but a lesser candidate is: for a few cycles nothing changes.
bool QzTrajectory::HoldsRouteBeside(QzStep& step, TxIndicator& out) const {
  if (!(out.m_nNeMode & NE_MODE_ROUTES)) {
    step.m_nDevCount = 0;
    return false;
  }
  // Counted before HoldsRoute so that this cycle is included. Once the maximum is reached the
  // count stays there until a match on the route or switching off the routes resets it, so the
  // route isn't held again in between.
  CountDeviation(step);
  const auto isOnRoute = [](const QzStepCandidate* other) { return other->IsOnRoute(); };
  if (!HoldsRoute(step) || std::ranges::none_of(step.m_RouteSorted, isOnRoute)) return false;
  out.m_NavStatus |= m_nLastStatus;
  return true;
}

void QzTrajectory::IndicateRouteEdge(const QzStepCandidate& head, const TxVehicleLocation& fix,
                                     TxIndicator& out) {
  QzMatIndicator& road = out.m_MatIndicator;
  TakePlace(road.m_Location, head, fix.m_nSpeed);
  road.m_nTileID = head.m_nTileID;
  road.m_nEdgeID = head.m_nEdgeIdx;
  road.m_FeatureID = head.m_FeatureID;
  out.m_NavStatus |= NAV_STATUS_ROAD | NAV_STATUS_ROUTE | NAV_STATUS_ALIGNED;

  const TxRouteManager& routes = m_User.GetRouteManager();
  TxEdge* edge = routes.GetEdge(head.m_nRouteEdgeID);
  const RouteEdgeIndex::Entry* entry = edge ? routes.GetEdgeIndex().Find(*edge) : nullptr;
  // If the edge is not found, the road keeps the place and ids of the tile's edge set above, and
  // the position on the route isn't moved.
  if (!Expect(entry != nullptr, "bFound")) return;

  const TxNavThreshold& threshold = m_User.GetNavThreshold();
  TxVehicleLocation place = fix;
  // The matched place on the tile's road is projected onto the route's edge, not the fix, because
  // tile and route each have an edge of their own for the same road.
  TakePlace(place, head, fix.m_nSpeed);
  QzSnapCandidate onRoute;
  Snap::Snap2Edge(*edge, place,
                  {.flags = SNAP_RATE_HEADING | SNAP_RATE_DISTANCE,
                   .maxDist = threshold.m_nPosThresh,
                   .headingLimit = threshold.m_nStrictHeadingThresh,
                   .distWeight = threshold.m_nDistWeight,
                   .headingWeight = threshold.m_nHeadingWeight},
                  onRoute);
  TxOnRoute& position = out.m_OnRoute;
  MoveTo(position, routes.GetEdgeIndex(), entry->m_Place, onRoute);
  position.WalkRoute(0, WALK_ALL);
  const double ahead = PredictDistance(head, fix);
  if (ahead > 0) position.PropagateRoute(ahead, keptHeading);
  // Track, speed and velocity are set after the move, so that they belong to the place finally
  // shown. Coordinates and heading aren't taken from the head again, which would undo the move.
  static_cast<TxTrack&>(position.m_Location) = fix;
  position.m_Location.m_nSpeed = fix.m_nSpeed;
  position.m_Location.SpeedToVelocity();
  position.UpdateFragment();
  road.Read(position);
}

void QzTrajectory::IndicateTileEdge(const QzStepCandidate& head, const TxVehicleLocation& fix,
                                    TxIndicator& out) {
  out.m_NavStatus |= NAV_STATUS_ROAD;
  // Starts as the matched place itself, which remains in use when there is nothing to predict.
  QzSnapCandidate place = head;
  const double ahead = PredictDistance(head, fix);
  if (ahead > 0) PropagateTopo(head, ahead, keptHeading, place);

  QzMatIndicator& road = out.m_MatIndicator;
  TakePlace(road.m_Location, place, fix.m_nSpeed);
  // A negative heading means that the fix has none. It counts as no turn, so the place is reported
  // as aligned.
  const int turned =
      fix.m_nHeading < 0 ? 0 : QzMath::CalDeltaHeading(fix.m_nHeading, place.m_nHeading);
  if (turned < m_User.GetNavThreshold().m_nResearchHeadingThresh)
    out.m_NavStatus |= NAV_STATUS_ALIGNED;
  else
    road.m_Location.m_nHeading = fix.m_nHeading;

  // The names, ids and limit come from the edge where the moved place lies, which may be a later
  // one than the head's.
  if (!Expect(place.m_pNode && place.m_pNode->m_pQzEdge, "snapEdgeNode != NULL")) return;
  TxEdge& edge = *place.m_pNode->m_pQzEdge;
  m_User.DecodingEdgeAdminNames(edge);
  road.m_StreetName.SafeCopy(edge);
  road.m_FeatureID = edge.m_FeatureID;
  road.m_nTileID = edge.m_nTileID;
  road.m_nEdgeID = edge.m_nEdgeID;
  road.m_Attribute = edge;
  road.m_nSpeedLimit = place.m_pNode->IsTail() ? edge.m_nSpeedLimitB : edge.m_nSpeedLimitF;
}

void QzTrajectory::IndicateOffRoad(const TxVehicleLocation& fix, TxIndicator& out) {
  QzMatIndicator& road = out.m_MatIndicator;
  road.m_Location = out.m_DRFixLocation.m_bIsValid ? out.m_DRFixLocation : out.m_RawLocation;
  road.m_nTileID = -1;
  road.m_FeatureID.ReSet();
  // Cleared before the search, so that the last road's name doesn't stay when no edge is near. An
  // edge that is found lends only its name; the place isn't moved onto it.
  road.m_StreetName.ClearName();
  const TxTile* tile = m_User.GetTileManager().GetTile(fix);
  TxEdge* edge = tile ? FindEdgeNear(*tile, fix, m_User.GetNavThreshold().m_nPosThresh) : nullptr;
  if (!edge) return;
  m_User.DecodingEdgeAdminNames(*edge);
  road.m_StreetName.SafeCopy(*edge);
}

// ---- What lies ahead

void QzTrajectory::HandleMpp() {
  const QzStep* step = CurrentStep();
  QzMpp* path = m_User.GetMpp();
  if (!step || !path || !m_User.bMppOn()) return;
  TxIndicator& out = m_User.GetIndicator();
  // A null manager tells the path that no routes are in use, and replaces one set in an earlier
  // cycle.
  path->SetRouteManager(out.m_nNeMode & NE_MODE_ROUTES ? &m_User.GetRouteManager() : nullptr);
  path->SetTileManager(&m_User.GetTileManager());
  path->SetIndicator(&out);
  if (const QzStepCandidate* head = step->GetBestCandidateRouteEx()) {
    path->UpdateMpp(&out.m_VehicleLocation, *head, out.m_NavStatus, step->m_Location.m_nSecTimeTag);
  } else {
    path->SendMessageWhenOffRoad(&step->m_Location, out.m_NavStatus);
    path->ClearMpp();
  }
  std::ranges::move(out.m_vEHMessages, std::back_inserter(out.m_vEHMessageQueue));
  // Moving the messages out leaves emptied elements behind in the vector, so it has to be cleared
  // before the next cycle adds to it.
  out.m_vEHMessages.clear();
}

void QzTrajectory::HandleHazardSpot() {
  TxIndicator& out = m_User.GetIndicator();
  QzMatIndicator& road = out.m_MatIndicator;
  // Both lists are emptied before any return, so spots behind the vehicle don't remain when there
  // is no road.
  road.m_vHazardSpots.clear();
  road.m_vSegmentHazardSpots.clear();
  const QzStep* step = CurrentStep();
  const QzStepCandidate* head = step ? step->GetBestCandidateRouteEx() : nullptr;
  if (!head) return;

  if (out.m_nNeMode & NE_MODE_ROUTES) {
    const TxOnRoute& position = out.m_OnRoute;
    const RIndex place = {position.route_index, position.segment_index, position.edge_index};
    const RouteEdgeIndex& edges = m_User.GetRouteManager().GetEdgeIndex();
    if (!edges.Find(place)) return;
    const double driven = edges.Driven(position);
    for (const RouteEdgeIndex::Entry* entry : edges.FindSpotsAhead(place))
      for (const TxHazardSpot& spot : entry->m_pEdge->m_vHazardSpots) {
        // An edge that starts at 1200 with a spot 50 along it, seen after 1000 driven, gives 250.
        // A spot already passed comes out negative and is skipped below, as is one less than 1
        // ahead.
        const int distance = static_cast<int>(entry->m_dStart - driven + spot.m_nOffset);
        if (distance < 1) continue;
        road.m_vHazardSpots.push_back({distance, spot});
        if (entry->m_Place.m_nSegment == place.m_nSegment)
          road.m_vSegmentHazardSpots.push_back({distance, spot});
      }
    return;
  }

  m_pHazardSpots->Clear();
  // The connectivity check also makes sure that the node has an edge, which the lines below use.
  if (!head->m_pNode || !CheckConnectivityValid(*head->m_pNode)) return;
  m_pHazardSpots->SetRoot(head->m_pNode, head->m_dOffset);
  m_pHazardSpots->SetEdgeNames(head->m_pNode->m_pQzEdge);
  m_pHazardSpots->Expand(2000);
  for (const HazardSpotIndi& spot : m_pHazardSpots->GetSpots()) {
    const TxHazardSpot* last =
        road.m_vHazardSpots.empty() ? nullptr : &road.m_vHazardSpots.back().m_Spot;
    // A spot that shares either id with the last one kept is dropped: after ids 1 and 2, a spot
    // with 1 and 5 is skipped. The pointer is fetched anew each round because push_back may move
    // the elements.
    if (last && (last->m_nId0 == spot.m_Spot.m_nId0 || last->m_nId1 == spot.m_Spot.m_nId1))
      continue;
    road.m_vHazardSpots.push_back(spot);
  }
  // Without a route there are no segments to tell apart, so both lists are the same.
  road.m_vSegmentHazardSpots = road.m_vHazardSpots;
}

}  // namespace CPNL
