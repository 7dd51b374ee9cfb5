/*
 * Checks which tiles are fetched ahead of need, in what order, and when that starts over. The
 * strategy tests drain its queue directly and compare steps from a starting tile. The preloader
 * tests set a strategy and an engine state, call pump until no work is left, and read the picture
 * requests that the held proxy collected. Route requests are answered at once from TwoRoutes,
 * while picture requests wait until the test answers them.
 */
#include <gmock/gmock.h>

#include <future>

#include "../loading/HeldRequests.h"
#include "geometry/GlobalCoordinates.h"
#include "renderer/preload/QzPreloader.h"

namespace {

using namespace Qz::math;
using testing::ElementsAre;
using testing::IsEmpty;
using Steps = std::vector<std::pair<int, int>>;

// The middle of a tile of zoom 0.
Point3d tileAt(int column, int row) { return {column * 256.0 + 128, row * 256.0 + 128, 0}; }

// Its tiles, as columns and rows from a tile of zoom 0.
Steps stepsFrom(int column, int row, QzPreloaderStrategy strategy) {
  Steps steps;
  // The strategy was passed by value, so emptying it leaves the caller's own as it was.
  for (; !strategy.Empty(); strategy.Pop()) {
    const QuadCoord coord = strategy.Front().GetQuadCoord();
    steps.emplace_back(int(coord.x) - column, int(coord.y) - row);
  }
  return steps;
}

TEST(PreloadStrategy, RingsGrowByDiagonalSteps) {
  const auto around = [](int place, uint32_t rings) {
    QzPreloaderStrategy strategy;
    strategy.AddTilesWithinRadius(tileAt(place, place), rings, {0, 40});
    return stepsFrom(place, place, strategy);
  };
  EXPECT_EQ(around(9, 0), (Steps{{0, 0}}));
  // A ring goes out from the tiles before it by their four diagonal neighbours, which gives a
  // chessboard pattern: 1, then 5, then 13 tiles. Zoom 40 in the list adds none.
  EXPECT_EQ(around(9, 1), (Steps{{0, 0}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}}));
  EXPECT_EQ(around(9, 2).size(), 13u);
  // At the world's corner a step of -1 stays at 0, so (-1, -1) falls on the starting tile and is
  // dropped as a duplicate, and (1, -1) becomes (1, 0).
  EXPECT_EQ(around(0, 1), (Steps{{0, 0}, {1, 0}, {0, 1}, {1, 1}}));
}

TEST(PreloadStrategy, ABandFollowsTheRoute) {
  const auto along = [](const Polyline& route) {
    QzPreloaderStrategy strategy;
    strategy.AddTilesAlongRoute(route, {0});
    return stepsFrom(9, 9, strategy);
  };
  EXPECT_THAT(along({tileAt(9, 9)}), IsEmpty());
  const Steps band{{0, 0},  {-1, -1}, {1, -1}, {-1, 1}, {1, 1},  {1, 0}, {0, -1},
                   {2, -1}, {0, 1},   {2, 1},  {2, 0},  {3, -1}, {3, 1}};
  // The band is one ring around each tile on the way, without repeats: five tiles for the first,
  // five for the second and three new ones for the third.
  EXPECT_EQ(along({tileAt(9, 9), tileAt(11, 9)}), band);
  const Steps corner = along({tileAt(9, 9), tileAt(19, 9), tileAt(19, 19)});
  EXPECT_THAT(corner, testing::Contains(std::pair(10, 5)));
  // A tile on the straight line between the ends must be missing, which shows that the band turns
  // the corner and does not fill the box around the route.
  EXPECT_THAT(corner, testing::Not(testing::Contains(std::pair(5, 5))));
}

// Answers at once with two short routes, the first at 10 degrees north and the second at 20.
struct TwoRoutes : IQzMapRouteProxy {
  void RequestRoute(const std::shared_ptr<QzMapRouteData>& request) override {
    ++requests;
    for (const auto& [name, latitude] : {std::pair("a", 10), {"b", 20}}) {
      request->NewRoute(name, "default", "default");
      request->NewEdge();
      // Both points are the same place, so a route covers one tile and its ring, which makes five
      // tiles. A single point would give none.
      for (int i = 0; i < 2; ++i) request->AddPoint(latitude, 5, 0);
    }
    request->SetRequestResult(eQzMapRequestResult_Complete);
    // Runs inside the request, so a test can act while the preloader is still asking.
    if (onRequest) onRequest();
  }
  void RequestRoute(const std::string&, const std::shared_ptr<QzMapRouteData>&) override {}

  int requests = 0;
  std::function<void()> onRequest;
};

struct Preloader : testing::Test {
  struct Sources : HeldProxies {
    std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() override { return routes; }
    std::shared_ptr<TwoRoutes> routes = std::make_shared<TwoRoutes>();
  };

  // Does all its work, and gives the zoom and the rounded latitude of each tile that it asked for.
  Steps pump() {
    while (preloader->Pump()) {
    }
    Steps tiles;
    // The requests are kept in asked, where a test can answer them later. The next pump replaces
    // them, so a test that still needs them takes a copy first.
    for (const auto& request : asked = sources->pictures->take()) {
      double north, east, south, west;
      request->GetTileBounds(north, east, south, west);
      tiles.emplace_back(request->GetTileZoomLevel(), std::lround(north));
    }
    return tiles;
  }

  std::shared_ptr<Sources> sources = std::make_shared<Sources>();
  std::unique_ptr<QzPreloader> preloader = std::make_unique<QzPreloader>(sources);
  HeldPictures::Requests asked;
};

TEST_F(Preloader, OnlyANewZoomStartsItAnew) {
  preloader->SetStrategyRadiusFromCar(0);
  EXPECT_THAT(pump(), IsEmpty());
  preloader->SetEngineState({{3, 40, 5}, {2, 0, 0}});
  // The place comes from the first view alone and the zooms from both, in rising order.
  EXPECT_EQ(pump(), (Steps{{2, 40}, {3, 40}}));
  const auto inFlight = asked;
  // Zoom 3 is already covered, so moving alone asks for nothing.
  preloader->SetEngineState({{3, 50, 5}});
  EXPECT_THAT(pump(), IsEmpty());
  preloader->SetEngineState({{4, 60, 5}});
  EXPECT_EQ(pump(), (Steps{{4, 60}}));
  // The copy in inFlight keeps the two open requests alive, and the new zoom must cancel both.
  EXPECT_EQ(sources->pictures->cancelled, 2);
}

TEST_F(Preloader, FollowsOneRouteOrAllForGood) {
  preloader->SetEngineState({{1, 0, 0}});
  preloader->SetStrategyAlongRoute("b");
  preloader->NotifyNewRoutes();
  preloader->NotifyNewRoutes();
  EXPECT_EQ(pump(), Steps(5, {1, 20}));
  // The two notices before the first pump merge into one request for routes.
  EXPECT_EQ(sources->routes->requests, 1);
  preloader->SetStrategyAlongAllRoutes();
  EXPECT_EQ(pump().size(), 10u);
  preloader->SetStrategyRadiusFromCar(1);
  // Once routes are followed, a radius no longer brings the preloader back to the car.
  EXPECT_THAT(pump(), IsEmpty());
}

TEST_F(Preloader, FetchesEachPictureOfAnAnswerOnce) {
  preloader->SetStrategyRadiusFromCar(1);
  preloader->SetEngineState({{1, 0, 0}});
  pump();
  // A radius of 1 gives five requests, of which the first four are answered here.
  const auto tiles = asked;
  const auto answer = [&](int tile, const char* name, eQzMapRequestResult result) {
    for (const char* each : {"shared", name}) tiles.at(tile)->AddRasterTile(each, 0, 0, 0, 0);
    tiles.at(tile)->SetRequestResult(result);
  };
  answer(0, "a", eQzMapRequestResult_Complete);
  answer(1, "b", eQzMapRequestResult_Fail);
  answer(2, "c", eQzMapRequestResult_Complete);
  pump();
  preloader.reset();
  // An answer that arrives after the preloader is gone must be harmless and fetch nothing.
  answer(3, "late", eQzMapRequestResult_Complete);
  EXPECT_THAT(sources->resources->asked, ElementsAre("shared", "a", "c"));
}

TEST_F(Preloader, ItsThreadLosesNoNotice) {
  for (int round = 0; round < 2; ++round) {
    std::promise<void> askedTwice;
    sources->routes->onRequest = [&] {
      // The first request of a round gives notice while the thread is busy with it. That notice
      // must lead to a second request, whose even number ends the wait.
      if (sources->routes->requests % 2 == 0) return askedTwice.set_value();
      preloader->NotifyNewRoutes();
    };
    preloader->Start();
    // Starting twice must be harmless, and the second round shows that it can start again after a
    // stop.
    preloader->Start();
    preloader->NotifyNewRoutes();
    EXPECT_EQ(askedTwice.get_future().wait_for(std::chrono::seconds(15)),
              std::future_status::ready);
    // The callback refers to this round's promise, so the thread must end before the promise does.
    preloader->Stop();
  }
}

}  // namespace
