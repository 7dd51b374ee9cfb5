#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "positioning/model/TxVehicleLocation.h"
#include "positioning/tiles/TxTile.h"

namespace CPNL {

// Whoever keeps pointers to a tile's edges or nodes.
class TxTileManagerListener {
 public:
  virtual ~TxTileManagerListener() = default;
  // True when the listener has let go of the tile, false when the tile must stay.
  virtual bool NotifyDeleteTile(TxTile* tile) = 0;
};

// The navigation log's ear: told of every tile that comes or goes.
class TxTileLog {
 public:
  virtual ~TxTileLog() = default;
  virtual void TileAdded(const TxTile& tile) = 0;
  virtual void TileDeleted(int64_t id) = 0;
};

// The map-matching tiles in memory, for the whole process. It has no lock: callers hold the lock of
// the engine's user.
class TxTileManager {
 public:
  using TileMap = std::map<int64_t, std::unique_ptr<TxTile>>;

  static TxTileManager& GetInstance();

  TxTileManager() = default;
  TxTileManager(const TxTileManager&) = delete;
  TxTileManager& operator=(const TxTileManager&) = delete;

  // In the order of their ids.
  const TileMap& GetTiles() const { return m_mapTiles; }
  int GetTileCount() const { return static_cast<int>(m_mapTiles.size()); }
  TxTile* GetTile(int64_t id) const;
  // The tile under a position.
  TxTile* GetTile(const TxLocation& location) const;
  // Replaces the list by the tiles under a position and within the margin around it. False for
  // none.
  bool GetCoverdTiles(const TxLocation& location, int margin,
                      std::vector<const TxTile*>& tiles) const;

  // Listeners leave before they are destroyed.
  void AddListener(TxTileManagerListener* listener);
  void DelListener(TxTileManagerListener* listener);
  // Null while the navigation log is off.
  void SetLog(TxTileLog* log) { m_pLog = log; }

  // Returns how many of the ids aren't in memory, and puts those first.
  int CheckTileCatched(int64_t* ids, unsigned count) const;
  // Takes the tile, unless one of its id is there: false, and the new one is gone. Links it with
  // its neighbours where the numbering scheme says so.
  bool AddTile(std::unique_ptr<TxTile> tile, bool link);
  // Deletes the tiles farther away than this that no listener holds. Returns their number.
  int CleanTiles(const TxVehicleLocation& location, unsigned distance);
  // Whether a tile is missing this far around the position.
  bool bNeedReTiles(const TxVehicleLocation& location, int distance) const;

 private:
  void LinkTile(TxTile& tile);
  void ResolveCutLink(TxTile& tile);

  TileMap m_mapTiles;
  std::set<TxTileManagerListener*> m_setListeners;
  TxTileLog* m_pLog = nullptr;
};

}  // namespace CPNL
