#pragma once

#include <utility>

#include "geometry/Vec.h"

namespace Qz::math {

// The points with ax + by + cz + d = 0.
template <class T>
struct Plane {
  Vec<3, T> normal() const { return {a, b, c}; }

  T a = 0, b = 0, c = 0, d = 0;
};

// The direction may have any length.
template <int N, class T>
struct Ray {
  Point<N, T> origin;
  Vec<N, T> direction;
};

template <class T>
Plane<T> normalize(const Plane<T>& plane) {
  const T length = magnitude(plane.normal());
  return {plane.a / length, plane.b / length, plane.c / length, plane.d / length};
}

// The point's signed distance from a normalised plane.
template <class T>
T intersect(const Plane<T>& plane, const Point<3, T>& point) {
  return dot(plane.normal(), toVec(point)) + plane.d;
}

// Whether and where the ray meets the plane; one that runs along it or away from it does not.
template <class T>
std::pair<bool, Point<3, T>> intersect(const Plane<T>& plane, const Ray<3, T>& ray) {
  const T denominator = dot(plane.normal(), ray.direction);
  if (denominator == 0) return {};
  const T t = -intersect(plane, ray.origin) / denominator;
  if (t < 0) return {};
  return {true, ray.origin + ray.direction * t};
}

}  // namespace Qz::math
