#pragma once

#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/features/QzMapShapes.h"

class QzMapStyleParamsFactory;

// The areas of a tile as triangles, in their order. The constructor makes all geometry.
class QzMapPolygonBuilder final : public QzMapTilePackage {
 public:
  // The polygons may be null.
  QzMapPolygonBuilder(WeakDevice renderInterface, const TilePtr& tile,
                      const QzMapPolygonsPtr& polygons,
                      const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory);

  uint32_t Count() override { return m_geometry.Count(); }

 private:
  bool DeliverTo(QzMapTile& tile, const Device& device) override;
  void BuildPolygon(const QzMapPolygon& polygon, const QzMapStyleParamsFactory& styleFactory);

  QzMapGeometry<QzMapPolygonBuilder> m_geometry;
};
