#include <cmath>

#include "../images/ImageFiles.h"
#include "TileWorks.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/loading/QzMapAnnotationDataImpl.h"
#include "renderer/loading/QzPruningMap.h"
#include "renderer/packages/QzMapFlatLabelBuildData.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "support/LogLines.h"

namespace {

using namespace std::chrono_literals;
using namespace Qz::math;
using testing::ElementsAre;
using testing::IsEmpty;
using Raster = QzMapRasterTileData;

constexpr auto complete = eQzMapRequestResult_Complete;

struct TileRequests : TileWorks {
  QzMapTilePtr create(uint32_t column, ViewShowConfigMask mask = 0) {
    return factory.Create({30000 + column, 32768, 16}, conf, styles, routes, mask);
  }
  // A tile whose requests have reached the sources.
  QzMapTilePtr ask(ViewShowConfigMask mask = 0, uint32_t column = 0) {
    QzMapTilePtr tile = create(column, mask);
    factory.Build();
    return tile;
  }
  void askAgain(const QzMapTilePtr& tile, ViewShowConfigMask mask = 0) {
    factory.Refurbish(tile, mask);
    factory.Build();
  }
  void deliverAll() {
    for (int frame = 0; frame < 20; ++frame) deliver();
  }
  static void send(Raster& request, const std::string& name, const std::string& file) {
    const QzMapResource bytes = QzMapResource::CopyOf(file);
    request.AddTexture(name, bytes.data, bytes.size);
    request.SetRequestResult(complete);
  }
  static void announce(Raster& request, const std::string& name) {
    double north, east, south, west;
    request.GetTileBounds(north, east, south, west);
    request.AddRasterTile(name, north, east, south, west);
  }
};

TEST_F(TileRequests, TheMaskChoosesThePictures) {
  using Asked = std::vector<std::pair<Raster::eProviderType, int>>;
  const std::pair<ViewShowConfigMask, Asked> cases[] = {
      {eShow_Roads, {}},
      {eShow_AerialPhotos | eShow_RasterRoad, {{Raster::eAerial, -1}, {Raster::eRasterRoad, -1}}},
      {eShow_AerialPhotos | eShow_TerrainAerial, {{Raster::eAerial, -2}, {Raster::eHeightmap, -1}}},
      {eShow_TerrainQzRasterRoad, {{Raster::eHeightmap, -1}, {Raster::eQzRasterRoad, -1}}},
  };
  for (const auto& [mask, expected] : cases) {
    ask(mask);
    const auto offsets = std::exchange(proxies->pictures->levelOffsets, {});
    Asked asked;
    for (const auto& request : proxies->pictures->take())
      asked.emplace_back(request->GetProviderType(), offsets.at(asked.size()));
    EXPECT_EQ(asked, expected) << mask;
  }
  EXPECT_THAT(proxies->landmarks->take(), IsEmpty());
  EXPECT_EQ(factory.Create({0, 0, 18}, conf, styles, routes, 0), nullptr);
}

TEST_F(TileRequests, TheNewestDecisionIsServedFirstAndWithdrawsTheOlder) {
  const QzMapTilePtr a = create(0), b = create(1), c = create(2);
  factory.Refurbish(a, eShow_Landmarks);
  factory.Return(b);
  factory.Build();
  std::vector<QzMapTileId> asked;
  const auto requests = proxies->vectors->take();
  for (const auto& request : requests) asked.push_back(request->GetTileId());
  EXPECT_THAT(asked, ElementsAre(c->GetTileId(), a->GetTileId()));
  EXPECT_EQ(proxies->landmarks->take().size(), 1u);

  factory.Return(a);
  askAgain(a);
  EXPECT_EQ(proxies->vectors->cancelled, 0);
  EXPECT_THAT(proxies->vectors->take(), IsEmpty());
}

TEST_F(TileRequests, CancellingReachesTheRequestsOfEveryRound) {
  const QzMapTilePtr tile = ask(eShow_TrafficHighlight);
  EXPECT_THAT(proxies->traffic->take(), IsEmpty());
  const auto roads = proxies->vectors->takeOne();
  roads->SetVersion("7");
  roads->SetRequestResult(complete);
  askAgain(tile, eShow_TrafficHighlight);
  const auto traffic = proxies->traffic->takeOne();
  EXPECT_EQ(traffic->GetVersion(), "7");
  tile->SetTileDataState(eTileDataType_Traffic, QzMapTile::eNeedsLoad);  // it took too long
  askAgain(tile, eShow_TrafficHighlight);

  factory.Refurbish(tile, 0);
  factory.Return(tile);
  factory.Build();
  EXPECT_EQ(proxies->traffic->cancelled, 2);
  EXPECT_EQ(proxies->annotations->cancelled, 1);
  EXPECT_EQ(tile->GetTileDataState(eTileDataType_Traffic), QzMapTile::eNeedsLoad);
  EXPECT_EQ(tile->GetTileDataState(eTileDataType_Vector), QzMapTile::eLoaded);
}

TEST_F(TileRequests, AResultSetsTheStateOfATileThatLivesAndHasNoReloadDue) {
  for (const auto& [result, state] : {std::pair(eQzMapRequestResult_Fail, QzMapTile::eFailed),
                                      {eQzMapRequestResult_NotFound, QzMapTile::eNoData}}) {
    const QzMapTilePtr tile = ask();
    proxies->vectors->takeOne()->SetRequestResult(result);
    EXPECT_EQ(tile->GetTileDataState(eTileDataType_Vector), state);
  }
  ask();
  proxies->vectors->takeOne()->SetRequestResult(complete);
  EXPECT_FALSE(packages->pop());
  EXPECT_EQ(QzMapStatistics::Instance()->DataResults(complete), 1);
  EXPECT_EQ(QzMapStatistics::Instance()->DataPending(), 0);

  const QzMapTilePtr tile = ask();
  tile->SetTileDataState(eTileDataType_Vector, QzMapTile::eReload);
  proxies->vectors->takeOne()->SetRequestResult(complete);
  EXPECT_EQ(tile->GetTileDataState(eTileDataType_Vector), QzMapTile::eReload);
}

TEST_F(TileRequests, NonsenseInATileSpoilsNothingElse) {
  const QzMapTilePtr clean = ask(), spoiled = ask(0, 1);
  const auto requests = proxies->vectors->take();
  QzMapVectorData& request = *requests.at(1);
  const Spot spot(spoiled->GetTileId(), 0.3, 0.3);
  support::LogLines log;
  request.AddEdgePoint(0, 0, 0);
  request.AddLeftTraffic("a", 0, 1);
  request.NewContour();
  request.AddPolygonPoint(0, 0, 0);
  request.AddLabelPoint(0, 0, 0);
  EXPECT_EQ(log.count("LogLevel_Error(QzMapVectorDataImpl)"), 5);
  for (const double bad : {double(NAN), double(INFINITY), 1e300}) {
    request.NewEdge("", "street");
    request.AddEdgePoint(spot.lat, spot.lon, 0);
    request.AddEdgePoint(spot.lat, spot.lon + 0.001, bad);
    request.AddRightTraffic("a", UINT32_MAX, UINT32_MAX);
    request.NewPolygon("", "park");
    request.NewContour();
    request.NewContour();
    for (const double lon : {spot.lon, bad, spot.lon + 0.001})
      request.AddPolygonPoint(spot.lat, lon, 0);
    request.NewArrow(spot.lat, spot.lon, 0, spot.lat, bad, 0, ArrowStyleFull);
    request.NewLabel("x", "test_label.road", "test_label.sign");
    request.AddLabelPoint(spot.lat, spot.lon, bad);
  }
  for (const auto& each : requests) {
    addRoad(*each, 5);
    each->SetRequestResult(complete);
  }
  spoiled->MarkRequestedTextZoomLevel(1);
  factory.RequestTextBuild(spoiled);
  factory.BuildText();
  deliverAll();

  ASSERT_TRUE(spoiled->IsRenderable(eCriteriaRoadsAndRegions));
  const auto& vertices = *spoiled->GetOffsetEdgeRenderData()->GetVBO()->GetVertices();
  EXPECT_GT(vertices.size(), 0u);
  EXPECT_EQ(vertices.size(), clean->GetOffsetEdgeRenderData()->VertexCount());
  for (const auto& vertex : vertices) {
    EXPECT_NEAR(vertex.coord[1], spoiled->GetTileSize() / 2, 2);
    EXPECT_TRUE(std::isfinite(vertex.offset_vec[0] + vertex.offset_vec[1]));
  }
  EXPECT_EQ(spoiled->GetPolygonRenderData()->VertexCount(), 0u);
  EXPECT_EQ(spoiled->GetArrowRenderData()->VertexCount(), 0u);
  EXPECT_EQ(spoiled->GetFlatLabelRenderData()->VertexCount(), 0u);
}

TEST_F(TileRequests, LabelsAreSortedByStyleWithinTheLimits) {
  conf->SetParam("view.max_2d_road_text_per_tile", 3.0);
  conf->SetParam("view.max_2d_road_text_duplicate_count", 1.0);
  const QzMapTilePtr tile = ask();
  const auto request = proxies->vectors->takeOne();
  addLabel(*request, "o", "test_label.odd", "");
  addLabel(*request, "s", "test_label.road", "test_label.sign");
  for (const char* text : {"a", "a", "a", "b", "c"})
    addLabel(*request, text, "test_label.road", "test_label.road");
  support::LogLines log;
  request->SetRequestResult(complete);
  deliverAll();

  std::string flat;
  for (const QzMapLabelPtr& label : *tile->GetFlatLabelBuildData()->labels)
    flat += QzMapGetString(label->UnicodeString()) + std::to_string(label->ProjectionStyle());
  EXPECT_EQ(flat, "s0a2a2b2");
  EXPECT_EQ(log.count("unknown label style: test_label.odd"), 1);
  ASSERT_EQ(tile->GetBillboardLabelBuildData()->size(), 1u);
  const QzMapLabel& sign = *tile->GetBillboardLabelBuildData()->front();
  EXPECT_EQ(sign.ProjectionStyle(), eProjectionStyle_3D);
  EXPECT_LT(magnitude(sign.Position() - tile->GetTileId().GetBounds().center), 1);

  tile->MarkRequestedTextZoomLevel(1);
  factory.RequestTextBuild(tile);
  tile->ClearLabelData();
  askAgain(tile);
  factory.BuildText();
  deliverAll();
  EXPECT_NE(tile->GetBillboardLabelRenderData(), nullptr);
  EXPECT_EQ(tile->GetFlatLabelRenderData(), nullptr) << "no zoom is known for them any more";
}

TEST_F(TileRequests, EachTrafficAnswerReplacesTheOneBefore) {
  conf->ExtendFromJSON(R"({"edge": {"street": {"traffic_enabled": true}},
    "incident": {"default": {"style": "billboard_icon", "icon_name": "a.png", "icon_w": 8,
                             "icon_h": 8}}})");
  const QzMapTilePtr tile = ask();
  const auto roads = proxies->vectors->takeOne();
  addRoad(*roads);
  roads->AddLeftTraffic("flow", 0, 1);
  roads->SetRequestResult(complete);
  const auto answer = [&](bool jammed, eQzMapRequestResult result = complete) {
    askAgain(tile, eShow_TrafficIncidents);
    const auto request = proxies->traffic->takeOne();
    request->ClearAnnotationLayer(2);
    if (jammed) {
      request->NewTrafficFlow("flow", "free");
      request->NewTrafficFlow("flow", "heavy");
      auto incident = request->GetDefaultAnnotationParams("incident.crash", 1);
      incident.SetAnnotationLayer(2);
      request->CreateAnnotation(incident, nullptr);
      incident.SetStyle("Billboard_Icon");
      request->CreateAnnotation(incident, nullptr);
    }
    request->SetRequestResult(result);
    deliverAll();
    EXPECT_TRUE(tile->IsTrafficRenderable(eCriteriaTrafficFlow | eCriteriaTrafficIncidents));
    EXPECT_EQ(tile->GetBillboardIconCullObjects().size(), jammed);
    tile->SetTileDataState(eTileDataType_Traffic, QzMapTile::eReload);
  };
  for (const auto nothing : {complete, eQzMapRequestResult_NotFound}) {
    answer(true);
    EXPECT_THAT(tile->GetTrafficIBOMap(),
                ElementsAre(testing::Key(testing::Pair("traffic.heavy", "edge.street"))));
    answer(false, nothing);
    EXPECT_THAT(tile->GetTrafficIBOMap(), IsEmpty());
  }
}

TEST_F(TileRequests, AnnotationsBecomeIconsOfTheirLayerOnceTheAnswerIsComplete) {
  conf->ExtendFromJSON(R"({"shop": {"default": {"style": "billboard_icon", "icon_name": "a.png",
                                                "icon_w": 8, "icon_h": 8}}})");
  const QzMapTilePtr tile = ask();
  for (const auto result : {eQzMapRequestResult_Fail, complete}) {
    QzMapAnnotationDataImpl request({drawing.device, packages, glyphs, textures, nullptr}, tile,
                                    false);
    auto shop = request.GetDefaultAnnotationParams("shop.bakery", 1);
    shop.SetAnnotationLayer(3);
    request.CreateAnnotation(shop, nullptr);
    request.SetRequestResult(result);
    deliverAll();
    EXPECT_EQ(tile->GetAnnotationIconRenderData().contains(3), result == complete);
    EXPECT_EQ(tile->GetBillboardIconCullObjects().size(), result == complete);
  }
}

TEST_F(TileRequests, ARouteThatTakesAnotherWayLeavesTheTile) {
  const QzMapTilePtr tile = create(0);
  const auto reroute = [&](double north) {
    const Point3d from = tile->GetOrigin() + Vec3d(-100, north, 0), to = from + Vec3d(900, 0, 0);
    const QzMapEdge edge("route.default", std::make_shared<Polyline>(Polyline{from, to}));
    routes->AddRoute(std::make_shared<QzMapRoute>(
        nullptr, "main", styles->GetArrowParams("route_arrows.default"),
        std::make_shared<QzMapEdges>(1, edge), std::make_shared<std::vector<QzMapRoute::Segment>>(),
        from, to));
    tile->SetTileDataState(eTileDataType_Route, QzMapTile::eReload);
    askAgain(tile);
  };
  reroute(100);
  deliver();
  ASSERT_NE(tile->GetOffsetRouteRenderData(QzMapCRC("main")), nullptr);
  EXPECT_GT(tile->SizeInBytes(), 0);
  reroute(200);  // whose package comes too late
  reroute(5000);
  deliver();
  EXPECT_EQ(tile->GetOffsetRouteRenderData(QzMapCRC("main")), nullptr);
  EXPECT_EQ(tile->SizeInBytes(), 0);
}

TEST_F(TileRequests, PicturesAddUpToALayerAndWeighOnce) {
  const std::string pixel = pngFile(1, 1, 8, Rgba, std::string("\0abcd", 5));
  const QzMapTilePtr tile = ask(eShow_AerialPhotos);
  for (int round = 0; round < 2; ++round) {
    const auto request = proxies->pictures->takeOne();
    for (const char* name : {"a", "b"}) announce(*request, name);
    send(*request, "b", pixel);
    send(*request, "unknown", pixel);
    deliverAll();
    EXPECT_FALSE(tile->IsRenderable(eCriteriaAerial));
    send(*request, "a", pixel);
    deliverAll();
    EXPECT_TRUE(tile->IsRenderable(eCriteriaAerial));
    EXPECT_EQ(tile->SizeInBytes(), 2 * (6 * 16 + 4));
    tile->SetTileDataState(eTileDataType_Aerial, QzMapTile::eReload);
    askAgain(tile, eShow_AerialPhotos);
  }
}

TEST_F(TileRequests, ALayerOfWhichSeveralPicturesFailIsAskedForAgainAsAfterOneFailure) {
  const QzMapTilePtr tile = ask(eShow_AerialPhotos);
  const auto request = proxies->pictures->takeOne();
  for (const char* name : {"a", "b", "c", "d"}) announce(*request, name);
  QzMapClock::advance(0s);
  send(*request, "a", "no picture");
  request->SetRequestResult(eQzMapRequestResult_Fail);
  request->SetRequestResult(eQzMapRequestResult_Fail);
  request->SetRequestResult(eQzMapRequestResult_NotFound);
  EXPECT_EQ(tile->GetTileDataState(eTileDataType_Aerial), QzMapTile::eFailed);
  QzMapClock::advance(6s);
  EXPECT_EQ(tile->GetTileDataState(eTileDataType_Aerial), QzMapTile::eNeedsLoad);
}

TEST_F(TileRequests, ALatePictureOfAFailedLayerTakesTheNextOneNotAway) {
  const std::string pixel = pngFile(1, 1, 8, Rgba, std::string("\0abcd", 5));
  const QzMapTilePtr tile = ask(eShow_AerialPhotos);
  const auto failed = proxies->pictures->takeOne();
  for (const char* name : {"a", "b", "c"}) announce(*failed, name);
  QzMapClock::advance(0s);
  failed->SetRequestResult(eQzMapRequestResult_Fail);
  send(*failed, "b", pixel);
  deliverAll();
  EXPECT_EQ(tile->SizeInBytes(), 3 * 6 * 16 + 4) << "it shows what there is";

  QzMapClock::advance(6s);
  askAgain(tile, eShow_AerialPhotos);
  const auto next = proxies->pictures->takeOne();
  for (const char* name : {"a", "b", "c"}) announce(*next, name);
  for (const char* name : {"a", "b", "c"}) send(*next, name, pixel);
  send(*failed, "c", pixel);
  deliverAll();
  EXPECT_TRUE(tile->IsRenderable(eCriteriaAerial));
  EXPECT_EQ(tile->SizeInBytes(), 3 * (6 * 16 + 4));
}

TEST_F(TileRequests, AHeightmapLiftsTheGround) {
  const QzMapTilePtr tile = ask(eShow_HeightmapAsRaster);
  const auto request = proxies->pictures->takeOne();
  announce(*request, "heights");
  send(*request, "heights", pngFile(2, 2, 8, Grey, std::string("\0\x80\x80\0\0\0", 6)));
  EXPECT_EQ(tile->ElevationAtPoint(tile->GetOrigin()), 0);
  deliverAll();

  const float metre = metersToGlobalAtLat(1, 0), south = -80, north = 4492 / 2 - 80;
  const double side = tile->GetTileSize();
  EXPECT_NEAR(tile->ElevationAtPoint(tile->GetOrigin()), south * metre, 1);
  EXPECT_NEAR(tile->ElevationAtPoint(tile->GetOrigin() + Vec3d(0, side, 0)), north * metre, 1);
  auto grid = std::make_shared<std::vector<VertexP3>>();
  for (const Point3f& point : {Point3f(0, 1, 0), Point3f(0, 1, -1e30f)}) addVertex(*grid, point);
  const auto mesh = tile->GetElevationVBO(drawing.device, grid);
  EXPECT_NEAR(mesh->GetVertices()->at(0).coord[2], north * metre, 1);
  EXPECT_NEAR(mesh->GetVertices()->at(1).coord[2], north * metre - side * 3 / 128, 1);
  EXPECT_EQ(tile->GetElevationVBO(drawing.device, grid), mesh);
  float lowest = 0, highest = 0;
  EXPECT_TRUE(tile->GetMinAndMaxElevation(lowest, highest));
  EXPECT_NEAR(highest - lowest, north - south, 1);
}

TEST_F(TileRequests, TilesShareASetOfBuildingsOnceItIsWhole) {
  QzMapTilePtr first = ask(eShow_Landmarks);
  auto maker = proxies->landmarks->takeOne();
  const QzMapTilePtr second = ask(eShow_Landmarks, 1);
  const auto sharer = proxies->landmarks->takeOne();
  maker->AddVertex(0, 0, 0, 0, 0);
  maker->NewLandmarks(7);
  maker->NewModel("tower", 0, 0, 0, "");
  for (const float x : {0.f, 1.f, 2.f}) maker->AddVertex(x, x * x, 5, 0, 0);
  maker->AddTexture(QzMapResource::CopyOf("rgba").data, 1, 1);
  EXPECT_FALSE(sharer->IsLandmarksExist(7));
  maker->SetRequestResult(complete);
  ASSERT_TRUE(sharer->IsLandmarksExist(7));
  sharer->SetRequestResult(complete);
  deliverAll();
  ASSERT_EQ(first->GetLandmarks().size(), 1u);
  EXPECT_EQ(first->GetLandmarks(), second->GetLandmarks());
  EXPECT_EQ(first->GetLandmarks().front()->VertexCount(), 3u);

  maker->SetLandmarkRef(1, 2, 3, 4);
  maker->FinishLandmarkRefs();
  maker->NewLandmarkRefs();
  EXPECT_EQ(maker->LandmarkRefSize(), 1);
  QzMapLandmarkRef ref{};
  for (const int index : {0, 1, -1})
    maker->RetrieveLandmarkRef(index, ref[0], ref[1], ref[2], ref[3]);
  EXPECT_THAT(ref, ElementsAre(1, 2, 3, 4));
}

TEST(PruningMap, ForgetsTheDeadAsItIsUsed) {
  QzPruningMap<int, int> map;
  const auto kept = std::make_shared<int>();
  map[kept] = 7;
  for (int i = 0; i < 1000; ++i) map[std::make_shared<int>()] = i;
  EXPECT_LT(map.size(), 10u);
  EXPECT_EQ(map.extract(kept), 7);
  EXPECT_EQ(map.extract(kept), std::nullopt);
}

}  // namespace
