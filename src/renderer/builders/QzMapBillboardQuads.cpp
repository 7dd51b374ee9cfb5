/*
 * Appends quads for images and text to a growing vertex list and measures what was appended. The
 * adding functions find their range from the list's size before and after, so it still fits while
 * later calls only append. Such a range can be passed on to the measuring functions, which give
 * the corners of the vertices in it, as a pair of points or as a rectangle for a cull object.
 */
#include "renderer/builders/QzMapBillboardQuads.h"

#include <algorithm>
#include <span>

#include "foundation/log/TopicLog.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapVBO");

Point2f cornerOf(const QzMapRectangle& rectangle, bool right, bool top) {
  return {(right ? rectangle.high : rectangle.low).x(), (top ? rectangle.high : rectangle.low).y()};
}

}  // namespace

QzMapVertexRange QzMapAddImageQuad(QzMapQuadVertices& vertices, const QzMapRectangle& place,
                                   const QzMapRectangle& texture) {
  const auto first = uint32_t(vertices.size());
  // Both triangles start at a lower corner and end at the upper left; place and texture take the
  // same corner each time, so the image is not mirrored.
  for (const auto& [right, top] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}})
    addVertex(vertices, cornerOf(place, right, top), cornerOf(texture, right, top));
  return {first, uint32_t(vertices.size()) - first};
}

QzMapTextInstruction QzMapAddHaloedText(QzMapQuadVertices& vertices,
                                        const QzMapGlyphStringPtr& glyphs,
                                        const QzMapTextLayout& layout, QzMapColor textColor,
                                        QzMapColor haloColor) {
  const auto first = uint32_t(vertices.size());
  QzMapAddText(vertices, glyphs, layout);
  const QzMapVertexRange text{first, uint32_t(vertices.size()) - first};
  return {text, haloColor.alpha != 0 ? text : QzMapVertexRange(), textColor, haloColor};
}

std::pair<Point3f, Point3f> QzMapFindBounds(const QzMapQuadVertices& vertices,
                                            QzMapVertexRange range) {
  // The sum is taken in 64 bits: in 32 bits, 4294967290 + 12 would wrap to 6 and could pass the
  // test.
  if (range.count == 0 || uint64_t(range.first) + range.count > vertices.size()) {
    QZ_LOG(topic, Warning) << "QzMapFindBounds: bad vbo segment\n";
    return {};
  }
  Point3f low = QzMapPositionOf(vertices[range.first]), high = low;
  for (const VertexTP3& vertex : std::span(vertices).subspan(range.first, range.count)) {
    for (int axis = 0; axis < 3; ++axis) {
      low[axis] = std::min(low[axis], vertex.coord[axis]);
      high[axis] = std::max(high[axis], vertex.coord[axis]);
    }
  }
  return {low, high};
}

QzMapCullObject::Rect QzMapFindBoundingRect(const QzMapQuadVertices& vertices,
                                            QzMapVertexRange range) {
  const auto [low, high] = QzMapFindBounds(vertices, range);
  return {low, high};
}
