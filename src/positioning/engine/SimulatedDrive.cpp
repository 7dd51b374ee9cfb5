/*
 * Moves a position by walking it along its route. Steer changes its speed or place at once, and
 * Drive walks the way of one cycle at the speed it finds there, so a pause is just a speed of 0.
 * Drive then copies the result to the indicator's locations.
 */
#include "positioning/engine/SimulatedDrive.h"

#include <algorithm>

namespace CPNL {

namespace {

// Needs a current route, which Steer has checked. The position stays where it is when no edge is
// found at the end.
void MoveToEnd(TxOnRoute& position) {
  TxRoute& route = *position.GetCurrentRoute();
  const int last = route.SegmentCount() - 1;
  const TxSegment* segment = route.GetSegment(last);
  const TxEdge* edge = segment ? segment->GetEdge(segment->EdgeCount() - 1) : nullptr;
  if (edge)
    position.ResetIndicies(position.route_index, last, segment->EdgeCount() - 1,
                           edge->PointsCount() - 1, 0);
}

// Stays where it is while the segment has no edge yet.
void MoveToSegment(TxOnRoute& position, int segment) {
  if (position.GetDeltaR_NoChecktInput(position.route_index, segment, 0, 0) >= 0)
    position.ResetIndicies(position.route_index, segment, 0, 0, 0);
}

}  // namespace

void SimulatedDrive::Steer(TxOnRoute& position, simMode command, int value) {
  TxRoute* route = position.GetCurrentRoute();
  if (!route) return;
  double& speed = position.m_Location.m_nSpeed;
  switch (command) {
    case SIM_SPEED:
    case SIM_RESUME:
      speed = value;
      break;
    case SIM_PAUSE:
      speed = 0;
      break;
    case SIM_TO_END:
      MoveToEnd(position);
      break;
    case SIM_TO_START:
      MoveToSegment(position, 0);
      // A drive from the start has all segments ahead of it again.
      for (TxSegment& segment : route->m_vSegments) segment.m_Flag.m_bPassed = false;
      break;
    case SIM_PREVIOUS:
      speed = 0;
      MoveToSegment(position, std::max(position.segment_index - 1, 0));
      // The limit is read after the move to the previous segment, so the walk back isn't longer
      // than the distance passed up to there.
      position.WalkRoute(-std::min(position.GetDistPassed(), value), WALK_ALL);
      // The walk may have ended in an earlier segment, so the current one is asked for afresh.
      if (TxSegment* segment = position.GetCurrentSegment()) segment->m_Flag.m_bPassed = false;
      break;
    case SIM_NEXT:
      speed = 0;
      if (position.segment_index + 1 < route->SegmentCount())
        MoveToSegment(position, position.segment_index + 1);
      else
        MoveToEnd(position);
      break;
  }
}

void SimulatedDrive::Drive(TxIndicator& indicator, unsigned milliseconds) {
  constexpr int step = 10000;  // milliseconds times speed for each unit of the way
  TxOnRoute& position = indicator.m_OnRoute;
  // At 100 milliseconds and a speed of 55 a cycle adds 5500: the first walks nothing, the second
  // has 11000, walks 1 and keeps 1000. Without the rest the vehicle would never move.
  m_nRest += static_cast<int>(milliseconds * position.m_Location.m_nSpeed);
  position.WalkRoute(m_nRest / step, WALK_ALL);
  m_nRest %= step;
  position.UpdateFragment();
  // The locations are copies of the position, so the walk has to be finished before they are
  // taken.
  indicator.m_MatIndicator.Read(position);
  indicator.m_RawLocation = position.m_Location;
  indicator.m_VehicleLocation = position.m_Location;
  indicator.m_NavStatus = NAV_STATUS_ROAD | NAV_STATUS_ROUTE | NAV_STATUS_ALIGNED;
}

}  // namespace CPNL
