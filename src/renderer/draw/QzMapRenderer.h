#pragma once

#include <memory>

#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "renderer/text/QzMapGlyphServer.h"

class QzMapCanvas;
struct QzMapRendererPack;

// Draws the views of an engine, one a call: the background, then each kind of content in the view's
// order, then the overlays for debugging. What is not ready yet is left out in silence. It keeps
// nothing of a view. Made on any thread, it is then the drawing thread's.
class QzMapRenderer {
 public:
  // The settings are the engine's. They decide here, once, whether the shaders have fog and an
  // alpha test.
  QzMapRenderer(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
                QzMapShaderPackPtr shaders, QzMapTextureLoaderPtr textureLoader,
                QzMapGlyphServerPtr glyphServer, QzMapTexturePtr defaultTexture,
                QzMapTexturePtr moonTexture);
  ~QzMapRenderer();

  void Render(const QzMapCanvas& canvas);

 private:
  const std::unique_ptr<QzMapRendererPack> pack_;
};
