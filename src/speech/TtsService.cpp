#include "speech/TtsService.h"

#include <algorithm>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Tts {

using Common::Util;
using namespace Events::Internal;

namespace {

constexpr Common::TaggedLog log{"TtsService"};

std::string named(const std::string& text) { return "text = \"" + text + '"'; }

std::string secondsSince(int ticket) {
  const auto milliseconds =
      static_cast<unsigned>(Util::GetTimeTicket()) - static_cast<unsigned>(ticket);
  return Util::DoubleToStr(milliseconds / 1000.0);
}

bool removeFirst(std::list<std::string>& queue, const std::string& text) {
  const auto entry = std::ranges::find(queue, text);
  if (entry == queue.end()) return false;
  queue.erase(entry);
  return true;
}

}  // namespace

TtsService::TtsService() : EventHandlers(EventManager::subscribeLater) {}

std::shared_ptr<TtsService> TtsService::CreateInstance() {
  std::shared_ptr<TtsService> service(new TtsService);
  service->joinBus();
  return service;
}

TtsService::~TtsService() {
  leaveBus();
  ReleaseEngine(true);
}

void TtsService::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  const std::lock_guard lock(queueLock_);
  taskManager_ = std::move(taskManager);
  StartNext();
}

// Under the queue lock.
bool TtsService::Post(std::function<void()> work) {
  if (!taskManager_) return false;
  taskManager_->RunTask(__FILE__, __LINE__, Common::OwnableTask(std::move(work), weak_from_this()),
                        0, Foundation::TaskPriority::Medium, false);
  return true;
}

// Under the queue lock.
void TtsService::StartNext() {
  if (isSpeaking_ || voicesLoading_ > 0 || queue_.empty()) return;
  isSpeaking_ = Post([this, text = queue_.front()] { ThreadTask(text); });
}

void TtsService::handle(const GetTts& request) {
  log("Receive Internal::GetTts " + named(request.getText()));
  const std::lock_guard lock(queueLock_);
  queue_.push_back(request.getText());
  StartNext();
}

void TtsService::handle(const CancelTts& request) {
  log("Receive Internal::CancelTts " + named(request.getText()));
  const std::lock_guard lock(queueLock_);
  removeFirst(queue_, request.getText());
}

void TtsService::handle(const TtsDataReady& news) {
  if (news.hasDataPath()) InitEngine(news.getDataPath());
}

void TtsService::CancelRequests() {
  const std::lock_guard lock(queueLock_);
  queue_.clear();
}

void TtsService::ThreadTask(const std::string& text) {
  const int start = Util::GetTimeTicket();
  std::string data;
  std::unique_lock engineLock(engineLock_);
  const bool isSpoken = engine_ && engine_->SynthesizeAudio(text, data);
  engineLock.unlock();

  const std::lock_guard lock(queueLock_);
  isSpeaking_ = false;
  const bool waitsForVoice = !isSpoken && voicesLoading_ > 0;
  if (!waitsForVoice && removeFirst(queue_, text)) {
    broadcast(TtsResponse().setStatus(isSpoken).setText(text).setData(data));
    log("Send Internal::TtsResponse " + named(text) + " dataSize = " + std::to_string(data.size()) +
        " timeCost = " + secondsSince(start));
  }
  StartNext();
}

void TtsService::InitEngine(const std::string& path) {
  const std::lock_guard lock(queueLock_);
  if (Post([this, path] { InitTask(path); })) ++voicesLoading_;
}

void TtsService::InitTask(const std::string& path) {
  if (Foundation::SimpleFileSystem::IsDirectory(path)) {
    const std::lock_guard lock(engineLock_);
    const int start = Util::GetTimeTicket();
    auto engine = std::make_unique<TtsEngine>();
    if (engine->Initialize(path)) {
      engine_ = std::move(engine);
      log("Engine initialized in " + secondsSince(start) + " seconds");
    } else {
      log.error("The voice in ", path, " is incomplete or damaged");
    }
  }
  const std::lock_guard lock(queueLock_);
  --voicesLoading_;
  StartNext();
}

void TtsService::ReleaseEngine(bool synchronous) {
  CancelRequests();
  if (synchronous) return ReleaseTask();
  const std::lock_guard lock(queueLock_);
  Post([this] { ReleaseTask(); });
}

void TtsService::ReleaseTask() {
  const std::lock_guard lock(engineLock_);
  if (!engine_) return;
  const int start = Util::GetTimeTicket();
  engine_.reset();
  log("Engine released in " + secondsSince(start) + " seconds");
}

}  // namespace Qz::Tts
