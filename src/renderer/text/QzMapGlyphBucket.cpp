/*
 * Hands out atlas cells to glyphs and copies finished images into the two textures. NewGlyph
 * assigns a cell, Enqueue later brings the images for it, and ProcessQueue uploads them and marks
 * the glyph loaded. The reference count of a glyph decides whether its cell may be reused. m_mutex
 * guards the cells but not the queue, so uploading does not hold up lookups.
 */
#include "renderer/text/QzMapGlyphBucket.h"

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "renderer/images/QzMapTextureLoader.h"

using namespace Qz::Graphics;

namespace {

const Qz::Foundation::Topic topic("QzMapGlyphBucket");

// Only the bucket holds it. While m_mutex is locked a count of 1 cannot rise, since new copies
// could come only from m_glyphs. A pending request or queue item also holds its glyph, which keeps
// the cell from being reassigned before the upload.
bool isUnused(const QzMapGlyphPtr& glyph) { return glyph.use_count() == 1; }

void logGlyph(const char* event, const QzMapGlyph& glyph) {
  QZ_LOG(topic, Info) << "QzMapGlyphBucket: " << event << " '" << char(glyph.GetCode()) << "' at ("
                      << glyph.GetColumn() << "," << glyph.GetRow()
                      << "), face: " << glyph.GetFace() << ", size: " << glyph.GetFontSize();
}

}  // namespace

QzMapGlyphBucket::QzMapGlyphBucket(const QzMapTextureLoaderPtr& textureLoader, uint32_t width,
                                   uint32_t height, int32_t columnCount, int32_t rowCount)
    : m_width(width), m_height(height), m_columnCount(columnCount), m_rowCount(rowCount) {
  const QzBitmap blank(nullptr, width, height, eColorFormat_LuminanceAlpha);
  for (QzMapTexturePtr* texture : {&m_texture, &m_haloTexture}) {
    *texture = textureLoader->AsyncLoad(blank.pixels, width, height, blank.format, true,
                                        eSamplerAddressMode_Clamp, false);
  }
}

QzMapGlyphPtr QzMapGlyphBucket::FindGlyph(uint32_t code, const std::string& face,
                                          eQzMapFontStyle faceStyle, uint32_t fontSize) const {
  const std::lock_guard lock(m_mutex);
  for (const QzMapGlyphPtr& glyph : m_glyphs) {
    // The face is compared last, as the string is the dearest of the four tests.
    if (glyph->GetCode() == code && glyph->GetFontSize() == fontSize &&
        glyph->GetFaceStyle() == faceStyle && glyph->GetFace() == face) {
      logGlyph("found", *glyph);
      // The copy is made under the lock, so the cell counts as used before another thread can look
      // for a free one.
      return glyph;
    }
  }
  return nullptr;
}

// Never-used cells come first, so a glyph that nobody holds can still be found again until the
// grid is full. A result equal to m_glyphs.size() means that the vector must grow by one.
int32_t QzMapGlyphBucket::FindSlot() const {
  if (int32_t(m_glyphs.size()) < m_columnCount * m_rowCount) return m_glyphs.size();
  // Takes the first such cell in grid order, not the one unused for longest.
  const auto unused = std::ranges::find_if(m_glyphs, isUnused);
  return unused == m_glyphs.end() ? -1 : unused - m_glyphs.begin();
}

QzMapGlyphPtr QzMapGlyphBucket::NewGlyph(uint32_t code, const std::string& face,
                                         eQzMapFontStyle faceStyle, uint32_t fontSize) {
  const std::lock_guard lock(m_mutex);
  const int32_t slot = FindSlot();
  if (slot < 0) {
    QZ_LOG(topic, Error) << "QzMapGlyphBucket: failed to allocate new glyph for uincode: " << code;
    return nullptr;
  }
  if (slot == int32_t(m_glyphs.size())) m_glyphs.emplace_back();
  // Cells are numbered row by row: with 16 columns, slot 35 is column 3, row 2. In a reused slot
  // this drops the last reference to the old glyph.
  m_glyphs[slot] =
      std::make_shared<QzMapGlyph>(code, face, fontSize, slot % m_columnCount, slot / m_columnCount,
                                   GetGlyphWidth(), GetGlyphHeight(), faceStyle);
  logGlyph("new glyph", *m_glyphs[slot]);
  return m_glyphs[slot];
}

uint32_t QzMapGlyphBucket::UnusedSlots() const {
  const std::lock_guard lock(m_mutex);
  const size_t empty = m_columnCount * m_rowCount - m_glyphs.size();
  const size_t unique = std::ranges::count_if(m_glyphs, isUnused);
  // Logs only when one of the two counts has changed since the last call.
  if (std::exchange(m_loggedSlots, {empty, unique}) != std::pair(empty, unique)) {
    QZ_LOG(topic, Info) << "Empty glyph slots: " << empty + unique << "\t unused: " << empty
                        << "\t unique: " << unique;
  }
  return empty + unique;
}

void QzMapGlyphBucket::ProcessQueue(int32_t count) {
  // Nothing is popped before both textures are ready, so early items wait in the queue.
  if (!m_texture->IsLoaded() || !m_haloTexture->IsLoaded()) return;
  for (; count > 0; --count) {
    const auto item = m_queue.pop();
    if (!item) break;
    const auto write = [&](QzMapTexture& texture, const QzBitmap& image) {
      // The cell's position in pixels: column 3, row 2 with cells of 32 by 32 starts at (96, 64).
      texture.Update(image.pixels.get(), image.width, image.height,
                     item->glyph->GetColumn() * GetGlyphWidth(),
                     item->glyph->GetRow() * GetGlyphHeight(), image.format);
    };
    write(*m_texture, item->bitmap);
    write(*m_haloTexture, item->halo);
    QZ_LOG(topic, Info) << "QzMapGlyphBucket::ProcessQueue update";
    // Comes after both writes, because IsLoaded tells other threads that the cell can be drawn.
    item->glyph->SetLoaded(m_width, m_height);
  }
  QZ_LOG(topic, Info) << "QzMapGlyphBucket::ProcessQueue end";
}
