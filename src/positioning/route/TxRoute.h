#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "positioning/model/TxEdge.h"

namespace CPNL {

class TxRouteManager;

struct TxSegmentFlag {
  bool m_bWaypoint = false;  // a waypoint lies at the segment's end
  bool m_bPassed = false;    // and the vehicle has passed it
  bool m_bResolved = false;  // the edges are those of the route manager

  bool IsUnpassedWaypoint() const { return m_bWaypoint && !m_bPassed; }
};

// The part of a route between two maneuvers.
class TxSegment {
 public:
  TxSegmentFlag m_Flag;
  TxMultiStreetName m_Names;
  int32_t m_nTurnType = 0;  // of the maneuver at the end
  int32_t m_Length = 0;
  int32_t m_nDistToDest = 0;  // from the segment's start
  int32_t m_nTimeToDest = 0;  // the same in 1/16 second
  int32_t m_nSpeedLimit = 0;
  int32_t m_nRoadType = 0;
  int32_t m_nSegmentType = 0;  // 1: the next segment's turn is announced together with this one's

  // In the order of travel. An edge may be missing (null, id -1).
  const std::vector<std::shared_ptr<TxEdge>>& Edges() const { return m_vEdges; }
  const std::vector<int32_t>& EdgeIDs() const { return m_vEdgeIDs; }
  int EdgeCount() const { return static_cast<int>(m_vEdges.size()); }
  bool IsIndexValid(int i) const { return i >= 0 && i < EdgeCount(); }
  // Null for an invalid index, too.
  TxEdge* GetEdge(int i) const { return IsIndexValid(i) ? m_vEdges[i].get() : nullptr; }

  // Takes resolved edges, their ids, lengths and time costs. The segment then isn't resolved.
  void SetEdges(std::vector<std::shared_ptr<TxEdge>> edges);
  void ClearEdges() { SetEdges({}); }
  // Takes edges and names from the manager's tables. Without one of the edges nothing changes.
  void ResolveEdgeReferences(const TxRouteManager& manager);

  // Sums over the edges from this one to the last: lengths as the producer gave them, and times in
  // 1/16 second.
  int LengthFrom(int edge) const { return m_vAhead[static_cast<size_t>(edge)].length; }
  int TimeCostFrom(int edge) const { return m_vAhead[static_cast<size_t>(edge)].timeCost; }
  // For the whole segment, by its speed limit when it has no edges.
  int GetTimeCost() const;

  // Of the first edge; -1 without edges.
  int GetHeading() const;
  // The shape's length from this edge to the last one; 0 unless `from` is 1 or more.
  double GetRestLength(int from) const;

 private:
  struct Sums {
    int32_t length = 0;
    int32_t timeCost = 0;
  };

  std::vector<std::shared_ptr<TxEdge>> m_vEdges;
  std::vector<int32_t> m_vEdgeIDs;
  std::vector<Sums> m_vAhead{1};  // one more than there are edges
};

class TxRoute {
 public:
  int32_t m_nRouteID = 0;
  int32_t m_nTimeStamp = 0;  // seconds, at the start
  int32_t m_nLength = 0;
  std::vector<TxSegment> m_vSegments;
  int16_t m_nStartVn = 0;  // velocity at the start
  int16_t m_nStartVe = 0;

  int SegmentCount() const { return static_cast<int>(m_vSegments.size()); }
  // Null for an invalid index.
  TxSegment* GetSegment(int i);
  const TxSegment* GetSegment(int i) const;

  // Whether the route is known up to its last edge.
  bool IsFinalRoute() const;
  // The segment that ends at the first waypoint ahead, or the last segment.
  int GetNextWaypointSegment() const;
  // The last one of the resolved segments that follow each other from this one on; -1 without
  // segments.
  int GetLastResolvedSegmentIndex(int from) const;
  // Resolves the segments and works out what lies between each segment and the destination.
  void ResolveMapReferences(const TxRouteManager& manager);
};

// Calls the function with each edge that isn't missing, in the order of the routes, and its place.
template <class Function>
void ForEachEdge(const std::vector<std::unique_ptr<TxRoute>>& routes, Function function) {
  for (int i = 0; i < static_cast<int>(routes.size()); ++i) {
    const TxRoute* route = routes[static_cast<size_t>(i)].get();
    for (int j = 0; route && j < route->SegmentCount(); ++j) {
      const auto& edges = route->GetSegment(j)->Edges();
      for (int k = 0; k < static_cast<int>(edges.size()); ++k)
        if (const auto& edge = edges[static_cast<size_t>(k)]) function(edge, RIndex{i, j, k});
    }
  }
}

}  // namespace CPNL
