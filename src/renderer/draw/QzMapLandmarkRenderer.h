#pragma once

#include <deque>

#include "renderer/canvas/QzMapCanvas.h"
#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/packages/QzMapRenderData.h"

// Draws the buildings of the tiles, each once. Translucent ones are first drawn off the screen and
// then laid over the map as one picture, so that no wall shows through another.
class QzMapLandmarkRenderer {
 public:
  QzMapLandmarkRenderer(const QzMapDrawTools& tools, const QzMapConf& conf)
      : tools_(tools),
        alphaTest_(conf.GetParam<double>("renderers.alpha_test_landmark")),
        screen_(Qz::draw::makeQuad(tools.device, {-1, -1}, {1, 1})) {}

  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera,
              const QzMapCanvas::Viewport& viewport, float alpha);

 private:
  using Blocks = std::vector<const QzMapRenderData<QzMapLandmarkBuilder>*>;

  // Where the buildings of the views of one size are drawn.
  struct Layer {
    bool Fits(const QzMapCanvas::Viewport& viewport) const {
      return width == viewport.width && height == viewport.height;
    }

    uint32_t width, height;
    QzMapTexturePtr texture;
    std::shared_ptr<QzMapFBO> frameBuffer;  // null when the device has none that large
  };

  void RenderBlocks(const Blocks& blocks, const QzMapCamera& camera) const;
  void RenderThroughFBO(const Blocks& blocks, const QzMapCamera& camera,
                        const QzMapCanvas::Viewport& viewport, float alpha);
  const Layer& LayerFor(const QzMapCanvas::Viewport& viewport);

  const QzMapDrawTools& tools_;
  const QzMapParam<double> alphaTest_;
  const QzMapVBOPtr<Qz::math::VertexTP3> screen_;
  std::deque<Layer> layers_;  // the newest last
};
