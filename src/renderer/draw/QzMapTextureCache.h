#pragma once

#include <string>
#include <unordered_map>

#include "renderer/config/QzMapClock.h"
#include "renderer/images/QzMapTextureLoader.h"

// Holds every texture that it was asked for by name, so that none is loaded twice and a frame needs
// no lock. One that has failed is asked for again after a while. For the drawing thread.
class QzMapTextureCache {
 public:
  QzMapTextureCache(QzMapTextureLoaderPtr loader, Qz::Graphics::eColorFormat format,
                    Qz::Graphics::eSamplerAddressMode addressMode)
      : loader_(std::move(loader)), format_(format), addressMode_(addressMode) {}

  // Null until it is loaded, and for an empty name. A loaded one lives as long as the cache.
  const QzMapTexture* Find(const std::string& name);

 private:
  struct Entry {
    QzMapTexturePtr texture;
    QzMapClock::time_point askedAt;
  };

  const QzMapTextureLoaderPtr loader_;
  const Qz::Graphics::eColorFormat format_;
  const Qz::Graphics::eSamplerAddressMode addressMode_;
  std::unordered_map<std::string, Entry> entries_;
};
