#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <limits>

#include "positioning/model/Mode.h"
#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// What the matching with roads tells dead reckoning; the engine refreshes it after each cycle.
struct QzMatchFeedback {
  TxVehicleLocation m_Location;  // on the road; all 0 for none
  int32_t m_nNavStatus = NAV_STATUS_ROAD;
  // Along the matched road, 1e-5 degree.
  int32_t m_nDistToBifurcation = std::numeric_limits<int32_t>::max();
  int32_t m_nDistFromBifurcation = std::numeric_limits<int32_t>::max();
  int32_t m_nFeedbackHeadingDiff = -1;  // degrees between the fix and the road
  bool m_bFeedbackUsable = true;        // the match is unambiguous
  bool m_bFeedbackAmbiguous = false;    // a road of a similar direction lies near
};

// The matched positions of the last cycles and, index for index, the engine's positions.
struct QzMatchHistory {
  static constexpr size_t maxSize = 12;

  std::deque<TxVehicleLocation> m_Matched;
  std::deque<TxVehicleLocation> m_Current;
};

}  // namespace CPNL
