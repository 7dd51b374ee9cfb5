#pragma once

#include <utility>
#include <vector>

#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/text/QzMapTextLayout.h"

// What the builders of labels and icons share. Quads are two counter-clockwise triangles.

using QzMapQuadVertices = std::vector<Qz::math::VertexTP3>;

// By its lower left and upper right corner.
struct QzMapRectangle {
  Qz::math::Point2f low, high;
};

QzMapVertexRange QzMapAddImageQuad(QzMapQuadVertices& vertices, const QzMapRectangle& place,
                                   const QzMapRectangle& texture);
// A visible halo is drawn from the text's own vertices.
QzMapTextInstruction QzMapAddHaloedText(QzMapQuadVertices& vertices,
                                        const QzMapGlyphStringPtr& glyphs,
                                        const QzMapTextLayout& layout, QzMapColor textColor,
                                        QzMapColor haloColor);

inline Qz::math::Point3f QzMapPositionOf(const Qz::math::VertexTP3& vertex) {
  return {vertex.coord[0], vertex.coord[1], vertex.coord[2]};
}
// The least and the greatest corner. A range that is empty or too long is logged, and gives zeros.
std::pair<Qz::math::Point3f, Qz::math::Point3f> QzMapFindBounds(const QzMapQuadVertices& vertices,
                                                                QzMapVertexRange range);
QzMapCullObject::Rect QzMapFindBoundingRect(const QzMapQuadVertices& vertices,
                                            QzMapVertexRange range);
