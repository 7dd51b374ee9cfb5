// A canvas's making, and what its commands and queries do.

#include "renderer/canvas/QzMapCanvas.h"

#include <algorithm>
#include <cmath>

#include "renderer/canvas/QzMapReadList.h"
#include "renderer/canvas/QzMapTopics.h"
#include "renderer/config/QzEnumToString.h"
#include "renderer/loading/QzMapViewingAlgorithm.h"
#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/scene/QzMapScale.h"
#include "renderer/scene/QzMapScreenText.h"
#include "renderer/scene/QzMapVehicle.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;
using namespace Qz::Graphics;
using Qz::engine::canvasTopic;

namespace {

// Of the icons of places of interest.
constexpr eQzMapLayer placeLayer = 0;

std::vector<QzMapCRC> readDrawGroups(const QzMapConf& conf, const std::string& key) {
  std::vector<QzMapCRC> groups;
  for (const auto& [index, name] : QzMapReadList<std::string>(conf, key)) groups.emplace_back(name);
  return groups;
}

std::vector<QzRenderable::eRenderable> readRenderOrder(const QzMapConf& conf) {
  std::vector<QzRenderable::eRenderable> order;
  for (const auto& [index, name] : QzMapReadList<std::string>(conf, "view.render_order")) {
    if (const auto kind = RenderHelper::ToRenderable(name))
      order.push_back(*kind);
    else
      QZ_LOG(canvasTopic(), Warning) << "Unknown name in the render order: " << name;
  }
  return order;
}

AnnotationSearchResult hitOnGround(QzMapPickablePtr pickable) {
  return {
      .distance = 0, .hitX = 0, .hitY = 0, .hitU = 0, .hitV = 0, .pickable = std::move(pickable)};
}

}  // namespace

QzMapCanvas::QzMapCanvas(QzMapCanvasServices services, QzMapConfPtr conf,
                         const std::shared_ptr<QzMapTileCache>& tileCache, const Viewport& viewport,
                         float dotsPerInch)
    : services_(std::move(services)),
      conf_(std::move(conf)),
      show_(conf_),
      behavior_(std::make_unique<ViewBehaviorConfig>(conf_)),
      trafficFlowMaxZoom_(conf_->GetParam<double>("view.traffic_flow_zoom_upper_bound")),
      trafficIncidentMaxZoom_(conf_->GetParam<double>("view.traffic_incident_zoom_upper_bound")),
      edgeDrawGroups_(readDrawGroups(*conf_, "view.draw_grouping.edge_draw_groups")),
      routeDrawGroups_(readDrawGroups(*conf_, "view.draw_grouping.route_draw_groups")),
      renderOrder_(readRenderOrder(*conf_)),
      arrowHeadTexture_(
          services_.LoadNamedTexture(*conf_, "map.arrowhead_texture", eSamplerAddressMode_Clamp)),
      arrowTexture_(
          services_.LoadNamedTexture(*conf_, "map.arrow_texture", eSamplerAddressMode_Clamp)),
      labelLineTexture_(
          services_.LoadNamedTexture(*conf_, "map.label_line_texture", eSamplerAddressMode_Wrap)),
      styles_(std::make_shared<QzMapStyleParamsFactory>(conf_)),
      cameraManager_(std::make_shared<QzMapCameraManager>(conf_, viewport.width, viewport.height,
                                                          dotsPerInch, services_.baseTileSize)),
      parameters_(conf_, cameraManager_),
      vehicle_(std::make_shared<QzMapVehicle>(services_.device, conf_, services_.textureLoader)),
      routes_(std::make_shared<QzMapCanvasRoutes>(services_.device, services_.proxies, styles_,
                                                  tileCache->TileRouteProxy())),
      viewing_(std::make_shared<QzMapViewingAlgorithm>(tileCache, conf_, services_.baseTileSize)),
      breadcrumbs_(std::make_shared<QzMapBreadcrumbTrail>(
          services_.device, conf_, services_.textureLoader, viewing_->GetZoomLevel(),
          services_.baseTileSize, *parameters_[eParameterDouble_EyeDistance])),
      scale_(std::make_shared<QzMapScale>(
          services_.device, conf_, parameters_[eParameterBool_EnglishUnits], services_.glyphServer,
          services_.scaleBarTexture, services_.scaleBarHaloTexture)),
      screenText_(std::make_shared<QzMapScreenText>(services_.device, services_.glyphServer)),
      sky_(services_.device, *conf_),
      cull_(conf_, cameraManager_, vehicle_, services_.glyphServer),
      annotations_(services_, vehicle_, cull_),
      modelBaker_(services_.device, services_.textureLoader),
      viewport_(viewport),
      dotsPerInch_(dotsPerInch) {
  cameraManager_->Update(0, vehicle_);
  DM5Position start = cameraManager_->GetLookAtPoint();
  start.SetElevationMeters(0);
  vehicle_->SetPosition(start);
  viewing_->SetNameTest([this](const QuadCoord& tile) { return cull_.ShowsNamesOf(tile); });
  annotations_.SetAnnotationLayerEnabled(placeLayer,
                                         *conf_->GetParam<bool>("view.defaults.show_poi"));
}

QzMapCanvas::~QzMapCanvas() = default;

uint32_t QzMapCanvas::GetZoomLevel() const { return viewing_->GetZoomLevel(); }

void QzMapCanvas::Resize(const Viewport& viewport, std::optional<float> dotsPerInch) {
  viewport_ = viewport;
  dotsPerInch_ = dotsPerInch.value_or(dotsPerInch_);
  cameraManager_->SetScreenSize(viewport.width, viewport.height, dotsPerInch_);
}

// Events and data

void QzMapCanvas::Notify(eEvent event) {
  constexpr int32_t withoutEffect[] = {2, eEvent_RecoverGlyphs, 11};
  switch (event) {
    case eEvent_ReloadRoutes:
      return routes_->ReloadRoutes(std::nullopt);
    case eEvent_ReloadTraffic:
      return viewing_->ReloadTraffic();
    case eEvent_ConfigChanged:
      UpdateSky();
      return Reset();
    case eEvent_Reset:
      return Reset();
    case eEvent_ReloadAnnotations:
      return ReloadAnnotations(eAnnotationLayer_NoLayer);
    case eEvent_ClearBreadcrumbs:
      return breadcrumbs_->Clear();
    case eEvent_NetworkReturned:
      return viewing_->VisitTiles(&QzMapTile::RetryFailures);
    default:
      if (std::ranges::count(withoutEffect, event) == 0)
        QZ_LOG(canvasTopic(), Error) << "QzMapEngine::NotifyEngine: invalid client event!";
  }
}

void QzMapCanvas::Reset() {
  styles_->ResetFactory();
  viewing_->Clear();
  cull_.Reset();
  services_.textureLoader->Clear();
}

void QzMapCanvas::EnableRasterType(eRasterEnable type) {
  if (type < eRasterEnable_Aerial || type > eRasterEnable_None) return;
  QZ_LOG(canvasTopic(), Info) << "EnableRasterType() " << QzEnumToString::toString(type);
  parameters_.ShowRasterType(type);
  RasterEnableStateChanged(type);
}

void QzMapCanvas::RasterEnableStateChanged(eRasterEnable type) {
  rasterType_ = type;
  if (type == eRasterEnable_None) return;
  const eRasterEnable before = std::exchange(lastRasterType_, type);
  if (before == eRasterEnable_None || before == type || type > eRasterEnable_TerrainRasterRoad)
    return;
  // The three kinds of picture stand in the same order among the flat types, the terrain's types
  // and the kinds of data.
  for (int32_t kind = eTileDataType_Aerial + type % 3; kind <= eTileDataType_RasterRoad; ++kind)
    ReloadTileData(eTileDataType(kind));
}

void QzMapCanvas::ReloadTileData(eTileDataType kind) { viewing_->ReloadTileData(kind); }

void QzMapCanvas::ClearLabelData() { viewing_->ClearLabelData(); }

void QzMapCanvas::SetStringList(eParameterString parameter,
                                const std::vector<std::string>& strings) {
  if (parameter == eParameterString_RejectedLabels) cull_.SetRejectionStrings(strings);
}

// Annotations

void QzMapCanvas::ReloadAnnotations(eQzMapLayer layer) {
  viewing_->ReloadAnnotations(layer == eAnnotationLayer_NoLayer ? std::set<eQzMapLayer>()
                                                                : std::set{layer});
}

void QzMapCanvas::ClearAnnotationLayer(eQzMapLayer layer) {
  annotations_.ClearAnnotationLayer(layer);
  viewing_->ClearAnnotationLayer(layer);
}

void QzMapCanvas::UpdateAnnotation(const QzMapCanvasAnnotations::Updates& updates) {
  viewing_->UpdateTileTextureState(updates);
  annotations_.UpdateAnnotation(updates);
}

void QzMapCanvas::SetAnnotationGroupEnabled(const std::string& group, bool enabled) {
  enabled ? cull_.EnableAnnotationByGroup(group) : cull_.DisableAnnotationByGroup(group);
}

// The camera and the vehicle

void QzMapCanvas::LookAt(double latitude, double longitude, float heading) {
  cameraManager_->SetLookAtPoint(latLonToGlobal(latitude, longitude, 0), heading);
}

QzMapCameraManager::RegionFit QzMapCanvas::CalcRegion(const ShowRegionDesc& region,
                                                      bool fitAxes) const {
  // As the fit, by the orientation that was set last: the camera itself may still be turning.
  const Vec2f screen = cameraManager_->PublishedCamera().GetScreenSize();
  const bool isLandscape = cameraManager_->GetOrientation() > eOrientation_PortraitTop;
  const double bottom = double(isLandscape ? screen.x() : screen.y()) - region.y - region.height;
  return cameraManager_->CalcLookAtDiagonal(latLonToGlobalNoWrap(region.south, region.west, 0),
                                            latLonToGlobalNoWrap(region.north, region.east, 0),
                                            region.x, bottom, region.width, region.height, fitAxes);
}

void QzMapCanvas::ShowRegion(const ShowRegionDesc& region) {
  const auto fit = CalcRegion(region, false);
  cameraManager_->SetLookAtPoint(fit.lookAt);
  cameraManager_->SetZoom(fit.zoom);
}

void QzMapCanvas::ShowRegionForRoutes(const std::list<std::string>& names,
                                      ShowRegionDesc rectangle) {
  ShowRegionDesc& region = rectangle;
  region.north = region.east = -HUGE_VAL;
  region.south = region.west = HUGE_VAL;
  for (const std::string& name : names) {
    for (const QzMapRoutePtr& route : routes_->Find(name)) {
      if (route->GetPath().Edge().empty()) continue;
      region.north = std::max(region.north, route->GetNorthBound());
      region.west = std::min(region.west, route->GetWestBound());
      region.south = std::min(region.south, route->GetSouthBound());
      region.east = std::max(region.east, route->GetEastBound());
    }
  }
  if (region.south <= region.north) ShowRegion(region);
}

void QzMapCanvas::PanAlongRoute(const std::string& name) {
  if (const auto routes = routes_->Find(name); !routes.empty())
    cameraManager_->PanAlongPath(routes.front()->GetPath());
}

void QzMapCanvas::HandleTouchEvent(eTouchEvent event, std::optional<uint64_t> milliseconds,
                                   const Pixel& pixel, float pinch) {
  if (milliseconds)
    cameraManager_->HandleTouchEvent(event, *milliseconds, pixel, pinch);
  else
    cameraManager_->HandleTouchEvent(event, pixel, pinch);

  const auto topic = Qz::engine::touchTileTopic();
  if (event != eTouchEvent_Begin || !topic.IsEnabled(Qz::Foundation::LogLevel_Info)) return;
  if (const auto tile = RenderableTileAtPoint(pixel))
    QZ_LOG(topic, Info) << "[Touching Tile]\n" << tile->GetTileId();
}

void QzMapCanvas::SetVehiclePosition(
    const LatLonHeight& position, double heading, uint32_t accuracy,
    const std::optional<std::pair<LatLonHeight, LatLonHeight>>& ahead) {
  if (ahead)
    vehicle_->SetPosition(position, float(heading), ahead->first, ahead->second);
  else
    vehicle_->SetPosition(position, float(heading));
  if (std::abs(position.Latitude()) < 90)
    vehicle_->SetAccuracyRadius(metersToGlobalAtLat(float(accuracy), position.Latitude()));
}

// Picking

std::optional<LatLonHeight> QzMapCanvas::GetLatLon(uint32_t x, uint32_t y) const {
  auto ground = cameraManager_->GetTouchLatLon(Pixel(int(x), int(y)));
  if (ground) ground->SetHeightMeters(0);
  return ground;
}

std::vector<AnnotationSearchResult> QzMapCanvas::GetNearest(uint32_t x, uint32_t y,
                                                            float radius) const {
  const QzMapCamera& camera = cameraManager_->GetMasterCamera();
  auto hits = annotations_.HitOverlays(x, y, radius, camera);
  std::ranges::copy(cull_.GetNearest(float(x), float(y), radius), std::back_inserter(hits));

  const auto ground = GetLatLon(x, y);
  if (ground) {
    hits.push_back(hitOnGround(
        std::make_shared<QzMapPickableLatLon>(ground->Latitude(), ground->Longitude())));
    std::ranges::copy(TileRouteProxy()->Hit({ground->Longitude(), ground->Latitude(), 0}, camera),
                      std::back_inserter(hits));
  }
  hits.push_back(hitOnGround(std::make_shared<QzMapPickableTile>(
      ground ? QzMapPickableTile::eTileStatus_OnMap : QzMapPickableTile::eTileStatus_OffMap)));
  std::ranges::stable_sort(hits, {}, &AnnotationSearchResult::distance);
  return hits;
}

std::shared_ptr<QzMapTile> QzMapCanvas::RenderableTileAtPoint(const Pixel& pixel) const {
  const auto ground = cameraManager_->GetTouchLatLon(pixel);
  if (!ground) return nullptr;
  return viewing_->RenderableTileAtPoint(
      eCriteriaRoadsAndRegions, latLonToGlobal(ground->Latitude(), ground->Longitude(), 0));
}
