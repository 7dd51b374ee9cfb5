/*
 * Redirects drawing into a texture through one frame buffer object. The buffer is made in the
 * constructor if a size is given, otherwise from the first loaded texture. Until it exists,
 * StartUsing and StopUsing do nothing.
 */
#include "renderer/images/QzMapFBO.h"

QzMapFBO::QzMapFBO(Qz::Graphics::RenderInterfacePtr renderInterface, uint32_t width,
                   uint32_t height)
    : renderInterface_(std::move(renderInterface)) {
  Create(width, height);
}

void QzMapFBO::Create(uint32_t width, uint32_t height) {
  if (!renderInterface_ || width == 0 || height == 0) return;
  frameBuffer_ = renderInterface_->CreateFrameBufferObject(width, height);
}

bool QzMapFBO::SetFBOTexture(const QzMapTexturePtr& texture) {
  if (!texture || !texture->IsLoaded()) return false;
  // Later textures are attached to the same buffer, which keeps its first size.
  if (!frameBuffer_) Create(texture->GetParams().width, texture->GetParams().height);
  if (!frameBuffer_) return false;
  renderInterface_->AttachTextureFBO(frameBuffer_, texture->GetGpuTexture());
  return true;
}

void QzMapFBO::StartUsing() {
  if (frameBuffer_) renderInterface_->BindFrameBufferObject(frameBuffer_);
}

void QzMapFBO::StopUsing() {
  if (frameBuffer_) renderInterface_->UnbindFrameBufferObject(frameBuffer_);
}
