/*
 * Maps view handles to canvases and lets views of one configuration share a tile cache. A deleted
 * canvas goes to the graveyard and a cache without a configuration to a queue; both wait there for
 * Prune on the drawing thread. The mutex covers the two maps.
 */
#include "renderer/engine/QzMapViews.h"

#include "renderer/canvas/QzMapTopics.h"
#include "renderer/engine/QzMapHandles.h"
#include "renderer/loading/QzMapTileCache.h"
#include "renderer/routes/QzMapTileRouteProxy.h"

QzMapViews::QzMapViews(QzMapCanvasServices services, QzMapTileFactory tileFactory)
    : services_(std::move(services)), tileFactory_(std::move(tileFactory)) {}

QzMapViews::~QzMapViews() {
  views_.clear();
  for (const auto& [conf, cache] : std::exchange(tileCaches_, {})) orphanedCaches_.push(cache);
  Prune();
}

const QzMapViews::View* QzMapViews::Create(const IQzMapEngine::ConfPtr& conf,
                                           const QzMapCanvas::Viewport& viewport,
                                           float dotsPerInch) {
  auto canvas = std::make_shared<QzMapCanvas>(services_, conf->settings, TileCacheOf(conf),
                                              viewport, dotsPerInch);
  const View* view = CreateViewId();
  // TileCacheOf takes this same mutex, which is not recursive, so it must have returned before the
  // lock is taken here.
  const std::lock_guard lock(mutex_);
  views_.emplace(view, Entry{std::move(canvas), conf});
  return view;
}

QzMapViews::TileCachePtr QzMapViews::TileCacheOf(const IQzMapEngine::ConfPtr& conf) {
  const std::lock_guard lock(mutex_);
  // A new configuration gets a null entry, filled under the same lock, so two threads cannot make
  // two caches for it.
  TileCachePtr& cache = tileCaches_[conf];
  if (!cache)
    cache = std::make_shared<QzMapTileCache>(
        tileFactory_, graveyard_, conf->settings,
        std::make_shared<QzMapTileRouteProxy>(conf->settings, services_.baseTileSize));
  return cache;
}

bool QzMapViews::Delete(const View* view) {
  const std::lock_guard lock(mutex_);
  const auto found = views_.find(view);
  if (found == views_.end()) return false;
  found->second.canvas->Close();
  graveyard_->Insert(found->second.canvas);
  // Must come before the sweep below: the entry holds the configuration, which could not expire
  // otherwise. If another view or a caller still holds it, the cache stays until a later Delete.
  views_.erase(found);
  std::erase_if(tileCaches_, [&](const auto& entry) {
    const bool orphaned = entry.first.expired();
    if (orphaned) orphanedCaches_.push(entry.second);
    return orphaned;
  });
  return true;
}

// Orphaned caches are emptied first, so that the graveyard is pruned after they have buried their
// tiles.
void QzMapViews::Prune() {
  while (const auto cache = orphanedCaches_.pop()) (*cache)->BuryTiles();
  graveyard_->Prune();
}

QzMapViews::CanvasPtr QzMapViews::Find(const View* view) const {
  const std::lock_guard lock(mutex_);
  const auto found = views_.find(view);
  return found != views_.end() ? found->second.canvas : nullptr;
}

QzMapViews::CanvasPtr QzMapViews::ViewIdToCanvas(const View* view) const {
  CanvasPtr canvas = Find(view);
  if (!canvas)
    QZ_LOG(Qz::engine::meTopic(), Error)
        << "QzMapEngine::ViewIdToCanvas(" << static_cast<const void*>(view) << "): no such view";
  return canvas;
}

std::vector<std::pair<const QzMapViews::View*, QzMapViews::CanvasPtr>> QzMapViews::All() const {
  std::vector<std::pair<const View*, CanvasPtr>> all;
  const std::lock_guard lock(mutex_);
  all.reserve(views_.size());
  // Handles count up from 1, so until the 32-bit counter wraps, the map's order is that of
  // creation.
  for (const auto& [view, entry] : views_) all.emplace_back(view, entry.canvas);
  return all;
}
