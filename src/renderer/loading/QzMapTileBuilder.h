#pragma once

#include <functional>
#include <vector>

#include "renderer/loading/QzMapTileBuilderQueue.h"
#include "renderer/loading/QzMapTileRequest.h"
#include "renderer/loading/QzPruningMap.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"
#include "renderer/proxies/IQzMapProxies.h"

// Turns the need for a tile into requests at the proxies, and the end of that need into their
// cancellation. Build is for the build thread, the rest for the drawing thread.
class QzMapTileBuilder {
 public:
  QzMapTileBuilder(Qz::Graphics::RenderInterfaceWeakPtr renderInterface,
                   IQzMapProxyFactoryPtr proxyFactory, QzMapRenderPackageQueuePtr renderQueue,
                   std::shared_ptr<QzMapGlyphServer> glyphServer,
                   std::shared_ptr<QzMapTextureLoader> textureLoader,
                   const BoundingBoxDisplayConfig& boundingBoxes, double rasterZoomBias);

  // Null for a level beyond the finest.
  QzMapTilePtr Create(const Qz::math::QuadCoord& coord, uint32_t baseTileSize,
                      const std::shared_ptr<QzMapConf>& conf,
                      const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                      const std::shared_ptr<QzMapTileRouteProxy>& routeProxy,
                      ViewShowConfigMask mask);
  // For each kind of data that the tile lacks, that the mask shows and that has a source.
  void Request(const QzMapTilePtr& tile, ViewShowConfigMask mask);
  void Cancel(const QzMapTilePtr& tile) { queue_.PushCancel(tile); }
  // Carries out the requests and cancellations that wait.
  bool Build();

  void RequestTextBuild(const QzMapTilePtr& tile) { flatLabelQueue_.push(tile); }
  // Makes at most one package of flat labels and one of billboards.
  void RebuildLabels();

 private:
  // A request that a proxy may still hold. A kind of data that is asked for again has several.
  struct Sent {
    std::weak_ptr<void> request;
    std::function<void()> cancel;
  };

  void RequestTile(const QzMapTilePtr& tile, ViewShowConfigMask mask);
  void LoadData(const QzMapTilePtr& tile, eTileDataType kind, ViewShowConfigMask mask);
  void RequestRasterImagery(const QzMapTilePtr& tile, QzMapRasterTileData::eProviderType provider,
                            bool draped);
  // Makes a request and records it as under way; the caller hands it to the proxy.
  template <class Request, class Proxy, class... Arguments>
  std::shared_ptr<Request> Begin(const QzMapTilePtr& tile, eTileDataType kind,
                                 const std::shared_ptr<Proxy>& proxy, Arguments... arguments);
  template <class Request, class Proxy, class... Arguments>
  void Send(const QzMapTilePtr& tile, eTileDataType kind, const std::shared_ptr<Proxy>& proxy,
            Arguments... arguments);
  void CancelRequest(const QzMapTilePtr& tile);

  const IQzMapProxyFactoryPtr proxyFactory_;
  const std::shared_ptr<QzMapGlyphServer> glyphServer_;
  const std::shared_ptr<QzMapTextureLoader> textureLoader_;
  const QzMapTileServices services_;
  const BoundingBoxDisplayConfig boundingBoxes_;
  const int rasterLevelOffset_;

  QzMapTileBuilderQueue queue_;
  QzThreadSafeQueue<QzMapTileWeakPtr> flatLabelQueue_;
  QzThreadSafeQueue<QzMapTileWeakPtr> billboardLabelQueue_;
  QzPruningMap<QzMapTile, std::vector<Sent>> requests_;  // the build thread's
};
