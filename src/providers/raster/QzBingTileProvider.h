#pragma once

#include <optional>

#include "providers/raster/QzTileProvider.h"
#include "providers/resources/QzThreadedUrlResourceLoader.h"

// Aerial photos and road maps of the imagery service. It asks in the background how the service
// names its images; requests fail until that is known, and each may ask again when that has failed.
class QzBingTileProvider : public QzTileProvider {
 public:
  QzBingTileProvider(QzMapRasterTileData::eProviderType type, const std::string& address,
                     const std::string& accessKey);
  void GetTilesFor(QzMapRasterTileData& tile, int bias) override;

 private:
  class Metadata;

  const QzMapRasterTileData::eProviderType type_;
  std::shared_ptr<Metadata> metadata_;
  std::optional<QzThreadedUrlResourceLoader> loader_;  // without a cache: the URL holds the key
};
