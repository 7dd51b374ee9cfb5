#pragma once

#include <cstdint>
#include <vector>

#include "geometry/Vertex.h"
#include "renderer/text/QzMapGlyphString.h"

// How a line of text is set, in pixels.
struct QzMapTextLayout {
  enum Alignment : int32_t { Left, Center, Right };  // any other value is left

  uint32_t size = 0;
  double spacing = 0;
  float x = 0, y = 0;  // the anchor; y runs through the middle of the line
  Alignment alignment = Left;
  bool yDown = false;  // for a space whose y grows downwards
};

// The place of one glyph's cell. The corners are those of the glyph as one reads it.
struct QzMapGlyphQuad {
  const QzMapGlyph* glyph;
  Qz::math::Point3f lowerLeft, lowerRight, upperRight, upperLeft;
};

struct QzMapTextLine {
  std::vector<QzMapGlyphQuad> quads;  // they need the glyph string to live
  float width = 0;                    // how far the pen moved
  float height = 0;                   // of the tallest cell
};

QzMapTextLine QzMapLayOutGlyphs(const QzMapGlyphStringPtr& glyphs, const QzMapTextLayout& layout);

// Appends the two triangles of a loaded glyph, counter-clockwise as one reads it. A layout with a
// colour takes it last, as addVertex does.
template <class Vertices, class... Color>
void QzMapAddGlyphQuad(Vertices& vertices, const QzMapGlyphQuad& quad, const Color&... color) {
  using Qz::math::addVertex;
  const Qz::math::Point2f low = quad.glyph->GetLowerLeftTexCoord();
  const Qz::math::Point2f high = quad.glyph->GetUpperRightTexCoord();
  addVertex(vertices, quad.lowerRight, Qz::math::Point2f(high.x(), low.y()), color...);
  addVertex(vertices, quad.upperRight, high, color...);
  addVertex(vertices, quad.lowerLeft, low, color...);
  addVertex(vertices, quad.lowerLeft, low, color...);
  addVertex(vertices, quad.upperRight, high, color...);
  addVertex(vertices, quad.upperLeft, Qz::math::Point2f(low.x(), high.y()), color...);
}

// Lays a line of loaded glyphs out and appends their triangles.
template <class Vertices, class... Color>
QzMapTextLine QzMapAddText(Vertices& vertices, const QzMapGlyphStringPtr& glyphs,
                           const QzMapTextLayout& layout, const Color&... color) {
  QzMapTextLine line = QzMapLayOutGlyphs(glyphs, layout);
  for (const QzMapGlyphQuad& quad : line.quads) QzMapAddGlyphQuad(vertices, quad, color...);
  return line;
}
