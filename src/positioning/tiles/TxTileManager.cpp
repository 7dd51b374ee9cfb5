#include "positioning/tiles/TxTileManager.h"

#include <algorithm>
#include <utility>

#include "positioning/common/Invariant.h"
#include "positioning/tiles/QzSolution.h"

namespace CPNL {

namespace {

// The square around a position that reaches this far.
QzBoundingBox AreaAround(const TxLocation& location, int distance) {
  return {
      static_cast<int>(location.m_nLon - distance), static_cast<int>(location.m_nLat - distance),
      static_cast<int>(location.m_nLon + distance), static_cast<int>(location.m_nLat + distance)};
}

bool Contains(const TxTile& tile, const TxLocation& location, int margin) {
  return tile.BoundingBoxCheck(static_cast<int>(location.m_nLon), static_cast<int>(location.m_nLat),
                               margin);
}

}  // namespace

TxTileManager& TxTileManager::GetInstance() {
  static TxTileManager& manager = *new TxTileManager();
  return manager;
}

TxTile* TxTileManager::GetTile(int64_t id) const {
  const auto found = m_mapTiles.find(id);
  return found == m_mapTiles.end() ? nullptr : found->second.get();
}

TxTile* TxTileManager::GetTile(const TxLocation& location) const {
  const QzSolution* solution = QzSolution::Instance();
  if (solution && solution->bTi_sync_Coord()) {
    int64_t id;
    solution->Coord2Ti(static_cast<int>(location.m_nLon), static_cast<int>(location.m_nLat), id);
    return GetTile(id);
  }
  const auto found = std::ranges::find_if(
      m_mapTiles, [&](const auto& entry) { return Contains(*entry.second, location, 0); });
  return found == m_mapTiles.end() ? nullptr : found->second.get();
}

bool TxTileManager::GetCoverdTiles(const TxLocation& location, int margin,
                                   std::vector<const TxTile*>& tiles) const {
  tiles.clear();
  for (const auto& [id, tile] : m_mapTiles)
    if (Contains(*tile, location, margin)) tiles.push_back(tile.get());
  return !tiles.empty();
}

void TxTileManager::AddListener(TxTileManagerListener* listener) {
  if (listener) m_setListeners.insert(listener);
}

void TxTileManager::DelListener(TxTileManagerListener* listener) { m_setListeners.erase(listener); }

int TxTileManager::CheckTileCatched(int64_t* ids, unsigned count) const {
  if (!Expect(ids && count > 0, "( NULL != nBoxIdList) && ( nlistLen > 0)")) return 0;
  const auto cached =
      std::partition(ids, ids + count, [this](int64_t id) { return !m_mapTiles.contains(id); });
  return static_cast<int>(cached - ids);
}

bool TxTileManager::AddTile(std::unique_ptr<TxTile> tile, bool link) {
  if (!Expect(tile != nullptr, "false") || m_mapTiles.contains(tile->m_nTileID)) return false;
  if (const QzSolution* solution = QzSolution::Instance()) {
    link = link && solution->b_Tile_TopoTree();
    tile->ResolveFID(solution->b_Tile_TopoTree() ? FID::TYPE_TILE_FEATURE : FID::TYPE_TILE_EDGE);
  }
  TxTile& added = *tile;
  m_mapTiles.emplace(added.m_nTileID, std::move(tile));
  if (link) LinkTile(added);
  if (m_pLog) m_pLog->TileAdded(added);
  return true;
}

void TxTileManager::LinkTile(TxTile& tile) {
  tile.ResolveLink(&tile.m_setSurroundingTiles);
  TxTile::SurroundingTiles(tile.m_nTileID, tile.m_setSurroundingTiles);
  for (const int64_t id : tile.m_setSurroundingTiles)
    if (TxTile* neighbour = GetTile(id)) tile.Link2Tile(*neighbour);
  for (const auto& [id, other] : m_mapTiles)
    if (other->m_setSurroundingTiles.contains(tile.m_nTileID)) tile.Link2Tile(*other);
}

int TxTileManager::CleanTiles(const TxVehicleLocation& location, unsigned distance) {
  const QzBoundingBox area = AreaAround(location, static_cast<int>(distance));
  int deleted = 0;
  for (auto entry = m_mapTiles.begin(); entry != m_mapTiles.end();) {
    TxTile* tile = entry->second.get();
    const auto letsGo = [tile](TxTileManagerListener* listener) {
      return listener->NotifyDeleteTile(tile);
    };
    if (tile->BoundingBoxCheck(area) || !std::ranges::all_of(m_setListeners, letsGo)) {
      ++entry;
      continue;
    }
    ResolveCutLink(*tile);
    if (m_pLog) m_pLog->TileDeleted(tile->m_nTileID);
    entry = m_mapTiles.erase(entry);
    ++deleted;
  }
  return deleted;
}

bool TxTileManager::bNeedReTiles(const TxVehicleLocation& location, int distance) const {
  const QzSolution* solution = QzSolution::Instance();
  if (solution && solution->bTi_sync_Coord()) {
    const QzBoundingBox area = AreaAround(location, distance);
    std::vector<int64_t> ids;
    solution->GeoRect2Tis({area.m_nMinLat, area.m_nMinLon, area.m_nMaxLat, area.m_nMaxLon}, ids);
    return !std::ranges::all_of(ids, [this](int64_t id) { return m_mapTiles.contains(id); });
  }
  const std::pair<int, int> probes[] = {
      {distance, 0}, {-distance, 0}, {0, distance}, {0, -distance}};
  return std::ranges::any_of(probes, [&](const auto& probe) {
    TxLocation moved = location;
    moved.m_nLat += probe.first;
    moved.m_nLon += probe.second;
    return GetTile(moved) == nullptr;
  });
}

void TxTileManager::ResolveCutLink(TxTile& tile) {
  tile.ResolveCutLink();
  // A tile may be linked to itself.
  for (const int64_t id : std::exchange(tile.m_setLinkedTiles, {}))
    if (TxTile* linked = GetTile(id)) linked->m_setLinkedTiles.erase(tile.m_nTileID);
}

}  // namespace CPNL
