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
  const Regions* regions = catalogue_.GetRegionCache();
  if (!regions) {
    log("region is null, return MapRegionError_MetaDataNotReady.");
    broadcast(DownloadableMapRegionsError().setError(MapRegionError_MetaDataNotReady));
    if (!isRequestingMetaData_ && m_pendingRegions &&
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
  const Regions* known = catalogue_.GetRegionCache();
  if (catalogue_.HasOnGoingMapDownloading()) return;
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
  if (listed.regionsCount() == 0 || isRequestingMetaData_ || m_bMetaDataRequested) return;

  log("start to request for meta data of map regions in sync resource response");
  // Without a catalogue a later locator may try again.
  if (known)
    m_bMetaDataRequested = true;
  else
    m_pendingRegions = listed;
  requestMetaData(listed);
}

void MapDownLoadAdapter::handle(const ApplicationLifecycletransitionRequest& change) {
  if (change.getTransition() == ApplicationLifecycleTransition_ToBackground) {
    catalogue_.UpdateLocalData();
  } else if (change.getTransition() == ApplicationLifecycleTransition_ToForeground &&
             !m_bNavigating) {
    log("ApplicationLifecycleTransition_ToForeground, start to retrive meta data for map regions");
    refreshIfDue();
  }
}

void MapDownLoadAdapter::handle(const Events::Internal::NavigationModeUpdate& navigation) {
  log("Events::Internal::NavigationModeUpdate, mode: " + std::to_string(navigation.getMode()));
  m_bNavigating = navigation.getMode() == Events::Internal::NavigationMode_Started;
  if (!m_bNavigating) refreshIfDue();
}

void MapDownLoadAdapter::refreshIfDue() {
  const int64_t dueMs =
      m_lastMetaDataRequestTime + FileDownloader::GetInstance()->timing().refreshMs;
  if (TimeStd::GetCurrentTime() >= dueMs && !isRequestingMetaData_ && catalogue_.GetRegionCache() &&
      !catalogue_.HasOnGoingMapDownloading())
    CheckMapRegionUpdate();
}

void MapDownLoadAdapter::CheckMapRegionUpdate() {
  log("CheckMapRegionUpdate.");
  const Regions* known = catalogue_.GetRegionCache();
  // While there is no catalogue, a locator with other addresses must still be heard.
  m_bMetaDataRequested = known != nullptr;
  requestMetaData(known ? *known : *m_pendingRegions);
}

// ---- The refresh

void MapDownLoadAdapter::requestMetaData(const Regions& regions) {
  isRequestingMetaData_ = true;
  m_lastMetaDataRequestTime = TimeStd::GetCurrentTime();
  Regions copy;
  copy.copyFrom(regions);
  const auto fetch = [this, copy, engine = setup_.engine] {
    const auto updated = MapRegionInfoRequester(engine->formatVersion()).UpdateMapRegions(copy);
    queue_->post([this, updated] {
      updated ? HandleMapRegionsUpdateSucceed(*updated) : HandleMapRegionsUpdateFail();
    });
  };
  setup_.taskManager->RunTask(__FILE__, __LINE__, fetch, requestDelayMs,
                              Foundation::TaskPriority::Medium, false);
}

void MapDownLoadAdapter::HandleMapRegionsUpdateSucceed(const Regions& regions) {
  m_bMetaDataRequested = true;
  log("HandleMapRegionsUpdate");
  broadcast(Events::Internal::UpdateMapRegion().setUpdates(regions));
}

void MapDownLoadAdapter::HandleMapRegionsUpdateFail() {
  log("HandleMapRegionsUpdate failed");
  isRequestingMetaData_ = false;
}

void MapDownLoadAdapter::handle(const Events::Internal::UpdateMapRegion& update) {
  isRequestingMetaData_ = false;
  if (catalogue_.HasOnGoingMapDownloading()) return;
  Regions merged;
  for (const Region& offered : update.getUpdates().allRegions()) {
    Region region;
    region.copyFrom(offered);
    const auto known = findExactly(catalogue_.GetRegionCache(), region.getRegion().getRegionId());
    if (known && RegionCatalogue::stateOf(*known) == State::Downloaded)
      keepDownloaded(*known, region);
    merged.appendRegions(region);
  }
  catalogue_.replace(merged);
  catalogue_.UpdateLocalData();
  m_pendingRegions.reset();
}

// Unless the server forbids its version.
void MapDownLoadAdapter::keepDownloaded(const Region& known, Region& offered) {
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
