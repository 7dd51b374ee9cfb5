/*
 * Holds tiles by coordinate, makes those that are missing through the factory and passes those
 * that leave to the graveyard. PruneTiles works in two stages: it first drops empty tiles that no
 * registered tree wants, then DropOldest removes others by age while a capacity is exceeded.
 * Before a tile is dropped, the factory's Return cancels its requests, as Remove alone does not.
 */
#include "renderer/loading/QzMapTileCache.h"

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

const Qz::Foundation::Topic topic("CachePruning");

// The ages of tiles that have none: they go before all that were drawn.
constexpr uint64_t unwantedAge = UINT64_MAX;
constexpr uint64_t timedOutAge = UINT64_MAX - 1;

// Nothing for a tile that must stay.
std::optional<uint64_t> ageOf(const QzMapTile& tile, const QzMapTileCache::Limits& limits,
                              uint64_t frame) {
  // The limit itself still protects a tile: with minFrames 10, one drawn 10 frames ago stays and
  // one drawn 11 frames ago may go.
  if (const auto age = tile.FramesSinceRendered(frame))
    return *age > limits.minFrames ? age : std::nullopt;
  if (tile.FramesSinceCreated(frame) > limits.timeout) return timedOutAge;
  return std::nullopt;
}

bool wants(const QzMapTileQuadTree& tree, const Qz::math::QuadCoord& coord) {
  const auto parent = QzMapTileQuadNode::FindNode(tree, getParent(coord));
  if (!parent) return false;
  const auto node = QzMapTileQuadNode::FindNode(parent, coord, parent->Coord().level);
  // A tile also counts as wanted when its parent is a leaf that skips its own level, even if the
  // tile has no node or mark.
  return (node && node->IsMarkedVisible() == QzMapTileQuadNode::eVisible) ||
         (parent->SkipsLevel() && parent->IsLeaf());
}

}  // namespace

struct QzMapTileCache::Candidate {
  // The oldest first.
  bool operator<(const Candidate& other) const {
    return age != other.age ? age > other.age : coord < other.coord;
  }

  uint64_t age;
  QuadCoord coord;
};

QzMapTileCache::QzMapTileCache(QzMapTileFactory factory, std::shared_ptr<QzMapGraveyard> graveyard,
                               const std::shared_ptr<QzMapConf>& conf,
                               std::shared_ptr<QzMapTileRouteProxy> routeProxy)
    : factory_(std::move(factory)),
      graveyard_(std::move(graveyard)),
      conf_(conf),
      routeProxy_(std::move(routeProxy)) {}

const QzMapTilePtr& QzMapTileCache::Get(const QuadCoord& coord) const {
  // A static null pointer lets a miss return a reference too. A reference to a tile that was found
  // lasts only until its map entry is removed.
  static constinit const QzMapTilePtr none;
  const auto found = tiles_.find(coord);
  return found == tiles_.end() ? none : found->second;
}

std::pair<QzMapTilePtr, bool> QzMapTileCache::GetAndLoad(
    uint64_t frame, const QuadCoord& coord, const std::shared_ptr<QzMapStyleParamsFactory>& styles,
    ViewShowConfigMask mask) {
  // A tile that exists is returned as it is: the styles and the mask matter only when one is made.
  // A failure is not stored, so the next call tries again.
  if (const QzMapTilePtr& tile = Get(coord)) return {tile, false};
  const auto conf = conf_.lock();
  const QzMapTilePtr tile =
      conf ? factory_.Create(coord, conf, styles, routeProxy_, mask) : nullptr;
  if (!tile) return {nullptr, false};
  tile->SetFrameCreated(frame);
  tiles_.emplace(coord, tile);
  return {tile, true};
}

void QzMapTileCache::Remove(const QuadCoord& coord) {
  if (const auto entry = tiles_.extract(coord)) graveyard_->Insert(entry.mapped());
}

void QzMapTileCache::BuryTiles() {
  // The map is emptied before the loop, which runs over the old contents.
  for (const auto& [coord, tile] : std::exchange(tiles_, {})) {
    factory_.Return(tile);
    graveyard_->Insert(tile);
  }
}

uint32_t QzMapTileCache::BytesTotal() const {
  uint32_t bytes = 0;
  for (const auto& [coord, tile] : tiles_) bytes += tile->SizeInBytes();
  return bytes;
}

void QzMapTileCache::AddTree(const QzMapTileQuadTree& tree) {
  std::erase_if(trees_, [&](const auto& held) { return held.expired() || held.lock() == tree; });
  trees_.push_back(tree);
}

bool QzMapTileCache::IsWanted(const QuadCoord& coord) const {
  return std::ranges::any_of(trees_, [&](const auto& tree) { return wants(tree.lock(), coord); });
}

void QzMapTileCache::PruneTiles(const Limits& limits, uint64_t frame) {
  uint64_t bytes = 0;
  std::vector<Candidate> unwanted;
  for (const auto& [coord, tile] : tiles_) {
    const uint32_t size = tile->SizeInBytes();
    bytes += size;
    if (size != 0 || IsWanted(coord)) continue;
    factory_.Return(tile);
    // Only noted here, since removing an entry would break the loop over the map.
    unwanted.push_back({unwantedAge, coord});
  }
  // At speed 0 no tile leaves, though the unwanted ones have had their requests cancelled.
  // Otherwise all of these go, whatever the speed; they counted 0 bytes, so the total still holds.
  if (limits.pruningSpeed == 0) return;
  for (const Candidate& candidate : unwanted) Drop(candidate, frame);
  DropOldest(limits, frame, bytes);
}

void QzMapTileCache::DropOldest(const Limits& limits, uint64_t frame, uint64_t bytes) {
  const auto isOverCapacity = [&] {
    return bytes > limits.capacityBytes || TilesTotal() > limits.capacityTiles;
  };
  if (!isOverCapacity()) return;

  std::vector<Candidate> candidates;
  candidates.reserve(tiles_.size());
  for (const auto& [coord, tile] : tiles_) {
    if (const auto age = ageOf(*tile, limits, frame)) candidates.push_back({*age, coord});
  }
  // Only as many as may go are put in order. With room for 100 tiles, 103 held and a speed of 2,
  // the two oldest candidates go and the rest wait for another pass.
  const auto last = candidates.begin() + std::min<size_t>(limits.pruningSpeed, candidates.size());
  std::partial_sort(candidates.begin(), last, candidates.end());
  for (auto oldest = candidates.begin(); oldest != last && isOverCapacity(); ++oldest) {
    const QzMapTilePtr& tile = Get(oldest->coord);
    // The minimum keeps the unsigned total from wrapping if the tile is larger now than when it
    // was counted.
    bytes -= std::min<uint64_t>(bytes, uint32_t(tile->SizeInBytes()));
    // Must come before Drop, which removes the map entry that this reference points into.
    factory_.Return(tile);
    Drop(*oldest, frame);
  }
}

void QzMapTileCache::Drop(const Candidate& candidate, uint64_t frame) {
  Remove(candidate.coord);
  QZ_LOG(topic, Info) << "Deleting tile:" << candidate.coord << " SinceRendered:" << candidate.age
                      << " Frame:" << frame;
}
