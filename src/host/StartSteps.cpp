#include "host/StartSteps.h"

#include "download/AppUpgrade.h"
#include "download/MapDownLoadAdapter.h"
#include "download/files/FileDownloader.h"
#include "download/regions/OnboardEngine.h"
#include "download/voice/TtsDownloadAdapter.h"
#include "follower/location/NavDataUtil.h"
#include "foundation/Factory.h"
#include "foundation/util/Settings.h"
#include "foundation/util/Util.h"
#include "hybrid/HybridDataSourceAdapter.h"
#include "hybrid/network/NetworkStatusDetector.h"
#include "mapview/MapProviderAdapter.h"
#include "mapview/OGLMapService.h"
#include "mapview/RouteController.h"
#include "navigation/NavigationService.h"
#include "onboard/LocalAdapter.h"
#include "server/CServerAdapter.h"
#include "services/CrashLogController.h"
#include "services/DayNight.h"
#include "services/DebugSetting.h"
#include "services/Eta.h"
#include "services/MISLogManager.h"
#include "services/SearchService.h"
#include "speech/TtsService.h"

namespace Qz {
namespace {

using Common::SecretSettingFileHelper;
using Common::Util;
using Onboard::LocalAdapter;

void setUpLogging(StartContext& context) {
  const auto settings = SecretSettingFileHelper::GetInstance();
  std::string value;
  if (!settings->GetValue("EnableLog", value)) settings->SetValue("EnableLog", "0");
  context.isLoggingOn = value == "1";
  Util::SetLogger(context.isLoggingOn);
}

void setUpTaskManager(StartContext& context) {
  context.taskManager = Foundation::FoundationFactory::GetTaskManagerObj();
  Util::AttachLogger([&](const auto& logger) { context.taskManager->SetLogger(logger); });
  context.taskManager->Resize(12);
}

void findDataFolder(StartContext& context) {
  context.dataFolder = "/sdcard/quilfex/";
  SecretSettingFileHelper::GetInstance()->GetValue("MapDownloadDataPath", context.dataFolder);
}

void startFileDownloads(StartContext& context) {
  DownLoad::FileDownloader::GetInstance()->Init(context.dataFolder, context.taskManager);
}

void startDeviceEngine(StartContext& context) {
  LocalAdapter::GetInstance()->Init(context.dataFolder, context.taskManager, true);
}

class DeviceEngine : public DownLoad::OnboardEngine {
  std::string formatVersion() const override {
    return LocalAdapter::GetInstance()->GetMicroDataFormatVersion();
  }
  bool isAvailable() const override { return LocalAdapter::GetInstance()->IsAdapterAvailable(); }
  void start(const std::string& rootPath) override {
    LocalAdapter::GetInstance()->Init(rootPath, nullptr, false);
  }
};

void startMapAndVoiceDownloads(StartContext& context) {
  DownLoad::MapDownLoadAdapter::GetInstance()->Init(context.dataFolder, context.taskManager,
                                                    std::make_shared<DeviceEngine>());
  DownLoad::TtsDownloadAdapter::GetInstance()->Init(context.dataFolder);
}

void startSpeech(StartContext& context) {
  context.members.m_speech = Tts::TtsService::CreateInstance();
  context.members.m_speech->Init(context.taskManager);
}

void setUpTileGrid(StartContext&) {
  Navigation::NavDataUtil::Init();
  Navigation::NavDataUtil::SetTileSize(256);
}

void startChoiceOfSource(StartContext& context) {
  Hybrid::HybridDataSourceAdapter::GetInstance()->SetTaskManager(context.taskManager);
}

void startNavigation(StartContext& context) {
  context.members.m_navigation = Navigation::NavigationService::CreateInstance(context.engine);
  context.members.m_navigation->Init(context.taskManager, context.isLoggingOn);
}

void startMap(StartContext& context) {
  const auto map = MapEngine::OGLMapService::GetInstance();
  map->EndTrip();
  context.members.m_map = map;
}

// For a service that subscribes as it is made and needs nothing more.
template <typename Service>
void bringUp(StartContext&) {
  Service::GetInstance();
}

template <typename Service>
void startWithTasks(StartContext& context) {
  Service::GetInstance()->Init(context.taskManager);
}

constexpr void (*startSteps[])(StartContext&) = {
    [](StartContext&) { upgradeStoredData(); },
    setUpLogging,
    setUpTaskManager,
    findDataFolder,
    startFileDownloads,
    startWithTasks<Misc::CrashLogController>,
    startDeviceEngine,
    startMapAndVoiceDownloads,
    startSpeech,
    setUpTileGrid,
    startWithTasks<Hybrid::NetworkStatusDetector>,
    startChoiceOfSource,
    startWithTasks<Offboard::CServerAdapter>,
    [](StartContext&) { Search::SearchService::GetInstance()->Init(); },
    bringUp<Misc::Eta>,
    [](StartContext&) { Misc::DayNight::GetInstance()->Init(); },
    bringUp<Misc::DebugSetting>,
    startNavigation,
    bringUp<MapEngine::MapProviderAdapter>,
    startWithTasks<MISReport::MISLogManager>,
    startWithTasks<RouteController>,
    startMap,
};

}  // namespace

void upgradeStoredData() {
  static std::mutex lock;
  const std::lock_guard guard(lock);  // nobody reads what another start still converts
  Common::AppUpgrade upgrade;
  if (upgrade.CheckNeedUpgrade()) upgrade.Upgrade();
}

void runStartSteps(StartContext& context) {
  for (const auto step : startSteps) step(context);
}

}  // namespace Qz
