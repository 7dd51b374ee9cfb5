#pragma once

#include <memory>
#include <utility>

#include "renderer/packages/QzMapRenderPackage.h"
#include "renderer/tiles/QzMapTile.h"

class QzMapGlyphServer;
class QzMapLandmarkManager;
class QzMapTextureLoader;

// What the requests of an engine's tiles work with. Proxies hold requests for as long as they like,
// so whatever leads back to a proxy is held weakly.
struct QzMapTileServices {
  Qz::Graphics::RenderInterfaceWeakPtr renderInterface;
  QzMapRenderPackageQueuePtr renderQueue;
  std::weak_ptr<QzMapGlyphServer> glyphServer;
  std::weak_ptr<QzMapTextureLoader> textureLoader;
  std::shared_ptr<QzMapLandmarkManager> landmarkManager;
};

// What all requests of a tile share. None keeps its tile alive: an answer for one that has gone
// changes nothing.
template <class Interface>
class QzMapTileRequest : public Interface {
 public:
  template <class... Arguments>
  QzMapTileRequest(QzMapTileServices services, const QzMapTilePtr& tile, Arguments... arguments)
      : Interface(arguments...),
        services_(std::move(services)),
        tile_(tile),
        tileId_(tile->GetTileId()),
        origin_(tile->GetOrigin()),
        conf_(tile->PresentationConfig()),
        styles_(tile->StyleParamsFactory()) {}

  QzMapTileId GetTileId() const override { return tileId_; }

 protected:
  // Builds a package, on this thread, and sends it on its way.
  template <class Builder, class... Arguments>
  void Queue(const QzMapTilePtr& tile, Arguments&&... arguments) const {
    services_.renderQueue->push(std::make_shared<Builder>(services_.renderInterface, tile,
                                                          std::forward<Arguments>(arguments)...));
  }

  const QzMapTileServices services_;
  const QzMapTileWeakPtr tile_;
  const QzMapTileId tileId_;
  const Qz::math::Point3d origin_;
  const std::shared_ptr<QzMapConf> conf_;
  const std::shared_ptr<QzMapStyleParamsFactory> styles_;
};
