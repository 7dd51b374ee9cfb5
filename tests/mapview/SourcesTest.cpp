// What comes over HTTP, from the server's reply to the frame.
#include <GLES2/gl2.h>
#include <malloc.h>
#include <png.h>

#include "mapview/HostMap.h"
#include "mapview/MapProviderAdapter.h"
#include "mapview/sources/MapClientSupport.h"
#include "messages/internal/Misc.h"
#include "messages/map/map.traffic.pb.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "providers/QzBuildingModel.pb.h"
#include "renderer/preload/IQzPreloader.h"
#include "support/StandInServer.h"

// The sanitizers have a heap of their own.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();  // NOLINT

namespace mapview {
namespace {

using support::HttpReply;

constexpr Rgba picture{10, 140, 90}, jam{255, 0, 0};

class Sources : public HostMap {
 protected:
  void set(const char* key, const std::string& value) {
    Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue(key, value);
  }
  static HttpReply kept(std::string body) {
    return {std::move(body), 200, {{"Cache-Control", "max-age=9999"}}};
  }

  // Twice, each time with a new engine; the second one takes all from the cache.
  void expectTwice(const std::string& settings, const std::function<void()>& switchOn,
                   const std::function<bool()>& isThere) {
    for (const bool isFirst : {true, false}) {
      open(settings);
      ASSERT_TRUE(service->GetMapClientSupport()->CacheCreate(folder.path("tiles.db")));
      const size_t before = pictureRequests();
      frame();
      EXPECT_FALSE(isThere());
      switchOn();
      ASSERT_TRUE(comesTo([&] { return isThere() && isComplete(0x1); }))
          << "after " << pictureRequests() << " requests";
      EXPECT_EQ(pictureRequests() > before, isFirst);
    }
  }
  bool isComplete(int flag) const { return service->GetOGLEngineState("main") & flag; }
  size_t pictureRequests() const {
    return std::ranges::count_if(server.requests(), [](const auto& request) {
      return request.path.find("Metadata") == std::string::npos &&
             request.path.find("buildingConfig") == std::string::npos;
    });
  }
  // Handles count from 1 in each engine.
  void enableRaster(eRasterEnable type) {
    service->GetMapEnginePtr()->EnableRasterType(reinterpret_cast<IQzMapEngine::View*>(1), type);
  }

  void serveImagery() {
    server.serve("/REST/v1/Imagery/Metadata/Aerial",
                 HttpReply{R"({"resourceSets": [{"resources": [{"imageUrl": ")" + server.url() +
                           R"(/{subdomain}?a{quadkey}", "imageWidth": 256, "imageHeight": 256,
                  "zoomMin": 1, "zoomMax": 21, "imageUrlSubdomains": ["t0"]}]}]})"});
    Picture image{256, 256, std::vector<Rgba>(256 * 256, picture)};
    image.write(folder.path("image.png"));
    server.serve("/t0", kept(support::readFile(folder.path("image.png"))));
    set("ImageryServer", server.url("/"));
    set("ImageryKey", "made-up");
  }
  void serveTraffic() {
    proto::map::TrafficResponse reply;
    auto& level = *reply.mutable_dictionary()->add_level_pairs();
    level.set_traffic_level_id(1);
    level.set_traffic_level_str("CONGESTED");
    auto& flow = *reply.add_traffic_flow();
    flow.set_traffic_id("t1");
    flow.set_traffic_level(1);
    auto& incident = *reply.add_traffic_incident();
    incident.set_incident_type("accident");
    incident.set_incident_severity(proto::map::Severity_Major);
    incident.set_description("Two lanes closed");
    incident.mutable_incident_location()->set_lat(Spot{-50, 50}.latitude());
    incident.mutable_incident_location()->set_lon(Spot{-50, 50}.longitude());
    server.serve("/traffic", kept(reply.SerializeAsString()));
    ServiceLocatorUpdateRequest locator;
    locator.addServices().setName("vectorTrafficMap").setUrl(server.url("/traffic?"));
    publish(locator);
  }
  static void showTraffic() {
    publish(forView<MapViewSetPropertiesRequest>().setTrafficEnabled(true));
  }
  static constexpr const char* redJams = R"({"traffic": {"CONGESTED": {"color1": "#ff0000ff"}}})";

  support::StandInServer server;
};

TEST_F(Sources, Imagery) {
  serveImagery();
  expectTwice(
      "{}", [] { publish(forView<MapViewSetPropertiesRequest>().setSatelliteImagesEnabled(true)); },
      [&] { return pixelsOf(picture) > side * side / 2; });
  EXPECT_EQ(server.requests().at(0).query, "key=made-up");
}

TEST_F(Sources, AShortFailureOfTheImageryServerLeavesNoHole) {
  serveImagery();
  static std::atomic<bool> isBusy = true;  // the engine still asks after the test
  server.serve("/t0", [this](const auto&) {
    return isBusy ? HttpReply{.status = 503} : kept(support::readFile(folder.path("image.png")));
  });
  open();
  publish(forView<MapViewSetPropertiesRequest>().setSatelliteImagesEnabled(true));
  ASSERT_TRUE(comesTo([&] { return pictureRequests() > 0 && isComplete(0x1); }));
  isBusy = false;
  EXPECT_TRUE(comesTo([&] {
    QzMapClock::advance(std::chrono::seconds(1));  // it asks again after some
    return pixelsOf(picture) >= side * side / 2;
  }));
}

TEST_F(Sources, ThePreloaderFetchesImageryThatNoViewShows) {
  serveImagery();
  open();
  publish(forView<MapViewSetPropertiesRequest>().setSatelliteImagesEnabled(true));
  ASSERT_TRUE(shows(picture)) << "the server has told how it names its pictures";
  const auto sources = service->GetMapClientSupport();
  sources->PreloaderCreate();
  const auto preloader = sources->Preloader();
  preloader->SetStrategyRadiusFromCar(1);
  preloader->SetEngineState({{1, 45, -100}});
  preloader->Start();
  // The first three levels of the quadtree tell that place from the view's.
  const auto isThere = [](const auto& request) { return request.query.starts_with("a021"); };
  EXPECT_TRUE(comesTo([&] { return std::ranges::any_of(server.requests(), isThere); }));
  preloader->Stop();
}

TEST_F(Sources, RasterRoads) {
  server.serve("/raster", kept(support::imageFile(picture)));
  set("RasterRoadServer", server.url("/raster"));
  expectTwice(
      "{}", [&] { enableRaster(eRasterEnable_QzRoad); },
      [&] { return pixelsOf(picture) > side * side / 2; });
}

TEST_F(Sources, TerrainBearsThePicture) {
  // Grey with alpha, rising to the east.
  std::vector<uint8_t> heights;
  for (int i = 0; i < 128 * 128; ++i) heights.insert(heights.end(), {5, uint8_t(i % 128)});
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = image.height = 128;
  image.format = PNG_FORMAT_GA;
  ASSERT_TRUE(
      png_image_write_to_file(&image, folder.path("h.png").c_str(), 0, heights.data(), 0, nullptr));
  server.serve("/heights", kept(support::readFile(folder.path("h.png"))));
  server.serve("/raster", kept(support::imageFile(picture)));
  set("HeightmapServer", server.url("/heights?"));
  set("RasterRoadServer", server.url("/raster"));
  expectTwice(
      "{}",
      [&] {
        publish(
            forView<MapViewSetPropertiesRequest>().setRenderingMode(RENDERING_MODE_3D_NORTH_UP));
        enableRaster(eRasterEnable_TerrainQzRoad);
      },
      [&] { return surface.picture().at(side / 2, side - 20).isNear(picture, 40); });
  EXPECT_TRUE(std::ranges::any_of(server.requests(), [](const auto& request) {
    return request.query == "/terrain_stitched_128/16/30938/36408.png";
  }));
}

TEST_F(Sources, Buildings) {
  using namespace QzBuildingModelProto;
  // One tree for the whole world would be deep, so each tile around the middle is a root.
  BuildingQuadTrees index;
  index.set_zoom(16);
  const uint32_t column = 36408, row = 30938;
  for (uint32_t i = 0; i < 9; ++i) {
    index.add_xy(column + i % 3 - 1);
    index.add_xy(row + i / 3 - 1);
    auto& reference = *index.add_quadtrees()->add_buildingrefs();
    reference.set_zoom(14);
    reference.set_x(3);
    reference.set_y(4);
    reference.set_index(0);
  }
  BuildingBlock block;
  auto& model = *block.add_models();
  model.set_lat(10);
  model.set_lon(20);
  model.set_texture(support::imageFile(picture));
  for (const auto& [x, y] : {std::pair{-40.f, -40.f}, {40, -40}, {0, 40}})
    for (const float value : {x, y, 10.f, 0.f, 0.f, 0.f, 0.5f, 0.5f}) model.add_vertices(value);
  server.serve("/buildingConfig", HttpReply{index.SerializeAsString()});
  server.serve("/block/14/4/3.bin", kept(block.SerializeAsString()));
  const auto hasBuilding = [&] {
    const Rgba middle = surface.picture().at(side / 2, side / 2);
    return middle.green > middle.red + 40;
  };
  expectTwice(R"({"view": {"defaults": {"show_landmarks": true}}})",
              [&] {
                service->GetMapClientSupport()->SetLandmarkDataBaseURL(server.url());
                publish(forView<MapViewSetPropertiesRequest>().setRenderingMode(
                    RENDERING_MODE_3D_NORTH_UP));
              },
              hasBuilding);
}

TEST_F(Sources, TrafficColoursTheRoadAndItsIncidentIsTapped) {
  serveTraffic();
  ASSERT_NO_FATAL_FAILURE(expectTwice(redJams, showTraffic,
                                      [&] { return pixelsOf(jam) >= 100 && isComplete(0x10000); }));
  EXPECT_NEAR(middleOf(jam).second, middleOf(highway).second, 20);

  support::Recorder<MapViewAnnotationsTouched> touched;
  const auto isTapped = [&] {
    touched.take();
    service->HandleTouchEvent({Qz::MapEngine::TouchEvent::Tap, "main", 78, 195});
    frame();
    return !touched.seen.empty() && touched.seen.back().incidentsCount() > 0;
  };
  EXPECT_FALSE(isTapped()) << "until the host asks for it";
  publish(forView<MapViewSetPropertiesRequest>().setTrafficIncidentsEnabled(true));
  ASSERT_TRUE(comesTo(isTapped));
  EXPECT_EQ(touched.seen.back().getIncidents(0).getMessage(), "Two lanes closed");
  publish(
      forView<MapViewSetPropertiesRequest>().setTrafficIncidentsEnabled(false).setSpeedTrapEnabled(
          true));
  EXPECT_TRUE(comesTo([&] { return !isTapped(); }));
}

TEST_F(Sources, NewsOfTheDeviceMakeTheViewsAskAgain) {
  serveTraffic();
  open(redJams);
  showTraffic();
  support::Recorder<Internal::GetMapTile> tileRequests;
  const auto requestsAtRest = [&] {
    EXPECT_TRUE(
        comesTo([&] { return pixelsOf(jam) > 0 && isComplete(0x1) && isComplete(0x10000); }));
    return server.requests().size();
  };
  const auto asksAfter = [&](const auto& event, bool forRoads) {
    const size_t before = requestsAtRest();
    tileRequests.take();
    publish(event);
    return comesTo([&] {
      return server.requests().size() > before && (!forRoads || !tileRequests.seen.empty());
    });
  };
  EXPECT_TRUE(asksAfter(Internal::UserProfileChanged(), false));
  EXPECT_TRUE(asksAfter(DataConnectionStatusUpdate().setConnected(true), false));
  EXPECT_TRUE(tileRequests.seen.empty()) << "the roads are there";

  const auto providers = Qz::MapEngine::MapProviderAdapter::GetInstance();
  EXPECT_EQ(Qz::MapEngine::MapProviderAdapter::GetInstance(), providers);
  support::Recorder<MapCacheClearResponse> answers;
  EXPECT_TRUE(asksAfter(MapCacheClearRequest(), true));
  EXPECT_TRUE(answers.seen.empty()) << "the downloads answer";

  MapRegionDownloadProgress download;
  requestsAtRest();
  tileRequests.take();
  publish(download.setPercentDownloaded(0.99f));
  frame();
  EXPECT_TRUE(tileRequests.seen.empty()) << "the old map is still in use";
  EXPECT_TRUE(asksAfter(download.setPercentDownloaded(1), true));

  const size_t before = requestsAtRest();
  service->StartBuildThread(60'000);
  service->StopBuildThread();
  EXPECT_TRUE(comesTo([&] { return server.requests().size() > before; })) << "its first refresh";
}

TEST_F(Sources, WhatFailedWithoutANetworkIsAskedForWhenThatReturns) {
  tiles.isOffline = true;
  open();
  support::Recorder<Internal::GetMapTile> asked;
  ASSERT_TRUE(comesTo([&] { return !asked.seen.empty(); }));
  asked.take();
  const auto asksInTwoFrames = [&] {
    frame();
    frame();
    return !asked.take().empty();
  };
  EXPECT_FALSE(asksInTwoFrames()) << "it waits some seconds";
  tiles.isOffline = false;
  publish(DataConnectionStatusUpdate().setConnected(true));
  EXPECT_TRUE(asksInTwoFrames());
  EXPECT_TRUE(shows(highway));
  publish(DataConnectionStatusUpdate().setConnected(true));
  frame();
  EXPECT_GE(pixelsOf(highway), 30) << "what is there stays";
}

struct Held {
  static Held now() {
    Held held;
    for (GLuint name = 1; name < 20000; ++name)
      held.glObjects += glIsTexture(name) + glIsBuffer(name) + glIsProgram(name) +
                        glIsShader(name) + glIsFramebuffer(name) + glIsRenderbuffer(name);
    held.threads = std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
    held.bytes = __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                         : mallinfo2().uordblks;
    return held;
  }

  int glObjects = 0;
  ptrdiff_t threads = 0;
  size_t bytes = 0;
};

// The first engines each get a new context. The others share the last, where what they leave shows.
TEST_F(Sources, EachNewEngineShowsAllAgainAndLeavesNothingBehind) {
  constexpr int rounds = 50, newContexts = 3;
  serveTraffic();
  startNavigation();
  std::optional<support::Surface> newSurface;
  std::vector<Held> held;
  for (int round = 1; round <= rounds; ++round) {
    if (round <= newContexts) newSurface.emplace(side, side);
    open(redJams);
    ASSERT_TRUE(service->GetMapClientSupport()->CacheCreate(folder.path("tiles.db")));
    displayRoute();
    showTraffic();
    ASSERT_TRUE(shows(highway) && shows(routeColor) && shows(jam)) << round;
    if (round != newContexts + 2 && round != rounds) continue;
    service->CreateAndInitMapEngine("");
    support::deliverAll();
    ASSERT_TRUE(server.waitForOpenConnections(0));
    held.push_back(Held::now());
  }
  EXPECT_LE(held[1].glObjects, held[0].glObjects);
  EXPECT_LE(held[1].threads, held[0].threads + 1);
  // Each of these engines held megabytes; workers that start late, on a busy machine, hold one.
  EXPECT_LE(held[1].bytes, held[0].bytes + 3'000'000);
}

}  // namespace
}  // namespace mapview
