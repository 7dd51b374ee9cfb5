#include "navigation/session/SpeedLimitAlerter.h"

#include <cmath>

namespace Qz::Navigation {

int32_t SpeedLimitAlerter::CalculateSeverity(float speed, float limit) {
  if (speed < limit) return withinLimit;
  const auto tolerance = static_cast<float>(std::trunc(limit / 10.0));
  return speed < limit + tolerance ? tolerated : SpeedAlertResult::exceeded;
}

SpeedAlertResult SpeedLimitAlerter::CheckSpeedAlert(float speed, float limit,
                                                    Events::Internal::NavigationRoadType) {
  const bool isRated = m_bFeatureEnabled && m_bAlertSetting && !m_bPedestrian && limit > 0;
  const int32_t severity = isRated ? CalculateSeverity(speed, limit) : withinLimit;
  return {severity, m_lastSeverity.exchange(severity) != severity};
}

}  // namespace Qz::Navigation
