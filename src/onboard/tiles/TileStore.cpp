#include "onboard/tiles/TileStore.h"

#include <google/protobuf/arena.h>

#include <string_view>

#include "messages/map/map.vector.pb.h"
#include "storage/FileCacheHelper.h"

namespace Qz::Onboard {
namespace {

using com::quilfex::proto::VectorMapTile;
using Common::FileCache;
using google::protobuf::Arena;

constexpr char versionKey[] = "data_content_version";
// Tiles without the name of a data set would be read as the server's, whose points are steps.
constexpr char unnamedVersion[] = "onboard";
// Longer than this, and the engine has made the tile sooner.
constexpr uint32_t tileWaitMs = 100;
constexpr uint32_t versionWaitMs = 5000;

std::string keyOf(const micro::TileID& id) {
  return std::to_string(id.level) + '/' + std::to_string(id.y) + '/' + std::to_string(id.x);
}

void insert(FileCache& cache, const std::string& key, const std::string& bytes) {
  cache.Insert(key, reinterpret_cast<const uint8_t*>(bytes.data()),
               static_cast<uint32_t>(bytes.size()));
}

std::shared_ptr<const VectorMapTile> GetTileFromCache(FileCache& cache, const micro::TileID& id) {
  const FileCache::FindResult entry = cache.Find(keyOf(id), tileWaitMs);
  if (entry.status != FileCache::Status::Fresh) return nullptr;
  // A tile is thousands of small messages that come and go together.
  const auto arena = std::make_shared<Arena>();
  const std::shared_ptr<VectorMapTile> tile(arena,
                                            Arena::CreateMessage<VectorMapTile>(arena.get()));
  return tile->ParseFromArray(entry.data.get(), static_cast<int>(entry.size)) ? tile : nullptr;
}

}  // namespace

TileStore::TileStore(std::shared_ptr<Common::FileCacheHelper> helper, std::string version,
                     const std::string& installation,
                     std::shared_ptr<Foundation::TaskManager> taskManager)
    : dataSet(version.empty() ? unnamedVersion : std::move(version)),
      map_(dataSet + ' ' + installation),
      helper_(std::move(helper)),
      taskManager_(std::move(taskManager)) {}

// The helper opens its cache when it likes, so the map cannot be checked at the start.
std::shared_ptr<FileCache> TileStore::Cache() {
  const std::lock_guard lock(lock_);
  const std::shared_ptr<FileCache> cache = isClosed_ ? nullptr : helper_->GetFileCache();
  if (!cache || std::exchange(isMapChecked_, true)) return cache;
  const FileCache::FindResult stored = cache->Find(versionKey, versionWaitMs);
  if (stored.status != FileCache::Status::Fresh ||
      std::string_view(reinterpret_cast<const char*>(stored.data.get()), stored.size) != map_) {
    cache->Clear();
    insert(*cache, versionKey, map_);
  }
  return cache;
}

TileStore::Replies TileStore::TakeCached(std::vector<micro::TileID>& ids) {
  Replies found;
  if (const std::shared_ptr<FileCache> files = Cache())
    std::erase_if(ids, [&](const micro::TileID& id) {
      auto tile = GetTileFromCache(*files, id);
      if (!tile) return false;
      found.push_back({id, micro::TileResult::success, std::move(tile)});
      return true;
    });
  return found;
}

void TileStore::StoreLater(Replies replies) {
  if (!taskManager_ || !Cache()) return;
  taskManager_->RunTask(
      __FILE__, __LINE__,
      [self = shared_from_this(), replies = std::move(replies)] {
        self->StoreVectorTiles(replies);
      },
      0, Foundation::TaskPriority::Medium, false);
}

void TileStore::StoreVectorTiles(const Replies& replies) {
  const std::lock_guard writing(writeLock_);
  const std::shared_ptr<FileCache> files = Cache();
  if (!files) return;
  // Used lately, the version is not among what the new tiles push out.
  files->Find(versionKey, versionWaitMs);
  std::string bytes;
  for (const micro::ServiceMapTileResp& reply : replies)
    if (reply.result == micro::TileResult::success && reply.tile->SerializeToString(&bytes))
      insert(*files, keyOf(reply.id), bytes);
}

void TileStore::Close() {
  const std::lock_guard writing(writeLock_);
  const std::lock_guard lock(lock_);
  isClosed_ = true;
}

}  // namespace Qz::Onboard
