#pragma once

#include <deque>
#include <set>

#include "geometry/Polyline.h"
#include "renderer/camera/QzMapTileId.h"

// The tiles that are still to be fetched, in their order. Each call that adds tiles adds none
// twice, and all of one zoom before the next; a zoom coarser than the world adds none.
class QzPreloaderStrategy {
 public:
  using Zooms = std::set<uint32_t>;

  explicit QzPreloaderStrategy(uint32_t baseTileSize = 256) : baseTileSize_(baseTileSize) {}

  // A global point's tile, then those that so many diagonal steps reach, the nearer first.
  void AddTilesWithinRadius(const Qz::math::Point3d& center, uint32_t rings, const Zooms& zooms);
  // The tiles on the way, each with its four diagonal neighbours.
  void AddTilesAlongRoute(const Qz::math::Polyline& route, const Zooms& zooms);

  bool Empty() const { return tiles_.empty(); }
  // These need a tile.
  QzMapTileId Front() const { return tiles_.front(); }
  void Pop() { tiles_.pop_front(); }

 private:
  using Visited = std::set<QzMapTileId>;

  // Those that have tiles.
  Zooms Usable(const Zooms& zooms) const;
  void AddTile(const QzMapTileId& tile, Visited& visited);
  void AddNeighbors(const QzMapTileId& tile, Visited& visited);
  void AddLine(const QzMapTileId& from, const QzMapTileId& to, Visited& visited);

  uint32_t baseTileSize_;
  std::deque<QzMapTileId> tiles_;
};
