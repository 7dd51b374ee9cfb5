#include "renderer/text/QzMapGlyphString.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <ostream>

namespace {

double sumAdvances(const QzMapGlyphStringPtr& glyphs, float (QzMapGlyph::*advance)(uint32_t) const,
                   uint32_t size, double spacing) {
  if (!glyphs) return 0;
  double sum = 0;
  for (const QzMapGlyphPtr& glyph : *glyphs) {
    if (glyph) sum += ((*glyph).*advance)(size) + spacing * glyph->GetScaleAdjust(size);
  }
  return sum;
}

}  // namespace

bool QzMapGlyphStringIsLoaded(const QzMapGlyphStringPtr& glyphs) {
  return !glyphs || std::ranges::all_of(*glyphs, [](const QzMapGlyphPtr& glyph) {
    return !glyph || glyph->IsLoaded();
  });
}

double QzMapGlyphStringGetWidth(const QzMapGlyphStringPtr& glyphs, uint32_t size, double spacing) {
  return sumAdvances(glyphs, &QzMapGlyph::GetHorizontalAdvance, size, spacing) +
         QzMapGlyphStringGetTotalKerning(glyphs, size);
}

double QzMapGlyphStringGetHeight(const QzMapGlyphStringPtr& glyphs, uint32_t size, double spacing) {
  return sumAdvances(glyphs, &QzMapGlyph::GetVerticalAdvance, size, spacing);
}

std::vector<float> QzMapGlyphStringGetKernings(const QzMapGlyphStringPtr& glyphs, uint32_t size) {
  std::vector<float> kernings;
  for (size_t i = 1; glyphs && i < glyphs->size(); ++i) {
    const QzMapGlyphPtr &glyph = (*glyphs)[i - 1], &next = (*glyphs)[i];
    if (glyph) kernings.push_back(next ? glyph->GetKerning(*next, size) : 0);
  }
  return kernings;
}

float QzMapGlyphStringGetTotalKerning(const QzMapGlyphStringPtr& glyphs, uint32_t size) {
  const std::vector<float> kernings = QzMapGlyphStringGetKernings(glyphs, size);
  return std::accumulate(kernings.begin(), kernings.end(), 0.0f);
}

std::string QzMapGetString(const QzMapGlyphStringPtr& glyphs) {
  std::string text;
  if (!glyphs) return text;
  for (const QzMapGlyphPtr& glyph : *glyphs) {
    if (glyph && glyph->GetCode() <= 127) text += char(glyph->GetCode());
  }
  return text;
}

std::ostream& operator<<(std::ostream& stream, const QzMapGlyphStringPtr& glyphs) {
  if (!glyphs) return stream;
  for (const QzMapGlyphPtr& glyph : *glyphs) {
    if (!glyph) {
      stream << "<null glyph pointer>";
    } else if (const uint32_t code = glyph->GetCode(); code <= 127 && std::isprint(code)) {
      stream << char(code);
    } else {
      stream << (code <= 127 ? "<char " : "<unicode ") << code << ">";
    }
  }
  return stream;
}
