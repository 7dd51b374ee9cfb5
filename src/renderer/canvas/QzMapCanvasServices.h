#pragma once

#include <cstdint>
#include <memory>

#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/packages/QzMapRenderPackage.h"
#include "renderer/text/QzMapGlyphServer.h"

class QzMapAnnotationUtils;

// What an engine shares among all its canvases.
struct QzMapCanvasServices {
  // The image that a setting names, with mipmaps; null for an empty name.
  QzMapTexturePtr LoadNamedTexture(const QzMapConf& conf, const char* key,
                                   Qz::Graphics::eSamplerAddressMode addressMode) const {
    return textureLoader->AsyncLoad(*conf.GetParam<std::string>(key),
                                    Qz::Graphics::eColorFormat_LuminanceAlpha, true, addressMode);
  }

  Qz::Graphics::RenderInterfacePtr device;
  IQzMapProxyFactoryPtr proxies;
  QzMapTextureLoaderPtr textureLoader;
  QzMapGlyphServerPtr glyphServer;
  QzMapRenderPackageQueuePtr packages;
  std::shared_ptr<QzMapAnnotationUtils> annotationIds;
  QzMapTexturePtr scaleBarTexture, scaleBarHaloTexture;
  uint32_t baseTileSize = 0;
};
