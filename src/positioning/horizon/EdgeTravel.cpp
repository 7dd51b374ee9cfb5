/*
 * Tells an edge's lengths, places and shape in the order in which travel meets them, whichever way
 * the edge is stored. Stored() turns travel indices into stored ones, and headings, curvatures and
 * slopes are turned to match. Shape data comes from the map's lists first: inner points from the
 * edge's own list, the ends from the connections to neighbours. Where these are silent, headings
 * fall back on the geometry, while curvature and slope become unknown.
 */
#include "positioning/horizon/EdgeTravel.h"

#include <algorithm>
#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

bool IsKnown(int value) { return value != TxEdgeAdas::noValue; }
int OrUnknown(int value) { return IsKnown(value) ? value : EdgeTravel::unknown; }

// A curve to the left is one to the right for those who come the other way.
int MirrorCurvature(int value) {
  // The scale is mirrored about 511: 500 becomes 522 and 0 becomes 1022. Unknown has to be kept
  // apart, since mirroring 1023 would give -1.
  return value < EdgeTravel::unknown ? EdgeTravel::unknown - 1 - value : EdgeTravel::unknown;
}

// Stored headings count in steps of 1.417 degrees.
int Degrees(int heading) { return static_cast<int>(heading * 1.417 + 0.5); }
// 127 steps are half a circle, so 10 becomes 137 and 200 becomes 73.
int TurnRound(int heading) { return heading < 128 ? heading + 127 : heading - 127; }

// The second remainder lifts negative results into 0 to 359: from 350 to 10 gives 20, from 10 to
// 350 gives 340, which is a turn to the left.
int Change(int from, int to) { return ((to - from) % 360 + 360) % 360; }

}  // namespace

double EdgeTravel::PieceLength(int piece) const {
  // Entry k is the piece between stored points k and k + 1. From the tail, piece 0 of four runs
  // from stored point 4 to 3, so the entry is that of its far point, 3.
  return m_Edge.m_vPointDist[m_Node.IsTail() ? Stored(piece + 1) : Stored(piece)];
}

double EdgeTravel::DistanceTo(int point) const {
  double distance = 0;
  for (int piece = 0; piece < point; ++piece) distance += PieceLength(piece);
  return distance;
}

int EdgeTravel::PieceAt(double offset) const {
  int piece = 0;
  // With pieces of 10, 20 and 30, offset 10 stays in piece 0, 10.5 falls in piece 1 and 99 ends in
  // piece 2. The is_zero test keeps rounding errors from moving a shape point into the next piece.
  for (double end = PieceLength(0);
       piece + 1 < Pieces() && offset > end && !QzMath::is_zero(offset - end);
       end += PieceLength(piece))
    ++piece;
  return piece;
}

TxPoint EdgeTravel::PlaceAt(double offset) const {
  const int piece = PieceAt(offset);
  const double length = PieceLength(piece);
  // Offsets outside the edge give its end points, and a piece without length gives its start
  // instead of a division by zero.
  const double share = length > 0 ? std::clamp((offset - DistanceTo(piece)) / length, 0.0, 1.0) : 0;
  const TxPoint& from = Point(piece);
  const TxPoint& to = Point(piece + 1);
  const auto between = [share](int a, int b) {
    return a + static_cast<int32_t>(std::lround(share * (b - a)));
  };
  return {between(from.m_nLat, to.m_nLat), between(from.m_nLon, to.m_nLon)};
}

const TxEdgeAdas::CHSData* EdgeTravel::Inner(int point) const {
  if (!m_Edge.m_pAdas || point <= 0 || point >= Pieces()) return nullptr;
  const auto& inner = m_Edge.m_pAdas->m_vCHS;
  // The list leaves out the first stored point, so stored point 1 has entry 0.
  const size_t index = Stored(point) - 1;
  return index < inner.size() ? &inner[index] : nullptr;
}

const std::vector<TxEdgeAdas::NodeCHS>* EdgeTravel::Connections(bool atEnd) const {
  // Travel from the tail starts at the tail and ends at the head; otherwise it is the other way
  // round.
  const bool atTail = atEnd != m_Node.IsTail();
  return LongestList(m_Edge, m_pTiles,
                     [atTail](const TxEdge& edge) {
                       const TxEdgeAdas* adas = edge.m_pAdas.get();
                       return adas ? atTail ? &adas->m_vTailCHS : &adas->m_vHeadCHS : nullptr;
                     })
      .second;
}

const TxEdgeAdas::NodeCHS* EdgeTravel::ConnectionTo(bool atEnd, const TxEdge& edge) const {
  const auto* all = Connections(atEnd);
  if (!all) return nullptr;
  const auto found = std::ranges::find_if(
      *all, [&edge](const auto& to) { return to.m_Index.IsSame(edge.m_FeatureID); });
  return found == all->end() ? nullptr : &*found;
}

const TxEdgeAdas::NodeCHS* EdgeTravel::FirstConnection() const {
  const auto* all = Connections(false);
  return all && !all->empty() ? &all->front() : nullptr;
}

int EdgeTravel::PieceHeading(int point) const {
  const TxPoint& from = Point(point - 1);
  const TxPoint& to = Point(point);
  return QzMath::CalHeading(from.m_nLat, from.m_nLon, to.m_nLat, to.m_nLon);
}

int EdgeTravel::HeadingAt(int point) const {
  const auto* inner = Inner(point);
  if (!inner || !IsKnown(inner->m_nHeading)) return PieceHeading(point);
  return Degrees(m_Node.IsTail() ? TurnRound(inner->m_nHeading) : inner->m_nHeading);
}

int EdgeTravel::ArrivalHeading(const TxEdgeNode* previous, int otherwise) const {
  // A connection's heading leads away from this edge, so at the start it is turned round to become
  // the heading of travel coming in.
  if (const auto* first = FirstConnection(); first && IsKnown(first->m_nHeading))
    return Degrees(TurnRound(first->m_nHeading));
  const TxEdgeNode* before = previous ? previous->TwinNode() : nullptr;
  if (!before || before->m_pQzEdge->PointsCount() < 2) return otherwise;
  // The twin of the previous end is where travel entered that road, so its points count towards
  // this edge.
  const EdgeTravel road(*before, m_pTiles);
  const TxPoint& from = road.Point(road.Pieces() - 1);
  return QzMath::CalHeading(from.m_nLat, from.m_nLon, Point(0).m_nLat, Point(0).m_nLon);
}

EdgeTravel::Shape EdgeTravel::ShapeAtStart() const {
  const auto* first = FirstConnection();
  if (!first) return {};
  // The connection leads back out of the edge, so its curvature is mirrored. The heading change
  // stays 0 here; HeadingChangeAtStart works it out.
  return {MirrorCurvature(OrUnknown(first->m_nCurvature)), OrUnknown(first->m_nSlope), 0};
}

EdgeTravel::Shape EdgeTravel::ShapeAt(int point, const TxEdgeNode* next,
                                      const TxEdgeNode* previous) const {
  Shape shape;
  int leaving = HeadingAt(point);
  if (const auto* inner = Inner(point)) {
    const int curvature = OrUnknown(inner->m_nCurvature);
    const int slope = OrUnknown(inner->m_nSlope);
    shape.m_nCurvature = m_Node.IsTail() ? MirrorCurvature(curvature) : curvature;
    shape.m_nSlope = m_Node.IsTail() && slope != unknown ? -slope : slope;
  } else if (point == Pieces() && next) {
    if (const auto* out = ConnectionTo(true, *next->m_pQzEdge)) {
      shape.m_nCurvature = OrUnknown(out->m_nCurvature);
      if (IsKnown(out->m_nHeading)) leaving = Degrees(out->m_nHeading);
    }
    // The slope at the end is read from the next edge's connection back to this one, not from the
    // connection that gave curvature and heading.
    if (const auto* back = EdgeTravel(*next, m_pTiles).ConnectionTo(false, m_Edge))
      shape.m_nSlope = OrUnknown(back->m_nSlope);
  }
  // Passing `leaving` as the fallback makes the change 0 when nothing is known about the road
  // before.
  const int arriving = point > 1 ? HeadingAt(point - 1) : ArrivalHeading(previous, leaving);
  shape.m_nHeadingChange = Change(arriving, leaving);
  return shape;
}

int EdgeTravel::HeadingChangeAtStart(const TxEdgeNode* previous) const {
  const TxEdgeNode* before = previous ? previous->TwinNode() : nullptr;
  // Three points are needed so that the road before has an inner point to take a heading at.
  if (!before || before->m_pQzEdge->PointsCount() < 3) return 0;
  const EdgeTravel road(*before, m_pTiles);
  return Change(road.HeadingAt(road.Pieces() - 1), ArrivalHeading(previous, 0));
}

}  // namespace CPNL
