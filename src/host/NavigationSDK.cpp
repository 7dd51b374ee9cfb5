#include "host/NavigationSDK.h"

#include <algorithm>

#include "bus/EventBus.h"
#include "download/MapDownLoadAdapter.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "host/StartSteps.h"
#include "hybrid/network/NetworkStatusDetector.h"

namespace Qz {

using Common::Util;
using EventManager::EventBus;
using MapEngine::TouchEvent;

namespace {

constexpr Common::TaggedLog log{"NavigationSDK"};
thread_local bool isBusThread = false;

}  // namespace

bool NavigationSDKMembers::m_inited = false;

std::recursive_mutex& NavigationSDKMembers::m_mutex() {
  static auto* const mutex = new std::recursive_mutex;
  return *mutex;
}

NavigationSDKMembers::NavigationSDKMembers() {
  Common::TaggedLog{"NavigationSDKMembers"}("NavigationSDKMembers Constructor");
}

NavigationSDKMembers::~NavigationSDKMembers() {
  if (m_map) m_map->StopBuildThread();
  m_speech.reset();
  Util::ClearLogger();
}

void NavigationSDKMembers::RunEventBus() {
  isBusThread = true;
  log("Start Running EventBus");
  EventBus::getMain()->commandLoop.run(0);
}

std::shared_ptr<NavigationSDK> NavigationSDK::CreateHybridInstance() {
  const std::lock_guard guard(NavigationSDKMembers::m_mutex());
  if (NavigationSDKMembers::m_inited) return nullptr;
  const std::shared_ptr<NavigationSDK> sdk(new NavigationSDK);
  NavigationSDKMembers::m_inited = true;
  sdk->members_ = std::make_unique<NavigationSDKMembers>();
  StartContext context(*sdk->members_);
  runStartSteps(context);
  log("Construct NavigationSDK Hybrid");
  sdk->members_->m_busThread = std::thread(NavigationSDKMembers::RunEventBus);
  return sdk;
}

NavigationSDK::~NavigationSDK() {
  const std::lock_guard guard(NavigationSDKMembers::m_mutex());
  // Without a thread to end, a stop would wait for the next one and leave that start without
  // events.
  if (members_ && members_->m_busThread.joinable()) {
    EventBus::getMain()->commandLoop.stop();
    members_->m_busThread.join();
    Hybrid::NetworkStatusDetector::GetInstance()->Stop();
    DownLoad::MapDownLoadAdapter::GetInstance()->Suspend();
  }
  members_.reset();
  NavigationSDKMembers::m_inited = false;
}

bool NavigationSDK::IsBusThread() { return isBusThread; }

MapEngine::MapSurface* NavigationSDK::Map() const { return members_->m_map.get(); }

std::shared_ptr<IQzMapEngine> NavigationSDK::GetMapEnginePtr() const {
  return Map() ? Map()->GetMapEnginePtr() : nullptr;
}

std::shared_ptr<IQzMapEngine> NavigationSDK::CreateMapEngine(
    const std::string& configuration) const {
  return Map() ? Map()->CreateAndInitMapEngine(configuration) : nullptr;
}

void NavigationSDK::Render() const {
  if (Map()) Map()->UpdateAndRender();
}

void NavigationSDK::StartBuildingAtInterval(std::uint32_t intervalMs) const {
  if (Map()) Map()->StartBuildThread(intervalMs);
}

void NavigationSDK::StopBuilding() const {
  if (Map()) Map()->StopBuildThread();
}

void NavigationSDK::HandleTouch(const TouchEvent& event) const {
  if (Map()) Map()->HandleTouchEvent(event);
}

void NavigationSDK::HandleTouchBegin(const std::string& view, float x, float y) const {
  HandleTouch({TouchEvent::TouchBegin, view, x, y});
}
void NavigationSDK::HandleTouchMove(const std::string& view, float x, float y) const {
  HandleTouch({TouchEvent::TouchMove, view, x, y});
}
void NavigationSDK::HandleTouchEnd(const std::string& view, float x, float y) const {
  HandleTouch({TouchEvent::TouchEnd, view, x, y});
}
void NavigationSDK::HandlePinchBegin(const std::string& view, float x, float y, float pinch) const {
  HandleTouch({TouchEvent::PinchBegin, view, x, y, pinch});
}
void NavigationSDK::HandlePinchMove(const std::string& view, float x, float y, float pinch) const {
  HandleTouch({TouchEvent::PinchMove, view, x, y, pinch});
}
void NavigationSDK::HandlePinchEnd(const std::string& view, float x, float y, float pinch) const {
  HandleTouch({TouchEvent::PinchEnd, view, x, y, pinch});
}
void NavigationSDK::HandleTap(const std::string& view, float x, float y) const {
  HandleTouch({TouchEvent::Tap, view, x, y});
}

std::int32_t NavigationSDK::GetOGLEngineState(const std::string& view) const {
  return Map() ? Map()->GetOGLEngineState(view) : 0;
}

std::vector<std::uint8_t> NavigationSDK::GetSnapshot(const std::string& view, int x, int y,
                                                     int width, int height) const {
  return Map() ? TakeSnapshot(*Map(), view, x, y, width, height) : std::vector<std::uint8_t>();
}

std::vector<std::uint8_t> NavigationSDK::TakeSnapshot(MapEngine::MapSurface& map,
                                                      const std::string& view, int x, int y,
                                                      int width, int height) {
  constexpr std::int64_t mostPixels = 8192 * 8192;  // no screen comes near it
  if (width <= 0 || height <= 0 || std::int64_t{width} * height > mostPixels) return {};
  std::vector<std::uint8_t> pixels(size_t{4} * width * height);
  int filled = 0;
  map.GetSnapshot(view, x, y, width, height, pixels.data(), filled);
  pixels.resize(std::clamp<std::int64_t>(filled, 0, static_cast<std::int64_t>(pixels.size())));
  return pixels;
}

}  // namespace Qz
