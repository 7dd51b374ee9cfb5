/*
 * Sets up the tile reader from the engine's configuration and passes batches of ids to the loader.
 * Initialize builds a whole new implementation and installs it only when each step has succeeded;
 * until then GetTiles answers -1.
 */
#include "maptiles/ServiceVectorMap.h"

#include <algorithm>

#include "engine/Failure.h"
#include "engine/ServiceManager.h"
#include "maptiles/TileLoader.h"

namespace micro {

class VectorMapImpl {
 public:
  explicit VectorMapImpl(const std::atomic<bool>& isAborted) : reader_(config_, isAborted) {}

  int Initialize(const OrvikConfigHandle& vectorMap, const OrvikConfigHandle& dataInfo) {
    return config_.Initialize(vectorMap, dataInfo);
  }

  int Setup(const OrvikConfigHandle& service) {
    // The configuration comes first because the reader makes its element readers from it.
    config_.Setup(service);
    if (!reader_.Initialize()) return 0;
    if (const OrvikConfigHandle limits = service.GetChildHandle("TileCache"); !limits.IsEmpty()) {
      int32_t count = 0, bytes = 0;
      limits.GetSetting("limitedCount", count);
      limits.GetSetting("limitedMemory", bytes);
      // Negative limits become 0, no limit, instead of wrapping to a huge size. Without the
      // "TileCache" section the loader has no cache and reads each tile anew.
      loader_.Improve(std::make_shared<TileCache>(std::max(count, 0), std::max(bytes, 0)));
    }
    return 1;
  }

  int GetTiles(const std::vector<TileID>& ids, std::vector<ServiceMapTileResp>& responses) {
    return loader_.LoadTiles(ids, responses);
  }

 private:
  // The order matters: the reader refers to the configuration and the loader to the reader.
  MapConfig config_;
  MapReader reader_;
  TileLoader loader_{reader_};
};

ServiceVectorMap::ServiceVectorMap() = default;
ServiceVectorMap::~ServiceVectorMap() = default;

int ServiceVectorMap::Initialize() {
  // Dropped first, so that a failure below does not leave tiles of the earlier map in use.
  impl_.reset();
  const ServiceManager& engine = *ServiceManager::GetInstance();
  OrvikConfigHandle vectorMap, dataInfo, service;
  std::string folder;
  engine.GetConfigHandle("VectorMap", vectorMap, folder);
  engine.GetConfigHandle("DataInfo", dataInfo, folder);
  engine.GetConfigHandle(ServiceId::vectorMap, service);

  auto impl = std::make_unique<VectorMapImpl>(isAborted_);
  if (!impl->Initialize(vectorMap, dataInfo))
    return failure(0, "the map does not tell what each level of tiles shows");
  if (!impl->Setup(service)) return failure(0, "no reader for tiles");
  impl_ = std::move(impl);
  return 1;
}

int ServiceVectorMap::GetTiles(const std::vector<TileID>& ids,
                               std::vector<ServiceMapTileResp>& responses) {
  if (!impl_) return -1;
  // Clears an Abort meant for an earlier batch, which would otherwise end this one.
  isAborted_ = false;
  return impl_->GetTiles(ids, responses);
}

}  // namespace micro
