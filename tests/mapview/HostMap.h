#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <ctime>
#include <functional>
#include <thread>

#include "foundation/Factory.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "mapview/OGLMapService.h"
#include "mapview/RouteController.h"
#include "mapview/tiles/QzMapDataTileId.h"
#include "messages/MapTiles.h"
#include "messages/map/map.vector.pb.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/engine/IQzMapEngine.h"
#include "support/Folders.h"
#include "support/MadeMap.h"
#include "support/MainBus.h"
#include "support/Surface.h"
#include "support/TemporaryFolder.h"

namespace mapview {

using namespace Qz::DerUvo::Events;
namespace Internal = Qz::Events::Internal;
namespace proto = com::quilfex::proto;
using support::Picture;
using support::publish;
using support::Rgba;
using support::Spot;

inline Location locationOf(Spot spot) {
  return Location().setLatitude(spot.latitude()).setLongitude(spot.longitude());
}

// Answers each request for a tile with the same one: a highway from west to east, 100 m south of
// the middle, whose traffic is that of "t1".
class TileSource : Qz::EventManager::EventHandler<Internal::GetMapTile> {
 public:
  TileSource() {
    auto& road = *tile->add_rf();
    road.set_roadtype(proto::RoadType_Highway);
    auto& line = *road.add_lines();
    for (const Spot spot : {Spot{-200, -100}, Spot{0, -100}, Spot{200, -100}})
      for (const double degrees : {spot.latitude(), spot.longitude()})
        line.add_latlon(static_cast<int>(std::lround(degrees * 1e5)));
    auto& traffic = *line.add_tfcidleft();
    traffic.set_trafficid("t1");
    traffic.set_startidx(0);
    traffic.set_endidx(2);
  }

  const std::shared_ptr<proto::VectorMapTile> tile = std::make_shared<proto::VectorMapTile>();
  bool isOffline = false;  // then each request fails

 private:
  void handle(const Internal::GetMapTile& request) override {
    if (isOffline)
      return Qz::EventManager::EventBus::getMain()->broadcast(
          Internal::GetMapTileError{1, request});
    Internal::MapTileResponse response{request.zoom, {}};
    for (const long long id : request.tileIds) response.tiles.push_back({id, tile, "made"});
    Qz::EventManager::EventBus::getMain()->broadcast(response);
  }
};

// A host with a surface and one view, "main", which looks straight down on the middle of the made
// map at about a metre a pixel. Events are delivered and tiles are built between its frames.
class HostMap : public testing::Test {
 protected:
  static constexpr int side = 256;
  static constexpr Rgba highway{255, 0, 255};

  HostMap() {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path());
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(support::resourcePath());
    Qz::RouteController::GetInstance()->Init(
        Qz::Foundation::FoundationFactory::GetTaskManagerObj());
  }

  template <typename Request>
  static Request forView() {
    return Request().setViewName("main");
  }

  // With a new engine.
  void open(const std::string& settings = "{}") {
    ASSERT_TRUE(service->CreateAndInitMapEngine(""));
    auto request = forView<MapViewOpenRequest>();
    request.setX(0).setY(0).setWidth(side).setHeight(side).setDotsPerInch(160);
    request.addConfigurations().setFile("host_view.json");
    request.addConfigurations().setContent(R"({
      "view": {"default_lat": 10, "default_lon": 20, "default_zoom": 1, "default_blend_time": 0},
      "edge": {"highway": {"color1": "#ff00ffff"}},
      "cull": {"culls_per_second": 1000, "adds_per_second": 5000}})");
    request.addConfigurations().setContent(settings);
    publish(request);
    publish(forView<MapViewSetPropertiesRequest>().setTransitionTime(0).setZoomLevel(1));
    publish(forView<MapViewLookAtViewpointRequest>().setLocation(locationOf({0, 0})));
  }

  void frame() {
    support::deliverAll();
    QzMapClock::advance(std::chrono::milliseconds(100));
    service->GetMapEnginePtr()->Build();
    service->UpdateAndRender();
    support::deliverAll();
  }

  // How long this thread has worked. Patience counts in that: a busy machine draws fewer frames.
  static std::chrono::seconds worked() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec);
  }

  testing::AssertionResult comesTo(const std::function<bool()>& isThere) {
    const auto end = worked() + std::chrono::seconds(30);
    for (frame(); !isThere(); frame()) {
      if (worked() < end) continue;
      const std::string file = testing::TempDir() +
                               testing::UnitTest::GetInstance()->current_test_info()->name() +
                               ".png";
      surface.picture().write(file);
      return testing::AssertionFailure() << "it stays as in " << file;
    }
    return testing::AssertionSuccess();
  }

  int pixelsOf(Rgba color) const { return surface.picture().count(color, 24); }
  testing::AssertionResult shows(Rgba color, int pixels = 30) {
    return comesTo([&] { return pixelsOf(color) >= pixels; });
  }
  testing::AssertionResult loses(Rgba color) {
    return comesTo([&] { return pixelsOf(color) == 0; });
  }

  // Of the pixels of that colour, on the surface: from its bottom left.
  std::pair<float, float> middleOf(Rgba color) const {
    const Picture picture = surface.picture();
    float x = 0, y = 0, count = 0;
    for (int row = 0; row < side; ++row)
      for (int column = 0; column < side; ++column)
        if (picture.at(column, row).isNear(color, 24)) {
          x += static_cast<float>(column);
          y += static_cast<float>(side - 1 - row);
          ++count;
        }
    return {x / count, y / count};
  }

  // 80 m north from the middle, then as far east.
  static void startNavigation(bool isNewTrip = true) {
    Internal::NavigationResponse response;
    auto route = response.addRoutes().setRouteId("7");
    const Spot corners[] = {{0, 0}, {0, 80}, {80, 80}};
    for (int leg = 0; leg < 2; ++leg) {
      auto edge = route.addSegments().addEdges().setEdgeId(std::to_string(leg));
      for (const Spot spot : {corners[leg], corners[leg + 1]})
        edge.addPoints().setLatitude(spot.latitude()).setLongitude(spot.longitude());
    }
    publish(Internal::RoutesTaken().setAnswer(response).setIsNewTrip(isNewTrip));
  }
  static void stopNavigation() {
    publish(StopNavigationRequest());
    publish(Internal::RoutesTaken());
  }
  static void displayRoute(const std::string& name = "7") {
    auto request = forView<MapViewDisplayRoutesRequest>();
    request.appendRouteNames(name);
    publish(request);
  }
  static constexpr Rgba routeColor{0x55, 0x77, 0xdd};

  const support::TemporaryFolder folder;
  const support::Surface surface{side, side};
  TileSource tiles;
  const std::shared_ptr<Qz::MapEngine::OGLMapService> service =
      Qz::MapEngine::OGLMapService::GetInstance();
};

}  // namespace mapview
