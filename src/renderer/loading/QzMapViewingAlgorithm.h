#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "renderer/loading/QzMapTileCache.h"
#include "renderer/loading/ViewBehaviorConfig.h"
#include "renderer/tiles/QzMapRenderSet.h"

class QzMapAnnotationParams;
class QzMapCameraManager;

// How the tiles that a frame asked for stand.
struct QzMapRequested {
  uint32_t created = 0;
  bool vectorComplete = true;
  bool trafficComplete = true;

  QzMapRequested operator+(const QzMapRequested& other) const {
    return {created + other.created, vectorComplete && other.vectorComplete,
            trafficComplete && other.trafficComplete};
  }
};

// Decides, frame by frame, which tiles one view asks for, draws and keeps. It belongs to the
// drawing thread.
class QzMapViewingAlgorithm {
 public:
  using QuadCoord = Qz::math::QuadCoord;
  using TilePtr = std::shared_ptr<QzMapTile>;

  QzMapViewingAlgorithm(QzMapTileCachePtr cache, const std::shared_ptr<QzMapConf>& conf,
                        uint32_t tileSize);

  // The test tells whether a name of a tile is on the screen.
  void SetNameTest(std::function<bool(const QuadCoord&)> showsNamesOf) {
    showsNamesOf_ = std::move(showsNamesOf);
  }

  // Marks what the cameras see, asks for it, and makes a render set for each of the listed criteria
  // and one for the labels, which follows the first. Frame numbers never decrease.
  void InitForFrame(const std::shared_ptr<QzMapCameraManager>& cameras,
                    const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                    eQzMapLoadedCriteria loaded, const std::vector<eQzMapLoadedCriteria>& criteria,
                    ViewShowConfigMask mask, const ViewBehaviorConfig& behavior, uint64_t frame);
  // These two follow it in each frame.
  void PruneTree();
  void BuildText() { cache_->TileFactory().BuildText(); }

  // What the last frame found.
  const QzMapRenderSetMap& GetRenderSetMap() const { return renderSets_; }
  bool HasOptimalTileSet() const { return requested_.vectorComplete; }
  bool HasOptimalTrafficHighlightSet() const { return requested_.trafficComplete; }
  uint32_t GetZoomLevel() const { return maxZoom_ - level_; }
  uint32_t TilesTotal() const { return cache_->TilesTotal(); }
  uint32_t BytesTotal() const { return cache_->BytesTotal(); }
  // Null where none is drawn; at a point, the finest.
  TilePtr RenderableTileAtQC(eQzMapLoadedCriteria criteria, const QuadCoord& coord) const;
  TilePtr RenderableTileAtPoint(eQzMapLoadedCriteria criteria,
                                const Qz::math::Point3d& point) const;
  QzMapTileQuadTree FindNode(const QuadCoord& coord) const;
  bool IsVisible(const QuadCoord& coord) const;

  // These reach the tiles of all views that share the cache.
  void VisitTiles(const std::function<void(const TilePtr&)>& visit) const;
  void Clear();
  // The mask of the next frame decides what is asked for.
  void ReloadTileData(eTileDataType kind, ViewShowConfigMask mask = 0);
  void ReloadTraffic(ViewShowConfigMask mask = 0);
  void ReloadTileRoute(ViewShowConfigMask mask = 0) { ReloadTileData(eTileDataType_Route, mask); }
  // No layers stand for all.
  void ReloadAnnotations(const std::set<eQzMapLayer>& layers);
  void EnableAnnotationLayer(eQzMapLayer layer);
  void DisableAnnotationLayer(eQzMapLayer layer);
  void ClearAnnotationLayer(eQzMapLayer layer);

  // These reach the tiles of this view's tree.
  void ClearLabelData();
  void UpdateTileTextureState(const std::map<uint64_t, QzMapAnnotationParams>& params);

 private:
  struct Demand;

  void NoteMotion(const QzMapCameraManager& cameras);
  void MarkVisible(const QzMapCameraManager& cameras, const ViewBehaviorConfig& behavior,
                   bool terrain);
  QzMapRequested RequestTiles(QzMapTileQuadNode& node, const Demand& demand);
  QzMapRequested RequestTile(QzMapTileQuadNode& node, const Demand& demand);
  void AddToRenderSet(const QzMapCameraManager& cameras, eQzMapLoadedCriteria criteria,
                      bool oneLevel);
  void LogScene(eQzMapLoadedCriteria criteria);
  void UpdateLabels(const QzMapCamera& camera, eQzMapLoadedCriteria source,
                    const ViewBehaviorConfig& behavior);
  void KeepShownNames(const QzMapRenderSet& before);
  // Gives the zoom that flat labels are to have.
  float FollowZoomWithLabels(float zoom, const ViewBehaviorConfig& behavior);
  void CheckFlatLabelData(float zoom, bool force);
  void CancelIfRequested(const TilePtr& tile, eTileDataType kind) const;
  void PruneBranches(QzMapTileQuadNode& node);
  void VisitTree(const std::function<void(QzMapTile&)>& visit) const;

  const QzMapTileCachePtr cache_;
  const uint32_t tileSize_;
  const uint32_t maxZoom_;
  const bool skipEvenLevels_;
  const QzMapParam<double> pruningSpeed_, capacityBytes_, capacityTiles_, timeout_, minFrames_;

  std::function<bool(const QuadCoord&)> showsNamesOf_;

  const QzMapTileQuadTree root_ = std::make_shared<QzMapTileQuadNode>();
  QzMapRenderSetMap renderSets_;
  QzMapRequested requested_{0, false, false};
  uint32_t level_ = 0;  // the finest that is drawn
  bool markedOneLevel_ = false;

  uint64_t frame_ = 0;
  uint64_t zoomChangeFrame_ = 0;
  uint64_t animationFrame_ = 0;
  uint64_t stableFrames_ = 0;  // since the zoom changed
  bool zoomChanged_ = false;
  float lastZoom_ = 0;
  std::optional<float> labelZoom_;
  uint64_t labelDriftFrames_ = 0;  // for which the zoom has been far from that of the labels

  // These figures are logged when they change.
  struct {
    std::pair<uint32_t, uint32_t> levels;
    std::map<eQzMapLoadedCriteria, size_t> setSizes;
    size_t tiles = 0;
    size_t objects = 0;
  } logged_;
};
