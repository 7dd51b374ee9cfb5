/*
 * Works out where a position lies on an edge and how well it fits by distance and heading.
 * Snap2Edge walks the pieces of the edge's shape, rates those that pass the limits and keeps the
 * best. The other two functions go the opposite way: from a node and an offset they find the
 * piece, the point and the heading. All of them fill the same candidate, so a node found by
 * snapping can be read back later. Snap2Edge resolves an edge whose point distances don't match
 * its points, while reading a node fails on one.
 */
#include "positioning/snapping/Snap.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

// Keeps rounding from putting a position at the very end of a piece outside it.
constexpr double tolerance = 1e-6;

int TurnRound(int heading) { return (heading + 180) % 360; }

// One straight piece of an edge.
struct Piece {
  TxPoint start;
  double dLat;
  double dLon;
  double length;
  double cosLat;  // at its middle

  // Needs a point after `index`, which may therefore be PointsCount() - 2 at most.
  Piece(const TxEdge& edge, int index)
      : start(edge.m_vPoints[static_cast<size_t>(index)]),
        length(edge.m_vPointDist[static_cast<size_t>(index)]) {
    const TxPoint& end = edge.m_vPoints[static_cast<size_t>(index) + 1];
    dLat = end.m_nLat - start.m_nLat;
    dLon = end.m_nLon - start.m_nLon;
    // Coordinates are in 1/100000 degree, so 18000000 of them make pi: 4500000 is 45 degrees, with
    // a cosine of about 0.707. Longitude differences are scaled by it to match latitude ones.
    cosLat = std::cos((start.m_nLat + dLat / 2) * (std::numbers::pi / 18000000));
  }

  int Heading() const { return QzMath::VectorHeading(dLat, dLon, cosLat); }
};

// A position beside a piece.
struct Offset {
  double perpendicular = 0;  // to the line of the piece
  double along = 0;          // the projection, from the start of the piece
  double overshoot = 0;      // how far it falls outside the piece
  double lat = 0;            // the position from the start of the piece
  double lon = 0;

  Offset() = default;
  Offset(const Piece& piece, const TxLocation& fix)
      : lat(fix.m_nLat - piece.start.m_nLat), lon(fix.m_nLon - piece.start.m_nLon) {
    const std::array<double, 3> segment = {piece.dLat, piece.dLon, piece.length};
    // A piece this short has no reliable direction for a perpendicular, so the distance to its
    // start is taken instead.
    const bool isPoint = std::abs(piece.dLat) <= 1 && std::abs(piece.dLon) <= 1;
    perpendicular = isPoint ? QzMath::RootSquareSumEx(static_cast<int>(lat), static_cast<int>(lon))
                            : QzMath::CrossEx(segment, {lat, lon}, piece.cosLat);
    along = QzMath::ProjectEx(segment, {lat, lon}, piece.cosLat);
    // On a piece of length 100, projections of -5, 60 and 104 give overshoots of 5, 0 and 4.
    if (along < 0)
      overshoot = -along;
    else if (along - piece.length > tolerance)
      overshoot = along - piece.length;
  }
};

// A direction of travel over a piece, and how well it fits a heading.
struct Course {
  int heading = 0;
  int difference = 0;
  RoadDirection direction = ROAD_DIRECTION_BACKWARD;
};

// The direction that fits the heading better. The road's own direction decides what difference
// counts; it is compared with `matched` when that is given.
Course FitCourse(int pieceHeading, int heading, int roadDir, const Course* matched) {
  const int along = QzMath::CalDeltaHeading(pieceHeading, heading);
  const int against = 180 - along;
  Course course;
  // For a piece heading 30 and a heading of 200, `along` is 170 and `against` 10, so travel runs
  // backward at 210. A tie at 90 goes backward, too.
  course.direction = along < against ? ROAD_DIRECTION_FORWARD : ROAD_DIRECTION_BACKWARD;
  course.heading =
      course.direction == ROAD_DIRECTION_FORWARD ? pieceHeading : TurnRound(pieceHeading);
  const int tested = matched ? matched->direction : course.direction;
  // The smaller difference counts where both directions do (2 or 4) or where the road runs the
  // tested way. Otherwise a road of 1 or 0 keeps the difference to its own direction, so that 170
  // against a road of 1 stays 170, and 3 gets the worst value.
  if (roadDir == 2 || roadDir == 4 || roadDir == tested)
    course.difference = std::min(along, against);
  else
    course.difference = roadDir == 3 ? 180 : roadDir == 1 ? along : against;
  return course;
}

Course CourseOf(int pieceHeading, int fixHeading, int roadDir, const SnapOptions& options) {
  const bool oneWay = roadDir == 0 || roadDir == 1;
  // Without the heading limit a one-way road reports its own direction, even when the position
  // heads the other way. With the limit, the fitted direction is reported instead.
  if (oneWay && !(options.flags & SNAP_LIMIT_HEADING)) {
    const int heading = roadDir == 1 ? pieceHeading : TurnRound(pieceHeading);
    return {heading, QzMath::CalDeltaHeading(heading, fixHeading),
            static_cast<RoadDirection>(roadDir)};
  }
  const Course first = FitCourse(pieceHeading, fixHeading, roadDir, nullptr);
  // A negative second heading means that there is none. Otherwise it is tested against the
  // direction that the first one chose, and it wins a tie.
  if (options.heading2 < 0) return first;
  const Course second = FitCourse(pieceHeading, options.heading2, roadDir, &first);
  return second.difference <= first.difference ? second : first;
}

// What the choice between two pieces looks at.
struct Rating {
  int distance = 0;
  int heading = 0;
  RoadDirection direction = ROAD_DIRECTION_BACKWARD;
  bool inside = false;

  int Total() const { return distance + heading; }
};

// A wanted direction outranks the scores. Between two pieces beside the position the higher total
// wins; otherwise a gap of up to a tenth of the kept total doesn't count, and lying beside the
// piece decides. With 80 kept, 90 wins, but 86 wins only if it is inside and the kept one isn't,
// or if both are.
bool IsBetter(const Rating& rating, const Rating& kept, RoadDirection wanted) {
  if (wanted != ROAD_DIRECTION_ANY && (rating.direction == wanted) != (kept.direction == wanted))
    return rating.direction == wanted;
  const bool higher = rating.Total() > kept.Total();
  if (higher && rating.inside && kept.inside) return true;
  if (std::abs(rating.Total() - kept.Total()) > kept.Total() / 10) return higher;
  return rating.inside && !kept.inside;
}

int Score(double value, int limit, int weight) {
  return static_cast<int>(QzMath::CalScore(value, limit, weight));
}

void SetRoad(const TxEdge& edge, QzSnapResult& out) {
  out.m_nRoadType = edge.m_nRoadType;
  out.m_nGrade = edge.m_nGrade;
  out.m_bGrade1 = edge.m_nGrade == 1;
}

void SetDistancesToEnds(const TxEdge& edge, double fromHead, QzSnapResult& out) {
  out.m_dDist2Head = std::max(fromHead, 0.0);
  out.m_dDist2Tail = std::max(edge.m_dLength - fromHead, 0.0);
}

void SetIdentity(const TxEdge& edge, int piece, int route, QzSnapInfo& out) {
  // The reset leaves the route indices at -1 for a tile's edge, which returns early below.
  out = QzSnapInfo();
  out.m_FeatureID = edge.m_FeatureID;
  out.m_nPointIdx = piece;
  Expect(edge.m_FeatureID.type != FID::TYPE_INVALID,
         "pEdge->m_FeatureID.type != FID::TYPE_INVALID");
  if (edge.m_FeatureID.type != FID::TYPE_NR_EDGE) {
    out.m_nTileID = edge.m_nTileID;
    out.m_nEdgeIdx = edge.m_nEdgeID;
    return;
  }
  TxIndex& index = out.m_FeatureID;
  // A shared edge's id names just one of its places, so the place on the requested route is looked
  // up. If that route doesn't use the edge, or `route` is -1, the edge's own id stays.
  if (route >= 0 && route != index.m_nId0) {
    const auto use = std::ranges::find(edge.m_vRouteIndex, route, &RIndex::m_nRoute);
    if (use != edge.m_vRouteIndex.end())
      index = TxIndex(use->m_nRoute, use->m_nSegment, use->m_nEdge, index.m_nId3, index.type);
  }
  out.m_nRouteIdx = index.m_nId0;
  out.m_nSegIdx = index.m_nId1;
  out.m_nEdgeIdx = index.m_nId2;
}

// The heading of a piece or, if it has no length, of one next to it.
int HeadingAt(const TxEdge& edge, int piece) {
  // A piece without length has no heading, so the next one is tried and then the one before.
  for (const int near : {piece, piece + 1, piece - 1}) {
    if (near < 0 || near + 1 >= edge.PointsCount()) continue;
    const Piece candidate(edge, near);
    if (candidate.length > 0) return candidate.Heading();
  }
  ReportBroken("false");
  return 0;
}

struct EdgePlace {
  const TxEdge* edge = nullptr;  // null when the node is attached to no edge with a shape
  int piece = 0;
  int heading = 0;  // along the digitised direction
};

// Fills in everything that follows from the node alone, but for the heading of travel.
EdgePlace Place(const QzSnapNode& node, int route, QzSnapCandidate& out) {
  const TxEdge* edge = node.m_pNode ? node.m_pNode->m_pQzEdge : nullptr;
  // Returns before anything is written, so a failed read leaves `out` as it was.
  if (!edge || edge->PointsCount() < 2 || edge->m_vPointDist.size() != edge->m_vPoints.size())
    return {};
  const bool forward = !node.m_pNode->IsTail();
  // The offset counts from where travel starts: 30 backward on an edge of length 100 is 70 from
  // the head.
  const double fromHead = forward ? node.m_dOffset : edge->m_dLength - node.m_dOffset;

  const int last = edge->PointsCount() - 2;
  int piece = 0;
  double rest = fromHead;
  // An offset right on a joint belongs to the later piece: with pieces of 40 and 60, 40 gives the
  // second at 0. The last piece takes whatever lies beyond, and 110 is then clamped to 60 on it.
  while (piece < last && rest >= edge->m_vPointDist[static_cast<size_t>(piece)])
    rest -= edge->m_vPointDist[static_cast<size_t>(piece++)];
  const Piece found(*edge, piece);
  rest = std::clamp(rest, 0.0, found.length);

  const double share = found.length > 0 ? rest / found.length : 0;
  out.m_dLat = found.start.m_nLat + share * found.dLat;
  out.m_dLon = found.start.m_nLon + share * found.dLon;
  out.m_nDirection = forward ? ROAD_DIRECTION_FORWARD : ROAD_DIRECTION_BACKWARD;
  // Here this means away from both ends of the edge; in Snap2Edge it depends on the projection
  // onto the piece.
  out.m_nInside =
      !QzMath::is_zero(node.m_dOffset) && !QzMath::is_zero(node.m_dOffset - edge->m_dLength);
  out.m_dSegOffset = rest;
  SetDistancesToEnds(*edge, fromHead, out);
  SetRoad(*edge, out);
  SetIdentity(*edge, piece, route, out);
  return {edge, piece, HeadingAt(*edge, piece)};
}

}  // namespace

// Returns how many pieces passed the limits. At 0 `out` is untouched, though a fix without a
// heading may have been given one.
int Snap::Snap2Edge(TxEdge& edge, TxVehicleLocation& fix, const SnapOptions& options,
                    QzSnapCandidate& out) {
  const bool readsHeading = options.flags & (SNAP_LIMIT_HEADING | SNAP_RATE_HEADING);
  const bool readsPosition = options.flags & (SNAP_LIMIT_DISTANCE | SNAP_RATE_DISTANCE);
  if (edge.m_vPointDist.size() != edge.m_vPoints.size()) edge.Resolve();
  double from = std::max(options.from, 0.0);
  double to = std::min(options.to, edge.m_dLength);
  // A range that misses the edge falls back to all of it: 120 to 150 on a length of 100 becomes 0
  // to 100.
  if (from > to) {
    from = 0;
    to = edge.m_dLength;
  }

  int passed = 0;
  Rating kept;
  double before = 0;  // the length of the pieces before this one
  double next = 0;
  // `before` advances in the loop header so that each `continue` below moves it on as well.
  for (int i = 0; i + 1 < edge.PointsCount(); ++i, before = next) {
    next = before + edge.m_vPointDist[static_cast<size_t>(i)];
    // The range picks pieces but doesn't clip them: one that only touches it counts with its full
    // length.
    if (from > next || to < before) continue;
    const Piece piece(edge, i);

    int pieceHeading = -1;
    // The first piece in the range supplies the missing heading. It stays in the fix for the later
    // pieces and for the caller.
    if (readsHeading && fix.m_nHeading == -1) {
      pieceHeading = piece.Heading();
      fix.m_nHeading =
          static_cast<int16_t>(edge.m_nRoadDir != 0 ? pieceHeading : TurnRound(pieceHeading));
    }

    // The distance before the heading, which costs more.
    Offset offset;
    double along = 0;
    double distance = 0;
    Rating rating;
    // Without a position flag `along` stays 0, and the place is the start of the piece.
    if (readsPosition) {
      offset = Offset(piece, fix);
      rating.inside = offset.overshoot == 0;
      along = std::clamp(offset.along, 0.0, piece.length);
      if (rating.inside) {
        distance = offset.perpendicular;
      } else {
        // Outside the piece the nearest point is one of its ends, so the distance is measured to
        // that end and not to the line.
        const double lat = offset.along < 0 ? offset.lat : offset.lat - piece.dLat;
        const double lon = (offset.along < 0 ? offset.lon : offset.lon - piece.dLon) * piece.cosLat;
        distance = std::sqrt(lat * lat + lon * lon);
      }
      if (options.flags & SNAP_LIMIT_DISTANCE && distance > options.maxDist) continue;
    }

    Course course;
    if (readsHeading) {
      if (pieceHeading < 0) pieceHeading = piece.Heading();
      course = CourseOf(pieceHeading, fix.m_nHeading, edge.m_nRoadDir, options);
      // A limit of 0 or less lets every heading pass.
      if (options.flags & SNAP_LIMIT_HEADING && options.headingLimit > 0 &&
          course.difference > options.headingLimit)
        continue;
    }

    rating.direction = course.direction;
    if (options.flags & SNAP_RATE_DISTANCE)
      rating.distance = Score(distance, options.maxDist, options.distWeight);
    if (options.flags & SNAP_RATE_HEADING)
      rating.heading = Score(course.difference, options.headingLimit, options.headingWeight);
    // The first piece that passes is kept without comparison, since `kept` holds nothing yet. The
    // count includes pieces that lose.
    if (passed++ > 0 && !IsBetter(rating, kept, options.dir)) continue;

    kept = rating;
    // Through this reference the reset clears the result alone; the candidate's identity and node
    // survive.
    QzSnapResult& result = out;
    result = QzSnapResult();
    result.m_Score.SetScore(SNAP_SCORE_DISTANCE, rating.distance);
    result.m_Score.SetScore(SNAP_SCORE_HEADING, rating.heading);
    result.m_nHeading = static_cast<int16_t>(course.heading);
    result.m_nDeltaHeading = static_cast<int16_t>(course.difference);
    result.m_nDirection = course.direction;
    const double share = piece.length > 0 ? along / piece.length : 0;
    result.m_dLat = piece.start.m_nLat + share * piece.dLat;
    result.m_dLon = piece.start.m_nLon + share * piece.dLon;
    result.m_dSegOffset = along;
    result.m_dDistance = distance;
    result.m_dPerpDistance = offset.perpendicular;
    result.m_dOvershoot = offset.overshoot;
    result.m_nInside = rating.inside;
    // With pieces of 40 and 60, 15 along the second one gives 55 to the head and 45 to the tail.
    SetDistancesToEnds(edge, before + along, result);
    out.m_nPointIdx = i;
  }
  if (passed == 0) return 0;

  // An edge that isn't linked leaves the node in `out` as it was. Otherwise travel starts at node
  // 0 going forward and at node 1 going backward, and the offset counts from there.
  if (edge.m_pLink) {
    const bool forward = out.m_nDirection == ROAD_DIRECTION_FORWARD;
    out.m_pNode = &edge.m_pLink->m_Node[forward ? 0 : 1];
    out.m_dOffset = forward ? out.m_dDist2Head : out.m_dDist2Tail;
  }
  out.m_FeatureID = edge.m_FeatureID;
  SetRoad(edge, out);
  return passed;
}

bool Snap::ReadSnapNode(const TxVehicleLocation& fix, const QzSnapNode& node, QzSnapCandidate& out,
                        const TxNavThreshold& threshold, int route) {
  const EdgePlace place = Place(node, route, out);
  if (!Expect(place.edge, "pEdge!=NULL")) return false;

  // Above this speed a road of direction 0 gets the reversed heading even for a forward node;
  // m_nDirection still follows the node.
  const bool slow = fix.m_nSpeed <= threshold.m_nMinHeadingSpeed;
  const bool forward =
      out.m_nDirection == ROAD_DIRECTION_FORWARD && (slow || place.edge->m_nRoadDir);
  out.m_nHeading = static_cast<int16_t>(forward ? place.heading : TurnRound(place.heading));
  // An unknown heading counts as no difference.
  out.m_nDeltaHeading =
      fix.m_nHeading == -1
          ? int16_t{0}
          : static_cast<int16_t>(QzMath::CalDeltaHeading(fix.m_nHeading, out.m_nHeading));

  const Offset offset(Piece(*place.edge, place.piece), fix);
  // Measured to the node's own place, which needn't be the nearest point of the piece; the next
  // two values refer to the projection.
  out.m_dDistance = QzMath::distance_DM5(fix.m_nLat, fix.m_nLon, out.m_dLat, out.m_dLon);
  out.m_dPerpDistance = offset.perpendicular;
  out.m_dOvershoot = offset.overshoot;
  out.m_Score.SetScore(SNAP_SCORE_DISTANCE,
                       Score(out.m_dDistance, threshold.m_nPosThresh, threshold.m_nDistWeight));
  out.m_Score.SetScore(SNAP_SCORE_HEADING, Score(out.m_nDeltaHeading, threshold.m_nHeadingThresh,
                                                 threshold.m_nHeadingWeight));
  static_cast<QzSnapNode&>(out) = node;
  return true;
}

// Renews place, road, identity and heading from the candidate's own node. Scores, distances to the
// position and the heading difference stay, as no position is given.
bool Snap::ReadSnapCandidate(QzSnapCandidate& candidate) {
  // The candidate can be input and output at once because Place never writes to the node part.
  const EdgePlace place = Place(candidate, -1, candidate);
  if (!Expect(place.edge, "pEdge!=NULL")) return false;
  const bool forward = candidate.m_nDirection == ROAD_DIRECTION_FORWARD;
  candidate.m_nHeading = static_cast<int16_t>(forward ? place.heading : TurnRound(place.heading));
  return true;
}

}  // namespace CPNL
