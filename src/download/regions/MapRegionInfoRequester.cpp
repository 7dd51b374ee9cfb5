#include "download/regions/MapRegionInfoRequester.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cstdlib>

#include "download/files/DownloadTypes.h"
#include "foundation/util/TaggedLog.h"
#include "http/HttpHeaders.h"
#include "http/QzUrl.h"

namespace Qz::DownLoad {
namespace {

constexpr size_t largestDocument = 1 << 20;

constexpr Common::TaggedLog metaDataLog{"MapRegionInfoRequester"};

// For `return fail(...)`.
bool fail(const std::string& message) {
  metaDataLog(message);
  return false;
}

std::string textOf(const cJSON* value) { return cJSON_IsString(value) ? value->valuestring : ""; }

}  // namespace

std::optional<MapRegionInfoRequester::Regions> MapRegionInfoRequester::UpdateMapRegions(
    const Regions& regions) const {
  Regions updated;
  for (const Region& known : regions.allRegions()) {
    Region region;
    region.copyFrom(known);
    if (!UpdateMapRegion(region)) {
      fail("failed to retrive meta data of map region");
      return std::nullopt;
    }
    updated.appendRegions(region);
  }
  return updated;
}

bool MapRegionInfoRequester::UpdateMapRegion(Region& region) const {
  std::string url = region.getMetaDataUrl();
  const size_t open = url.find('{'), close = url.find('}');
  if (open == url.npos || close == url.npos)
    return fail("meta data url is unexpected : " + Url::urlForLog(url));
  url.replace(open, close < open ? url.npos : close - open + 1, formatVersion_);
  metaDataLog("meta data url is ", Url::urlForLog(url));

  std::vector<char> body;
  std::vector<std::string> headers;
  if (QzUrl().Get(url, body, headers, QzUrl::unconditionally, {}, largestDocument) != QzUrl::OK)
    return fail("network error while requesting meta data , url is : " + Url::urlForLog(url));
  return ParseMapRegionMetaData({body.begin(), body.end()}, region);
}

bool MapRegionInfoRequester::ParseMapRegionMetaData(const std::string& document, Region& region) {
  metaDataLog("meta data is : ", document);
  const std::unique_ptr<cJSON, void (*)(cJSON*)> json(cJSON_Parse(document.c_str()), cJSON_Delete);
  if (!json) return fail("not able to parse map region map data");
  const auto member = [&](const char* key) { return cJSON_GetObjectItem(json.get(), key); };
  const auto GetJsonStringValue = [&](const char* key) { return textOf(member(key)); };

  const int64_t kibibytes = std::strtoll(GetJsonStringValue("data_size").c_str(), nullptr, 10);
  DerUvo::Events::DownloadableMapRegion shown;
  if (region.hasRegion()) shown.setRegionId(region.getRegion().getRegionId());
  shown.setRegionSizeInBytes(std::clamp<int64_t>(kibibytes, 0, largestFile) * 1024);
  shown.setRegionDisplayName(GetJsonStringValue("region") + "@" +
                             GetJsonStringValue("region_content"));
  shown.setCurrentlyScheduledForDownload(false).setPercentDownloaded(0).setUpgradeAvailable(false);
  region.setRegion(shown);

  region.clearForceUpgradeVersions();
  if (const cJSON* versions = member("force_delete_versions"); cJSON_IsArray(versions))
    for (const cJSON* version = versions->child; version; version = version->next)
      if (!textOf(version).empty()) region.appendForceUpgradeVersions(textOf(version));
  region.setMapDataUrl(GetJsonStringValue("prefix_url"));
  region.setDataVersion(GetJsonStringValue("version"));
  region.setDataFormatVersion(GetJsonStringValue("data_format_version"));
  region.setDataReleaseVersion(GetJsonStringValue("data_release_version"));
  region.setMetaDataFile(GetJsonStringValue("metadata_file"));
  return true;
}

}  // namespace Qz::DownLoad
