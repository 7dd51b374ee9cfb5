#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/tasks/TaskManager.h"
#include "maptiles/ServiceMapTileResp.h"

namespace Qz::Common {
class FileCache;
class FileCacheHelper;
}  // namespace Qz::Common

namespace Qz::Onboard {

// The tiles of one installed map in the file cache, under "zoom/row/column". What another one left
// there is removed before the first use. Owned by a shared pointer; for any thread.
class TileStore : public std::enable_shared_from_this<TileStore> {
 public:
  using Replies = std::vector<micro::ServiceMapTileResp>;

  // All regions of a release have its version; the installation tells them apart.
  TileStore(std::shared_ptr<Common::FileCacheHelper> helper, std::string version,
            const std::string& installation, std::shared_ptr<Foundation::TaskManager> taskManager);

  // The map's content version; never empty.
  const std::string dataSet;

  // Takes the ids of the tiles that it finds out of the list.
  Replies TakeCached(std::vector<micro::TileID>& ids);
  // Those that have a tile are written by a task.
  void StoreLater(Replies replies);
  // For when another map follows: once it returns, nothing is written any more.
  void Close();

 private:
  void StoreVectorTiles(const Replies& replies);
  // Empty while the helper has none open, and once closed.
  std::shared_ptr<Common::FileCache> Cache();

  const std::string map_;  // what the cache is marked with
  const std::shared_ptr<Common::FileCacheHelper> helper_;
  const std::shared_ptr<Foundation::TaskManager> taskManager_;

  std::mutex writeLock_;  // held while tiles are written; taken before lock_
  std::mutex lock_;       // guards the two that follow; taken before the cache's
  bool isMapChecked_ = false;
  bool isClosed_ = false;
};

}  // namespace Qz::Onboard
