#pragma once

#include <optional>
#include <string>

#include "messages/internal/MapDownload.h"

namespace Qz::DownLoad {

// Fills region records from their metadata documents, which are JSON objects of texts.
class MapRegionInfoRequester {
 public:
  using Region = Events::Internal::DownloadableMapRegion;
  using Regions = Events::Internal::DownloadableMapRegions;

  // The version takes the place of the braces in each record's `MetaDataUrl`.
  explicit MapRegionInfoRequester(std::string formatVersion)
      : formatVersion_(std::move(formatVersion)) {}

  // Fetches one document after the other, on the caller's thread; nothing when one of them fails.
  // The records that it gives are those of regions that were never started.
  std::optional<Regions> UpdateMapRegions(const Regions& regions) const;

  static bool ParseMapRegionMetaData(const std::string& document, Region& region);

 private:
  bool UpdateMapRegion(Region& region) const;

  const std::string formatVersion_;
};

}  // namespace Qz::DownLoad
