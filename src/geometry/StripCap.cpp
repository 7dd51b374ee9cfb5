/*
 * Computes the four corners of the square that closes one end of a line, relative to the end point
 * and scaled by the half-width. One overload holds the geometry. The second adds the end point to
 * those offsets, and the third runs the first on the base part of its argument and then reads the
 * finished offsets to fill in the shifts, so that order matters.
 */
#include "geometry/StripCap.h"

namespace Qz::math {

void GenerateEdgeCapTriStrip(TriStripWithOffset& strip, const Point3d& point,
                             const Vec3d& direction, double width, StripCap::eStripPosition where) {
  const Vec3d along = direction * width;
  const Vec3d side = sideNormal(direction) * width;
  strip.position = point;
  if (where == StripCap::eStripStart) {
    // Heading (1, 0) with width 2, along is (2, 0) and side (0, -2), so the corners are (-2, 2),
    // (-2, -2), (0, 2) and (0, -2).
    strip.offset = {-along - side, side - along, -side, side};
    strip.texCoord = {{{0, 0}, {0, 1}, {0.5, 0}, {0.5, 1}}};
  } else {
    strip.offset = {-side, side, along - side, along + side};
    strip.texCoord = {{{0.5, 0}, {0.5, 1}, {1, 0}, {1, 1}}};
  }
}

void GenerateEdgeCapTriStrip(TriStrip& strip, const Point3d& point, const Vec3d& direction,
                             double width, StripCap::eStripPosition where) {
  TriStripWithOffset cap;
  GenerateEdgeCapTriStrip(cap, point, direction, width, where);
  strip.texCoord = cap.texCoord;
  for (int i = 0; i < 4; ++i) strip.position[i] = point + cap.offset[i];
}

// Both outer corners move as the right one does, so a shifted line's caps lengthen too.
void GenerateEdgeCapTriStrip(TriStripWithOffsetAndShift& strip, const Point3d& point,
                             const Vec3d& direction, double width, StripCap::eStripPosition where) {
  GenerateEdgeCapTriStrip(static_cast<TriStripWithOffset&>(strip), point, direction, width, where);
  const Vec3d normal = normalize(sideNormal(direction));
  if (where == StripCap::eStripStart) {
    // offset[1] is the outer right corner here, as offset[3] is at the end.
    strip.shift = {strip.offset[1], strip.offset[1], normal, normal};
  } else {
    strip.shift = {normal, normal, strip.offset[3], strip.offset[3]};
  }
}

}  // namespace Qz::math
