#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/canvas/QzMapCanvas.h"
#include "renderer/engine/IQzMapEngine.h"
#include "renderer/loading/QzMapTileFactory.h"

// An engine's canvases under their handles, and a tile cache for each configuration. Any thread may
// call it but for Prune. Canvases are used outside its lock, so a deleted one may finish the frame
// that it is in; it always ends on the drawing thread.
class QzMapViews {
 public:
  using View = IQzMapEngine::View;
  using CanvasPtr = std::shared_ptr<QzMapCanvas>;

  QzMapViews(QzMapCanvasServices services, QzMapTileFactory tileFactory);
  ~QzMapViews();

  const View* Create(const IQzMapEngine::ConfPtr& conf, const QzMapCanvas::Viewport& viewport,
                     float dotsPerInch);
  bool Delete(const View* view);
  // On the drawing thread: ends the canvases and tiles that nobody needs any more.
  void Prune();

  // Null for an unknown view; the second logs that.
  CanvasPtr Find(const View* view) const;
  CanvasPtr ViewIdToCanvas(const View* view) const;
  // The oldest first.
  std::vector<std::pair<const View*, CanvasPtr>> All() const;

 private:
  struct Entry {
    CanvasPtr canvas;
    IQzMapEngine::ConfPtr conf;  // keeps its tile cache
  };
  using TileCachePtr = std::shared_ptr<QzMapTileCache>;

  const View* CreateViewId() { return reinterpret_cast<const View*>(uintptr_t(++lastId_)); }
  TileCachePtr TileCacheOf(const IQzMapEngine::ConfPtr& conf);

  const QzMapCanvasServices services_;
  const QzMapTileFactory tileFactory_;
  const std::shared_ptr<QzMapGraveyard> graveyard_ = std::make_shared<QzMapGraveyard>();
  QzThreadSafeQueue<TileCachePtr> orphanedCaches_;
  std::atomic<uint32_t> lastId_ = 0;

  mutable std::mutex mutex_;  // guards what follows
  // By the handle, since the tiles themselves hold the settings.
  std::map<std::weak_ptr<IQzMapEngine::Conf>, TileCachePtr, std::owner_less<>> tileCaches_;
  std::map<const View*, Entry> views_;
};
