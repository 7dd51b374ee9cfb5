/*
 * Writes two triangles per image, with positions and texture coordinates, and records one segment
 * for each in the order of the images. Delivery files the geometry under the provider type given
 * at construction.
 */
#include "renderer/builders/QzMapRasterTileBuilder.h"

#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

QzMapRasterTileBuilder::QzMapRasterTileBuilder(WeakDevice renderInterface, const TilePtr& tile,
                                               QzMapRasterTileData::eProviderType providerType,
                                               const QzMapRasterImages& rasterTiles)
    : QzMapTilePackage(std::move(renderInterface), tile), m_providerType(providerType) {
  for (const QzMapRasterImage& image : rasterTiles) {
    const uint32_t first = m_geometry.Count();
    // corner1 supplies the east and north sides, corner2 the west and south: (8, 8) and (0, 0)
    // give the triangles (8, 0), (8, 8), (0, 0) and (0, 0), (8, 8), (0, 8).
    for (const auto& [east, north] : {std::pair(1, 0), {1, 1}, {0, 0}, {0, 0}, {1, 1}, {0, 1}}) {
      const Point2d corner((east ? image.corner1 : image.corner2).x(),
                           (north ? image.corner1 : image.corner2).y());
      addVertex(m_geometry.vertices, corner, Point2f(east, north));
    }
    m_geometry.segments.push_back(
        {first, m_geometry.Count() - first, image.textureSize, image.texture});
  }
}

bool QzMapRasterTileBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  tile.SetRasterTileRenderData(m_providerType, m_geometry.Release(device));
  return true;
}
