#pragma once

#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/features/QzMapShapes.h"

// The straight arrows and thin lines that a tile draws on the ground. The constructor makes all
// geometry; an arrow without a direction is left out.
class QzMapArrowBuilder final : public QzMapTilePackage {
 public:
  // The widths are those at zoom 0. The arrows may be null.
  QzMapArrowBuilder(WeakDevice renderInterface, const TilePtr& tile, double arrowWidth,
                    QzMapColor arrowColor, double lineSegmentWidth, QzMapColor lineSegmentColor,
                    const QzMapTileArrowsPtr& arrows);

  uint32_t Count() override { return m_geometry.Count(); }

 private:
  bool DeliverTo(QzMapTile& tile, const Device& device) override;

  QzMapGeometry<QzMapArrowBuilder> m_geometry;
};
