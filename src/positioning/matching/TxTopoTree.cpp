/*
 * Follows linked edges outward from a root place until a given distance is used up, and notes
 * where it ends and which edges it covers wholly. An edge is entered at one node and left at its
 * twin, whose successors lead on. Each edge entered is passed to LeafEdgeNotify, where
 * QzForwardSearchTree snaps the fix onto it and keeps the places that fit better than its source.
 * The root must be set before Expand, which rebuilds the results; Clear drops the root as well.
 */
#include "positioning/matching/TxTopoTree.h"

#include <algorithm>
#include <queue>
#include <tuple>

#include "positioning/common/Invariant.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/model/TxEdge.h"
#include "positioning/snapping/Snap.h"

namespace CPNL {

namespace {

constexpr double tolerance = 1e-6;

// A place from which travel goes on as far as the rest of the distance reaches.
struct Pending {
  double rest;
  TxEdgeNode* node;
  double offset;

  // What has come farthest goes first.
  bool operator<(const Pending& other) const {
    const auto key = [](const Pending& place) {
      // The ids break ties between equal distances, so the order doesn't depend on where the nodes
      // lie in memory.
      return std::tuple(place.rest, place.node->m_pQzEdge->m_nTileID,
                        place.node->m_pQzEdge->m_nEdgeID);
    };
    // A priority_queue hands out its greatest element, so the comparison is reversed: a place with
    // 100 left comes before one with 300.
    return key(*this) > key(other);
  }
};

bool Contains(const std::vector<TxEdgeNode*>& nodes, const TxEdgeNode* node) {
  return std::ranges::find(nodes, node) != nodes.end();
}

}  // namespace

bool CheckConnectivityValid(const TxEdgeNode& node) {
  // A road direction of 1 closes the edge to travel from its tail, and 0 closes it from the other
  // end. Any other value leaves both open.
  return node.m_pQzEdge && node.m_pQzEdge->m_nRoadDir != (node.IsTail() ? 1 : 0);
}

void TxTopoTree::Clear() {
  m_Root = {};
  m_vEndPoints.clear();
  m_vPassedEdges.clear();
}

void TxTopoTree::Expand(double limit) {
  m_vEndPoints.clear();
  m_vPassedEdges.clear();
  if (!m_Root.m_pNode || !m_Root.m_pNode->m_pQzEdge) return;

  std::vector<TxEdgeNode*> reached;
  std::priority_queue<Pending> pending;
  pending.push({limit, m_Root.m_pNode, m_Root.m_dOffset});
  while (!pending.empty()) {
    const auto [rest, node, offset] = pending.top();
    pending.pop();
    TxEdgeNode* farEnd = node->TwinNode();
    // An edge whose far end has been reached isn't entered again, so roads that form a ring can't
    // keep the loop going.
    if (!farEnd || Contains(reached, farEnd)) continue;
    // With a limit of 500 and a root offset of 40 the root's edge starts at -40. If it is 100
    // long, 60 are used up, 440 remain and the next edge starts at 60.
    LeafEdgeNotify(node, limit - rest - offset);

    const double length = node->m_pQzEdge->m_dLength;
    const double ahead = std::max(length - offset, 0.0);
    Expect(length - offset >= -tolerance, "dist2Edge>=0");
    // A distance that ends exactly at the edge's end gives an end point there, not a passed edge.
    if (rest <= ahead) {
      m_vEndPoints.push_back({node, offset + rest});
      continue;
    }
    m_vPassedEdges.push_back({node, length});
    reached.push_back(farEnd);
    for (TxEdgeNode* next : farEnd->m_vSuccessors) {
      if (!CheckConnectivityValid(*next)) continue;
      reached.push_back(next);
      pending.push({rest - ahead, next, 0});
    }
    const TxCloneNode& clone = farEnd->m_Clone;
    // The clone is followed only where the edge has no successors, and travel goes on at its
    // offset within the other edge.
    if (farEnd->m_vSuccessors.empty() && clone.pNode) {
      reached.push_back(clone.pNode);
      pending.push({rest - ahead, clone.pNode, clone.m_dOffset});
    }
  }
}

void QzForwardSearchTree::LeafEdgeNotify(TxEdgeNode* node, double start) {
  TxEdge& edge = *node->m_pQzEdge;
  const bool onRoundabout = m_Source.m_nRoadType == roundaboutRoadType;
  if (start < 0 || (edge.m_nRoadType == roundaboutRoadType && !onRoundabout)) return;

  short heading;
  if (!node->GetInDirHeading(heading)) return;
  // The fix's heading must lie between the source's and the edge's, or within 5 degrees of the
  // edge's. From 0 to 30 degrees, a heading of 34 still passes.
  if (!QzMath::bBetweenHeading(m_Source.m_nHeading, heading, m_Fix.m_nHeading) &&
      QzMath::CalDeltaHeading(heading, m_Fix.m_nHeading) > 5)
    return;

  const int headingLimit = m_Threshold.m_nResearchHeadingThresh;
  const int distWeight = m_Threshold.m_nDistWeight;
  const int headingWeight = m_Threshold.m_nHeadingWeight;
  const int aligned = m_Source.m_nDeltaHeading < headingLimit ? SNAP_LIMIT_HEADING : 0;
  QzSnapCandidate place;
  TxVehicleLocation fix = m_Fix;
  if (Snap::Snap2Edge(
          edge, fix,
          {.flags = aligned | SNAP_LIMIT_DISTANCE | SNAP_RATE_HEADING | SNAP_RATE_DISTANCE,
           .maxDist = std::max(static_cast<int>(m_Source.m_dDistance), 30),
           .headingLimit = headingLimit,
           .distWeight = distWeight,
           .headingWeight = headingWeight},
          place) <= 0)
    return;

  const auto rate = [](double value, int limit, int weight) {
    return static_cast<int>(QzMath::CalScore(value, limit, weight));
  };
  // Rated anew with the general distance threshold, so that the search distance chosen above
  // doesn't affect the comparison with the source.
  place.m_Score.SetScore(SNAP_SCORE_DISTANCE,
                         rate(place.m_dDistance, m_Threshold.m_nPosThresh, distWeight));
  place.m_Score.SetScore(SNAP_SCORE_HEADING,
                         rate(place.m_nDeltaHeading, headingLimit, headingWeight));
  const bool turnsOff =
      QzMath::CalDeltaHeading(place.m_nHeading, m_Source.m_nHeading) > headingLimit;
  if (BaseScore(place) > BaseScore(m_Source) && (onRoundabout || turnsOff))
    m_vFound.push_back({place, static_cast<int>(start)});
}

}  // namespace CPNL
