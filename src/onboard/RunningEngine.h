#pragma once

#include <array>
#include <memory>
#include <string>

#include "onboard/routes/RouteMaker.h"
#include "onboard/tiles/MapServiceThread.h"
#include "onboard/wrappers/MicroEngine.h"

namespace Qz::Onboard {

// All that one start of the engine makes for the map that is open. Requests refer to its parts, so
// it is retired before it goes, and before the next one is made.
struct RunningEngine {
  RunningEngine(const std::string& folder, std::shared_ptr<Common::FileCacheHelper> tileCache,
                const std::shared_ptr<Foundation::TaskManager>& taskManager);

  // Whether that map has not been closed since.
  bool isCurrent() const;
  // Refuses what waits, and waits for what runs.
  void retire();

  const uint32_t dataGeneration;
  MicroEngine services;
  const std::shared_ptr<TileStore> tileStore;
  const std::shared_ptr<MapServiceThread> mapExecutor;
  const std::array<std::shared_ptr<ServiceThread>, 4> executors;  // by LocalAdapter::ServiceType
  RouteMaker routeMaker;
};

}  // namespace Qz::Onboard
