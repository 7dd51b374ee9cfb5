#pragma once

#include <memory>

#include "bus/EventHandler.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"

namespace Qz::MapEngine {

// Hears for the map's data providers that the host has the stored map data cleared. That leaves
// them nothing to do: the downloads delete the data and answer the host, and OGLMapService has its
// views ask the providers anew.
class MapProviderAdapter : EventManager::EventHandler<DerUvo::Events::MapCacheClearRequest> {
 public:
  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<MapProviderAdapter> GetInstance();

 private:
  void handle(const DerUvo::Events::MapCacheClearRequest&) override {}
};

}  // namespace Qz::MapEngine
