#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "mapview/views/MapSurface.h"

namespace Qz {

namespace Navigation {
class NavigationService;
}
namespace Tts {
class TtsService;
}
class NavigationSDKMembers;

// The running system: while the object lives, the services are up and the bus thread delivers. One
// exists at a time. Its destructor stops and joins the bus thread, so it must not run there. The
// map operations do nothing while there is no map.
class NavigationSDK {
 public:
  // Starts every service and then the bus thread; empty when the system runs already. What fails on
  // the way throws, and a later call starts anew.
  static std::shared_ptr<NavigationSDK> CreateHybridInstance();
  ~NavigationSDK();
  NavigationSDK(const NavigationSDK&) = delete;
  NavigationSDK& operator=(const NavigationSDK&) = delete;

  static bool IsBusThread();

  std::shared_ptr<IQzMapEngine> GetMapEnginePtr() const;

  std::shared_ptr<IQzMapEngine> CreateMapEngine(const std::string& configuration) const;
  void LoadConfiguration(const std::string&) const {}
  void Render() const;
  void StartBuildingAtInterval(std::uint32_t intervalMs) const;
  void StopBuilding() const;

  void HandleTouchBegin(const std::string& view, float x, float y) const;
  void HandleTouchMove(const std::string& view, float x, float y) const;
  void HandleTouchEnd(const std::string& view, float x, float y) const;
  void HandlePinchBegin(const std::string& view, float x, float y, float pinch) const;
  void HandlePinchMove(const std::string& view, float x, float y, float pinch) const;
  void HandlePinchEnd(const std::string& view, float x, float y, float pinch) const;
  void HandleTap(const std::string& view, float x, float y) const;

  std::int32_t GetOGLEngineState(const std::string& view) const;
  // Four bytes a pixel; empty when the view has no such picture.
  std::vector<std::uint8_t> GetSnapshot(const std::string& view, int x, int y, int width,
                                        int height) const;
  static std::vector<std::uint8_t> TakeSnapshot(MapEngine::MapSurface& map, const std::string& view,
                                                int x, int y, int width, int height);

 private:
  NavigationSDK() = default;
  void HandleTouch(const MapEngine::TouchEvent& event) const;
  MapEngine::MapSurface* Map() const;

  std::unique_ptr<NavigationSDKMembers> members_;
};

// What the SDK object owns.
class NavigationSDKMembers {
 public:
  NavigationSDKMembers();
  ~NavigationSDKMembers();

  // The body of the bus thread.
  static void RunEventBus();

  static std::recursive_mutex& m_mutex();  // held while the system starts and while it stops
  static bool m_inited;                    // guarded by m_mutex: whether an SDK object exists

  std::thread m_busThread;
  std::shared_ptr<Navigation::NavigationService> m_navigation;
  std::shared_ptr<Tts::TtsService> m_speech;
  std::shared_ptr<MapEngine::MapSurface> m_map;
};

}  // namespace Qz
