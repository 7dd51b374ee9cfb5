#pragma once

#include <cmath>

#include "geometry/GlobalCoordinates.h"

// Whether a position from a source, global or relative to a tile, is made of numbers and lies near
// the world. Any other would spoil the vertices around it.
inline bool QzMapIsPlausible(const Qz::math::Point3d& point) {
  constexpr double reach = 4.0 * Qz::math::MaxGlobalCoordinate();
  return std::abs(point.x()) < reach && std::abs(point.y()) < reach && std::abs(point.z()) < reach;
}
