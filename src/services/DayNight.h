#pragma once

#include <memory>

#include "bus/EventHandler.h"
#include "foundation/Factory.h"
#include "foundation/util/Time.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::Misc {

// Tells the host whether it is day or night where the vehicle is: whenever that changes, and when
// it asks. Everything runs on the bus thread.
class DayNight : EventManager::EventHandlers<DerUvo::Events::VehiclePosition,
                                             DerUvo::Events::GetDayNightModeStatusRequest,
                                             DerUvo::Events::ApplicationLifecycletransitionRequest>,
                 EventManager::EventSources<DerUvo::Events::DayNightModeStatusResponse> {
 public:
  explicit DayNight(
      std::shared_ptr<Foundation::Time> time = Foundation::FoundationFactory::GetTimeObj())
      : time_(std::move(time)) {}

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<DayNight> GetInstance();
  // At each start, before the bus thread runs: the mode is told again, whatever was told before.
  void Init();

 private:
  enum class Mode { Unknown, Day, Night };

  void handle(const DerUvo::Events::VehiclePosition& position) override;
  void handle(const DerUvo::Events::GetDayNightModeStatusRequest& request) override;
  void handle(const DerUvo::Events::ApplicationLifecycletransitionRequest& change) override;

  void CheckForJump(const DerUvo::Events::VehiclePosition& position);
  Mode Compute(double latitude, double longitude) const;
  void Tell() const;

  const std::shared_ptr<Foundation::Time> time_;
  Mode mode_ = Mode::Unknown;
  DerUvo::Events::Location computedAt_;
  bool isPositionLost_ = false;
  int positionsToSkip_ = 0;
};

}  // namespace Qz::Misc
