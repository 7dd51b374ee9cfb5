#include "download/MapDownLoadAdapter.h"
#include "download/files/FileDownloader.h"
#include "download/files/HandleOnQueue.h"
#include "download/regions/MapRegionInfoRequester.h"
#include "foundation/util/Time.h"
#include "http/HttpHeaders.h"

namespace Qz::DownLoad {
namespace {

using namespace DerUvo::Events;
using Foundation::TimeStd;
using Region = RegionCatalogue::Region;

constexpr std::string_view regionKey = "MapRegionId:";
constexpr int retriesAfterRefusedLists = 3;
constexpr uint32_t requestDelayMs = 50;

// Here the case of the id matters.
std::optional<Region> findExactly(const RegionCatalogue::Regions* regions, const std::string& id) {
  if (regions)
    for (const Region& region : regions->allRegions())
      if (region.hasRegion() && region.getRegion().getRegionId() == id) return region;
  return std::nullopt;
}

void notify(DownloadedMapRegionStatusChangeCode change) {
  broadcast(DownloadedMapRegionStatusChangeNotification().setStatus(change));
}

bool forbids(const Region& offered, const std::string& version) {
  for (int index = 0; index < offered.forceUpgradeVersionsCount(); ++index)
    if (offered.getForceUpgradeVersions(index) == version) return true;
  return false;
}

std::string describe(const Region& region) {
  std::string text = "DataVersion=" + region.getDataVersion();
  if (region.getRegion().getFullyDownloaded() && !region.getDownloadedDataVersion().empty())
    text += ";DownloadedVersion=" + region.getDownloadedDataVersion();
  return text;
}

void logState(int index, const DownloadableMapRegion& region) {
  std::ostringstream line;
  line << "Region" << index << ": ";
  if (region.hasCurrentlyScheduledForDownload())
    line << "region is CurrentlyScheduledForDownload:" << region.getCurrentlyScheduledForDownload();
  if (region.hasFullyDownloaded())
    line << "region is FullyDownloaded:" << region.getFullyDownloaded();
  if (region.hasPercentDownloaded())
    line << "region is PercentDownloaded:" << region.getPercentDownloaded();
  MapDownLoadAdapter::log(line.str());
}

}  // namespace

void MapDownLoadAdapter::handle(const DownloadableMapRegionsRequest&) {
  log("GetDownloadableMapRegionsByRequest");
  const Regions* regions = m_catalogue.GetRegionCache();
  if (!regions) {
    log("region is null, return MapRegionError_MetaDataNotReady.");
    broadcast(DownloadableMapRegionsError().setError(MapRegionError_MetaDataNotReady));
    if (!m_isRequestingMetaData && m_pendingRegions &&
        m_regionsRequestRetries < retriesAfterRefusedLists) {
      ++m_regionsRequestRetries;
      CheckMapRegionUpdate();
    }
    return;
  }
  DownloadableMapRegionsResponse response;
  for (int index = -1; const Region& region : regions->allRegions()) {
    ++index;
    if (!region.hasRegion()) continue;
    response.appendRegions(region.getRegion().setDescription(describe(region)));
    logState(index, region.getRegion());
  }
  broadcast(response.setStatus(MapRegionStatus_Success));
}

// ---- What starts a refresh

void MapDownLoadAdapter::handle(const ServiceLocatorUpdateRequest& locator) {
  const Regions* known = m_catalogue.GetRegionCache();
  if (m_catalogue.HasOnGoingMapDownloading()) return;
  Regions listed;
  for (const auto& service : locator.allServices()) {
    const size_t key = service.getName().find(regionKey);
    if (key == std::string::npos) continue;
    const std::string id = service.getName().substr(key + regionKey.size());
    Region region;
    if (const auto record = findExactly(known, id)) {
      region.copyFrom(*record);
      log("get region id = " + id + ", url:" + Url::urlForLog(service.getUrl()));
    }
    region.setMetaDataUrl(service.getUrl()).mutableRegion().setRegionId(id);
    listed.appendRegions(region);
  }
  if (listed.regionsCount() == 0 || m_isRequestingMetaData || m_bMetaDataRequested) return;

  log("start to request for meta data of map regions in sync resource response");
  // Without a catalogue a later locator may try again.
  if (known)
    m_bMetaDataRequested = true;
  else
    m_pendingRegions = listed;
  RequestMetaData(listed);
}

void MapDownLoadAdapter::handle(const ApplicationLifecycletransitionRequest& change) {
  if (change.getTransition() == ApplicationLifecycleTransition_ToBackground) {
    m_catalogue.UpdateLocalData();
  } else if (change.getTransition() == ApplicationLifecycleTransition_ToForeground &&
             !m_bNavigating) {
    log("ApplicationLifecycleTransition_ToForeground, start to retrive meta data for map regions");
    RefreshIfDue();
  }
}

void MapDownLoadAdapter::handle(const Events::Internal::NavigationModeUpdate& navigation) {
  log("Events::Internal::NavigationModeUpdate, mode: " + std::to_string(navigation.getMode()));
  m_bNavigating = navigation.getMode() == Events::Internal::NavigationMode_Started;
  if (!m_bNavigating) RefreshIfDue();
}

void MapDownLoadAdapter::RefreshIfDue() {
  const int64_t dueMs =
      m_lastMetaDataRequestTime + FileDownloader::GetInstance()->GetTiming().refreshMs;
  if (TimeStd::GetCurrentTime() >= dueMs && !m_isRequestingMetaData &&
      m_catalogue.GetRegionCache() && !m_catalogue.HasOnGoingMapDownloading())
    CheckMapRegionUpdate();
}

void MapDownLoadAdapter::CheckMapRegionUpdate() {
  log("CheckMapRegionUpdate.");
  const Regions* known = m_catalogue.GetRegionCache();
  // While there is no catalogue, a locator with other addresses must still be heard.
  m_bMetaDataRequested = known != nullptr;
  RequestMetaData(known ? *known : *m_pendingRegions);
}

// ---- The refresh

void MapDownLoadAdapter::RequestMetaData(const Regions& regions) {
  m_isRequestingMetaData = true;
  m_lastMetaDataRequestTime = TimeStd::GetCurrentTime();
  Regions copy;
  copy.copyFrom(regions);
  const auto fetch = [this, copy, engine = m_setup.engine] {
    const auto updated = MapRegionInfoRequester(engine->formatVersion()).UpdateMapRegions(copy);
    m_queue->post([this, updated] {
      updated ? HandleMapRegionsUpdateSucceed(*updated) : HandleMapRegionsUpdateFail();
    });
  };
  m_setup.taskManager->RunTask(__FILE__, __LINE__, fetch, requestDelayMs,
                               Foundation::TaskPriority::Transfer, false);
}

void MapDownLoadAdapter::HandleMapRegionsUpdateSucceed(const Regions& regions) {
  m_bMetaDataRequested = true;
  log("HandleMapRegionsUpdate");
  broadcast(Events::Internal::UpdateMapRegion().setUpdates(regions));
}

void MapDownLoadAdapter::HandleMapRegionsUpdateFail() {
  log("HandleMapRegionsUpdate failed");
  m_isRequestingMetaData = false;
}

void MapDownLoadAdapter::handle(const Events::Internal::UpdateMapRegion& update) {
  m_isRequestingMetaData = false;
  if (m_catalogue.HasOnGoingMapDownloading()) return;
  Regions merged;
  for (const Region& offered : update.getUpdates().allRegions()) {
    Region region;
    region.copyFrom(offered);
    const auto known = findExactly(m_catalogue.GetRegionCache(), region.getRegion().getRegionId());
    if (known && RegionCatalogue::StateOf(*known) == State::Downloaded)
      KeepDownloaded(*known, region);
    merged.appendRegions(region);
  }
  m_catalogue.Replace(merged);
  m_catalogue.UpdateLocalData();
  m_pendingRegions.reset();
}

// Unless the server forbids its version.
void MapDownLoadAdapter::KeepDownloaded(const Region& known, Region& offered) {
  const std::string id = known.getRegion().getRegionId();
  const std::string installed = known.getDownloadedDataVersion();
  const std::string versions =
      id + ", downloaded version : " + installed + ", latest verson : " + offered.getDataVersion();
  log("has region fully downloaded! " + id);
  if (forbids(offered, installed)) {
    log("[Important] map data has been forced deleted " + versions);
    notify(DownloadedMapRegionStatusChange_ForceDeleted);
    if (DelMapRegionByRequest(id)) return;
  }
  const bool isNewer = offered.getDataVersion() != installed;
  if (isNewer) {
    if (offered.getDataVersion() != known.getDataVersion())
      notify(DownloadedMapRegionStatusChange_UpgradeAvailable);
    log("uprade is aviable for " + versions);
  }
  auto shown = offered.setDownloadedDataVersion(installed).mutableRegion();
  shown.setPercentDownloaded(known.getRegion().getPercentDownloaded());
  shown.setFullyDownloaded(true).setUpgradeAvailable(isNewer);
}

}  // namespace Qz::DownLoad
