#pragma once

#include <cstdint>
#include <memory>

#include "geometry/QuadCoord.h"
#include "gl/RenderInterface.h"
#include "renderer/config/ViewShowConfig.h"
#include "renderer/packages/QzMapRenderPackage.h"
#include "renderer/proxies/IQzMapProxies.h"

class QzMapGlyphServer;
class QzMapStyleParamsFactory;
class QzMapTextureLoader;
class QzMapTile;
class QzMapTileBuilder;
class QzMapTileRouteProxy;
struct BoundingBoxDisplayConfig;

// The handle through which tiles are made and their data is asked for. Copies share one builder.
// Build is for the build thread, the rest for the drawing thread.
class QzMapTileFactory {
 public:
  QzMapTileFactory(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                   IQzMapProxyFactoryPtr proxyFactory, QzMapRenderPackageQueuePtr renderQueue,
                   std::shared_ptr<QzMapGlyphServer> glyphServer,
                   std::shared_ptr<QzMapTextureLoader> textureLoader, uint32_t tileSize,
                   double rasterZoomBias, const BoundingBoxDisplayConfig& boundingBoxes);

  // Makes a tile and asks for its data; null for a level beyond the finest.
  std::shared_ptr<QzMapTile> Create(const Qz::math::QuadCoord& coord,
                                    const std::shared_ptr<QzMapConf>& conf,
                                    const std::shared_ptr<QzMapStyleParamsFactory>& styles,
                                    const std::shared_ptr<QzMapTileRouteProxy>& routeProxy,
                                    ViewShowConfigMask mask) const;
  // Asks for what the tile lacks.
  void Refurbish(const std::shared_ptr<QzMapTile>& tile, ViewShowConfigMask mask) const;
  // Cancels what was asked for.
  void Return(const std::shared_ptr<QzMapTile>& tile) const;

  void RequestTextBuild(const std::shared_ptr<QzMapTile>& tile) const;
  // Once a frame: lays out the labels of one waiting tile.
  void BuildText() const;
  // Hands the requests and cancellations that wait to the proxies.
  bool Build() const;

 private:
  std::shared_ptr<QzMapTileBuilder> builder_;
  uint32_t tileSize_;
};
