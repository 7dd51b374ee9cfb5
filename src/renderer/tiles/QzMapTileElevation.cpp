// A tile's heights, read from the pixels of its heightmap.

#include <algorithm>

#include "geometry/GlobalCoordinates.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

// How far the skirt hangs down, in sides of its tile.
constexpr float skirtDepth = 3.0f / 128;

// Maps a normalized value linearly: 0 gives -80 m, 0.5 gives 2166 m and 1 gives 4412 m.
float toMeters(float pixelValue) { return pixelValue * 4492 - 80; }

}  // namespace

// Looks at the first segment only and returns null until its texture has loaded, so callers treat
// a heightmap still loading like none at all.
QzMapTexturePtr QzMapTile::Heightmap() const {
  const RasterData data = GetRasterTileRenderData(QzMapRasterTileData::eHeightmap);
  if (!data || data->GetSegments().empty()) return nullptr;
  const QzMapTexturePtr& texture = data->GetSegments().front().m_texture;
  return texture && texture->IsLoaded() ? texture : nullptr;
}

float QzMapTile::ElevationAtPoint(const Point3d& point) const {
  const QzMapTexturePtr heightmap = Heightmap();
  if (!heightmap) return 0;
  // The offset from the tile's origin in sides of the tile: a point a quarter of a side to the
  // east gives x = 0.25.
  const Vec3d place = (point - m_origin) / double(GetTileSize());
  const float value = heightmap->GetNormalizedPixelValue(float(place.x()), float(place.y()));
  return metersToGlobalAtLat(toMeters(value), globalToLat(point));
}

bool QzMapTile::GetMinAndMaxElevation(float& min, float& max) const {
  if (!m_elevationRange) return false;
  std::tie(min, max) = *m_elevationRange;
  return true;
}

void QzMapTile::CalculateMinAndMaxElevation() {
  const QzMapTexturePtr heightmap = Heightmap();
  // Each heightmap is measured once, even if reading its pixels fails below. Without a loaded
  // heightmap the earlier results stay. The weak pointer remembers the texture without keeping it
  // alive.
  if (!heightmap || heightmap == m_measuredHeightmap.lock()) return;
  m_measuredHeightmap = heightmap;
  // The vertices were raised by the previous heightmap, so they go along with its range.
  m_elevationVBO.reset();
  m_elevationRange.reset();

  std::vector<float> values;
  if (!heightmap->GetNormalizedPixelVector(values) || values.empty()) return;
  const auto [lowest, highest] = std::ranges::minmax(values);
  // A completely flat heightmap leaves the range empty, and GetMinAndMaxElevation then returns
  // false.
  if (lowest < highest) m_elevationRange.emplace(toMeters(lowest), toMeters(highest));
}

const QzMapTile::ElevationVBO& QzMapTile::GetElevationVBO(
    const Qz::Graphics::RenderInterfacePtr& renderInterface,
    const std::shared_ptr<const std::vector<VertexP3>>& grid) {
  if (!grid || grid->empty()) return m_elevationVBO;
  CalculateMinAndMaxElevation();
  const QzMapTexturePtr heightmap = m_measuredHeightmap.lock();
  // CalculateMinAndMaxElevation has already dropped a buffer made from another heightmap. Beyond
  // that, a grid is told from the last one by its vertex count alone.
  if (!heightmap || (m_elevationVBO && m_elevationVBO->Count() == grid->size()))
    return m_elevationVBO;

  const float unitsPerMeter = metersToGlobalAtLat(1, globalToLat(m_id.GetBounds().center));
  const float depth = skirtDepth * float(GetTileSize());
  auto vertices = std::make_shared<std::vector<VertexP3>>(*grid);
  for (VertexP3& vertex : *vertices) {
    auto& [x, y, z] = vertex.coord;
    // x and y are fractions of the tile and serve directly as the pixel position. The grid's z is
    // only a flag: 0 marks the surface, anything else the skirt, which hangs lower by `depth`. For
    // a side of 256 units that is 6 units.
    z = unitsPerMeter * toMeters(heightmap->GetNormalizedPixelValue(x, y)) - (z == 0 ? 0 : depth);
  }
  m_elevationVBO = std::make_shared<QzMapVBO<VertexP3>>(renderInterface, std::move(vertices));
  return m_elevationVBO;
}
