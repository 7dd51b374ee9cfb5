#pragma once

#include "mapview/tiles/SharedThreadMapAdapter.h"
#include "providers/resources/ProxyControls.h"
#include "renderer/proxies/IQzMapProxies.h"

namespace Qz::Maps {

// One engine's way to the vector tiles; the adapter's workers run while such a proxy lives.
class SharedVectorDataProxy : public IQzMapVectorDataProxy, public IQzMapVectorDataProxyControl {
 public:
  explicit SharedVectorDataProxy(std::shared_ptr<SharedThreadMapAdapter> tiles)
      : tiles_(std::move(tiles)) {
    tiles_->StartDataBuild();
  }
  ~SharedVectorDataProxy() override { tiles_->StopDataBuild(); }
  SharedVectorDataProxy(const SharedVectorDataProxy&) = delete;

  void RequestTile(const std::shared_ptr<QzMapVectorData>& data) override {
    tiles_->RequestVectorMapTile(VectorMapTileRequest(data));
  }
  void CancelRequest(const std::shared_ptr<QzMapVectorData>& data) override {
    tiles_->CancelVectorMapRequest(VectorMapTileRequest(data));
  }
  // The tile sources have theirs from the service locator.
  void SetVectorMapBaseURL(const std::string&) override {}

 private:
  const std::shared_ptr<SharedThreadMapAdapter> tiles_;
};

}  // namespace Qz::Maps
