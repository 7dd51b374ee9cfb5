#pragma once

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Tells fixes that lie farther from the last one than the speeds allow, and keeps the course over
// ground.
class LocationJumpDetecter {
 public:
  // No fix is a jump after a gap of more seconds than this.
  explicit LocationJumpDetecter(int maxGap) : m_nMaxGap(maxGap) {}

  void UpdateGPS(const TxVehicleLocation& fix);
  bool IsJump() const { return m_bJump; }
  int GetLatchedHeading() const { return m_nLatchedHeading; }  // -1 before the first fix

  // Whether the second fix lies where the first one's velocity leads.
  static bool g_bWalkable(const TxVehicleLocation& from, const TxVehicleLocation& to);

 private:
  void LatchHeading(const TxVehicleLocation& fix);

  TxVehicleLocation m_LastFix;  // that wasn't a jump
  bool m_bStarted = false;
  int m_nMaxGap;
  bool m_bJump = false;
  int m_nLatchedHeading = -1;
};

}  // namespace CPNL
