#pragma once

#include <memory>
#include <optional>
#include <string>

#include "bus/EventHandler.h"
#include "download/regions/MapDownLoadThread.h"
#include "download/regions/RegionCatalogue.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/TtsDownload.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::DownLoad {

// Answers the host's requests about map regions: list, start, pause, cancel, delete. The device
// holds one region at a time, and fetches it over Wi-Fi only.
//
// All handlers run on one queue of its own, installations and deletions included, so nothing in
// here has a lock and the bus thread never waits for them.
class MapDownLoadAdapter : EventManager::EventHandler<DerUvo::Events::FeatureListUpdateRequest> {
 public:
  static constexpr Common::TaggedLog log{"MapDownLoadAdapter"};

  // The key in the settings file: "host" or "host:port" of the server that the debug setting
  // "MapDownloadServer" = "CN" chooses.
  static constexpr char alternativeServerSetting[] = "AlternativeMapDownloadServer";

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<MapDownLoadAdapter> GetInstance();
  // Before the bus thread runs.
  void Init(const std::string& rootPath, std::shared_ptr<Foundation::TaskManager> taskManager,
            std::shared_ptr<OnboardEngine> engine);
  // Once the bus thread has ended, since nothing tells of the Wi-Fi any more: all downloads stand
  // still. After the next Init the host is asked, and its answer lets them go on.
  void Suspend();

  // Downloads: MapDownLoadAdapter.cpp
  void handle(const DerUvo::Events::StartMapRegionDownloadRequest& request);
  void handle(const DerUvo::Events::PauseMapRegionDownloadRequest& request);
  void handle(const DerUvo::Events::CancelMapRegionDownloadRequest& request);
  void handle(const DerUvo::Events::DeleteMapRegionRequest& request);
  void handle(const DerUvo::Events::MapCacheClearRequest&);
  void handle(const DerUvo::Events::BSSIDNotifyRequest& accessPoint);
  void handle(const DerUvo::Events::OnNetworkStatusChangedRequest& network);
  void handle(const DerUvo::Events::UserProfileUpdateRequest& profile);
  void handle(const DerUvo::Events::DebugSettingsRequest& settings);
  void handle(const Events::Internal::TtsDownloading& voice);
  // The catalogue: MapDownLoadAdapterCatalogue.cpp
  void handle(const DerUvo::Events::DownloadableMapRegionsRequest&);
  void handle(const DerUvo::Events::ServiceLocatorUpdateRequest& locator);
  void handle(const DerUvo::Events::ApplicationLifecycletransitionRequest& change);
  void handle(const Events::Internal::NavigationModeUpdate& navigation);
  void handle(const Events::Internal::UpdateMapRegion& update);

 private:
  using Region = RegionCatalogue::Region;
  using Regions = RegionCatalogue::Regions;
  using State = RegionCatalogue::State;
  using ErrorCode = DerUvo::Events::MapRegionErrorCode;
  enum class DeviceKind { Unknown, Simulator, Device };

  struct Setup {
    std::string rootPath;
    std::shared_ptr<Foundation::TaskManager> taskManager;
    std::shared_ptr<OnboardEngine> engine;
  };

  MapDownLoadAdapter();

  // On the bus thread: what the host sends after it finds the engine started.
  void handle(const DerUvo::Events::FeatureListUpdateRequest& features) override;

  std::optional<ErrorCode> StartDownloadByRequest(const std::string& regionId);
  std::optional<ErrorCode> WhyNotUpgraded(const Region& region);
  uint64_t RoomForMap() const;
  bool CancelUpgrade(const std::string& regionId);
  bool EndUpgrade(Region& region);
  void ReleaseDownload();
  bool DelMapRegionByRequest(const std::string& regionId);
  void StartThread(bool start);
  MapDownLoadThread& DownloadOf(const Region& region);
  void OnInstallFailed(const std::string& regionId);
  void ForgetMapOf(const std::string& regionId);
  void TellProgress(const Region& region, std::optional<ErrorCode> code = {});
  void CommonDownloadCallBack(const DerUvo::Events::MapRegionDownloadProgress& report);

  void RequestMetaData(const Regions& regions);
  void CheckMapRegionUpdate();
  void RefreshIfDue();
  void HandleMapRegionsUpdateSucceed(const Regions& regions);
  void HandleMapRegionsUpdateFail();
  void KeepDownloaded(const Region& known, Region& offered);

  const std::shared_ptr<Foundation::SerialQueue> m_queue =
      std::make_shared<Foundation::SerialQueue>();
  Setup m_busSetup;  // the bus thread's copy; all that follows is the queue's

  Setup m_setup;
  RegionCatalogue m_catalogue;
  std::shared_ptr<MapDownLoadThread> m_download;  // of the region that was started in this process
  bool m_bWifiConnected = false;
  bool m_bUseAlternativeServer = false;
  DeviceKind m_deviceKind = DeviceKind::Unknown;

  std::optional<Regions> m_pendingRegions;  // the locator's, while there is no catalogue
  bool m_isRequestingMetaData = false;      // until the answer is merged
  bool m_bMetaDataRequested = false;
  bool m_bNavigating = false;
  int m_regionsRequestRetries = 0;
  int64_t m_lastMetaDataRequestTime = 0;  // milliseconds since 1970
};

}  // namespace Qz::DownLoad
