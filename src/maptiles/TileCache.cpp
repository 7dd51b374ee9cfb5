/*
 * Answers from a list of recent responses and reads a tile only when it is not there. One lock
 * guards the list and its byte count but is not held during reading, so two threads may read the
 * same tile; InsertTile then keeps the first.
 */
#include "maptiles/TileCache.h"

#include "maptiles/MapReader.h"
#include "messages/map/map.vector.pb.h"

namespace micro {
namespace {

// An estimate: points and texts take about as much as they do on the wire.
size_t memoryOf(const proto::VectorMapTile& tile) {
  constexpr size_t perFeature = sizeof(proto::RoadFeature) + sizeof(proto::Polyline) + 64;
  const int features = tile.rf_size() + tile.af_size() + tile.lf_size() + tile.pf_size();
  return sizeof tile + features * perFeature + tile.ByteSizeLong();
}

}  // namespace

int TileCache::GetTile(const MapReader& reader, const TileID& id, ServiceMapTileResp& response) {
  if (FindTile(id, response)) return 1;
  // Each failure gives up one old tile until the read succeeds or none is left; a noMemory answer
  // is not stored.
  do reader.GetTile(id, response);
  while (response.result == TileResult::noMemory && Compress());
  if (response.isFinal()) InsertTile(response);
  return 1;
}

int TileCache::InsertTile(const ServiceMapTileResp& response) {
  // Without a memory limit each tile counts 0 bytes, so bytes_ stays 0 and the test against
  // memoryLimit_ below does not fire.
  const size_t bytes = memoryLimit_ > 0 ? memoryOf(*response.tile) : 0;
  const std::lock_guard lock(lock_);
  if (nodes_.find(response.id, false)) return 1;
  nodes_.insert(response.id, {response, bytes});
  bytes_ += bytes;
  while ((countLimit_ > 0 && nodes_.size() > countLimit_) || bytes_ > memoryLimit_) DropOldest();
  inserted_.notify_all();
  return 1;
}

int TileCache::FindTile(const TileID& id, ServiceMapTileResp& response) {
  const std::lock_guard lock(lock_);
  const CacheNode* const node = nodes_.find(id);
  // The copy shares the tile, which therefore outlives its removal from the cache.
  if (node) response = node->response;
  return node != nullptr;
}

int TileCache::Compress() {
  const std::lock_guard lock(lock_);
  if (nodes_.empty()) return 0;
  DropOldest();
  return 1;
}

void TileCache::Clear() {
  const std::lock_guard lock(lock_);
  nodes_.clear();
  bytes_ = 0;
}

void TileCache::Wait() {
  std::unique_lock lock(lock_);
  inserted_.wait(lock);
}

}  // namespace micro
