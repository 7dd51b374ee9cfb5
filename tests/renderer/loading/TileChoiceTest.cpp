#include <random>
#include <thread>

#include "../camera/TestView.h"
#include "../images/ImageFiles.h"
#include "TileWorks.h"
#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/loading/QzMapTileMarker.h"
#include "renderer/loading/QzMapViewingAlgorithm.h"

namespace {

using namespace Qz::math;
using testing::ElementsAre;
using testing::IsEmpty;

struct TileChoice : TileWorks {
  struct View : TestView {
    explicit View(TileChoice& test, float zoom = 2, eRenderingMode mode = eRenderingMode_2DNorthUp)
        : viewing(test.cache, test.conf, 256) {
      cameras->SetRenderingMode(mode);
      zoomTo(zoom);
    }
    void zoomTo(float zoom) {
      cameras->SetZoom(zoom);
      Settle();
    }
    void move(double east, double north = 0) {
      cameras->SetPosition(DM5Position(Centre() + Vec3d(east, north, 0)));
      Run(1);
    }
    QzMapRenderSet drawn(eQzMapLoadedCriteria criteria = eCriteriaRoads) const {
      const auto set = QzMapFindRenderSet(viewing.GetRenderSetMap(), criteria);
      return set ? *set : QzMapRenderSet();
    }
    std::set<uint32_t> levels(eQzMapLoadedCriteria criteria = eCriteriaRoads) const {
      std::set<uint32_t> found;
      for (const auto& [coord, entry] : drawn(criteria)) found.insert(coord.level);
      return found;
    }
    // Whether each probed pixel shows a tile, whose matrix puts that ground at that pixel.
    bool isCovered(int top = 0) const {
      const QzMapRenderSet set = drawn();
      for (int i = 0; i < 100; ++i) {
        const int x = 4 + i % 10 * 88, y = top + (599 - top) * (i / 10) / 9;
        const Point3d ground = globalWrapPoint(GroundAt(x, y));
        const QzMapTilePtr tile = viewing.RenderableTileAtPoint(eCriteriaRoads, ground);
        if (!tile) return false;
        const auto& place = set.at(tile->GetTileId().GetQuadCoord()).second.at(0);
        const Point3f inTile(toPoint(ground - tile->GetOrigin()));
        if (!closeTo(OnScreen(*place.modelView, inTile), float(x), float(y), 2)) return false;
      }
      return true;
    }

    QzMapViewingAlgorithm viewing;
  };

  // The drawing thread's share of a frame.
  void choose(View& view) {
    view.viewing.InitForFrame(view.cameras, styles, needed,
                              {eCriteriaRoads, eCriteriaRoadsAndRegions}, mask, behavior, ++frame);
    view.viewing.PruneTree();
    view.viewing.BuildText();
    deliver();
    graveyard->Prune();
  }
  void answer(QzMapVectorData& request) const {
    addRoad(request);
    if (ballast) cache->Get(request.GetTileId().GetQuadCoord())->SetTextIconRenderData(0, ballast);
    if (labelled) addLabel(request, "a", "test_label.road", "test_label.road");
    request.SetRequestResult(eQzMapRequestResult_Complete);
  }
  // Frames in which the source answers at once, or not at all.
  void run(View& view, int frames, bool answered = true) {
    while (frames-- > 0) {
      choose(view);
      factory.Build();
      proxies->annotations->take();
      if (!answered) continue;
      for (const auto& request : proxies->vectors->take()) answer(*request);
    }
  }

  std::shared_ptr<QzMapGraveyard> graveyard = std::make_shared<QzMapGraveyard>();
  QzMapTileCachePtr cache = std::make_shared<QzMapTileCache>(factory, graveyard, conf, routes);
  ViewBehaviorConfig behavior{conf};
  uint64_t frame = 0;
  eQzMapLoadedCriteria needed = eCriteriaRoads | eCriteriaLabels;
  ViewShowConfigMask mask = eShow_Roads;
  QzMapTile::IconData ballast;  // for each tile that is answered
  bool labelled = false;
};

TEST_F(TileChoice, AFlatViewIsCoveredByOneLevel) {
  View view(*this);
  run(view, 1);
  EXPECT_FALSE(view.viewing.HasOptimalTileSet());
  EXPECT_THAT(view.drawn(), IsEmpty());
  run(view, 2);
  EXPECT_TRUE(view.viewing.HasOptimalTileSet());
  EXPECT_TRUE(view.isCovered());
  ASSERT_THAT(view.levels(), ElementsAre(17 - view.viewing.GetZoomLevel()));
  EXPECT_EQ(view.drawn().size(), cache->TilesTotal()) << "nothing is loaded in vain";

  const double side = QzMapTileId::TileSize(view.viewing.GetZoomLevel(), 256);
  const float pixels = view.PixelOf(view.Centre() + Vec3d(side, 0, 0)).x() - 400;
  EXPECT_NEAR(pixels * 72 / 160, 256, 30) << "its side in points";

  const uint32_t level = *view.levels().begin();
  conf->SetParam("view.defaults.lod_bias", 1.0);
  run(view, 3);
  EXPECT_THAT(view.levels(), ElementsAre(level + 1));
}

TEST_F(TileChoice, ATiltedViewIsCoarserFarAway) {
  View view(*this, 1, eRenderingMode_3DNorthUp);
  run(view, 3);
  EXPECT_TRUE(view.isCovered(200));
  const auto zoomAt = [&](int y) {
    return view.viewing.RenderableTileAtPoint(eCriteriaRoads, view.GroundAt(400, y))
        ->GetZoomLevel();
  };
  EXPECT_GT(view.levels().size(), 1u);
  EXPECT_GE(zoomAt(200), zoomAt(599));
  EXPECT_EQ(zoomAt(599), view.viewing.GetZoomLevel());
}

TEST_F(TileChoice, BothSidesOfTheAntimeridianAreDrawn) {
  View view(*this);
  view.move(20 - view.Centre().x());
  run(view, 3);
  EXPECT_TRUE(view.isCovered());
}

TEST_F(TileChoice, TheLevelMayFollowTheZoomAlone) {
  for (const auto& [zoom, level] : {std::pair(5.f, 12u), {5.4f, 12}, {5.5f, 11}, {30, 0}})
    EXPECT_EQ(QzMapTileMarker::RawLevel(17, zoom), level);
  conf->SetParam("view.defaults.disable_auto_tile_level_selection", true);
  View view(*this, 5.25);
  run(view, 1);
  EXPECT_THAT(view.levels(), ElementsAre(12)) << "drawn before they are loaded";
  EXPECT_TRUE(view.isCovered());
}

TEST_F(TileChoice, OtherLevelsStandInForAWhile) {
  View view(*this, 3);
  run(view, 3);
  const auto before = view.levels();
  view.zoomTo(2);
  run(view, 3, false);
  EXPECT_EQ(view.levels(), before);
  answer(*proxies->vectors->take().front());
  run(view, 3, false);
  EXPECT_TRUE(view.isCovered()) << "a parent covers the gaps among its children";
  EXPECT_FALSE(view.viewing.HasOptimalTileSet());

  view.zoomTo(4);
  run(view, 3, false);
  EXPECT_EQ(view.levels(), before);
  run(view, 200, false);
  EXPECT_THAT(view.levels(), IsEmpty());
}

TEST_F(TileChoice, AMissingTileTakesNoneOfItsNeighboursAway) {
  View view(*this, 5);
  run(view, 3);
  view.zoomTo(2);
  run(view, 3);
  const QzMapRenderSet before = view.drawn();
  const double side = before.begin()->second.first->GetTileSize();
  view.move(side / 2, side / 2);
  run(view, 1, false);
  EXPECT_FALSE(view.viewing.HasOptimalTileSet());
  for (const auto& [coord, entry] : before)
    EXPECT_EQ(view.drawn().contains(coord), view.viewing.IsVisible(coord)) << coord;
  EXPECT_TRUE(view.isCovered()) << "a coarser tile shows where they end";
}

TEST_F(TileChoice, ATileThatNeverComesIsAskedForAgain) {
  conf->SetParam("view.cache.timeout", 10.0);
  View view(*this);
  run(view, 11, false);
  const size_t tiles = proxies->vectors->take().size();
  EXPECT_EQ(tiles, cache->TilesTotal());
  run(view, 1, false);
  EXPECT_EQ(proxies->vectors->take().size(), tiles);
}

TEST_F(TileChoice, ASkippedLevelIsDrawnByItsChildren) {
  conf->SetParam("view.odd_zoom_levels_only", true);
  for (const float zoom : {2.f, 3.f}) {
    View view(*this, zoom);
    run(view, 4);
    EXPECT_THAT(view.levels(), ElementsAre((17 - view.viewing.GetZoomLevel()) | 1));
    EXPECT_TRUE(view.isCovered());
    view.viewing.Clear();
  }
}

TEST_F(TileChoice, ParentsMayBeLoadedAhead) {
  conf->SetParam("view.preload_parent_tiles", true);
  View view(*this);
  run(view, 3);
  EXPECT_TRUE(view.isCovered());
  for (const auto& [coord, entry] : view.drawn()) EXPECT_NE(cache->Get(getParent(coord)), nullptr);
}

TEST_F(TileChoice, EmptyTilesGoOnceNoViewWantsThem) {
  View here(*this), there(*this);
  there.move(1e6);
  run(here, 1, false);
  const int wantedHere = int(cache->TilesTotal());
  run(there, 1, false);
  EXPECT_EQ(proxies->vectors->cancelled, 0);
  here.move(1e6);
  run(here, 1, false);
  EXPECT_EQ(proxies->vectors->cancelled, wantedHere);
  run(here, 3);
  EXPECT_EQ(here.drawn().size(), cache->TilesTotal());
}

TEST_F(TileChoice, AFullCacheDropsTheLongestUnseenAFewAFrame) {
  conf->SetParam("view.cache.pruning_speed", 2.0);
  View view(*this);
  std::vector<QuadCoord> places;
  for (int stop = 0; stop < 3; ++stop) {
    view.move(1 << 20);
    run(view, 20);
    places.push_back(view.drawn().begin()->first);
  }
  const uint32_t each = uint32_t(view.drawn().size());
  ASSERT_EQ(cache->TilesTotal(), 3 * each);
  conf->SetParam("view.cache.capacity_tiles", 2.0 * each);
  run(view, 1);
  EXPECT_EQ(cache->TilesTotal(), 3 * each - 2);
  run(view, 20);
  EXPECT_EQ(cache->TilesTotal(), 2 * each);
  EXPECT_EQ(cache->Get(places[0]), nullptr);
  EXPECT_NE(cache->Get(places[1]), nullptr);

  conf->SetParam("view.cache.capacity_bytes", 0.0);
  run(view, 20);
  EXPECT_EQ(cache->TilesTotal(), each) << "what is drawn stays";
}

TEST_F(TileChoice, LabelsKeepTheirTilesAndSizeUntilTheZoomRests) {
  labelled = true;
  View view(*this, 3.1f);
  const auto labelZoom = [&] {
    return view.viewing.RenderableTileAtPoint(eCriteriaLabels, view.Centre())->GetTextZoomLevel();
  };
  run(view, 70);
  const auto before = view.levels(eCriteriaLabels);
  EXPECT_EQ(labelZoom(), 3.1f);
  view.zoomTo(3.2f);
  run(view, 70);
  EXPECT_EQ(labelZoom(), 3.1f);
  view.zoomTo(3.4f);
  run(view, 70);
  EXPECT_EQ(labelZoom(), 3.4f);

  view.zoomTo(1);
  run(view, 20);
  EXPECT_NE(view.levels(), before);
  EXPECT_EQ(view.levels(eCriteriaLabels), before);
  run(view, 50);
  EXPECT_EQ(view.levels(eCriteriaLabels), view.levels());
  EXPECT_EQ(labelZoom(), 1);
}

TEST_F(TileChoice, ATileWhoseNameIsShownKeepsItWhileTheZoomRests) {
  View view(*this, 3);
  run(view, 70);
  const QuadCoord named = view.drawn().begin()->first;
  bool isShown = true;
  view.viewing.SetNameTest([&](const QuadCoord& tile) { return isShown && tile == named; });
  const auto keeps = [&] { return view.drawn(eCriteriaLabels).contains(named); };
  view.move(1e6);
  run(view, 3);
  EXPECT_FALSE(view.drawn().contains(named));
  EXPECT_TRUE(keeps());
  isShown = false;
  run(view, 1);
  EXPECT_FALSE(keeps());
}

TEST_F(TileChoice, AReloadKeepsThePictureWhileItAsksAgain) {
  View view(*this);
  run(view, 3);
  view.viewing.ReloadTileData(eTileDataType_Vector);
  run(view, 2, false);
  EXPECT_EQ(proxies->vectors->take().size(), cache->TilesTotal());
  EXPECT_TRUE(view.isCovered());
}

TEST_F(TileChoice, PicturesThatOnlyTheMaskShowsAreAskedForAndRetried) {
  View view(*this);
  run(view, 3);
  for (const ViewShowConfigMask shown : {eShow_TerrainAerial, eShow_QzRasterRoad}) {
    mask = shown;
    for (const char* round : {"for tiles that are loaded", "after a failure"}) {
      run(view, 2);
      const auto requests = proxies->pictures->take();
      EXPECT_EQ(requests.size(), cache->TilesTotal()) << shown << " " << round;
      for (const auto& request : requests) request->SetRequestResult(eQzMapRequestResult_Fail);
      QzMapClock::advance(std::chrono::minutes(1));
    }
  }
}

TEST_F(TileChoice, GroundAboveTheEyeStaysChosenSoThatTheCameraCanRiseToIt) {
  needed = needed | eCriteriaHeightmap;
  mask = eShow_TerrainAerial;
  View view(*this, 1);
  run(view, 3);
  const QzMapTileId below =
      view.viewing.RenderableTileAtPoint(eCriteriaRoads, view.Centre())->GetTileId();
  const auto file = QzMapResource::CopyOf(pngFile(2, 1, 8, Grey, std::string("\0\xf0\xf1", 3)));
  for (const auto& request : proxies->pictures->take()) {
    if (request->GetTileId() != below) continue;
    request->AddRasterTile("heights", 0, 0, 0, 0);
    request->AddTexture("heights", file.data, file.size);
  }
  run(view, 5);
  const QzMapTilePtr tile = view.viewing.RenderableTileAtPoint(eCriteriaRoads, view.Centre());
  ASSERT_NE(tile, nullptr);
  EXPECT_GT(tile->ElevationAtPoint(view.Centre()), view.Camera().GetEyeDistance());
  EXPECT_TRUE(view.viewing.IsVisible(below.GetQuadCoord()));
}

TEST_F(TileChoice, HighGroundGetsTheTilesThatTheCoastWould) {
  needed = needed | eCriteriaHeightmap;
  View view(*this, 1, eRenderingMode_3DNorthUp);
  run(view, 3);
  const QzMapRenderSet atTheCoast = view.drawn();
  view.cameras->SetElevation(2500);
  view.Settle();
  run(view, 3);
  EXPECT_EQ(view.drawn().size(), atTheCoast.size());
  for (const auto& [coord, entry] : atTheCoast) EXPECT_TRUE(view.drawn().contains(coord)) << coord;
}

TEST_F(TileChoice, TheCacheKeepsItsLimitsOverTenThousandFrames) {
  View view(*this);
  ballast = QzMapGeometry<QzMapBillboardIconBuilder>{{}, std::vector<VertexTP3>(8000)}.Release({});
  uint32_t mostTiles = 0, mostBytes = 0;
  for (int i = 0; i < 10'000; ++i) {
    if (i == 2000) ballast.reset();  // first the bytes fill it, then the count
    view.move(80, 100 * std::sin(i / 50.0));
    run(view, 1);
    if (i % 10 != 0) continue;
    mostTiles = std::max(mostTiles, cache->TilesTotal());
    mostBytes = std::max(mostBytes, cache->BytesTotal());
  }
  // A row of tiles may arrive in one frame, after that frame's pruning.
  EXPECT_NEAR(mostTiles, 1000, 10);
  EXPECT_NEAR(mostBytes, 16 << 20, 1 << 20);
}

TEST_F(TileChoice, AnswersMayComeLateAndOnAnyThread) {
  labelled = true;
  conf->SetParam("view.cache.capacity_tiles", 40.0);
  View view(*this);
  {
    const auto source = [&](const std::stop_token& stop, unsigned seed) {
      std::mt19937 random(seed);
      Held<QzMapVectorData>::Requests late;
      while (!stop.stop_requested()) {
        for (const auto& request : proxies->vectors->take()) late.push_back(request);
        for (const auto& request : proxies->annotations->take())
          request->SetRequestResult(eQzMapRequestResult(random() % 3));
        std::ranges::shuffle(late, random);
        for (; late.size() > 5; late.pop_back()) answer(*late.back());
        std::this_thread::yield();
      }
      for (const auto& request : late) answer(*request);
    };
    const std::jthread first(source, 1), second(source, 2);
    const std::jthread builder([&](const std::stop_token& stop) {
      while (!stop.stop_requested() && factory.Build()) std::this_thread::yield();
    });
    for (int i = 0; i < 600; ++i) {
      view.move(300 * std::cos(i / 20.0), 300 * std::sin(i / 30.0));
      if (i % 50 == 0) view.zoomTo(float(1 + i / 50 % 3));
      if (i % 70 == 0) view.viewing.ReloadTileData(eTileDataType_Vector);
      if (i % 90 == 0) view.viewing.ReloadTraffic();
      if (i % 110 == 0) view.viewing.ClearLabelData();
      if (i % 250 == 0) view.viewing.Clear();
      choose(view);
    }
  }
  run(view, 5);
  EXPECT_TRUE(view.viewing.HasOptimalTileSet());
  EXPECT_TRUE(view.isCovered());
}

}  // namespace
