/*
 * Runs the line and polygon algorithms on small shapes whose results can be worked out by hand.
 * Most of the polyline checks share the line bend, two sides of 10 that meet at a right angle. For
 * the cutter, edgeOf wraps a list of points as an edge with one segment, and run copies a segment
 * back out for comparison. Tessellated polygons are judged by their signed area, which does not
 * depend on how the triangles were chosen.
 */
#include "Near.h"
#include "geometry/EdgeCutter.h"
#include "geometry/Graph.h"
#include "geometry/Outline.h"
#include "geometry/Polyline.h"
#include "geometry/Tessellator.h"

namespace Qz::math {
namespace {

using namespace edge_cutter;
using testing::ElementsAre;

const Polyline bend{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};

TEST(Polyline, IsMeasuredAndWalked) {
  EXPECT_EQ(length({{0, 0, 0}, {3, 4, 0}, {3, 4, 12}}), 17);
  EXPECT_THAT(findPointAlongLinearSpline(15, bend), isAt(10, 5));
  EXPECT_THAT(findPointAlongLinearSpline(25, bend), isAt(10, 15));
  EXPECT_THAT(findPointAlongLinearSpline(-5, bend), isAt(-5, 0));
  EXPECT_THAT(findPointAlongLinearSpline(0, {{1, 1, 0}, {1, 1, 0}}), isAt(1, 1));
  // Of the 20 units, the dashes cover 0 to 5, 7 to 13 and 15 to 20. The results are pairs of ends,
  // so the corner inside the second dash is not among them.
  EXPECT_THAT(dash(bend, 6, 2), ElementsAre(isAt(0, 0), isAt(5, 0), isAt(7, 0), isAt(10, 3),
                                            isAt(10, 5), isAt(10, 10)));
  EXPECT_THAT(FindBounds({{0, 0, 0}, {-4, 9, 1}, {2, 2, 0}}),
              testing::Pair(isAt(-4, 0, 0), isAt(2, 9, 1)));
}

TEST(Polyline, HasAnOutlineOnEachSide) {
  std::deque<EdgeJoint> left, right;
  edgeToOutline(bend, left, right, 1);
  ASSERT_EQ(right.size(), 3u);
  EXPECT_THAT(right[1].point, isAt(11, -1));
  // The mitre lies 1 before the start of the second side, which is 10 long: -1 / 10.
  EXPECT_DOUBLE_EQ(right[1].t, -0.1);
  EXPECT_THAT(left[1].point, isAt(9, 1));
  EXPECT_THAT(left[2].point, isAt(9, 10));
  // The outlines are appended to the three joints already there, so the middle of this line is
  // number 4.
  edgeToOutline({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, left, right, 1);
  EXPECT_THAT(left[4].point, isAt(1, 1));
  EXPECT_THAT(intersect(Ray<2, double>{{0, 0}, {1, 0}}, Ray<2, double>{{2, 5}, {0, 3}}),
              isAt(2, 0));
}

TEST(Graph, YieldsTheSegmentsOfAllEdges) {
  Graph<double> graph;
  for (const Polyline& edge : {Polyline(), bend, {{7, 7, 7}}, {{1, 1, 0}, {2, 2, 0}}})
    graph.NewEdge() = edge;
  Polyline ends;
  for (const auto& [from, to] : graph) ends.push_back(to);
  EXPECT_THAT(ends, ElementsAre(isAt(10, 0), isAt(10, 10), isAt(2, 2)));
}

// A segment's last iterator points at its last point, not past it, so the list must not be empty.
edge_cutter::Edge edgeOf(std::list<Point3d> points) {
  const auto list = std::make_shared<std::list<Point3d>>(std::move(points));
  return {list,
          std::make_shared<std::deque<Segment>>(1, Segment{list->begin(), std::prev(list->end())})};
}

Polyline run(const edge_cutter::Edge& edge, int i) {
  return Polyline(edge.segments->at(i).first, std::next(edge.segments->at(i).last));
}

TEST(EdgeCutter, PiecesShareTheirBorderAndStayAsTheyWereCut) {
  // The way back from x = 10 to x = 2 meets x = 5 after 5/8 of its length, hence y = 0.625.
  const auto [low, high] = cutEdge<0>(edgeOf({{0, 0, 0}, {10, 0, 0}, {2, 1, 0}}), 5);
  EXPECT_THAT(run(high, 0), ElementsAre(isAt(5, 0), isAt(10, 0), isAt(5, 0.625)));
  // This adds points to the list that low shares, but outside low's two segments, so low must read
  // the same afterwards.
  cutEdge<0>(high, 7);
  EXPECT_THAT(run(low, 0), ElementsAre(isAt(0, 0), isAt(5, 0)));
  EXPECT_THAT(run(low, 1), ElementsAre(isAt(5, 0.625), isAt(2, 1)));

  const auto [below, above] = cutEdge<1>(low, 1);
  EXPECT_EQ(below.segments->size(), 2u);
  EXPECT_FALSE(above.segments);
  // Three points at first, two from the cut at 5 and two from the cut at 7; the cut at y = 1 adds
  // none.
  EXPECT_EQ(below.points->size(), 7u);
}

TEST(EdgeCutter, SimplifiesToATolerance) {
  const auto simplified = [](std::list<Point3d> points, double tolerance) {
    return *simplify(edgeOf(std::move(points)).segments->front(), {1, 0, 0}, tolerance);
  };
  const std::list<Point3d> bump{{0, 0, 0}, {1, 0.26, 0}, {2, 0.5, 0}, {4, 0, 0}};
  EXPECT_THAT(simplified(bump, 0.6), ElementsAre(isAt(-1, 0), isAt(3, 0)));
  // The top at 0.5 is as far off as the tolerance and stays. The point at 0.26 is then about 0.01
  // from the line to the top and goes.
  EXPECT_THAT(simplified(bump, 0.5), ElementsAre(isAt(-1, 0), isAt(1, 0.5), isAt(3, 0)));
  EXPECT_EQ(simplified({{0, 0, 0}, {3, 0, 0}, {0, 0, 0}}, 1).size(), 3u) << "a loop";
  EXPECT_EQ(simplified({{0, 0, 0}}, 1).size(), 1u);
}

TEST(Tessellator, FillsByWinding) {
  const Polyline square{{0, 0, 2}, {4, 0, 2}, {4, 4, 2}, {0, 4, 2}};
  const Polyline inner{{1, 1, 2}, {2, 1, 2}, {2, 2, 2}, {1, 2, 2}};
  const Polyline hole(inner.rbegin(), inner.rend());
  const Polyline eight{{0, 0, 2}, {4, 4, 2}, {4, 0, 2}, {0, 4, 2}};
  const Polyline broken{{0, 0, 2}, {4, 0, 2}, {NAN, 1, 2}, {4, 4, 2}};
  // Any winding but 0 fills: the inner square winds twice and adds nothing, while the reversed one
  // cancels out to a hole. Without its NAN corner the broken ring is half the square.
  const std::pair<std::deque<Polyline>, double> cases[] = {
      {{square}, 16}, {{square, hole}, 15}, {{square, inner}, 16},
      {{hole}, 1},    {{eight}, 8},         {{broken}, 8}};
  for (const auto& [rings, expected] : cases) {
    const Polyline t = *polygonToTriangles(rings);
    double area = 0;
    for (size_t i = 0; i < t.size(); i += 3)
      area += cross(t[i + 1] - t[i], t[i + 2] - t[i]).z() / 2;
    EXPECT_DOUBLE_EQ(area, expected);
    for (const Point3d& p : t) EXPECT_NEAR(p.z(), 2, 1e-9);
  }
  EXPECT_FALSE(polygonToTriangles({}));
  EXPECT_FALSE(polygonToTriangles({Polyline(), Polyline{{0, 0, 0}, {1, 1, 0}}}));
}

TEST(Tessellator, GivesUpWhatCrossesItselfEverywhere) {
  const auto ring = [](size_t corners, size_t step) {
    Polyline points;
    for (size_t i = 0; i < corners; ++i) {
      const double angle = 2 * M_PI * static_cast<double>(i * step) / static_cast<double>(corners);
      points.push_back({std::cos(angle), std::sin(angle), 0});
    }
    return points;
  };
  // Each side runs almost straight across the circle, which makes 2001 * 999 crossings, about two
  // million.
  EXPECT_FALSE(polygonToTriangles({ring(2001, 1000)})) << "a star that would take many seconds";
  EXPECT_TRUE(polygonToTriangles({ring(2001, 1)}));
}

}  // namespace
}  // namespace Qz::math
