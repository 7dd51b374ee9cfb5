/*
 * Passes each call on to one shared QzMapTileBuilder and adds the tile size when a tile is made.
 * Create, Refurbish and Return only queue work, which Build later carries out; RequestTextBuild
 * likewise leaves a tile waiting for BuildText.
 */
#include "renderer/loading/QzMapTileFactory.h"

#include "renderer/loading/QzMapTileBuilder.h"

QzMapTileFactory::QzMapTileFactory(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                                   IQzMapProxyFactoryPtr proxyFactory,
                                   QzMapRenderPackageQueuePtr renderQueue,
                                   std::shared_ptr<QzMapGlyphServer> glyphServer,
                                   std::shared_ptr<QzMapTextureLoader> textureLoader,
                                   uint32_t tileSize, double rasterZoomBias,
                                   const BoundingBoxDisplayConfig& boundingBoxes)
    : builder_(std::make_shared<QzMapTileBuilder>(
          renderInterface, std::move(proxyFactory), std::move(renderQueue), std::move(glyphServer),
          std::move(textureLoader), boundingBoxes, rasterZoomBias)),
      tileSize_(tileSize) {}

// The method can be const although it changes the builder's queue, because the constness covers
// the pointer and not the builder. The same holds for the methods below.
QzMapTilePtr QzMapTileFactory::Create(const Qz::math::QuadCoord& coord,
                                      const std::shared_ptr<QzMapConf>& conf,
                                      const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                                      const std::shared_ptr<QzMapTileRouteProxy>& routeProxy,
                                      ViewShowConfigMask mask) const {
  return builder_->Create(coord, tileSize_, conf, styles, routeProxy, mask);
}

void QzMapTileFactory::Refurbish(const QzMapTilePtr& tile, ViewShowConfigMask mask) const {
  builder_->Request(tile, mask);
}

// The tile itself stays with its owners. A Refurbish that comes before Build has taken the
// cancellation withdraws it again.
void QzMapTileFactory::Return(const QzMapTilePtr& tile) const { builder_->Cancel(tile); }

void QzMapTileFactory::RequestTextBuild(const QzMapTilePtr& tile) const {
  builder_->RequestTextBuild(tile);
}

void QzMapTileFactory::BuildText() const { builder_->RebuildLabels(); }

bool QzMapTileFactory::Build() const { return builder_->Build(); }
