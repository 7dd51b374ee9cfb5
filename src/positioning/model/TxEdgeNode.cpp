/*
 * Answers for one end of an edge how travel enters or arrives there, and keeps the lists of
 * neighbouring nodes. The TAIL flag decides which end of the shape is read and which of the edge's
 * two nodes is the twin, so it must match the node's place in the link block. Adding and deleting
 * change this node's list only; the caller must update the other node.
 */
#include "positioning/model/TxEdgeNode.h"

#include <algorithm>

#include "positioning/geometry/QzMath.h"
#include "positioning/model/TxEdge.h"

namespace CPNL {

namespace {

void AddOnce(std::vector<TxEdgeNode*>& nodes, TxEdgeNode* node) {
  if (std::find(nodes.begin(), nodes.end(), node) == nodes.end()) nodes.push_back(node);
}

void RemoveOnce(std::vector<TxEdgeNode*>& nodes, TxEdgeNode* node) {
  if (const auto found = std::find(nodes.begin(), nodes.end(), node); found != nodes.end())
    nodes.erase(found);
}

// From the first point of the range to the next one that differs from it.
template <class Iterator>
int HeadingInto(Iterator begin, Iterator end) {
  const TxPoint start = *begin;
  // Repeated points are skipped because two equal points give no direction. If all coincide, the
  // heading falls back to 90.
  const auto next = std::find_if(begin, end, [&](TxPoint point) { return point != start; });
  if (next == end) return 90;
  return QzMath::CalHeading(start.m_nLat, start.m_nLon, next->m_nLat, next->m_nLon);
}

}  // namespace

TxEdgeNode* TxEdgeNode::TwinNode() const {
  if (!m_pQzEdge || !m_pQzEdge->m_pLink) return nullptr;
  return &m_pQzEdge->m_pLink->m_Node[IsTail() ? 0 : 1];
}

bool TxEdgeNode::BeWalk2TwinNode() const {
  if (!m_pQzEdge) return false;
  // Directions above 1 are open from both ends. Otherwise 1 lets travel start only at the head and
  // 0 only at the tail.
  return m_pQzEdge->m_nRoadDir > 1 || m_pQzEdge->m_nRoadDir == (IsTail() ? 0 : 1);
}

bool TxEdgeNode::GetCoordinates(int& lat, int& lon) const {
  if (!m_pQzEdge || m_pQzEdge->m_vPoints.empty()) return false;
  const TxPoint& end = IsTail() ? m_pQzEdge->m_vPoints.back() : m_pQzEdge->m_vPoints.front();
  lat = end.m_nLat;
  lon = end.m_nLon;
  return true;
}

bool TxEdgeNode::GetInDirHeading(short& heading) const {
  if (!m_pQzEdge || m_pQzEdge->m_vPoints.empty()) return false;
  const auto& points = m_pQzEdge->m_vPoints;
  // Reverse iterators make the tail's range start at the last point, so the heading leads into the
  // edge from either end.
  heading = static_cast<short>(IsTail() ? HeadingInto(points.rbegin(), points.rend())
                                        : HeadingInto(points.begin(), points.end()));
  return true;
}

bool TxEdgeNode::GetOutDirHeading(short& heading) const {
  if (!GetInDirHeading(heading)) return false;
  // Arriving is the opposite of entering: 300 becomes 480 % 360 = 120.
  heading = static_cast<short>((heading + 180) % 360);
  return true;
}

void TxEdgeNode::AddSuccessors(TxEdgeNode* node) { AddOnce(m_vSuccessors, node); }
void TxEdgeNode::AddPredecessors(TxEdgeNode* node) { AddOnce(m_vPredecessors, node); }
void TxEdgeNode::DelSuccessors(TxEdgeNode* node) { RemoveOnce(m_vSuccessors, node); }
void TxEdgeNode::DelPredecessors(TxEdgeNode* node) { RemoveOnce(m_vPredecessors, node); }

void TxEdgeNode::Clear() {
  m_pQzEdge = nullptr;
  // This drops TAIL as well, so a cleared tail passes for a head until InitLink marks it again.
  m_nFlags = 0;
  m_vSuccessors.clear();
  m_vPredecessors.clear();
}

}  // namespace CPNL
