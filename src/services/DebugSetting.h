#pragma once

#include <memory>

#include "bus/EventHandler.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::Misc {

// Lets the host switch the log on and off until the process ends.
class DebugSetting : EventManager::EventHandler<DerUvo::Events::DebugSettingsRequest> {
 public:
  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<DebugSetting> GetInstance();

 private:
  void handle(const DerUvo::Events::DebugSettingsRequest& request) override;
};

}  // namespace Qz::Misc
