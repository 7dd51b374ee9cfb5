/*
 * Provides small vector arithmetic in which displacements and positions are separate types. Vec
 * and Point inherit the same storage from Components, but the operators differ: two points
 * subtract to a Vec, a Vec moves a Point, and two points cannot be added. Arithmetic on points
 * goes through toVec and toPoint, and the element loops are in pe. dot is the base of magnitude
 * and normalize.
 */
#pragma once

#include <array>
#include <cassert>
#include <cmath>
#include <type_traits>

// Displacements and positions of two or three components: plain values, zero unless told otherwise.

template <class T>
T invSqrt(T x) {
  // Zero gives infinity in floating point, so normalize tests for it first.
  return T(1) / std::sqrt(x);
}

namespace Qz::math {

// Element-wise helpers over the components 0 to I of raw arrays.
template <int I, class T>
struct pe {
  static constexpr void copy(T* out, const T* a) {
    for (int i = 0; i <= I; ++i) out[i] = a[i];
  }
  // out may be the same array as a, since each element is read before it is written. The operators
  // below rely on this.
  static constexpr void add(T* out, const T* a, const T* b) {
    for (int i = 0; i <= I; ++i) out[i] = a[i] + b[i];
  }
  static constexpr void sub(T* out, const T* a, const T* b) {
    for (int i = 0; i <= I; ++i) out[i] = a[i] - b[i];
  }
  static constexpr void scale(T* out, const T* a, T s) {
    for (int i = 0; i <= I; ++i) out[i] = a[i] * s;
  }
};

// The storage that Vec and Point share.
template <int I, class T>
class Components {
 public:
  constexpr Components() = default;
  constexpr Components(T x, T y) requires(I == 2) : values_{x, y} {}
  constexpr Components(T x, T y, T z) requires(I == 3) : values_{x, y, z} {}

  constexpr T& operator[](int i) {
    // Checked only in builds without NDEBUG.
    assert((i < I) && (i >= 0));
    return values_[i];
  }
  constexpr const T& operator[](int i) const {
    assert((i < I) && (i >= 0));
    return values_[i];
  }
  constexpr T& x() { return values_[0]; }
  constexpr T& y() { return values_[1]; }
  // std::get checks its index at compile time, so calling z() on a value of two components does
  // not compile. The class itself still does, because unused members of a template are not
  // instantiated.
  constexpr T& z() { return std::get<2>(values_); }
  constexpr T x() const { return values_[0]; }
  constexpr T y() const { return values_[1]; }
  constexpr T z() const { return std::get<2>(values_); }
  constexpr T* data() { return values_.data(); }
  constexpr const T* data() const { return values_.data(); }

  // Exact, without a tolerance; a value with a NaN component is not even equal to itself.
  constexpr bool operator==(const Components&) const = default;

 protected:
  template <class U>
  constexpr void convertFrom(const Components<I, U>& other) {
    // Double to float loses precision. The constructors that call this are explicit, so it does
    // not happen unasked.
    for (int i = 0; i < I; ++i) values_[i] = static_cast<T>(other[i]);
  }

 private:
  std::array<T, I> values_{};
};

template <int N, class T>
struct Vec : Components<N, T> {
  using Components<N, T>::Components;
  // The same vector in another precision.
  template <class U>
  constexpr explicit Vec(const Vec<N, U>& other) {
    this->convertFrom(other);
  }
  static constexpr Vec zero() { return {}; }
};

template <int N, class T>
struct Point : Components<N, T> {
  using Components<N, T>::Components;
  // The same point in another precision.
  template <class U>
  constexpr explicit Point(const Point<N, U>& other) {
    this->convertFrom(other);
  }
};

using Vec2f = Vec<2, float>;
using Vec3f = Vec<3, float>;
using Vec2d = Vec<2, double>;
using Vec3d = Vec<3, double>;
using Point2f = Point<2, float>;
using Point3f = Point<3, float>;
using Point2d = Point<2, double>;
using Point3d = Point<3, double>;

// A factor that takes no part in deducing the element type.
template <class T>
using Scalar = std::type_identity_t<T>;

template <int N, class T>
constexpr Vec<N, T> toVec(const Point<N, T>& p) {
  Vec<N, T> result;
  pe<N - 1, T>::copy(result.data(), p.data());
  return result;
}
template <int N, class T>
constexpr Point<N, T> toPoint(const Vec<N, T>& v) {
  Point<N, T> result;
  pe<N - 1, T>::copy(result.data(), v.data());
  return result;
}

template <int N, class T>
constexpr Vec<N, T> operator+(Vec<N, T> a, const Vec<N, T>& b) {
  pe<N - 1, T>::add(a.data(), a.data(), b.data());
  return a;
}
template <int N, class T>
constexpr Vec<N, T> operator-(Vec<N, T> a, const Vec<N, T>& b) {
  pe<N - 1, T>::sub(a.data(), a.data(), b.data());
  return a;
}
// The factor does not help to deduce T, so a Vec3f times 2.0 compiles and stays float.
template <int N, class T>
constexpr Vec<N, T> operator*(Vec<N, T> v, Scalar<T> s) {
  pe<N - 1, T>::scale(v.data(), v.data(), s);
  return v;
}
template <int N, class T>
constexpr Vec<N, T> operator*(Scalar<T> s, const Vec<N, T>& v) {
  return v * s;
}
template <int N, class T>
constexpr Vec<N, T> operator/(const Vec<N, T>& v, Scalar<T> s) {
  // With integers the reciprocal would be 0 for a divisor above 1.
  static_assert(std::is_floating_point_v<T>);
  // Divides once for all components, so the last bit can differ from dividing each one.
  return v * (T(1) / s);
}
template <int N, class T>
constexpr Vec<N, T> operator-(const Vec<N, T>& v) {
  return v * T(-1);
}
template <int N, class T>
constexpr Vec<N, T> operator-(const Point<N, T>& p, const Point<N, T>& q) {
  return toVec(p) - toVec(q);
}
template <int N, class T>
constexpr Point<N, T> operator+(const Point<N, T>& p, const Vec<N, T>& v) {
  return toPoint(toVec(p) + v);
}
template <int N, class T>
constexpr Point<N, T> operator-(const Point<N, T>& p, const Vec<N, T>& v) {
  return toPoint(toVec(p) - v);
}

template <int N, class T>
constexpr T dot(const Vec<N, T>& a, const Vec<N, T>& b) {
  T sum = a[0] * b[0];
  for (int i = 1; i < N; ++i) sum += a[i] * b[i];
  return sum;
}
// Positive when b points to the left of a: (1, 0) and (0, 1) give 1, and exchanging them gives -1.
template <class T>
constexpr T cross(const Vec<2, T>& a, const Vec<2, T>& b) {
  return a.x() * b.y() - b.x() * a.y();
}
template <class T>
constexpr Vec<3, T> cross(const Vec<3, T>& a, const Vec<3, T>& b) {
  return {a.y() * b.z() - a.z() * b.y(), a.z() * b.x() - a.x() * b.z(),
          a.x() * b.y() - a.y() * b.x()};
}
template <int N, class T>
T magnitude(const Vec<N, T>& v) {
  return std::sqrt(dot(v, v));
}
// The zero vector stays what it is.
template <int N, class T>
Vec<N, T> normalize(const Vec<N, T>& v) {
  const T squared = dot(v, v);
  // The comparison is also false for NaN and for a vector so short that its square underflows to
  // 0, so these give the zero vector too.
  return squared > 0 ? v * invSqrt(squared) : Vec<N, T>();
}
template <class T>
constexpr Vec<2, T> noZ(const Vec<3, T>& v) {
  return {v.x(), v.y()};
}
template <class T>
constexpr Point<2, T> noZ(const Point<3, T>& p) {
  return {p.x(), p.y()};
}
template <int N, class T>
constexpr Point<N, T> midpoint(const Point<N, T>& p, const Point<N, T>& q) {
  return toPoint((toVec(p) + toVec(q)) * T(0.5));
}

// Whether p lies strictly inside the convex quadrilateral a, b, c, d, wound either way.
template <class T>
constexpr bool surrounds(const Point<2, T>& p, const Point<2, T>& a, const Point<2, T>& b,
                         const Point<2, T>& c, const Point<2, T>& d) {
  // Gives 1 when p is left of the line, -1 when it is right and 0 when it is on it. In the square
  // (0, 0), (2, 0), (2, 2), (0, 2) the point (1, 1) gives 1 four times, while (3, 1) gives 1 and
  // then -1.
  const auto side = [&p](const Point<2, T>& from, const Point<2, T>& to) {
    const T area = cross(to - from, p - from);
    return (area > 0) - (area < 0);
  };
  const int first = side(a, b);
  return side(b, c) == first && side(c, d) == first && side(d, a) == first;
}

}  // namespace Qz::math
