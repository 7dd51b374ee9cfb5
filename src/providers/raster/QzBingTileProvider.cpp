#include "providers/raster/QzBingTileProvider.h"

#include <cjson/cJSON.h>

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"
#include "providers/raster/ImageryGrid.h"

namespace {

const Qz::Foundation::Topic topic("QzBingTileProvider #raster");

constexpr int levelOfZoom0 = 19;
constexpr int lowestBias = -2;

const char* ImagerySet(QzMapRasterTileData::eProviderType type) {
  return type == QzMapRasterTileData::eAerial             ? "Aerial"
         : type == QzMapRasterTileData::eAerialWithLabels ? "AerialWithLabels"
                                                          : "Road";
}

const cJSON* firstOf(const cJSON* object, const char* array) {
  return cJSON_GetArrayItem(cJSON_GetObjectItem(object, array), 0);
}

bool replace(std::string& text, std::string_view placeholder, const std::string& value) {
  const size_t at = text.find(placeholder);
  if (at != text.npos) text.replace(at, placeholder.size(), value);
  return at != text.npos;
}

struct Service {
  // What makes no sense keeps its default.
  void Read(const cJSON* resource) {
    const auto number = [&](const char* key, int lowest, int highest, int& value) {
      const cJSON* item = cJSON_GetObjectItem(resource, key);
      if (cJSON_IsNumber(item) && item->valueint >= lowest && item->valueint <= highest)
        value = item->valueint;
    };
    number("imageWidth", 64, 4096, imageWidth);
    number("imageHeight", 64, 4096, imageHeight);
    number("zoomMin", 1, ImageryGrid::deepestLevel, zoomMin);
    number("zoomMax", 1, ImageryGrid::deepestLevel, zoomMax);
    // A name without a scheme would be read as a file of the device.
    const char* url = cJSON_GetStringValue(cJSON_GetObjectItem(resource, "imageUrl"));
    if (url && std::string_view(url).find("://") != std::string_view::npos) urlTemplate = url;

    std::vector<std::string> names;
    if (const cJSON* list = cJSON_GetObjectItem(resource, "imageUrlSubdomains");
        cJSON_IsArray(list))
      for (const cJSON* name = list->child; name; name = name->next)
        if (cJSON_IsString(name)) names.emplace_back(name->valuestring);
    if (!names.empty()) subdomains = std::move(names);
  }

  std::optional<std::string> UrlForQuadkey(const std::string& quadkey) const {
    std::string url = urlTemplate;
    replace(url, "{token}", "");
    replace(url, "{culture}", "en-us");
    const std::string& subdomain = subdomains[(quadkey.back() - '0') % subdomains.size()];
    if (replace(url, "{quadkey}", quadkey) && replace(url, "{subdomain}", subdomain)) return url;
    return std::nullopt;
  }

  std::string urlTemplate;
  std::vector<std::string> subdomains = {"t0", "t1", "t2", "t3"};
  int imageWidth = 256, imageHeight = 256;
  int zoomMin = 1, zoomMax = 19;
};

}  // namespace

class QzBingTileProvider::Metadata : public QzMapResourceData {
 public:
  using QzMapResourceData::QzMapResourceData;

  // Null until it has come.
  const Service* GetService() const { return isReady_ ? &service_ : nullptr; }
  // Whether it is to be asked for again. The next call says no until that has failed too.
  bool TakeFailure() { return hasFailed_.exchange(false); }

  void SetRequestResult(eQzMapRequestResult result) override {
    const std::string text(GetResource().View());
    const std::unique_ptr<cJSON, void (*)(cJSON*)> json(cJSON_Parse(text.c_str()), cJSON_Delete);
    if (const cJSON* resource = firstOf(firstOf(json.get(), "resourceSets"), "resources")) {
      service_.Read(resource);
      isReady_ = true;
      QZ_LOG(topic, Info) << "Bing URL pattern: " << Qz::Url::urlForLog(service_.urlTemplate);
    }
    hasFailed_ = !isReady_ && result != eQzMapRequestResult_NotFound;
    QzMapResourceData::SetRequestResult(result);
  }

 private:
  Service service_;
  std::atomic<bool> isReady_ = false, hasFailed_ = false;
};

QzBingTileProvider::QzBingTileProvider(QzMapRasterTileData::eProviderType type,
                                       const std::string& address, const std::string& accessKey)
    : type_(type) {
  if (address.empty()) return;
  metadata_ = std::make_shared<Metadata>(
      Qz::Common::Util::ConcatenateUrlPath(address, "REST/v1/Imagery/Metadata/") +
      ImagerySet(type) + "?key=" + accessKey);
  loader_.emplace(1).Push(metadata_, 0);
}

void QzBingTileProvider::GetTilesFor(QzMapRasterTileData& tile, int bias) {
  const int zoom = tile.GetTileZoomLevel();
  QZ_LOG(topic, Verbose) << "Getting tiles for " << QzMapRasterTileData::toString(type_)
                         << " at zoom:" << zoom << " with bias:" << bias;
  if (!metadata_) return tile.SetRequestResult(eQzMapRequestResult_NotFound);
  const Service* service = metadata_->GetService();
  if (!service) {
    if (metadata_->TakeFailure()) loader_->Push(metadata_, 0);
    return tile.SetRequestResult(eQzMapRequestResult_Fail);
  }
  bias = std::max(bias, lowestBias);
  const ImageryGrid grid{levelOfZoom0 - zoom + bias, service->imageWidth, service->imageHeight};
  if (grid.level < service->zoomMin || grid.level > service->zoomMax)
    return tile.SetRequestResult(eQzMapRequestResult_NotFound);

  ImageryGrid::Place northWest{}, southEast{};
  tile.GetTileBounds(northWest.latitude, southEast.longitude, southEast.latitude,
                     northWest.longitude);
  // A pixel inwards, so that images which only touch the tile stay out.
  const auto corner = [&](ImageryGrid::Place place, int inwards) {
    const auto [x, y] = grid.LatLonToPixelXY(place);
    return grid.PixelXYToTileXY({x + inwards, y + inwards});
  };
  const ImageryGrid::Xy first = corner(northWest, 1), last = corner(southEast, -1);
  for (int64_t y = first.y; y <= last.y; ++y) {
    for (int64_t x = first.x; x <= last.x; ++x) {
      const auto url = service->UrlForQuadkey(grid.TileXYToQuadkey({x, y}));
      if (!url) return tile.SetRequestResult(eQzMapRequestResult_NotFound);
      const auto [north, west] = grid.NorthWestOf({x, y});
      const auto [south, east] = grid.SouthEastOf({x, y});
      tile.AddRasterTile(*url, north, east, south, west);
    }
  }
  // A request that wants only the names, as the preloader's does, has no image to end it.
  if (std::string url; !tile.GetTileURL(url, 0))
    tile.SetRequestResult(eQzMapRequestResult_Complete);
  QZ_LOG(topic, Verbose) << "Successful fetch for " << QzMapRasterTileData::toString(type_)
                         << " at zoom:" << zoom << " with bias:" << bias;
}
