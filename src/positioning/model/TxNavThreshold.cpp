#include "positioning/model/TxNavThreshold.h"

#include <algorithm>

namespace CPNL {

int TxNavThreshold::GetPositionThresh(int, int) const { return m_nPosThresh + 1; }
int TxNavThreshold::GetMMPositionThresh(int, int) const { return m_nPosThresh; }
int TxNavThreshold::GetHeadingThreshBySpeed(int) const { return m_nHeadingThresh; }

// A tenth of the speed is the way of one second.
int PocketThresh::GetPositionThresh(int speed, int errSize) const {
  return std::max(3 * errSize + speed / 10 + 3, m_nPosThresh + 3);
}

int PocketThresh::GetMMPositionThresh(int speed, int errSize) const {
  return std::max(errSize + speed / 10 - 1 + (errSize >> 1), m_nPosThresh);
}

int PocketThresh::GetHeadingThreshBySpeed(int speed) const {
  if (speed <= 14) return 365;  // any heading: a vehicle that hardly moves has none
  return speed <= 92 ? 50 : 30;
}

}  // namespace CPNL
