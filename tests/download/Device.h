#pragma once

#include <chrono>
#include <functional>
#include <thread>

#include "download/MapDownLoadAdapter.h"
#include "download/files/FileDownloader.h"
#include "download/voice/TtsDownloadAdapter.h"
#include "engine/ServiceManager.h"
#include "foundation/Factory.h"
#include "foundation/util/FileSystem.h"
#include "support/MainBus.h"

// The download services of a process on a root folder, with the host's side of their talk. The
// calling thread is the bus thread.
class Device {
 public:
  using Progress = Qz::DerUvo::Events::MapRegionDownloadProgress;

  explicit Device(const std::string& root, Qz::DownLoad::FileDownloader::Timing timing = {5, 5, 5})
      : workers(makeWorkers(root)) {
    using namespace Qz::DownLoad;
    workers->Resize(12);
    FileDownloader::GetInstance()->SetTiming(timing);
    start(root);
  }
  ~Device() { workers->ShutDown(); }

  // Again after a Suspend.
  void start(const std::string& root) const {
    using namespace Qz::DownLoad;
    FileDownloader::GetInstance()->Init(root, workers);
    const auto engine = std::make_shared<Engine>();
    engine->start(root);
    MapDownLoadAdapter::GetInstance()->Init(root, workers, engine);
    TtsDownloadAdapter::GetInstance()->Init(root);
  }

  // Delivers events until the condition holds; false when it doesn't within a minute.
  static bool await(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    for (support::deliverAll(); !condition(); support::deliverAll()) {
      if (std::chrono::steady_clock::now() > end) return false;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }

  // The error code of the answer to a request about a region: 0 for its status, -1 for no answer.
  template <typename Request, typename Status, typename Error>
  static int ask(const std::string& region) {
    support::Recorder<Status> statuses;
    support::Recorder<Error> errors;
    support::publish(Request().setRegionId(region));
    if (!await([&] { return statuses.seen.size() + errors.seen.size() == 1; })) return -1;
    return errors.seen.empty() ? 0 : errors.seen[0].getError();
  }

  static void locate(const std::vector<std::pair<std::string, std::string>>& services) {
    Qz::DerUvo::Events::ServiceLocatorUpdateRequest locator;
    for (const auto& [name, url] : services) locator.addServices().setName(name).setUrl(url);
    support::publish(locator);
  }

  static void joinWifi(const char* accessPoint = "home") {
    support::publish(Qz::DerUvo::Events::BSSIDNotifyRequest().setBssid(accessPoint));
  }

  // Asks until the catalogue is in.
  static Qz::DerUvo::Events::DownloadableMapRegionsResponse list() {
    using namespace Qz::DerUvo::Events;
    support::Recorder<DownloadableMapRegionsResponse> lists;
    support::Recorder<DownloadableMapRegionsError> errors;
    await([&] {
      support::publish(DownloadableMapRegionsRequest());
      await([&] { return !lists.seen.empty() || !errors.take().empty(); });
      return !lists.seen.empty();
    });
    return lists.seen.empty() ? DownloadableMapRegionsResponse() : lists.seen[0];
  }

  bool isComplete() const {
    return !progress.seen.empty() && progress.seen.back().getPercentDownloaded() == 1;
  }

  const std::shared_ptr<Qz::Foundation::TaskManager> workers;
  support::Recorder<Progress> progress;

 private:
  // The first to ask for the cache path fixes it; without one, settings would go to "/config".
  static std::shared_ptr<Qz::Foundation::TaskManager> makeWorkers(const std::string& root) {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(root + "/cache");
    return Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  }

  struct Engine : Qz::DownLoad::OnboardEngine {
    std::string formatVersion() const override { return "1.9.0"; }
    bool isAvailable() const override { return true; }
    void start(const std::string& root) override {
      const std::string folder = root + "/microdata";
      micro::ServiceManager::GetInstance()->Initialize(folder.c_str(), folder.c_str());
    }
  };
};

namespace host {

using namespace Qz::DerUvo::Events;

inline constexpr auto start =
    Device::ask<StartMapRegionDownloadRequest, StartMapRegionDownloadStatus,
                StartMapRegionDownloadError>;
inline constexpr auto pause =
    Device::ask<PauseMapRegionDownloadRequest, PauseMapRegionDownloadStatus,
                PauseMapRegionDownloadError>;
inline constexpr auto cancel =
    Device::ask<CancelMapRegionDownloadRequest, CancelMapRegionDownloadStatus,
                CancelMapRegionDownloadError>;
inline constexpr auto remove =
    Device::ask<DeleteMapRegionRequest, DeleteMapRegionStatus, DeleteMapRegionError>;

}  // namespace host
