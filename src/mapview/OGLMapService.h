#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <thread>

#include "mapview/views/MapSurface.h"

namespace Qz::Graphics {
class GLESRenderInterface;
}
namespace Qz::Maps {
class MapClientSupport;
class SharedThreadMapAdapter;
}  // namespace Qz::Maps

namespace Qz::MapEngine {

struct MapPreferences;

// The host's map. It owns the renderer's engine with its sources and its named views, serves them
// the map-view requests and the vehicle's news from the bus, and runs the thread that builds tiles.
// Until the host has made an engine, requests are only logged. A new engine starts without views
// and assets: the host opens and loads them again.
//
// Locks, in this order: the route controller's, m_sessionLock, m_viewMutex, the engine's. No
// handler waits for a frame.
class OGLMapService : public MapSurface {
 public:
  // The one of the process, never destroyed. The first call comes before the bus thread runs.
  static std::shared_ptr<OGLMapService> GetInstance();

  // On the drawing thread, with the graphics context current; the name is that of a file below
  // "config/".
  std::shared_ptr<IQzMapEngine> CreateAndInitMapEngine(const std::string& configuration) override;
  // Both null without an engine. Nobody keeps them beyond the next one.
  std::shared_ptr<IQzMapEngine> GetMapEnginePtr() override;
  std::shared_ptr<Maps::MapClientSupport> GetMapClientSupport();

  void UpdateAndRender() override;
  // While it runs, traffic is reloaded every two minutes.
  void StartBuildThread(std::uint32_t intervalMs) override;
  void StopBuildThread() override;
  void HandleTouchEvent(const TouchEvent& event) override;
  std::int32_t GetOGLEngineState(const std::string& viewName) override;
  void GetSnapshot(const std::string& viewName, int x, int y, int width, int height, void* buffer,
                   int& filledSize) override;

  // For each start: the SDK may have been stopped in mid-drive, and the views stay.
  void EndTrip();
  // For the route controller: its routes have changed, and it is to give them to each new engine.
  void RefreshEngineRouteCache();
  void WhenEngineIsMade(std::function<void()> feedRoutes) { m_feedRoutes = std::move(feedRoutes); }

 private:
  struct Session;

  OGLMapService();

  // With the views locked; whether there is an engine.
  bool WithSession(const std::function<void(Session&)>& work);
  template <typename Event, typename Work>
  void Subscribe(const char* withoutEngine, Work work);
  template <typename... Requests>
  void SubscribeForViews(const char* withoutEngine, const char* withoutView);
  void SubscribeToViewRequests();
  void SubscribeToVehicle();
  void SubscribeToPlatform();

  void BuildThreadMain(const std::stop_token& stop, std::chrono::milliseconds interval);
  void RefreshTraffic();

  const std::shared_ptr<Maps::SharedThreadMapAdapter> m_sharedThreadMapAdapter;
  std::function<void()> m_feedRoutes;

  // The drawing thread's.
  int m_lastFrameTicket = 0;
  std::shared_ptr<Graphics::GLESRenderInterface> m_device;

  // Shared while the engine is used, so that it ends on the drawing thread and before the next
  // begins.
  std::shared_mutex m_sessionLock;
  std::shared_ptr<Session> m_session;

  std::mutex m_viewMutex;  // guards the session's views and the two that follow
  const std::shared_ptr<MapPreferences> m_preferences;
  std::string m_cachedTrafficBaseUrl;

  std::mutex m_buildThreadLock;  // guards the next
  std::jthread m_buildThread;
};

}  // namespace Qz::MapEngine
