#include <gmock/gmock.h>

#include <sstream>

#include "renderer/config/QzMapClock.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/config/ViewShowConfig.h"
#include "renderer/packages/QzMapFlatLabelBuildData.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"
#include "support/Drawing.h"
#include "support/LogLines.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

template <class Builder>
QzMapRenderDataPtr<Builder> dataOf(size_t vertices,
                                   typename QzMapRenderData<Builder>::Segments segments = {}) {
  return QzMapGeometry<Builder>{std::move(segments),
                                typename QzMapRenderData<Builder>::Vertices(vertices)}
      .Release(nullptr);
}

struct TileModel : testing::Test {
  QzMapConfPtr conf = QzMapConf::DefaultView();
  QzMapTile tile{QzMapTileId({3, 5, 16}, 256),
                 {},
                 conf,
                 std::make_shared<QzMapStyleParamsFactory>(conf),
                 nullptr};
};

TEST_F(TileModel, EachFailureInARowWaitsFiveSecondsLonger) {
  QzMapClock::advance(0s);
  const auto secondsUntilRetry = [&] {
    // One error may end several requests.
    for (const auto state : {QzMapTile::eRequested, QzMapTile::eFailed, QzMapTile::eFailed})
      tile.SetTileDataState(eTileDataType_Vector, state);
    int seconds = 0;
    for (; tile.GetTileDataState(eTileDataType_Vector) == QzMapTile::eFailed; ++seconds)
      QzMapClock::advance(1s);
    return seconds;
  };
  for (const int expected : {6, 11, 16}) EXPECT_EQ(secondsUntilRetry(), expected);
  tile.SetTileDataState(eTileDataType_Vector, QzMapTile::eLoaded);
  for (const int expected : {6, 11}) EXPECT_EQ(secondsUntilRetry(), expected);
  tile.SetTileDataState(eTileDataType_Vector, QzMapTile::eFailed);
  tile.RetryFailures();
  EXPECT_EQ(tile.GetTileDataState(eTileDataType_Vector), QzMapTile::eNeedsLoad);
  EXPECT_EQ(secondsUntilRetry(), 6);
}

TEST_F(TileModel, TrafficIsDueOnlyAfterTheRoads) {
  tile.SetTileDataState(eTileDataType_Vector, QzMapTile::eRequested);
  std::ostringstream text;
  text << tile;
  EXPECT_EQ(text.str(), "TILE256:1536:2560:1 State: V:1 T:2 A:0");
  EXPECT_TRUE(tile.RequiresLoad(eCriteriaNone)) << "annotations always count";

  tile.SetTileDataState(eTileDataType_Annotation, QzMapTile::eRequested);
  EXPECT_FALSE(tile.RequiresLoad(eCriteriaRoads | eCriteriaTrafficFlow));
  tile.SetTileDataState(eTileDataType_Vector, QzMapTile::eLoaded);
  EXPECT_TRUE(tile.RequiresLoad(eCriteriaRoads | eCriteriaTrafficFlow));
  EXPECT_FALSE(tile.RequiresLoad(eCriteriaRoads));
}

TEST_F(TileModel, ACombinationOfCriteriaNeedsAllItsContents) {
  const auto renderable = [&] {
    std::vector<uint32_t> found;
    for (const uint32_t criteria : {0x1, 0x2, 0x3, 0x4, 0x8, 0x10, 0x11, 0x20, 0x44, 0x100, 0x393})
      if (tile.IsRenderable(eQzMapLoadedCriteria(criteria))) found.push_back(criteria);
    return found;
  };
  EXPECT_THAT(renderable(), IsEmpty());
  tile.SetOffsetEdgeRenderData(dataOf<QzMapOffsetEdgeBuilder>(0));
  tile.SetTileDataState(eTileDataType_Route, QzMapTile::eRequested);
  tile.SetTileDataState(eTileDataType_Aerial, QzMapTile::eNoData);
  EXPECT_THAT(renderable(), ElementsAre(0x1, 0x10));
  tile.SetCrossingRoutes({QzMapCRC("a")});
  EXPECT_THAT(renderable(), ElementsAre(0x1, 0x10)) << "the route's package is on its way";
  tile.SetOffsetRouteRenderData(QzMapCRC("a"), dataOf<QzMapOffsetEdgeBuilder>(0));
  EXPECT_THAT(renderable(), ElementsAre(0x1, 0x4, 0x10));
  tile.SetPolygonRenderData(dataOf<QzMapPolygonBuilder>(0));
  tile.SetTileDataState(eTileDataType_Terrain, QzMapTile::eFailed);
  tile.m_trafficFlowsReceived = QzMapTile::eTrafficNone;
  EXPECT_THAT(renderable(), ElementsAre(0x1, 0x2, 0x3, 0x4, 0x10, 0x11, 0x100));
  tile.m_trafficIncidentsReceived = QzMapTile::eTrafficSome;
  tile.SetTileDataState(eTileDataType_QzRasterRoad, QzMapTile::eNoData);
  EXPECT_THAT(renderable(), ElementsAre(0x1, 0x2, 0x3, 0x4, 0x10, 0x11, 0x20, 0x100, 0x393));
}

TEST_F(TileModel, ItsWeightFollowsWhatItHolds) {
  tile.SetPolygonRenderData(dataOf<QzMapPolygonBuilder>(100));
  tile.SetPolygonRenderData(dataOf<QzMapPolygonBuilder>(50));
  EXPECT_EQ(tile.SizeInBytes(), 600);
  tile.SetOffsetRouteRenderData(QzMapCRC("a"), dataOf<QzMapOffsetEdgeBuilder>(10));
  tile.SetFlatLabelRenderData(dataOf<QzMapFlatLabelBuilder>(10), nullptr, 1);
  tile.SetTextIconRenderData(3, dataOf<QzMapBillboardIconBuilder>(6));
  EXPECT_EQ(tile.SizeInBytes(), 600 + 200 + 160 + 96);
  tile.SetTileDataState(eTileDataType_Route, QzMapTile::eNeedsLoad);
  tile.ClearLabelData();
  tile.ClearAnnotationLayer(3);
  EXPECT_EQ(tile.SizeInBytes(), 600);
}

TEST_F(TileModel, FlowsSortTheTrafficIntoStrips) {
  const support::Drawing drawing;
  support::LogLines log;
  conf->ExtendFromJSON(R"({"edge": {"busy": {"traffic_enabled": true},
                                    "quiet": {"traffic_enabled": false}}})");
  const QzMapCRC a("a"), b("b");
  tile.SetOffsetTrafficRenderData(
      dataOf<QzMapOffsetEdgeTrafficBuilder>(1, {{QzMapCRC("traffic"),
                                                 {{a, 0, 4, "edge.busy"},
                                                  {QzMapCRC("unknown"), 4, 3, "edge.busy"},
                                                  {a, 7, 3, "edge.quiet"},
                                                  {b, 10, 3, "edge.busy"},
                                                  {a, 65534, 3, "edge.busy"},
                                                  {b, 70000, 3, "edge.busy"}}}}));
  const auto stripsFor = [&](QzMapTile::TrafficFlows flows) {
    tile.SetTrafficFlows(std::make_shared<QzMapTile::TrafficFlows>(std::move(flows)));
    tile.CreateTrafficIBOs(drawing.device);
    std::map<std::string, QzMapIBO::Indices> strips;
    for (const auto& [key, strip] : tile.GetTrafficIBOMap())
      strips[key.first + " " + key.second] = *strip->GetIndices();
    return strips;
  };
  using testing::Pair;
  EXPECT_THAT(stripsFor({{a, "jam"}, {b, "jam"}}),
              ElementsAre(Pair("jam edge.busy", ElementsAre(0, 1, 2, 3, 3, 10, 10, 11, 12))));
  conf->SetParam("view.debug.traffic.debug_intermittent", true);
  EXPECT_THAT(stripsFor({{a, "jam"}, {b, "free"}}),
              ElementsAre(Pair("debug_unknown edge.busy", ElementsAre(4, 5, 6)),
                          Pair("free edge.busy", ElementsAre(10, 11, 12)),
                          Pair("jam edge.busy", ElementsAre(0, 1, 2, 3))));
  EXPECT_THAT(stripsFor({}), IsEmpty());
  EXPECT_EQ(log.count("16-bit"), 1);
}

TEST_F(TileModel, DirtyLayersAddUpUnlessAllAreDue) {
  tile.RequestAnnotationLayers({1});
  EXPECT_THAT(tile.GetDirtyAnnotationLayers(), IsEmpty());
  tile.SetTileDataState(eTileDataType_Annotation, QzMapTile::eLoaded);
  tile.RequestAnnotationLayers({1});
  tile.RequestAnnotationLayers({2});
  EXPECT_THAT(tile.GetDirtyAnnotationLayers(), ElementsAre(1, 2));
  EXPECT_EQ(tile.GetTileDataState(eTileDataType_Annotation), QzMapTile::eNeedsLoad);
  tile.SetTileDataState(eTileDataType_Annotation, QzMapTile::eNoData);
  EXPECT_THAT(tile.GetDirtyAnnotationLayers(), IsEmpty());
}

TEST_F(TileModel, FlatLabelsAreAskedForOnceAZoomAndAgainWhenTheyAreGone) {
  const auto source = std::make_shared<QzMapFlatLabelBuildData>();
  EXPECT_FALSE(tile.TextNeedsBuild(1, true));
  tile.SetFlatLabelRenderData(nullptr, source, QzMapTile::noTextZoom);
  EXPECT_TRUE(tile.TextNeedsBuild(1, false));
  tile.MarkRequestedTextZoomLevel(1);
  EXPECT_FALSE(tile.TextNeedsBuild(1, true));
  tile.SetFlatLabelRenderData(dataOf<QzMapFlatLabelBuilder>(6), source, 1);
  EXPECT_FALSE(tile.TextNeedsBuild(2, false));
  EXPECT_TRUE(tile.TextNeedsBuild(2, true));
  tile.ClearLabelData();
  EXPECT_TRUE(tile.TextNeedsBuild(1, false));
}

TEST_F(TileModel, AnAnnotationChangesTheImagesOfItsIcons) {
  const auto own = std::make_shared<QzMapIconImage>(), other = std::make_shared<QzMapIconImage>();
  tile.AddDynamicTexture(7, std::make_shared<QzMapIconImage>());
  tile.AddDynamicTexture(7, own);
  tile.AddDynamicTexture(8, other);
  QzMapAnnotationParams params;
  params.SetIconName("new.png");
  params.SetTexCoordRight(0.5);
  tile.SetDynamicTextureInfo(7, params);
  EXPECT_EQ(own->name, "new.png");
  EXPECT_EQ(own->right, 0.5);
  EXPECT_EQ(other->name, "");
}

TEST_F(TileModel, CriteriaFollowWhatTheViewShows) {
  conf->ExtendFromJSON(R"({"view": {"defaults": {"show_route": false,
    "show_traffic_highlight": true, "show_traffic_incidents": false}}})");
  const ViewShowConfig show(conf);
  EXPECT_EQ(QzMapGetLoadedCriteria(show, eRasterEnable_None, 12, 9, 9), 0x403);
  EXPECT_EQ(QzMapGetLoadedCriteria(show, eRasterEnable_None, 9, 9, 9), 0x503);
  EXPECT_EQ(QzMapGetLoadedCriteria(show, eRasterEnable_TerrainAerial, 12, 9, 9), 0x793);
  EXPECT_THAT(QzMapCriteriaList(eQzMapLoadedCriteria(0x525), eRasterEnable_Road),
              ElementsAre(0x1, 0x4, 0x100, 0x3, 0x20));
}

}  // namespace
