#pragma once

#include <memory>
#include <string>

#include "foundation/tasks/TaskManager.h"
#include "host/NavigationSDK.h"

namespace Qz {

namespace Navigation {
class NavEngineAdapter;
}

// What the start steps leave for each other.
struct StartContext {
  explicit StartContext(NavigationSDKMembers& owned) : members(owned) {}

  NavigationSDKMembers& members;
  std::shared_ptr<Navigation::NavEngineAdapter> engine;  // in place of the one at real pace
  bool isLoggingOn = false;
  std::shared_ptr<Foundation::TaskManager> taskManager;
  std::string dataFolder;  // of downloaded maps and voices
};

// For what reads the settings before the start steps, of which it is the first. It may be repeated.
void upgradeStoredData();

// Brings every service up, in the order that their subscriptions need.
void runStartSteps(StartContext& context);

}  // namespace Qz
