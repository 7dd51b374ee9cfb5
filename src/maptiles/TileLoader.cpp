#include "maptiles/TileLoader.h"

#include <algorithm>

#include "engine/ServiceManager.h"

namespace micro {

int TileLoader::GetTile(const TileID& id, ServiceMapTileResp& response) {
  if (!cache_) return reader_.GetTile(id, response);
  // With regions installed or removed, a tile that was empty may be full, and the reverse.
  const uint32_t generation = ServiceManager::GetInstance()->GetProxy()->DataGeneration();
  if (std::exchange(cachedGeneration_, generation) != generation) cache_->Clear();
  return cache_->GetTile(reader_, id, response);
}

int TileLoader::LoadTiles(const std::vector<TileID>& ids,
                          std::vector<ServiceMapTileResp>& responses) {
  responses.resize(ids.size());
  for (size_t i = 0; i < ids.size(); ++i) GetTile(ids[i], responses[i]);
  return static_cast<int>(std::ranges::count_if(responses, &ServiceMapTileResp::isFinal));
}

}  // namespace micro
