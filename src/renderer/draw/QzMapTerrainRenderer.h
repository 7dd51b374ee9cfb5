#pragma once

#include <map>

#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/draw/QzMapTileMesh.h"
#include "renderer/proxies/QzMapRasterTileData.h"
#include "renderer/tiles/QzMapRenderSet.h"

// Drapes a provider's pictures over the heights of the tiles, always with fog.
class QzMapTerrainRenderer {
 public:
  explicit QzMapTerrainRenderer(const QzMapDrawTools& tools) : tools_(tools) {}

  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
              QzMapRasterTileData::eProviderType provider);

 private:
  const QzMapDrawTools& tools_;
  std::map<uint32_t, QzMapTileMesh> meshes_;  // by the width of the heightmap
};
