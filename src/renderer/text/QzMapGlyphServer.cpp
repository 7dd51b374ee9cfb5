/*
 * Serves glyphs from the atlas and asks the proxy to rasterise those it lacks. A new glyph is
 * returned at once, before it has pixels; these arrive through the request and the bucket's queue,
 * which ProcessQueue empties a few at a time. Without a proxy there is no bucket, and the methods
 * then return null or 0 or do nothing.
 */
#include "renderer/text/QzMapGlyphServer.h"

#include <algorithm>
#include <bit>

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/proxies/IQzMapProxies.h"
#include "renderer/text/QzMapGlyphBucket.h"
#include "renderer/text/QzMapGlyphDataImpl.h"

namespace {

const Qz::Foundation::Topic topic("QzMapGlyphServer");

constexpr uint32_t defaultAtlasSize = 512, defaultGlyphsPerRow = 16;

// Values of 0 or less and NaN give 0, and fractions are cut off. The upper limit keeps the result
// within int32_t, which the bucket uses for its counts.
uint32_t readCount(const QzMapConf& conf, const std::string& name) {
  const double value = *conf.GetParam<double>("hardcodes.text." + name);
  return value > 0 ? uint32_t(std::min<double>(value, INT32_MAX)) : 0;
}

std::shared_ptr<QzMapGlyphBucket> makeBucket(const std::shared_ptr<QzMapTextureLoader>& loader,
                                             const QzMapConf& conf) {
  uint32_t size = readCount(conf, "glyph_bucket_size");
  uint32_t perRow = readCount(conf, "glyph_bucket_glyphs_per_row");
  // Two powers of two with perRow <= size divide evenly: 1024 and 32 give cells of 32 pixels. Zero
  // has no bit set and fails too. One bad value replaces both, since they are only valid as a
  // pair.
  if (!std::has_single_bit(size) || !std::has_single_bit(perRow) || perRow > size ||
      size > QzBitmap::largestSide) {
    QZ_LOG(topic, Warning) << "QzMapGlyphServer: bad parameters: \nglyph_bucket_size: " << size
                           << "\t glyph_bucket_glyphs_per_row: " << perRow;
    size = defaultAtlasSize;
    perRow = defaultGlyphsPerRow;
  }
  return std::make_shared<QzMapGlyphBucket>(loader, size, size, perRow, perRow);
}

}  // namespace

QzMapGlyphServer::QzMapGlyphServer(std::shared_ptr<IQzMapGlyphProxy> proxy,
                                   const std::shared_ptr<QzMapTextureLoader>& textureLoader,
                                   const QzMapConfPtr& conf)
    : proxy_(std::move(proxy)),
      bucket_(proxy_ ? makeBucket(textureLoader, *conf) : nullptr),
      loadsPerFrame_(std::max(readCount(*conf, "glyph_loads_per_frame"), 1u)),
      fastHalo_(*conf->GetParam<bool>("hardcodes.text.enable_fast_halo")) {}

QzMapGlyphPtr QzMapGlyphServer::GetGlyph(uint32_t code, const std::string& face,
                                         eQzMapFontStyle style, uint32_t size, uint32_t halo) {
  if (!bucket_) return nullptr;
  // Held across lookup and creation. Otherwise two threads could both miss the same glyph and take
  // two cells for it.
  const std::lock_guard lock(mutex_);
  // The halo radius is not part of the lookup: a glyph first requested with radius 2 keeps that
  // halo when asked for with 5.
  if (QzMapGlyphPtr known = bucket_->FindGlyph(code, face, style, size)) return known;
  QzMapGlyphPtr glyph = bucket_->NewGlyph(code, face, style, size);
  if (!glyph) return nullptr;
  QZ_LOG(topic, Info) << "NewGlyph: code: " << code << "\t '" << char(code) << "'\t face: " << face
                      << "\t size: " << size;
  // The answer may come on another thread or within this call, as finishing a request only queues
  // images and does not take mutex_.
  proxy_->RequestGlyph(std::make_shared<QzMapGlyphDataImpl>(glyph, bucket_, halo, fastHalo_));
  return glyph;
}

// All or nothing: one code without a cell makes the result null, though glyphs requested before it
// stay in the atlas. The growing string holds its glyphs, so later codes cannot take the cells of
// earlier ones. An empty text gives an empty string, not null.
QzMapGlyphStringPtr QzMapGlyphServer::GetGlyphString(std::u32string_view codes,
                                                     const std::string& face, eQzMapFontStyle style,
                                                     uint32_t size, uint32_t halo) {
  auto glyphs = std::make_shared<QzMapGlyphString>();
  for (const char32_t code : codes) {
    if (!glyphs->emplace_back(GetGlyph(code, face, style, size, halo))) return nullptr;
  }
  return glyphs;
}

// For the drawing thread. The limit spreads a burst of new glyphs over several calls.
void QzMapGlyphServer::ProcessQueue() {
  if (bucket_) bucket_->ProcessQueue(loadsPerFrame_);
}

uint32_t QzMapGlyphServer::UnusedSlots() const { return bucket_ ? bucket_->UnusedSlots() : 0; }

QzMapTexturePtr QzMapGlyphServer::GetTexture() const {
  return bucket_ ? bucket_->GetTexture() : nullptr;
}

QzMapTexturePtr QzMapGlyphServer::GetHaloTexture() const {
  return bucket_ ? bucket_->GetHaloTexture() : nullptr;
}
