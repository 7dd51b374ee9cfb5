/*
 * Checks matrices that carry a tag, type(), telling which of their elements are fixed zeros and
 * ones. A wrong tag would let later products leave out elements that matter, so products and
 * inverses are checked for their values and their tags over one sample of each tag. The rest
 * covers the builders, box tests against a frustum, rays, angles and quaternions.
 */
#include "Near.h"
#include "geometry/BoundingBox.h"
#include "geometry/Matrix.h"
#include "geometry/Quat.h"

namespace Qz::math {
namespace {

// Unequal factors and offsets make swapped axes or signs show up.
const Matrixd scaling(Scale<double>(2, 3, 5)), translation(Vec3d(7, -11, 13));

// One matrix of each tag, with all its free elements in use.
std::vector<Matrixd> samples() {
  const Matrixd linear = buildRotate(Vec3d(1, 2, 3), Vec3d(0, 1, 1)) * scaling;
  const Matrixd frustum = buildFrustum(-1.0, 2.0, -3.0, 5.0, 2.0, 9.0);
  // The order has to follow the numbers of the tags, as fitsItsTag uses a tag as the index.
  return {Matrixd(),
          scaling,
          translation,
          translation * scaling,
          frustum,
          Matrixd(RotateXNeg90<double>()) * scaling,
          Matrixd(RotateYNeg90<double>()) * scaling,
          Matrixd({0, 2, 0, 0, -3, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 1}, matrix_type::QuarterTurnZ),
          Matrixd(RotateXDeg<double>(20)) * scaling,
          Matrixd(RotateYRad<double>(1)) * scaling,
          buildRotateZDeg(50.0) * scaling,
          linear,
          translation * linear,
          frustum * translation * linear};
}

// Whether the matrix has the fixed elements of its tag, which are the zeros and ones of its sample.
bool fitsItsTag(const Matrixd& m) {
  const Matrixd sample = samples()[m.type()];
  for (int i = 0; i < 16; ++i) {
    // Other elements of the sample are free. A free element that happened to be 0 or 1 would be
    // taken for a fixed one.
    if ((sample[i] == 0 || sample[i] == 1) && std::abs(m[i] - sample[i]) > 1e-12) return false;
  }
  return true;
}

TEST(Matrix, ProductsAreRightAndTheirTagsTrue) {
  const std::vector<Matrixd> all = samples();
  for (int tag = 0; tag < 14; ++tag) ASSERT_EQ(all[tag].type(), tag);
  for (const Matrixd& a : all) {
    for (const Matrixd& b : all) {
      const Matrixd product = a * b;
      EXPECT_TRUE(fitsItsTag(product)) << a.type() << " * " << b.type();
      for (int i = 0; i < 16; ++i) {
        double sum = 0;
        // Element i is in row i % 4 and column i / 4, as the columns lie one after another.
        for (int k = 0; k < 4; ++k) sum += a(i % 4, k) * b(k, i / 4);
        ASSERT_NEAR(product[i], sum, 1e-9);
      }
    }
  }
  const Matrixf none = Matrixf(RotateXNeg90<float>()) * Matrixf(RotateXPos90<float>());
  EXPECT_EQ(none, Matrixf());
  // The turns cancel to the identity's elements, but the tag is the wider one of a scaling, which
  // is true as well.
  EXPECT_EQ(none.type(), matrix_type::Scaling);
}

TEST(Matrix, InversesUndo) {
  for (const Matrixd& m : samples()) {
    const Matrixd inverse = invert(m);
    // The inverse of a frustum has other elements in use than the frustum, so it can't keep the
    // tag.
    EXPECT_EQ(inverse.type(),
              m.type() == matrix_type::Perspective ? matrix_type::General : m.type());
    for (int i = 0; i < 16; ++i) EXPECT_NEAR((m * inverse)[i], Matrixd()[i], 1e-9) << m.type();
  }
  // The product of the three factors, 1e-60, is zero as a float, so a determinant in that type
  // would spoil the inverse.
  const Matrixf tiny = buildRotateZDeg(90.0f) * Matrixf(Scale<float>(1e-20f, 1e-20f, 1e-20f));
  EXPECT_FLOAT_EQ(invert(tiny)[10], 1e20f);
}

TEST(Matrix, BuildersMovePointsAsNamed) {
  const Point3d p(1, 2, 3);
  // The right factor acts first: 1 * 2 + 7 = 9. A vector, in the next line, isn't translated.
  EXPECT_THAT(transform(translation * scaling, p), isAt(9, -5, 28));
  EXPECT_THAT(transform(translation * scaling, toVec(p)), isAt(2, 6, 15));
  EXPECT_THAT(transform(Matrixd(RotateXDeg<double>(90)), p), isAt(1, -3, 2));
  EXPECT_THAT(transform(Matrixd(RotateYDeg<double>(90)), p), isAt(3, 2, -1));
  EXPECT_THAT(transform(buildRotateZDeg(90.0), p), isAt(-2, 1, 3));
  EXPECT_THAT(transform(Matrixd(RotateXNeg90<double>()), p), isAt(1, 3, -2));
  EXPECT_THAT(transform(Matrixd(RotateYNeg90<double>()), p), isAt(-3, 2, 1));
  // Z turns to the first vector and Y to the part of the second at right angles to it; lengths
  // don't count. So (1, 2, 3) becomes 3 along X, 1 along Y and 2 along Z.
  EXPECT_THAT(transform(buildRotate(Vec3d(2, 0, 0), Vec3d(1, 0, 1)), p), isAt(3, 1, 2));
  EXPECT_THAT(transform(buildOrtho2(1.0, 5.0, 0.0, 2.0), p), isAt(-1, 1, 3));
  const Matrixd frustum = buildFrustum(-1.0, 3.0, -1.0, 1.0, 1.0, 10.0);
  EXPECT_THAT(transform(frustum, Point3d(-1, 1, -1)), isAt(-1, 1, -1));
  // A far corner: at ten times the near distance, 3 and -1 grow to 30 and -10.
  EXPECT_THAT(transform(frustum, Point3d(30, -10, -10)), isAt(1, -1, 1));
}

TEST(Frustum, KeepsBoxesThatReachIntoIt) {
  const FrustumVisibilityTest<double> sees(buildFrustum(-1.0, 1.0, -1.0, 1.0, 1.0, 3.0));
  EXPECT_TRUE(sees({{0, 0, -2}, {0, 0, 0}}));
  // A box is a centre and full sizes: this one starts at 3 - 1.1 = 1.9, just inside the border at
  // 2.
  EXPECT_TRUE(sees({{3, 0, -2}, {2.2, 1, 0}}));
  // The centre is behind the eye, but the box encloses the whole frustum.
  EXPECT_TRUE(sees({{0, 0, 5}, {100, 100, 100}}));
  for (const Point3d& outside :
       {Point3d(5, 0, -2), {-5, 0, -2}, {0, 5, -2}, {0, -5, -2}, {0, 0, -4}}) {
    EXPECT_FALSE(sees({outside, {1, 1, 1}})) << outside;
  }
  EXPECT_FALSE(sees({{0, 0, -0.5}, {1, 1, 1}})) << "it only touches the near plane";
  // Bits 0, 1 and 2 of the number choose the upper side in X, Y and Z: 5 is upper, lower, upper.
  EXPECT_THAT((BoundingBox<double>{{1, 1, 1}, {2, 4, 6}}.corner(5)), isAt(2, -1, 4));
}

TEST(Plane, IsHitOnlyAhead) {
  // The plane z = 1. The ray falls from 5 by 2 per step, so it hits after two steps, at x = 2.
  const Plane<float> ground{0, 0, 1, -1};
  const auto [hit, point] = intersect(ground, Ray<3, float>{{0, 0, 5}, {1, 0, -2}});
  EXPECT_TRUE(hit);
  EXPECT_THAT(point, isAt(2, 0, 1));
  EXPECT_FALSE(intersect(ground, Ray<3, float>{{0, 0, 5}, {1, 0, 0}}).first);
  EXPECT_FALSE(intersect(ground, Ray<3, float>{{0, 0, 5}, {1, 0, 2}}).first);
}

TEST(Angles, TurnTheShortWay) {
  EXPECT_NEAR(lerpDeg(170.0, -170, 0.5), -180, 1e-9);
  EXPECT_NEAR(lerpDeg(10.0, 30, 0.5), 20, 1e-9);
  // A quarter of the 20 degrees from 350 to 10 leads to 355, given as -5.
  EXPECT_NEAR(lerpDeg(350.0, 10, 0.25), -5, 1e-9);
  // The axis needn't have length 1, and in the next line one of no length means no turn.
  EXPECT_THAT(transform(Quat<double>(toRadians(90.0), {0, 0, 3}), Vec3d(1, 0, 0)), isAt(0, 1, 0));
  EXPECT_THAT(transform(Quat<double>(1, {}), Vec3d(1, 2, 3)), isAt(1, 2, 3));
}

}  // namespace
}  // namespace Qz::math
