#include "renderer/text/QzMapTextLayout.h"

#include <algorithm>

using namespace Qz::math;

namespace {

// The share of a line's width that lies before its anchor.
double leadOf(QzMapTextLayout::Alignment alignment) {
  if (alignment == QzMapTextLayout::Center) return 0.5;
  return alignment == QzMapTextLayout::Right ? 1 : 0;
}

}  // namespace

QzMapTextLine QzMapLayOutGlyphs(const QzMapGlyphStringPtr& glyphs, const QzMapTextLayout& layout) {
  QzMapTextLine line;
  if (!glyphs) return line;
  line.quads.reserve(glyphs->size());
  line.width = QzMapGlyphStringGetWidth(glyphs, layout.size, layout.spacing);
  const float up = layout.yDown ? -1 : 1;
  double pen = layout.x - leadOf(layout.alignment) * line.width;
  const QzMapGlyph* previous = nullptr;
  for (const QzMapGlyphPtr& glyph : *glyphs) {
    if (previous && glyph) pen += previous->GetKerning(*glyph, layout.size);
    previous = glyph.get();
    if (!glyph) continue;

    const float scale = glyph->GetScaleAdjust(layout.size);
    const float width = glyph->GetWidth() * scale, height = glyph->GetHeight() * scale;
    const Point3f corner(pen - glyph->GetOrigin(layout.size).x(),
                         layout.y - up * glyph->GetCenter(layout.size).y(), 0);
    const Vec3f across(width, 0, 0), upwards(0, up * height, 0);
    line.quads.push_back(
        {glyph.get(), corner, corner + across, corner + across + upwards, corner + upwards});
    line.height = std::max(line.height, height);
    pen += glyph->GetHorizontalAdvance(layout.size) + layout.spacing * scale;
  }
  return line;
}
