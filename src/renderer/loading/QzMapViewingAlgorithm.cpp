#include "renderer/loading/QzMapViewingAlgorithm.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/log/TopicLog.h"
#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/config/QzEnumToString.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/loading/QzMapRenderSetBuilder.h"
#include "renderer/loading/QzMapTileMarker.h"
#include "renderer/styles/QzMapAnnotationParams.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

using Node = QzMapTileQuadNode;

const Qz::Foundation::Topic topic("QzMapViewingAlgorithm");
const Qz::Foundation::Topic wrappingTopic("QzMapCameraWrapping");
const Qz::Foundation::Topic sceneTopic("QzMapViewingAlgorithmDebugVisibleXQzMapCanvas");

// For so many frames after the camera has moved, other levels stand in for missing tiles.
constexpr uint64_t substitutionFrames = 200;
// The coarsest zoom at which a tile is looked for under a point.
constexpr uint32_t coarsestSearchedZoom = 15;

uint32_t whole(const QzMapParam<double>& setting) { return QzMapTruncate<uint32_t>(*setting); }

// Heights and our own raster roads have no criterion to themselves: only the mask asks for them.
bool lacksPictures(const QzMapTile& tile, ViewShowConfigMask mask) {
  const auto isDue = [&](eTileDataType kind) {
    return QzMapTile::DataRequiresLoad(tile.GetTileDataState(kind));
  };
  return (ShowTerrain(mask) && isDue(eTileDataType_Terrain)) ||
         (mask & (eShow_QzRasterRoad | eShow_TerrainQzRasterRoad) &&
          isDue(eTileDataType_QzRasterRoad));
}

// Remembers the value, and tells whether it is new.
template <class T>
bool changed(T& last, const T& value) {
  return std::exchange(last, value) != value;
}

}  // namespace

// What a frame asks of its tiles.
struct QzMapViewingAlgorithm::Demand {
  const std::shared_ptr<QzMapStyleParamsFactory>& styles;
  eQzMapLoadedCriteria loaded;
  ViewShowConfigMask mask;
  bool parentsToo;
};

QzMapViewingAlgorithm::QzMapViewingAlgorithm(QzMapTileCachePtr cache, const QzMapConfPtr& conf,
                                             uint32_t tileSize)
    : cache_(std::move(cache)),
      tileSize_(tileSize),
      maxZoom_(QzMapTileId::GetMaxZoom(tileSize)),
      skipEvenLevels_(*conf->GetParam<bool>("view.odd_zoom_levels_only")),
      pruningSpeed_(conf->GetParam<double>("view.cache.pruning_speed")),
      capacityBytes_(conf->GetParam<double>("view.cache.capacity_bytes")),
      capacityTiles_(conf->GetParam<double>("view.cache.capacity_tiles")),
      timeout_(conf->GetParam<double>("view.cache.timeout")),
      minFrames_(conf->GetParam<double>("view.cache.min_frames")) {}

void QzMapViewingAlgorithm::InitForFrame(const std::shared_ptr<QzMapCameraManager>& cameras,
                                         const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                                         eQzMapLoadedCriteria loaded,
                                         const std::vector<eQzMapLoadedCriteria>& criteria,
                                         ViewShowConfigMask mask,
                                         const ViewBehaviorConfig& behavior, uint64_t frame) {
  assert(!criteria.empty());
  cache_->AddTree(root_);  // not when it is made, which any thread may do
  frame_ = frame;
  NoteMotion(*cameras);
  MarkVisible(*cameras, behavior, loaded & eCriteriaHeightmap);
  requested_ = RequestTiles(*root_, {styles, loaded, mask, *behavior.m_preloadParentTiles});

  std::erase_if(renderSets_, [](const auto& entry) { return entry.first != eCriteriaLabels; });
  for (const eQzMapLoadedCriteria criterion : criteria)
    AddToRenderSet(*cameras, criterion, *behavior.m_disableAutoTileLevelSelection);
  LogScene(criteria.front());
  UpdateLabels(cameras->GetMasterCamera(), criteria.front(), behavior);
}

void QzMapViewingAlgorithm::NoteMotion(const QzMapCameraManager& cameras) {
  if (cameras.IsAnimating()) animationFrame_ = frame_;
  zoomChanged_ = changed(lastZoom_, cameras.GetMasterCamera().GetBiasedZoom());
  if (zoomChanged_) zoomChangeFrame_ = frame_;
  stableFrames_ = zoomChanged_ ? 0 : stableFrames_ + 1;
}

void QzMapViewingAlgorithm::MarkVisible(const QzMapCameraManager& cameras,
                                        const ViewBehaviorConfig& behavior, bool terrain) {
  const bool byZoomAlone = *behavior.m_disableAutoTileLevelSelection;
  const bool followsFlat =
      cameras.RenderingMode2D() && cameras.GetInteractionMode() == eInteractionMode_FollowVehicle;
  markedOneLevel_ =
      byZoomAlone || (!zoomChanged_ && (*behavior.m_oneLevelOnlyParam || followsFlat));

  root_->MarkNotVisible();
  uint32_t count = 0;
  for (const auto visibility : {Node::eCameraVisibility_Master, Node::eCameraVisibility_Slave}) {
    const QzMapCamera& camera = GetUsedCamera(cameras, visibility);
    const QzMapTileMarker marker(camera, visibility, tileSize_, terrain ? cache_.get() : nullptr);
    const uint32_t biased = marker.IdealLevel(*behavior.m_lodBiasParam);
    const uint32_t raw = QzMapTileMarker::RawLevel(maxZoom_, camera.GetBiasedZoom());
    if (changed(logged_.levels, {marker.IdealLevel(), biased})) {
      QZ_LOG(topic, Info) << "ideal zoom level: " << logged_.levels.first << "\t biased: " << biased
                          << "\t raw: " << raw;
    }
    level_ = byZoomAlone ? std::min(raw, maxZoom_) : biased;
    count += markedOneLevel_
                 ? marker.MarkOneLevel(*root_, level_, whole(behavior.m_levelsPastIdealParam))
                 : marker.MarkByDistance(*root_, level_, skipEvenLevels_);
  }
  QZ_LOG(wrappingTopic, Info) << "Camera visible node count: " << count;
}

QzMapRequested QzMapViewingAlgorithm::RequestTiles(Node& node, const Demand& demand) {
  if (node.IsMarkedVisible() != Node::eVisible) return {};
  const bool isLeaf = node.IsLeaf();
  if (isLeaf && !node.SkipsLevel()) return RequestTile(node, demand);

  QzMapRequested sum;
  bool isParentOfLeaf = false;
  for (const QzMapTileQuadTree& branch : node.CreateBranches()) {
    sum = sum + (isLeaf ? RequestTile(*branch, demand) : RequestTiles(*branch, demand));
    isParentOfLeaf |= !isLeaf && branch->IsLeaf();
  }
  return isParentOfLeaf && demand.parentsToo ? sum + RequestTile(node, demand) : sum;
}

QzMapRequested QzMapViewingAlgorithm::RequestTile(Node& node, const Demand& demand) {
  const auto [tile, created] = cache_->GetAndLoad(frame_, node.Coord(), demand.styles, demand.mask);
  if (created) node.MarkLoading();
  if (created || !tile) return {created, false, false};

  const bool timedOut =
      !tile->FramesSinceRendered(frame_) && tile->FramesSinceCreated(frame_) > whole(timeout_);
  if (timedOut) {
    for (int32_t i = 0; i < eTileDataTypeEnd; ++i) {
      if (tile->GetTileDataState(eTileDataType(i)) != QzMapTile::eLoaded)
        tile->SetTileDataState(eTileDataType(i), QzMapTile::eNeedsLoad);
    }
    tile->SetFrameCreated(frame_);
  }
  if (timedOut || tile->RequiresLoad(demand.loaded) || lacksPictures(*tile, demand.mask) ||
      tile->BillboardLabelsNeedBuild()) {
    cache_->TileFactory().Refurbish(tile, demand.mask);
  }
  return {0, tile->IsRenderable(eCriteriaRoadsAndRegions),
          tile->IsTrafficRenderable(demand.loaded)};
}

void QzMapViewingAlgorithm::AddToRenderSet(const QzMapCameraManager& cameras,
                                           eQzMapLoadedCriteria criteria, bool oneLevel) {
  const bool isRaster = CriteriaIsRaster(criteria);
  const bool movedLately =
      frame_ - std::max(zoomChangeFrame_, animationFrame_) < substitutionFrames;
  // Two tiles of terrain, one over the other, would pierce each other.
  const bool isTerrain = !isRaster && (criteria & eCriteriaHeightmap);
  using Gap = QzMapRenderSetBuilder::Gap;
  const Gap gap = markedOneLevel_ ? Gap::StaysOpen
                  : isTerrain     ? Gap::YieldsToParent
                                  : Gap::ShowsParent;
  QzMapRenderSetBuilder builder(*cache_, cameras, criteria, frame_);
  if (oneLevel) {
    builder.AddOneLevel(*root_, maxZoom_);
  } else {
    if (isRaster || movedLately) builder.AddWithSubstitutes(*root_, gap);
    if (isRaster || !movedLately) builder.AddIdeal(*root_);
  }
  QzMapRenderSet set = builder.Release();
  if (changed(logged_.setSizes[criteria], set.size()))
    QZ_LOG(topic, Info) << "criteria " << criteria << " tile render count: " << set.size();
  if (!set.empty()) renderSets_[criteria] = std::make_shared<QzMapRenderSet>(std::move(set));
}

void QzMapViewingAlgorithm::LogScene(eQzMapLoadedCriteria criteria) {
  if (!sceneTopic.IsEnabled(Qz::Foundation::LogLevel_Info)) return;
  size_t tiles = 0, objects = 0;
  if (const auto set = QzMapFindRenderSet(renderSets_, criteria)) {
    tiles = set->size();
    for (const auto& [coord, entry] : *set) objects += entry.first->GetCullObjectCount();
  }
  if (changed(logged_.tiles, tiles)) QZ_LOG(sceneTopic, Info) << "marked count: " << tiles;
  if (changed(logged_.objects, objects))
    QZ_LOG(sceneTopic, Info) << ", \tcull in scene:" << objects;
}

void QzMapViewingAlgorithm::UpdateLabels(const QzMapCamera& camera, eQzMapLoadedCriteria source,
                                         const ViewBehaviorConfig& behavior) {
  const double delay = *behavior.m_flatLabelRebuildFrameDelay;
  const bool settled = double(stableFrames_) >= delay;
  const auto before = QzMapFindRenderSet(renderSets_, eCriteriaLabels);
  if (settled && !zoomChanged_) renderSets_.erase(eCriteriaLabels);
  if (const auto set = QzMapFindRenderSet(renderSets_, source))
    renderSets_.try_emplace(eCriteriaLabels, set);
  if (before && double(stableFrames_) > delay) KeepShownNames(*before);

  const float zoom = FollowZoomWithLabels(camera.GetBiasedZoom(), behavior);
  if (camera.GetDeclination() < float(*behavior.m_switch2d3dDeclination))
    CheckFlatLabelData(zoom, settled);
}

// While the zoom rests, a name stays where it stands until it leaves the view, though other tiles
// may have taken the place of its own.
void QzMapViewingAlgorithm::KeepShownNames(const QzMapRenderSet& before) {
  QzMapRenderSetPtr& labels = renderSets_[eCriteriaLabels];
  QzMapRenderSet kept;
  for (const auto& [coord, entry] : before) {
    if ((!labels || !labels->contains(coord)) && showsNamesOf_ && showsNamesOf_(coord))
      kept.emplace(coord, entry);
  }
  if (kept.empty()) return;
  if (labels) kept.insert(labels->begin(), labels->end());
  labels = std::make_shared<QzMapRenderSet>(std::move(kept));
}

float QzMapViewingAlgorithm::FollowZoomWithLabels(float zoom, const ViewBehaviorConfig& behavior) {
  if (!labelZoom_) labelZoom_ = zoom;
  if (zoomChanged_) return *labelZoom_;
  if (std::floor(*labelZoom_) != std::floor(zoom)) labelZoom_ = zoom;
  if (std::abs(*labelZoom_ - zoom) <= *behavior.m_flatLabelRebuildZoomTolerance) {
    labelDriftFrames_ = 0;
  } else if (double(++labelDriftFrames_) >= *behavior.m_flatLabelRebuildFrameDelay) {
    labelZoom_ = zoom;
  }
  return *labelZoom_;
}

void QzMapViewingAlgorithm::CheckFlatLabelData(float zoom, bool force) {
  for (const auto criteria : {eCriteriaLabels, eCriteriaRoadsAndRegions}) {
    const auto set = QzMapFindRenderSet(renderSets_, criteria);
    if (!set) continue;
    for (const auto& [coord, entry] : *set) {
      const QzMapTilePtr& tile = entry.first;
      if (!tile->TextNeedsBuild(zoom, force)) continue;
      tile->MarkRequestedTextZoomLevel(zoom);
      cache_->TileFactory().RequestTextBuild(tile);
    }
  }
}

void QzMapViewingAlgorithm::PruneTree() {
  PruneBranches(*root_);
  cache_->PruneTiles({.capacityTiles = whole(capacityTiles_),
                      .capacityBytes = whole(capacityBytes_),
                      .minFrames = whole(minFrames_),
                      .timeout = whole(timeout_),
                      .pruningSpeed = whole(pruningSpeed_)},
                     frame_);
}

void QzMapViewingAlgorithm::PruneBranches(Node& node) {
  if (!node.GetBranches().front()) return;  // they come and go together
  const auto holdsData = [&](const QzMapTileQuadTree& branch) {
    const QzMapTilePtr& tile = cache_->Get(branch->Coord());
    return tile && tile->SizeInBytes() != 0;
  };
  if (node.IsMarkedVisible() == Node::eNotVisible && !cache_->Get(node.Coord()) &&
      std::ranges::none_of(node.GetBranches(), holdsData)) {
    return node.RemoveBranches();
  }
  for (const QzMapTileQuadTree& branch : node.GetBranches()) PruneBranches(*branch);
}

QzMapTilePtr QzMapViewingAlgorithm::RenderableTileAtQC(eQzMapLoadedCriteria criteria,
                                                       const QuadCoord& coord) const {
  const auto set = QzMapFindRenderSet(renderSets_, criteria);
  if (!set) return nullptr;
  const auto found = set->find(coord);
  return found == set->end() ? nullptr : found->second.first;
}

QzMapTilePtr QzMapViewingAlgorithm::RenderableTileAtPoint(eQzMapLoadedCriteria criteria,
                                                          const Qz::math::Point3d& point) const {
  for (uint32_t zoom = 0; zoom <= std::min(coarsestSearchedZoom, maxZoom_); ++zoom) {
    const QzMapTileId id = QzMapTileId::pointToTileID(point, zoom, tileSize_);
    if (QzMapTilePtr tile = RenderableTileAtQC(criteria, id.GetQuadCoord())) return tile;
  }
  return nullptr;
}

QzMapTileQuadTree QzMapViewingAlgorithm::FindNode(const QuadCoord& coord) const {
  return Node::FindNode(root_, coord);
}

bool QzMapViewingAlgorithm::IsVisible(const QuadCoord& coord) const {
  const QzMapTileQuadTree node = FindNode(coord);
  return node && node->IsMarkedVisible() != Node::eNotVisible;
}

void QzMapViewingAlgorithm::VisitTiles(
    const std::function<void(const QzMapTilePtr&)>& visit) const {
  for (const auto& [coord, tile] : cache_->Tiles()) visit(tile);
}

void QzMapViewingAlgorithm::Clear() {
  cache_->BuryTiles();
  *root_ = Node();
}

void QzMapViewingAlgorithm::CancelIfRequested(const QzMapTilePtr& tile, eTileDataType kind) const {
  if (tile->GetTileDataState(kind) == QzMapTile::eRequested) cache_->TileFactory().Return(tile);
}

void QzMapViewingAlgorithm::ReloadTileData(eTileDataType kind, ViewShowConfigMask) {
  QZ_LOG(topic, Info) << "Reloading tile data " << QzEnumToString::toString(kind);
  if (kind == eTileDataType_Annotation) return ReloadAnnotations({});
  VisitTiles([&](const QzMapTilePtr& tile) {
    CancelIfRequested(tile, kind);
    tile->SetTileDataState(kind, QzMapTile::eReload);
  });
}

void QzMapViewingAlgorithm::ReloadTraffic(ViewShowConfigMask mask) {
  const std::set<eQzMapLayer> incidentLayers{2, 3, 4};
  ReloadTileData(eTileDataType_Traffic, mask);
  ReloadAnnotations(incidentLayers);
}

void QzMapViewingAlgorithm::ReloadAnnotations(const std::set<eQzMapLayer>& layers) {
  VisitTiles([&](const QzMapTilePtr& tile) {
    CancelIfRequested(tile, eTileDataType_Annotation);
    tile->RequestAnnotationLayers(layers);
  });
}

void QzMapViewingAlgorithm::EnableAnnotationLayer(eQzMapLayer layer) {
  VisitTiles([layer](const QzMapTilePtr& tile) { tile->EnableAnnotationLayer(layer); });
}

void QzMapViewingAlgorithm::DisableAnnotationLayer(eQzMapLayer layer) {
  VisitTiles([layer](const QzMapTilePtr& tile) { tile->DisableAnnotationLayer(layer); });
}

void QzMapViewingAlgorithm::ClearAnnotationLayer(eQzMapLayer layer) {
  VisitTiles([layer](const QzMapTilePtr& tile) { tile->ClearAnnotationLayer(layer); });
}

void QzMapViewingAlgorithm::VisitTree(const std::function<void(QzMapTile&)>& visit) const {
  QzMapMapNodes(
      [&](const QzMapTileQuadTree& node) {
        if (const QzMapTilePtr& tile = cache_->Get(node->Coord())) visit(*tile);
      },
      root_);
}

void QzMapViewingAlgorithm::ClearLabelData() { VisitTree(&QzMapTile::ClearLabelData); }

void QzMapViewingAlgorithm::UpdateTileTextureState(
    const std::map<uint64_t, QzMapAnnotationParams>& params) {
  VisitTree([&](QzMapTile& tile) {
    for (const auto& [id, style] : params) tile.SetDynamicTextureInfo(id, style);
  });
}
