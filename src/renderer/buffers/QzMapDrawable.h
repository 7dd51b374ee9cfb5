#pragma once

#include <algorithm>

#include "geometry/GlobalCoordinates.h"
#include "geometry/Polyline.h"

// Whether a position from outside, global or relative, may become a vertex: it is a number, and not
// many worlds away, so that sums and squares of its kind stay numbers in single precision too.
inline bool QzMapIsDrawable(const Qz::math::Point3d& point) {
  constexpr double reach = 16.0 * Qz::math::MaxGlobalCoordinate();
  return std::abs(point.x()) < reach && std::abs(point.y()) < reach && std::abs(point.z()) < reach;
}

inline bool QzMapIsDrawable(const Qz::math::Polyline& points) {
  return std::ranges::all_of(points, [](const auto& point) { return QzMapIsDrawable(point); });
}
