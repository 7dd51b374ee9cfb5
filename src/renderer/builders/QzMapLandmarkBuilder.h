#pragma once

#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/packages/QzMapLandmarks.h"

// Brings a set of buildings to a tile. The constructor packs the set, unless it is packed.
class QzMapLandmarkBuilder final : public QzMapTilePackage {
 public:
  QzMapLandmarkBuilder(WeakDevice renderInterface, const TilePtr& tile,
                       QzMapLandmarksPtr landmarks);

  uint32_t Count() override { return m_landmarks->VertexCount(); }

 private:
  bool DeliverTo(QzMapTile& tile, const Device& device) override;

  const QzMapLandmarksPtr m_landmarks;
};
