#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <span>
#include <vector>

#include "bus/EventHandler.h"
#include "messages/MapTiles.h"

namespace Qz::Navigation {

// The map-matching tiles that were asked of the data layer. It keeps a tile from being asked for
// more often than every 30 seconds, and tells ours from those of the map views, which come over the
// same bus. Any thread may call.
class PendingTiles : EventManager::EventSources<Events::Internal::GetMapTile> {
 public:
  // By keys of one zoom level. False when none of them was due.
  bool request(std::span<const int64_t> keys);
  // The tiles of the answer that were waited for.
  std::vector<Events::Internal::TileData> accept(const Events::Internal::MapTileResponse& answer);

 private:
  std::mutex m_pendingTileIdsMutex;             // guards the next
  std::map<int64_t, int64_t> m_pendingTileIds;  // the second of each key's last request
};

}  // namespace Qz::Navigation
