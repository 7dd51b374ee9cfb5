#pragma once

#include <atomic>
#include <cstdint>

#include "follower/NavAgentService.h"

namespace Qz::Navigation {

// Rates the vehicle's speed against the limit of its road, and tells when the rating changes. It
// rates only while both switches are on, and no pedestrian. Any thread may call.
class SpeedLimitAlerter final : public SpeedAlerts {
 public:
  static constexpr int32_t withinLimit = 3;
  static constexpr int32_t tolerated = 2;  // above the limit by less than a tenth

  void SetAlertSetting(bool on) { m_bAlertSetting = on; }
  void SetEnableAlertFeature(bool on) { m_bFeatureEnabled = on; }
  void SetIsPedestrian(bool on) { m_bPedestrian = on; }

  SpeedAlertResult CheckSpeedAlert(float speed, float limit,
                                   Events::Internal::NavigationRoadType roadType) override;
  bool ClearStatus() override {
    return m_lastSeverity.exchange(withinLimit) == SpeedAlertResult::exceeded;
  }

  static int32_t CalculateSeverity(float speed, float limit);

 private:
  std::atomic<int32_t> m_lastSeverity = withinLimit;
  std::atomic<bool> m_bAlertSetting = false;
  std::atomic<bool> m_bFeatureEnabled = false;
  std::atomic<bool> m_bPedestrian = false;
};

}  // namespace Qz::Navigation
