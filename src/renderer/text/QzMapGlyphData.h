#pragma once

#include <memory>
#include <string>

#include "renderer/proxies/QzMapDataRequest.h"
#include "renderer/text/QzMapGlyph.h"

// A request to rasterise one glyph. The proxy calls SetGlyph before it reports "complete".
class QzMapGlyphData : public QzMapDataRequest {
 public:
  virtual uint32_t GetCode() const = 0;
  virtual const std::string& GetFontFace() const = 0;
  virtual eQzMapFontStyle GetFontFaceStyle() const = 0;
  virtual uint32_t GetFontSize() const = 0;
  virtual uint32_t GetMaxBitmapWidth() const = 0;
  virtual uint32_t GetMaxBitmapHeight() const = 0;

  // The coverage is the last of one or two channels, bottom row first. False when the bitmap has
  // more channels or is too large; as much of it as fits is kept even then.
  virtual bool SetGlyph(std::shared_ptr<QzMapGlyphInfo> info, const QzBitmap& bitmap) = 0;
};
