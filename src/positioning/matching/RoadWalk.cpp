/*
 * Walks along linked edges from a place on a road, either to the nearest fork ahead or behind, or
 * forward by a distance as long as the heading holds. Travel enters an edge at one node and leaves
 * at its twin, whose successors lead on. Where none are linked, a clone continues at an offset on
 * another edge, and the stretch both edges share must be counted once. Each walk remembers the
 * nodes it entered, so a ring of roads ends it.
 */
#include "positioning/matching/RoadWalk.h"

#include <algorithm>
#include <set>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/model/TxEdge.h"
#include "positioning/snapping/Snap.h"

namespace CPNL {

namespace {

constexpr int noFork = QzMatIndicator::noBifurcation;

// A piece of an edge between two shape points, in the direction of travel.
struct Piece {
  double length;
  int heading;
};

// The pieces of the edge that travel enters at the node.
std::vector<Piece> PiecesFrom(const TxEdgeNode& node) {
  std::vector<Piece> pieces;
  const std::vector<TxPoint>& points = node.m_pQzEdge->m_vPoints;
  for (size_t i = 1; i < points.size(); ++i) {
    // Travel from the tail runs through the points backwards. With 4 points the first piece goes
    // from point 3 to 2 and uses distance 2; otherwise it goes from 0 to 1 and uses distance 0.
    const size_t at = node.IsTail() ? points.size() - i : i - 1;
    const TxPoint& from = points[at];
    const TxPoint& to = points[node.IsTail() ? at - 1 : at + 1];
    const double length = node.m_pQzEdge->m_vPointDist[node.IsTail() ? at - 1 : at];
    // Points on the same spot have no heading between them.
    if (length > 0)
      pieces.push_back(
          {length, QzMath::CalHeading(from.m_nLat, from.m_nLon, to.m_nLat, to.m_nLon)});
  }
  return pieces;
}

// A link without a known heading counts as a full turn back, which makes it the last choice.
int HeadingChange(const TxEdgeNode* next, int heading) {
  short into = 0;
  return next->GetInDirHeading(into) ? QzMath::CalDeltaHeading(heading, into) : 180;
}

}  // namespace

int DistanceToFork(const QzSnapNode& place) {
  std::set<const TxEdgeNode*> visited;
  const TxEdgeNode* node = place.m_pNode;
  double offset = place.m_dOffset;
  double distance = 0;
  while (node && node->m_pQzEdge && visited.insert(node).second) {
    const TxEdgeNode* farEnd = node->TwinNode();
    if (!farEnd) break;
    distance += node->m_pQzEdge->m_dLength - offset;
    if (farEnd->m_vSuccessors.size() > 1) return static_cast<int>(distance);
    const bool links = !farEnd->m_vSuccessors.empty();
    node = links ? farEnd->m_vSuccessors.front() : farEnd->m_Clone.pNode;
    // The clone's edge repeats the road up to this offset. From 30 on an edge of 100, then at 20
    // on a clone of 50, the distance is 70 + 30 = 100.
    offset = links ? 0 : farEnd->m_Clone.m_dOffset;
  }
  return noFork;
}

int DistanceFromFork(const QzSnapNode& place) {
  std::set<const TxEdgeNode*> visited;
  const TxEdgeNode* node = place.m_pNode;
  double piece = place.m_dOffset;
  double distance = 0;
  while (node && node->m_pQzEdge && visited.insert(node).second) {
    distance += piece;
    // Going backwards, a place where several roads join counts as a fork too, not just one where
    // they part.
    if (node->m_vPredecessors.size() > 1) return static_cast<int>(distance);
    const TxEdgeNode* before = nullptr;
    double overlap = 0;
    if (!node->m_vPredecessors.empty()) {
      before = node->m_vPredecessors.front();
      if (before->m_vSuccessors.size() > 1) return static_cast<int>(distance);
    } else if (!node->m_vClonedBy.empty()) {
      before = node->m_vClonedBy.front();
      if (!Expect(before->m_Clone.pNode == node, "beClonedNode->m_Clone.pNode==pNode")) break;
      // The end of the edge behind is already covered by this one, so with a length of 100 and an
      // overlap of 20 only 80 are added.
      overlap = before->m_Clone.m_dOffset;
    }
    if (!before || !before->m_pQzEdge) break;
    piece = before->m_pQzEdge->m_dLength - overlap;
    node = before->TwinNode();
  }
  return noFork;
}

double PropagateTopo(const QzSnapCandidate& candidate, double distance, int headingLimit,
                     QzSnapCandidate& out) {
  TxEdgeNode* node = candidate.m_pNode;
  // The walk begins at the start of the edge, so the part already behind the candidate is added.
  // The node mustn't be null.
  double rest = distance + candidate.m_dOffset;
  double position = 0;
  double passed = candidate.m_dOffset;  // up to here the heading doesn't count
  std::set<const TxEdgeNode*> visited;

  while (true) {
    visited.insert(node);
    bool straight = true;
    for (const Piece& piece : PiecesFrom(*node)) {
      // Compares with the candidate's heading, not with the piece before, so a curve adds up: with
      // a limit of 45 and bends of 20, the third bend stops the walk.
      straight = position < passed ||
                 QzMath::CalDeltaHeading(candidate.m_nHeading, piece.heading) < headingLimit;
      if (!straight) break;
      const double step = std::min(rest, piece.length);
      position += step;
      rest -= step;
      if (rest <= 0) break;
    }
    if (!straight || rest <= 0) break;

    const TxEdgeNode* farEnd = node->TwinNode();
    if (!farEnd) break;
    TxEdgeNode* next = farEnd->m_Clone.pNode;
    double offset = farEnd->m_Clone.m_dOffset;
    if (!farEnd->m_vSuccessors.empty()) {
      const auto change = [&](const TxEdgeNode* link) {
        return HeadingChange(link, candidate.m_nHeading);
      };
      next = *std::ranges::min_element(farEnd->m_vSuccessors, {}, change);
      offset = 0;
      // If even the straightest link turns too far, the walk stays at the end of this edge.
      if (change(next) >= headingLimit) break;
    }
    if (!next || visited.contains(next)) break;
    node = next;
    // On a clone the shared stretch is walked again without a heading check: 50 left and an offset
    // of 20 end at position 70.
    rest += offset;
    position = 0;
    passed = offset;
  }

  out = candidate;
  out.m_pNode = node;
  out.m_dOffset = position;
  Expect(Snap::ReadSnapCandidate(out), "status");
  // What was really covered, less than asked if a turn, a dead end or a ring stopped the walk.
  return distance - rest;
}

}  // namespace CPNL
