#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>

#include "geometry/Matrix.h"
#include "geometry/Plane.h"

namespace Qz::math {

// A box along the axes.
template <class T>
struct BoundingBox {
  // Bits 0, 1 and 2 of i choose the greater x, y and z.
  Point<3, T> corner(int i) const {
    assert((i >= 0) && (i < 8));
    Point<3, T> result = center;
    for (int axis = 0; axis < 3; ++axis) result[axis] += size[axis] * T(i >> axis & 1 ? 0.5 : -0.5);
    return result;
  }

  Point<3, T> center;
  Vec<3, T> size;  // whole edge lengths
};

// Tells which boxes a camera may see. It errs towards "visible" near the frustum's edges.
template <class T>
class FrustumVisibilityTest {
 public:
  // From projection * view * model.
  explicit FrustumVisibilityTest(const Matrix<T>& m) {
    for (int i = 0; i < 6; ++i) {
      const auto coefficient = [&](int c) { return m(3, c) + (i % 2 ? -1 : 1) * m(i / 2, c); };
      planes_[i] =
          normalize(Plane<T>{coefficient(0), coefficient(1), coefficient(2), coefficient(3)});
    }
  }

  bool operator()(const BoundingBox<T>& box) const {
    const auto holdsCenter = [&](const Plane<T>& p) { return intersect(p, box.center) >= 0; };
    const auto holdsACorner = [&](const Plane<T>& p) {
      const T reach = std::abs(p.a * box.size.x()) + std::abs(p.b * box.size.y()) +
                      std::abs(p.c * box.size.z());
      return intersect(p, box.center) + reach / 2 > 0;
    };
    return std::all_of(planes_.begin(), planes_.end(), holdsCenter) ||
           std::all_of(planes_.begin(), planes_.end(), holdsACorner);
  }

 private:
  std::array<Plane<T>, 6> planes_;  // left, right, bottom, top, near, far; normals point inwards
};

}  // namespace Qz::math
