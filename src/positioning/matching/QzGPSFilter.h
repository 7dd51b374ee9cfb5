#pragma once

#include <cstdint>

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Smooths position and velocity of fixes that come once a second. The heading holds still at low
// speed, and the position while the vehicle stands.
class QzGPSFilter {
 public:
  // A fix of this source starts the filter anew.
  static constexpr uint32_t restartSource = 2;

  // Filters the fix in place.
  void Proc(TxVehicleLocation& fix);
  // Starts anew at the fix, which stays as it is.
  void Restart(const TxVehicleLocation& fix);
  // The last two fixes had no speed.
  bool IsStationary() const { return m_nStandingFixes > 1; }

 private:
  void UpdateLatchedHeading(const TxVehicleLocation& fix);
  // The state one second on, drawn towards the fix.
  TxVehicleLocation Smooth(const TxVehicleLocation& fix) const;

  TxVehicleLocation m_State;
  TxVehicleLocation m_LastOutput;
  int m_nStandingFixes = 0;  // in a row
  int16_t m_nLatchedHeading = -1;
};

}  // namespace CPNL
