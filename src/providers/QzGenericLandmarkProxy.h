#pragma once

#include <mutex>

#include "providers/resources/ProxyControls.h"
#include "providers/resources/QzWeakMap.h"
#include "renderer/proxies/IQzMapProxies.h"

class QzMapLandmarkBlockData;
class QzMapLandmarkIndexData;

// Gives tiles their 3D buildings. It fetches one index, which names the models of each tile, and
// then each block of models once for all tiles that wait for it. Until the index is there requests
// fail, and are made again. Any thread may call it.
class QzGenericLandmarkProxy : public IQzMapLandmarkProxy, public IQzMapLandmarkProxyControl {
 public:
  // The base URL is at first that of the settings.
  explicit QzGenericLandmarkProxy(IQzMapResourceProxyPtr resources);

  void RequestTile(const std::shared_ptr<QzMapLandmarkData>& tile) override;
  // Other tiles may want the same blocks.
  void CancelRequest(const std::shared_ptr<QzMapLandmarkData>&) override {}
  void SetLandmarkBaseURL(const std::string& url) override;

 private:
  void RequestIndexData(bool force);
  void RequestBlock(int zoom, int x, int y, const std::shared_ptr<QzMapLandmarkData>& tile);

  const IQzMapResourceProxyPtr resources_;
  std::mutex mutex_;  // guards what follows; never held during a call out
  std::string baseUrl_;
  std::shared_ptr<QzMapLandmarkIndexData> index_;
  QzWeakMap<std::string, QzMapLandmarkBlockData> liveBlocks_;
};
