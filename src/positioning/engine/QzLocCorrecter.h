#pragma once

#include "positioning/model/TxVehicleLocation.h"

namespace CPNL {

// Tells jumps of the fixes from movement, and keeps a position that moves with the fixes but not
// with their jumps. For one thread at a time.
class QzLocCorrecter {
 public:
  void UpdateGPS(const TxVehicleLocation& fix);
  // Takes the last fix as it is.
  void Reset();

  // Since the last Reset, which UpdateGPS does, too, when the fixes have come back.
  bool bGPSJump() const { return m_bGPSJump; }
  const TxVehicleLocation& GetGPS() const { return m_CorrectedGPS; }
  const TxVehicleLocation& GetRawGPS() const { return m_RawGPS; }

 private:
  bool IsJump(const TxVehicleLocation& fix) const;
  void Follow(const TxVehicleLocation& fix);
  void Predict(const TxVehicleLocation& fix);
  // Drops the correction when the fix lies ahead or behind on the line of travel, close enough.
  void Check();

  TxVehicleLocation m_CorrectedGPS;
  TxVehicleLocation m_RawGPS;
  bool m_bGPSJump = false;
};

}  // namespace CPNL
