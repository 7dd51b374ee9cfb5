#pragma once

#include <memory>
#include <string>
#include <vector>

#include "renderer/preload/QzPreloaderRequests.h"
#include "renderer/proxies/IQzMapProxies.h"

// Hands the preloader's requests to the proxies; one for which there is no proxy is dropped. For
// one thread at a time.
class QzPreloaderRequester {
 public:
  explicit QzPreloaderRequester(IQzMapProxyFactoryPtr factory) : factory_(std::move(factory)) {}
  QzPreloaderRequester(const QzPreloaderRequester&) = delete;
  QzPreloaderRequester& operator=(const QzPreloaderRequester&) = delete;
  ~QzPreloaderRequester() { CancelAll(); }

  void RequestRoutes(QzPreloaderRouteDataImpl::OnRoutes onRoutes);
  void RequestTile(const QzMapTileId& id, QzPreloaderRasterTileDataImpl::OnName onName);
  // Only so that the proxy's cache has it.
  void RequestResource(const std::string& name);
  // The tiles and resources that are in flight; routes cannot be cancelled.
  void CancelAll();

 private:
  const IQzMapProxyFactoryPtr factory_;
  std::vector<std::weak_ptr<QzMapRasterTileData>> tiles_;
  std::vector<std::weak_ptr<QzMapResourceData>> resources_;
};
