#include "renderer/draw/QzMapStandInRenderer.h"

#include <algorithm>

#include "renderer/tiles/QzMapTile.h"

using namespace Qz::draw;
using namespace Qz::Graphics;
using namespace Qz::math;

namespace {

// In the device's coordinates: before and behind all that is drawn. The planes themselves might be
// clipped.
constexpr float nearest = -0.9999f, farthest = 0.99999f;

// Whether a tile is finer than another, and lies in it.
auto liesIn(const QuadCoord& coarse) {
  // Shifting by the difference in levels gives the ancestor's coordinates. Tile (5, 6) of level 12
  // lies in (1, 1) of level 10, as 5 >> 2 and 6 >> 2 are both 1. A tile does not lie in itself.
  return [coarse](const QzMapRenderSet::value_type& tile) {
    const QuadCoord& fine = tile.first;
    if (fine.level <= coarse.level) return false;
    const uint32_t levels = fine.level - coarse.level;
    return fine.x >> levels == coarse.x && fine.y >> levels == coarse.y;
  };
}

// The same picture with all of it at one depth.
Matrixf flattened(const Matrixf& projection, float depth) {
  Matrixf::Elements elements;
  // Elements 2, 6, 10 and 14 yield z, and the ones after them w. With z = depth * w, the division
  // by w leaves just depth at every point.
  for (int i = 0; i < 16; ++i) elements[i] = i % 4 == 2 ? depth * projection[i + 1] : projection[i];
  return {elements, matrix_type::General};
}

}  // namespace

QzMapStandInRenderer::QzMapStandInRenderer(const QzMapDrawTools& tools)
    : tools_(tools), square_([&] {
        const auto corners = std::make_shared<std::vector<VertexP3>>();
        for (const Point3f& corner : {Point3f(0, 0, 0), {1, 0, 0}, {0, 1, 0}, {1, 1, 0}})
          addVertex(*corners, corner);
        return std::make_shared<QzMapVBO<VertexP3>>(tools.device, corners);
      }()) {}

void QzMapStandInRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                  const Draw& draw) const {
  std::vector<QuadCoord> standIns;
  // The search starts at the tile itself, so it needs a set that is ordered with coarse tiles
  // ahead of finer ones.
  for (auto tile = tiles.begin(); tile != tiles.end(); ++tile)
    if (std::any_of(tile, tiles.end(), liesIn(tile->first))) standIns.push_back(tile->first);
  if (standIns.empty()) return draw(tiles);

  QzMapRenderSet others = tiles;
  for (const QuadCoord& coord : standIns) {
    const QzMapRenderSet standIn{{coord, tiles.at(coord)}};
    others.erase(coord);
    SetDepthWithin(coord, tiles, camera, nearest);
    {
      // The scope ends this test before the depth is overwritten again.
      const QzMapDepthTest aroundTheFiner(tools_, QzMapDepthTest::Read);
      draw(standIn);
    }
    SetDepthWithin(coord, tiles, camera, farthest);
  }
  draw(others);
}

// In an invisible colour.
void QzMapStandInRenderer::SetDepthWithin(const QuadCoord& coarse, const QzMapRenderSet& tiles,
                                          const QzMapCamera& camera, float depth) const {
  // Always, because the second call has to replace the nearest depth with a farther one, which an
  // ordinary comparison would reject.
  tools_.device->SetDepthBufferParam(true, true, eCompareFunction_Always);
  QzMapShdr& program = tools_.UseClear(eShdrU003, camera);
  program.SetProjection(flattened(*camera.GetProjectionMatrixPtr(), depth));
  program.SetColor({0, 0, 0, 0});
  const auto liesOver = liesIn(coarse);
  for (const auto& tile : tiles) {
    if (!liesOver(tile)) continue;
    const auto& [fine, places] = tile.second;
    for (const RenderInstruction& place : places) {
      program.SetModelView(scaled(*place.modelView, float(fine->GetTileSize())));
      drawAll(program, strip, square_);
    }
  }
  tools_.SetBaseline();
}
