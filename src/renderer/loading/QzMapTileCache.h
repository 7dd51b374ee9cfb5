#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "renderer/loading/QzMapTileFactory.h"
#include "renderer/tiles/QzMapTileQuadNode.h"

class QzMapGraveyard;

// The tiles of the views that share a configuration. A tile that leaves goes to the graveyard. For
// the drawing thread.
class QzMapTileCache {
 public:
  using QuadCoord = Qz::math::QuadCoord;
  using TilePtr = std::shared_ptr<QzMapTile>;
  using TileMap = std::map<QuadCoord, TilePtr>;

  struct Limits {
    uint32_t capacityTiles = 0;
    uint64_t capacityBytes = 0;
    uint64_t minFrames = 0;     // for which a tile stays after it was drawn
    uint64_t timeout = 0;       // frames for which one stays that never was
    uint32_t pruningSpeed = 0;  // how many of these may go in one pass
  };

  // The configuration is held weakly, though the tiles do hold it.
  QzMapTileCache(QzMapTileFactory factory, std::shared_ptr<QzMapGraveyard> graveyard,
                 const std::shared_ptr<QzMapConf>& conf,
                 std::shared_ptr<QzMapTileRouteProxy> routeProxy);

  // Null when there is none.
  const TilePtr& Get(const QuadCoord& coord) const;
  // The tile, and whether this call made it; null for a level beyond the finest.
  std::pair<TilePtr, bool> GetAndLoad(uint64_t frame, const QuadCoord& coord,
                                      const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                                      ViewShowConfigMask mask);
  void Remove(const QuadCoord& coord);
  // Drops all, and cancels their requests.
  void BuryTiles();

  // For as long as a view's tree lives, the tiles that it has marked count as wanted.
  void AddTree(const QzMapTileQuadTree& tree);
  // Drops the empty tiles that no view wants and, while it is over a capacity, the oldest.
  void PruneTiles(const Limits& limits, uint64_t frame);

  uint32_t TilesTotal() const { return uint32_t(tiles_.size()); }
  uint32_t BytesTotal() const;
  const TileMap& Tiles() const { return tiles_; }
  const QzMapTileFactory& TileFactory() const { return factory_; }
  const std::shared_ptr<QzMapTileRouteProxy>& TileRouteProxy() const { return routeProxy_; }

 private:
  struct Candidate;

  bool IsWanted(const QuadCoord& coord) const;
  void DropOldest(const Limits& limits, uint64_t frame, uint64_t bytes);
  void Drop(const Candidate& candidate, uint64_t frame);

  const QzMapTileFactory factory_;
  const std::shared_ptr<QzMapGraveyard> graveyard_;
  const std::weak_ptr<QzMapConf> conf_;
  const std::shared_ptr<QzMapTileRouteProxy> routeProxy_;
  TileMap tiles_;
  std::vector<std::weak_ptr<QzMapTileQuadNode>> trees_;
};

using QzMapTileCachePtr = std::shared_ptr<QzMapTileCache>;
