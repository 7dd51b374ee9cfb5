#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "renderer/images/QzMapTexture.h"
#include "renderer/text/QzMapGlyphString.h"

class IQzMapGlyphProxy;
class QzMapConf;
class QzMapGlyphBucket;
class QzMapTextureLoader;

// An engine's one source of glyphs. A new glyph is returned at once and loaded some frames later.
// ProcessQueue is for the drawing thread, the rest for any. The proxy is called under the lock.
class QzMapGlyphServer {
 public:
  // Without a proxy there is no atlas: no glyphs, no free cells and no textures.
  QzMapGlyphServer(std::shared_ptr<IQzMapGlyphProxy> proxy,
                   const std::shared_ptr<QzMapTextureLoader>& textureLoader,
                   const std::shared_ptr<QzMapConf>& conf);

  // Null when the atlas is full: ask again later. A glyph keeps the halo of its first request.
  QzMapGlyphPtr GetGlyph(uint32_t code, const std::string& face, eQzMapFontStyle style,
                         uint32_t size, uint32_t halo);
  // Null when any of its glyphs is.
  QzMapGlyphStringPtr GetGlyphString(std::u32string_view codes, const std::string& face,
                                     eQzMapFontStyle style, uint32_t size, uint32_t halo);

  // Once a frame: uploads a few finished glyphs.
  void ProcessQueue();
  uint32_t UnusedSlots() const;
  QzMapTexturePtr GetTexture() const;
  QzMapTexturePtr GetHaloTexture() const;

 private:
  std::mutex mutex_;  // keeps one glyph from getting two cells; taken before the atlas's
  const std::shared_ptr<IQzMapGlyphProxy> proxy_;
  const std::shared_ptr<QzMapGlyphBucket> bucket_;
  const int32_t loadsPerFrame_;
  const bool fastHalo_;
};

using QzMapGlyphServerPtr = std::shared_ptr<QzMapGlyphServer>;
