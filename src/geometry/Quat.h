/*
 * Builds rotations from an axis and an angle, chains them by multiplication and turns vectors with
 * them; nothing here brings a product back to unit length.
 */
#pragma once

#include <cmath>
#include <limits>

#include "geometry/Vec.h"

namespace Qz::math {

// A rotation as a unit quaternion.
template <class T>
struct Quat {
  constexpr Quat() = default;
  constexpr Quat(T scalar, T i, T j, T k) : w(scalar), x(i), y(j), z(k) {}
  // In radians; an axis of no length gives the identity.
  Quat(T angle, const Vec<3, T>& axis) {
    const T length = magnitude(axis);
    if (length <= std::numeric_limits<T>::epsilon()) return;
    // Half the angle, because transform multiplies by q on both sides; dividing by length allows
    // an axis of any other length.
    const Vec<3, T> v = axis * (std::sin(angle / 2) / length);
    *this = {std::cos(angle / 2), v.x(), v.y(), v.z()};
  }

  T w = 1, x = 0, y = 0, z = 0;
};

template <class T>
constexpr Quat<T> operator*(const Quat<T>& a, const Quat<T>& b) {
  return {
      a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
      a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z, a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x};
}

template <class T>
constexpr Vec<3, T> transform(const Quat<T>& q, const Vec<3, T>& v) {
  // The conjugate equals the inverse only at unit length: a q of length 2 would also stretch v
  // fourfold.
  const Quat<T> turned = q * Quat<T>(0, v.x(), v.y(), v.z()) * Quat<T>(q.w, -q.x, -q.y, -q.z);
  return {turned.x, turned.y, turned.z};
}

}  // namespace Qz::math
