#include "download/MapDownLoadAdapter.h"

#include <algorithm>

#include "download/files/FileDownloader.h"
#include "download/files/Folders.h"
#include "download/files/HandleOnQueue.h"
#include "foundation/util/Settings.h"
#include "http/HttpHeaders.h"

namespace Qz::DownLoad {
namespace {

using namespace DerUvo::Events;
using Foundation::SimpleFileSystem;
namespace Internal = Events::Internal;

constexpr Common::TaggedLog otherLog{"MapDownloadAdapter"};

std::string onAlternativeServer(const std::string& url) {
  constexpr std::string_view scheme = "http://";
  std::string server;
  Common::SecretSettingFileHelper::GetInstance()->GetValue(
      MapDownLoadAdapter::alternativeServerSetting, server);
  const size_t path = url.find('/', scheme.size());
  std::string changed = url;
  if (!server.empty() && url.starts_with(scheme) && path != url.npos) {
    const char* const port = server.find(':') == server.npos ? ":9088" : "";
    changed = std::string(scheme) + server + port + url.substr(path);
  }
  MapDownLoadAdapter::log("Download server point to CN, old url is: " + Url::urlForLog(url) +
                          " new url is: " + Url::urlForLog(changed));
  return changed;
}

bool fits(const DownloadableMapRegion& region, double fractionThere, uint64_t freeBytes) {
  return static_cast<double>(freeBytes) >
         static_cast<double>(region.getRegionSizeInBytes()) * (1 - fractionThere);
}

template <typename Status, typename Error>
void answer(const std::string& regionId, std::optional<MapRegionErrorCode> error) {
  if (error)
    broadcast(Error().setError(*error));
  else
    broadcast(Status().setRegionId(regionId).setStatus(MapRegionStatus_Success));
}

}  // namespace

std::shared_ptr<MapDownLoadAdapter> MapDownLoadAdapter::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<MapDownLoadAdapter>(new MapDownLoadAdapter);
  return *instance;
}

MapDownLoadAdapter::MapDownLoadAdapter() {
  handleOnQueue<
      DownloadableMapRegionsRequest, StartMapRegionDownloadRequest, PauseMapRegionDownloadRequest,
      CancelMapRegionDownloadRequest, DeleteMapRegionRequest, MapCacheClearRequest,
      BSSIDNotifyRequest, OnNetworkStatusChangedRequest, UserProfileUpdateRequest,
      DebugSettingsRequest, ServiceLocatorUpdateRequest, ApplicationLifecycletransitionRequest,
      Internal::TtsDownloading, Internal::NavigationModeUpdate, Internal::UpdateMapRegion>(*queue_,
                                                                                           *this);
  broadcast(RegisterNetworkStatusUpdate().setRegisterForUpdates(true));
}

void MapDownLoadAdapter::Init(const std::string& rootPath,
                              std::shared_ptr<Foundation::TaskManager> taskManager,
                              std::shared_ptr<OnboardEngine> engine) {
  makeFolder(joinPath(rootPath, "common"));
  busSetup_ = {rootPath, std::move(taskManager), std::move(engine)};
  queue_->post([this, setup = busSetup_] {
    setup_ = setup;
    catalogue_.setRoot(setup.rootPath);
  });
}

void MapDownLoadAdapter::handle(const FeatureListUpdateRequest& features) {
  if (!announcesMapDataPath(features)) return;
  log("FeatureMapDataPath is available, save local region data! Path: " + busSetup_.rootPath);
  queue_->post([this] { catalogue_.UpdateLocalData(); });
  if (!busSetup_.engine->isAvailable()) busSetup_.engine->start(busSetup_.rootPath);
  broadcast(GetBSSID());
}

// ---- The host's requests

void MapDownLoadAdapter::handle(const StartMapRegionDownloadRequest& request) {
  log("start map region download.");
  answer<StartMapRegionDownloadStatus, StartMapRegionDownloadError>(
      request.getRegionId(), StartDownloadByRequest(request.getRegionId()));
}

std::optional<MapRegionErrorCode> MapDownLoadAdapter::StartDownloadByRequest(
    const std::string& regionId) {
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(regionId);
  if (!region) {
    log("No region id, return unknown error.");
    return MapRegionError_Unknown;
  }
  if (catalogue_.isHeldByOtherThan(regionId)) {
    log("another region is on the device, return unknown error.");
    return MapRegionError_Unknown;
  }
  const State state = RegionCatalogue::stateOf(*region);
  if (state == State::NeverStarted) region->clearDownloadedDataVersion();  // of a deleted map
  const auto shown = region->getRegion();
  if (state == State::Downloaded) {
    if (!shown.getUpgradeAvailable()) {
      tellProgress(*region);
      return std::nullopt;
    }
    if (const auto error = whyNotUpgraded(*region)) return error;
    region->mutableRegion().setPercentDownloaded(0);
  } else if (!fits(shown, shown.getPercentDownloaded(), roomForMap())) {
    tellProgress(*region, MapRegionError_NotEnoughSpace);
    return MapRegionError_NotEnoughSpace;
  }
  if (!m_bWifiConnected && !shown.getCurrentlyScheduledForDownload()) {
    otherLog("broadcast startMapRegionError MapRegionError_MustUseWiFi");
    tellProgress(*region, MapRegionError_MustUseWiFi);
    return MapRegionError_MustUseWiFi;
  }
  RegionCatalogue::setState(*region, State::Scheduled);
  MapDownLoadThread& download = downloadOf(*region);
  tellProgress(*region,
               m_bWifiConnected ? std::nullopt : std::optional(MapRegionError_MustUseWiFi));
  if (m_bWifiConnected) download.Start(state == State::NeverStarted || state == State::Downloaded);
  return std::nullopt;
}

std::optional<MapRegionErrorCode> MapDownLoadAdapter::whyNotUpgraded(const Region& region) {
  // A disk that doesn't even take the catalogue is full, whatever it says.
  if (!fits(region.getRegion(), 0, roomForMap()) || !catalogue_.UpdateLocalData())
    return MapRegionError_NotEnoughSpace;
  if (!m_bWifiConnected) return MapRegionError_MustUseWiFi;
  return std::nullopt;
}

// An installed map gives way.
uint64_t MapDownLoadAdapter::roomForMap() const {
  return SimpleFileSystem::GetFreeDiskSpace(setup_.rootPath) +
         bytesIn(joinPath(setup_.rootPath, "microdata"));
}

void MapDownLoadAdapter::handle(const PauseMapRegionDownloadRequest& request) {
  otherLog("Pause map region download!");
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(request.getRegionId());
  const State state = region ? RegionCatalogue::stateOf(*region) : State::NeverStarted;
  const bool isUnderWay = state == State::Scheduled || state == State::Paused;
  if (isUnderWay) {
    if (download_) download_->Pause();
    RegionCatalogue::setState(*region, State::Paused);
    catalogue_.UpdateLocalData();
  }
  answer<PauseMapRegionDownloadStatus, PauseMapRegionDownloadError>(
      request.getRegionId(), isUnderWay ? std::nullopt : std::optional(MapRegionError_Unknown));
}

void MapDownLoadAdapter::handle(const CancelMapRegionDownloadRequest& request) {
  log("cancel download by request!");
  const bool isCancelled =
      cancelUpgrade(request.getRegionId()) || DelMapRegionByRequest(request.getRegionId());
  answer<CancelMapRegionDownloadStatus, CancelMapRegionDownloadError>(
      request.getRegionId(), isCancelled ? std::nullopt : std::optional(MapRegionError_Unknown));
}

// False when there is no old map to keep.
bool MapDownLoadAdapter::cancelUpgrade(const std::string& regionId) {
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(regionId);
  if (!region) return false;
  const State state = RegionCatalogue::stateOf(*region);
  // It may have ended by itself, or by an earlier request.
  if (state == State::Downloaded) return region->getRegion().getUpgradeAvailable();
  if (state == State::NeverStarted || !endUpgrade(*region)) return false;
  catalogue_.UpdateLocalData();
  return true;
}

// The region is what it was before, unless its old map has gone by now.
bool MapDownLoadAdapter::endUpgrade(Region& region) {
  if (!region.hasDownloadedDataVersion() || !downloadOf(region).keepMap()) return false;
  RegionCatalogue::keepMap(region);
  releaseDownload();
  return true;
}

// It may be in the middle of a report.
void MapDownLoadAdapter::releaseDownload() {
  queue_->post([ended = std::move(download_)] {});
}

void MapDownLoadAdapter::handle(const DeleteMapRegionRequest& request) {
  log("Delete map region.");
  if (DelMapRegionByRequest(request.getRegionId())) {
    broadcast(DeleteMapRegionStatus().setRegionId(request.getRegionId()));
    log("Send DeleteMapRegionStatus");
  } else {
    broadcast(DeleteMapRegionError());
    log("Send DeleteMapRegionError");
  }
}

bool MapDownLoadAdapter::DelMapRegionByRequest(const std::string& regionId) {
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(regionId);
  if (!region) return false;
  if (RegionCatalogue::stateOf(*region) == State::NeverStarted) return true;  // no file is its own
  const bool isGone = downloadOf(*region).Stop(region->hasDownloadedDataVersion());
  download_.reset();
  if (!isGone) return false;
  RegionCatalogue::setState(*region, State::NeverStarted);
  catalogue_.UpdateLocalData();
  return true;
}

void MapDownLoadAdapter::handle(const MapCacheClearRequest&) {
  std::vector<std::string> ids;
  if (const Regions* regions = catalogue_.GetRegionCache())
    for (const Region& region : regions->allRegions())
      if (const State state = RegionCatalogue::stateOf(region);
          state == State::Downloaded || state == State::Scheduled ||
          (state == State::Paused && region.hasDownloadedDataVersion()))
        ids.push_back(region.getRegion().getRegionId());
  for (const std::string& id : ids) handle(DeleteMapRegionRequest().setRegionId(id));
  broadcast(MapCacheClearResponse().setStatus(MapCacheClearStatus_Success));
}

// ---- The network

void MapDownLoadAdapter::handle(const BSSIDNotifyRequest& accessPoint) {
  const bool isWifi = !accessPoint.getBssid().empty() || m_deviceKind == DeviceKind::Simulator;
  log(isWifi ? "WIFI connected, start all thread" : "WIFI dis-connected, pause all thread");
  StartThread(isWifi);
}

void MapDownLoadAdapter::handle(const OnNetworkStatusChangedRequest& network) {
  if (network.getStatus() == NetworkStatus_Connected) {
    log("NetworkStatus_Connected");
    broadcast(GetBSSID());
  } else if (network.getStatus() == NetworkStatus_Disconnected) {
    log("NetworkStatus_Disconnected");
    StartThread(false);
  }
}

void MapDownLoadAdapter::StartThread(bool start) {
  m_bWifiConnected = start;
  const Regions* regions = catalogue_.GetRegionCache();
  if (!regions) return;
  std::optional<Region> scheduled;
  for (const Region& region : regions->allRegions())
    if (!scheduled && RegionCatalogue::stateOf(region) == State::Scheduled) scheduled = region;
  if (!scheduled) return;

  if (!download_) {  // after a restart; over the bus, so that the voice goes on too
    broadcast(StartMapRegionDownloadRequest().setRegionId(scheduled->getRegion().getRegionId()));
  } else if (start) {
    download_->Start();
  } else {
    download_->Pause();
    otherLog("broadcast progress MapRegionError_MustUseWiFi");
    tellProgress(*scheduled, MapRegionError_MustUseWiFi);
  }
}

void MapDownLoadAdapter::handle(const UserProfileUpdateRequest& profile) {
  if (m_deviceKind != DeviceKind::Unknown) return;
  m_deviceKind = profile.getDevice() == "SIMULATOR" ? DeviceKind::Simulator : DeviceKind::Device;
  broadcast(GetBSSID());
}

void MapDownLoadAdapter::handle(const DebugSettingsRequest& settings) {
  for (const auto& setting : settings.allSettings()) {
    if (setting.getKey() != "MapDownloadServer") continue;
    m_bUseAlternativeServer = setting.getValue() == "CN";
    return otherLog(m_bUseAlternativeServer ? "Change download server to CN!"
                                            : "Change download server to US!");
  }
}

// ---- The download

MapDownLoadThread& MapDownLoadAdapter::downloadOf(const Region& region) {
  const std::string id = region.getRegion().getRegionId();
  if (download_ && download_->regionId() == id) return *download_;
  const std::string url = region.getMapDataUrl();
  download_ = std::make_shared<MapDownLoadThread>(
      DataInfo{id, m_bUseAlternativeServer ? onAlternativeServer(url) : url}, setup_.rootPath,
      queue_, setup_.engine,
      MapDownLoadThread::Reports{
          .progress = [this](const auto& progress) { CommonDownloadCallBack(progress); },
          .installFailed = [this, id] { onInstallFailed(id); },
          .hasNoMap = [this, id] { forgetMapOf(id); }});
  return *download_;
}

void MapDownLoadAdapter::handle(const Internal::TtsDownloading& voice) {
  if (voice.getPercent() == 1 && download_) download_->SetTtsReady();
}

void MapDownLoadAdapter::onInstallFailed(const std::string& regionId) {
  broadcast(CancelMapRegionDownloadRequest().setRegionId(regionId));
  otherLog("Map data install failed, notify client the error!");
  broadcast(DownloadedMapRegionStatusChangeNotification().setStatus(
      DownloadedMapRegionStatusChange_DataInvalid));
}

void MapDownLoadAdapter::forgetMapOf(const std::string& regionId) {
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(regionId);
  if (!region || !region->hasDownloadedDataVersion()) return;
  region->clearDownloadedDataVersion();
  catalogue_.UpdateLocalData();
}

void MapDownLoadAdapter::tellProgress(const Region& region, std::optional<ErrorCode> code) {
  MapRegionDownloadProgress progress;
  progress.setRegionId(region.getRegion().getRegionId()).setCurrentBytesPerSecond(0);
  progress.setPercentDownloaded(region.getRegion().getPercentDownloaded());
  if (code) progress.setStatusCode(*code);
  CommonDownloadCallBack(progress);
}

void MapDownLoadAdapter::CommonDownloadCallBack(const MapRegionDownloadProgress& report) {
  std::optional<Region> region = catalogue_.GetMapRegionByRegionId(report.getRegionId());
  if (!region) return;
  // It stands still while blocks are fetched again, as after a kill.
  MapRegionDownloadProgress progress;
  progress.copyFrom(report);
  progress.setPercentDownloaded(
      std::max(report.getPercentDownloaded(), region->getRegion().getPercentDownloaded()));
  const State state = RegionCatalogue::stateOf(*region);
  region->mutableRegion().setPercentDownloaded(progress.getPercentDownloaded());
  if (progress.getPercentDownloaded() == 1 && state != State::Downloaded) {
    RegionCatalogue::setState(*region, State::Downloaded);
    releaseDownload();
  } else if (progress.getStatusCode() == MapRegionError_NotEnoughSpace &&
             state == State::Scheduled && !endUpgrade(*region)) {
    RegionCatalogue::setState(*region, State::Paused);
    if (download_) download_->Pause();
  }
  catalogue_.UpdateLocalData();
  broadcast(progress);
}

}  // namespace Qz::DownLoad
