/*
 * Holds a vehicle's place as indexes of route, segment, edge and shape point plus the distance
 * `range` beyond that point, and moves it along the routes. SetRouteManager attaches it and sets
 * the start; the walking methods then change the indexes, and WalkRoute, WalkEdge and
 * PropagateRoute bring m_Location along. Distances and times come from the indexes and `range`,
 * not from m_Location: they add up the rest of the edge, the segment's following edges and the
 * total stored with the next segment. UpdateFragment copies them into the public fields, which a
 * move leaves as they were until it is called again.
 */
#include "positioning/route/TxOnRoute.h"

#include <algorithm>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

constexpr double tolerance = 1e-6;

// Adding 8 rounds to the nearest second: 24 sixteenths become 2, 23 become 1.
int ToSeconds(int64_t cost) { return static_cast<int>((cost + 8) >> 4); }

bool IsWaypoint(const TxSegment& segment, bool unpassed) {
  return unpassed ? segment.m_Flag.IsUnpassedWaypoint() : segment.m_Flag.m_bWaypoint;
}

int HeadingTo(const TxPoint& from, const TxPoint& to) {
  return QzMath::CalHeading(from.m_nLat, from.m_nLon, to.m_nLat, to.m_nLon);
}

void Place(TxLocation& location, const TxPoint& point) {
  location.m_nLat = point.m_nLat;
  location.m_nLon = point.m_nLon;
}

void PlaceBetween(TxLocation& location, const TxPoint& from, const TxPoint& to, double share) {
  location.m_nLat = from.m_nLat + share * (to.m_nLat - from.m_nLat);
  location.m_nLon = from.m_nLon + share * (to.m_nLon - from.m_nLon);
}

}  // namespace

bool TxOnRoute::SetRouteManager(TxRouteManager* manager) {
  Reset();
  m_pRouteManager = manager;
  const TxEdge* first = manager->GetFirstEdge();
  // The manager has to be set first, as the index check looks the place up in it. On failure it
  // stays attached and the indexes stay -1.
  if (!first || !ResetIndicies(0, 0, 0, 0, 0)) return false;

  const TxRoute& route = *GetCurrentRoute();
  Place(m_Location, first->m_vPoints.front());
  m_Location.m_nSecTimeTag = route.m_nTimeStamp;
  m_Location.m_nVn = route.m_nStartVn;
  m_Location.m_nVe = route.m_nStartVe;
  // Only the size of the starting velocity is kept: WalkRoute then takes the heading from the road
  // and splits this speed along it.
  m_Location.VelocityToSpeed();
  WalkRoute(0, WALK_ALL);
  UpdateFragment();
  return true;
}

// Changes the indexes and `range` together or not at all. m_Location stays where it was until a
// walk, such as WalkRoute(0, WALK_ALL), brings it along.
bool TxOnRoute::ResetIndicies(int route, int segment, int edge, int point, double newRange) {
  if (!IndexInspector(route, segment, edge, point, newRange)) return false;
  route_index = route;
  segment_index = segment;
  edge_index = edge;
  point_index = point;
  range = newRange;
  return true;
}

bool TxOnRoute::IndexInspector(int route, int segment, int edge, int point, double newRange) const {
  // A missing place has the length -1 and so fails here, as does a larger `range` that WalkRoute
  // left beyond the route's end.
  const double length = GetDeltaR_NoChecktInput(route, segment, edge, point);
  return Expect(length >= 0 && newRange >= 0 && newRange - length <= tolerance,
                "bValidIndices && range<=deltaR");
}

double TxOnRoute::GetDeltaR(int route, int segment, int edge, int point) const {
  return IndexInspector(route, segment, edge, point, 0)
             ? GetDeltaR_NoChecktInput(route, segment, edge, point)
             : -1;
}

double TxOnRoute::GetDeltaR_NoChecktInput(int route, int segment, int edge, int point) const {
  const TxRoute* onRoute = m_pRouteManager ? m_pRouteManager->GetRoute(route) : nullptr;
  const TxSegment* onSegment = onRoute ? onRoute->GetSegment(segment) : nullptr;
  const TxEdge* onEdge = onSegment ? onSegment->GetEdge(edge) : nullptr;
  if (!onEdge || point < 0 || point >= static_cast<int>(onEdge->m_vPointDist.size())) return -1;
  return onEdge->m_vPointDist[static_cast<size_t>(point)];
}

double TxOnRoute::GetCurrentDeltaR() const {
  return GetDeltaR_NoChecktInput(route_index, segment_index, edge_index, point_index);
}

int TxOnRoute::GetCurrentRouteID() const {
  const TxRoute* route = GetCurrentRoute();
  return route ? route->m_nRouteID : -1;
}

TxRoute* TxOnRoute::GetCurrentRoute() const {
  return m_pRouteManager ? m_pRouteManager->GetRoute(route_index) : nullptr;
}

TxSegment* TxOnRoute::GetCurrentSegment() const {
  TxRoute* route = GetCurrentRoute();
  return route ? route->GetSegment(segment_index) : nullptr;
}

TxEdge* TxOnRoute::GetCurrentEdge() const {
  const TxSegment* segment = GetCurrentSegment();
  return segment ? segment->GetEdge(edge_index) : nullptr;
}

const TxPoint* TxOnRoute::GetCurrentPoint() const {
  const TxEdge* edge = GetCurrentEdge();
  return edge && edge->IsIndexValid(point_index)
             ? &edge->m_vPoints[static_cast<size_t>(point_index)]
             : nullptr;
}

TxSegment* TxOnRoute::GetPrevSegment() const {
  TxRoute* route = GetCurrentRoute();
  if (!route) return nullptr;
  if (segment_index > 0) return route->GetSegment(segment_index - 1);
  TxRoute* before = m_pRouteManager->GetRoute(route_index - 1);
  return before ? before->GetSegment(before->SegmentCount() - 1) : nullptr;
}

TxSegment* TxOnRoute::GetNextSegment() const {
  TxRoute* route = GetCurrentRoute();
  return route ? route->GetSegment(segment_index + 1) : nullptr;
}

// Edges without points are passed over, also across segments, and `place` is written only on
// success. From edge 0 of segment 2 a step back finds index -1 invalid, goes to segment 1 and
// tries its last edge first.
TxEdge* TxOnRoute::StepEdge(EdgePlace& place, int direction) const {
  const TxRoute* route = GetCurrentRoute();
  if (!route) return nullptr;
  EdgePlace next = {place.segment, place.edge + direction};
  while (const TxSegment* segment = route->GetSegment(next.segment)) {
    for (; segment->IsIndexValid(next.edge); next.edge += direction) {
      TxEdge* edge = segment->GetEdge(next.edge);
      if (!edge || edge->m_vPoints.empty()) continue;
      place = next;
      return edge;
    }
    next.segment += direction;
    const TxSegment* neighbour = route->GetSegment(next.segment);
    next.edge = direction < 0 && neighbour ? neighbour->EdgeCount() - 1 : 0;
  }
  return nullptr;
}

TxEdge* TxOnRoute::GetPrevEdge() const {
  EdgePlace place = {segment_index, edge_index};
  return StepEdge(place, -1);
}

TxEdge* TxOnRoute::GetNextEdge() const {
  EdgePlace place = {segment_index, edge_index};
  return StepEdge(place, 1);
}

// Counts on through the edges: from point 3 of a 5-point edge, 4 points ahead is 7, and less 5
// that is point 2 of the next edge. Where an edge begins on the last point of the one before, that
// spot counts twice.
const TxPoint* TxOnRoute::NextShape(unsigned n) const {
  EdgePlace place = {segment_index, edge_index};
  const TxEdge* edge = GetCurrentEdge();
  size_t point = static_cast<size_t>(std::max(point_index, 0)) + n;
  while (edge && point >= edge->m_vPoints.size()) {
    point -= edge->m_vPoints.size();
    edge = StepEdge(place, 1);
  }
  return edge ? &edge->m_vPoints[point] : nullptr;
}

const TxPoint* TxOnRoute::PrevShape(unsigned n) const {
  EdgePlace place = {segment_index, edge_index};
  const TxEdge* edge = GetCurrentEdge();
  int64_t point = int64_t{point_index} - n;
  while (edge && point < 0) {
    edge = StepEdge(place, -1);
    if (edge) point += edge->PointsCount();
  }
  return edge ? &edge->m_vPoints[static_cast<size_t>(point)] : nullptr;
}

bool TxOnRoute::IsAtTheEndOfRoute() const {
  const TxRoute* route = GetCurrentRoute();
  const TxSegment* segment = GetCurrentSegment();
  const TxEdge* edge = GetCurrentEdge();
  return edge && segment_index == route->SegmentCount() - 1 &&
         edge_index == segment->EdgeCount() - 1 && point_index == edge->PointsCount() - 1;
}

void TxOnRoute::SetCurrentPosition(int lat, int lon) { Place(m_Location, {lat, lon}); }

void TxOnRoute::ResetPosition(int time, int lat, int lon) {
  m_Location.m_nSecTimeTag = time;
  SetCurrentPosition(lat, lon);
}

bool TxOnRoute::WalkNextShape() {
  const TxEdge* edge = GetCurrentEdge();
  if (!edge) return false;
  if (point_index + 1 < edge->PointsCount()) {
    ++point_index;
    return true;
  }
  EdgePlace place = {segment_index, edge_index};
  if (!StepEdge(place, 1)) return false;
  segment_index = place.segment;
  edge_index = place.edge;
  point_index = 0;
  return true;
}

bool TxOnRoute::WalkPrevShape() {
  if (!GetCurrentEdge()) return false;
  if (point_index > 0) {
    --point_index;
    return true;
  }
  EdgePlace place = {segment_index, edge_index};
  const TxEdge* edge = StepEdge(place, -1);
  if (!edge) return false;
  segment_index = place.segment;
  edge_index = place.edge;
  point_index = edge->PointsCount() - 1;
  return true;
}

void TxOnRoute::WalkRoute(int distance, int flags) {
  m_bMark = false;
  if (!HasPosition()) return;
  // Measured from the shape point, not from the position. With `range` 5, a distance of -20 gives
  // -15, and a piece of 30 before makes it 15 on that piece; a distance of 40 gives 45, which
  // crosses a piece of 30 and leaves 15.
  double rest = distance + range;
  if (distance != 0) {
    while (rest < 0 && WalkPrevShape()) rest += GetCurrentDeltaR();
    // The walk changes the current piece, so `piece` keeps the length of the one just crossed for
    // the subtraction. Pieces of length 0 are crossed as well, so a position on a boundary belongs
    // to the later point.
    for (double piece = GetCurrentDeltaR(); rest >= piece && WalkNextShape();
         piece = GetCurrentDeltaR())
      rest -= piece;
  }
  range = std::max(rest, 0.0);

  const TxPoint current = *GetCurrentPoint();
  Place(m_Location, current);
  if (IsAtTheEndOfRoute()) return;
  const TxPoint* next = NextShape(1);
  // Neighbouring edges can share a point. Two equal points have no direction between them, so the
  // one after sets it.
  if (next && *next == current) next = NextShape(2);
  if (!next) return;

  if (flags & WALK_HEADING) {
    m_Location.m_nHeading = static_cast<int16_t>(HeadingTo(current, *next));
    m_Location.AdjustHeadingwithoutCoslat();
  }
  if (const double piece = GetCurrentDeltaR(); flags & WALK_POSITION && piece > 0)
    PlaceBetween(m_Location, current, *next, range / piece);
  // Comes last, because it splits the speed by the heading set above.
  if (flags & WALK_VELOCITY) m_Location.SpeedToVelocity();
}

void TxOnRoute::WalkEdge(int edges, bool toEnd) {
  const TxRoute* route = GetCurrentRoute();
  const TxSegment* segment = GetCurrentSegment();
  if (!segment) return;
  int onSegment = segment_index;
  int target = edge_index + edges;
  // Counts by edges, empty ones included: 4 on from edge 1 of a segment with 3 is 5, which becomes
  // edge 2 of the next segment.
  while (target >= segment->EdgeCount() && route->GetSegment(onSegment + 1)) {
    target -= segment->EdgeCount();
    segment = route->GetSegment(++onSegment);
  }
  while (target < 0 && onSegment > 0) {
    segment = route->GetSegment(--onSegment);
    target += segment->EdgeCount();
  }
  target = std::max(std::min(target, segment->EdgeCount() - 1), 0);
  const TxEdge* edge = segment->GetEdge(target);
  // Nothing has been changed up to here, so an edge without points leaves the position as it was.
  if (!edge || edge->m_vPoints.empty()) return;

  segment_index = onSegment;
  edge_index = target;
  point_index = toEnd ? edge->PointsCount() - 1 : 0;
  range = 0;
  Place(m_Location, *GetCurrentPoint());
  m_Location.m_nHeading = edge->m_nStartHeading;
  m_Location.AdjustHeadingwithoutCoslat();
}

void TxOnRoute::PropagateRoute(double distance, double headingTol) {
  if (distance <= 0) return;
  const int start = m_Location.m_nHeading;
  double rest = distance + range;
  while (const TxPoint* current = GetCurrentPoint()) {
    const TxPoint* next = NextShape(1);
    if (next && *next == *current) next = NextShape(2);
    if (!next) return;
    const int heading = HeadingTo(*current, *next);
    // Compared with the heading at the start, not with the piece before: from 90 with a tolerance
    // of 30, pieces at 100, 110 and 125 stop the walk before the third. The distance left over is
    // dropped.
    if (QzMath::CalDeltaHeading(start, heading) >= headingTol) return;
    m_Location.m_nHeading = static_cast<int16_t>(heading);

    const double piece = GetCurrentDeltaR();
    if (rest <= piece) {
      range = rest;
      PlaceBetween(m_Location, *current, *next, piece > 0 ? rest / piece : 0);
      return;
    }
    Place(m_Location, *next);
    rest -= piece;
    range = 0;
    WalkNextShape();
  }
}

int TxOnRoute::RestOfEdge() const {
  const TxEdge* edge = GetCurrentEdge();
  if (!edge || point_index < 0) return 0;
  int rest = 0;
  for (size_t i = static_cast<size_t>(point_index); i < edge->m_vPointDist.size(); ++i)
    rest += static_cast<int>(edge->m_vPointDist[i]);
  return rest;
}

int TxOnRoute::FollowingEdges() const {
  const TxSegment* segment = GetCurrentSegment();
  return segment && segment->IsIndexValid(edge_index) ? segment->LengthFrom(edge_index + 1) : 0;
}

int TxOnRoute::GetDist2Edge() const {
  return HasPosition() ? std::max(RestOfEdge() - static_cast<int>(range), 0) : 0;
}

int TxOnRoute::GetDistanceToTurn() const { return std::max(GetDist2Edge() + FollowingEdges(), 0); }

// Clamps the whole sum, where GetDistanceToTurn clamps the edge's part first. They differ when
// `range` exceeds the edge's rest: with a rest of 10, a range of 12 and 50 following, this gives
// 48 and the other 50.
int TxOnRoute::GetDist2Segment() const {
  return HasPosition() ? std::max(RestOfEdge() - static_cast<int>(range) + FollowingEdges(), 0) : 0;
}

int TxOnRoute::GetDistanceToDestination() const {
  const TxSegment* next = GetNextSegment();
  return GetDistanceToTurn() + (next ? next->m_nDistToDest : 0);
}

// A waypoint lies at the end of its segment, and the search starts with the current one. When none
// is found, or it ends the last segment, the index falls past the end and the result is null;
// callers then count up to the destination.
const TxSegment* TxOnRoute::SegmentAfterWaypoint(bool unpassed) const {
  if (!GetCurrentSegment()) return nullptr;
  const TxRoute& route = *GetCurrentRoute();
  const auto last =
      std::find_if(route.m_vSegments.begin() + segment_index, route.m_vSegments.end(),
                   [unpassed](const TxSegment& segment) { return IsWaypoint(segment, unpassed); });
  return route.GetSegment(static_cast<int>(last - route.m_vSegments.begin()) + 1);
}

int TxOnRoute::DistanceToWaypoint(bool unpassed) const {
  const TxSegment* after = SegmentAfterWaypoint(unpassed);
  return GetDistanceToDestination() - (after ? after->m_nDistToDest : 0);
}

int TxOnRoute::GetDistanceToWaypoint() const { return DistanceToWaypoint(false); }
int TxOnRoute::GetDistanceToUnPassedWaypoint() const { return DistanceToWaypoint(true); }

int TxOnRoute::GetDistPassed() const {
  const TxRoute* route = GetCurrentRoute();
  return route ? std::max(route->m_nLength - GetDistanceToDestination(), 0) : 0;
}

int TxOnRoute::CalcDistanceFromHead() const {
  if (!HasPosition()) return 0;
  const TxSegment* segment = GetCurrentSegment();
  // m_nDistToDest counts from the segment's start, so this is where the segment begins. `range` is
  // left out of the result.
  int distance = GetCurrentRoute()->m_nLength - segment->m_nDistToDest;
  for (int i = 0; i < edge_index; ++i)
    if (const TxEdge* edge = segment->GetEdge(i))
      distance = static_cast<int>(distance + edge->m_dLength);
  for (int i = 0; i < point_index; ++i)
    distance = static_cast<int>(distance +
                                GetDeltaR_NoChecktInput(route_index, segment_index, edge_index, i));
  return distance;
}

int TxOnRoute::CostOfEdge() const {
  if (!HasPosition()) return 0;
  const TxEdge& edge = *GetCurrentEdge();
  int64_t rest = RestOfEdge();
  // With no length left, the surplus that `range` may hold at the route's end must not make the
  // cost negative.
  if (rest != 0) rest = static_cast<int64_t>(static_cast<double>(rest) - range);
  const int speed = edge.m_nTimeSpeed > 0      ? edge.m_nTimeSpeed
                    : edge.m_nDefaultSpeed > 0 ? edge.m_nDefaultSpeed
                                               : 40;
  // Length is in 1e-5 degree and speed in 1e-6 degree per second, so rest * 10 / speed is seconds,
  // and 16 times that the cost: 100 at 200 gives 80, or 5 seconds.
  int64_t cost = rest * 160 / speed;
  // The delay counts in full until the edge is left, while the extra cost below shrinks with the
  // rest: 64 on a length of 200 is 16 with 50 to go.
  if (edge.m_nDelay > 0 && !IsAtTheEndOfRoute()) cost += edge.m_nDelay * 16;
  cost += rest * edge.m_nExtraCost / std::max(edge.m_nLength, 1);
  return static_cast<int>(cost);
}

int TxOnRoute::CostOfSegment() const {
  const TxSegment* segment = GetCurrentSegment();
  const bool known = segment && segment->IsIndexValid(edge_index);
  return CostOfEdge() + (known ? segment->TimeCostFrom(edge_index + 1) : 0);
}

int64_t TxOnRoute::CostToDestination() const {
  const TxSegment* next = GetNextSegment();
  return int64_t{CostOfSegment()} + (next ? next->m_nTimeToDest : 0);
}

int TxOnRoute::GetEta2Dest() const { return ToSeconds(CostToDestination()); }

int TxOnRoute::EtaToWaypoint(bool unpassed) const {
  const TxSegment* after = SegmentAfterWaypoint(unpassed);
  return ToSeconds(CostToDestination() - (after ? after->m_nTimeToDest : 0));
}

int TxOnRoute::GetEta2Waypoint() const { return EtaToWaypoint(false); }
int TxOnRoute::GetEta2UnPassedWaypoint() const { return EtaToWaypoint(true); }

int TxOnRoute::GetCostPassed() const {
  const TxRoute* route = GetCurrentRoute();
  if (!route) return 0;
  // Takes off what is still to come of the current segment, then adds whole segments up to and
  // including it: 160 and 320 with 80 left give 400, or 25 seconds. Fractions are cut off, not
  // rounded as in ToSeconds.
  int64_t cost = -CostOfSegment();
  for (int i = 0; i <= segment_index && i < route->SegmentCount(); ++i)
    cost += route->GetSegment(i)->TimeCostFrom(0);
  return static_cast<int>(std::max<int64_t>(cost, 0) >> 4);
}

bool TxOnRoute::FindFirstUnPassedWayPointSegIndex(int& segment) const {
  const TxRoute* route = GetCurrentRoute();
  if (!route) return false;
  segment = route->GetNextWaypointSegment();
  return true;
}

bool TxOnRoute::FindLastPassedWayPointSegIndex(int& segment) const {
  const TxRoute* route = GetCurrentRoute();
  if (!route) return false;
  segment = 0;
  // Looks only at segments before the current one and stops at the first unpassed waypoint. With
  // waypoints ending segments 1 and 3 and the vehicle on 5, the result is 4, or 2 if the one on 3
  // is unpassed.
  for (int i = 0; i < segment_index; ++i) {
    const TxSegmentFlag& flag = route->GetSegment(i)->m_Flag;
    if (flag.IsUnpassedWaypoint()) break;
    if (flag.m_bWaypoint) segment = i + 1;
  }
  return true;
}

void TxOnRoute::UpdateFragment() {
  const TxSegment* after = SegmentAfterWaypoint(false);  // looks through the whole route ahead
  m_nDist2Dest = GetDistanceToDestination();
  m_nDist2Waypoint = m_nDist2Dest - (after ? after->m_nDistToDest : 0);
  m_nDist2Turn = GetDistanceToTurn();
  m_nEta2Waypoint = ToSeconds(CostToDestination() - (after ? after->m_nTimeToDest : 0));
  m_nEta2Dest = GetEta2Dest();
  // These two values stand when there is no segment. The next turn also stays -1 unless the
  // segment is of type 1 and another follows.
  m_nCurTurnType = 0;
  m_nNextTurnType = -1;
  const TxSegment* segment = GetCurrentSegment();
  if (!segment) return;
  m_nCurTurnType = segment->m_nTurnType;
  const TxSegment* next = GetNextSegment();
  if (segment->m_nSegmentType == 1 && next) m_nNextTurnType = next->m_nTurnType;
}

}  // namespace CPNL
