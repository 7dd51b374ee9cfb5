#pragma once

#include <array>
#include <cassert>
#include <cmath>
#include <concepts>
#include <cstdint>

#include "geometry/Angle.h"
#include "geometry/Vec.h"

namespace Qz::math {

namespace matrix_type {
// Which elements of a matrix may differ from the identity's.
enum Type : int32_t {
  Identity,
  Scaling,
  Translation,
  ScalingTranslation,
  Perspective,
  QuarterTurnX,
  QuarterTurnY,
  QuarterTurnZ,
  RotationX,
  RotationY,
  RotationZ,
  Linear,
  Affine,
  General,
};

// The tag of a product, by the tags of its left and its right factor.
extern const uint8_t ofProduct[General + 1][General + 1];
}  // namespace matrix_type

// What matrices are built from: Matrixf(Scale<float>(2, 2, 1)), Matrixf(RotateZDeg<float>(90)).
template <class T>
struct Scale {
  constexpr Scale(T xFactor, T yFactor, T zFactor) : x(xFactor), y(yFactor), z(zFactor) {}
  T x, y, z;
};
template <class T>
struct Ortho2 {
  T left, right, bottom, top;
};
template <class T>
struct Frustum {
  T left, right, bottom, top, near, far;
};
// Turns the local z axis onto the direction and the local y axis towards up.
template <class T>
struct Rotate {
  Vec<3, T> direction, up;
};
// A right-handed turn about the x (0), y (1) or z (2) axis.
template <class T, int Axis, bool InDegrees>
struct AxisRotation {
  constexpr explicit AxisRotation(T turn) : angle(turn) {}
  T angle;
};
template <class T>
using RotateXDeg = AxisRotation<T, 0, true>;
template <class T>
using RotateYDeg = AxisRotation<T, 1, true>;
template <class T>
using RotateZDeg = AxisRotation<T, 2, true>;
template <class T>
using RotateXRad = AxisRotation<T, 0, false>;
template <class T>
using RotateYRad = AxisRotation<T, 1, false>;
template <class T>
using RotateZRad = AxisRotation<T, 2, false>;
template <class T, int Axis, int Sine>
struct QuarterTurn {};
template <class T>
using RotateXNeg90 = QuarterTurn<T, 0, -1>;
template <class T>
using RotateXPos90 = QuarterTurn<T, 0, 1>;
template <class T>
using RotateYNeg90 = QuarterTurn<T, 1, -1>;

// A 4 x 4 matrix of float or double, column by column as the GPU takes it (row r of column c is
// element 4c + r), with a tag that names its pattern. A * B applies B first.
template <class T>
class Matrix {
 public:
  using Elements = std::array<T, 16>;

  constexpr Matrix() = default;
  // The caller vouches for the tag.
  constexpr Matrix(const Elements& elements, matrix_type::Type type)
      : type_(type), elements_(elements) {}
  template <class U>
  explicit Matrix(const Matrix<U>& other) : type_(other.type()) {
    for (int i = 0; i < 16; ++i) elements_[i] = static_cast<T>(other[i]);
  }
  explicit Matrix(const Scale<T>& scale);
  explicit Matrix(const Vec<3, T>& translation);
  explicit Matrix(const Ortho2<T>& bounds);
  explicit Matrix(const Frustum<T>& bounds);
  explicit Matrix(const Rotate<T>& rotate);
  template <int Axis, bool InDegrees>
  explicit Matrix(AxisRotation<T, Axis, InDegrees> rotation) {
    const double radians = InDegrees ? toRadians(rotation.angle) : rotation.angle;
    setTurn(matrix_type::RotationX, Axis, T(std::cos(radians)), T(std::sin(radians)));
  }
  template <int Axis, int Sine>
  explicit Matrix(QuarterTurn<T, Axis, Sine>) {
    setTurn(matrix_type::QuarterTurnX, Axis, 0, Sine);
  }

  void copyMatrix(const Matrix& other) { *this = other; }

  matrix_type::Type type() const { return type_; }
  T operator[](int i) const {
    assert((i < 16) && (i >= 0));
    return elements_[i];
  }
  T operator()(int row, int column) const { return (*this)[4 * column + row]; }
  const T* data() const { return elements_.data(); }

  bool operator==(const Matrix& other) const { return elements_ == other.elements_; }

  // Sixteen vector multiplications cost less than a jump on the pair of tags to fewer scalar ones.
  Matrix operator*(const Matrix& right) const {
    using Column [[gnu::vector_size(4 * sizeof(T)), gnu::aligned(alignof(T)), gnu::may_alias]] = T;
    const Column* a = reinterpret_cast<const Column*>(data());
    Matrix product;
    product.type_ = matrix_type::Type(matrix_type::ofProduct[type_][right.type_]);
    Column* out = reinterpret_cast<Column*>(product.elements_.data());
#pragma GCC unroll 4
    for (int column = 0; column < 4; ++column) {
      const T* b = right.data() + 4 * column;
      out[column] = a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3];
    }
    return product;
  }

 private:
  void setTurn(matrix_type::Type typeForX, int axis, T cosine, T sine);

  matrix_type::Type type_ = matrix_type::Identity;
  Elements elements_{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

extern template class Matrix<float>;
extern template class Matrix<double>;
using Matrixf = Matrix<float>;
using Matrixd = Matrix<double>;

inline Matrixd toDouble(const Matrixf& m) { return Matrixd(m); }

template <class T>
Matrix<T> buildTranslate(const Vec<3, T>& v) {
  return Matrix<T>(v);
}
template <class T>
Matrix<T> buildOrtho2(T left, T right, T bottom, T top) {
  return Matrix<T>(Ortho2<T>{left, right, bottom, top});
}
template <class T>
Matrix<T> buildFrustum(T left, T right, T bottom, T top, T near, T far) {
  return Matrix<T>(Frustum<T>{left, right, bottom, top, near, far});
}
template <class T>
Matrix<T> buildRotate(const Vec<3, T>& direction, const Vec<3, T>& up) {
  return Matrix<T>(Rotate<T>{direction, up});
}
template <class T>
Matrix<T> buildRotateZDeg(T degrees) {
  return Matrix<T>(RotateZDeg<T>(degrees));
}

// A singular matrix gives elements that are not finite.
template <class T>
Matrix<T> invert(const Matrix<T>& m);
template <std::floating_point T>
constexpr T invert(T x) {
  return 1 / x;
}

// Without translation and perspective.
template <class T>
Vec<3, T> transform(const Matrix<T>& m, const Vec<3, T>& v) {
  return {m[0] * v.x() + m[4] * v.y() + m[8] * v.z(), m[1] * v.x() + m[5] * v.y() + m[9] * v.z(),
          m[2] * v.x() + m[6] * v.y() + m[10] * v.z()};
}

// With the division by w.
template <class T>
Point<3, T> transform(const Matrix<T>& m, const Point<3, T>& p) {
  const T w = m[3] * p.x() + m[7] * p.y() + m[11] * p.z() + m[15];
  return toPoint((transform(m, toVec(p)) + Vec<3, T>(m[12], m[13], m[14])) / w);
}

}  // namespace Qz::math
