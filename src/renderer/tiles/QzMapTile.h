#pragma once

#include <array>
#include <atomic>
#include <iosfwd>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "renderer/buffers/QzMapIBO.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/culling/QzMapCullFrame.h"
#include "renderer/features/QzMapLabel.h"
#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/packages/QzMapLandmarks.h"
#include "renderer/packages/QzMapRenderData.h"
#include "renderer/proxies/QzMapRasterTileData.h"
#include "renderer/proxies/QzMapTileDataStates.h"
#include "renderer/tiles/QzMapLoadedCriteria.h"

class QzMapConf;
class QzMapStyleParamsFactory;
class QzMapTileRouteProxy;
struct QzMapFlatLabelBuildData;

// One square of the map: how the loading of each kind of its data stands, and what has been built
// from that data.
//
// Its members are grouped by who may call them. Its two locks are never held together.
class QzMapTile : public QzMapTileDataStates, public IQzMapCullTile {
 public:
  using eProviderType = QzMapRasterTileData::eProviderType;
  using EdgeData = QzMapRenderDataPtr<QzMapOffsetEdgeBuilder>;
  using PatternedEdgeData = QzMapRenderDataPtr<QzMapOffsetPatternedEdgeBuilder>;
  using TrafficData = QzMapRenderDataPtr<QzMapOffsetEdgeTrafficBuilder>;
  using ArrowData = QzMapRenderDataPtr<QzMapArrowBuilder>;
  using PolygonData = QzMapRenderDataPtr<QzMapPolygonBuilder>;
  using FlatLabelData = QzMapRenderDataPtr<QzMapFlatLabelBuilder>;
  using BillboardLabelData = QzMapRenderDataPtr<QzMapBillboardLabelBuilder>;
  using IconData = QzMapRenderDataPtr<QzMapBillboardIconBuilder>;
  using RasterData = QzMapRenderDataPtr<QzMapRasterTileBuilder>;
  using IconLayers = std::map<eQzMapLayer, IconData>;
  // From a flow to the key of its traffic style.
  using TrafficFlows = std::map<QzMapCRC, std::string>;
  // By the keys of the traffic style and of the road's style.
  using TrafficIBOMap = std::map<std::pair<std::string, std::string>, QzMapIBOPtr>;
  using ElevationVBO = QzMapVBOPtr<Qz::math::VertexP3>;

  enum eTrafficReceived : int32_t { eTrafficUnanswered, eTrafficNone, eTrafficSome };
  using eRenderedToTexture = int32_t;  // a set of flags

  // The id must have a zoom.
  QzMapTile(QzMapTileId id, Qz::Graphics::RenderInterfaceWeakPtr renderInterface,
            std::shared_ptr<QzMapConf> conf, std::shared_ptr<QzMapStyleParamsFactory> styles,
            std::shared_ptr<QzMapTileRouteProxy> routeProxy);

  // The kind of data whose state is that of a provider's pictures.
  static eTileDataType DataTypeOf(eProviderType provider);
  static constexpr bool DataRequiresLoad(eState state) {
    return state == eNeedsLoad || state == eReload;
  }

  // For any thread.

  const QzMapTileId& GetTileId() const { return m_id; }
  // Its south-western corner.
  const Qz::math::Point3d& GetOrigin() const { return m_origin; }
  uint32_t GetZoomLevel() const { return m_zoomLevel; }
  uint32_t GetTileSize() const { return m_id.TileSize(); }
  const std::shared_ptr<QzMapConf>& PresentationConfig() const { return m_conf; }
  const std::shared_ptr<QzMapStyleParamsFactory>& StyleParamsFactory() const { return m_styles; }
  const std::shared_ptr<QzMapTileRouteProxy>& TileRouteProxy() const { return m_routeProxy; }
  // Of its vertices and pictures.
  int32_t SizeInBytes() const { return m_sizeInBytes; }

  void SetVersion(const std::string& version);
  std::optional<std::string> GetVersion() const;

  // A failure whose delay has passed reads as "needs load"; the delay grows with each failure in a
  // row. Traffic reads as loaded while the roads are not, so that it is asked for after them.
  eState GetTileDataState(eTileDataType kind) const;
  // Routes that need loading are dropped.
  void SetTileDataState(eTileDataType kind, eState state) override;
  // The same for a request's outcome. A reload that was ordered meanwhile stays due.
  void SetTileDataResult(eTileDataType kind, eQzMapRequestResult result);
  // What is requested needs loading again.
  void CancelAllPendingData();
  // What has failed needs loading at once, and the delays start anew.
  void RetryFailures();
  bool HasPendingData() const;
  bool RequiresLoad(eQzMapLoadedCriteria criteria) const;

  // No layers stand for all, here and in the answer.
  void RequestAnnotationLayers(const std::set<eQzMapLayer>& layers);
  std::set<eQzMapLayer> GetDirtyAnnotationLayers() const;

  void SetOffsetRouteRenderData(const QzMapCRC& route, EdgeData data);
  EdgeData GetOffsetRouteRenderData(const QzMapCRC& route) const;
  // Names the routes that cross it now: the data of others is dropped, and refused when it is late.
  void SetCrossingRoutes(std::set<QzMapCRC> routes);
  void ClearRouteData();

  // A picture that came with earlier data is taken over from it. Null changes nothing.
  void SetRasterTileRenderData(eProviderType provider, RasterData data);
  RasterData GetRasterTileRenderData(eProviderType provider) const;

  void SetFlatLabelRenderData(FlatLabelData data, std::shared_ptr<QzMapFlatLabelBuildData> source,
                              float textZoom);
  FlatLabelData GetFlatLabelRenderData() const;
  std::shared_ptr<QzMapFlatLabelBuildData> GetFlatLabelBuildData() const;
  void SetBillboardLabelRenderData(BillboardLabelData data, QzMapLabelsPtr source);
  BillboardLabelData GetBillboardLabelRenderData() const;
  QzMapLabelsPtr GetBillboardLabelBuildData() const;
  // Keeps what the labels were built from.
  void ClearLabelData();
  bool BillboardLabelsNeedBuild() const;
  // Whether flat labels are missing, or, when forced, of another zoom, and not yet asked for.
  bool TextNeedsBuild(float textZoom, bool force) const;
  void MarkRequestedTextZoomLevel(float textZoom);
  // Both are noTextZoom at first.
  float GetRequestedTextZoomLevel() const;
  float GetTextZoomLevel() const override;

  // They replace the colours of the traffic at the next test of whether it can be drawn.
  void SetTrafficFlows(std::shared_ptr<const TrafficFlows> flows);
  std::atomic<eTrafficReceived> m_trafficFlowsReceived = eTrafficUnanswered;
  std::atomic<eTrafficReceived> m_trafficIncidentsReceived = eTrafficUnanswered;

  void SetLandmarkRefs(std::vector<QzMapLandmarkRef> refs);
  std::vector<QzMapLandmarkRef> GetLandmarkRefs() const;

  // For the drawing thread.

  bool IsRenderable(eQzMapLoadedCriteria criteria) const;
  // Also when no picture is going to come.
  bool TextureIsRenderable(eProviderType provider) const;
  bool IsTrafficRenderable(eQzMapLoadedCriteria criteria) const;
  bool IsTrafficFlowRenderable(eQzMapLoadedCriteria criteria) const;
  bool IsTrafficIncidentRenderable(eQzMapLoadedCriteria criteria) const;

  void SetOffsetEdgeRenderData(EdgeData data);
  const EdgeData& GetOffsetEdgeRenderData() const { return m_edges; }
  void SetOffsetPatternedEdgeRenderData(PatternedEdgeData data);
  const PatternedEdgeData& GetOffsetPatternedEdgeRenderData() const { return m_patternedEdges; }
  void SetOffsetTrafficRenderData(TrafficData data);
  const TrafficData& GetOffsetTrafficRenderData() const { return m_traffic; }
  void SetArrowRenderData(ArrowData data);
  const ArrowData& GetArrowRenderData() const { return m_arrows; }
  void SetPolygonRenderData(PolygonData data);
  const PolygonData& GetPolygonRenderData() const { return m_polygons; }
  void SetTextIconRenderData(eQzMapLayer layer, IconData data);
  const IconLayers& GetTextIconRenderData() const { return m_textIcons; }
  void SetAnnotationIconRenderData(eQzMapLayer layer, IconData data);
  const IconLayers& GetAnnotationIconRenderData() const { return m_annotationIcons; }
  void AddLandmarks(const QzMapLandmarksPtr& landmarks);
  const std::vector<QzMapLandmarksPtr>& GetLandmarks() const { return m_landmarks; }

  // Does nothing unless the flows or the traffic's vertices are new.
  void CreateTrafficIBOs(const Qz::Graphics::RenderInterfacePtr& renderInterface) const;
  const TrafficIBOMap& GetTrafficIBOMap() const { return m_trafficIBOs; }

  void AddFlatLabelCullObject(QzMapCullObjectPtr object);
  void AddBillboardIconCullObject(QzMapCullObjectPtr object);
  void AddBillboardLabelCullObject(QzMapCullObjectPtr object);
  const QzMapCullObjects& GetFlatLabelCullObjects() const override { return m_flatLabelObjects; }
  const QzMapCullObjects& GetBillboardIconCullObjects() const override { return m_iconObjects; }
  const QzMapCullObjects& GetBillboardLabelCullObjects() const override {
    return m_billboardLabelObjects;
  }
  // Of labels only.
  int32_t GetCullObjectCount() const;
  // They become the expired ones.
  void ClearFlatLabelCullObjects();
  QzMapCullObjects GetAndReleaseExpiredFlatLabelCullObjects() override;
  void ClearBillboardLabelCullObjects() { m_billboardLabelObjects.clear(); }

  // Takes away the icons of both kinds, and disables their cull objects.
  void ClearAnnotationLayer(eQzMapLayer layer);
  // Whether a layer shows is for the cull system to say: a tile has nothing to do.
  void EnableAnnotationLayer(eQzMapLayer) {}
  void DisableAnnotationLayer(eQzMapLayer) {}

  // Remembers an icon's image weakly, so that its annotation can change it later.
  void AddDynamicTexture(uint64_t annotationId, const std::shared_ptr<QzMapIconImage>& image);
  void SetDynamicTextureInfo(uint64_t annotationId, const QzMapAnnotationParams& params);

  // In global units; 0 without a heightmap.
  float ElevationAtPoint(const Qz::math::Point3d& point) const;
  // In metres. False until they are calculated, and for level ground.
  bool GetMinAndMaxElevation(float& min, float& max) const;
  void CalculateMinAndMaxElevation();
  // A grid over the unit square, lifted to the tile's heights. A vertex whose z is not 0 hangs
  // below the surface, as a skirt. Null without a heightmap.
  const ElevationVBO& GetElevationVBO(
      const Qz::Graphics::RenderInterfacePtr& renderInterface,
      const std::shared_ptr<const std::vector<Qz::math::VertexP3>>& grid);

  bool RenderedToTexture(eProviderType provider, eRenderedToTexture flag) const {
    return m_renderedToTexture.at(provider) & flag;
  }
  void MarkRenderedToTexture(eProviderType provider, eRenderedToTexture flag) {
    m_renderedToTexture.at(provider) |= flag;
  }

  // Frame numbers never decrease. An age is missing until its frame has been set.
  void SetFrameCreated(uint64_t frame) { m_frameCreated = frame; }
  void SetFrameRendered(uint64_t frame) { m_frameRendered = frame; }
  std::optional<uint64_t> FramesSinceCreated(uint64_t frame) const;
  std::optional<uint64_t> FramesSinceRendered(uint64_t frame) const;

 private:
  struct Loading {
    eState state = eNeedsLoad;
    int64_t failures = 0;     // in a row
    int64_t retrySecond = 0;  // of the clock
  };

  // These need m_stateMutex.
  eState ReadState(eTileDataType kind) const;
  void WriteState(eTileDataType kind, eState state);
  void KeepRoutes(const std::set<QzMapCRC>& routes);

  template <class Data>
  void Replace(Data& held, Data data);
  bool RoutesAreRenderable() const;
  void AddTrafficIndices(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                         const TrafficFlows& flows) const;
  // Null until it is loaded.
  std::shared_ptr<QzMapTexture> Heightmap() const;

  // Read for every cached tile in every frame, hence together.
  std::atomic<int32_t> m_sizeInBytes = 0;
  std::optional<uint64_t> m_frameCreated;
  std::optional<uint64_t> m_frameRendered;

  const QzMapTileId m_id;
  const uint32_t m_zoomLevel;
  const Qz::math::Point3d m_origin;
  const Qz::Graphics::RenderInterfaceWeakPtr m_renderInterface;
  const std::shared_ptr<QzMapConf> m_conf;
  const std::shared_ptr<QzMapStyleParamsFactory> m_styles;
  const std::shared_ptr<QzMapTileRouteProxy> m_routeProxy;
  const QzMapParam<bool> m_showUnknownTraffic;

  EdgeData m_edges;
  PatternedEdgeData m_patternedEdges;
  TrafficData m_traffic;
  ArrowData m_arrows;
  PolygonData m_polygons;
  IconLayers m_textIcons;
  IconLayers m_annotationIcons;
  std::vector<QzMapLandmarksPtr> m_landmarks;
  QzMapCullObjects m_flatLabelObjects;
  QzMapCullObjects m_expiredFlatLabelObjects;
  QzMapCullObjects m_billboardLabelObjects;
  QzMapCullObjects m_iconObjects;
  std::map<uint64_t, std::vector<std::weak_ptr<QzMapIconImage>>> m_dynamicTextures;
  std::array<eRenderedToTexture, QzMapRasterTileData::eProviderTypeCount> m_renderedToTexture{
      1, 1, 1, 1, 1};
  std::optional<std::pair<float, float>> m_elevationRange;
  std::weak_ptr<QzMapTexture> m_measuredHeightmap;  // what the range and the mesh were made from
  ElevationVBO m_elevationVBO;
  mutable TrafficIBOMap m_trafficIBOs;
  mutable std::shared_ptr<const TrafficFlows> m_indexedFlows;
  mutable bool m_loggedTrafficOverflow = false;

  mutable std::mutex m_trafficMutex;  // guards the flows
  std::shared_ptr<const TrafficFlows> m_trafficFlows;

  mutable std::mutex m_stateMutex;  // guards what follows
  std::array<Loading, eTileDataTypeEnd> m_tileDataStates;
  std::set<eQzMapLayer> m_dirtyAnnotationLayers;
  std::optional<std::string> m_version;
  std::map<QzMapCRC, EdgeData> m_routes;
  std::optional<std::set<QzMapCRC>> m_crossingRoutes;
  std::array<RasterData, QzMapRasterTileData::eProviderTypeCount> m_rasters;
  FlatLabelData m_flatLabels;
  std::shared_ptr<QzMapFlatLabelBuildData> m_flatLabelSource;
  BillboardLabelData m_billboardLabels;
  QzMapLabelsPtr m_billboardLabelSource;
  float m_textZoomLevel = noTextZoom;
  float m_requestedTextZoomLevel = noTextZoom;
  std::vector<QzMapLandmarkRef> m_landmarkRefs;
};

using QzMapTilePtr = std::shared_ptr<QzMapTile>;
using QzMapTileWeakPtr = std::weak_ptr<QzMapTile>;

std::ostream& operator<<(std::ostream& stream, const QzMapTile& tile);
