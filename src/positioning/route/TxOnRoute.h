#pragma once

#include <cstdint>

#include "positioning/model/TxVehicleLocation.h"
#include "positioning/route/TxRouteManager.h"

namespace CPNL {

// What WalkRoute refreshes in the location.
enum WalkFlag {
  WALK_HEADING = 0x200000,
  WALK_POSITION = 0x400000,  // between the shape points
  WALK_VELOCITY = 0x800000,
  WALK_ALL = 0x1E00000,
};

// The vehicle's place on a route: a shape point and the distance beyond it. Distances in 1e-5
// degree, times in seconds. It walks the routes of the manager that it is attached to, under the
// same lock; Reset detaches it.
class TxOnRoute {
 public:
  // All -1 while there is no position.
  int32_t route_index = -1;
  int32_t segment_index = -1;
  int32_t edge_index = -1;
  int32_t point_index = -1;
  double range = -1;

  // As of the last UpdateFragment.
  int32_t m_nCurTurnType = -1;
  int32_t m_nNextTurnType = -1;  // -1 when it isn't announced yet
  int32_t m_nEta2Waypoint = 0;
  int32_t m_nEta2Dest = 0;
  int32_t m_nDist2Waypoint = 0;
  int32_t m_nDist2Dest = 0;
  int32_t m_nDist2Turn = 0;

  TxVehicleLocation m_Location;
  TxRouteManager* m_pRouteManager = nullptr;
  bool m_bMark = false;  // cleared by WalkRoute

  void Reset() { *this = TxOnRoute(); }
  // Attaches to a manager, at the start of its first route. While that has no edge yet there is no
  // position, and the result is false.
  bool SetRouteManager(TxRouteManager* manager);

  // Moves to another place of the routes; false, and nothing changes, if there is no such place.
  bool ResetIndicies(int route, int segment, int edge, int point, double newRange);
  bool IndexInspector(int route, int segment, int edge, int point, double newRange) const;

  // ---- What lies at the position and next to it; null for nothing, -1 for no route.
  int GetCurrentRouteID() const;
  TxRoute* GetCurrentRoute() const;
  TxSegment* GetCurrentSegment() const;
  TxEdge* GetCurrentEdge() const;
  const TxPoint* GetCurrentPoint() const;
  // At a route's first segment, the last one of the route before.
  TxSegment* GetPrevSegment() const;
  TxSegment* GetNextSegment() const;
  // Across segments.
  TxEdge* GetPrevEdge() const;
  TxEdge* GetNextEdge() const;
  // The shape point n points ahead or back.
  const TxPoint* NextShape(unsigned n) const;
  const TxPoint* PrevShape(unsigned n) const;
  // On the route's last point.
  bool IsAtTheEndOfRoute() const;

  // The length of the piece that begins at a point; -1 for no such point.
  double GetDeltaR(int route, int segment, int edge, int point) const;
  double GetDeltaR_NoChecktInput(int route, int segment, int edge, int point) const;
  double GetCurrentDeltaR() const;

  // ---- The location alone
  void SetCurrentPosition(int lat, int lon);
  void ResetPosition(int time, int lat, int lon);

  // ---- Movement

  // By one shape point; false at the route's end or start.
  bool WalkNextShape();
  bool WalkPrevShape();
  // By a distance, back when it is negative, and refreshes the location as the flags say. Beyond
  // the route's end it stays on the last point and keeps the rest in `range`.
  void WalkRoute(int distance, int flags);
  // By edges, onto the first or the last point of one.
  void WalkEdge(int edges, bool toEnd);
  // Ahead by a distance, as long as the road's heading differs by less than the tolerance.
  void PropagateRoute(double distance, double headingTol);

  // ---- Distances ahead and behind

  int GetDist2Edge() const;
  int GetDistanceToTurn() const;
  int GetDist2Segment() const;
  int GetDistanceToDestination() const;
  int GetDistanceToWaypoint() const;
  int GetDistanceToUnPassedWaypoint() const;
  int GetDistPassed() const;
  // From the route's start to the current point.
  int CalcDistanceFromHead() const;

  // ---- Times

  int GetEta2Waypoint() const;
  int GetEta2UnPassedWaypoint() const;
  int GetEta2Dest() const;
  int GetCostPassed() const;

  // ---- Waypoints; false without a route

  // The segment that ends at the first waypoint ahead, or the last segment.
  bool FindFirstUnPassedWayPointSegIndex(int& segment) const;
  // The segment behind the last passed waypoint, or the first segment.
  bool FindLastPassedWayPointSegIndex(int& segment) const;

  // Refreshes distances, times and turn types.
  void UpdateFragment();

 private:
  // An edge by its place on the current route.
  struct EdgePlace {
    int segment;
    int edge;
  };

  bool HasPosition() const { return GetCurrentPoint() != nullptr; }
  // Moves to the next edge with a shape, ahead (1) or back (-1); null and unmoved if there is none.
  TxEdge* StepEdge(EdgePlace& place, int direction) const;
  // The sum of the pieces from the current point to the edge's end, without `range`.
  int RestOfEdge() const;
  int FollowingEdges() const;
  // In 1/16 second, from the position to the end of its edge, of its segment and of the route.
  int CostOfEdge() const;
  int CostOfSegment() const;
  int64_t CostToDestination() const;
  // Behind the next waypoint; null if none follows.
  const TxSegment* SegmentAfterWaypoint(bool unpassed) const;
  int DistanceToWaypoint(bool unpassed) const;
  int EtaToWaypoint(bool unpassed) const;
};

}  // namespace CPNL
