// A canvas's frame.

#include <algorithm>
#include <ctime>
#include <sstream>

#include "renderer/builders/QzMapGroupIconBuilder.h"
#include "renderer/canvas/QzMapCanvas.h"
#include "renderer/config/QzEnumToString.h"
#include "renderer/loading/QzMapViewingAlgorithm.h"
#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "renderer/routes/QzMapShownArrows.h"
#include "renderer/scene/QzMapScale.h"
#include "renderer/scene/QzMapScreenText.h"
#include "renderer/scene/QzMapStatisticsGraphs.h"
#include "renderer/scene/QzMapVehicle.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

// A host's first step may be the age of its process; what counts steps must not take them all.
constexpr float longestStepSeconds = 1;
// Its icons are switched with the standing texts.
constexpr eQzMapLayer textIconLayer = 7;

// Tile sizes are summed in bytes and divided by 1048576, so 3145728 bytes give 3. A null set
// counts as 0.
double megabytesOf(const QzMapRenderSetPtr& tiles) {
  double bytes = 0;
  if (tiles)
    for (const auto& [coord, entry] : *tiles) bytes += entry.first->SizeInBytes();
  return bytes / (1 << 20);
}

}  // namespace

// The queue is emptied in one go, but closed_ is tested before each command: once one of them
// closes the canvas, those behind it in the same batch are dropped unrun.
void QzMapCanvas::RunCommands() {
  for (const Command& command : commands_.popAll())
    if (!closed_) command(*this);
}

// The order matters: the camera manager takes the vehicle just moved, the tiles are chosen by that
// camera, culling works on those tiles, and the instructions are generated from the culled result.
// A first step of 3600 seconds reaches the vehicle and the cull system as 1, while the camera
// manager and the overlays get it whole.
void QzMapCanvas::Update(float seconds, uint64_t frame) {
  const float step = std::min(seconds, longestStepSeconds);
  UpdateVehicle(step);
  cameraManager_->Update(seconds, vehicle_);
  ChooseTiles(frame);
  Cull(step);
  // This needs the tiles chosen above to read a height from, so the choice and the culling of this
  // frame have already been made with the earlier camera height.
  FollowTerrain();
  instructions_ = QzMapFrameInstructions::Generate(
      {show_, cull_, annotations_.Layers(), GetRenderSet(eCriteriaRoadsAndRegions),
       GetRenderSet(eCriteriaLabels), GetRenderSet(eCriteriaTrafficIncidents)});

  const QzMapEngineState state = GetCanvasState();
  sky_.Update(std::time(nullptr), state.cameraLatitude, state.cameraLongitude);
  // However many texts were waiting, the sky is updated and the tiles are cleared once. With none
  // waiting both are left alone, else the tiles would be lost in every frame.
  if (ProcessJSONQueue()) {
    UpdateSky();
    viewing_->Clear();
  }
  CheckModelVBOBaker();
  UpdateOverlays(seconds);

  // The state was gathered before the lock was taken, so readers on other threads wait for no more
  // than this copy.
  const std::lock_guard lock(stateMutex_);
  latchedState_ = state;
}

// The endpoint and the zoom level are passed on anew in each frame, so a changed parameter needs
// no notice of its own. The breadcrumb is added after the vehicle's update and so records this
// frame's position.
void QzMapCanvas::UpdateVehicle(float seconds) {
  vehicle_->Update(seconds);
  vehicle_->SetADIEndpoint(latLonToGlobal(*parameters_[eParameterDouble_AdiLatitude],
                                          *parameters_[eParameterDouble_AdiLongitude], 0));
  breadcrumbs_->SetZoomLevel(GetZoomLevel(), *parameters_[eParameterDouble_EyeDistance]);
  if (*parameters_[eParameterBool_RecordBreadcrumbs]) breadcrumbs_->Add(vehicle_->GetPositionDM5());
}

void QzMapCanvas::ChooseTiles(uint64_t frame) {
  if (routes_->TakeChange()) viewing_->ReloadTileRoute();
  const eQzMapLoadedCriteria needed = QzMapGetLoadedCriteria(
      show_, rasterType_, GetZoomLevel(), QzMapTruncate<uint32_t>(*trafficFlowMaxZoom_),
      QzMapTruncate<uint32_t>(*trafficIncidentMaxZoom_));
  // The same criteria go in twice, as a mask and as a list made from it, so both must come from
  // the one value computed above.
  viewing_->InitForFrame(cameraManager_, styles_, needed, QzMapCriteriaList(needed, rasterType_),
                         ViewShowHelper::toMask(show_), *behavior_, frame);
  renderSets_ = viewing_->GetRenderSetMap();
  viewing_->PruneTree();
  viewing_->BuildText();
}

// Collects all that the cull system needs for one frame. Fields under a condition keep their
// defaults when it fails: with the route hidden no arrow footprints are kept clear, and without
// terrain no elevation callback is set.
void QzMapCanvas::Cull(float seconds) {
  QzMapCullFrame frame;
  frame.seconds = seconds;
  frame.sceneTiles = QzMapCullFrame::TilesOf(GetRenderSet(eCriteriaRoadsAndRegions));
  frame.textTiles = QzMapCullFrame::TilesOf(GetRenderSet(eCriteriaLabels));
  frame.isTileVisible = [this](const QuadCoord& coord) { return viewing_->IsVisible(coord); };
  frame.layerShown[textIconLayer] = *show_.m_show3dText;
  frame.tileLayerShown = annotations_.SwitchedLayers();
  frame.sceneOptimal = viewing_->HasOptimalTileSet();
  frame.trafficOptimal = viewing_->HasOptimalTrafficHighlightSet();
  if (*show_.m_showRoute) {
    const QzMapCamera& camera = cameraManager_->GetMasterCamera();
    frame.keptClear = QzMapFootprintsOf(QzMapShownArrowsOf(GetRoutes(), camera), camera);
  }
  if (show_.ShowTerrain())
    frame.elevationOf = [this](const QzMapCullObject& object) {
      return ElevationAt(object.GetPositionDM5());
    };
  cull_.Update(frame);

  // The data are taken out as they are read, so each batch goes to one builder. The pointer to
  // cull_ shares ownership of the canvas, which therefore outlives the builder that uses it.
  if (auto groupIcons = cull_.GetAndClearGroupIconsBuildData(); !groupIcons.empty())
    services_.packages->push(std::make_shared<QzMapGroupIconBuilder>(
        services_.device, std::shared_ptr<QzMapCullSystem>(shared_from_this(), &cull_),
        std::move(groupIcons)));
}

// Gives nothing when no renderable tile of the current raster type lies at the point, which
// callers must tell apart from a height of 0.
std::optional<double> QzMapCanvas::ElevationAt(const Point3d& point) const {
  const auto tile = viewing_->RenderableTileAtPoint(QzMapGetRasterCriteria(rasterType_), point);
  if (!tile) return std::nullopt;
  return tile->ElevationAtPoint(point);
}

// Eases the camera towards the ground under the point it looks at. The share is per frame and not
// per second, so the pace follows the frame rate. While the tile there is missing the height stays
// as it was.
void QzMapCanvas::FollowTerrain() {
  constexpr double sharePerFrame = 0.01;
  // Once the terrain is switched off no tile tells a height, and the camera must come down.
  const auto target =
      show_.ShowTerrain() ? ElevationAt(cameraManager_->GetLookAtPoint().Raw()) : 0.0;
  // On terrain the height is set even when it stands: every new point to look at lies at sea level.
  if (!target || (*target == groundElevation_ && !show_.ShowTerrain())) return;
  // From 0 towards 100 the height goes to 1, then 1.99. The gap shrinks by a hundredth each time
  // and falls below 0.01 after 917 frames, when the target is taken exactly.
  groundElevation_ += sharePerFrame * (*target - groundElevation_);
  // Else the picture would creep for ever.
  if (std::abs(*target - groundElevation_) < 0.01) groundElevation_ = *target;
  cameraManager_->SetElevation(groundElevation_);
}

// Merges the waiting texts in the order they were queued. The answer tells whether there were any,
// not whether they changed something.
bool QzMapCanvas::ProcessJSONQueue() {
  const auto texts = jsonQueue_.popAll();
  for (const auto& json : texts) conf_->ExtendFromJSON(*json);
  return !texts.empty();
}

// The list holds weak references and keeps no model alive. An empty delivery counts as expired, so
// it is erased in the same call that added it.
void QzMapCanvas::CheckModelVBOBaker() {
  modelDeliverables_.push_back(modelBaker_.Deliver());
  std::erase_if(modelDeliverables_, [](const auto& model) { return model.expired(); });
}

// Switching the grid off discards the graphs, so switching it on again starts them afresh. The
// debug text is set to an empty one rather than skipped, else the last text would stay on the
// screen.
void QzMapCanvas::UpdateOverlays(float seconds) {
  constexpr uint32_t framesInGraphs = 64;
  if (!*show_.m_showDebugGrid) {
    statistics_.reset();
  } else {
    if (!statistics_)
      statistics_ =
          std::make_shared<QzMapStatisticsGraphs>(services_.textureLoader, framesInGraphs);
    statistics_->Update();
  }
  screenText_->SetText(*parameters_[eParameterBool_ShowDebugInfo] ? DebugInfo(seconds) : "");
}

// The rate comes from the uncapped step: 0.02 seconds give 50, and a step of 0 gives 0 instead of
// a division by zero.
std::string QzMapCanvas::DebugInfo(float seconds) const {
  std::ostringstream text;
  text.precision(2);
  text << "C-Tot:" << viewing_->BytesTotal() / double(1 << 20)
       << "MB Ren:" << megabytesOf(GetRenderSet(eCriteriaRoads))
       << "MB TTC:" << viewing_->TilesTotal() << '\n'
       << "Orient:" << QzEnumToString::toString(cameraManager_->GetOrientation()) << '\n'
       << "Interact:" << QzEnumToString::toString(cameraManager_->GetInteractionMode()) << '\n'
       << "UPS:" << (seconds > 0 ? QzMapTruncate<uint32_t>(1 / seconds) : 0) << '\n'
       << qzMapEngineVersion << ":D\n";
  if (rasterType_ != eRasterEnable_None)
    text << "Raster:" << QzEnumToString::toString(rasterType_) << '\n';
  text << "scene: " << (cull_.SceneComplete() ? "complete" : "incomplete") << '\n';
  return text.str();
}

QzMapEngineState QzMapCanvas::GetCanvasState() const {
  const QzMapCamera& camera = cameraManager_->GetMasterCamera();
  const LatLonHeight center = DM5Position::toLatLonHeight(camera.GetOrigin());
  const LatLonHeight vehicle = vehicle_->GetPositionLatLonHeight();
  const QzMapStatistics& memory = *QzMapStatistics::Instance();
  // Designated initializers must follow the order in which QzMapEngineState declares its fields,
  // so a new one has to go in at its declared place.
  return {.cameraLatitude = center.Latitude(),
          .cameraLongitude = center.Longitude(),
          .cameraHeading = camera.GetHeading(),
          .cameraHeight = float(center.HeightMeters()),
          .fieldOfView = camera.GetFov(),
          .declination = camera.GetDeclination(),
          .vehicleLatitude = vehicle.Latitude(),
          .vehicleLongitude = vehicle.Longitude(),
          .vehicleHeading = vehicle_->GetHeading(),
          .cameraZoom = camera.GetZoom(),
          .zoomLevel = GetZoomLevel(),
          .interactionMode = cameraManager_->GetInteractionMode(),
          .renderingMode = cameraManager_->GetRenderingMode(),
          .animating = cameraManager_->IsAnimating(),
          .gpuFootprint = uint64_t(memory.GPUFootprint()),
          .gpuTextureFootprint = uint64_t(memory.GPUTextureFootprint()),
          .gpuBufferFootprint = uint64_t(memory.GPUVboFootprint()),
          .valid = true,
          .optimalTileSet = viewing_->HasOptimalTileSet(),
          .sceneComplete = cull_.SceneComplete(),
          .trafficComplete = cull_.TrafficComplete()};
}

// Answers with the state of the last finished Update. The copy is made before the guard is
// released.
QzMapEngineState QzMapCanvas::GetLatchedCanvasState() const {
  const std::lock_guard lock(stateMutex_);
  return latchedState_;
}

// Works on its own copy of the published camera, so that the models, the scale and the text of one
// build agree even if another camera is published meanwhile.
void QzMapCanvas::Build() {
  const QzMapCamera camera = cameraManager_->PublishedCamera();
  modelBaker_.Build(camera.GetBiasedZoom());
  if (*show_.m_showMapScale) scale_->Build(camera);
  screenText_->Build(camera);
}
