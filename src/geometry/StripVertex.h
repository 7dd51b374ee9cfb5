#pragma once

#include <utility>

#include "geometry/Vec.h"

// The vertices of triangle strips, before they are packed for the GPU.
namespace Qz::math {

// An absolute position and its texture coordinate.
using TexturedPoint = std::pair<Point3d, Point2d>;

// A vertex of a line whose width is applied when it is drawn.
struct VertexWithOffsetDatum {
  Point3d position;  // on the centre line
  Point2d texCoord;
  Vec3d offset;  // from there, for the half-width that the strip was built with
};

// The same for a line that is drawn beside its centre line.
struct VertexWithOffsetAndShiftDatum {
  Point3d position;
  Point2d texCoord;
  Vec3d offset;
  Vec3d shift;  // the direction in which the whole line moves
};

}  // namespace Qz::math
