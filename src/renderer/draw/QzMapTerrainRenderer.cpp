/*
 * Draws each tile as a grid lifted by its heightmap and coloured by the provider's picture. The
 * grid depends only on the heightmap's width, so tiles share it through meshes_, while the lifted
 * vertices come from the tile itself. A tile that lacks a piece is skipped and the others go on.
 */
#include "renderer/draw/QzMapTerrainRenderer.h"

#include "renderer/tiles/QzMapTile.h"

using namespace Qz::draw;
using namespace Qz::math;

namespace {

QzMapTexturePtr textureOf(const QzMapTile& tile, QzMapRasterTileData::eProviderType provider) {
  const QzMapTile::RasterData data = tile.GetRasterTileRenderData(provider);
  return data && !data->GetSegments().empty() ? data->GetSegments().front().m_texture : nullptr;
}

}  // namespace

void QzMapTerrainRenderer::Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
                                  QzMapRasterTileData::eProviderType provider) {
  const QzMapDepthTest depth(tools_, QzMapDepthTest::ReadAndWrite);
  QzMapShdr& program = tools_.UseFogged(eShdrTerrain, camera);
  for (const auto& [coord, entry] : tiles) {
    const auto& [tile, places] = entry;
    const QzMapTexturePtr heightmap = textureOf(*tile, QzMapRasterTileData::eHeightmap);
    if (!isLoaded(heightmap) || !setTexture(program, textureOf(*tile, provider))) continue;

    const uint32_t width = std::min(heightmap->GetImageWidth(), QzMapTileMesh::maxResolution);
    // The width is limited before the lookup, so heightmaps of 256 and 512 samples share the mesh
    // for 254. The mesh is made only if the key is new.
    const QzMapTileMesh& mesh = meshes_.try_emplace(width, tools_.device, width).first->second;
    const auto& surface = tile->GetElevationVBO(tools_.device, mesh.GetVertices());
    // The mesh's indices fit only a surface with exactly as many vertices.
    if (!surface || surface->Count() != mesh.GetVertices()->size()) continue;
    if (!setBuffer(program, surface) || !setBuffer(program, mesh.GetIBO())) continue;

    const auto size = float(tile->GetTileSize());
    for (const RenderInstruction& place : places) {
      // Only x and y grow from the unit square to the tile's size; z keeps the scale of the
      // heights.
      program.SetModelView(*place.modelView * Matrixf(Scale<float>(size, size, 1)));
      program.DrawIndexed(strip, mesh.GetIBO()->Count());
    }
  }
}
