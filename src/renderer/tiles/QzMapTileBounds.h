/*
 * Converts a tile's south-west corner and side length from global coordinates into degrees. Global
 * y grows northward, so adding the side gives the north edge.
 */
#pragma once

#include "geometry/GlobalCoordinates.h"
#include "renderer/camera/QzMapTileId.h"

// The borders of a tile, in degrees.
inline void QzMapGetTileBounds(const QzMapTileId& id, double& north, double& east, double& south,
                               double& west) {
  const double x = id.GlobalX(), y = id.GlobalY();
  north = Qz::math::globalToLat(y + id.TileSize());
  east = Qz::math::globalToLon(x + id.TileSize());
  south = Qz::math::globalToLat(y);
  west = Qz::math::globalToLon(x);
}
