#pragma once

#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/proxies/QzMapRasterTileData.h"
#include "renderer/tiles/QzMapRenderSet.h"

class QzMapStyleParamsFactory;

// The renderers of what lies flat on the tiles, apart from lines and labels.

// Areas, each in the colour that its style has at the camera's zoom.
struct QzMapPolygonRenderer {
  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
              const QzMapStyleParamsFactory& styles) const;

  const QzMapDrawTools& tools;
};

// The pictures of one provider. One that several tiles share is drawn for the first.
struct QzMapRasterTileRenderer {
  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
              QzMapRasterTileData::eProviderType provider) const;

  const QzMapDrawTools& tools;
};

// The arrows on one-way roads, and the lines that lead to labels. It needs both textures.
struct QzMapArrowRenderer {
  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
              const QzMapTexturePtr& arrowTexture, const QzMapTexturePtr& labelLineTexture) const;

  const QzMapDrawTools& tools;
};

// A frame along each tile's border, whose colour tells how far its roads and traffic are loaded.
class QzMapDebugGridRenderer {
 public:
  explicit QzMapDebugGridRenderer(const QzMapDrawTools& tools)
      : tools_(tools), square_(Qz::draw::makeQuad(tools.device, {0, 0}, {1, 1})) {}

  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera);

 private:
  const QzMapDrawTools& tools_;
  const QzMapVBOPtr<Qz::math::VertexTP3> square_;
  QzMapTexturePtr frame_;  // made when it is first needed
};
