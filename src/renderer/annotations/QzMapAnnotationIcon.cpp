/*
 * Shapes the rectangle in which annotations are drawn and hit, whether its y runs up or down.
 */
#include "renderer/annotations/QzMapAnnotationIcon.h"

#include <algorithm>
#include <cmath>

using namespace Qz::math;

QzMapIconQuad QzMapIconQuad::Anchored(const QzMapAnnotationParams& params) {
  // The icon's x and y name the anchor within the picture: 16 and 0 with a size of 32 by 32 give
  // (-16, 0) to (16, 32).
  const Point3f corner(-float(params.GetIconX()), -float(params.GetIconY()), 0);
  return {corner, corner + Vec3f(float(params.GetIconWidth()), float(params.GetIconHeight()), 0)};
}

QzMapVBOPtr<VertexTP3> QzMapIconQuad::MakeVBO(
    const Qz::Graphics::RenderInterfacePtr& device) const {
  auto vertices = std::make_shared<std::vector<VertexTP3>>();
  addVertex(*vertices, upperRight, Point2f(1, 1));
  addVertex(*vertices, Point3f(lowerLeft.x(), upperRight.y(), 0), Point2f(0, 1));
  addVertex(*vertices, Point3f(upperRight.x(), lowerLeft.y(), 0), Point2f(1, 0));
  addVertex(*vertices, lowerLeft, Point2f(0, 0));
  return std::make_shared<QzMapVBO<VertexTP3>>(device, std::move(vertices));
}

float QzMapIconQuad::DistanceTo(const Point3f& point) const {
  const auto outside = [&](int axis) {
    // The corners may have y in either order, and clamp needs the lower bound first. A point 3
    // beside and 4 above the rectangle is at hypot(3, 4) = 5.
    const auto [low, high] = std::minmax(lowerLeft[axis], upperRight[axis]);
    return point[axis] - std::clamp(point[axis], low, high);
  };
  return std::hypot(outside(0), outside(1));
}
