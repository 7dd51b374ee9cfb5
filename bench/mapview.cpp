/*
 * Makes two comparisons: decoding a large tile against parsing its bytes, and a view drawn by
 * OGLMapService with a bus and a build thread against an engine driven by one thread. Device
 * serves the tiles of a made town to both views, through handle() when the request comes over the
 * bus and through read() when DirectSources asks. drawUntilComplete() draws the frames of either
 * and reports the time since start, so what its caller did before start is not counted.
 */
#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "bus/EventHandler.h"
#include "engine/ServiceManager.h"
#include "foundation/util/FileSystem.h"
#include "gl/GLESRenderInterface.h"
#include "maptiles/ServiceVectorMap.h"
#include "mapview/OGLMapService.h"
#include "mapview/sources/MapDataProxyFactory.h"
#include "mapview/tiles/SharedThreadMapAdapter.h"
#include "messages/map/map.vector.pb.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "renderer/engine/IQzMapEngine.h"
#include "support/Folders.h"
#include "support/LoneTile.h"
#include "support/MainBus.h"
#include "support/Surface.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace com::quilfex::proto;
using namespace Qz::DerUvo::Events;
using namespace Qz::Events::Internal;
using namespace Qz::Maps;
using Clock = std::chrono::steady_clock;
using Qz::EventManager::EventBus;

// ---- A tile of 2,000 named roads of eight points, each fourth with traffic

std::shared_ptr<VectorMapTile> manyRoads() {
  auto tile = std::make_shared<VectorMapTile>();
  for (int number = 0; number < 2000; ++number) {
    RoadFeature& road = *tile->add_rf();
    road.set_roadtype(RoadType(1 + number % 4));
    road.set_roadname("Street " + std::to_string(number));
    Polyline& line = *road.add_lines();
    for (int point = 0; point < 8; ++point) {
      // The roads form 50 rows of 40. Number 85 is in row 2, column 5, so its latitudes begin at
      // 3740040 and its longitudes at -12199875. It is 7 * 3 = 21 long, which keeps it clear of
      // the next column, 25 further on. The list is flat, latitude and longitude in turn.
      line.add_latlon(3'740'000 + number / 40 * 20 + point % 3);
      line.add_latlon(-12'200'000 + number % 40 * 25 + point * 3);
    }
    // The 500 roads that go on from here are just those of type 1, as both depend on number % 4.
    if (number % 4 != 0) continue;
    TfcObj& traffic = *line.add_tfcidright();
    traffic.set_trafficid("105+" + std::to_string(number));
    traffic.set_startidx(0);
    traffic.set_endidx(7);
  }
  return tile;
}

// Into the renderer's request, which projects the points. Its tile has gone, so it builds nothing.
void decode(benchmark::State& state) {
  const TileData data{0, manyRoads(), "device"};
  support::LoneTile lone({0, 0, 3, 256});
  // One for each iteration, since the loop uses up a request each time. Making them is not timed,
  // destroying them is.
  std::vector<VectorMapTileRequest> requests;
  while (std::ssize(requests) < state.max_iterations) requests.emplace_back(lone.request());
  lone.tile.reset();
  for (auto _ : state) {
    requests.back().Decode(data);
    requests.pop_back();
  }
}

void parse(benchmark::State& state) {
  const std::string bytes = manyRoads()->SerializeAsString();
  for (auto _ : state) benchmark::DoNotOptimize(VectorMapTile().ParseFromString(bytes));
}

BENCHMARK(decode)->Name("decoding 2000 roads against parsing them/ours");
BENCHMARK(parse)->Name("decoding 2000 roads against parsing them/reference");

// ---- A view of 1280 x 720 on a town of the device, drawn in software

constexpr int width = 1280, height = 720, dotsPerInch = 160;

// It keeps no tiles. On the bus it answers at once.
class Device : Qz::EventManager::EventHandler<GetMapTile> {
 public:
  Device() {
    const region::Town town{100, 100};
    const std::string path = folder_.path();
    const region::MadeRegion made(town.make(), path, {region::Index::Blocks});
    if (micro::ServiceManager::GetInstance()->GetProxy()->Initialize(path.c_str(), path.c_str()) !=
            0 ||
        tiles_.Initialize() != 1)
      std::abort();
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(path);
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(support::resourcePath());
    // std::to_string() prints six decimals, just enough for coordinates in millionths: 37400005
    // becomes 37.400005.
    const region::Point middle = made.region().nodes[town.node(50, 50)];
    // Nothing waits for the clock.
    viewSettings = R"({"cull": {"culls_per_second": 1000, "adds_per_second": 100000},
        "view": {"default_blend_time": 0, "default_zoom": 2, "default_lat": )" +
                   std::to_string(middle.y / 1e6) + R"(, "default_lon": )" +
                   std::to_string(middle.x / 1e6) + "}}";
  }

  TileData read(long long id, int zoom) {
    const std::lock_guard lock(mutex_);
    // The id holds y in its lower 24 bits and x above them: 83886087 is 5 * 2^24 + 7, so x is 5
    // and y is 7.
    std::vector<micro::ServiceMapTileResp> responses;
    tiles_.GetTiles({{int32_t(id >> 24), int32_t(id & 0xffffff), zoom}}, responses);
    ++reads;
    return {id, responses.at(0).tile, "device"};
  }

  std::string viewSettings;
  // Atomic, because the bus thread may count up while the drawing thread takes the number.
  std::atomic<int> reads = 0;

 private:
  void handle(const GetMapTile& request) override {
    for (const long long id : request.tileIds)
      EventBus::getMain()->broadcast(MapTileResponse{request.zoom, {read(id, request.zoom)}});
  }

  const support::TemporaryFolder folder_;
  std::mutex mutex_;  // guards the next
  micro::ServiceVectorMap tiles_;
};

struct World {
  // The first call makes the surface, then the device. Both view benchmarks come here for their
  // settings before they create an engine, so the surface exists by then.
  static World& get() {
    static World world;
    return world;
  }

  const support::Surface surface{width, height};
  Device device;
};

// Draws until the picture is complete, and reports the time since the start.
template <typename Frame>
void drawUntilComplete(benchmark::State& state, Clock::time_point start, Frame frame) {
  int frames = 0;
  for (bool isComplete = false; !isComplete; ++frames) {
    if (Clock::now() - start > std::chrono::seconds(10))
      return state.SkipWithError("the picture is never complete");
    isComplete = frame();
    // Waits until the drawing is really done; otherwise the clock could be read while commands are
    // still queued.
    glFinish();
  }
  state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
  // Setting reads back to 0 lets each picture count its own tiles. A label replaces the one
  // before, so the report shows the last picture's.
  state.SetLabel(std::to_string(frames) + " frames of " +
                 std::to_string(World::get().device.reads.exchange(0)) + " tiles");
}

void openView(benchmark::State& state) {
  // Both bits have to be set: a state of 0x1000 alone does not equal the mask, and drawing goes
  // on.
  constexpr int completeWithBestTiles = 0x1001;
  auto request = MapViewOpenRequest().setViewName("main").setDotsPerInch(dotsPerInch);
  request.setWidth(width).setHeight(height);
  request.addConfigurations().setContent(World::get().device.viewSettings);
  const auto service = Qz::MapEngine::OGLMapService::GetInstance();
  service->StartBuildThread(5);
  for (auto _ : state) {
    service->CreateAndInitMapEngine("host_engine.json");
    const auto start = Clock::now();
    // Both before the first frame, or the view would take a second to look straight down.
    support::publish(request);
    support::publish(MapViewSetPropertiesRequest().setViewName("main").setTransitionTime(0));
    // This thread is busy drawing, so another has to run the loop of the bus.
    std::thread bus([] { EventBus::getMain()->commandLoop.run(0); });
    drawUntilComplete(state, start, [&] {
      service->UpdateAndRender();
      return (service->GetOGLEngineState("main") & completeWithBestTiles) == completeWithBestTiles;
    });
    // Has to come before join(), which waits for the loop to end. A timeout leads here too; a
    // thread destroyed without join() would end the process.
    EventBus::getMain()->commandLoop.stop();
    bus.join();
  }
  service->StopBuildThread();
}

// The same sources, but a tile is read and decoded in the call that asks for it.
class DirectSources : public MapDataProxyFactory {
 public:
  DirectSources() : MapDataProxyFactory(std::make_shared<SharedThreadMapAdapter>(0)) {}
  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override {
    return std::make_shared<Tiles>();
  }

 private:
  struct Tiles : IQzMapVectorDataProxy {
    void RequestTile(const std::shared_ptr<QzMapVectorData>& data) override {
      const QzMapDataTileId id(data->GetTileId());
      VectorMapTileRequest(data).Decode(World::get().device.read(id.GlobalID(), id.Zoom()));
    }
    // Nothing is left to cancel, as a request is finished when RequestTile() returns.
    void CancelRequest(const std::shared_ptr<QzMapVectorData>&) override {}
  };
};

// Its frames have the same budget of uploads.
void oneThread(benchmark::State& state) {
  const std::string& settings = World::get().device.viewSettings;
  for (auto _ : state) {
    const auto device = std::make_shared<Qz::Graphics::GLESRenderInterface>();
    const auto engine =
        IQzMapEngine::CreateMapEngine(device, std::make_shared<DirectSources>(), nullptr);
    const auto start = Clock::now();
    const auto conf = engine->GetDefaultConfig();
    // The round brackets matter: with braces this would be a vector of two iterators, not of the
    // characters.
    engine->AddConfig(conf, std::vector(settings.begin(), settings.end()));
    const auto* view = engine->CreateView(conf, 0, 0, width, height, dotsPerInch, 1);
    engine->SetRenderingMode(view, eRenderingMode_2DNorthUp);
    for (const auto parameter :
         {eParameterBool_ShowAdi, eParameterBool_ShowMapScale, eParameterBool_ShowTrafficHighlight})
      engine->SetBool(view, parameter, false);
    drawUntilComplete(state, start, [&] {
      engine->UpdateAndRenderAndBuild(1 / 60.0f);
      IQzMapEngine::EngineState shown;
      engine->GetViewState(view, shown);
      return shown.sceneComplete && shown.optimalTileSet;
    });
  }
}

// The first picture of a process also pays for the driver's compiling.
void repeatedly(benchmark::internal::Benchmark* timing) {
  // Manual time takes what SetIterationTime() reports, which leaves out creating the engine and
  // joining the thread. At 100 ms a picture, 3 seconds make about 30 of them.
  timing->UseManualTime()->MinWarmUpTime(0.1)->MinTime(3)->Unit(benchmark::kMillisecond);
}

BENCHMARK(openView)->Name("a new view's picture against one thread/ours")->Apply(repeatedly);
BENCHMARK(oneThread)->Name("a new view's picture against one thread/reference")->Apply(repeatedly);

}  // namespace
