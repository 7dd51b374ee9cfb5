#pragma once

#include <array>

#include "geometry/Vec.h"

// The square ends of a strip. Corners 0 and 1 are one cross-section, left side first, and 2 and 3
// the next. The start shows the left half of the texture and the end its right half, so a disc
// makes them round.
namespace Qz::math {

// The direction turned to the right of travel.
constexpr Vec3d sideNormal(const Vec3d& direction) {
  return {direction.y(), -direction.x(), direction.z()};
}

struct StripCap {
  enum eStripPosition { eStripStart, eStripEnd };
  std::array<Point2d, 4> texCoord;
};

struct TriStrip : StripCap {
  std::array<Point3d, 4> position;
};

struct TriStripWithOffset : StripCap {
  Point3d position;
  std::array<Vec3d, 4> offset;
};

struct TriStripWithOffsetAndShift : TriStripWithOffset {
  std::array<Vec3d, 4> shift;
};

// At the first or last point of a line of this half-width, with the unit direction of travel there.
void GenerateEdgeCapTriStrip(TriStrip& strip, const Point3d& point, const Vec3d& direction,
                             double width, StripCap::eStripPosition where);
void GenerateEdgeCapTriStrip(TriStripWithOffset& strip, const Point3d& point,
                             const Vec3d& direction, double width, StripCap::eStripPosition where);
void GenerateEdgeCapTriStrip(TriStripWithOffsetAndShift& strip, const Point3d& point,
                             const Vec3d& direction, double width, StripCap::eStripPosition where);

}  // namespace Qz::math
