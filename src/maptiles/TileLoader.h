#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "maptiles/MapReader.h"
#include "maptiles/TileCache.h"

namespace micro {

// Answers batches of tiles, through a cache if it has one. For one thread at a time.
class TileLoader {
 public:
  explicit TileLoader(const MapReader& reader) : reader_(reader) {}

  void Improve(std::shared_ptr<TileCache> cache) { cache_ = std::move(cache); }

  int GetTile(const TileID& id, ServiceMapTileResp& response);
  // One response for each id; the number of those that are final.
  int LoadTiles(const std::vector<TileID>& ids, std::vector<ServiceMapTileResp>& responses);

 private:
  const MapReader& reader_;
  std::shared_ptr<TileCache> cache_;
  uint32_t cachedGeneration_ = 0;  // of the map data
};

}  // namespace micro
