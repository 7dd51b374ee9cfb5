#pragma once

#include <map>
#include <mutex>

#include "providers/raster/QzTileProvider.h"
#include "providers/resources/QzWeakMap.h"
#include "renderer/proxies/IQzMapProxies.h"

// Loads the images that the provider of a tile's kind names for it. Any thread may call it.
class QzGenericRasterTileProxy : public IQzMapRasterTileProxy {
 public:
  // The provider of aerial photos begins at once to ask for its metadata.
  explicit QzGenericRasterTileProxy(IQzMapResourceProxyPtr resources);

  void RequestTile(const std::shared_ptr<QzMapRasterTileData>& tile, int bias) override;
  void CancelRequest(const std::shared_ptr<QzMapRasterTileData>& tile) override;
  bool SetTerrainGridResolution(eTerrainGridResolution resolution) override;

 private:
  using Image = std::pair<const QzMapRasterTileData*, int>;  // tiles may share a URL

  QzTileProvider& GetTileProvider(QzMapRasterTileData::eProviderType type);

  const IQzMapResourceProxyPtr resources_;
  std::mutex mutex_;  // guards what follows; never held during a call out
  std::map<QzMapRasterTileData::eProviderType, std::unique_ptr<QzTileProvider>> providers_;
  QzWeakMap<Image, QzMapResourceData> pending_;
};
