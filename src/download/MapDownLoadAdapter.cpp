#include "download/MapDownLoadAdapter.h"

#include <algorithm>

#include "download/files/FileDownloader.h"
#include "download/files/Folders.h"
#include "download/files/HandleOnQueue.h"
#include "download/voice/TtsDownloadAdapter.h"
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
      Internal::TtsDownloading, Internal::NavigationModeUpdate, Internal::UpdateMapRegion>(*m_queue,
                                                                                           *this);
  broadcast(RegisterNetworkStatusUpdate().setRegisterForUpdates(true));
}

void MapDownLoadAdapter::Init(const std::string& rootPath,
                              std::shared_ptr<Foundation::TaskManager> taskManager,
                              std::shared_ptr<OnboardEngine> engine) {
  makeFolder(joinPath(rootPath, "common"));
  m_busSetup = {rootPath, std::move(taskManager), std::move(engine)};
  m_queue->post([this, setup = m_busSetup] {
    m_setup = setup;
    m_catalogue.SetRoot(setup.rootPath);
  });
}

void MapDownLoadAdapter::Suspend() {
  TtsDownloadAdapter::GetInstance()->Suspend();
  m_queue->post([this] {
    m_bWifiConnected = false;
    if (m_download) m_download->Pause();
    m_download.reset();     // the next start finds all as after a kill
    broadcast(GetBSSID());  // it waits for that start
  });
}

void MapDownLoadAdapter::handle(const FeatureListUpdateRequest& features) {
  if (!announcesMapDataPath(features)) return;
  log("FeatureMapDataPath is available, save local region data! Path: " + m_busSetup.rootPath);
  m_queue->post([this] { m_catalogue.UpdateLocalData(); });
  if (!m_busSetup.engine->isAvailable()) m_busSetup.engine->start(m_busSetup.rootPath);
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
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(regionId);
  if (!region) {
    log("No region id, return unknown error.");
    return MapRegionError_Unknown;
  }
  if (m_catalogue.IsHeldByOtherThan(regionId)) {
    log("another region is on the device, return unknown error.");
    return MapRegionError_Unknown;
  }
  const State state = RegionCatalogue::StateOf(*region);
  if (state == State::NeverStarted) region->clearDownloadedDataVersion();  // of a deleted map
  const auto shown = region->getRegion();
  if (state == State::Downloaded) {
    if (!shown.getUpgradeAvailable()) {
      TellProgress(*region);
      return std::nullopt;
    }
    if (const auto error = WhyNotUpgraded(*region)) return error;
    region->mutableRegion().setPercentDownloaded(0);
  } else if (!fits(shown, shown.getPercentDownloaded(), RoomForMap())) {
    TellProgress(*region, MapRegionError_NotEnoughSpace);
    return MapRegionError_NotEnoughSpace;
  }
  if (!m_bWifiConnected && !shown.getCurrentlyScheduledForDownload()) {
    otherLog("broadcast startMapRegionError MapRegionError_MustUseWiFi");
    TellProgress(*region, MapRegionError_MustUseWiFi);
    return MapRegionError_MustUseWiFi;
  }
  RegionCatalogue::SetState(*region, State::Scheduled);
  MapDownLoadThread& download = DownloadOf(*region);
  TellProgress(*region,
               m_bWifiConnected ? std::nullopt : std::optional(MapRegionError_MustUseWiFi));
  if (m_bWifiConnected) download.Start(state == State::NeverStarted || state == State::Downloaded);
  return std::nullopt;
}

std::optional<MapRegionErrorCode> MapDownLoadAdapter::WhyNotUpgraded(const Region& region) {
  // A disk that doesn't even take the catalogue is full, whatever it says.
  if (!fits(region.getRegion(), 0, RoomForMap()) || !m_catalogue.UpdateLocalData())
    return MapRegionError_NotEnoughSpace;
  if (!m_bWifiConnected) return MapRegionError_MustUseWiFi;
  return std::nullopt;
}

// An installed map gives way.
uint64_t MapDownLoadAdapter::RoomForMap() const {
  return SimpleFileSystem::GetFreeDiskSpace(m_setup.rootPath) +
         bytesIn(joinPath(m_setup.rootPath, "microdata"));
}

void MapDownLoadAdapter::handle(const PauseMapRegionDownloadRequest& request) {
  otherLog("Pause map region download!");
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(request.getRegionId());
  const State state = region ? RegionCatalogue::StateOf(*region) : State::NeverStarted;
  const bool isUnderWay = state == State::Scheduled || state == State::Paused;
  if (isUnderWay) {
    if (m_download) m_download->Pause();
    RegionCatalogue::SetState(*region, State::Paused);
    m_catalogue.UpdateLocalData();
  }
  answer<PauseMapRegionDownloadStatus, PauseMapRegionDownloadError>(
      request.getRegionId(), isUnderWay ? std::nullopt : std::optional(MapRegionError_Unknown));
}

void MapDownLoadAdapter::handle(const CancelMapRegionDownloadRequest& request) {
  log("cancel download by request!");
  const bool isCancelled =
      CancelUpgrade(request.getRegionId()) || DelMapRegionByRequest(request.getRegionId());
  answer<CancelMapRegionDownloadStatus, CancelMapRegionDownloadError>(
      request.getRegionId(), isCancelled ? std::nullopt : std::optional(MapRegionError_Unknown));
}

// False when there is no old map to keep.
bool MapDownLoadAdapter::CancelUpgrade(const std::string& regionId) {
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(regionId);
  if (!region) return false;
  const State state = RegionCatalogue::StateOf(*region);
  // It may have ended by itself, or by an earlier request.
  if (state == State::Downloaded) return region->getRegion().getUpgradeAvailable();
  if (state == State::NeverStarted || !EndUpgrade(*region)) return false;
  m_catalogue.UpdateLocalData();
  return true;
}

// The region is what it was before, unless its old map has gone by now.
bool MapDownLoadAdapter::EndUpgrade(Region& region) {
  if (!region.hasDownloadedDataVersion() || !DownloadOf(region).KeepMap()) return false;
  RegionCatalogue::KeepMap(region);
  ReleaseDownload();
  return true;
}

// It may be in the middle of a report.
void MapDownLoadAdapter::ReleaseDownload() {
  m_queue->post([ended = std::move(m_download)] {});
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
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(regionId);
  if (!region) return false;
  if (RegionCatalogue::StateOf(*region) == State::NeverStarted) return true;  // no file is its own
  // With its definition taken, what is installed is the region's own, if only in part.
  const bool hasMap =
      region->hasDownloadedDataVersion() || region->getRegion().getPercentDownloaded() > 0;
  if (!DownloadOf(*region).Stop(hasMap)) {
    // What was under way goes on. Of a map that stays, an upgrade may have another address.
    if (RegionCatalogue::StateOf(*region) == State::Downloaded) m_download.reset();
    return false;
  }
  m_download.reset();
  RegionCatalogue::SetState(*region, State::NeverStarted);
  m_catalogue.UpdateLocalData();
  return true;
}

void MapDownLoadAdapter::handle(const MapCacheClearRequest&) {
  std::vector<std::string> ids;
  if (const Regions* regions = m_catalogue.GetRegionCache())
    for (const Region& region : regions->allRegions())
      if (const State state = RegionCatalogue::StateOf(region);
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
  const Regions* regions = m_catalogue.GetRegionCache();
  if (!regions) return;
  std::optional<Region> scheduled;
  for (const Region& region : regions->allRegions()) {
    const State state = RegionCatalogue::StateOf(region);
    if (!scheduled && state == State::Scheduled) scheduled = region;
    if (start && state == State::Downloaded) TtsDownloadAdapter::GetInstance()->GoOn();
  }
  if (!scheduled) return;

  if (!m_download) {  // after a restart; over the bus, so that the voice goes on too
    broadcast(StartMapRegionDownloadRequest().setRegionId(scheduled->getRegion().getRegionId()));
  } else if (start) {
    m_download->Start();
  } else {
    m_download->Pause();
    otherLog("broadcast progress MapRegionError_MustUseWiFi");
    TellProgress(*scheduled, MapRegionError_MustUseWiFi);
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

MapDownLoadThread& MapDownLoadAdapter::DownloadOf(const Region& region) {
  const std::string id = region.getRegion().getRegionId();
  if (m_download && m_download->RegionId() == id) return *m_download;
  const std::string url = region.getMapDataUrl();
  m_download = std::make_shared<MapDownLoadThread>(
      DataInfo{id, m_bUseAlternativeServer ? onAlternativeServer(url) : url}, m_setup.rootPath,
      m_queue, m_setup.engine,
      MapDownLoadThread::Reports{
          .progress = [this](const auto& progress) { CommonDownloadCallBack(progress); },
          .installFailed = [this, id] { OnInstallFailed(id); },
          .hasNoMap = [this, id] { ForgetMapOf(id); }});
  return *m_download;
}

void MapDownLoadAdapter::handle(const Internal::TtsDownloading& voice) {
  if (voice.getPercent() == 1 && m_download) m_download->SetTtsReady();
}

void MapDownLoadAdapter::OnInstallFailed(const std::string& regionId) {
  broadcast(CancelMapRegionDownloadRequest().setRegionId(regionId));
  otherLog("Map data install failed, notify client the error!");
  broadcast(DownloadedMapRegionStatusChangeNotification().setStatus(
      DownloadedMapRegionStatusChange_DataInvalid));
}

void MapDownLoadAdapter::ForgetMapOf(const std::string& regionId) {
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(regionId);
  if (!region || !region->hasDownloadedDataVersion()) return;
  region->clearDownloadedDataVersion();
  m_catalogue.UpdateLocalData();
}

void MapDownLoadAdapter::TellProgress(const Region& region, std::optional<ErrorCode> code) {
  MapRegionDownloadProgress progress;
  progress.setRegionId(region.getRegion().getRegionId()).setCurrentBytesPerSecond(0);
  progress.setPercentDownloaded(region.getRegion().getPercentDownloaded());
  if (code) progress.setStatusCode(*code);
  CommonDownloadCallBack(progress);
}

void MapDownLoadAdapter::CommonDownloadCallBack(const MapRegionDownloadProgress& report) {
  std::optional<Region> region = m_catalogue.GetMapRegionByRegionId(report.getRegionId());
  if (!region) return;
  // It stands still while blocks are fetched again, as after a kill.
  MapRegionDownloadProgress progress;
  progress.copyFrom(report);
  progress.setPercentDownloaded(
      std::max(report.getPercentDownloaded(), region->getRegion().getPercentDownloaded()));
  const State state = RegionCatalogue::StateOf(*region);
  region->mutableRegion().setPercentDownloaded(progress.getPercentDownloaded());
  if (progress.getPercentDownloaded() == 1 && state != State::Downloaded) {
    RegionCatalogue::SetState(*region, State::Downloaded);
    ReleaseDownload();
  } else if (progress.getStatusCode() == MapRegionError_NotEnoughSpace &&
             state == State::Scheduled && !EndUpgrade(*region)) {
    RegionCatalogue::SetState(*region, State::Paused);
    if (m_download) m_download->Pause();
  }
  m_catalogue.UpdateLocalData();
  broadcast(progress);
}

}  // namespace Qz::DownLoad
