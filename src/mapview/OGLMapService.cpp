#include "mapview/OGLMapService.h"

#include <cstring>

#include "gl/GLESRenderInterface.h"
#include "mapview/Session.h"
#include "mapview/tiles/SharedThreadMapAdapter.h"
#include "mapview/views/ServiceLog.h"
#include "platform/GraphicsLookUp.h"
#include "renderer/engine/QzMapHandles.h"
#include "renderer/engine/QzMapQueuedConf.h"

namespace Qz::MapEngine {
namespace {

constexpr unsigned decodingWorkers = 4;
constexpr std::chrono::minutes trafficLife(2);

}  // namespace

std::shared_ptr<OGLMapService> OGLMapService::GetInstance() {
  static const auto* const instance = new std::shared_ptr<OGLMapService>(new OGLMapService);
  return *instance;
}

OGLMapService::OGLMapService()
    : m_sharedThreadMapAdapter(std::make_shared<Maps::SharedThreadMapAdapter>(decodingWorkers)),
      m_preferences(std::make_shared<MapPreferences>()) {
  log("Start OGLMapService");
  SubscribeToViewRequests();
  SubscribeToVehicle();
  SubscribeToPlatform();
}

bool OGLMapService::WithSession(const std::function<void(Session&)>& work) {
  const std::shared_lock inUse(m_sessionLock);
  const std::lock_guard lock(m_viewMutex);
  if (m_session) work(*m_session);
  return m_session != nullptr;
}

// ---- The engine

std::shared_ptr<IQzMapEngine> OGLMapService::CreateAndInitMapEngine(
    const std::string& configuration) {
  // The old one goes first: in a new context its names of textures and buffers would be the new
  // one's.
  std::unique_lock lock(m_sessionLock);
  std::shared_ptr<Session> session = std::move(m_session);
  lock.unlock();
  session.reset();
  if (m_device) m_device->Finish();
  m_device = std::make_shared<Graphics::GLESRenderInterface>();

  const auto sources = std::make_shared<Maps::MapDataProxyFactory>(m_sharedThreadMapAdapter);
  const auto settings = IQzMapEngine::GetDefaultEngineConfig();
  IQzMapEngine::AddConfig(settings, configuration);
  auto engine = IQzMapEngine::CreateMapEngine(m_device, sources, settings);
  // With a look-up, compiled shaders are kept among the resources, which must then be writable.
  if (*settings->settings->GetParam<bool>("precompile_if_available"))
    m_device->InitGraphicsLibrary(Platform::lookUpGraphicsFunction);
  session = std::make_shared<Session>(engine, sources, *m_preferences);

  lock.lock();
  m_session = std::move(session);
  lock.unlock();
  WithSession([this](Session& made) {
    made.support->Traffic().SetTrafficDataBaseURL(m_cachedTrafficBaseUrl);
    m_preferences->m_lastAccuracy = 0;
  });
  if (m_feedRoutes) m_feedRoutes();
  log("[CreateAndInitMapEngine] config:", configuration, " succeed.\n");
  return engine;
}

std::shared_ptr<IQzMapEngine> OGLMapService::GetMapEnginePtr() {
  const std::shared_lock inUse(m_sessionLock);
  return m_session ? m_session->engine : nullptr;
}

std::shared_ptr<Maps::MapClientSupport> OGLMapService::GetMapClientSupport() {
  const std::shared_lock inUse(m_sessionLock);
  return m_session ? m_session->support : nullptr;
}

void OGLMapService::RefreshEngineRouteCache() {
  if (!WithSession([](Session& session) { session.views.RefreshEngineRouteCache(); }))
    log("[RefreshEngineRouteCache] MapEngine not initialized.");
}

void OGLMapService::EndTrip() {
  WithSession([](Session& session) { session.views.EndTrip(); });
}

// ---- Frames

void OGLMapService::UpdateAndRender() {
  const int ticket = Common::Util::GetTimeTicket();
  // The ticket follows the device's clock, which may be set back.
  const int64_t elapsedMs =
      std::max<int64_t>(int64_t{ticket} - std::exchange(m_lastFrameTicket, ticket), 0);
  const std::shared_lock inUse(m_sessionLock);
  if (!m_session) return;
  std::unique_lock lock(m_viewMutex);
  const MapViews::Owed owed = m_session->views.BeforeFrame();
  lock.unlock();
  m_session->engine->UpdateAndRender(static_cast<float>(elapsedMs) / 1000);
  m_session->views.AfterFrame(owed);
}

void OGLMapService::HandleTouchEvent(const TouchEvent& event) {
  WithSession([&](Session& session) { session.views.HandleTouchEvent(event); });
}

void OGLMapService::GetSnapshot(const std::string& viewName, int x, int y, int width, int height,
                                void* buffer, int& filledSize) {
  const std::shared_lock inUse(m_sessionLock);
  if (!m_session) return log("[GetSnapshot] MapEngine not initialized.");
  if (const std::lock_guard lock(m_viewMutex); !m_session->views.GetView(viewName))
    return log("[GetSnapshot] view name: ", viewName, " not exists.");
  const std::string said = join(" GetSnapshot():", x, ',', y, ',', width, ',', height, "; ");
  const QzBitmap bitmap = width < 1 || height < 1
                              ? QzBitmap()
                              : m_session->engine->GetBitmapSnapshot(x, y, width, height);
  if (!bitmap.pixels || bitmap.format != Graphics::eColorFormat_RGBA)
    return log("Bitmap format error ", said);
  const uint8_t* const pixels = bitmap.pixels.get();
  if (std::all_of(pixels, pixels + bitmap.Size(), std::logical_not()))
    return log("Bitmap content error: all null bits ", said);
  std::memcpy(buffer, pixels, bitmap.Size());
  filledSize = static_cast<int>(bitmap.Size());
}

// A hexadecimal digit for each flag.
std::int32_t OGLMapService::GetOGLEngineState(const std::string& viewName) {
  IQzMapEngine::EngineState state;
  const bool hasEngine = WithSession([&](Session& session) {
    if (const OGLMapView* view = session.views.GetView(viewName))
      session.engine->GetViewState(view->m_view, state);
    else
      log("[GetOGLEngineState] view name: ", viewName, " not exists.");
  });
  if (!hasEngine) log("[GetOGLEngineState] MapEngine not initialized.");
  return state.sceneComplete * 0x1 + state.animating * 0x10 + state.valid * 0x100 +
         state.optimalTileSet * 0x1000 + state.trafficComplete * 0x10000;
}

// ---- The build thread

void OGLMapService::StartBuildThread(std::uint32_t intervalMs) {
  const std::lock_guard lock(m_buildThreadLock);
  if (m_buildThread.joinable() || intervalMs == 0) return;
  RefreshTraffic();
  m_buildThread = std::jthread([this, intervalMs](const std::stop_token& stop) {
    BuildThreadMain(stop, std::chrono::milliseconds(intervalMs));
  });
  log("Started map update.");
}

void OGLMapService::StopBuildThread() {
  const std::lock_guard lock(m_buildThreadLock);
  m_buildThread = {};
}

void OGLMapService::BuildThreadMain(const std::stop_token& stop,
                                    std::chrono::milliseconds interval) {
  using Clock = std::chrono::steady_clock;
  std::mutex idle;
  std::unique_lock idleLock(idle);
  std::condition_variable_any stopped;
  auto lastRefresh = Clock::now();
  while (!stopped.wait_for(idleLock, stop, interval, [&] { return stop.stop_requested(); })) {
    if (Clock::now() - lastRefresh >= trafficLife) {
      RefreshTraffic();
      lastRefresh = Clock::now();
    }
    const std::shared_lock inUse(m_sessionLock);
    if (m_session) m_session->engine->Build();
  }
}

void OGLMapService::RefreshTraffic() {
  WithSession([](Session& session) {
    log("Start RefreshTraffic  ");
    session.engine->Notify(eEvent_ReloadTraffic);
    log("End RefreshTraffic");
  });
}

}  // namespace Qz::MapEngine
