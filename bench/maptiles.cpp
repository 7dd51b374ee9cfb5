/*
 * Sets ServiceVectorMap::GetTiles() against the least work behind it: reading the shapes of the
 * same tiles from the database or, where tiles are cached, copying finished ones. Map prepares a
 * town, the services and a square of 100 tiles, and each benchmark builds its own before its loop.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <vector>

#include "engine/ReaderGuard.h"
#include "mapdb/query/OrvikReader.h"
#include "maptiles/ServiceVectorMap.h"
#include "messages/map/map.vector.pb.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// The tiles of level 1 in the middle of a town.
namespace {

using namespace micro;
using namespace Qz::MapDb;

class Map {
 public:
  explicit Map(bool isCached) {
    const region::Town town{100, 100};
    const region::MadeRegion made(town.make(), folder_.path(), {region::Index::Blocks});
    if (isCached)
      support::writeFile(
          folder_.path("micro_service.xml"),
          "<MicroService><ServiceVectorMap><TileCache/></ServiceVectorMap></MicroService>");
    const std::string path = folder_.path();
    // Evaluated from left to right, so the service is initialized only once the manager has
    // succeeded. The manager reports success by 0, the service by 1.
    if (ServiceManager::GetInstance()->GetProxy()->Initialize(path.c_str(), path.c_str()) != 0 ||
        service.Initialize() != 1)
      std::abort();
    const region::Point at = made.region().nodes[town.node(20, 20)];
    // Latitude comes first, so y before x. The division drops the last digit: 37400005 becomes
    // 3740000.
    const TileID first(BaseIntLatLon{at.y / 10, at.x / 10}, 1);
    for (int x = 0; x < 10; ++x)
      for (int y = 0; y < 10; ++y) ids.emplace_back(first.x + x, first.y + y, 1);
    // Gives copyTiles() its responses, and makes the timed calls of getTiles() repeat one that has
    // already been made.
    service.GetTiles(ids, responses);
  }

  ServiceVectorMap service;
  std::vector<TileID> ids;
  std::vector<ServiceMapTileResp> responses;

 private:
  support::TemporaryFolder folder_;
};

void getTiles(benchmark::State& state, bool isCached) {
  Map map(isCached);
  for (auto _ : state) map.service.GetTiles(map.ids, map.responses);
}
BENCHMARK_CAPTURE(getTiles, , false)->Name("hundred_tiles/ours");

template <typename Shape>
void readShapes(OrvikReader& reader, const char* type, const BinRectangle& box) {
  ResultSet features;
  reader.Query(features, type, box);
  for (const Shape* shapes = nullptr; features.Next(true);)
    benchmark::DoNotOptimize(features.GetGeometry(shapes, true));
}

void queryShapes(benchmark::State& state) {
  const Map map(false);
  // Comes after map, whose constructor initializes the services.
  const ReaderGuard reader(ServiceId::vectorMap);
  for (auto _ : state)
    for (const TileID& id : map.ids) {
      BaseIntLatLon min, max;
      id.GetBox(min, max);
      const BinRectangle box(toBinPoint(min), toBinPoint(max));
      // Areas are read as rings, the other four types as lines. That makes five queries for a tile
      // and 500 for the hundred.
      readShapes<BinRing>(*reader, "AF", box);
      for (const char* type : {"LF", "RF", "LLF", "SPF"})
        readShapes<BinPolyline>(*reader, type, box);
    }
}
BENCHMARK(queryShapes)->Name("hundred_tiles/reference");

BENCHMARK_CAPTURE(getTiles, , true)->Name("hundred_cached_tiles/ours");

void copyTiles(benchmark::State& state) {
  const Map map(true);
  for (auto _ : state)
    for (const ServiceMapTileResp& response : map.responses) {
      com::quilfex::proto::VectorMapTile copy = *response.tile;
      benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(copyTiles)->Name("hundred_cached_tiles/reference");

}  // namespace
