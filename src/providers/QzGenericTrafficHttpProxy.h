#pragma once

#include <mutex>
#include <optional>

#include "providers/resources/ProxyControls.h"
#include "providers/resources/QzWeakMap.h"
#include "renderer/proxies/IQzMapProxies.h"

// Fetches the traffic of a tile: the level of each flow, and incidents, cameras and speed traps as
// icons. Without a base URL there is none. Any thread may call it.
class QzGenericTrafficHttpProxy : public IQzMapTrafficProxy, public IQzMapTrafficDataProxyControl {
 public:
  explicit QzGenericTrafficHttpProxy(IQzMapResourceProxyPtr resources)
      : resources_(std::move(resources)) {}

  void RequestTile(const std::shared_ptr<QzMapTrafficData>& tile) override;
  void CancelRequest(const std::shared_ptr<QzMapTrafficData>& tile) override;
  void SetTrafficDataBaseURL(const std::string& url) override;

  // From the base URL. The data set takes the place of its own, if it has one.
  static std::string BuildUrl(std::string url, const QzMapTileId& id,
                              const std::optional<std::string>& dataset);

 private:
  const IQzMapResourceProxyPtr resources_;
  std::mutex mutex_;  // guards what follows; never held during a call out
  std::string baseUrl_;
  QzWeakMap<const QzMapTrafficData*, QzMapResourceData> live_;
};
