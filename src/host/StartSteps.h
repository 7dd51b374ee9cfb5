#pragma once

#include <memory>
#include <string>

#include "foundation/tasks/TaskManager.h"
#include "host/NavigationSDK.h"

namespace Qz {

// What the start steps leave for each other.
struct StartContext {
  explicit StartContext(NavigationSDKMembers& owned) : members(owned) {}

  NavigationSDKMembers& members;
  bool isLoggingOn = false;
  std::shared_ptr<Foundation::TaskManager> taskManager;
  std::string dataFolder;  // of downloaded maps and voices
};

// Brings every service up, in the order that their subscriptions need.
void runStartSteps(StartContext& context);

}  // namespace Qz
