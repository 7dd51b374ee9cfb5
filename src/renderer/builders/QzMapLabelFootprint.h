#pragma once

#include <span>
#include <vector>

#include "gl/RenderInterface.h"
#include "renderer/culling/QzMapCullObject.h"
#include "renderer/packages/BoundingBoxDisplayConfig.h"

// The room that a label along a line claims: that of its glyphs, each scaled about its centre.
class QzMapLabelFootprint {
 public:
  using Rect = QzMapCullObject::Rect;

  // Of one glyph or more, as QzMapAddGlyphQuad writes them.
  QzMapLabelFootprint(std::span<const Qz::math::VertexTP3> quads, float scale);

  QzMapCullObject::Box Box() const;
  // The one along the text, unless the one along the axes is smaller.
  Rect SmallerRect() const;
  // The glyphs and both rectangles as triangles, for debugging.
  std::shared_ptr<QzMapCullObject::OutlineVBO> MakeVBO(
      Qz::Graphics::RenderInterfacePtr device, const BoundingBoxDisplayConfig& display) const;

 private:
  // The least and the greatest corner, with x along a level axis of length 1.
  std::pair<Qz::math::Point3f, Qz::math::Point3f> BoundsAlong(const Qz::math::Vec3f& axis) const;
  Rect RectAlong(const Qz::math::Vec3f& axis) const;

  std::vector<Rect> glyphs_;
  Qz::math::Vec3f textUp_;
};
