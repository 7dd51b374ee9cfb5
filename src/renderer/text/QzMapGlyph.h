#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "geometry/Vec.h"
#include "renderer/images/QzBitmap.h"

// A set of bits.
using eQzMapFontStyle = uint32_t;
constexpr eQzMapFontStyle eFontStyle_Regular = 0;
constexpr eQzMapFontStyle eFontStyle_Bold = 1;
constexpr eQzMapFontStyle eFontStyle_Italic = 2;

// A glyph's metrics in pixels at its size. The rasteriser measures points from the lower left
// corner of its bitmap.
struct QzMapGlyphInfo {
  uint32_t code = 0;
  uint32_t kerningKey = 0;  // by which other glyphs' kernings know it
  std::string face;
  uint32_t size = 0;
  Qz::math::Point2f origin;  // the pen on the baseline
  float horizontalAdvance = 0;
  float verticalAdvance = 0;
  Qz::math::Point2f center;
  std::map<uint32_t, Qz::math::Vec<2, int>> kernings;  // by the following glyph's key
};

// One character in one face, style and size, and its cell in the atlas. It is filled once and
// uploaded once; any thread may read it meanwhile. Its metrics are 0 until it is filled.
class QzMapGlyph {
 public:
  QzMapGlyph(uint32_t code, std::string face, uint32_t fontSize, uint32_t column, uint32_t row,
             uint32_t cellWidth, uint32_t cellHeight, eQzMapFontStyle faceStyle);

  // Centres the coverage, which is the bitmap's last channel, in the cell, and moves the metrics'
  // points along with it.
  void SetData(std::shared_ptr<QzMapGlyphInfo> info, const QzBitmap& bitmap);
  // The cell's image in white, once; empty without SetData.
  QzBitmap TakeCellImage() { return std::exchange(m_cellImage, {}); }
  // The cell's pixels are in an atlas of this size.
  void SetLoaded(uint32_t atlasWidth, uint32_t atlasHeight);

  uint32_t GetCode() const { return m_code; }
  const std::string& GetFace() const { return m_face; }
  eQzMapFontStyle GetFaceStyle() const { return m_faceStyle; }
  uint32_t GetFontSize() const { return m_fontSize; }
  // Of the cell, in pixels.
  uint32_t GetWidth() const { return m_width; }
  uint32_t GetHeight() const { return m_height; }
  uint32_t GetColumn() const { return m_column; }
  uint32_t GetRow() const { return m_row; }

  bool IsLoaded() const { return m_loaded; }
  // Of the cell's first and last pixel. Only of a loaded glyph.
  const Qz::math::Point2f& GetLowerLeftTexCoord() const { return m_lowerLeftTexCoord; }
  const Qz::math::Point2f& GetUpperRightTexCoord() const { return m_upperRightTexCoord; }

  const QzMapGlyphInfo* GetInfo() const { return m_hasInfo ? m_info.get() : nullptr; }
  // The metrics at a size to draw in; points are measured from the cell's lower left corner.
  float GetScaleAdjust(uint32_t size) const;
  float GetHorizontalAdvance(uint32_t size) const;
  float GetVerticalAdvance(uint32_t size) const;
  Qz::math::Point2f GetOrigin(uint32_t size) const;
  Qz::math::Point2f GetCenter(uint32_t size) const;
  float GetKerning(const QzMapGlyph& next, uint32_t size) const;

 private:
  const QzMapGlyphInfo& Metrics() const;

  const uint32_t m_code;
  const std::string m_face;
  const eQzMapFontStyle m_faceStyle;
  const uint32_t m_fontSize, m_column, m_row, m_width, m_height;
  QzBitmap m_cellImage;

  // Each flag is set after the fields that follow it.
  std::atomic<bool> m_hasInfo = false;
  std::shared_ptr<QzMapGlyphInfo> m_info;
  std::atomic<bool> m_loaded = false;
  Qz::math::Point2f m_lowerLeftTexCoord, m_upperRightTexCoord;
};

using QzMapGlyphPtr = std::shared_ptr<QzMapGlyph>;
