#pragma once

#include "positioning/engine/TxNavEngine.h"
#include "positioning/indicator/TxIndicator.h"

namespace CPNL {

// Drives along the route without fixes, at the speed of the position on the route. For the engine,
// under the lock of its user.
class SimulatedDrive {
 public:
  // Carries out a command of TxNavEngine::SimNav.
  static void Steer(TxOnRoute& position, simMode command, int value);
  // Moves on for one cycle and indicates the place.
  void Drive(TxIndicator& indicator, unsigned milliseconds);

 private:
  int m_nRest = 0;  // of the way that is too short for a step, 1e-4 units
};

}  // namespace CPNL
