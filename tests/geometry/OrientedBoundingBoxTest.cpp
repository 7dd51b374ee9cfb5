/*
 * Compares collide with a slower check on random shapes, and pins down touching, perspective and
 * face layout with fixed ones. The slower check finds overlap by crossing sides (sidesCross) or by
 * a centre that lies inside the other shape (holds). Both work on the 2D tetragon that flat makes
 * of a rectangle.
 */
#include <random>

#include "Near.h"
#include "geometry/OrientedBoundingBox.h"

namespace Qz::math {
namespace {

using Box = OrientedBoundingBox<float>;
using Rect = OrientedBoundingRect<float>;
using Tetragon = OrientedBoundingTetragon2<float>;

Tetragon flat(const Rect& rect) { return Tetragon(OrientedBoundingTetragon<float>(rect)); }

bool sidesCross(const Tetragon& a, const Tetragon& b) {
  // The product is negative when both ends of side k lie strictly on opposite sides of the line
  // through side i; an end on the line gives 0 and does not count.
  const auto separates = [](const Tetragon& line, int i, const Tetragon& other, int k) {
    const Point2f from = line.corners[i];
    const Vec2f side = line.corners[(i + 1) % 4] - from;
    return cross(side, other.corners[k] - from) * cross(side, other.corners[(k + 1) % 4] - from) <
           0;
  };
  for (int i = 0; i < 16; ++i) {
    if (separates(a, i / 4, b, i % 4) && separates(b, i % 4, a, i / 4)) return true;
  }
  return false;
}

bool holds(const Tetragon& t, const Point2f& p) {
  return surrounds(p, t.corners[0], t.corners[1], t.corners[2], t.corners[3]);
}

TEST(OrientedShapes, CollideWhenSidesCrossOrOneHoldsTheOther) {
  std::mt19937 random(1);
  const auto upTo = [&](float most) {
    return std::uniform_real_distribution<float>(0.1f, most)(random);
  };
  // Depth is the same for every box and the turn is about z, so boxes collide exactly when their
  // outlines do.
  const auto anyBox = [&] {
    const Point3f corner(upTo(5), upTo(2), 1);
    return transform(buildTranslate(Vec3f(upTo(10), upTo(10), 0)) * buildRotateZDeg(upTo(360)),
                     Box(toPoint(-toVec(corner)), corner));
  };
  int collisions = 0;
  for (int i = 0; i < 2000; ++i) {
    const Box boxA = anyBox(), boxB = anyBox();
    const Tetragon a = flat(boxA.face(2)), b = flat(boxB.face(2));
    // If no sides cross, overlapping shapes lie one inside the other, so the outer one holds the
    // inner one's centre.
    const bool overlap = sidesCross(a, b) || holds(a, b.center) || holds(b, a.center);
    ASSERT_EQ(collide(a, b), overlap) << i;
    ASSERT_EQ(collide(boxA, boxB), overlap) << i;
    collisions += overlap;
  }
  EXPECT_GT(collisions, 200);
}

TEST(OrientedShapes, TouchingCountsForTetragonsButNotForBoxes) {
  const Point3f a(0, 0, 0), b(2, 2, 2), c(2, 0, 0), d(4, 2, 2);
  EXPECT_TRUE(collide(flat(Rect(a, b)), flat(Rect(c, d))));
  EXPECT_FALSE(collide(Box(a, b), Box(c, d)));
}

TEST(OrientedShapes, FollowAPerspectiveAndTellWhereAPointLies) {
  const Rect floor({0, -1, -3}, {1, 0, 0}, {0, 0, -1});
  const auto seen = transform(buildFrustum(-1.f, 1.f, -1.f, 1.f, 1.f, 9.f),
                              OrientedBoundingTetragon<float>(floor));
  // Corner 0 is centre - u - v = (-1, -1, -2), and dividing by the depth 2 gives (-0.5, -0.5).
  EXPECT_THAT(noZ(seen.corners[0]), isAt(-0.5, -0.5));
  EXPECT_THAT(noZ(seen.corners[2]), isAt(0.25, -0.25));
  EXPECT_THAT(transform(Rect({1, 1, 0}, {0, 2, 0}, {-4, 0, 0}) * 2, Point2f(3, 3)),
              isAt(0.5, -0.25));
  const Rect back = Box({0, 0, 2}, {2, 4, 0}).face(2);
  EXPECT_THAT(back.center, isAt(1, 2, 2));
  EXPECT_THAT(back.u, isAt(0, -2));
}

}  // namespace
}  // namespace Qz::math
