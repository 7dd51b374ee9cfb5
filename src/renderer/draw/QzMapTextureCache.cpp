/*
 * Finds textures by name, starting a load when one is missing.
 */
#include "renderer/draw/QzMapTextureCache.h"

namespace {

constexpr std::chrono::seconds retryDelay(5);

}  // namespace

const QzMapTexture* QzMapTextureCache::Find(const std::string& name) {
  if (name.empty()) return nullptr;
  auto& [texture, askedAt] = entries_[name];
  // A pending texture is left alone; a failed one waits five seconds from its last request.
  if (!texture || (texture->Failed() && QzMapClock::now() - askedAt >= retryDelay)) {
    texture = loader_->AsyncLoad(name, format_, true, addressMode_);
    askedAt = QzMapClock::now();
  }
  return texture && texture->IsLoaded() ? texture.get() : nullptr;
}
