/*
 * Builds the services, tile store, executors and route maker for the open map, and shuts them down
 * in order. The data generation read at construction is later compared with that of the open map,
 * which tells whether these parts still belong to it.
 */
#include "onboard/RunningEngine.h"

#include <filesystem>

#include "engine/ServiceManager.h"

namespace Qz::Onboard {
namespace {

using micro::ServiceManager;

uint32_t generationOfOpenMap() {
  return ServiceManager::GetInstance()->GetProxy()->DataGeneration();
}

// When the map's description was written, which comes anew with each region.
std::string installationIn(const std::string& folder) {
  // With an error code passed in, a missing file does not throw but yields an empty string.
  std::error_code error;
  const auto time = std::filesystem::last_write_time(folder + "/DataInfo.xml", error);
  return error ? std::string() : std::to_string(time.time_since_epoch().count());
}

}  // namespace

// Members are made in the order of their declaration, so mapExecutor exists before executors and
// routeMaker use it. The entry in executors is the same object, so work queued there can be
// cancelled through mapExecutor.
RunningEngine::RunningEngine(const std::string& folder,
                             std::shared_ptr<Common::FileCacheHelper> tileCache,
                             const std::shared_ptr<Foundation::TaskManager>& taskManager)
    : dataGeneration(generationOfOpenMap()),
      services(folder, folder),
      tileStore(std::make_shared<TileStore>(
          std::move(tileCache),
          ServiceManager::GetInstance()->GetSepcificDataInfo(micro::DATA_INFO_CONTENT_VERSION),
          installationIn(folder), taskManager)),
      mapExecutor(std::make_shared<MapServiceThread>(taskManager)),
      executors{std::make_shared<ServiceThread>(taskManager),
                std::make_shared<ServiceThread>(taskManager), mapExecutor,
                std::make_shared<ServiceThread>(taskManager)},
      routeMaker(services.routing, services.guidance, *mapExecutor) {}

bool RunningEngine::isCurrent() const { return dataGeneration == generationOfOpenMap(); }

void RunningEngine::retire() {
  // Executors go first: Retire waits for the running request, which may need the tile store until
  // it ends.
  for (const auto& executor : executors) executor->Retire();
  tileStore->Close();
}

}  // namespace Qz::Onboard
