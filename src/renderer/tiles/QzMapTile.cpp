// How a tile's loading stands, and whether it can be drawn.

#include "renderer/tiles/QzMapTile.h"

#include <algorithm>
#include <cassert>
#include <ostream>

#include "renderer/config/QzMapClock.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/tiles/QzMapRetryDelays.h"

namespace {

using Raster = QzMapRasterTileData;

// The kind of data that each content comes from.
constexpr std::pair<eQzMapLoadedCriteria, eTileDataType> sources[] = {
    {eCriteriaRoadsAndRegions | eCriteriaLabels, eTileDataType_Vector},
    {eCriteriaRoute, eTileDataType_Route},
    {eCriteriaLandmarks, eTileDataType_Landmark},
    {eCriteriaAerial, eTileDataType_Aerial},
    {eCriteriaRasterRoad, eTileDataType_RasterRoad},
    {eCriteriaAerialWithLabels, eTileDataType_AerialWithLabels},
    {eCriteriaHeightmap, eTileDataType_Terrain},
    {eCriteriaTrafficFlow | eCriteriaTrafficIncidents, eTileDataType_Traffic},
};

// A combination of criteria must name one of these.
constexpr auto combinable = eCriteriaRoadsAndRegions | eCriteriaAerial | eCriteriaRasterRoad |
                            eCriteriaHeightmap | eCriteriaTrafficFlow | eCriteriaTrafficIncidents;

int64_t currentSecond() { return int64_t(QzMapClock::seconds()); }

std::optional<uint64_t> framesSince(std::optional<uint64_t> then, uint64_t frame) {
  if (!then) return std::nullopt;
  assert(*then <= frame);
  return frame - *then;
}

}  // namespace

QzMapTile::QzMapTile(QzMapTileId id, Qz::Graphics::RenderInterfaceWeakPtr renderInterface,
                     std::shared_ptr<QzMapConf> conf,
                     std::shared_ptr<QzMapStyleParamsFactory> styles,
                     std::shared_ptr<QzMapTileRouteProxy> routeProxy)
    : m_id(id),
      m_zoomLevel(id.GetZoom().value_or(0)),
      m_origin(QzMapTileId::tileIdToPoint(id)),
      m_renderInterface(std::move(renderInterface)),
      m_conf(std::move(conf)),
      m_styles(std::move(styles)),
      m_routeProxy(std::move(routeProxy)),
      m_showUnknownTraffic(m_conf->GetParam<bool>("view.debug.traffic.debug_intermittent")) {
  assert(id.GetZoom());
}

eTileDataType QzMapTile::DataTypeOf(eProviderType provider) {
  constexpr std::array kinds = {eTileDataType_Aerial, eTileDataType_AerialWithLabels,
                                eTileDataType_RasterRoad, eTileDataType_Terrain,
                                eTileDataType_QzRasterRoad};
  return kinds.at(provider);
}

void QzMapTile::SetVersion(const std::string& version) {
  const std::lock_guard lock(m_stateMutex);
  m_version = version;
}

std::optional<std::string> QzMapTile::GetVersion() const {
  const std::lock_guard lock(m_stateMutex);
  return m_version;
}

QzMapTile::eState QzMapTile::ReadState(eTileDataType kind) const {
  if (kind == eTileDataType_Traffic && m_tileDataStates[eTileDataType_Vector].state != eLoaded)
    return eLoaded;
  const Loading& loading = m_tileDataStates.at(kind);
  const bool retryIsDue = loading.state == eFailed && currentSecond() > loading.retrySecond;
  return retryIsDue ? eNeedsLoad : loading.state;
}

void QzMapTile::WriteState(eTileDataType kind, eState state) {
  Loading& loading = m_tileDataStates.at(kind);
  // One error may end several requests.
  if (state == eFailed && loading.state != eFailed)
    loading.retrySecond = currentSecond() + QzMapRetryDelays::After(++loading.failures);
  loading.state = state;
  if (state == eLoaded || state == eNoData) loading.failures = 0;
  if (kind == eTileDataType_Annotation && state >= eLoaded) m_dirtyAnnotationLayers.clear();
  if (kind == eTileDataType_Route && state == eNeedsLoad) KeepRoutes({});
}

QzMapTile::eState QzMapTile::GetTileDataState(eTileDataType kind) const {
  const std::lock_guard lock(m_stateMutex);
  return ReadState(kind);
}

void QzMapTile::SetTileDataState(eTileDataType kind, eState state) {
  const std::lock_guard lock(m_stateMutex);
  WriteState(kind, state);
}

void QzMapTile::SetTileDataResult(eTileDataType kind, eQzMapRequestResult result) {
  const std::lock_guard lock(m_stateMutex);
  if (m_tileDataStates.at(kind).state != eReload) WriteState(kind, StateAfter(result));
}

void QzMapTile::CancelAllPendingData() {
  const std::lock_guard lock(m_stateMutex);
  for (Loading& loading : m_tileDataStates) {
    if (loading.state == eRequested) loading.state = eNeedsLoad;
  }
}

void QzMapTile::RetryFailures() {
  const std::lock_guard lock(m_stateMutex);
  for (Loading& loading : m_tileDataStates) {
    loading.failures = 0;
    if (loading.state == eFailed) loading.state = eNeedsLoad;
  }
}

bool QzMapTile::HasPendingData() const {
  const std::lock_guard lock(m_stateMutex);
  return std::ranges::count(m_tileDataStates, eRequested, &Loading::state) > 0;
}

bool QzMapTile::RequiresLoad(eQzMapLoadedCriteria criteria) const {
  const std::lock_guard lock(m_stateMutex);
  return DataRequiresLoad(ReadState(eTileDataType_Annotation)) ||
         std::ranges::any_of(sources, [&](const auto& source) {
           return (criteria & source.first) && DataRequiresLoad(ReadState(source.second));
         });
}

void QzMapTile::RequestAnnotationLayers(const std::set<eQzMapLayer>& layers) {
  const std::lock_guard lock(m_stateMutex);
  if (layers.empty() || ReadState(eTileDataType_Annotation) != eNeedsLoad) {
    WriteState(eTileDataType_Annotation, eNeedsLoad);
    m_dirtyAnnotationLayers = layers;
  } else if (!m_dirtyAnnotationLayers.empty()) {
    m_dirtyAnnotationLayers.insert(layers.begin(), layers.end());
  }
}

std::set<eQzMapLayer> QzMapTile::GetDirtyAnnotationLayers() const {
  const std::lock_guard lock(m_stateMutex);
  return m_dirtyAnnotationLayers;
}

bool QzMapTile::IsRenderable(eQzMapLoadedCriteria criteria) const {
  switch (criteria) {
    case eCriteriaRoads:
      return m_edges != nullptr;
    case eCriteriaRegions:
      return m_polygons != nullptr;
    case eCriteriaRoute:
      return RoutesAreRenderable();
    case eCriteriaLandmarks:
      return !m_landmarks.empty();
    case eCriteriaAerialWithLabels:
      return TextureIsRenderable(Raster::eAerialWithLabels);
    default:
      break;
  }
  const auto holds = [&](eQzMapLoadedCriteria criterion, eProviderType provider) {
    return !(criteria & criterion) || TextureIsRenderable(provider);
  };
  return (criteria & combinable) && holds(eCriteriaHeightmap, Raster::eHeightmap) &&
         holds(eCriteriaAerial, Raster::eAerial) &&
         (holds(eCriteriaRasterRoad, Raster::eRasterRoad) ||
          holds(eCriteriaRasterRoad, Raster::eQzRasterRoad)) &&
         holds(eCriteriaAerialWithLabels, Raster::eAerialWithLabels) &&
         (!(criteria & eCriteriaRoadsAndRegions) || (m_edges && m_polygons)) &&
         IsTrafficRenderable(criteria);
}

bool QzMapTile::RoutesAreRenderable() const {
  const std::lock_guard lock(m_stateMutex);
  return m_crossingRoutes && std::ranges::all_of(*m_crossingRoutes, [this](const QzMapCRC& name) {
           const auto route = m_routes.find(name);
           return route != m_routes.end() && route->second;
         });
}

bool QzMapTile::TextureIsRenderable(eProviderType provider) const {
  const std::lock_guard lock(m_stateMutex);
  const eState state = ReadState(DataTypeOf(provider));
  if (state != eLoaded && state != eReload) return state == eNoData || state == eFailed;
  const RasterData& data = m_rasters.at(provider);
  return data && std::ranges::all_of(data->GetSegments(), [](const QzMapRasterSegment& segment) {
           const auto& texture = segment.m_texture;
           return texture && (texture->IsLoaded() || texture->Failed());
         });
}

bool QzMapTile::IsTrafficRenderable(eQzMapLoadedCriteria criteria) const {
  return IsTrafficFlowRenderable(criteria) && IsTrafficIncidentRenderable(criteria);
}

bool QzMapTile::IsTrafficFlowRenderable(eQzMapLoadedCriteria criteria) const {
  if (!(criteria & eCriteriaTrafficFlow)) return true;
  CreateTrafficIBOs(m_renderInterface.lock());
  return m_trafficFlowsReceived != eTrafficUnanswered;
}

bool QzMapTile::IsTrafficIncidentRenderable(eQzMapLoadedCriteria criteria) const {
  return !(criteria & eCriteriaTrafficIncidents) ||
         m_trafficIncidentsReceived != eTrafficUnanswered;
}

std::optional<uint64_t> QzMapTile::FramesSinceCreated(uint64_t frame) const {
  return framesSince(m_frameCreated, frame);
}

std::optional<uint64_t> QzMapTile::FramesSinceRendered(uint64_t frame) const {
  return framesSince(m_frameRendered, frame);
}

std::ostream& operator<<(std::ostream& stream, const QzMapTile& tile) {
  return stream << tile.GetTileId() << " State:"
                << " V:" << tile.GetTileDataState(eTileDataType_Vector)
                << " T:" << tile.GetTileDataState(eTileDataType_Traffic)
                << " A:" << tile.GetTileDataState(eTileDataType_Annotation);
}
