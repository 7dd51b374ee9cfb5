/*
 * Builds flat textured bands for a tile's arrows and lines. The constructor scales the widths to
 * the zoom level, skips unusable arrows and appends the others to one vertex list, noting the
 * range of each under arrows or labelLines. Nothing has to be waited for, so DeliverTo succeeds at
 * its first call.
 */
#include "renderer/builders/QzMapArrowBuilder.h"

#include <cmath>

#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

using Vertices = std::vector<VertexCTP3>;

// The texture's row between tail and head, which the body stretches.
constexpr double neck = 0.4;

// A quarter turn clockwise on the ground: (0, 1) becomes (1, 0). The length stays, so a band
// reaches as far to each side as the vector is long.
Vec3d rightOf(const Vec3d& v) { return {v.y(), -v.x(), v.z()}; }

// A cut across an arrow, and the texture's row there.
struct Section {
  Point3d centre;
  double t;
};

void addBand(Vertices& vertices, const Section& front, const Section& back, const Vec3d& right,
             QzMapColor color) {
  // Two triangles of three vertices each. The factor 2 * s - 1 turns s = 0 into the left edge and
  // s = 1 into the right one.
  for (const auto& [section, s] :
       {std::pair(&front, 0), {&back, 0}, {&front, 1}, {&back, 0}, {&back, 1}, {&front, 1}}) {
    addVertex(vertices, section->centre + right * (2 * s - 1), Point2d(s, section->t),
              color.Packed());
  }
}

// `ahead` is as long as the arrow is half wide. One that is too short starts behind its start.
void addArrow(Vertices& vertices, const QzMapTileArrow& arrow, const Vec3d& ahead,
              QzMapColor color) {
  // With ahead 1 long, whole is 2 and the head takes 0.6 of it. An arrow from 0 to 10 has its tail
  // from 0 to 0.8, its body to 8.8 and its head to 10.
  const Vec3d right = rightOf(ahead), whole = ahead * 2;
  const Point3d headStart = arrow.end - whole * (1 - neck);
  // Here the head spans the whole texture with row 0 at the tip, while a full arrow has row 1
  // there.
  if (arrow.style == ArrowStyleHeadOnly)
    return addBand(vertices, {arrow.end, 0}, {headStart, 1}, right, color);
  // Moving the start back keeps head and tail in shape. An arrow from 0 to 1 with whole = 2 starts
  // at -1, and head and tail meet at -0.2, which leaves a body of no length.
  const bool tooShort = magnitude(whole) > magnitude(arrow.end - arrow.start);
  const Point3d start = tooShort ? arrow.end - whole : arrow.start;
  const Section head{headStart, neck}, tail{start + whole * neck, neck};
  addBand(vertices, {arrow.end, 1}, head, right, color);
  addBand(vertices, head, tail, right, color);
  addBand(vertices, tail, {start, 0}, right, color);
}

void addLine(Vertices& vertices, const QzMapTileArrow& line, const Vec3d& ahead, QzMapColor color) {
  // The line reaches 0.03 of ahead's length to each side, so it is 0.06 of it wide.
  const Vec3d right = rightOf(ahead) * 0.03;
  for (const auto& [s, t] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}}) {
    addVertex(vertices, (s ? line.start : line.end) + right * (2 * t - 1), Point2d(s, t),
              color.Packed());
  }
}

}  // namespace

QzMapArrowBuilder::QzMapArrowBuilder(WeakDevice renderInterface, const TilePtr& tile,
                                     double arrowWidth, QzMapColor arrowColor,
                                     double lineSegmentWidth, QzMapColor lineSegmentColor,
                                     const QzMapTileArrowsPtr& arrows)
    : QzMapTilePackage(std::move(renderInterface), tile) {
  if (!arrows) return;
  // Doubles with each level: a width of 2 at zoom 3 gives an ahead of 16, which is half the
  // arrow's breadth.
  const double scale = std::exp2(tile->GetZoomLevel());
  for (const QzMapTileArrow& arrow : *arrows) {
    // Equal ends have no direction to normalize, so this test must come first.
    if (arrow.start == arrow.end || !QzMapIsDrawable(arrow.start) || !QzMapIsDrawable(arrow.end))
      continue;
    const Vec3d ahead = normalize(arrow.end - arrow.start) * scale;
    const uint32_t first = m_geometry.Count();
    if (arrow.style == ArrowStyleLine) {
      addLine(m_geometry.vertices, arrow, ahead * lineSegmentWidth, lineSegmentColor);
      m_geometry.segments.labelLines.push_back(m_geometry.Since(first));
    } else {
      addArrow(m_geometry.vertices, arrow, ahead * arrowWidth, arrowColor);
      m_geometry.segments.arrows.push_back(m_geometry.Since(first));
    }
  }
}

bool QzMapArrowBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  tile.SetArrowRenderData(m_geometry.Release(device));
  return true;
}
