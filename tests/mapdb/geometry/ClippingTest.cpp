/*
 * Checks how segments, polylines and areas are cut at a rectangle. Segments and areas are held
 * against tables of cases, and polylines against the runs of points that remain inside. A last
 * test cuts random areas along a grid and compares the sum of the pieces with the whole, which
 * needs no expected shapes. Areas rely on direction: outer rings run clockwise and holes the other
 * way, so that areaOf gives holes a negative sign.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "mapdb/geometry/Clipping.h"

namespace Qz::MapDb {
namespace {

using Ring = std::vector<BinPoint>;
using testing::ElementsAre;

const BinRectangle Box(0, 0, 10, 10);

// One segment with the answers of both kinds of trimming; piece counts only where the answer is
// true.
struct SegmentCase {
  BinSegment segment;
  const char* name;
  bool clipped;  // what Trim answers
  bool inside;   // what TrimEx answers
  BinSegment piece;
};

// Trim and LB_Clip answer true when something was cut off and a piece remains, so a segment wholly
// inside gives false. TrimEx accepts that one, but refuses a segment that runs along the boundary.
TEST(Clipping, cutsSegmentsAtTheBox) {
  const SegmentCase cases[] = {
      {{{-10, 5}, {20, 5}}, "through", true, true, {{0, 5}, {10, 5}}},
      {{{5, 5}, {5, 30}}, "out of it", true, true, {{5, 5}, {5, 10}}},
      {{{2, 3}, {10, 8}}, "inside, up to the boundary", false, true, {{2, 3}, {10, 8}}},
      {{{-10, 5}, {5, -10}}, "past a corner", false, false, {}},
      {{{-5, 5}, {5, -5}}, "through a corner", false, false, {}},
      {{{-5, 5}, {0, 5}}, "up to the boundary", false, false, {}},
      {{{0, 2}, {0, 8}}, "on the boundary", false, false, {}},
      {{{0, -5}, {0, 15}}, "along the boundary", true, false, {{0, 0}, {0, 10}}},
      {{{20, 0}, {30, 10}}, "beside", false, false, {}},
  };
  for (const SegmentCase& c : cases) {
    SCOPED_TRACE(c.name);
    BinSegment piece;
    EXPECT_EQ(Box.Trim(c.segment, piece), c.clipped);
    // Where nothing is clipped, piece is compared with itself, so its content after a false answer
    // is left open.
    EXPECT_EQ(piece, c.clipped ? c.piece : piece);
    BinSegment other;
    EXPECT_EQ(Box.LB_Clip(c.segment, other), c.clipped);
    EXPECT_EQ(other, c.clipped ? c.piece : other);
    EXPECT_EQ(Box.TrimEx(c.segment, piece), c.inside);
    EXPECT_EQ(piece, c.inside ? c.piece : piece);
  }
}

// The points of each run inside the box.
std::vector<Ring> trimmed(const Ring& line, const BinRectangle& box = Box) {
  std::vector<TrimPolylineResult> runs;
  const bool found = box.Trim(BinPolyline{static_cast<uint32_t>(line.size()), line.data()}, runs);
  // The answer must agree with the list: true exactly when there is at least one run.
  EXPECT_EQ(found, !runs.empty());
  std::vector<Ring> result;
  for (const TrimPolylineResult& run : runs) {
    Ring buffer;
    PointBufInfo info;
    // A run is turned into points with the help of the original line, so the same points must be
    // passed here as to Trim.
    EXPECT_TRUE(run.CopyResult(line.data(), static_cast<uint32_t>(line.size()), buffer, info));
    EXPECT_EQ(info.count, buffer.size());
    result.push_back(buffer);
  }
  return result;
}

TEST(Clipping, trimsPolylinesToRuns) {
  EXPECT_THAT(trimmed({{-5, 5}, {5, 5}, {5, 8}, {15, 8}}),
              ElementsAre(Ring{{0, 5}, {5, 5}, {5, 8}, {10, 8}}));
  // The line leaves through the top and comes back, which gives two runs in the order of travel.
  EXPECT_THAT(trimmed({{1, 1}, {1, 20}, {9, 20}, {9, 1}}),
              ElementsAre(Ring{{1, 1}, {1, 10}}, Ring{{9, 10}, {9, 1}}));
  EXPECT_THAT(trimmed({{1, 1}, {2, 2}}), ElementsAre(Ring{{1, 1}, {2, 2}}));
  EXPECT_THAT(trimmed({{-5, 5}, {5, -5}}), ElementsAre());
  EXPECT_THAT(trimmed({{1, 1}}), ElementsAre());
  // Cut one unit before the end of a segment that is longer than a float can tell.
  EXPECT_THAT(trimmed({{99999999, 0}, {0, 0}}, {1, -5, 200000000, 5}), testing::SizeIs(1));
  // Here the cut is one unit after the start: as floats, 99999999 and 99999998 are both 100000000.
  EXPECT_THAT(trimmed({{99999999, 0}, {0, 0}}, {0, -5, 99999998, 5}), testing::SizeIs(1));
}

// Holds the rings of an area one after another in points. Each entry of ends is the index just
// past its ring, so two rings of four corners give 4 and 8.
struct Area {
  Ring points;
  std::vector<int32_t> ends;

  Area(std::initializer_list<Ring> rings) {
    for (const Ring& ring : rings) add(ring);
  }
  void add(const Ring& ring) {
    points.insert(points.end(), ring.begin(), ring.end());
    ends.push_back(static_cast<int32_t>(points.size()));
  }
  int clip(const BinRectangle& box, ClipPolygonResults& results) const {
    // The polygon only points into this Area's vectors, so they must not change during the call.
    return box.Clip(
        BinPolygonComplete{points.data(), ends.data(), static_cast<uint32_t>(ends.size())},
        results);
  }
};

// An empty rings with a filled outer means that the number and kind of pieces are checked, but not
// their corners.
struct AreaCase {
  const char* name;
  Area area;
  std::vector<Ring> rings;
  std::vector<bool> outer;
};

TEST(Clipping, cutsAreasAtTheBox) {
  const Ring whole{{0, 0}, {0, 10}, {10, 10}, {10, 0}};
  const Ring around{{-9, -9}, {-9, 19}, {19, 19}, {19, -9}};
  // small and hole are the same square in opposite directions; the direction is what makes the
  // second one a hole.
  const Ring small{{2, 2}, {2, 4}, {4, 4}, {4, 2}}, hole{{2, 2}, {4, 2}, {4, 4}, {2, 4}};
  // Holes that stay whole come before the outer ring in the results. A hole that crosses the edge
  // is no ring of its own any more but becomes part of the outer outline, as in the last case.
  const AreaCase cases[] = {
      {"the right half",
       {{{5, -5}, {5, 15}, {15, 15}, {15, -5}}},
       {{{5, 0}, {5, 10}, {10, 10}, {10, 0}}},
       {true}},
      {"inside", {small}, {small}, {true}},
      {"inside with a hole", {whole, hole}, {hole, whole}, {false, true}},
      {"inside with a hole of one point", {small, {{3, 3}}}, {small}, {true}},
      {"around", {around}, {whole}, {true}},
      {"around with a hole inside", {around, hole}, {hole, whole}, {false, true}},
      {"around, but the box lies in a hole",
       {around, {{-1, -1}, {11, -1}, {11, 11}, {-1, 11}}},
       {},
       {}},
      {"beside", {{{20, 0}, {20, 5}, {25, 5}}}, {}, {}},
      {"touching from outside", {{{10, 0}, {10, 5}, {25, 5}}}, {}, {}},
      {"two teeth", {{{2, 5}, {4, 20}, {8, 20}, {8, 5}, {6, 15}, {4, 15}}}, {}, {true, true}},
      {"a hole over the edge",
       {around, {{2, 5}, {4, 5}, {4, 15}, {2, 15}}},
       {{{4, 5}, {4, 10}, {10, 10}, {10, 0}, {0, 0}, {0, 10}, {2, 10}, {2, 5}}},
       {true}},
  };
  for (const AreaCase& c : cases) {
    SCOPED_TRACE(c.name);
    ClipPolygonResults results;
    EXPECT_EQ(c.area.clip(Box, results), static_cast<int>(c.outer.size()));
    EXPECT_EQ(results.outer, c.outer);
    EXPECT_TRUE(c.rings.empty() || results.rings.size() == c.rings.size());
    // Bounded by both sizes, so a wrong number of rings fails above without reading past the end
    // here.
    for (size_t i = 0; i < c.rings.size() && i < results.rings.size(); ++i) {
      Ring found = results.rings[i];
      // A ring may start at any of its corners, so it is rotated until it matches or has gone
      // round once. The direction still has to be right.
      for (size_t turn = 0; turn < found.size() && found != c.rings[i]; ++turn)
        std::rotate(found.begin(), found.begin() + 1, found.end());
      EXPECT_EQ(found, c.rings[i]);
    }
  }
}

// Adds up the cross products of neighbouring corners, the last one paired with the first. The
// square from 0 to 10, taken clockwise, gives 200 and so an area of 100; an empty ring gives 0.
// The factor 1.0 moves the products to double before they can overflow an int.
double areaOf(const Ring& ring) {
  double twice = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const BinPoint &a = ring[i], &b = ring[(i + 1) % ring.size()];
    twice += 1.0 * b.x * a.y - 1.0 * a.x * b.y;
  }
  return twice / 2;  // positive when clockwise
}

// A star-shaped ring with the given number of corners.
Ring star(std::mt19937& random, int corners, double radius, bool clockwise) {
  std::uniform_real_distribution<double> reach(0.5, 1);
  Ring ring;
  for (int i = 0; i < corners; ++i) {
    // A negative angle step walks clockwise. Each corner lies between half the radius and the full
    // radius from the centre, before its coordinates are cut to whole numbers.
    const double angle = (clockwise ? -i : i) * 2 * M_PI / corners, r = radius * reach(random);
    ring.push_back(
        {static_cast<int32_t>(r * std::cos(angle)), static_cast<int32_t>(r * std::sin(angle))});
  }
  return ring;
}

// An area cut along a grid: the pieces together are as large as the area. The small sizes put many
// corners right on the grid's lines, where mistakes live.
TEST(Clipping, conservesArea) {
  // The fixed seed repeats the same areas in each run, so a reported size and round can be found
  // again.
  std::mt19937 random(7);
  for (const int size : {6, 12, 40, 1000, 30000000}) {
    for (int round = 0; round < 300; ++round) {
      Area area{star(random, 4 + round % 40, size, true)};
      if (round % 2) area.add(star(random, 3 + round % 7, size * 0.4, false));
      // Splits the points at the end of the first ring. In even rounds there is no hole, the
      // second range is empty and adds 0.
      const double expected = areaOf({area.points.begin(), area.points.begin() + area.ends[0]}) +
                              areaOf({area.points.begin() + area.ends[0], area.points.end()});
      double sum = 0;
      // Eight steps each way cover the area: size 40 gives a step of 13 and a grid from -52 to 52.
      const int step = std::max(1, size / 3);
      for (int x = -4 * step; x < 4 * step; x += step)
        for (int y = -4 * step; y < 4 * step; y += step) {
          ClipPolygonResults results;
          EXPECT_GE(area.clip({x, y, x + step, y + step}, results), 0);
          for (const Ring& ring : results.rings) sum += areaOf(ring);
        }
      // Each crossing of a line is rounded by less than a unit.
      ASSERT_NEAR(sum, expected, 4.0 * size) << size << " " << round;
    }
  }
}

}  // namespace
}  // namespace Qz::MapDb
