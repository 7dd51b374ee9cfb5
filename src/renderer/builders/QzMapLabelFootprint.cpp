/*
 * Reduces each glyph quad to a centre and two half-side vectors, and measures the whole label from
 * these. BoundsAlong projects all glyphs onto a level axis, its left-hand normal and the vertical;
 * the box and both rectangles come from it, along east or along textUp_, which the constructor
 * takes from the first and last glyph.
 */
#include "renderer/builders/QzMapLabelFootprint.h"

#include <algorithm>
#include <cassert>
#include <limits>

#include "renderer/buffers/QzMapVBO.h"

using namespace Qz::math;

namespace {

constexpr size_t verticesPerQuad = 6;
// Where a glyph's corners lie among its vertices.
enum Corner : size_t { lowerRight, upperRight, lowerLeft };

constexpr Vec3f east(1, 0, 0);

Vec3f leftOf(const Vec3f& v) { return {-v.y(), v.x(), 0}; }
// A quarter of the true area, as u and v are half sides: 3 for sides of 6 and 2. That is enough to
// compare.
float areaOf(const QzMapCullObject::Rect& rect) {
  return std::abs(cross(noZ(rect.u), noZ(rect.v)));
}

void addRect(std::vector<VertexCP3>& vertices, const QzMapCullObject::Rect& rect,
             QzMapColor color) {
  const auto corners = cornersAround(rect.center, rect.v, rect.u);
  for (const int i : {0, 1, 2, 0, 2, 3}) addVertex(vertices, corners[i], color.Packed());
}

}  // namespace

QzMapLabelFootprint::QzMapLabelFootprint(std::span<const VertexTP3> quads, float scale) {
  assert(!quads.empty() && quads.size() % verticesPerQuad == 0);
  glyphs_.resize(quads.size() / verticesPerQuad);
  for (Rect& glyph : glyphs_) {
    for (int i = 0; i < 3; ++i) {
      const float left = quads[lowerLeft].coord[i], right = quads[lowerRight].coord[i];
      const float top = quads[upperRight].coord[i];
      // The centre is the middle of the diagonal, so the scale leaves it in place. Corners (0, 0),
      // (4, 0) and (4, 2) at scale 1.5 give centre (2, 1), u (3, 0) and v (0, 1.5).
      glyph.center[i] = (left + top) / 2;
      glyph.u[i] = (right - left) / 2 * scale;
      glyph.v[i] = (top - right) / 2 * scale;
    }
    quads = quads.subspan(verticesPerQuad);
  }
  const Vec2f up = normalize(noZ(glyphs_.front().v + glyphs_.back().v));
  // Opposite directions can cancel out; east then keeps the axis at length 1, as BoundsAlong
  // needs.
  textUp_ = up == Vec2f() ? east : Vec3f(up.x(), up.y(), 0);
}

QzMapCullObject::Box QzMapLabelFootprint::Box() const {
  const auto [low, high] = BoundsAlong(east);
  return {low, high};
}

QzMapLabelFootprint::Rect QzMapLabelFootprint::SmallerRect() const {
  const Rect orthogonal = RectAlong(east), optimized = RectAlong(textUp_);
  return areaOf(orthogonal) < areaOf(optimized) ? orthogonal : optimized;
}

std::shared_ptr<QzMapCullObject::OutlineVBO> QzMapLabelFootprint::MakeVBO(
    Qz::Graphics::RenderInterfacePtr device, const BoundingBoxDisplayConfig& display) const {
  auto vertices = std::make_shared<std::vector<VertexCP3>>();
  for (const Rect& glyph : glyphs_) addRect(*vertices, glyph, display.labelColor);
  addRect(*vertices, RectAlong(textUp_), display.optimizedColor);
  addRect(*vertices, RectAlong(east), display.orthogonalColor);
  return std::make_shared<QzMapCullObject::OutlineVBO>(std::move(device), std::move(vertices));
}

std::pair<Point3f, Point3f> QzMapLabelFootprint::BoundsAlong(const Vec3f& axis) const {
  const Vec3f axes[] = {axis, leftOf(axis), {0, 0, 1}};
  Point3f low, high;
  for (int i = 0; i < 3; ++i) {
    float least = std::numeric_limits<float>::max(), most = -least;
    for (const auto& [center, u, v] : glyphs_) {
      const float middle = dot(toVec(center), axes[i]);
      // Half the glyph's extent on this axis, whichever way it is turned: centre (2, 1), u (2, 0)
      // and v (0, 1) reach from 0 to 4 along east.
      const float reach = std::abs(dot(u, axes[i])) + std::abs(dot(v, axes[i]));
      least = std::min(least, middle - reach);
      most = std::max(most, middle + reach);
    }
    low[i] = least;
    high[i] = most;
  }
  return {low, high};
}

QzMapLabelFootprint::Rect QzMapLabelFootprint::RectAlong(const Vec3f& axis) const {
  const auto [low, high] = BoundsAlong(axis);
  const Point3f middle = midpoint(low, high);
  const Vec3f half = high - middle;
  // Turns the middle back from the frame of the axis: for axis (0, 1, 0), x 3 and y -2 become the
  // point (2, 3).
  return {Point3f(0, 0, middle.z()) + axis * middle.x() + leftOf(axis) * middle.y(),
          axis * half.x(), leftOf(axis) * half.y()};
}
