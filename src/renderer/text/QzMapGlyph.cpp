/*
 * Fits a rasterised bitmap into its atlas cell and scales its metrics to the size being drawn.
 * SetData fills the cell image and metrics, and SetLoaded adds the texture coordinates once the
 * pixels are uploaded. Both raise their atomic flag last, so a thread that sees it set also sees
 * the finished fields.
 */
#include "renderer/text/QzMapGlyph.h"

using namespace Qz::math;

QzMapGlyph::QzMapGlyph(uint32_t code, std::string face, uint32_t fontSize, uint32_t column,
                       uint32_t row, uint32_t cellWidth, uint32_t cellHeight,
                       eQzMapFontStyle faceStyle)
    : m_code(code),
      m_face(std::move(face)),
      m_faceStyle(faceStyle),
      m_fontSize(fontSize),
      m_column(column),
      m_row(row),
      m_width(cellWidth),
      m_height(cellHeight) {}

void QzMapGlyph::SetData(std::shared_ptr<QzMapGlyphInfo> info, const QzBitmap& bitmap) {
  // Signed, because a bitmap larger than the cell gives a negative margin. In a cell 32 wide, a
  // bitmap of 20 gets a margin of 6, while one of 40 gets -4 and loses 4 columns on each side.
  const int32_t left = (int32_t(m_width) - int32_t(bitmap.width)) / 2;
  const int32_t bottom = (int32_t(m_height) - int32_t(bitmap.height)) / 2;
  m_cellImage = QzBitmap(nullptr, m_width, m_height, Qz::Graphics::eColorFormat_LuminanceAlpha);
  QzSetChannel(m_cellImage, 0, 255);
  const QzBitmap centred = QzSubImage(bitmap, -left, -bottom, m_width, m_height).second;
  const uint32_t components = QzComponentCount(centred.format);
  for (size_t i = 0; i * components < centred.Size(); ++i) {
    // The last source channel goes to the alpha byte. For pixel 1, that is byte 1 of a one-channel
    // image or byte 3 of a two-channel one, written to byte 3.
    m_cellImage.pixels[2 * i + 1] = centred.pixels[(i + 1) * components - 1];
  }

  // The image is kept even without metrics, which then read as 0.
  if (!info) return;
  // This moves the points in the caller's own object, so the same info must not be passed in
  // twice.
  info->origin = info->origin + Vec2f(left, bottom);
  info->center = info->center + Vec2f(left, bottom);
  m_info = std::move(info);
  m_hasInfo = true;
}

void QzMapGlyph::SetLoaded(uint32_t atlasWidth, uint32_t atlasHeight) {
  const float x = m_column * m_width, y = m_row * m_height;
  m_lowerLeftTexCoord = {x / atlasWidth, y / atlasHeight};
  // The last pixel is inclusive, hence the - 1. Column 2 of 32-pixel cells in an atlas 512 wide
  // runs from 64/512 to 95/512.
  m_upperRightTexCoord = {(x + m_width - 1) / atlasWidth, (y + m_height - 1) / atlasHeight};
  m_loaded = true;
}

const QzMapGlyphInfo& QzMapGlyph::Metrics() const {
  // Never deleted, so the reference stays good even while static objects are being destroyed.
  static const QzMapGlyphInfo& none = *new QzMapGlyphInfo;
  return m_hasInfo ? *m_info : none;
}

float QzMapGlyph::GetScaleAdjust(uint32_t size) const {
  const uint32_t measuredAt = Metrics().size;
  // Metrics taken at 24 and drawn at 12 give 0.5. Size 0, as in an unfilled glyph, gives 0 instead
  // of a division by zero.
  return measuredAt > 0 ? float(size) / float(measuredAt) : 0;
}

float QzMapGlyph::GetHorizontalAdvance(uint32_t size) const {
  return Metrics().horizontalAdvance * GetScaleAdjust(size);
}

float QzMapGlyph::GetVerticalAdvance(uint32_t size) const {
  return Metrics().verticalAdvance * GetScaleAdjust(size);
}

Point2f QzMapGlyph::GetOrigin(uint32_t size) const {
  return toPoint(toVec(Metrics().origin) * GetScaleAdjust(size));
}

Point2f QzMapGlyph::GetCenter(uint32_t size) const {
  return toPoint(toVec(Metrics().center) * GetScaleAdjust(size));
}

float QzMapGlyph::GetKerning(const QzMapGlyph& next, uint32_t size) const {
  const auto& kernings = Metrics().kernings;
  const auto found = kernings.find(next.Metrics().kerningKey);
  // Only the horizontal part of the kerning is used, and a pair without an entry gets 0.
  return found == kernings.end() ? 0 : found->second.x() * GetScaleAdjust(size);
}
