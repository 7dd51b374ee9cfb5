#include "navigation/session/PendingTiles.h"

#include <algorithm>
#include <string>

#include "messages/map/map.vector.pb.h"
#include "navigation/session/ServiceLog.h"

namespace Qz::Navigation {

using namespace Events::Internal;

namespace {

constexpr int64_t askAgainAfterSeconds = 30;
constexpr int64_t keptForSeconds = 300;

bool hasRoads(const com::quilfex::proto::VectorMapTile& tile) {
  const auto hasPoints = [](const auto& line) { return line.latlon_size() > 0; };
  return std::ranges::any_of(tile.rf(), [&](const auto& road) {
    return road.has_roadtype() && std::ranges::any_of(road.lines(), hasPoints);
  });
}

}  // namespace

bool PendingTiles::request(std::span<const int64_t> keys) {
  if (keys.empty()) return false;
  const int64_t now = Common::Util::GetTimestamp();
  GetMapTile request;
  request.zoom = zoomOfKey(keys.front());
  request.isForDrive = true;
  std::string ids;

  const std::lock_guard lock(m_pendingTileIdsMutex);
  std::erase_if(m_pendingTileIds,
                [&](const auto& entry) { return now - entry.second > keptForSeconds; });
  for (const int64_t key : keys) {
    const auto [entry, isNew] = m_pendingTileIds.try_emplace(key, now);
    if (!isNew && now - entry->second < askAgainAfterSeconds) continue;
    entry->second = now;
    request.tileIds.push_back(tileIdOfKey(key));
    ids += (ids.empty() ? "" : ",") + std::to_string(tileIdOfKey(key));
  }
  if (request.tileIds.empty()) return false;
  broadcast(request);
  ServiceLog::debug("Send Internal::GetMapTile ids = ", ids);
  return true;
}

std::vector<TileData> PendingTiles::accept(const MapTileResponse& answer) {
  std::vector<TileData> tiles;
  std::string accepted, discarded;

  const std::lock_guard lock(m_pendingTileIdsMutex);
  for (const TileData& data : answer.tiles) {
    const auto entry = m_pendingTileIds.find(tileKey(data.tileId, answer.zoom));
    const bool isOurs = entry != m_pendingTileIds.end() && data.tile;
    (isOurs ? accepted : discarded) += std::to_string(data.tileId) + ",";
    if (!isOurs) continue;
    tiles.push_back(data);
    // The follower keeps no tile without roads and would ask for it again in each cycle.
    if (hasRoads(*data.tile)) m_pendingTileIds.erase(entry);
  }
  if (!tiles.empty())
    ServiceLog::debug("Receive Internal::MapTileResponse Accept: ", accepted,
                      ServiceLog::textIf(!discarded.empty(), " Discard: ", discarded));
  return tiles;
}

}  // namespace Qz::Navigation
