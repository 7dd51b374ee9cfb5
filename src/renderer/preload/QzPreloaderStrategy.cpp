/*
 * Fills the queue of tiles, either in rings around a point or as a widened line along a route.
 * Both take the zooms in ascending order and start each with a fresh visited set, so duplicates
 * are dropped within one call but not against tiles queued earlier.
 */
#include "renderer/preload/QzPreloaderStrategy.h"

#include <cstdlib>

using namespace Qz::math;

QzPreloaderStrategy::Zooms QzPreloaderStrategy::Usable(const Zooms& zooms) const {
  // The maximum itself is kept: if it is 5, then 3, 5 and 7 become 3 and 5.
  return {zooms.begin(), zooms.upper_bound(QzMapTileId::GetMaxZoom(baseTileSize_))};
}

void QzPreloaderStrategy::AddTile(const QzMapTileId& tile, Visited& visited) {
  if (visited.insert(tile).second) tiles_.push_back(tile);
}

void QzPreloaderStrategy::AddNeighbors(const QzMapTileId& tile, Visited& visited) {
  for (const int32_t dy : {-1, 1}) {
    for (const int32_t dx : {-1, 1}) AddTile(tile.Neighbor(dx, dy), visited);
  }
}

void QzPreloaderStrategy::AddTilesWithinRadius(const Point3d& center, uint32_t rings,
                                               const Zooms& zooms) {
  for (const uint32_t zoom : Usable(zooms)) {
    Visited visited;
    // Starts at the old end of the queue, so that tiles left from earlier zooms or calls are not
    // expanded.
    size_t next = tiles_.size();
    AddTile(QzMapTileId::pointToTileID(center, zoom, baseTileSize_), visited);
    for (uint32_t ring = 0; ring < rings && next < tiles_.size(); ++ring) {
      // The end is fixed before the ring grows the queue, so only the previous ring is expanded.
      // Away from the world's edges, two rings give 1 + 4 + 8 tiles. Appending to a deque keeps
      // references valid, which tiles_[next] relies on.
      for (const size_t end = tiles_.size(); next < end; ++next)
        AddNeighbors(tiles_[next], visited);
    }
  }
}

void QzPreloaderStrategy::AddTilesAlongRoute(const Polyline& route, const Zooms& zooms) {
  for (const uint32_t zoom : Usable(zooms)) {
    const auto tileOf = [&](size_t i) {
      return QzMapTileId::pointToTileID(route[i], zoom, baseTileSize_);
    };
    Visited visited;
    // A route of fewer than two points adds nothing.
    for (size_t i = 1; i < route.size(); ++i) AddLine(tileOf(i - 1), tileOf(i), visited);
  }
}

// Bresenham's walk.
void QzPreloaderStrategy::AddLine(const QzMapTileId& from, const QzMapTileId& to,
                                  Visited& visited) {
  const int32_t dx = QzMapTileId::DifferenceX(from, to), dy = QzMapTileId::DifferenceY(from, to);
  const int32_t columns = std::abs(dx), rows = std::abs(dy);
  for (int32_t x = 0, y = 0, error = columns - rows;;) {
    const QzMapTileId tile = from.Neighbor(x, y);
    AddTile(tile, visited);
    AddNeighbors(tile, visited);
    if (x == dx && y == dy) return;
    // Both tests use this one value, so a step may go diagonally. For dx 2 and dy 1 the walk
    // visits (0,0), (1,0) and (2,1).
    const int32_t doubled = 2 * error;
    if (doubled > -rows) {
      error -= rows;
      x += dx > 0 ? 1 : -1;
    }
    if (doubled < columns) {
      error += columns;
      y += dy > 0 ? 1 : -1;
    }
  }
}
