/*
 * Takes a tile's need for data to the proxies and hands label work to the render queue. Create and
 * Request only queue that need; Build drains the queue, RequestTile picks the kinds to load and
 * LoadData sends each to its proxy, pictures by way of RequestRasterImagery. Begin records every
 * request in requests_, and CancelRequest works through that record. Tiles that need new labels
 * wait as weak pointers in two further queues until RebuildLabels takes them.
 */
#include "renderer/loading/QzMapTileBuilder.h"

#include <cmath>

#include "foundation/log/TopicLog.h"
#include "renderer/builders/QzMapBillboardLabelBuilder.h"
#include "renderer/builders/QzMapFlatLabelBuilder.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/loading/QzMapAnnotationDataImpl.h"
#include "renderer/loading/QzMapLandmarkDataImpl.h"
#include "renderer/loading/QzMapRasterTileDataImpl.h"
#include "renderer/loading/QzMapTileRouteDataImpl.h"
#include "renderer/loading/QzMapTrafficDataImpl.h"
#include "renderer/loading/QzMapVectorDataImpl.h"
#include "renderer/models/QzMapLandmarkManager.h"
#include "renderer/routes/QzMapTileRouteProxy.h"

namespace {

using Raster = QzMapRasterTileData;

const Qz::Foundation::Topic topic("QzMapTileBuilder");

// From a tile's level to that of the pictures that are laid over terrain.
constexpr int drapedLevelOffset = -2;

int levelOffsetFor(double zoomBias) {
  return zoomBias == 0 ? -1 : QzMapTruncate<int>(std::floor(zoomBias + 0.5));
}

// Vector, route and annotation data fall to the default and load whatever the mask says. Aerial
// pictures with labels are not requested under any mask.
bool isShown(eTileDataType kind, ViewShowConfigMask mask) {
  switch (kind) {
    case eTileDataType_Traffic:
      return mask & (eShow_TrafficHighlight | eShow_TrafficIncidents);
    case eTileDataType_Landmark:
      return mask & eShow_Landmarks;
    case eTileDataType_Aerial:
      return mask & eShow_AerialPhotos;
    case eTileDataType_AerialWithLabels:
      return false;
    case eTileDataType_RasterRoad:
      return mask & eShow_RasterRoad;
    case eTileDataType_Terrain:
      return ShowTerrain(mask);
    case eTileDataType_QzRasterRoad:
      return mask & (eShow_QzRasterRoad | eShow_TerrainQzRasterRoad);
    default:
      return true;
  }
}

// A tile forgets the zoom that it asked for when its labels are cleared or replaced.
bool wantsFlatLabels(const QzMapTile& tile) {
  return tile.GetFlatLabelBuildData() && tile.GetRequestedTextZoomLevel() != QzMapTile::noTextZoom;
}

// The first tile of a queue that still lives and has the need; those before it are dropped.
template <class Need>
QzMapTilePtr nextTile(QzThreadSafeQueue<QzMapTileWeakPtr>& queue, Need hasNeed) {
  // The queue holds tiles weakly, so one may have died while it waited. std::invoke takes a plain
  // function or a member of the tile, and RebuildLabels passes one of each.
  while (const auto waiting = queue.pop()) {
    if (QzMapTilePtr tile = waiting->lock(); tile && std::invoke(hasNeed, *tile)) return tile;
  }
  return nullptr;
}

}  // namespace

// Members are initialised in the order of their declaration. services_ must stay declared after
// glyphServer_ and textureLoader_, since it copies these members once the parameters have been
// moved from.
QzMapTileBuilder::QzMapTileBuilder(Qz::Graphics::RenderInterfaceWeakPtr renderInterface,
                                   IQzMapProxyFactoryPtr proxyFactory,
                                   QzMapRenderPackageQueuePtr renderQueue,
                                   QzMapGlyphServerPtr glyphServer,
                                   QzMapTextureLoaderPtr textureLoader,
                                   const BoundingBoxDisplayConfig& boundingBoxes,
                                   double rasterZoomBias)
    : proxyFactory_(std::move(proxyFactory)),
      glyphServer_(std::move(glyphServer)),
      textureLoader_(std::move(textureLoader)),
      services_{std::move(renderInterface), std::move(renderQueue), glyphServer_, textureLoader_,
                std::make_shared<QzMapLandmarkManager>()},
      boundingBoxes_(boundingBoxes),
      rasterLevelOffset_(levelOffsetFor(rasterZoomBias)) {}

QzMapTilePtr QzMapTileBuilder::Create(const Qz::math::QuadCoord& coord, uint32_t baseTileSize,
                                      const QzMapConfPtr& conf,
                                      const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                                      const QzMapTileRouteProxyPtr& routeProxy,
                                      ViewShowConfigMask mask) {
  const QzMapTileId id(coord, baseTileSize);
  if (!id.GetZoom()) return nullptr;
  auto tile = std::make_shared<QzMapTile>(id, services_.renderInterface, conf, styles, routeProxy);
  Request(tile, mask);
  return tile;
}

void QzMapTileBuilder::Request(const QzMapTilePtr& tile, ViewShowConfigMask mask) {
  QZ_LOG(topic, Info) << "Requesting: " << tile->GetTileId();
  queue_.PushRequest(tile, mask);
}

bool QzMapTileBuilder::Build() {
  // The queue is locked only inside Pop, so the proxies are called without its lock, and entries
  // added meanwhile are handled in the same call.
  while (const auto entry = queue_.Pop()) {
    if (entry->isRequest) {
      RequestTile(entry->tile, entry->mask);
    } else {
      CancelRequest(entry->tile);
    }
  }
  return true;
}

template <class Request, class Proxy, class... Arguments>
std::shared_ptr<Request> QzMapTileBuilder::Begin(const QzMapTilePtr& tile, eTileDataType kind,
                                                 const std::shared_ptr<Proxy>& proxy,
                                                 Arguments... arguments) {
  auto request = std::make_shared<Request>(services_, tile, arguments...);
  std::vector<Sent>& sent = requests_[tile];
  // An expired request needs no cancelling; dropping it here keeps the list short when data is
  // asked for repeatedly.
  std::erase_if(sent, [](const Sent& earlier) { return earlier.request.expired(); });
  // The request is captured weakly, because a strong pointer would keep it alive here and it would
  // never expire. The proxy is held strongly, so it still exists when the cancellation runs.
  sent.push_back({request, [proxy, weak = std::weak_ptr(request)] {
                    if (const auto alive = weak.lock()) proxy->CancelRequest(alive);
                  }});
  // Set before the caller passes the request to the proxy, so that an answer given at once is not
  // overwritten with eRequested.
  tile->SetTileDataState(kind, QzMapTile::eRequested);
  return request;
}

// Without a proxy nothing is recorded and the state stays as it was, so a later request can try
// this kind again.
template <class Request, class Proxy, class... Arguments>
void QzMapTileBuilder::Send(const QzMapTilePtr& tile, eTileDataType kind,
                            const std::shared_ptr<Proxy>& proxy, Arguments... arguments) {
  if (proxy) proxy->RequestTile(Begin<Request>(tile, kind, proxy, arguments...));
}

void QzMapTileBuilder::RequestTile(const QzMapTilePtr& tile, ViewShowConfigMask mask) {
  for (int32_t i = 0; i < eTileDataTypeEnd; ++i) {
    const auto kind = eTileDataType(i);
    if (isShown(kind, mask) && QzMapTile::DataRequiresLoad(tile->GetTileDataState(kind)))
      LoadData(tile, kind, mask);
  }
  if (tile->BillboardLabelsNeedBuild()) billboardLabelQueue_.push(tile);
}

// Vector requests get the whole mask, traffic and annotation only its low-detail flag. The route
// proxy comes from the tile, not from the factory. Aerial and eRasterRoad pictures are draped when
// terrain is shown.
void QzMapTileBuilder::LoadData(const QzMapTilePtr& tile, eTileDataType kind,
                                ViewShowConfigMask mask) {
  const bool lowDetail = mask & eShow_LowDetail;
  switch (kind) {
    case eTileDataType_Vector:
      return Send<QzMapVectorDataImpl>(tile, kind, proxyFactory_->GetVectorDataProxy(), mask);
    case eTileDataType_Traffic:
      return Send<QzMapTrafficDataImpl>(tile, kind, proxyFactory_->GetTrafficProxy(), lowDetail);
    case eTileDataType_Route:
      return Send<QzMapTileRouteDataImpl>(tile, kind, tile->TileRouteProxy());
    case eTileDataType_Annotation:
      return Send<QzMapAnnotationDataImpl>(tile, kind, proxyFactory_->GetAnnotationProxy(),
                                           lowDetail);
    case eTileDataType_Landmark:
      return Send<QzMapLandmarkDataImpl>(tile, kind, proxyFactory_->GetLandmarkProxy());
    case eTileDataType_Aerial:
      return RequestRasterImagery(tile, Raster::eAerial, ShowTerrain(mask));
    case eTileDataType_RasterRoad:
      return RequestRasterImagery(tile, Raster::eRasterRoad, ShowTerrain(mask));
    case eTileDataType_Terrain:
      return RequestRasterImagery(tile, Raster::eHeightmap, false);
    case eTileDataType_QzRasterRoad:
      return RequestRasterImagery(tile, Raster::eQzRasterRoad, false);
    default:
      return;
  }
}

// Calls Begin directly instead of Send because this proxy also takes a level offset. For a tile of
// level 12, draped pictures come from level 10 and, with a zero bias, the others from level 11.
void QzMapTileBuilder::RequestRasterImagery(const QzMapTilePtr& tile,
                                            Raster::eProviderType provider, bool draped) {
  const auto proxy = proxyFactory_->GetRasterTileProxy();
  if (!proxy) return;
  proxy->RequestTile(
      Begin<QzMapRasterTileDataImpl>(tile, QzMapTile::DataTypeOf(provider), proxy, provider),
      draped ? drapedLevelOffset : rasterLevelOffset_);
}

void QzMapTileBuilder::CancelRequest(const QzMapTilePtr& tile) {
  // Extracting the record also removes it, so a second cancellation does not repeat these calls. A
  // tile without a record gives an empty list.
  for (const Sent& sent : requests_.extract(tile).value_or(std::vector<Sent>())) sent.cancel();
  // Segment textures load through the texture loader, so they are cancelled there, apart from the
  // requests at the proxies.
  for (int32_t provider = 0; provider < Raster::eProviderTypeCount; ++provider) {
    const auto pictures = tile->GetRasterTileRenderData(Raster::eProviderType(provider));
    if (!pictures) continue;
    for (const QzMapRasterSegment& segment : pictures->GetSegments())
      textureLoader_->CancelAsyncLoad(segment.m_texture);
  }
  tile->CancelAllPendingData();
}

// Both queues get a turn in each call, so a long line of flat labels cannot hold up the
// billboards.
void QzMapTileBuilder::RebuildLabels() {
  if (const auto tile = nextTile(flatLabelQueue_, wantsFlatLabels)) {
    services_.renderQueue->push(std::make_shared<QzMapFlatLabelBuilder>(
        services_.renderInterface, tile, glyphServer_, tile->GetFlatLabelBuildData(),
        boundingBoxes_, tile->StyleParamsFactory()));
    QZ_LOG(topic, Info) << "Rebuilding flat labels";
  }
  if (const auto tile = nextTile(billboardLabelQueue_, &QzMapTile::BillboardLabelsNeedBuild)) {
    services_.renderQueue->push(std::make_shared<QzMapBillboardLabelBuilder>(
        services_.renderInterface, tile, glyphServer_, tile->GetBillboardLabelBuildData(),
        tile->StyleParamsFactory()));
    QZ_LOG(topic, Info) << "Rebuilding billboard labels";
  }
}
