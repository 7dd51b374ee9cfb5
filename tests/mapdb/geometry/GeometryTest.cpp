/*
 * Checks the basic shapes of the map: points made from degrees, distances and crossings of
 * segments, containment in rings, relations between rectangles and other shapes, and the box
 * around a widened line. Coordinates are whole millionths of a degree with longitude first, while
 * lengths and widths are in metres. Much of it is tables of cases at the borders, such as touching
 * edges, the poles and the far ends of the world. A small text stream is tested at the end.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/geometry/TextOutputStream.h"

namespace Qz::MapDb {
namespace {

TEST(BinPoint, comesFromDegrees) {
  // The latitude is the first argument but the second coordinate. Both are limited to their range,
  // so 91 becomes 90 degrees and 200 becomes 180.
  EXPECT_EQ(BinPoint::FromLatLon(91.0, 200.0), BinPoint(180000000, 90000000));
  // Rounds to the nearest unit: -0.4 becomes 0 and 0.5 becomes 1.
  EXPECT_EQ(BinPoint::FromLatLon(-0.0000004, 0.0000005), BinPoint(1, 0));
  // Text may have a blank in front, an exponent, and other characters after the number; text
  // without a number counts as 0.
  EXPECT_EQ(BinPoint::FromLatLon(" 48.5x", "-1.25e1"), BinPoint(-12500000, 48500000));
  EXPECT_EQ(BinPoint::FromLatLon("+.5", "north"), BinPoint(0, 500000));
  // Whole numbers are taken as millionths already, but are still limited.
  EXPECT_EQ(BinPoint::FromLatLon(-90000001, 5), BinPoint(5, -90000000));
  EXPECT_FALSE(BinPoint().IsValid());
}

TEST(BinSegment, measuresMetres) {
  const BinSegment equator({0, 0}, {1000000, 0});
  EXPECT_NEAR(equator.EarthDist(), 111319.49, 0.01);
  EXPECT_EQ(BinSegment({13000000, 52000000}, {13000000, 52000000}).EarthDist(), 0);
  // A thousandth of a degree is 111.3 m here. In the last two cases the point lies beyond an end
  // of the segment, and that end is the nearest place.
  struct {
    BinPoint from, nearest;
    double metres;
  } const cases[] = {{{500000, 1000}, {500000, 0}, 111.3},
                     {{1001000, 0}, {1000000, 0}, 111.3},
                     {{-1000, 0}, {0, 0}, 111.3}};
  for (const auto& c : cases) {
    BinPoint nearest;
    EXPECT_NEAR(equator.DistToSegment(c.from, nearest), c.metres, 0.1);
    EXPECT_EQ(nearest, c.nearest);
  }
}

TEST(BinSegment, findsCrossings) {
  // Touching counts as crossing, and segments that overlap report the place where the overlap
  // begins. The last case needs wide arithmetic, since 360000000 times 180000000 is far beyond 32
  // bits.
  struct {
    BinSegment a, b;
    bool crosses;
    BinPoint at;
  } const cases[] = {
      {{{0, 0}, {10, 10}}, {{0, 10}, {10, 0}}, true, {5, 5}},
      {{{0, 0}, {10, 10}}, {{10, 10}, {20, 0}}, true, {10, 10}},  // a common end
      {{{0, 0}, {10, 0}}, {{5, 0}, {5, 9}}, true, {5, 0}},        // an end on the other
      {{{5, 0}, {5, 9}}, {{0, 0}, {10, 0}}, true, {5, 0}},        // the same the other way
      {{{0, 0}, {10, 0}}, {{5, 0}, {15, 0}}, true, {5, 0}},       // along each other
      {{{0, 0}, {10, 0}}, {{11, 0}, {15, 0}}, false, {}},
      {{{0, 0}, {10, 10}}, {{6, 5}, {9, 2}}, false, {}},
      {{{0, 0}, {10, 10}}, {{5, 5}, {5, 5}}, false, {}},  // a single point
      // As far as the world goes.
      {{{-180000000, -90000000}, {180000000, 90000000}},
       {{-180000000, 90000000}, {180000000, -90000000}},
       true,
       {0, 0}},
  };
  for (const auto& c : cases) {
    BinPoint at;
    EXPECT_EQ(c.a.IsCross(c.b), c.crosses);
    EXPECT_EQ(c.a.IsCross(c.b, at), c.crosses);
    if (c.crosses) {
      EXPECT_EQ(at, c.at);
    }
  }
}

TEST(BinSegment, tellsPlacesAlongItself) {
  const BinSegment segment({10, 0}, {0, 40});
  double ratio = 0;
  BinPoint point;
  EXPECT_TRUE(segment.GetRatio({5, 20}, ratio));
  EXPECT_EQ(ratio, 0.5);
  // The ratio runs from 0 at the start towards the end; 0 is accepted and gives the start, but 1
  // is refused.
  EXPECT_TRUE(segment.GetTrimPoint(ratio, point));
  EXPECT_EQ(point, BinPoint(5, 20));
  EXPECT_TRUE(segment.GetTrimPoint(0, point));
  EXPECT_EQ(point, segment.start);
  EXPECT_FALSE(segment.GetTrimPoint(1, point));
  EXPECT_EQ(BinSegment({0, 0}, {5, 0}).CosinAngle({0, 7}), 1);
}

TEST(BinRing, containsWhatLiesStrictlyInside) {
  // A square with a notch in its upper side that reaches down to (5, 5). Just below the tip is
  // inside, while the tip itself, the edges and the corners count as outside.
  std::vector<BinPoint> points{{0, 0}, {0, 10}, {5, 5}, {10, 10}, {10, 0}};
  for (const int clockwise : {1, 0}) {
    const BinRing ring{points.data(), 5};
    EXPECT_EQ(ring.IsClockwise(), clockwise);
    for (const BinPoint inside : {BinPoint(5, 4), BinPoint(2, 5), BinPoint(1, 8), BinPoint(9, 5)})
      EXPECT_TRUE(ring.Contains(inside)) << inside.x << " " << inside.y;
    for (const BinPoint outside :
         {BinPoint(5, 6), BinPoint(5, 5), BinPoint(0, 5), BinPoint(5, 0), BinPoint(2, 8),
          BinPoint(10, 10), BinPoint(-1, 5), BinPoint(5, 10)})
      EXPECT_FALSE(ring.Contains(outside)) << outside.x << " " << outside.y;
    // The second pass has the same ring in the other direction, and containment must not change
    // with it.
    std::reverse(points.begin(), points.end());
  }
  EXPECT_FALSE(BinRing().Contains(0, 0));
  const BinPoint line[] = {{0, 0}, {5, 5}, {9, 9}};
  // Corners on one line have no direction, which is answered with -1.
  EXPECT_EQ((BinRing{line, 3}.IsClockwise()), -1);
  // Half a square unit far from the origin, where a float cannot tell 179999990 from 179999991.
  const BinPoint tiny[] = {{179999990, 0}, {179999990, 1}, {179999991, 1}};
  EXPECT_EQ((BinRing{tiny, 3}.IsClockwise()), 1);
}

TEST(BinRectangle, relatesToOtherThings) {
  using R = BinRectangle;
  const R box(0, 0, 10, 10);
  EXPECT_EQ(box.GetRelationship(R(10, 0, 20, 10)), R::Disjoint);  // a common edge
  EXPECT_EQ(box.GetRelationship(box), R::Inside);
  EXPECT_EQ(box.GetRelationship(R(-1, -1, 11, 11)), R::Around);
  EXPECT_EQ(box.GetRelationship(R(5, 5, 15, 8)), R::Partial);

  // Bounding boxes alone do not decide these: the line from (-5, 5) round to (20, 20) has one that
  // encloses the box, yet it stays outside.
  struct {
    std::vector<BinPoint> line;
    R::Relation relation;
  } const cases[] = {
      {{{1, 1}, {10, 10}}, R::Inside},
      {{{-3, 9}, {3, 15}}, R::Disjoint},  // outside past the north-west corner
      {{{-3, 7}, {3, 13}}, R::Partial},   // through that corner
      {{{-5, 5}, {5, 5}}, R::Partial},
      {{{-5, 5}, {-5, 9}, {-5, 20}, {20, 20}}, R::Disjoint},
      {{{1, 1}, {2, 2}, {15, 2}}, R::Partial},
  };
  for (const auto& c : cases) {
    const auto count = static_cast<uint32_t>(c.line.size());
    EXPECT_EQ(box.GetRelationship(BinPolyline{count, c.line.data()}), c.relation);
    if (count == 2) {
      EXPECT_EQ(box.GetRelationship(BinSegment(c.line[0], c.line[1])), c.relation);
    }
  }
}

TEST(BinRectangle, growsFromNothing) {
  BinRectangle box;
  box.Union(BinPoint(5, 6));
  EXPECT_EQ(box, BinRectangle(5, 6, 5, 6));
  box.Union(BinPoint(1, 9));
  EXPECT_EQ(box, BinRectangle(1, 6, 5, 9));
  // A rectangle of no width is ignored, although a single point does make the box grow.
  box.Union(BinRectangle(7, 7, 7, 20));  // without extent
  EXPECT_EQ(box, BinRectangle(1, 6, 5, 9));
  box.Union(BinRectangle(0, 7, 2, 20));
  EXPECT_EQ(box, BinRectangle(0, 6, 5, 20));
}

TEST(BinBandHull, hasABoxEvenAtThePoles) {
  // A width of 1000 m adds 9000 units on each side at the equator and twice that in longitude at
  // 60 degrees, where a degree is half as long. That wider margin holds for the point at 59
  // degrees too, giving 5 + 18000. At the pole the box takes in all longitudes.
  struct {
    std::vector<BinPoint> points;
    double width;
    BinRectangle box;
  } const cases[] = {
      {{{0, 0}}, 1000, {-9000, -9000, 9000, 9000}},
      {{{0, 60000000}, {5, 59000000}}, 1000, {-18000, 58991000, 18005, 60009000}},
      {{{5, 90000000}}, 1000, {-180000000, 89991000, 180000000, 90000000}},
      {{{179999999, 0}}, 1e12, {-180000000, -90000000, 180000000, 90000000}},
  };
  for (const auto& c : cases) {
    BinRectangle box;
    BinBandHull{c.width, c.points}.GetBoundingBox(box);
    EXPECT_EQ(box, c.box);
  }
}

TEST(TextOutputStream, collectsText) {
  TextOutputStream out;
  EXPECT_EQ(out.WriteString("ab"), 2);
  // Null writes nothing and is no error.
  EXPECT_EQ(out.WriteString(nullptr), 0);
  out.WriteBytes("x", 1);
  EXPECT_EQ(out.WriteString("c"), 1);
  EXPECT_EQ(out.Text(), "abc");
}

}  // namespace
}  // namespace Qz::MapDb
