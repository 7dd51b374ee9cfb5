#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <ostream>

#include "geometry/Matrix.h"
#include "geometry/Vec.h"

// The footprints of labels, icons and models, and their exact overlap tests. Sides and axes are
// half-extents: they reach from the centre to the border. Nothing here allocates.
namespace Qz::math {

// The parallelogram center +- u +- v.
template <class T>
struct OrientedBoundingRect {
  OrientedBoundingRect() = default;
  OrientedBoundingRect(const Point<3, T>& middle, const Vec<3, T>& halfU, const Vec<3, T>& halfV)
      : center(middle), u(halfU), v(halfV) {}
  // Along x and y, between two opposite corners.
  OrientedBoundingRect(const Point<3, T>& a, const Point<3, T>& b)
      : center(midpoint(a, b)), u((b.x() - a.x()) / 2, 0, 0), v(0, (b.y() - a.y()) / 2, 0) {}

  Point<3, T> center;
  Vec<3, T> u, v;
};

template <class T>
struct OrientedBoundingRect2 {
  OrientedBoundingRect2() = default;
  explicit OrientedBoundingRect2(const OrientedBoundingRect<T>& r)
      : center(noZ(r.center)), u(noZ(r.u)), v(noZ(r.v)) {}

  Point<2, T> center;
  Vec<2, T> u, v;
};

template <class T>
struct OrientedBoundingBox {
  OrientedBoundingBox() = default;
  // Along the axes, between two opposite corners.
  OrientedBoundingBox(const Point<3, T>& a, const Point<3, T>& b) : center(midpoint(a, b)) {
    for (int i = 0; i < 3; ++i) axis[i][i] = (b[i] - a[i]) / 2;
  }

  // Bit k of i chooses the positive end of axis k.
  Point<3, T> corner(int i) const {
    assert((i >= 0) && (i < 8));
    Point<3, T> result = center;
    for (int k = 0; k < 3; ++k) result = i >> k & 1 ? result + axis[k] : result - axis[k];
    return result;
  }
  // Of the two faces across axis i, the one that looks towards +z: in eye space, the seen one.
  OrientedBoundingRect<T> face(int i) const {
    assert((i >= 0) && (i < 3));
    const Vec<3, T>& next = axis[(i + 1) % 3];
    const Vec<3, T>& last = axis[(i + 2) % 3];
    if (axis[i].z() > 0) return {center + axis[i], next, last};
    return {center - axis[i], -last, -next};
  }

  Point<3, T> center;
  std::array<Vec<3, T>, 3> axis;
};

template <int N, class T>
std::array<Point<N, T>, 4> cornersAround(const Point<N, T>& center, const Vec<N, T>& u,
                                         const Vec<N, T>& v) {
  return {center - u - v, center - u + v, center + u + v, center + u - v};
}

// A rectangle with corners of its own, which follow a perspective one by one.
template <class T>
struct OrientedBoundingTetragon {
  OrientedBoundingTetragon() = default;
  explicit OrientedBoundingTetragon(const OrientedBoundingRect<T>& r)
      : center(r.center), u(r.u), v(r.v), corners(cornersAround(center, u, v)) {}
  OrientedBoundingTetragon(const Point<3, T>& middle, const Vec<3, T>& halfU,
                           const Vec<3, T>& halfV, const Point<3, T>* four)
      : center(middle), u(halfU), v(halfV), corners{four[0], four[1], four[2], four[3]} {}

  Point<3, T> center;
  Vec<3, T> u, v;
  std::array<Point<3, T>, 4> corners;  // -u-v, -u+v, +u+v, +u-v
};

template <class T>
struct OrientedBoundingTetragon2 {
  OrientedBoundingTetragon2() = default;
  explicit OrientedBoundingTetragon2(const OrientedBoundingTetragon<T>& t)
      : center(noZ(t.center)), u(noZ(t.u)), v(noZ(t.v)) {
    for (int i = 0; i < 4; ++i) corners[i] = noZ(t.corners[i]);
  }
  explicit OrientedBoundingTetragon2(const OrientedBoundingRect2<T>& r)
      : center(r.center), u(r.u), v(r.v), corners(cornersAround(center, u, v)) {}

  Point<2, T> center;
  Vec<2, T> u, v;
  std::array<Point<2, T>, 4> corners;
};

template <class T>
OrientedBoundingBox<T> transform(const Matrix<T>& m, const OrientedBoundingBox<T>& box) {
  OrientedBoundingBox<T> result;
  result.center = transform(m, box.center);
  for (int k = 0; k < 3; ++k)
    result.axis[k] = transform(m, box.center + box.axis[k]) - result.center;
  return result;
}

template <class T>
OrientedBoundingRect<T> transform(const Matrix<T>& m, const OrientedBoundingRect<T>& r) {
  const Point<3, T> center = transform(m, r.center);
  return {center, transform(m, r.center + r.u) - center, transform(m, r.center + r.v) - center};
}

// u and v keep only their directions.
template <class T>
OrientedBoundingTetragon<T> transform(const Matrix<T>& m, OrientedBoundingTetragon<T> t) {
  t.center = transform(m, t.center);
  t.u = transform(m, t.u);
  t.v = transform(m, t.v);
  for (Point<3, T>& corner : t.corners) corner = transform(m, corner);
  return t;
}

// The point in the rectangle's own frame, where the rectangle reaches from -1 to 1.
template <class T>
Point<2, T> transform(const OrientedBoundingRect<T>& r, const Point<2, T>& p) {
  const OrientedBoundingRect2<T> flat(r);
  const Vec<2, T> d = p - flat.center;
  return {dot(d, flat.u) / dot(flat.u, flat.u), dot(d, flat.v) / dot(flat.v, flat.v)};
}

template <class T>
OrientedBoundingRect<T> operator*(const OrientedBoundingRect<T>& r, Scalar<T> s) {
  return {r.center, r.u * s, r.v * s};
}

template <class T>
std::ostream& operator<<(std::ostream& stream, const OrientedBoundingRect<T>& r) {
  return stream << "obr center: (" << r.center.x() << ", " << r.center.y() << ", " << r.center.z()
                << ")";
}

// Whether a part of the box lies strictly behind the plane through p with the normal n.
template <class T>
bool collide(const OrientedBoundingBox<T>& box, const Point<3, T>& p, const Vec<3, T>& n) {
  for (int i = 0; i < 8; ++i) {
    if (dot(box.corner(i) - p, n) < 0) return true;
  }
  return false;
}

// Boxes that only touch do not collide. Only faces separate, not pairs of edges.
template <class T>
bool collide(const OrientedBoundingBox<T>& a, const OrientedBoundingBox<T>& b) {
  using Box = OrientedBoundingBox<T>;
  const auto radius = [](const Box& box) {
    return magnitude(box.axis[0] + box.axis[1] + box.axis[2]);
  };
  const auto reachesBehindFaces = [](const Box& own, const Box& other) {
    return std::all_of(own.axis.begin(), own.axis.end(), [&](const Vec<3, T>& axis) {
      const Vec<3, T> n = dot(axis, other.center - own.center) > 0 ? axis : -axis;
      return collide(other, own.center + n, n);
    });
  };
  if (magnitude(b.center - a.center) > radius(a) + radius(b)) return false;
  return reachesBehindFaces(a, b) && reachesBehindFaces(b, a);
}

// Whether a part of the tetragon lies on the line a-b or on the side that n points away from.
template <class T>
bool collide(const OrientedBoundingTetragon2<T>& t, const Vec<2, T>& n, const Point<2, T>& a,
             const Point<2, T>& b) {
  const Vec<2, T> line = b - a;
  const T side = cross(n, line);
  return std::any_of(t.corners.begin(), t.corners.end(),
                     [&](const Point<2, T>& c) { return cross(c - a, line) * side <= 0; });
}

// Tetragons that touch collide. The sides of a mirrored one separate nothing.
template <class T>
bool collide(const OrientedBoundingTetragon2<T>& a, const OrientedBoundingTetragon2<T>& b) {
  using Tetragon = OrientedBoundingTetragon2<T>;
  const auto radius = [](const Tetragon& t) {
    T squared = 0;
    for (const Point<2, T>& c : t.corners)
      squared = std::max(squared, dot(c - t.center, c - t.center));
    return std::sqrt(squared);
  };
  const auto reachesBehindSides = [](const Tetragon& own, const Tetragon& other) {
    const auto reachesBehind = [&](const Vec<2, T>& axis, int firstCorner) {
      const bool ahead = dot(axis, other.center - own.center) > 0;
      const int first = ahead ? firstCorner : firstCorner + 2;
      return collide(other, ahead ? axis : -axis, own.corners[first % 4],
                     own.corners[(first + 1) % 4]);
    };
    const bool upright = cross(own.u, own.v) > 0;
    return reachesBehind(upright ? own.v : own.u, 1) && reachesBehind(upright ? own.u : own.v, 2);
  };
  if (magnitude(b.center - a.center) > radius(a) + radius(b)) return false;
  return reachesBehindSides(a, b) && reachesBehindSides(b, a);
}

}  // namespace Qz::math
