#include "onboard/LocalAdapter.h"

#include "engine/RegionManager.h"
#include "engine/ServiceManager.h"
#include "foundation/util/FileSystem.h"
#include "messages/Constants.h"
#include "messages/internal/MISLog.h"
#include "onboard/RunningEngine.h"
#include "reporting/MisLogRecorder.h"
#include "storage/FileCacheHelper.h"

namespace Qz::Onboard {
namespace {

using Common::FileCacheHelper;
using Common::Util;
using Foundation::SimpleFileSystem;
using Foundation::TaskPriority;

constexpr uint32_t startDelayMs = 50;

bool hasMap() { return micro::RegionManager::GetInstance()->IsMandatoryInstalled(); }

}  // namespace

std::shared_ptr<LocalAdapter> LocalAdapter::GetInstance() {
  static const auto* const instance = new std::shared_ptr<LocalAdapter>(new LocalAdapter);
  return *instance;
}

// ---- Starting

bool LocalAdapter::Init(const std::string& dataRoot,
                        std::shared_ptr<Foundation::TaskManager> taskManager, bool isAsynchronous) {
  std::call_once(tileCacheMade_, [&] {
    tileCache_ = FileCacheHelper::MakeShared(
        "vectormapcache.onboard", Constants::DEBUG_FILE_CACHE_SIZE_FOR_ONBOARD_MAP, taskManager);
    tileCache_->Init();
  });
  {
    const std::lock_guard lock(lock_);
    if (taskManager) taskManager_ = taskManager;
    dataRoot_ = dataRoot;
  }
  if (!isAsynchronous || !taskManager) return InitializeImpl();
  mapRemover_.askForRegions();
  taskManager->RunTask(
      __FILE__, __LINE__, [this] { InitializeImpl(); }, startDelayMs, TaskPriority::High, false);
  return true;
}

bool LocalAdapter::InitializeImpl() {
  const std::lock_guard starting(startLock_);
  if (const auto engine = Available(); engine && engine->isCurrent()) return true;

  std::unique_lock lock(lock_);
  const std::shared_ptr<RunningEngine> former = std::exchange(running_, nullptr);
  const std::string folder = SimpleFileSystem::ConcatenatePath(dataRoot_, "microdata");
  const auto taskManager = taskManager_;
  lock.unlock();
  if (former) former->retire();

  if (!SimpleFileSystem::IsDirectory(folder)) SimpleFileSystem::MakeDirectory(folder);
  const int result = MicroEngine::Init(folder, folder);
  mapRemover_.engineStarted(result);
  // An engine that ran once reports success also after its map was removed.
  if (result != micro::StartResult::success || !hasMap()) return false;

  const auto engine = std::make_shared<RunningEngine>(folder, tileCache_, taskManager);
  log("Init with DataSet: " + engine->tileStore->dataSet);
  lock.lock();
  running_ = engine;
  return true;
}

std::shared_ptr<RunningEngine> LocalAdapter::Running() const {
  const std::lock_guard lock(lock_);
  return running_;
}

std::shared_ptr<RunningEngine> LocalAdapter::Available() const {
  return hasMap() ? Running() : nullptr;
}

// ---- Small services

std::string LocalAdapter::GetMicroDataFormatVersion() const {
  return micro::ServiceManager::GetDataFormatVersion();
}

std::string LocalAdapter::GetDataSetForTraffic() const {
  const auto engine = Running();
  return engine ? engine->tileStore->dataSet : std::string();
}

std::shared_ptr<Foundation::TaskManager> LocalAdapter::GetThreadPool() const {
  const std::lock_guard lock(lock_);
  return taskManager_;
}

void LocalAdapter::FreeMemory() {
  if (const auto taskManager = GetThreadPool(); taskManager && IsAdapterAvailable())
    taskManager->RunTask(__FILE__, __LINE__, MicroEngine::FreeMemory, 0, TaskPriority::High, false);
}

void LocalAdapter::SendMisLog(Public::MISLogType type) {
  Misc::MisLogRecorder recorder(type, Public::MISLogPriority_Immediate);
  recorder.RecordMISLog(Public::MISLogAttr_Timestamp, Util::GetTimestampInMs());
  log("Send Events::ReportMISLog for onboard request");
  EventManager::EventBus::getMain()->broadcast(
      Internal::ReportMISLog().setSendMISLog(*recorder.BuildMISLogRequest()));
}

// ---- The executors

void LocalAdapter::CancelDataServiceAdapterReq(int id) {
  std::string text = "cancel map tile request :: event id = " + std::to_string(id);
  if (const auto engine = Running())
    for (const auto& executor : engine->executors) {
      executor->CancelRequest(id);
      text += " :: request is canceled";
    }
  Common::TaggedLog{"Micro"}(text);
}

void LocalAdapter::PauseMapService() {
  if (const auto engine = Running()) engine->mapExecutor->Pause();
}

void LocalAdapter::ResumeMapService() {
  if (const auto engine = Running()) engine->mapExecutor->Resume();
}

void LocalAdapter::CancelMapServiceReq(int id) {
  if (const auto engine = Running()) engine->mapExecutor->CancelRequest(id);
}

void LocalAdapter::CancelAllMapServiceReq() {
  if (const auto engine = Running()) engine->mapExecutor->CancelAllRequest();
}

}  // namespace Qz::Onboard
