/*
 * Makes the path ahead longer, edge by edge. ExpandMpp uses up the wanted distance; at the end of
 * an edge it crosses a whole roundabout at once, takes the edge that ChooseNext prefers, or goes
 * on at a clone. New edges pass through Append, which places each one right behind the edge before
 * it. The path must already hold an edge when ExpandMpp is called. NextNode and PreviousEnd give
 * an edge's neighbours, which sampling needs at its ends.
 */
#include <algorithm>

#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/horizon/QzMppImp.h"
#include "positioning/horizon/Restrictions.h"

namespace CPNL {

namespace {

constexpr double tolerance = 1e-5;
// How far the path goes on beyond a roundabout in the same cycle.
constexpr double beyondRoundabout = 18;
// Roundabouts can follow each other in a circle, and edges can have no length.
constexpr int maxRoundabouts = 8;
constexpr size_t maxEdges = 1000;

}  // namespace

// The m_dOffset of the last edge tells how much of it is covered. With 20 left on it and a length
// of 50, those 20 are used up, the next edge is appended, and 30 of that are covered.
void QzMppImp::ExpandMpp(double length) {
  double added = 0;
  int roundabouts = 0;
  while (length - added > tolerance && m_Path.m_vEdges.size() < maxEdges) {
    MppPathEdge& last = m_Path.m_vEdges.back();
    const double wanted = length - added;
    const double rest = last.Edge().m_dLength - last.m_dOffset;
    if (rest < -tolerance) break;
    if (wanted < rest) {
      last.m_dOffset += wanted;
      // A value above zero says that the path ends inside an edge, and SendSegments then closes
      // the description there.
      m_Path.m_dLastPartial = wanted;
      added = length;
      break;
    }
    last.m_dOffset += rest;
    m_Path.m_dLastPartial = 0;
    added += rest;
    // At a dead end there may never be more. A path that counted as too short would be built anew
    // in every cycle.
    if (rest < tolerance && !m_bConstructing) added += wanted;

    if (roundabouts < maxRoundabouts && ExpandMppInCIOrRA(added)) {
      ++roundabouts;
      // The goal is replaced, not increased: if 150 are covered after the roundabout, the new goal
      // is 168, whatever was asked for.
      length = added + beyondRoundabout;
      continue;
    }
    // Appending may have moved the edges in memory, so the last one is fetched anew instead of
    // through the reference above.
    const TxEdgeNode& node = *m_Path.m_vEdges.back().m_pNode;
    const TxCloneNode& clone = node.TwinNode()->m_Clone;
    const bool goesOn = !Junction::Successors(node).empty();
    // Without successors the path goes on at the clone, from the offset stored with it. Append
    // refuses a null node, and that ends the path here.
    if (!(goesOn ? Append(ChooseNext(node), 0) : Append(clone.pNode, clone.m_dOffset))) break;
  }
  m_Path.m_dAhead += added;
}

bool QzMppImp::ExpandMppInCIOrRA(double& added) {
  const TxEdgeNode& node = *m_Path.m_vEdges.back().m_pNode;
  const auto successors = Junction::Successors(node);
  const auto isOnRoute = [this](const TxEdgeNode* next) {
    return IsEdgeOnRoute(*next->m_pQzEdge, false, m_pRoutes, false);
  };
  if (std::ranges::none_of(successors,
                           [](const TxEdgeNode* next) { return IsRoundabout(*next->m_pQzEdge); }) ||
      (m_pRoutes && std::ranges::none_of(successors, isOnRoute)))
    return false;
  const std::vector<TxEdgeNode*> way = CrossRoundabout(node, Preferences());
  // The edges before the last one are covered in full and counted at once: lengths of 10 and 15
  // raise added by 25. The last one stays at its start, and ExpandMpp walks it next.
  for (TxEdgeNode* next : way) {
    if (!Append(next, 0)) return false;
    if (next == way.back()) break;
    MppPathEdge& inside = m_Path.m_vEdges.back();
    inside.m_dOffset = inside.Edge().m_dLength;
    added += inside.m_dOffset;
  }
  return !way.empty();
}

// On a route that leads to none of the successors the way back is the next edge.
TxEdgeNode* QzMppImp::ChooseNext(const TxEdgeNode& node) const {
  const Junction junction(node, Preferences());
  if (!m_pRoutes || !(m_Fix.m_nStatus & NAV_STATUS_ROUTE)) return junction.Best();
  const bool routeGoesOn =
      std::ranges::any_of(junction.Branches(), [this](const Junction::Branch& branch) {
        return IsEdgeOnRoute(*branch.m_pNode->m_pQzEdge, false, m_pRoutes, false);
      });
  TxEdgeNode* back = node.TwinNode();
  const bool routeTurns = IsEdgeOnRoute(*back->m_pQzEdge, !back->IsTail(), m_pRoutes, true);
  // Turning back needs both: no branch lies on the route, and the route runs along the way back.
  return routeGoesOn || !routeTurns ? junction.Best() : back;
}

bool QzMppImp::Append(TxEdgeNode* node, double entry) {
  TxEdge* edge = node ? node->m_pQzEdge : nullptr;
  // Stubs read the first and last point, and the list of distances must match the points, so other
  // edges are refused.
  if (!edge || edge->PointsCount() < 2 || edge->m_vPointDist.size() != edge->m_vPoints.size())
    return false;
  if (m_pUser) m_pUser->DecodingEdgeAdminNames(*edge);
  QzSnapNode place;
  place.m_pNode = node;
  place.m_dOffset = entry;
  auto& edges = m_Path.m_vEdges;
  // The start is where the edge's own first point would lie: if the path ended at 1000 and the
  // entry is 30, it is 970. What lies before the entry counts as sampled.
  MppPathEdge& last = edges.emplace_back(place, edges.back().End() - entry);
  last.m_nSampled.fill(EdgeTravel(*node, m_pTiles).PieceAt(entry));
  if (m_bConstructing) LogKmlInfo();
  return true;
}

const TxEdgeNode* QzMppImp::NextNode(size_t i) const {
  const auto& edges = m_Path.m_vEdges;
  // Nothing is chosen yet beyond the last edge, so the junction's best successor stands in.
  return i + 1 < edges.size() ? edges[i + 1].m_pNode
                              : Junction(*edges[i].m_pNode, Preferences()).Best();
}

const TxEdgeNode* QzMppImp::PreviousEnd(size_t i) const {
  const auto& edges = m_Path.m_vEdges;
  // The twin is the node at the far end of the edge before. The first edge has none before it and
  // falls back on its first predecessor, or null.
  if (i > 0) return edges[i - 1].m_pNode->TwinNode();
  const auto& predecessors = edges[i].m_pNode->m_vPredecessors;
  return predecessors.empty() ? nullptr : predecessors.front();
}

}  // namespace CPNL
