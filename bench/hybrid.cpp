/*
 * Compares requests sent over the bus with direct calls to the services that do the work, for a
 * route plan and for sixteen map tiles. World is the setting of all four benchmarks: it makes the
 * map, starts the adapters and requests the tiles once before anything is timed. The event
 * benchmarks publish, let the quick clock run and read the answers from a Recorder, while the
 * direct ones call routing, guidance or the file cache themselves.
 */
#include <benchmark/benchmark.h>

#include "foundation/util/Settings.h"
#include "hybrid/HybridDataSourceAdapter.h"
#include "maneuvers/ServiceGuidance.h"
#include "navigation/NavigationService.h"
#include "onboard/LocalAdapter.h"
#include "region/Town.h"
#include "routing/service/ServiceRouting.h"
#include "storage/FileCache.h"
#include "support/DeviceMap.h"
#include "support/QuickEngine.h"

// What the way over the bus, the navigation service, the choice of source and an executor adds to
// the work itself. The quick clock leaves out the executors' start delay.
namespace {

using namespace Qz::Events::Internal;
using namespace Qz::Hybrid;
using namespace support;
using Qz::Common::FileCache;

// Made once by get() and shared, since the adapters it sets up are single instances too.
struct World : DeviceMap {
  static constexpr region::Town town{60, 60};

  static World& get() {
    static World world;
    return world;
  }

  // The town is a static constant, so it can be used here before the members exist.
  World() : DeviceMap(town.make(), {.index = region::Index::Blocks}) {
    const auto tasks = Qz::Foundation::FoundationFactory::GetTaskManagerObj();
    Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("FileCacheSizeForOnboardMap",
                                                                 "100000000");
    Qz::Onboard::LocalAdapter::GetInstance()->Init(root.path(), tasks, false);
    HybridDataSourceAdapter::GetInstance()->SetTaskManager(tasks);
    Public::FeatureListUpdateRequest features;
    features.addFeatures().setName("FE_HYBRID").setStatus(Public::FeatureStatus_Available);
    publish(features);
    Public::DebugSettingsRequest settings;
    settings.addSettings().setKey("EnablePreferOffBoard").setValue("0");
    publish(settings);

    // Sixteen ids, four for each of four columns. Adding row steps the low 24 bits of the id,
    // which tilesDirectly reads as one of the two coordinates.
    for (int column = 0; column < 4; ++column)
      for (int row = 0; row < 4; ++row)
        tiles.tileIds.push_back(tileAt(place(25, 30), column) + row);
    // Asked once ahead of the benchmarks, so that they find the tiles in the cache; tilesDirectly
    // stops with an error if they are not there.
    ask(tiles);
  }

  // A point between a node and its neighbour in the next column, so column + 1 must still lie in
  // the town.
  Public::Location place(uint32_t column, uint32_t row) const {
    return between(town.node(column, row), town.node(column + 1, row));
  }
  template <typename Event>
  void ask(const Event& event) {
    publish(event);
    clock.pass(50);
  }

  QuickClock& clock = QuickClock::get();
  const Public::Location from = place(2, 3), to = place(55, 54);
  GetMapTile tiles;
};

// ---- A plan across the town, from the bytes of the host's request to those of its answer

void planByEvent(benchmark::State& state) {
  World& world = World::get();
  const auto navigation =
      Qz::Navigation::NavigationService::CreateInstance(std::make_shared<QuickEngine>());
  navigation->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj(), false);
  Public::RoutePlanRequest plan;
  plan.setRequestId(1).mutableNav().setIsStaticNavigation(true);
  for (const Public::Location& place : {world.from, world.to})
    plan.mutableNav().addWaypoints().setLocation(place);
  std::string packet, reply;
  // The host's bytes are made once; each iteration parses them anew, as part of the time.
  plan.serializeToString(&packet);
  Recorder<Public::RoutePlanResponse> answers;
  for (auto _ : state) {
    Public::RoutePlanRequest event;
    event.parseFromString(packet);
    world.ask(event);
    // Checked first so that a missing answer ends the benchmark with a message and not in at(0).
    if (answers.seen.empty()) return state.SkipWithError("no plan");
    const Public::RoutePlanResponse answer = answers.take().at(0);
    answer.serializeToString(&reply);
    // planDirectly reports the same counter, which shows whether both made equally many routes.
    state.counters["routes"] = answer.getPlan().routesCount();
  }
}

micro::Location locationOf(const Public::Location& place) {
  micro::Location location;
  // Degrees become whole hundred-thousandths, cut off towards zero: 52.123456 gives 5212345. Even
  // 180 degrees is only 18,000,000, which fits.
  location.latitude = static_cast<int32_t>(place.getLatitude() * 1e5);
  location.longitude = static_cast<int32_t>(place.getLongitude() * 1e5);
  return location;
}

void planDirectly(benchmark::State& state) {
  const World& world = World::get();
  micro::ServiceRouting& routing = *micro::ServiceRouting::GetInstance();
  micro::ServiceGuidance& guidance = *micro::ServiceGuidance::GetInstance();
  for (auto _ : state) {
    // The service is a single instance, so the last iteration's request is cleared before the new
    // one is set.
    routing.Clear();
    routing.SetOrig(locationOf(world.from));
    routing.SetDest(locationOf(world.to));
    routing.SetMaxAlternativeRouteCount(2);
    void* handle = nullptr;
    if (routing.Calc(handle) != 0) return state.SkipWithError("no route");
    // Calc hands the routes back through an untyped pointer, which is read only after it has
    // returned 0.
    const auto& routes = *static_cast<micro::RouteHandleProxy*>(handle);
    for (const micro::RouteStruct& route : routes) {
      INavRoute* made = nullptr;
      bool more = false;
      guidance.Reset();
      guidance.GeneratePartialGuidance(route.route, route.odPoints, -1, &made, more);
      // The caller owns the route it is given. If none was made, the pointer is still null and
      // deleting it does nothing.
      delete made;
    }
    state.counters["routes"] = static_cast<double>(routes.size());
  }
}

BENCHMARK(planByEvent)->Name("a plan on the device/ours");
BENCHMARK(planDirectly)->Name("a plan on the device/reference");

// ---- Sixteen tiles from the file cache

void tilesByEvent(benchmark::State& state) {
  World& world = World::get();
  Recorder<MapTileResponse> answers;
  for (auto _ : state) {
    world.ask(world.tiles);
    if (answers.take().at(0).tiles.size() != 16) return state.SkipWithError("tiles are missing");
  }
}

void tilesDirectly(benchmark::State& state) {
  using namespace Qz::Common;
  const World& world = World::get();
  // Expects the file in which World's first request has left the tiles.
  FileCache file(world.root.path("vectormapcache.onboard"));
  file.Open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
            QzCacheEvictionPolicy::LeastRecentlyAccessed, QzCacheAccessPolicy::Fresh);
  for (auto _ : state)
    for (const long long id : world.tiles.tileIds) {
      // The name is built from both halves of the id: (5 << 24) + 7 gives "0/7/5".
      const FileCache::FindResult entry =
          file.Find("0/" + std::to_string(id & 0xffffff) + "/" + std::to_string(id >> 24), 100);
      if (entry.status != FileCache::Status::Fresh) return state.SkipWithError("not cached");
    }
}

BENCHMARK(tilesByEvent)->Name("16 cached tiles/ours");
BENCHMARK(tilesDirectly)->Name("16 cached tiles/reference");

}  // namespace
