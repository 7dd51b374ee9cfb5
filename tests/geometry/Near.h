#pragma once

#include <gmock/gmock.h>

#include <ostream>

#include "geometry/Vec.h"

namespace Qz::math {

template <int N, class T>
std::ostream& operator<<(std::ostream& stream, const Components<N, T>& p) {
  for (int i = 0; i < N; ++i) stream << (i == 0 ? "(" : ", ") << p[i];
  return stream << ")";
}

// For a point or a vector; z plays no part in one of two components.
MATCHER_P3(isAt, x, y, z, "") {
  const double wanted[] = {double(x), double(y), double(z)};
  for (size_t i = 0; i < sizeof(arg) / sizeof(arg[0]); ++i) {
    if (!(std::abs(arg[i] - wanted[i]) < 1e-5)) return false;
  }
  return true;
}
inline auto isAt(double x, double y) { return isAt(x, y, 0); }

}  // namespace Qz::math
