#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "engine/ServiceObject.h"
#include "maptiles/ServiceMapTileResp.h"

namespace micro {

class VectorMapImpl;

// Makes vector map tiles from the map on the device, on its caller's thread. For one thread at a
// time; only Abort may come from any.
class ServiceVectorMap : public ServiceObject {
 public:
  static ServiceVectorMap* CreateVectormapService() { return new ServiceVectorMap; }
  static void DestoryVectormapService(ServiceVectorMap* service) { delete service; }
  ServiceVectorMap();
  ~ServiceVectorMap() override;

  // After the engine has started, and again when it has opened another map; 1 or 0.
  virtual int Initialize();
  using ServiceObject::Initialize;

  // One response for each id, in their order. The number of those that are final, or -1 and the
  // responses as they were when the service is not set up.
  int GetTiles(const std::vector<TileID>& ids, std::vector<ServiceMapTileResp>& responses);
  // Of the running batch, what is not cached yet is answered as aborted.
  void Abort() override { isAborted_ = true; }

 private:
  std::atomic<bool> isAborted_ = false;
  std::unique_ptr<VectorMapImpl> impl_;
};

}  // namespace micro
