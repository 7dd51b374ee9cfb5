#include "geometry/Matrix.h"

namespace Qz::math {

const uint8_t matrix_type::ofProduct[General + 1][General + 1] = {
    {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13},
    {1, 1, 3, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13},
    {2, 3, 2, 3, 13, 12, 12, 12, 12, 12, 12, 12, 12, 13},
    {3, 3, 3, 3, 13, 12, 12, 12, 12, 12, 12, 12, 12, 13},
    {4, 4, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13},
    {5, 5, 12, 12, 13, 1, 11, 11, 8, 11, 11, 11, 12, 13},
    {6, 6, 12, 12, 13, 11, 1, 11, 11, 9, 11, 11, 12, 13},
    {7, 7, 12, 12, 13, 11, 11, 1, 11, 11, 10, 11, 12, 13},
    {8, 8, 12, 12, 13, 8, 11, 11, 8, 11, 11, 11, 12, 13},
    {9, 9, 12, 12, 13, 11, 9, 11, 11, 9, 11, 11, 12, 13},
    {10, 10, 12, 12, 13, 11, 11, 10, 11, 11, 10, 11, 12, 13},
    {11, 11, 12, 12, 13, 11, 11, 11, 11, 11, 11, 11, 12, 13},
    {12, 12, 12, 12, 13, 12, 12, 12, 12, 12, 12, 12, 12, 13},
    {13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13, 13},
};

template <class T>
Matrix<T>::Matrix(const Scale<T>& scale) : type_(matrix_type::Scaling) {
  elements_[0] = scale.x;
  elements_[5] = scale.y;
  elements_[10] = scale.z;
}

template <class T>
Matrix<T>::Matrix(const Vec<3, T>& translation) : type_(matrix_type::Translation) {
  pe<2, T>::copy(&elements_[12], translation.data());
}

template <class T>
Matrix<T>::Matrix(const Ortho2<T>& bounds) : type_(matrix_type::ScalingTranslation) {
  const T width = bounds.right - bounds.left;
  const T height = bounds.top - bounds.bottom;
  elements_[0] = 2 / width;
  elements_[5] = 2 / height;
  elements_[12] = -(bounds.right + bounds.left) / width;
  elements_[13] = -(bounds.top + bounds.bottom) / height;
}

template <class T>
Matrix<T>::Matrix(const Frustum<T>& bounds) : type_(matrix_type::Perspective), elements_{} {
  const T width = bounds.right - bounds.left;
  const T height = bounds.top - bounds.bottom;
  const T depth = bounds.far - bounds.near;
  elements_[0] = 2 * bounds.near / width;
  elements_[5] = 2 * bounds.near / height;
  elements_[8] = (bounds.right + bounds.left) / width;
  elements_[9] = (bounds.top + bounds.bottom) / height;
  elements_[10] = -(bounds.far + bounds.near) / depth;
  elements_[11] = -1;
  elements_[14] = -2 * bounds.far * bounds.near / depth;
}

template <class T>
Matrix<T>::Matrix(const Rotate<T>& rotate) : type_(matrix_type::Linear) {
  const Vec<3, T> forward = normalize(rotate.direction);
  const Vec<3, T> side = normalize(cross(rotate.up, forward));
  pe<2, T>::copy(&elements_[0], side.data());
  pe<2, T>::copy(&elements_[4], normalize(cross(forward, side)).data());
  pe<2, T>::copy(&elements_[8], forward.data());
}

template <class T>
void Matrix<T>::setTurn(matrix_type::Type typeForX, int axis, T cosine, T sine) {
  type_ = matrix_type::Type(typeForX + axis);
  const int u = (axis + 1) % 3;
  const int v = (axis + 2) % 3;
  elements_[5 * u] = elements_[5 * v] = cosine;
  elements_[4 * u + v] = sine;
  elements_[4 * v + u] = -sine;
}

namespace {

Vec3d column(const Matrixd& m, int c) { return {m(0, c), m(1, c), m(2, c)}; }

Matrixd invertScalingTranslation(const Matrixd& m) {
  Matrixd::Elements inverse{};
  for (int i = 0; i < 3; ++i) {
    inverse[5 * i] = 1 / m(i, i);
    inverse[12 + i] = -m(i, 3) * inverse[5 * i];
  }
  inverse[15] = 1;
  return {inverse, m.type()};
}

// The rows of the inverse are the cross products of the columns.
Matrixd invertAffine(const Matrixd& m) {
  const double determinant = dot(column(m, 0), cross(column(m, 1), column(m, 2)));
  Matrixd::Elements inverse{};
  for (int r = 0; r < 3; ++r) {
    const Vec3d row = cross(column(m, (r + 1) % 3), column(m, (r + 2) % 3)) / determinant;
    for (int c = 0; c < 3; ++c) inverse[4 * c + r] = row[c];
    inverse[12 + r] = -dot(row, column(m, 3));
  }
  inverse[15] = 1;
  return {inverse, m.type()};
}

// By cofactors, which share the 2 x 2 minors of the two left and the two right columns.
Matrixd invertGeneral(const Matrixd& m) {
  const Vec3d a = column(m, 0), b = column(m, 1), c = column(m, 2), d = column(m, 3);
  const double x = m(3, 0), y = m(3, 1), z = m(3, 2), w = m(3, 3);
  const Vec3d s = cross(a, b), t = cross(c, d), u = a * y - b * x, v = c * w - d * z;
  const double determinant = dot(s, v) + dot(t, u);
  const Vec3d rows[] = {cross(b, v) + t * y, cross(v, a) - t * x, cross(d, u) + s * w,
                        cross(u, c) - s * z};
  const double lastColumn[] = {-dot(b, t), dot(a, t), -dot(d, s), dot(c, s)};
  Matrixd::Elements inverse;
  for (int r = 0; r < 4; ++r) {
    for (int k = 0; k < 3; ++k) inverse[4 * k + r] = rows[r][k] / determinant;
    inverse[12 + r] = lastColumn[r] / determinant;
  }
  return {inverse, matrix_type::General};
}

}  // namespace

// In double, since the determinant of a world's scale leaves the range of a float.
template <class T>
Matrix<T> invert(const Matrix<T>& m) {
  using namespace matrix_type;
  assert(m.type() >= Identity && m.type() <= General);
  const Matrixd wide(m);
  if (m.type() <= ScalingTranslation) return Matrix<T>(invertScalingTranslation(wide));
  if (m.type() == Perspective || m.type() == General) return Matrix<T>(invertGeneral(wide));
  return Matrix<T>(invertAffine(wide));
}

template class Matrix<float>;
template class Matrix<double>;
template Matrixf invert(const Matrixf&);
template Matrixd invert(const Matrixd&);

}  // namespace Qz::math
