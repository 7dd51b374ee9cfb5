#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <tuple>

#include "renderer/config/QzMapParam.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/proxies/IQzMapProxies.h"
#include "renderer/proxies/QzMapTileDataStates.h"

class QzMapConf;
class QzMapTextureData;
class QzMapTextureLoaderQueue;

// Makes textures that are returned at once and loaded some frames later. Pump is for the drawing
// thread, the rest for any; no proxy is called under the lock.
class QzMapTextureLoader {
 public:
  QzMapTextureLoader(Qz::Graphics::RenderInterfacePtr renderInterface,
                     IQzMapProxyFactoryPtr proxyFactory, const std::shared_ptr<QzMapConf>& conf);

  // From a file below "textures/"; null for an empty name. The format is the file's own, whatever
  // is asked for. Equal requests share a texture while it lives, but one that has failed is asked
  // for anew after the next pump.
  QzMapTexturePtr AsyncLoad(const std::string& name, Qz::Graphics::eColorFormat format,
                            bool mipmaps, Qz::Graphics::eSamplerAddressMode addressMode,
                            QzMapTileDataStatesWeakPtr tile = {},
                            eTileDataType kind = eTileDataTypeEnd);
  // The same from a URL, or from a whole resource name.
  QzMapTexturePtr AsyncLoadURL(const std::string& url, Qz::Graphics::eColorFormat format,
                               bool mipmaps, Qz::Graphics::eSamplerAddressMode addressMode,
                               QzMapTileDataStatesWeakPtr tile = {},
                               eTileDataType kind = eTileDataTypeEnd);

  // From pixels that it shares, which must not change any more.
  QzMapTexturePtr AsyncLoad(Qz::Graphics::SharedBytes pixels, uint32_t width, uint32_t height,
                            Qz::Graphics::eColorFormat format, bool mipmaps,
                            Qz::Graphics::eSamplerAddressMode addressMode, bool tileOwned,
                            bool keepPixels = false);
  // From pixels that it copies; null stands for zeros.
  QzMapTexturePtr AsyncLoad(const uint8_t* pixels, uint32_t width, uint32_t height,
                            Qz::Graphics::eColorFormat format, bool mipmaps,
                            Qz::Graphics::eSamplerAddressMode addressMode, bool tileOwned);

  void CancelAsyncLoad(const QzMapTexturePtr& texture);
  // Once a frame: uploads "texture_load_speed" textures at most.
  void Pump();
  // Drops the waiting uploads of tiles whose textures nobody holds any more.
  void Clear();

 private:
  // The name, and what makes two textures of it differ: mipmaps, address mode, kept pixels.
  using Key = std::tuple<std::string, bool, Qz::Graphics::eSamplerAddressMode, bool>;

  QzMapTexture::eMipPolicy GetMipPolicy() const;
  QzMapTexturePtr MakeTexture(bool mipmaps, Qz::Graphics::eSamplerAddressMode addressMode,
                              bool keepPixels) const;

  const Qz::Graphics::RenderInterfacePtr renderInterface_;
  const IQzMapProxyFactoryPtr proxyFactory_;
  const QzMapParam<std::string> mipmap_;
  const std::shared_ptr<QzMapTextureLoaderQueue> queue_;

  std::mutex mutex_;  // guards what follows
  std::map<Key, std::weak_ptr<QzMapTexture>> named_;
  std::map<QzMapTexturePtr, std::weak_ptr<QzMapTextureData>> pending_;
};

using QzMapTextureLoaderPtr = std::shared_ptr<QzMapTextureLoader>;
