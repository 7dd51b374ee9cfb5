#pragma once

#include <span>

#include "renderer/config/QzMapCRC.h"
#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/routes/QzMapTileRouteProxy.h"
#include "renderer/tiles/QzMapRenderSet.h"

class QzMapStyleParamsFactory;

// Draws roads, routes and traffic: strips whose width the program applies, so that it follows the
// zoom without new vertices. A draw group is drawn in all tiles before the next begins, which puts
// every outline under every fill.
class QzMapEdgeRenderer {
 public:
  using DrawGroups = std::span<const QzMapCRC>;

  explicit QzMapEdgeRenderer(const QzMapDrawTools& tools)
      : tools_(tools),
        textures_(tools.textureLoader, Qz::Graphics::eColorFormat_LuminanceAlpha,
                  Qz::Graphics::eSamplerAddressMode_Wrap) {}

  // The groups before the one named "traffic".
  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera, DrawGroups groups,
              const QzMapStyleParamsFactory& styles);
  // Each route whole, before the next.
  void RenderRoutes(const QzMapRenderSet& tiles, const QzMapCamera& camera, DrawGroups groups,
                    const QzMapTileRouteProxy::RouteOrder& order,
                    const QzMapStyleParamsFactory& styles);
  // The colour is that of the level "debug_unknown".
  void RenderTraffic(const QzMapRenderSet& tiles, const QzMapCamera& camera, QzMapColor debugColor,
                     const QzMapStyleParamsFactory& styles);

 private:
  const QzMapDrawTools& tools_;
  QzMapTextureCache textures_;
};
