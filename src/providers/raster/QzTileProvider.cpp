#include "providers/raster/QzTileProvider.h"

#include "providers/resources/ServerSettings.h"
#include "renderer/camera/QzMapTileId.h"

using std::to_string;

void QzTerrainTextureTileProvider::GetTilesFor(QzMapRasterTileData& tile, int) {
  if (baseUrl_.empty()) return tile.SetRequestResult(eQzMapRequestResult_NotFound);
  double north = 0, east = 0, south = 0, west = 0;
  tile.GetTileBounds(north, east, south, west);
  tile.AddRasterTile(GetTileURL(tile), north, east, south, west);
  tile.SetRequestResult(eQzMapRequestResult_Complete);  // it goes on waiting for the image
}

std::string QzTerrainTextureTileProvider::PathOf(const QzMapRasterTileData& tile) {
  const QzMapTileId id = tile.GetTileId();
  return "/" + to_string(Qz::Maps::ServerSettings::finestLevel - tile.GetTileZoomLevel()) + "/" +
         to_string(id.IndexY()) + "/" + to_string(id.IndexX()) + ".png";
}

std::string QzTerrainTextureTileProviderEx::GetTileURL(const QzMapRasterTileData& tile) const {
  const QzMapTileId id = tile.GetTileId();
  return BaseURL() + "?x=" + to_string(id.IndexX()) + "&y=" + to_string(id.IndexY()) +
         "&z=" + to_string(tile.GetTileZoomLevel());
}

bool QzHeightmapTileProvider::SetHeightmapResolution(int resolution) {
  const int size = resolution >= 1 && resolution <= 3 ? 32 << resolution : 32;
  return gridSize_.exchange(size) != size;
}

std::string QzHeightmapTileProvider::GetTileURL(const QzMapRasterTileData& tile) const {
  return BaseURL() + "/terrain_stitched_" + to_string(gridSize_) + PathOf(tile);
}
