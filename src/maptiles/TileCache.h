#pragma once

#include <condition_variable>
#include <cstddef>
#include <mutex>

#include "mapdb/common/LruCache.h"
#include "maptiles/ServiceMapTileResp.h"

namespace micro {

class MapReader;

// Keeps the answers that were used last, each with its result. For any thread; tiles are read
// outside its lock.
class TileCache {
 public:
  // Tiles and bytes; 0 is no limit.
  explicit TileCache(size_t countLimit = 0, size_t memoryLimit = 0)
      : countLimit_(countLimit), memoryLimit_(memoryLimit) {}

  // From the cache or the reader. Where memory runs short, old tiles make room.
  int GetTile(const MapReader& reader, const TileID& id, ServiceMapTileResp& response);

  // An answer that is there already stays as it is.
  int InsertTile(const ServiceMapTileResp& response);
  // 1, or 0 and the response as it was.
  int FindTile(const TileID& id, ServiceMapTileResp& response);
  // Drops the answer that was not used for the longest time; 0 when there is none.
  int Compress();
  void Clear();
  // Until the next insertion.
  void Wait();

 private:
  struct CacheNode {
    ServiceMapTileResp response;
    size_t bytes;
  };

  void DropOldest() { bytes_ -= nodes_.pop_back().bytes; }

  const size_t countLimit_, memoryLimit_;
  std::mutex lock_;  // guards all below
  std::condition_variable inserted_;
  Qz::MapDb::LruCache<TileID, CacheNode> nodes_;
  size_t bytes_ = 0;
};

}  // namespace micro
