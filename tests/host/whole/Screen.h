#pragma once

#include <filesystem>
#include <future>
#include <map>

#include "mapview/OGLMapService.h"
#include "mapview/sources/MapClientSupport.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"
#include "support/Driver.h"
#include "support/Folders.h"
#include "support/MainBus.h"
#include "support/RouteText.h"
#include "support/Surface.h"

namespace whole_system {

// A host's map with its building thread. Each frame is drawn on another thread than the test's.
class Screen {
 public:
  static constexpr int side = 128;
  static constexpr char view[] = "main";
  static constexpr support::Rgba road{255, 0, 255}, route{0x55, 0x77, 0xdd},
      turnArrow{0xff, 0x90, 0};

  // The renderer's resources appear in the storage folder.
  explicit Screen(const std::string& storageFolder) {
    for (const std::string name : {"/config", "/fonts", "/models", "/shaders", "/textures"})
      std::filesystem::create_directory_symlink(support::resourcePath() + name,
                                                storageFolder + name);
    makeEngine();
    build();
  }
  ~Screen() {
    map_->StopBuildThread();
    if (frame_.valid()) frame_.wait();
  }

  // Until the SDK stops.
  void build() { map_->StartBuildThread(5); }

  // The one before ends with its views.
  void makeEngine() {
    if (frame_.valid()) frame_.wait();
    surface_.makeCurrent();
    map_->CreateAndInitMapEngine("host_engine.json");
    surface_.release();
  }

  // One that follows the vehicle.
  static void openView(const Qz::DerUvo::Events::Location& vehicle) {
    using namespace Qz::DerUvo::Events;
    auto open = MapViewOpenRequest().setViewName(view).setWidth(side).setHeight(side);
    open.addConfigurations().setFile("host_view.json");
    open.addConfigurations().setContent(R"({"edge": {"street": {"color1": "#ff00ffff"}}})");
    support::publish(open.setDotsPerInch(160));
    support::publish(MapViewSetPropertiesRequest().setViewName(view).setZoomLevel(1));
    support::publish(
        MapViewLoadAssetRequest().setViewName(view).setAssetName("car").setAssetFileName(
            "vehicle.mod"));
    auto car = MapViewAddAnnotationRequest().setViewName(view).setAssetName("car").setZorder(65);
    support::publish(car.setAnnotationName("car").setLocation(vehicle).setVisible(true));
    support::publish(MapViewFollowVehicleRequest().setViewName(view));
  }

  static void showRoute(const std::string& name) {
    support::publish(
        Qz::DerUvo::Events::MapViewDisplayRoutesRequest().setViewName(view).appendRouteNames(name));
  }

  // The ends of the lines that the map has for routes to drive, by their names; 0, 0 where the last
  // segment has no shape yet.
  std::map<std::string, support::Point> lineEnds() const {
    struct Lines : support::RouteText {
      using RouteText::NewRoute;
      using RouteText::NewSegment;
      void NewRoute(const std::string& name, const std::string& style,
                    const std::string&) override {
        isPreview = style != "default";
        route = name;
      }
      void NewSegment() override { AddPoint(0, 0, 0); }
      void AddPoint(double latitude, double longitude, double) override {
        if (!isPreview) ends[route] = {latitude, longitude};
      }
      bool isPreview = false;
      std::string route;
      std::map<std::string, support::Point> ends;
    };
    const auto lines = std::make_shared<Lines>();
    dynamic_cast<IQzMapRouteProxy&>(map_->GetMapClientSupport()->Routes()).RequestRoute(lines);
    return lines->ends;
  }

  // Gives the frame that was begun before, and begins another.
  support::Picture nextFrame() {
    support::Picture last = frame_.valid() ? frame_.get() : support::Picture();
    frame_ = std::async(std::launch::async, [this] {
      surface_.makeCurrent();
      map_->UpdateAndRender();
      support::Picture picture = surface_.picture();
      surface_.release();
      return picture;
    });
    return last;
  }

 private:
  const support::Surface surface_{side, side};
  const std::shared_ptr<Qz::MapEngine::OGLMapService> map_ =
      Qz::MapEngine::OGLMapService::GetInstance();
  std::future<support::Picture> frame_;
};

}  // namespace whole_system
