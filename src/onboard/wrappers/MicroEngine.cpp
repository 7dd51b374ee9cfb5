/*
 * Starts the engine through its service manager and has it free its readers' memory.
 */
#include "onboard/wrappers/MicroEngine.h"

#include "engine/ServiceManager.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::Onboard {

using micro::ServiceManager;

int MicroEngine::Init(const std::string& configFolder, const std::string& dataFolder) {
  // With either folder empty the engine is not touched and no line is logged.
  if (configFolder.empty() || dataFolder.empty()) return noFolder;
  const int result =
      ServiceManager::GetInstance()->Initialize(configFolder.c_str(), dataFolder.c_str());
  // A failure shows its number: a result of 5 gives " fail:5".
  const std::string outcome =
      result == micro::StartResult::success ? " success" : " fail:" + std::to_string(result);
  Common::TaggedLog{"MicroEngine"}.info("Init:", configFolder, outcome);
  return result;
}

void MicroEngine::FreeMemory() {
  ServiceManager::GetInstance()->FreeMemory(micro::FREE_ALL_READERS);
}

}  // namespace Qz::Onboard
