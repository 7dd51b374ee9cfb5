#include "download/regions/RegionCatalogue.h"

#include "download/files/Folders.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;

// Three spellings, as the log's readers know them.
constexpr Common::TaggedLog log{"MapDownloadAdapter"}, readingLog{"MapDwonloadAdapter"},
    replacingLog{"MapDownLoadAdapter"};

}  // namespace

RegionCatalogue::State RegionCatalogue::StateOf(const Region& region) {
  const auto shown = region.getRegion();
  if (shown.getFullyDownloaded()) return State::Downloaded;
  if (shown.getCurrentlyScheduledForDownload()) return State::Scheduled;
  return shown.hasFullyDownloaded() ? State::Paused : State::NeverStarted;
}

void RegionCatalogue::SetState(Region& region, State state) {
  auto shown = region.mutableRegion();
  shown.setCurrentlyScheduledForDownload(state == State::Scheduled);
  shown.setFullyDownloaded(state == State::Downloaded);
  shown.setUpgradeAvailable(false);
  if (state == State::NeverStarted) shown.clearFullyDownloaded().setPercentDownloaded(0);
  if (state == State::Downloaded) region.setDownloadedDataVersion(region.getDataVersion());
}

void RegionCatalogue::KeepMap(Region& region) {
  const std::string installed = region.getDownloadedDataVersion();
  SetState(region, State::Downloaded);
  region.setDownloadedDataVersion(installed);
  region.mutableRegion().setPercentDownloaded(1).setUpgradeAvailable(true);
}

std::string RegionCatalogue::Path() const { return joinPath(m_rootPath, "common/parameters.bin"); }

// A damaged file counts as none, so that the catalogue is asked for again.
std::optional<RegionCatalogue::Regions> RegionCatalogue::ReadFile() const {
  Regions regions;
  const std::string bytes = Util::ReadFileFromPath(Path());
  if (bytes.empty() || !regions.parseFromString(bytes)) return std::nullopt;
  return regions;
}

const RegionCatalogue::Regions* RegionCatalogue::GetRegionCache() {
  if (!m_Regions) {
    readingLog("m_Regions is null, read from local file!");
    m_Regions = ReadFile();
    readingLog(m_Regions ? "Got region info from local file!" : "parameters file is empty!");
  }
  return m_Regions ? &*m_Regions : nullptr;
}

std::optional<RegionCatalogue::Region> RegionCatalogue::GetMapRegionByRegionId(
    const std::string& regionId) {
  if (!GetRegionCache()) return std::nullopt;
  for (unsigned index = 0; const Region& region : m_Regions->allRegions()) {
    if (region.hasRegion() && Util::Equal(region.getRegion().getRegionId(), regionId))
      return m_Regions->mutableRegions(index);
    ++index;
  }
  return std::nullopt;
}

bool RegionCatalogue::HasOnGoingMapDownloading() {
  if (!GetRegionCache()) return false;
  for (const Region& region : m_Regions->allRegions())
    if (StateOf(region) == State::Scheduled || StateOf(region) == State::Paused) return true;
  return false;
}

bool RegionCatalogue::IsHeldByOtherThan(const std::string& regionId) {
  if (!GetRegionCache()) return false;
  for (const Region& region : m_Regions->allRegions())
    if (StateOf(region) != State::NeverStarted &&
        !Util::Equal(region.getRegion().getRegionId(), regionId))
      return true;
  return false;
}

void RegionCatalogue::Replace(const Regions& regions) {
  if (!GetRegionCache()) {
    replacingLog("m_Regions is null, use the ones from server directly!");
    m_bReconcileStoredCatalogue = true;
  }
  m_Regions = regions;
}

bool RegionCatalogue::UpdateLocalData() {
  if (!m_Regions) return false;
  makeFolder(joinPath(m_rootPath, "common"));
  if (m_bReconcileStoredCatalogue) {
    if (Foundation::SimpleFileSystem::GetFreeDiskSpace(m_rootPath) == 0) {
      log("map data path not ready to write file!");
      return false;
    }
    m_bReconcileStoredCatalogue = false;
    if (const auto stored = ReadFile()) {
      log("local file exists, do not update file in case old status missing!" + Path());
      log("there is local region, use local one!");
      m_Regions = stored;
      return false;
    }
  }
  std::string bytes;
  return m_Regions->serializeToString(&bytes) && Util::ReplaceFileAtPath(Path(), bytes);
}

}  // namespace Qz::DownLoad
