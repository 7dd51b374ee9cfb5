#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "renderer/calls/QzThreadSafeQueue.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/text/QzMapGlyph.h"

class QzMapTextureLoader;

// The atlas: a grid of equal cells in two textures, one for glyphs and one for their halos. A glyph
// keeps its cell until nobody else holds it and the room is needed. ProcessQueue is for the drawing
// thread, the rest for any.
class QzMapGlyphBucket {
 public:
  // Two images of a cell's size.
  struct QueueItem {
    QzMapGlyphPtr glyph;
    QzBitmap bitmap, halo;
  };

  QzMapGlyphBucket(const std::shared_ptr<QzMapTextureLoader>& textureLoader, uint32_t width,
                   uint32_t height, int32_t columnCount, int32_t rowCount);

  const QzMapTexturePtr& GetTexture() const { return m_texture; }
  const QzMapTexturePtr& GetHaloTexture() const { return m_haloTexture; }
  uint32_t GetWidth() const { return m_width; }
  uint32_t GetHeight() const { return m_height; }
  int32_t GetColumnCount() const { return m_columnCount; }
  int32_t GetRowCount() const { return m_rowCount; }
  uint32_t GetGlyphWidth() const { return m_width / m_columnCount; }
  uint32_t GetGlyphHeight() const { return m_height / m_rowCount; }

  // Loaded or not; null when there is none.
  QzMapGlyphPtr FindGlyph(uint32_t code, const std::string& face, eQzMapFontStyle faceStyle,
                          uint32_t fontSize) const;
  // Null when every cell is in use.
  QzMapGlyphPtr NewGlyph(uint32_t code, const std::string& face, eQzMapFontStyle faceStyle,
                         uint32_t fontSize);
  // How many new glyphs would find a cell now.
  uint32_t UnusedSlots() const;

  void Enqueue(QueueItem item) { m_queue.push(std::move(item)); }
  // Uploads so many glyphs at most, and none before the textures are loaded.
  void ProcessQueue(int32_t count);

 private:
  // Needs m_mutex; -1 when there is none.
  int32_t FindSlot() const;

  const uint32_t m_width, m_height;
  const int32_t m_columnCount, m_rowCount;
  QzMapTexturePtr m_texture, m_haloTexture;
  QzThreadSafeQueue<QueueItem> m_queue;

  mutable std::mutex m_mutex;           // guards what follows
  std::vector<QzMapGlyphPtr> m_glyphs;  // by cell, row after row; it grows until all have one
  mutable std::pair<size_t, size_t> m_loggedSlots;
};
