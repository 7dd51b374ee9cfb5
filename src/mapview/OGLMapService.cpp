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
      preferences_(std::make_shared<MapPreferences>()) {
  log("Start OGLMapService");
  subscribeToViewRequests();
  subscribeToVehicle();
  subscribeToPlatform();
}

bool OGLMapService::withSession(const std::function<void(Session&)>& work) {
  const std::shared_lock inUse(sessionLock_);
  const std::lock_guard lock(m_viewMutex);
  if (session_) work(*session_);
  return session_ != nullptr;
}

// ---- The engine

std::shared_ptr<IQzMapEngine> OGLMapService::CreateAndInitMapEngine(
    const std::string& configuration) {
  // The old one goes first: in a new context its names of textures and buffers would be the new
  // one's.
  std::unique_lock lock(sessionLock_);
  std::shared_ptr<Session> session = std::move(session_);
  lock.unlock();
  session.reset();
  if (device_) device_->Finish();
  device_ = std::make_shared<Graphics::GLESRenderInterface>();

  const auto sources = std::make_shared<Maps::MapDataProxyFactory>(m_sharedThreadMapAdapter);
  const auto settings = IQzMapEngine::GetDefaultEngineConfig();
  IQzMapEngine::AddConfig(settings, configuration);
  auto engine = IQzMapEngine::CreateMapEngine(device_, sources, settings);
  // With a look-up, compiled shaders are kept among the resources, which must then be writable.
  if (*settings->settings->GetParam<bool>("precompile_if_available"))
    device_->InitGraphicsLibrary(Platform::lookUpGraphicsFunction);
  session = std::make_shared<Session>(engine, sources, *preferences_);

  lock.lock();
  session_ = std::move(session);
  lock.unlock();
  withSession([this](Session& made) {
    made.support->traffic().SetTrafficDataBaseURL(m_cachedTrafficBaseUrl);
    preferences_->lastAccuracy = 0;
  });
  if (feedRoutes_) feedRoutes_();
  log("[CreateAndInitMapEngine] config:", configuration, " succeed.\n");
  return engine;
}

std::shared_ptr<IQzMapEngine> OGLMapService::GetMapEnginePtr() {
  const std::shared_lock inUse(sessionLock_);
  return session_ ? session_->engine : nullptr;
}

std::shared_ptr<Maps::MapClientSupport> OGLMapService::GetMapClientSupport() {
  const std::shared_lock inUse(sessionLock_);
  return session_ ? session_->support : nullptr;
}

void OGLMapService::RefreshEngineRouteCache() {
  if (!withSession([](Session& session) { session.views.RefreshEngineRouteCache(); }))
    log("[RefreshEngineRouteCache] MapEngine not initialized.");
}

// ---- Frames

void OGLMapService::UpdateAndRender() {
  const int ticket = Common::Util::GetTimeTicket();
  // The ticket follows the device's clock, which may be set back.
  const int64_t elapsedMs =
      std::max<int64_t>(int64_t{ticket} - std::exchange(m_lastFrameTicket, ticket), 0);
  const std::shared_lock inUse(sessionLock_);
  if (!session_) return;
  std::unique_lock lock(m_viewMutex);
  const MapViews::Owed owed = session_->views.beforeFrame();
  lock.unlock();
  session_->engine->UpdateAndRender(static_cast<float>(elapsedMs) / 1000);
  session_->views.afterFrame(owed);
}

void OGLMapService::HandleTouchEvent(const TouchEvent& event) {
  withSession([&](Session& session) { session.views.HandleTouchEvent(event); });
}

void OGLMapService::GetSnapshot(const std::string& viewName, int x, int y, int width, int height,
                                void* buffer, int& filledSize) {
  const std::shared_lock inUse(sessionLock_);
  if (!session_) return log("[GetSnapshot] MapEngine not initialized.");
  if (const std::lock_guard lock(m_viewMutex); !session_->views.getView(viewName))
    return log("[GetSnapshot] view name: ", viewName, " not exists.");
  const std::string said = join(" GetSnapshot():", x, ',', y, ',', width, ',', height, "; ");
  const QzBitmap bitmap = width < 1 || height < 1
                              ? QzBitmap()
                              : session_->engine->GetBitmapSnapshot(x, y, width, height);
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
  const bool hasEngine = withSession([&](Session& session) {
    if (const OGLMapView* view = session.views.getView(viewName))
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
  const std::lock_guard lock(buildThreadLock_);
  if (m_buildThread.joinable() || intervalMs == 0) return;
  RefreshTraffic();
  m_buildThread = std::jthread([this, intervalMs](const std::stop_token& stop) {
    BuildThreadMain(stop, std::chrono::milliseconds(intervalMs));
  });
  log("Started map update.");
}

void OGLMapService::StopBuildThread() {
  const std::lock_guard lock(buildThreadLock_);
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
    const std::shared_lock inUse(sessionLock_);
    if (session_) session_->engine->Build();
  }
}

void OGLMapService::RefreshTraffic() {
  withSession([](Session& session) {
    log("Start RefreshTraffic  ");
    session.engine->Notify(eEvent_ReloadTraffic);
    log("End RefreshTraffic");
  });
}

}  // namespace Qz::MapEngine
