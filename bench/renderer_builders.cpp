/*
 * Times the building of one map tile, and of frames while packages wait, each against a smaller
 * amount of work. Town makes roads, areas and names from a random generator with its default seed,
 * along with the device, loader, glyph server and tile that the builders need. buildTile first
 * delivers a label package until its glyphs are there, then times the builders; frame fills a
 * queue with packages that cannot finish and times the engine's frames with them.
 */
#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

#include "geometry/Strips.h"
#include "geometry/Tessellator.h"
#include "gl/GLESRenderInterface.h"
#include "renderer/builders/QzMapFlatLabelBuilder.h"
#include "renderer/builders/QzMapOffsetEdgeBuilder.h"
#include "renderer/builders/QzMapPolygonBuilder.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/engine/IQzMapEngine.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"
#include "support/MadeMap.h"
#include "support/RendererProxies.h"
#include "support/Surface.h"

namespace {

using namespace Qz::math;

constexpr double maxSegmentAngle = 45;

// A tile of 2,000 roads of 2 to 12 points, 200 areas of 4 to 40, and 200 street names.
struct Town {
  Town() {
    const char* kinds[] = {"street", "smallstreet", "street", "arterial", "street", "highway"};
    for (int i = 0; i < 2000; ++i)
      roads->emplace_back(std::string("edge.") + kinds[i % 6],
                          std::make_shared<Polyline>(line(2 + i % 11)));
    // Label i runs along road i, so the roads must be there first and number at least 200.
    for (int i = 0; i < 200; ++i) {
      areas->push_back({{ring(4 + i % 37)}, "", i % 4 ? "polygon.building" : "polygon.park"});
      names->labels->push_back(
          std::make_shared<QzMapLabel>("flat_labels.street", "Main Street " + std::to_string(i),
                                       eProjectionStyle_Both, *(*roads)[i].points));
    }
    device->Begin();
    tile->MarkRequestedTextZoomLevel(1);
  }

  double between(double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  }
  Polyline line(int count) {
    Polyline points{{between(0, 2048), between(0, 2048), 0}};
    // Steps of 40 that turn by at most 0.3 radians, about 17 degrees. A road can leave the square
    // of 2048: the longest gets up to 11 * 40 = 440 away from its start.
    for (double heading = between(0, 7); std::ssize(points) < count; heading += between(-0.3, 0.3))
      points.push_back(points.back() + Vec3d(std::cos(heading), std::sin(heading), 0) * 40);
    return points;
  }
  Polyline ring(int count) {
    Polyline points;
    for (int i = 0; i < count; ++i) {
      // Corners at rising angles around the origin, 40 to 60 away, so that an outline of 4 or more
      // does not cross itself. The first corner is not repeated at the end.
      const double angle = 2 * std::numbers::pi * i / count;
      points.push_back(toPoint(Vec3d(std::cos(angle), std::sin(angle), 0) * between(40, 60)));
    }
    return points;
  }
  QzMapRenderPackagePtr labelPackage() const {
    return std::make_shared<QzMapFlatLabelBuilder>(device, tile, glyphs, names,
                                                   BoundingBoxDisplayConfig(), styles);
  }

  // Members are made in the order of their declaration, and later ones take earlier ones: glyphs
  // needs proxies and loader, tile needs device and styles. The constructor's body runs after them
  // all.
  std::mt19937 random;
  const QzMapEdgesPtr roads = std::make_shared<QzMapEdges>();
  const QzMapPolygonsPtr areas = std::make_shared<QzMapPolygons>();
  const std::shared_ptr<QzMapFlatLabelBuildData> names = std::make_shared<QzMapFlatLabelBuildData>(
      QzMapFlatLabelBuildData{std::make_shared<QzMapLabels>(), 60, 120});

  support::Surface surface{320, 240};
  const Qz::Graphics::RenderInterfacePtr device =
      std::make_shared<Qz::Graphics::GLESRenderInterface>();
  const std::shared_ptr<support::Proxies> proxies = std::make_shared<support::Proxies>();
  const QzMapConfPtr engineConf = QzMapConf::DefaultEngine(), conf = QzMapConf::DefaultView();
  const QzMapTextureLoaderPtr loader =
      std::make_shared<QzMapTextureLoader>(device, proxies, engineConf);
  const QzMapGlyphServerPtr glyphs =
      std::make_shared<QzMapGlyphServer>(proxies->font, loader, engineConf);
  const std::shared_ptr<QzMapStyleParamsFactory> styles =
      std::make_shared<QzMapStyleParamsFactory>(conf);
  const QzMapTilePtr tile =
      std::make_shared<QzMapTile>(QzMapTileId(0, 0, 3, 256), device, conf, styles, nullptr);
};

void buildTile(benchmark::State& state) {
  const Town town;
  // Warms up the glyphs: a try to deliver, Pump(), ProcessQueue() and the next try, until
  // Deliver() returns true. Without it the timed deliveries would meet glyphs that are still
  // loading.
  for (const auto first = town.labelPackage(); !first->Deliver(); town.glyphs->ProcessQueue())
    town.loader->Pump();
  for (auto _ : state) {
    QzMapOffsetEdgeBuilder(town.device, town.tile, QzMapOffsetEdgeBuilder::eDestinationRoads,
                           town.styles, "", town.roads, maxSegmentAngle)
        .Deliver();
    QzMapPolygonBuilder(town.device, town.tile, town.areas, town.styles).Deliver();
    town.labelPackage()->Deliver();
    town.tile->GetAndReleaseExpiredFlatLabelCullObjects();
  }
}
BENCHMARK(buildTile)->Name("build_a_tile/ours");

// Neither packed nor grouped, and without the labels.
void stripsAndTriangles(benchmark::State& state) {
  const Town town;
  for (auto _ : state) {
    for (const QzMapEdge& road : *town.roads)
      benchmark::DoNotOptimize(edgeToTriStripWithVectorOffset(*road.points, 1, maxSegmentAngle));
    for (const QzMapPolygon& area : *town.areas)
      benchmark::DoNotOptimize(polygonToTriangles(area.contours));
  }
}
BENCHMARK(stripsAndTriangles)->Name("build_a_tile/reference");

// A still frame of a small view of a few streets, and the deliveries of packages whose glyphs never
// load.
void frame(benchmark::State& state, int waitingPackages) {
  const Town town;
  // Has to come before labelPackage(), as the packages share this list.
  town.names->labels->resize(20);
  QzMapRenderPackageQueue queue;
  // Nothing here pumps the town's loader or processes its glyph queue, as buildTile does, so these
  // packages stay unfinished.
  for (int i = 0; i < waitingPackages; ++i) queue.push(town.labelPackage());

  const auto map = std::make_shared<support::MadeMap>();
  for (const double at : {-100, 0, 100}) {
    map->roads.push_back({"street", {{at, -500}, {at, 500}}});
    map->roads.push_back({"street", {{-500, at}, {500, at}}});
  }
  const auto engine =
      IQzMapEngine::CreateMapEngine(town.device, map, IQzMapEngine::GetDefaultEngineConfig());
  const auto view = engine->CreateView(engine->GetDefaultConfig(), 0, 0, town.surface.width(),
                                       town.surface.height(), 160, 1);
  engine->LookAt(view, support::Spot().latitude(), support::Spot().longitude(), 0);
  // Ten seconds of map time, so that the view has come to rest before frames are timed.
  for (int i = 0; i < 100; ++i) engine->UpdateAndRenderAndBuild(0.1f);
  for (auto _ : state) {
    // With no packages the queue is empty, so the difference between both runs is the cost of the
    // waiting ones.
    QzMapDeliverPackages(queue, 20000, 500000);
    engine->UpdateAndRenderAndBuild(0.02f);
  }
}
BENCHMARK_CAPTURE(frame, waiting, 500)->Name("frame_with_waiting_packages/ours");
BENCHMARK_CAPTURE(frame, none, 0)->Name("frame_with_waiting_packages/reference");

}  // namespace
