#pragma once

#include <optional>
#include <string>

#include "messages/internal/MapDownload.h"

namespace Qz::DownLoad {

// The regions that can be downloaded and how far each has come, kept in
// "<root>/common/parameters.bin". For one thread at a time.
class RegionCatalogue {
 public:
  using Region = Events::Internal::DownloadableMapRegion;
  using Regions = Events::Internal::DownloadableMapRegions;

  enum class State { NeverStarted, Scheduled, Paused, Downloaded };
  static State StateOf(const Region& region);
  static void SetState(Region& region, State state);
  // Ends an upgrade that has not replaced the map.
  static void KeepMap(Region& region);

  void SetRoot(const std::string& rootPath) { m_rootPath = rootPath; }

  // Read from the file if there is none in memory; null if there is none at all.
  const Regions* GetRegionCache();
  // A view that changes the catalogue, until that is replaced or stored. Case doesn't matter.
  std::optional<Region> GetMapRegionByRegionId(const std::string& regionId);
  // Paused ones count too.
  bool HasOnGoingMapDownloading();
  // Whether another region has the folders that all share.
  bool IsHeldByOtherThan(const std::string& regionId);

  void Replace(const Regions& regions);
  // A catalogue that was made while the storage was away yields to the stored one once it is back.
  bool UpdateLocalData();

 private:
  std::string Path() const;
  std::optional<Regions> ReadFile() const;

  std::string m_rootPath;
  std::optional<Regions> m_Regions;
  bool m_bReconcileStoredCatalogue = false;
};

}  // namespace Qz::DownLoad
