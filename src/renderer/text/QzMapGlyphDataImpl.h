/*
 * Ties a rasterising request to the glyph it fills and the atlas that takes the result.
 */
#pragma once

#include "renderer/text/QzMapGlyphData.h"

class QzMapGlyphBucket;

// Makes the glyph's halo on the proxy's thread and queues both for the atlas.
class QzMapGlyphDataImpl : public QzMapGlyphData {
 public:
  QzMapGlyphDataImpl(QzMapGlyphPtr glyph, std::shared_ptr<QzMapGlyphBucket> bucket,
                     uint32_t haloRadius, bool fastHalo);

  uint32_t GetCode() const override { return glyph_->GetCode(); }
  const std::string& GetFontFace() const override { return glyph_->GetFace(); }
  eQzMapFontStyle GetFontFaceStyle() const override { return glyph_->GetFaceStyle(); }
  uint32_t GetFontSize() const override { return glyph_->GetFontSize(); }
  // A bitmap may be as large as the glyph's cell.
  uint32_t GetMaxBitmapWidth() const override { return glyph_->GetWidth(); }
  uint32_t GetMaxBitmapHeight() const override { return glyph_->GetHeight(); }

  bool SetGlyph(std::shared_ptr<QzMapGlyphInfo> info, const QzBitmap& bitmap) override;
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  // Holding the glyph keeps its cell from being given away while the request is alive.
  const QzMapGlyphPtr glyph_;
  // Shared, so the atlas outlives any request still under way.
  const std::shared_ptr<QzMapGlyphBucket> bucket_;
  // Side of the square halo kernel in pixels, odd and from 1 to 255.
  const uint32_t haloSize_;
  const bool fastHalo_;
};
