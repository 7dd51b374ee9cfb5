#pragma once

#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/features/QzMapShapes.h"
#include "renderer/proxies/QzMapRasterTileData.h"

// A quad for each picture of a tile, whether it has arrived or not, so that all packages of one
// request number them alike. The constructor makes all geometry.
class QzMapRasterTileBuilder final : public QzMapTilePackage {
 public:
  QzMapRasterTileBuilder(WeakDevice renderInterface, const TilePtr& tile,
                         QzMapRasterTileData::eProviderType providerType,
                         const QzMapRasterImages& rasterTiles);

  uint32_t Count() override { return m_geometry.Count(); }

 private:
  bool DeliverTo(QzMapTile& tile, const Device& device) override;

  const QzMapRasterTileData::eProviderType m_providerType;
  QzMapGeometry<QzMapRasterTileBuilder> m_geometry;
};
