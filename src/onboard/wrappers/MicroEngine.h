#pragma once

#include <string>

#include "onboard/wrappers/MapWrappers.h"
#include "onboard/wrappers/RouteWrappers.h"

namespace Qz::Onboard {

// The engine's six services, set up for the map that is open. Made after Init has succeeded, while
// no earlier one is in use.
struct MicroEngine {
  static constexpr int noFolder = -8;

  // Starts the engine if it does not run; a StartResult, or noFolder.
  static int Init(const std::string& configFolder, const std::string& dataFolder);
  // Waits until no reader is lent, and drops their caches.
  static void FreeMemory();

  MicroEngine(const std::string& configFolder, const std::string& dataFolder)
      : routing(configFolder, dataFolder) {}

  MicroServiceRouting routing;
  MicroServiceGuidance guidance;
  MicroServicePoiQuery poiQuery;
  MicroServiceGeoCoding geoCoding;
  MicroServiceVectorMap vectorMap;
  MicroServiceRgc rgc;
};

}  // namespace Qz::Onboard
