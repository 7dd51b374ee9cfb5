#pragma once

#include <cmath>
#include <concepts>
#include <numbers>

namespace Qz::math {

template <std::floating_point T>
constexpr T toRadians(T degrees) {
  return degrees * (std::numbers::pi_v<T> / 180);
}
template <std::floating_point T>
constexpr T toDegrees(T radians) {
  return radians * (180 / std::numbers::pi_v<T>);
}

// The same direction in [-180, 180).
template <std::floating_point T>
T wrapDeg(T degrees) {
  const T turns = (degrees + 180) / 360;
  return (turns - std::floor(turns)) * 360 - 180;
}

// The angle a fraction t of the way from a to b along the shorter arc, in degrees.
template <std::floating_point T>
T lerpDeg(T a, std::type_identity_t<T> b, std::type_identity_t<T> t) {
  a = wrapDeg(a);
  b = wrapDeg(b);
  if (std::abs(b - a) < 180) return a + (b - a) * t;
  b += b > a ? -360 : 360;
  return wrapDeg(a + (b - a) * t);
}

}  // namespace Qz::math
