#pragma once

#include <cstdint>

#include "renderer/images/QzMapTexture.h"

// Lets the drawing thread draw into a texture in place of the screen.
class QzMapFBO {
 public:
  // Without a size it takes that of its first texture.
  QzMapFBO(Qz::Graphics::RenderInterfacePtr renderInterface, uint32_t width, uint32_t height);

  // False when nothing was attached, as for a texture that is not loaded.
  bool SetFBOTexture(const QzMapTexturePtr& texture);
  void StartUsing();
  void StopUsing();

 private:
  void Create(uint32_t width, uint32_t height);

  const Qz::Graphics::RenderInterfacePtr renderInterface_;
  Qz::Graphics::FrameBufferOjbectPtr frameBuffer_;
};
