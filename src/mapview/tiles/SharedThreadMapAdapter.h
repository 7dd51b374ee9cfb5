#pragma once

#include <condition_variable>
#include <list>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "bus/EventHandler.h"
#include "mapview/tiles/VectorMapTileRequest.h"

namespace Qz::Maps {

// Asks the tile sources over the bus for the renderer's vector tiles, and decodes the answers on
// workers of its own, the newest first. Views ask for the same tile, each with a request of its
// own, and one answer serves all that wait. A request that is cancelled gets no result. Any thread
// may call it. It is made before the bus thread runs.
class SharedThreadMapAdapter
    : public std::enable_shared_from_this<SharedThreadMapAdapter>,
      EventManager::EventHandlers<Events::Internal::MapTileResponse,
                                  Events::Internal::GetMapTileError>,
      EventManager::EventSources<Events::Internal::GetMapTile, Events::Internal::CancelMapTile> {
 public:
  explicit SharedThreadMapAdapter(unsigned workerCount) : workerCount_(workerCount) {}

  void RequestVectorMapTile(const VectorMapTileRequest& request);
  void CancelVectorMapRequest(const VectorMapTileRequest& request);

  // In pairs, which may overlap: the first start makes the workers, the last stop cancels all and
  // ends them.
  void StartDataBuild();
  void StopDataBuild();

 private:
  using Key = std::pair<int, long long>;                             // zoom and id
  using Pending = std::map<Key, std::vector<VectorMapTileRequest>>;  // none is empty
  using Jobs = std::list<std::pair<VectorMapTileRequest, Events::Internal::TileData>>;

  void handle(const Events::Internal::MapTileResponse& response) override;
  void handle(const Events::Internal::GetMapTileError& error) override;
  void CancelAllRequest(const Pending& pending) const;
  void ThreadDataBuild(unsigned shift);
  void LogRequest(const char* what, const Key& key) const;

  const unsigned workerCount_;
  std::atomic<uint32_t> tileSize_ = 0;  // for the log

  std::mutex mutex_;  // guards what follows; no request is called or let go under it
  std::condition_variable changed_;
  Pending pending_;
  Jobs jobs_;
  std::vector<std::thread> workers_;
  unsigned users_ = 0;
  unsigned shift_ = 0;  // workers end when it is no longer theirs
};

}  // namespace Qz::Maps
