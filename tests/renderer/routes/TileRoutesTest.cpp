/*
 * Covers the way of a route from request to tile: points are gathered into edges, the finished
 * route goes through the canvas into the tile proxy, and a quad node cuts its edges into pieces
 * for single tiles. RouteCanvas forwards what a request reports to a real proxy and counts the
 * reloads. Some tests build the root node directly to measure the pieces; the others look at the
 * order, hits and bounds that the proxy and its routes give. The world is 2^25 units wide, so a
 * tile of level 13 has a side of 4096.
 */
#include <gmock/gmock.h>

#include <random>

#include "../camera/TestView.h"
#include "renderer/routes/QzMapArrow.h"
#include "renderer/routes/QzMapRouteDataImpl.h"
#include "renderer/routes/QzMapRouteQuadNode.h"
#include "renderer/routes/QzMapTileRouteProxy.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

namespace {

using namespace Qz::math;
using testing::ElementsAre;

QzMapEdges edgesOver(Polyline points) {
  return {QzMapEdge("route.a", std::make_shared<Polyline>(std::move(points)))};
}

// A canvas that keeps its routes in a proxy.
struct RouteCanvas : IQzMapRouteCanvas {
  void ClearRoutes() override { proxy.ClearRoutes(); }
  void ClearRoutes(const std::string& name) override { proxy.ClearRoutes(name); }
  void AddRoute(const std::string& name, const QzMapArrowParams& arrows, const QzMapEdgesPtr& edges,
                const QzMapRoute::SegmentsPtr& segments, const Point3d& start,
                const Point3d& finish) override {
    proxy.AddRoute(
        std::make_shared<QzMapRoute>(nullptr, name, arrows, edges, segments, start, finish));
  }
  void CompleteRoute() override { proxy.CompleteRoute(); }
  void ReloadTileRoute() override { ++reloads; }

  QzMapTileRouteProxy proxy{QzMapConf::DefaultView(), 256};
  int reloads = 0;
};

struct TileRoutes : testing::Test {
  // A route of one point.
  void place(const std::string& name, const Point3d& global = {},
             eQzMapRequestResult result = eQzMapRequestResult_Complete) {
    // The request is tied to one name, so its result replaces or removes that route and leaves the
    // others. Nothing reaches the canvas before the result is set.
    QzMapRouteByNameDataImpl request(name, canvas, styles);
    request.NewRoute(name, "default", "default");
    request.AddPoint(globalToLat(global), globalToLon(global), 0);
    request.SetRequestResult(result);
  }
  std::string order() const {
    std::string names;
    // A hidden route keeps its place in the order and is written as a dash.
    for (const auto& [key, visible] : canvas->proxy.GetRouteOrder())
      names += *visible ? key.Text() : "-";
    return names;
  }

  TestView view;
  std::shared_ptr<RouteCanvas> canvas = std::make_shared<RouteCanvas>();
  std::shared_ptr<QzMapStyleParamsFactory> styles =
      std::make_shared<QzMapStyleParamsFactory>(view.conf);
};

TEST_F(TileRoutes, ThePiecesOfALevelMakeUpTheRouteInWhateverOrderTilesAsk) {
  constexpr uint32_t side = 4096;  // of the world's corner in which it wanders
  // The fixed seed makes route and tile order the same in each run.
  std::mt19937 random(1);
  std::uniform_real_distribution<double> anywhere(1, side - 1);
  Polyline route;
  while (route.size() < 40) route.emplace_back(anywhere(random), anywhere(random), 0);
  QzMapEdges edges = edgesOver(route);
  // An edge of a single point has no length and must not disturb the pieces of the other.
  edges.push_back(edgesOver({{5, 5, 0}}).front());
  QzMapRouteQuadNode root(edges, {}, 256);

  std::vector<QuadCoord> tiles;
  for (uint32_t level = 13; level <= 17; ++level) {
    // The corner is one tile at level 13 and 2 by 2 at level 14, up to 16 by 16 at level 17, 341
    // tiles in all.
    const uint32_t span = 1 << (level - 13);
    for (uint32_t i = 0; i < span * span; ++i) tiles.emplace_back(i % span, i / span, level);
  }
  std::ranges::shuffle(tiles, random);
  std::map<uint32_t, double> lengths;
  for (const QuadCoord& coord : tiles) {
    QzMapRouteQuadNode* node = root.FindNode(coord);
    if (!node) continue;
    const QzMapEdgesPtr pieces = node->GetEdges();
    for (const QzMapEdge& piece : *pieces) {
      lengths[coord.level] += length(*piece.points);
      const auto [least, greatest] = FindBounds(*piece.points);
      EXPECT_GE(std::min(least.x(), least.y()), 0) << coord;
      // Points of a piece count from the corner of its own tile, whose side halves with each
      // level: 4096 at level 13, 1024 at level 15.
      EXPECT_LE(std::max(greatest.x(), greatest.y()), side >> (coord.level - 13)) << coord;
    }
  }
  ASSERT_EQ(lengths.size(), 5u);
  // Equal sums mean that no stretch is lost or counted twice at the borders between tiles.
  for (const auto& [level, sum] : lengths) EXPECT_NEAR(sum, length(route), 1e-6) << level;
  EXPECT_EQ(root.FindNode({1, 0, 13}), nullptr);
}

TEST_F(TileRoutes, ARouteGoesOnOverTheAntimeridian) {
  QzMapRouteDataImpl request(canvas, styles);
  request.NewRoute("a", "default", "default");
  for (const double longitude : {179.99, 179.995, -179.995, -179.98})
    request.AddPoint(0.1, longitude, 0);
  request.SetRequestResult(eQzMapRequestResult_Complete);
  const QzMapEdgesPtr edges = canvas->proxy.GetRoutes().front()->GetEdges();
  const double unitsPerDegree = MaxGlobalCoordinate() / 360.0;
  // The steps are 0.005, 0.01 and 0.015 degrees. Going back around the world instead would add
  // almost 360.
  EXPECT_NEAR(length(*edges->at(0).points), 0.03 * unitsPerDegree, 1);

  QzMapRouteQuadNode root(*edges, {}, 256);
  EXPECT_EQ(root.FindNode({100, 512, 10}), nullptr);
  // The route must be cut at the antimeridian: 0.01 degrees lie in the last of the 1024 columns
  // and 0.02 in the first. Row 512 begins at the equator and holds latitude 0.1.
  for (const auto& [column, degrees] : {std::pair(1023, 0.01), {0, 0.02}}) {
    const QzMapEdgesPtr pieces = root.FindNode({uint32_t(column), 512, 10})->GetEdges();
    ASSERT_EQ(pieces->size(), 1u);
    EXPECT_NEAR(length(*pieces->at(0).points), degrees * unitsPerDegree, 1);
  }
}

TEST_F(TileRoutes, APieceIsSmoothedOnlyWhereThatSavesEnough) {
  // At level 10 a pixel is 128 units, so this line strays by one.
  Polyline zigzag;
  for (int i = 0; i < 10; ++i) zigzag.emplace_back(1000 * (i + 1), 1000 + i % 2 * 128, 0);
  const auto pointsLeft = [&](double tolerance, double threshold) {
    QzMapRouteQuadNode root(edgesOver(zigzag), {tolerance, threshold}, 256);
    return root.FindNode({0, 0, 10})->GetEdges()->at(0).points->size();
  };
  // The tolerance is in pixels, and the threshold is the share of points that must not be reached
  // by what remains. Two points of ten are 0.2, which is below 0.5, so the smoothed line is used.
  EXPECT_EQ(pointsLeft(2, 0.5), 2u);
  // Straying by one pixel exceeds 0.25, so no point can go.
  EXPECT_EQ(pointsLeft(0.25, 0.5), 10u);
  // A share of 0.2 is not below 0.2, so the original line stays.
  EXPECT_EQ(pointsLeft(2, 0.2), 10u);
}

TEST_F(TileRoutes, TheLastPlacedComesFirstUnlessReordered) {
  for (const char* name : {"b", "a", "b", "c"}) place(name);
  // Placing b again moves it ahead of a.
  EXPECT_EQ(order(), "cba");
  canvas->proxy.ReorderRoutes({"x", "a", "b", "a"});
  // The unknown x and the second a are ignored, and c, which was not named, goes to the end.
  EXPECT_EQ(order(), "abc");
  // The list of routes runs against the order, so its front is c, the last one.
  canvas->proxy.GetRoutes().front()->SetVisibility(false);
  EXPECT_EQ(order(), "ab-");
  place("a", {}, eQzMapRequestResult_Fail);
  // A failed request for one name removes the route placed under it before.
  EXPECT_EQ(order(), "b-");
  // A request that is not tied to a name clears all routes when nothing is found.
  QzMapRouteDataImpl(canvas, styles).SetRequestResult(eQzMapRequestResult_NotFound);
  EXPECT_EQ(order(), "");
  // Four placings, one failure and one clearing reload the tiles; reordering and hiding do not.
  EXPECT_EQ(canvas->reloads, 6);
}

TEST_F(TileRoutes, ATapIsMeasuredToEachRouteInHalfPixels) {
  view.Settle();
  place("near", view.GroundAt(430, 440));
  place("away", view.Centre() + Vec3d(1e6, 0, 0));
  const auto hits = canvas->proxy.Hit(globalToLatLon(view.GroundAt(400, 400)), view.Camera());
  ASSERT_EQ(hits.size(), 2u);
  // The point lies 30 and 40 pixels from the tap, so 50 pixels away, which is 100 halves.
  EXPECT_NEAR(hits[0].distance, 100, 3);
  EXPECT_EQ(dynamic_cast<const QzMapPickableRoute&>(*hits[0].pickable).RouteName(), "near");
  // The distant route is still listed, but without a measured distance.
  EXPECT_EQ(hits[1].distance, AnnotationSearchResult::unset);
}

TEST_F(TileRoutes, AnEdgeGoesOnWhereItIsConnectedAndOfOneStyle) {
  QzMapRouteDataImpl request(canvas, styles);
  const auto edge = [&](const std::string& style, double fromLon, double toLon) {
    request.NewEdge(style);
    request.AddPoint(fromLon / 2, fromLon, 0);
    // A point that is not a number is dropped, so an edge brings two.
    request.AddPoint(NAN, 0, 0);
    request.AddPoint(toLon / 2, toLon, 0);
  };
  request.NewSegment();
  edge("", 2, 3);
  edge("default", 3, 4);  // goes on
  edge("default", 5, 6);  // apart
  edge("toll", 6, 7);
  request.NewSegment();
  // It is connected, but a new segment begins a new edge. Its empty style takes over toll from the
  // edge before, whereas at the start of a route it means default.
  edge("", 7, -1);
  request.SetFinish(9, 9, 0);
  request.NewRoute("pointless", "default", "default");
  request.SetRequestResult(eQzMapRequestResult_Complete);

  // Points without a preceding NewRoute form a route called unnamed, and a route without points is
  // not handed over.
  ASSERT_EQ(order(), "unnamed");
  const QzMapRoutePtr route = canvas->proxy.GetRoutes().front();
  std::vector<std::string> edges;
  for (const QzMapEdge& made : *route->GetEdges())
    edges.push_back(made.styleKey + std::to_string(made.points->size()));
  // The first edge has four points because the place where the second joins it is kept twice.
  EXPECT_THAT(edges, ElementsAre("route.default4", "route.default2", "route.toll2", "route.toll2"));
  EXPECT_EQ(route->GetStartPoint(), latLonToGlobal(1, 2, 0));
  EXPECT_EQ(route->GetFinishPoint(), latLonToGlobal(9, 9, 0));
  const auto near = [](double degrees) { return testing::DoubleNear(degrees, 1e-4); };
  // Latitude is half the longitude, so the bounds follow from longitudes 7 and -1. The finish at
  // 9, 9 does not widen them.
  EXPECT_THAT((std::array{route->GetNorthBound(), route->GetEastBound(), route->GetSouthBound(),
                          route->GetWestBound()}),
              ElementsAre(near(3.5), near(7), near(-0.5), near(-1)));

  ASSERT_EQ(route->ArrowsCount(), 2u);
  route->EnableArrow(1);
  // An index past the last arrow is ignored and leaves arrow 1 enabled.
  route->EnableArrow(2);
  EXPECT_FALSE(route->GetArrow(0)->m_enabled);
  EXPECT_TRUE(route->GetArrow(1)->m_enabled);
  EXPECT_EQ(route->GetArrow(2), nullptr);
}

}  // namespace
