// What a tile holds, and what that weighs.

#include <algorithm>

#include "renderer/styles/QzMapAnnotationParams.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

// Weighs the vertices alone. An empty pointer weighs 0, which lets Replace measure a slot that was
// never filled or is being emptied.
template <class Builder>
int32_t vertexBytes(const QzMapRenderDataPtr<Builder>& data) {
  using Vertex = typename QzMapRenderData<Builder>::Vertex;
  return data ? int32_t(data->VertexCount() * sizeof(Vertex)) : 0;
}

template <class Builder>
int32_t bytesOf(const QzMapRenderDataPtr<Builder>& data) {
  return vertexBytes(data);
}

// Adds to the vertices the stated size of each segment that has a texture. A segment that states a
// size but has no texture adds nothing, so missing textures must be taken over before the data is
// weighed.
int32_t bytesOf(const QzMapTile::RasterData& data) {
  if (!data) return 0;
  uint32_t bytes = vertexBytes(data);
  for (const QzMapRasterSegment& segment : data->GetSegments()) {
    if (segment.m_texture) bytes += segment.m_textureSize;
  }
  return int32_t(bytes);
}

// Pairs segments by index. A new segment with a size but no texture gets the texture of its
// earlier counterpart, while a size of 0 leaves it without one. With three new segments and two
// earlier ones, only indexes 0 and 1 are looked at.
void takeOverTextures(std::vector<QzMapRasterSegment>& segments,
                      const std::vector<QzMapRasterSegment>& earlier) {
  for (size_t i = 0; i < std::min(segments.size(), earlier.size()); ++i) {
    if (!segments[i].m_texture && segments[i].m_textureSize != 0)
      segments[i].m_texture = earlier[i].m_texture;
  }
}

}  // namespace

// Keeps m_sizeInBytes equal to the weight of all that is held, so data that goes into or out of a
// slot has to pass through here or adjust the sum itself. Going from 400 to 1000 bytes adds 600,
// and replacing with empty data takes the old weight off.
template <class Data>
void QzMapTile::Replace(Data& held, Data data) {
  // Has to come before the move, which would leave `data` empty and weighing 0.
  m_sizeInBytes += bytesOf(data) - bytesOf(held);
  held = std::move(data);
}

void QzMapTile::SetOffsetEdgeRenderData(EdgeData data) { Replace(m_edges, std::move(data)); }

void QzMapTile::SetOffsetPatternedEdgeRenderData(PatternedEdgeData data) {
  Replace(m_patternedEdges, std::move(data));
}

void QzMapTile::SetOffsetTrafficRenderData(TrafficData data) {
  Replace(m_traffic, std::move(data));
  // The index buffers point into the vertices just replaced. Forgetting m_indexedFlows as well
  // makes CreateTrafficIBOs index the new vertices even if the flows are still the same object;
  // otherwise it would return early.
  m_trafficIBOs.clear();
  m_indexedFlows.reset();
}

void QzMapTile::SetArrowRenderData(ArrowData data) { Replace(m_arrows, std::move(data)); }

void QzMapTile::SetPolygonRenderData(PolygonData data) { Replace(m_polygons, std::move(data)); }

void QzMapTile::SetTextIconRenderData(eQzMapLayer layer, IconData data) {
  Replace(m_textIcons[layer], std::move(data));
}

void QzMapTile::SetAnnotationIconRenderData(eQzMapLayer layer, IconData data) {
  Replace(m_annotationIcons[layer], std::move(data));
}

void QzMapTile::SetOffsetRouteRenderData(const QzMapCRC& route, EdgeData data) {
  const std::lock_guard lock(m_stateMutex);
  // Until crossing routes have been set, data for any route is taken. After that, data for a route
  // outside the set is dropped, so a late result can't bring back a route that KeepRoutes removed.
  if (!m_crossingRoutes || m_crossingRoutes->contains(route))
    Replace(m_routes[route], std::move(data));
}

QzMapTile::EdgeData QzMapTile::GetOffsetRouteRenderData(const QzMapCRC& route) const {
  const std::lock_guard lock(m_stateMutex);
  const auto found = m_routes.find(route);
  return found == m_routes.end() ? nullptr : found->second;
}

void QzMapTile::SetCrossingRoutes(std::set<QzMapCRC> routes) {
  const std::lock_guard lock(m_stateMutex);
  // Runs before the move, since it still reads `routes`.
  KeepRoutes(routes);
  m_crossingRoutes = std::move(routes);
}

// The set of crossing routes stays as it is, so data for those routes is accepted again
// afterwards.
void QzMapTile::ClearRouteData() {
  const std::lock_guard lock(m_stateMutex);
  KeepRoutes({});
}

// Takes no lock itself: both callers already hold m_stateMutex.
void QzMapTile::KeepRoutes(const std::set<QzMapCRC>& routes) {
  std::erase_if(m_routes, [&](const auto& route) {
    if (routes.contains(route.first)) return false;
    // Erasing from the map bypasses Replace, so the weight is taken off by hand.
    m_sizeInBytes -= bytesOf(route.second);
    return true;
  });
}

// Empty data is ignored and leaves the held raster in place, so this can't be used to clear one.
void QzMapTile::SetRasterTileRenderData(eProviderType provider, RasterData data) {
  if (!data) return;
  const std::lock_guard lock(m_stateMutex);
  RasterData& held = m_rasters.at(provider);
  // Must happen before Replace, while the earlier segments still exist and so that the textures
  // taken over count in the new weight.
  if (held) takeOverTextures(data->GetSegments(), held->GetSegments());
  Replace(held, std::move(data));
}

QzMapTile::RasterData QzMapTile::GetRasterTileRenderData(eProviderType provider) const {
  const std::lock_guard lock(m_stateMutex);
  return m_rasters.at(provider);
}

// Two zooms are tracked: m_textZoomLevel belongs to the labels last set here,
// m_requestedTextZoomLevel to the build last asked for. The source is kept beside the labels so
// that they can be built again for another zoom.
void QzMapTile::SetFlatLabelRenderData(FlatLabelData data,
                                       std::shared_ptr<QzMapFlatLabelBuildData> source,
                                       float textZoom) {
  const std::lock_guard lock(m_stateMutex);
  // Labels that are gone must be asked for again, also at the zoom that they had.
  if (!data) m_requestedTextZoomLevel = noTextZoom;
  m_flatLabelSource = std::move(source);
  Replace(m_flatLabels, std::move(data));
  m_textZoomLevel = textZoom;
}

QzMapTile::FlatLabelData QzMapTile::GetFlatLabelRenderData() const {
  const std::lock_guard lock(m_stateMutex);
  return m_flatLabels;
}

std::shared_ptr<QzMapFlatLabelBuildData> QzMapTile::GetFlatLabelBuildData() const {
  const std::lock_guard lock(m_stateMutex);
  return m_flatLabelSource;
}

// A source with empty data is a valid state: it makes BillboardLabelsNeedBuild return true until
// the built labels are set.
void QzMapTile::SetBillboardLabelRenderData(BillboardLabelData data, QzMapLabelsPtr source) {
  const std::lock_guard lock(m_stateMutex);
  m_billboardLabelSource = std::move(source);
  Replace(m_billboardLabels, std::move(data));
}

QzMapTile::BillboardLabelData QzMapTile::GetBillboardLabelRenderData() const {
  const std::lock_guard lock(m_stateMutex);
  return m_billboardLabels;
}

QzMapLabelsPtr QzMapTile::GetBillboardLabelBuildData() const {
  const std::lock_guard lock(m_stateMutex);
  return m_billboardLabelSource;
}

// Drops only the built labels. Their sources stay, so BillboardLabelsNeedBuild and TextNeedsBuild
// can report that they have to be built again.
void QzMapTile::ClearLabelData() {
  const std::lock_guard lock(m_stateMutex);
  Replace(m_flatLabels, {});
  Replace(m_billboardLabels, {});
  m_requestedTextZoomLevel = noTextZoom;
}

bool QzMapTile::BillboardLabelsNeedBuild() const {
  const std::lock_guard lock(m_stateMutex);
  return m_billboardLabelSource && !m_billboardLabels;
}

// A zoom that was already requested is not asked for twice. With labels held at zoom 15 and none
// requested at 16, asking for 16 gives false without `force` and true with it. After
// MarkRequestedTextZoomLevel(16) it gives false either way. Without labels, `force` makes no
// difference.
bool QzMapTile::TextNeedsBuild(float textZoom, bool force) const {
  const std::lock_guard lock(m_stateMutex);
  if (!m_flatLabelSource || m_requestedTextZoomLevel == textZoom) return false;
  return !m_flatLabels || (force && m_textZoomLevel != textZoom);
}

void QzMapTile::MarkRequestedTextZoomLevel(float textZoom) {
  const std::lock_guard lock(m_stateMutex);
  m_requestedTextZoomLevel = textZoom;
}

float QzMapTile::GetRequestedTextZoomLevel() const {
  const std::lock_guard lock(m_stateMutex);
  return m_requestedTextZoomLevel;
}

float QzMapTile::GetTextZoomLevel() const {
  const std::lock_guard lock(m_stateMutex);
  return m_textZoomLevel;
}

void QzMapTile::AddLandmarks(const QzMapLandmarksPtr& landmarks) {
  if (std::ranges::find(m_landmarks, landmarks) == m_landmarks.end())
    m_landmarks.push_back(landmarks);
}

void QzMapTile::SetLandmarkRefs(std::vector<QzMapLandmarkRef> refs) {
  const std::lock_guard lock(m_stateMutex);
  m_landmarkRefs = std::move(refs);
}

std::vector<QzMapLandmarkRef> QzMapTile::GetLandmarkRefs() const {
  const std::lock_guard lock(m_stateMutex);
  return m_landmarkRefs;
}

void QzMapTile::AddFlatLabelCullObject(QzMapCullObjectPtr object) {
  m_flatLabelObjects.push_back(std::move(object));
}

void QzMapTile::AddBillboardIconCullObject(QzMapCullObjectPtr object) {
  m_iconObjects.push_back(std::move(object));
}

void QzMapTile::AddBillboardLabelCullObject(QzMapCullObjectPtr object) {
  m_billboardLabelObjects.push_back(std::move(object));
}

// Counts labels only: 3 billboard and 2 flat label objects give 5, however many icon objects or
// expired labels there are.
int32_t QzMapTile::GetCullObjectCount() const {
  return int32_t(m_billboardLabelObjects.size() + m_flatLabelObjects.size());
}

// Sets the objects aside for GetAndReleaseExpiredFlatLabelCullObjects. Collect them before
// clearing again, because the assignment replaces the ones set aside earlier.
void QzMapTile::ClearFlatLabelCullObjects() {
  m_expiredFlatLabelObjects = std::exchange(m_flatLabelObjects, {});
}

QzMapCullObjects QzMapTile::GetAndReleaseExpiredFlatLabelCullObjects() {
  return std::exchange(m_expiredFlatLabelObjects, {});
}

void QzMapTile::ClearAnnotationLayer(eQzMapLayer layer) {
  std::erase_if(m_iconObjects, [layer](const QzMapCullObjectPtr& object) {
    if (object->GetAnnotationLayer() != layer) return false;
    // Dropping the pointer only ends this tile's hold on the object. Disabling it first also tells
    // whoever else still holds it.
    object->SetEnabled(false);
    return true;
  });
  // Geometry from a builder to which nothing was added stands in for both icon sets of the layer.
  // Going through the setters keeps the weight right.
  const IconData none = QzMapGeometry<QzMapBillboardIconBuilder>().Release(nullptr);
  SetAnnotationIconRenderData(layer, none);
  SetTextIconRenderData(layer, none);
}

void QzMapTile::AddDynamicTexture(uint64_t annotationId,
                                  const std::shared_ptr<QzMapIconImage>& image) {
  if (annotationId == 0 || !image) return;
  auto& images = m_dynamicTextures[annotationId];
  // The images are held weakly, so the tile doesn't keep them alive. Removing dead entries and the
  // image itself before the push keeps the list short and free of duplicates, even if the same
  // image is added repeatedly.
  std::erase_if(images, [&](const auto& held) { return held.expired() || held.lock() == image; });
  images.push_back(image);
}

void QzMapTile::SetDynamicTextureInfo(uint64_t annotationId, const QzMapAnnotationParams& params) {
  const auto found = m_dynamicTextures.find(annotationId);
  if (found == m_dynamicTextures.end()) return;
  // Writes through to the shared image objects, so their other holders see the new name and
  // texture coordinates too. lock() keeps an image alive during the write, and images that are
  // already gone are skipped.
  for (const auto& held : found->second) {
    if (const auto image = held.lock()) {
      *image = {params.GetIconName(), float(params.GetTexCoordLeft()),
                float(params.GetTexCoordBottom()), float(params.GetTexCoordRight()),
                float(params.GetTexCoordTop())};
    }
  }
}
