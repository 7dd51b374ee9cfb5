#include "providers/raster/QzGenericRasterTileProxy.h"

#include "foundation/log/TopicLog.h"
#include "providers/raster/QzBingTileProvider.h"
#include "providers/resources/ServerSettings.h"

namespace {

const Qz::Foundation::Topic proxyTopic("QzTileProvider #raster");

std::unique_ptr<QzTileProvider> ChooseProvider(QzMapRasterTileData::eProviderType type) {
  using namespace Qz::Maps::ServerSettings;
  QZ_LOG(proxyTopic, Info) << "Choosing provider " << QzMapRasterTileData::toString(type);
  switch (type) {
    case QzMapRasterTileData::eAerial:
    case QzMapRasterTileData::eAerialWithLabels:
    case QzMapRasterTileData::eRasterRoad:
      return std::make_unique<QzBingTileProvider>(type, read(imageryAddress), read(imageryKey));
    case QzMapRasterTileData::eHeightmap:
      return std::make_unique<QzHeightmapTileProvider>(read(heightmaps));
    case QzMapRasterTileData::eQzRasterRoad:
      return std::make_unique<QzTerrainTextureTileProviderEx>(read(rasterRoads));
    default:
      return std::make_unique<NullTileProvider>();
  }
}

class QzMapBingTileData : public QzMapResourceData {
 public:
  QzMapBingTileData(std::string url, std::shared_ptr<QzMapRasterTileData> tile)
      : QzMapResourceData(std::move(url)), tile_(std::move(tile)) {}

  void SetRequestResult(eQzMapRequestResult result) override {
    const QzMapResource image = GetResource();
    if (result == eQzMapRequestResult_Complete)
      tile_->AddTexture(GetResourceName(), image.data, image.size);
    tile_->SetRequestResult(result);
    QzMapResourceData::SetRequestResult(result);
  }

 private:
  const std::shared_ptr<QzMapRasterTileData> tile_;
};

}  // namespace

QzGenericRasterTileProxy::QzGenericRasterTileProxy(IQzMapResourceProxyPtr resources)
    : resources_(std::move(resources)) {
  GetTileProvider(QzMapRasterTileData::eAerial);
}

QzTileProvider& QzGenericRasterTileProxy::GetTileProvider(QzMapRasterTileData::eProviderType type) {
  const std::lock_guard lock(mutex_);
  auto& provider = providers_[type];
  if (!provider) provider = ChooseProvider(type);
  return *provider;
}

void QzGenericRasterTileProxy::RequestTile(const std::shared_ptr<QzMapRasterTileData>& tile,
                                           int bias) {
  if (!tile || !resources_) return;
  GetTileProvider(tile->GetProviderType()).GetTilesFor(*tile, bias);
  std::string url;
  for (int index = 0; tile->GetTileURL(url, index); ++index) {
    const auto image = std::make_shared<QzMapBingTileData>(url, tile);
    resources_->RequestResource(image, 0);
    const std::lock_guard lock(mutex_);
    pending_.insert({tile.get(), index}, image);
  }
}

void QzGenericRasterTileProxy::CancelRequest(const std::shared_ptr<QzMapRasterTileData>& tile) {
  if (!tile || !resources_) return;
  std::string url;
  for (int index = 0; tile->GetTileURL(url, index); ++index) {
    std::unique_lock lock(mutex_);
    const auto image = pending_.find({tile.get(), index});
    lock.unlock();
    if (image) resources_->CancelRequest(image);
  }
}

bool QzGenericRasterTileProxy::SetTerrainGridResolution(eTerrainGridResolution resolution) {
  return static_cast<QzHeightmapTileProvider&>(GetTileProvider(QzMapRasterTileData::eHeightmap))
      .SetHeightmapResolution(resolution);
}
