/*
 * Fetches buildings for map tiles in two stages. An index, loaded once per base address, tells
 * which buildings a tile shows and in which block file each lies; the blocks are then requested
 * and shared by the tiles that wait for them. RequestTile looks the tile up, hands it its
 * references and calls RequestBlock for those not yet built. When a block arrives, it builds the
 * models it holds into each waiting tile. A tile that comes before the index is ready fails and
 * must be requested again.
 */
#include "providers/QzGenericLandmarkProxy.h"

#include <algorithm>
#include <atomic>
#include <map>

#include "providers/QzBuildingModel.pb.h"
#include "providers/resources/ServerSettings.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/proxies/QzMapResourceData.h"

namespace {

using namespace QzBuildingModelProto;
namespace ServerSettings = Qz::Maps::ServerSettings;

constexpr int indexPriority = 10;
// build reads the position from floats 0 to 2 and the last pair from 6 and 7; 3 to 5 are skipped.
constexpr int floatsOfVertex = 8;

// zoom, x and y name a block file, and index is the place of the model in it.
struct Reference {
  int zoom = 0, x = 0, y = 0, index = 0;

  static Reference Of(QzMapLandmarkData& tile, int number) {
    Reference reference;
    tile.RetrieveLandmarkRef(number, reference.zoom, reference.x, reference.y, reference.index);
    return reference;
  }

  // Packs the four numbers into one id: x from bit 39, y from bit 15, zoom from bit 9, index
  // below. Ids stay distinct while index is under 512, zoom under 64 and y under 2^24. With x 1, y
  // 2, zoom 3 and index 4 the id is 549755880964. The cast comes before the shift, as an int has
  // too few bits for it.
  int64_t LandmarkId() const {
    const auto at = [](int value, int bit) { return static_cast<uint64_t>(value) << bit; };
    return static_cast<int64_t>(at(x, 39) + at(y, 15) + at(zoom, 9) + at(index, 0));
  }
};

// Holds the tile's lock for a scope, so that early returns release it too. A copy would unlock
// twice.
class TileLock {
 public:
  explicit TileLock(QzMapLandmarkData& tile) : tile_(tile) { tile_.MutexLock(); }
  ~TileLock() { tile_.MutexUnlock(); }
  TileLock(const TileLock&) = delete;

 private:
  QzMapLandmarkData& tile_;
};

// Another tile may have built it.
bool handOverIfBuilt(QzMapLandmarkData& tile, const Reference& reference) {
  if (!tile.IsLandmarksExist(reference.LandmarkId())) return false;
  tile.SetRequestResult(eQzMapRequestResult_Complete);
  return true;
}

// The caller holds the tile's lock. All checks come before NewLandmarks, so a model that is
// refused leaves nothing half built in the tile.
eQzMapRequestResult build(const BuildingBlock& block, const Reference& reference,
                          QzMapLandmarkData& tile) {
  if (reference.index < 0 || reference.index >= block.models_size())
    return eQzMapRequestResult_Fail;
  const BuildingModel& model = block.models(reference.index);
  if (!model.has_lat() || !model.has_lon() || model.vertices().empty() || !model.has_texture())
    return eQzMapRequestResult_Fail;
  tile.NewLandmarks(reference.LandmarkId());
  tile.NewModel("", model.lat(), model.lon(), 0, "");
  // Floats left over at the end are ignored: 20 of them give two vertices.
  for (int first = 0; first + floatsOfVertex <= model.vertices_size(); first += floatsOfVertex) {
    const float* const v = model.vertices().data() + first;
    tile.AddVertex(v[0], v[1], v[2], v[6], v[7]);
  }
  const auto texture = QzMapResource::CopyOf(model.texture());
  tile.AddTexture(texture.data, texture.size);
  return eQzMapRequestResult_Complete;
}

// A failed request keeps its own result; a completed one turns into a failure when it is empty or
// can't be read.
eQzMapRequestResult parse(const QzMapResource& bytes, eQzMapRequestResult result,
                          google::protobuf::MessageLite& message) {
  if (result != eQzMapRequestResult_Complete) return result;
  const bool isRead =
      bytes.size > 0 && message.ParseFromArray(bytes.data.get(), static_cast<int>(bytes.size));
  return isRead ? result : eQzMapRequestResult_Fail;
}

}  // namespace

class QzMapLandmarkIndexData : public QzMapResourceData {
 public:
  using QzMapResourceData::QzMapResourceData;

  bool ReadyAndCompleted() const { return state_ == State::Complete; }
  bool HasCompletedButFailed() const { return state_ == State::Failed; }

  void SetRequestResult(eQzMapRequestResult result) override {
    result = parse(GetResource(), result, index_);
    // xy holds two numbers for each tree, and what has no partner is left out: five numbers serve
    // two trees at most. The roots point into index_, which must not change afterwards.
    for (int tree = 0; tree < std::min(index_.quadtrees_size(), index_.xy_size() / 2); ++tree)
      roots_[{index_.xy(2 * tree), index_.xy(2 * tree + 1)}] = &index_.quadtrees(tree);
    // Set only now, because RequestTile reads the index without a lock as soon as it sees
    // Complete.
    state_ = result == eQzMapRequestResult_Complete ? State::Complete : State::Failed;
    QzMapResourceData::SetRequestResult(result);
  }

  // Hands the tile its references, and gives them.
  std::vector<Reference> BuildLandmarkRefs(QzMapLandmarkData& tile, int level, uint32_t x,
                                           uint32_t y) const {
    const BuildingQuadTree* const node = Find(level, x, y);
    if (!node || node->buildingrefs().empty()) return {};
    // A reference that lacks one of its four fields is dropped. If none is left, the caller
    // reports the tile as not found.
    std::vector<Reference> references;
    for (const BuildingBlockRef& ref : node->buildingrefs())
      if (ref.has_zoom() && ref.has_x() && ref.has_y() && ref.has_index())
        references.push_back({static_cast<int>(ref.zoom()), static_cast<int>(ref.x()),
                              static_cast<int>(ref.y()), static_cast<int>(ref.index())});
    const TileLock lock(tile);
    tile.NewLandmarkRefs();
    for (const Reference& ref : references) tile.SetLandmarkRef(ref.zoom, ref.x, ref.y, ref.index);
    tile.FinishLandmarkRefs();
    return references;
  }

 private:
  enum class State { Loading, Complete, Failed };

  // Shifts x and y up to the level of the roots, then goes down one bit at a time from the
  // highest. Two levels below the roots, tile (5, 6) starts at root (1, 1) and takes child01, then
  // child10. A level above the roots gives null.
  const BuildingQuadTree* Find(int level, uint32_t x, uint32_t y) const {
    const int64_t depth = level - int64_t{index_.zoom()};
    if (depth < 0) return nullptr;
    const auto root = roots_.find({x >> depth, y >> depth});
    if (root == roots_.end()) return nullptr;
    // A child that is absent reads as a tile without anything.
    const BuildingQuadTree* node = root->second;
    for (int64_t bit = depth - 1; bit >= 0; --bit) {
      const BuildingQuadTree* const children[2][2] = {{&node->child00(), &node->child01()},
                                                      {&node->child10(), &node->child11()}};
      node = children[x >> bit & 1][y >> bit & 1];
    }
    return node;
  }

  std::atomic<State> state_ = State::Loading;  // set after what follows
  BuildingQuadTrees index_;
  std::map<std::pair<uint32_t, uint32_t>, const BuildingQuadTree*> roots_;
};

class QzMapLandmarkBlockData : public QzMapResourceData {
 public:
  QzMapLandmarkBlockData(std::string url, int zoom, int x, int y)
      : QzMapResourceData(std::move(url)), zoom_(zoom), x_(x), y_(y) {}

  // A tile that comes late is served at once.
  void AddData(const std::shared_ptr<QzMapLandmarkData>& tile) {
    // The same lock covers the test and the list, so a tile can't slip in between the arrival of
    // the result and the serving of those that wait.
    const std::lock_guard lock(mutex_);
    if (result_)
      Serve(*tile);
    else if (std::ranges::find(waiting_, tile) == waiting_.end())
      waiting_.push_back(tile);
  }

  void SetRequestResult(eQzMapRequestResult result) override {
    const std::lock_guard lock(mutex_);
    // Stored before the loop, since Serve reads it. The exchange empties the list, so the block no
    // longer keeps the tiles alive.
    result_ = parse(GetResource(), result, block_);
    for (const auto& tile : std::exchange(waiting_, {})) Serve(*tile);
    QzMapResourceData::SetRequestResult(*result_);
  }

 private:
  // Called with mutex_ held; it then takes the tile's lock. Code that holds a tile's lock must
  // therefore not call AddData.
  void Serve(QzMapLandmarkData& tile) const {
    const TileLock lock(tile);
    if (result_ != eQzMapRequestResult_Complete) return tile.SetRequestResult(*result_);
    for (int number = 0, count = tile.LandmarkRefSize(); number < count; ++number) {
      const auto reference = Reference::Of(tile, number);
      // A tile may draw on several blocks, and each block builds only its own references.
      if (reference.zoom != zoom_ || reference.x != x_ || reference.y != y_) continue;
      if (!handOverIfBuilt(tile, reference)) tile.SetRequestResult(build(block_, reference, tile));
    }
  }

  const int zoom_, x_, y_;
  std::mutex mutex_;  // guards what follows; before a tile's lock
  std::vector<std::shared_ptr<QzMapLandmarkData>> waiting_;
  std::optional<eQzMapRequestResult> result_;
  BuildingBlock block_;
};

QzGenericLandmarkProxy::QzGenericLandmarkProxy(IQzMapResourceProxyPtr resources)
    : resources_(std::move(resources)), baseUrl_(ServerSettings::read(ServerSettings::landmarks)) {}

void QzGenericLandmarkProxy::SetLandmarkBaseURL(const std::string& url) {
  std::unique_lock lock(mutex_);
  baseUrl_ = url;
  // RequestIndexData locks mutex_ itself, so it has to be free by then.
  lock.unlock();
  RequestIndexData(true);
}

void QzGenericLandmarkProxy::RequestIndexData(bool force) {
  std::unique_lock lock(mutex_);
  // Without force, an index that is loading or complete is kept; only an absent or failed one is
  // requested.
  if (!resources_ || (!force && index_ && !index_->HasCompletedButFailed())) return;
  const auto index = baseUrl_.empty()
                         ? nullptr
                         : std::make_shared<QzMapLandmarkIndexData>(baseUrl_ + "/buildingConfig");
  // Swapped under the lock, so two threads can't cancel the same index. The calls to resources_
  // follow after the unlock. With an empty address the old index goes and none replaces it.
  const auto old = std::exchange(index_, index);
  lock.unlock();
  if (old) resources_->CancelRequest(old);
  if (index) resources_->RequestResource(index, indexPriority);
}

void QzGenericLandmarkProxy::RequestTile(const std::shared_ptr<QzMapLandmarkData>& tile) {
  if (!tile) return;
  std::unique_lock lock(mutex_);
  // This copy keeps the index alive during the lookup, even if a new address replaces it
  // meanwhile.
  const auto index = index_;
  const bool hasServer = resources_ && !baseUrl_.empty();
  lock.unlock();
  if (!hasServer) return tile->SetRequestResult(eQzMapRequestResult_NotFound);

  const QzMapTileId id = tile->GetTileId();
  if (!index || !index->ReadyAndCompleted() || !id.GetZoom()) {
    tile->SetRequestResult(eQzMapRequestResult_Fail);
    return RequestIndexData(false);
  }
  // The tile's zoom counts the other way from the level of the index: zoom 0 is the finest level.
  const int level = ServerSettings::finestLevel - static_cast<int>(*id.GetZoom());
  const auto references = index->BuildLandmarkRefs(*tile, level, id.IndexX(), id.IndexY());
  if (references.empty()) tile->SetRequestResult(eQzMapRequestResult_NotFound);
  for (const Reference& reference : references) {
    // The lock ends with this statement, before RequestBlock, which takes the block's lock first
    // and then the tile's.
    if (const TileLock tileLock(*tile); handOverIfBuilt(*tile, reference)) continue;
    RequestBlock(reference.zoom, reference.x, reference.y, tile);
  }
}

// Needs resources_ to be set, which RequestTile has checked. In the address y comes before x.
void QzGenericLandmarkProxy::RequestBlock(int zoom, int x, int y,
                                          const std::shared_ptr<QzMapLandmarkData>& tile) {
  std::unique_lock lock(mutex_);
  const std::string url = baseUrl_ + "/block/" + std::to_string(zoom) + "/" + std::to_string(y) +
                          "/" + std::to_string(x) + ".bin";
  // Lookup and insertion share one lock, so two threads asking for the same address get one block.
  const auto live = liveBlocks_.find(url);
  const auto block = live ? live : std::make_shared<QzMapLandmarkBlockData>(url, zoom, x, y);
  if (!live) liveBlocks_.insert(url, block);
  lock.unlock();
  // The tile joins before the request goes out, so even an immediate answer finds it waiting. Only
  // the call that made the block requests it.
  block->AddData(tile);
  if (!live) resources_->RequestResource(block, 0);
}
