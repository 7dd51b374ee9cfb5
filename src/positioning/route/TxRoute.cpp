/*
 * Keeps a segment's edges together with running sums taken from its far end, so that what remains
 * from an edge to the segment's end is one lookup. Resolving swaps the edges, by id, for the ones
 * registered in the route manager, and the route then adds up distances and times to the
 * destination from its last segment backwards. The manager's tables must be filled before that.
 */
#include "positioning/route/TxRoute.h"

#include <algorithm>

#include "positioning/route/TxRouteManager.h"

namespace CPNL {

void TxSegment::SetEdges(std::vector<std::shared_ptr<TxEdge>> edges) {
  m_Flag.m_bResolved = false;
  m_vEdges = std::move(edges);
  m_vEdgeIDs.assign(m_vEdges.size(), -1);
  // The extra last entry stays zero and serves an empty segment. Lengths of 30, 20 and 50 give
  // 100, 70, 50 and 0; a missing edge repeats the sum behind it.
  m_vAhead.assign(m_vEdges.size() + 1, {});
  for (size_t i = m_vEdges.size(); i-- > 0;) {
    m_vAhead[i] = m_vAhead[i + 1];
    if (!m_vEdges[i]) continue;
    m_vEdgeIDs[i] = m_vEdges[i]->m_nEdgeID;
    m_vAhead[i].length += m_vEdges[i]->m_nLength;
    m_vAhead[i].timeCost += m_vEdges[i]->m_nTimeCost;
  }
}

void TxSegment::ResolveEdgeReferences(const TxRouteManager& manager) {
  if (m_Flag.m_bResolved) return;
  for (auto* names : {&m_Names.m_OfficialNames, &m_Names.m_AliasNames, &m_Names.m_NumberNames})
    for (TxStreetName& name : names->m_vNames)
      if (!name.OwnsText()) name.SetTableText(manager.GetString(name.m_nNameID));

  std::vector<std::shared_ptr<TxEdge>> edges;
  edges.reserve(m_vEdgeIDs.size());
  for (const int id : m_vEdgeIDs) {
    const auto found = manager.GetEdges().find(id);
    // One unknown id leaves the edges, the sums and the flag as they were, so a later call can try
    // again.
    if (found == manager.GetEdges().end()) return;
    edges.push_back(found->second);
  }
  if (edges.empty()) return;
  for (const auto& edge : edges) {
    edge->m_OfficialNames.ResolveName(&manager.m_mapStrings);
    edge->m_AliasNames.ResolveName(&manager.m_mapStrings);
  }
  SetEdges(std::move(edges));
  if (LengthFrom(0) != 0) m_Length = LengthFrom(0);
  // Set last, because SetEdges clears it.
  m_Flag.m_bResolved = true;
}

int TxSegment::GetTimeCost() const {
  // In 32 bits the product would overflow above a length of 13421772. A length of 1000 at a limit
  // of 50 gives 3200.
  if (m_vEdges.empty() && m_nSpeedLimit > 0)
    return static_cast<int>(int64_t{m_Length} * 160 / m_nSpeedLimit);
  return TimeCostFrom(0);
}

int TxSegment::GetHeading() const {
  const TxEdge* first = GetEdge(0);
  return first ? first->m_nStartHeading : -1;
}

double TxSegment::GetRestLength(int from) const {
  if (from < 1) return 0;
  double length = 0;
  for (int i = from; i < EdgeCount(); ++i) {
    TxEdge* edge = GetEdge(i);
    if (!edge) continue;
    if (edge->m_vPointDist.empty()) edge->Resolve();
    length += edge->m_dLength;
  }
  return length;
}

TxSegment* TxRoute::GetSegment(int i) {
  return i >= 0 && i < SegmentCount() ? &m_vSegments[static_cast<size_t>(i)] : nullptr;
}

const TxSegment* TxRoute::GetSegment(int i) const {
  return i >= 0 && i < SegmentCount() ? &m_vSegments[static_cast<size_t>(i)] : nullptr;
}

bool TxRoute::IsFinalRoute() const {
  const TxSegment* last = GetSegment(SegmentCount() - 1);
  return last && last->GetEdge(last->EdgeCount() - 1);
}

int TxRoute::GetNextWaypointSegment() const {
  int i = 0;
  while (i + 1 < SegmentCount() && !GetSegment(i)->m_Flag.IsUnpassedWaypoint()) ++i;
  return std::min(i, SegmentCount() - 1);
}

int TxRoute::GetLastResolvedSegmentIndex(int from) const {
  if (m_vSegments.empty()) return -1;
  int i = std::max(from, 0);
  while (i < SegmentCount() && GetSegment(i)->m_Flag.m_bResolved) ++i;
  // If the segment at `from` isn't resolved, this is the index before it.
  return i - 1;
}

void TxRoute::ResolveMapReferences(const TxRouteManager& manager) {
  m_nLength = 0;
  int timeCost = 0;
  for (auto segment = m_vSegments.rbegin(); segment != m_vSegments.rend(); ++segment) {
    // Comes before the sums, since it can change the segment's length and time.
    segment->ResolveEdgeReferences(manager);
    m_nLength += segment->m_Length;
    timeCost += segment->GetTimeCost();
    segment->m_nDistToDest = m_nLength;
    segment->m_nTimeToDest = timeCost;
  }
}

}  // namespace CPNL
