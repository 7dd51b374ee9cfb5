/*
 * Ties tile names to the grid of TileUtil: a position becomes global units and then a column and a
 * row, and a tile becomes a box. The versions in degrees go through those in 1e-5 degree, so both
 * follow the same grid arithmetic.
 */
#include "engine/geometry/TileID.h"

#include "engine/geometry/TileUtil.h"

namespace micro {

using Qz::MapDb::toInt32;

TileID::TileID(const BaseIntLatLon& position, int zoom) : level(zoom) {
  const TileUtil& grid = *TileUtil::GetInstance();
  x = grid.TileIndex(grid.earthLonToGlobal(position.lon), zoom);
  y = grid.TileIndex(grid.computeGlobal(position.lat), zoom);
}

TileID::TileID(const BaseDoubleLatLon& position, int zoom)
    : TileID(BaseIntLatLon{toInt32(position.lat * 1e5), toInt32(position.lon * 1e5)}, zoom) {}

bool TileID::IsValid() const {
  // A level that the grid lacks has 0 columns and rows, so no tile of it passes.
  int32_t columns = 0, rows = 0;
  TileUtil::GetInstance()->calcIndexRange(level, columns, rows);
  return x >= 0 && x < columns && y >= 0 && y < rows;
}

void TileID::GetBox(BaseIntLatLon& min, BaseIntLatLon& max) const {
  TileUtil::GetInstance()->calcEarthBoundBoxOfTile(x, y, level, min.lat, min.lon, max.lat, max.lon);
}

void TileID::GetBox(BaseDoubleLatLon& min, BaseDoubleLatLon& max) const {
  BaseIntLatLon low, high;
  GetBox(low, high);
  min = {low.lat / 1e5, low.lon / 1e5};
  max = {high.lat / 1e5, high.lon / 1e5};
}

}  // namespace micro
