/*
 * Carries a tile request from the renderer to the bus and its answer back to a decoder. A request
 * waits in pending_ under its zoom and id; a response moves all that wait for the tile into jobs_,
 * from which a worker takes one at a time, and an error fails them instead. One mutex guards both
 * containers, and decoding and failing happen outside it.
 */
#include "mapview/tiles/SharedThreadMapAdapter.h"

#include "foundation/util/TaggedLog.h"

namespace Qz::Maps {
namespace {

using namespace Events::Internal;

constexpr Common::TaggedLog log{"SharedThreadMapAdapter"};

std::pair<int, long long> keyOf(const VectorMapTileRequest& request) {
  const QzMapDataTileId id = request.GetTileId();
  return {static_cast<int>(id.Zoom()), static_cast<long long>(id.GlobalID())};
}

}  // namespace

void SharedThreadMapAdapter::LogRequest(const char* what, const Key& key) const {
  log(what, ": TileId: ", key.second, " Zoom: ", key.first, " TitleSize: ", tileSize_);
}

void SharedThreadMapAdapter::RequestVectorMapTile(const VectorMapTileRequest& request) {
  const Key key = keyOf(request);
  if (tileSize_ == 0) tileSize_ = request.GetTileId().BaseTileSize();
  LogRequest("RequestVectorMapTile", key);
  const std::lock_guard lock(mutex_);
  pending_[key].push_back(request);
  // Sent under the lock, so that requests and cancellations reach the bus in the order in which
  // pending_ changed.
  broadcast(GetMapTile{{key.second}, key.first});
}

void SharedThreadMapAdapter::CancelVectorMapRequest(const VectorMapTileRequest& request) {
  const Key key = keyOf(request);
  LogRequest("CancelVectorMapRequest", key);
  const std::lock_guard lock(mutex_);
  // The tile may have arrived already, so the request is looked for among the undecoded jobs as
  // well as among those waiting.
  jobs_.remove_if([&](const auto& job) { return job.first == request; });
  if (const auto waiting = pending_.find(key); waiting != pending_.end()) {
    std::erase(waiting->second, request);
    // With two requests waiting, the first cancellation stops here and only the second tells the
    // sources.
    if (!waiting->second.empty()) return;  // others want the tile
    pending_.erase(waiting);
  }
  broadcast(CancelMapTile{{key.second}, key.first});
}

void SharedThreadMapAdapter::CancelAllRequest(const Pending& pending) const {
  log("CancelAllRequest()");
  std::map<int, std::vector<long long>> idsByZoom;
  for (const auto& [key, requests] : pending) idsByZoom[key.first].push_back(key.second);
  for (const auto& [zoom, ids] : idsByZoom) broadcast(CancelMapTile{ids, zoom});
}

void SharedThreadMapAdapter::handle(const MapTileResponse& response) {
  for (const TileData& tile : response.tiles) {
    const Key key(response.zoom, tile.tileId);
    LogRequest("Qz::Events::Internal::MapTileResponse", key);
    const std::lock_guard lock(mutex_);
    auto waiting = pending_.extract(key);
    // Nobody waits any more: the tile was cancelled or has been answered before.
    if (!waiting) continue;
    for (VectorMapTileRequest& request : waiting.mapped()) {
      jobs_.emplace_front(std::move(request), tile);
      changed_.notify_one();
    }
  }
}

void SharedThreadMapAdapter::handle(const GetMapTileError& error) {
  for (const long long id : error.request.tileIds) {
    const Key key(error.request.zoom, id);
    LogRequest("Qz::Events::Internal::GetMapTileError", key);
    std::unique_lock lock(mutex_);
    const auto waiting = pending_.extract(key);
    // Unlocked before the results are set, since a request's reaction may call back into this
    // adapter.
    lock.unlock();
    if (!waiting) continue;
    for (const VectorMapTileRequest& request : waiting.mapped())
      request.SetRequestResult(eQzMapRequestResult_Fail);
  }
}

void SharedThreadMapAdapter::ThreadDataBuild(unsigned shift) {
  while (true) {
    Jobs job;
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return shift_ != shift || !jobs_.empty(); });
    if (shift_ != shift) return;
    // Splicing moves the list node itself, so nothing is copied under the lock.
    job.splice(job.end(), jobs_, jobs_.begin());
    lock.unlock();
    job.front().first.Decode(job.front().second);
  }
}

void SharedThreadMapAdapter::StartDataBuild() {
  const std::lock_guard lock(mutex_);
  ++users_;
  // Later starts find the workers complete and add none. Each thread holds a shared pointer to the
  // adapter, which therefore outlives it.
  while (workers_.size() < workerCount_)
    workers_.emplace_back(&SharedThreadMapAdapter::ThreadDataBuild, shared_from_this(), shift_);
}

void SharedThreadMapAdapter::StopDataBuild() {
  std::unique_lock lock(mutex_);
  if (--users_ > 0) return;
  // A number rather than a flag: workers started with 0 end once it is 1, even if a new start has
  // already made workers that carry 1.
  ++shift_;
  changed_.notify_all();
  const Pending pending = std::exchange(pending_, {});
  const Jobs jobs = std::exchange(jobs_, {});
  // Taken out so that the next start makes new threads. The lock is released before joining,
  // because workers need it to wake and end; a worker that gets here itself is detached, as a
  // thread can't join itself.
  std::vector<std::thread> workers = std::exchange(workers_, {});
  CancelAllRequest(pending);
  lock.unlock();
  // A decoded request may have been the last to hold the proxy.
  for (std::thread& worker : workers)
    worker.get_id() == std::this_thread::get_id() ? worker.detach() : worker.join();
}

}  // namespace Qz::Maps
