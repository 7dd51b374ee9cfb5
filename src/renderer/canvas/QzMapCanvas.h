#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/canvas/QzMapCanvasAnnotations.h"
#include "renderer/canvas/QzMapCanvasParameters.h"
#include "renderer/canvas/QzMapCanvasRoutes.h"
#include "renderer/canvas/QzMapCanvasSky.h"
#include "renderer/canvas/QzMapEngineState.h"
#include "renderer/canvas/QzMapFrameInstructions.h"
#include "renderer/config/QzRenderable.h"
#include "renderer/config/ViewShowConfig.h"
#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/models/ModelVBOBaker.h"

class QzMapBreadcrumbTrail;
class QzMapScale;
class QzMapScreenText;
class QzMapStatisticsGraphs;
class QzMapStyleParamsFactory;
class QzMapTileCache;
class QzMapVehicle;
class QzMapViewingAlgorithm;
struct ViewBehaviorConfig;

// One view of the map: its camera, what it shows, and what the renderer is to draw of that in the
// current frame. Any thread makes one under a shared pointer; it then belongs to the drawing
// thread, which other threads reach by commands, except for the first group of members.
class QzMapCanvas : public std::enable_shared_from_this<QzMapCanvas> {
 public:
  using Command = std::function<void(QzMapCanvas&)>;
  using Pixel = QzMapCameraManager::Pixel;
  using LatLonHeight = Qz::math::LatLonHeight;
  using ModelDeliverables = std::deque<std::weak_ptr<Qz::openGLMap::ModelVBODeliverable>>;

  // On the surface, from its bottom left; never empty.
  struct Viewport {
    int32_t x, y;
    uint32_t width, height;
  };
  // A region in degrees, and a rectangle of the view from its top left.
  struct ShowRegionDesc {
    double north, west, south, east;
    uint32_t x, y, width, height;
  };

  QzMapCanvas(QzMapCanvasServices services, QzMapConfPtr conf,
              const std::shared_ptr<QzMapTileCache>& tileCache, const Viewport& viewport,
              float dotsPerInch);
  ~QzMapCanvas();

  // For any thread.

  // It runs before the next frame; one that a command posts, before the frame after that.
  void Post(Command command) { commands_.push(std::move(command)); }
  // Drops the commands that have not begun, and all later ones.
  void Close() { closed_ = true; }
  // A JSON text that the next frame merges into the settings.
  void Reconfigure(std::shared_ptr<std::vector<char>> json) { jsonQueue_.push(std::move(json)); }
  // The build thread's share of a frame.
  void Build();
  QzMapEngineState GetLatchedCanvasState() const;
  std::optional<LatLonHeight> GetLatLon(uint32_t x, uint32_t y) const;
  QzMapCameraManager::RegionFit CalcRegion(const ShowRegionDesc& region, bool fitAxes) const;
  const QzMapConfPtr& GetConf() const { return conf_; }
  QzMapCanvasParameters& Parameters() { return parameters_; }
  const QzMapCanvasParameters& Parameters() const { return parameters_; }
  const std::shared_ptr<QzMapStyleParamsFactory>& GetStyleParamsFactory() const { return styles_; }
  // The parts say themselves what other threads may ask of them.
  const std::shared_ptr<QzMapCameraManager>& CameraManager() const { return cameraManager_; }
  const std::shared_ptr<QzMapVehicle>& GetVehicle() const { return vehicle_; }
  const std::shared_ptr<QzMapBreadcrumbTrail>& GetBreadcrumbTrail() const { return breadcrumbs_; }
  const std::shared_ptr<QzMapTileRouteProxy>& TileRouteProxy() const { return routes_->Store(); }
  QzMapCanvasAnnotations& Annotations() { return annotations_; }
  Qz::openGLMap::ModelVBOBaker& ModelBaker() { return modelBaker_; }

  // A frame.

  void RunCommands();
  void Update(float seconds, uint64_t frame);

  // What commands do.

  void Enable() { enabled_ = true; }
  void Disable() { enabled_ = false; }
  void Resize(const Viewport& viewport, std::optional<float> dotsPerInch);
  void Notify(eEvent event);
  void EnableRasterType(eRasterEnable type);
  void SetStringList(eParameterString parameter, const std::vector<std::string>& strings);
  void UpdateSky() { sky_.Invalidate(); }
  void ReloadTileData(eTileDataType kind);
  // Frees the glyphs of the tiles' labels, which are then built anew.
  void ClearLabelData();

  void LookAt(double latitude, double longitude, float heading);
  void ShowRegion(const ShowRegionDesc& region);
  void HandleTouchEvent(eTouchEvent event, std::optional<uint64_t> milliseconds, const Pixel& pixel,
                        float pinch);
  // The accuracy is in metres. The two further positions tell where the road ahead leads.
  void SetVehiclePosition(const LatLonHeight& position, double heading, uint32_t accuracy,
                          const std::optional<std::pair<LatLonHeight, LatLonHeight>>& ahead);

  // These three reach the icons of the tiles too.
  void ReloadAnnotations(eQzMapLayer layer);
  void ClearAnnotationLayer(eQzMapLayer layer);
  void UpdateAnnotation(const QzMapCanvasAnnotations::Updates& updates);
  void SetAnnotationGroupEnabled(const std::string& group, bool enabled);

  QzMapCanvasRoutes& Routes() { return *routes_; }
  void PanAlongRoute(const std::string& name);
  // Only the rectangle of the description is read.
  void ShowRegionForRoutes(const std::list<std::string>& names, ShowRegionDesc rectangle);

  // What lies within a radius of a pixel, the nearest first.
  std::vector<AnnotationSearchResult> GetNearest(uint32_t x, uint32_t y, float radius) const;
  std::shared_ptr<QzMapTile> RenderableTileAtPoint(const Pixel& pixel) const;

  // What the renderer reads.

  bool IsEnabled() const { return enabled_; }
  const Viewport& GetViewport() const { return viewport_; }
  const std::vector<QzRenderable::eRenderable>& RenderOrder() const { return renderOrder_; }
  const std::vector<QzMapCRC>& EdgeDrawGroups() const { return edgeDrawGroups_; }
  const std::vector<QzMapCRC>& RouteDrawGroups() const { return routeDrawGroups_; }
  const ViewShowConfig& GetViewShowConfig() const { return show_; }
  eRasterEnable GetRasterState() const { return rasterType_; }
  QzMapColor GroundColor() const { return sky_.GroundColor(); }
  // Of the tiles.
  uint32_t GetZoomLevel() const;
  // Null when there is nothing to draw.
  QzMapRenderSetPtr GetRenderSet(eQzMapLoadedCriteria criteria) const {
    return QzMapFindRenderSet(renderSets_, criteria);
  }
  const QzMapFrameInstructions& Instructions() const { return instructions_; }
  const QzMapAnnotationLayers& AnnotationLayers() const { return annotations_.Layers(); }
  const QzMapCullSystem& CullSystem() const { return cull_; }
  const ModelDeliverables& GetModelDeliverables() const { return modelDeliverables_; }
  QzMapTileRouteProxy::Routes GetRoutes() const { return TileRouteProxy()->GetRoutes(); }
  const QzMapPreethamSkyDome& GetSkyDome() const { return sky_.Dome(); }
  const QzMapEphemeris& GetEphemeris() const { return sky_.Ephemeris(); }
  const std::shared_ptr<QzMapScale>& GetMapScale() const { return scale_; }
  const std::shared_ptr<QzMapScreenText>& ScreenText() const { return screenText_; }
  // Null unless the debug grid is shown.
  const std::shared_ptr<QzMapStatisticsGraphs>& Statistics() const { return statistics_; }
  // Null for an empty name in the settings.
  const QzMapTexturePtr& ArrowHeadTexture() const { return arrowHeadTexture_; }
  const QzMapTexturePtr& ArrowTexture() const { return arrowTexture_; }
  const QzMapTexturePtr& LabelLineTexture() const { return labelLineTexture_; }

 private:
  // The steps of a frame.
  void UpdateVehicle(float seconds);
  void ChooseTiles(uint64_t frame);
  void Cull(float seconds);
  void FollowTerrain();
  bool ProcessJSONQueue();
  void CheckModelVBOBaker();
  void UpdateOverlays(float seconds);
  std::string DebugInfo(float seconds) const;
  QzMapEngineState GetCanvasState() const;

  // Of the terrain, in global units; nothing where no tile is drawn.
  std::optional<double> ElevationAt(const Qz::math::Point3d& point) const;
  void Reset();
  void RasterEnableStateChanged(eRasterEnable type);

  const QzMapCanvasServices services_;
  const QzMapConfPtr conf_;
  const ViewShowConfig show_;
  const std::unique_ptr<const ViewBehaviorConfig> behavior_;
  const QzMapParam<double> trafficFlowMaxZoom_, trafficIncidentMaxZoom_;
  const std::vector<QzMapCRC> edgeDrawGroups_, routeDrawGroups_;
  const std::vector<QzRenderable::eRenderable> renderOrder_;
  const QzMapTexturePtr arrowHeadTexture_, arrowTexture_, labelLineTexture_;

  const std::shared_ptr<QzMapStyleParamsFactory> styles_;
  const std::shared_ptr<QzMapCameraManager> cameraManager_;
  QzMapCanvasParameters parameters_;
  const std::shared_ptr<QzMapVehicle> vehicle_;
  const std::shared_ptr<QzMapCanvasRoutes> routes_;
  const std::shared_ptr<QzMapViewingAlgorithm> viewing_;
  const std::shared_ptr<QzMapBreadcrumbTrail> breadcrumbs_;
  const std::shared_ptr<QzMapScale> scale_;
  const std::shared_ptr<QzMapScreenText> screenText_;
  std::shared_ptr<QzMapStatisticsGraphs> statistics_;
  QzMapCanvasSky sky_;
  QzMapCullSystem cull_;
  QzMapCanvasAnnotations annotations_;
  Qz::openGLMap::ModelVBOBaker modelBaker_;
  ModelDeliverables modelDeliverables_;

  bool enabled_ = true;
  Viewport viewport_;
  float dotsPerInch_;
  eRasterEnable rasterType_ = eRasterEnable_None;
  eRasterEnable lastRasterType_ = eRasterEnable_None;  // the last other than none
  double groundElevation_ = 0;                         // under the camera, smoothed
  QzMapRenderSetMap renderSets_;
  QzMapFrameInstructions instructions_;

  std::atomic<bool> closed_ = false;
  QzThreadSafeQueue<Command> commands_;
  QzThreadSafeQueue<std::shared_ptr<std::vector<char>>> jsonQueue_;
  mutable std::mutex stateMutex_;  // guards latchedState_
  QzMapEngineState latchedState_;
};
