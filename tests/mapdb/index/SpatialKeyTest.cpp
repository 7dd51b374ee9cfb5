/*
 * Checks the numbering of map cells by a quadtree whose cells follow a space-filling curve, and
 * the searches built on it. Points, rectangles, lines and polygons get the key of a cell that
 * takes them, and queries turn an area into ranges of keys. The central rule is that a query's
 * ranges hold the key of each object it touches. Other tests go back from keys to cells, walk the
 * cells by distance, and cut lines and polygons into parts per cell, whose areas must add up to
 * the whole.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

#include "mapdb/geometry/Clipping.h"
#include "mapdb/index/SpatialKeyGenerator.h"
#include "mapdb/query/PolygonPart.h"

namespace Qz::MapDb {
namespace {

using KeyLib::Box;
using KeyLib::Key;
using KeyLib::noKey;
using KeyLib::PointLL;
using testing::ElementsAre;
using Ranges = std::vector<SpatialKeyRange>;

constexpr float finest = 1048576;

// A square on the equator: its key plane is as wide as the box, but for a rounding.
const Box Square{{-1000, 0}, {1000, 2000}};

// Cells are numbered along the curve, each parent after its four children.
TEST(SpatialKeys, numberCellsAlongTheCurve) {
  // With levels 0 to 2 a cell of level 1 takes five keys, four for its children and one for
  // itself. The north-east cell comes fourth, so its keys start at 3 * 5 = 15, and its last child
  // gets 15 + 3 = 18. With one level, or with the root alone, counting starts at 0 again. A point
  // outside the box has no key.
  struct {
    int first, deepest;
    BinPoint place;
    Key key;
  } const cases[] = {
      {0, 1, {100, 900}, 0},    {0, 1, {100, -900}, 1}, {0, 1, {1900, -900}, 2},
      {0, 1, {1900, 900}, 3},   {0, 0, {100, 900}, 0},  {1, 1, {1900, 900}, 3},
      {0, 2, {1, 999}, 0},      {0, 2, {1, -999}, 6},   {0, 2, {1999, 999}, 18},
      {0, 1, {2001, 0}, noKey},
  };
  for (const auto& c : cases) {
    const SpatialKeyGenerator keys(Square, c.first, c.deepest, 0, finest);
    EXPECT_EQ(keys.IndexKey(c.place), c.key) << c.deepest << " " << c.place.x << " " << c.place.y;
  }
}

// The curve through the 64 cells of the third level, north at the top. It passes through all four
// of its states on the second level, and the fourth level shows the state that each cell is in.
TEST(SpatialKeys, followOneCurveThroughAllItsStates) {
  constexpr Key curve[8][8] = {{0, 3, 4, 5, 58, 59, 60, 63},     {1, 2, 7, 6, 57, 56, 61, 62},
                               {14, 13, 8, 9, 54, 55, 50, 49},   {15, 12, 11, 10, 53, 52, 51, 48},
                               {16, 17, 30, 31, 32, 33, 46, 47}, {19, 18, 29, 28, 35, 34, 45, 44},
                               {20, 23, 24, 27, 36, 39, 40, 43}, {21, 22, 25, 26, 37, 38, 41, 42}};
  // First and deepest level are the same, so no parents are numbered between the cells: the keys
  // run from 0 to 63 and from 0 to 255.
  const SpatialKeyGenerator third(Square, 3, 3, 0, finest), fourth(Square, 4, 4, 0, finest);
  std::map<Key, BinPoint> cells;  // of the fourth level
  for (int row = 0; row < 16; ++row)
    for (int column = 0; column < 16; ++column) {
      // The 2000 units of the square make 16 cells of 125, whose middles start at 62 and, from the
      // north, at 938. Two rows and two columns of them share one cell of the third level.
      const BinPoint middle(62 + 125 * column, 938 - 125 * row);
      EXPECT_EQ(third.IndexKey(middle), curve[row / 2][column / 2]) << row << " " << column;
      cells[fourth.IndexKey(middle)] = middle;
    }
  for (Key key = 1; key < 256; ++key) {
    // The lookup throws if a key is missing, so the 256 cells must have 256 different keys. A
    // distance of 125 means a common edge; a diagonal step would give 250.
    const BinPoint from = cells.at(key - 1), to = cells.at(key);
    EXPECT_EQ(std::abs(to.x - from.x) + std::abs(to.y - from.y), 125) << "no neighbour: " << key;
  }
}

TEST(SpatialKeys, giveObjectsAcrossAnEdgeToTheCellThatTakesThem) {
  // The rectangle lies across x = 1000, the edge between the two northern cells. Without a margin
  // just the root holds it, with key 4 after its children 0 to 3. A margin of 0.1 widens each cell
  // of 1000 by 100 on each side, so both cells hold it and the later one wins. If the tree starts
  // at level 1, there is no root to fall back on.
  const BinRectangle across(990, 500, 1010, 520);
  EXPECT_EQ(SpatialKeyGenerator(Square, 0, 1, 0, finest).IndexKey(across), 4u);     // the root
  EXPECT_EQ(SpatialKeyGenerator(Square, 0, 1, 0.1f, finest).IndexKey(across), 3u);  // the last one
  EXPECT_EQ(SpatialKeyGenerator(Square, 1, 1, 0, finest).IndexKey(across), noKey);
}

TEST(SpatialKeys, scaleTheMapAtTheMiddleOfItsLargerHalf) {
  const auto reference = [](int32_t south, int32_t north) {
    return SpatialKeyGenerator({{south, 0}, {north, 1000}}, 0, 1, 0, 8).GetReferenceLatitude();
  };
  // A box across the equator uses half the latitude of its farther edge, 40000000 / 2. A box on
  // one side uses its middle, (10000000 + 40000000) / 2 = 25000000.
  EXPECT_EQ(reference(-10000000, 40000000), 20000000);
  EXPECT_EQ(reference(-40000000, 10000000), -20000000);
  EXPECT_EQ(reference(10000000, 40000000), 25000000);
}

TEST(SpatialKeys, refuseSettingsOfDamagedFiles) {
  EXPECT_TRUE(SpatialKeyGenerator::IsValid(Square, 0, 15, 0.5f));
  EXPECT_FALSE(SpatialKeyGenerator::IsValid(Square, -1, 3, 0));
  EXPECT_FALSE(SpatialKeyGenerator::IsValid(Square, 4, 3, 0));
  EXPECT_FALSE(SpatialKeyGenerator::IsValid(Square, 0, 16, 0));
  EXPECT_FALSE(SpatialKeyGenerator::IsValid(Square, 0, 3, -0.1f));
  // Comparisons with NaN are false, so a plain test for a negative margin would let it through.
  EXPECT_FALSE(SpatialKeyGenerator::IsValid(Square, 0, 3, std::nanf("")));
  // The southern edge lies north of the northern one.
  EXPECT_FALSE(SpatialKeyGenerator::IsValid({{5, 0}, {4, 9}}, 0, 3, 0));
  EXPECT_FALSE(SpatialKeyGenerator::IsValid({{0, 0}, {INT32_MIN, 9}}, 0, 3, 0));
}

// Both ends of a range belong to it. An empty list holds nothing.
bool holds(const Ranges& ranges, Key key) {
  return std::any_of(ranges.begin(), ranges.end(), [key](const SpatialKeyRange& range) {
    return range.first <= key && key <= range.last;
  });
}

// Whatever the tree's settings, a query's ranges hold the key of every object in its area.
TEST(SpatialKeys, findEveryObjectInAnArea) {
  std::mt19937 random(3);
  const auto number = [&random](int32_t low, int32_t high) {
    return std::uniform_int_distribution<int32_t>(low, high)(random);
  };
  // Boxes give latitude before longitude, while a BinPoint has longitude as x and latitude as y.
  const Box boxes[] = {{{40000000, -10000000}, {50000000, 5000000}},
                       {{-30000000, 170000000}, {10000000, -160000000}},  // across the meridian
                       KeyLib::GetWorldBox()};
  struct {
    int first, deepest;
    // One tree is the root alone; the next starts at the root and has small margins; the last has
    // no root, so some objects find no cell.
    float margin, ratio;
  } const settings[] = {{0, 0, 0, finest}, {0, 6, 0.1f, finest}, {2, 9, 0.5f, 8}};
  for (const Box& box : boxes)
    for (const auto& s : settings) {
      const SpatialKeyGenerator keys(box, s.first, s.deepest, s.margin, s.ratio);
      // A box across the meridian has its east below its west, which would turn the limits of the
      // random numbers around. The places then stay between its west and 178000000, and objects
      // and queries stay short of 180000000.
      const int32_t west = box.sw.lon, east = box.IsCrossing() ? 179000000 : box.ne.lon;
      for (int round = 0; round < 300; ++round) {
        const BinPoint place(number(west, east - 1000000),
                             number(box.sw.lat, box.ne.lat - 1000000));
        // Powers of two from 2 to 524288 spread the objects over cells of very different size.
        const int32_t size = 1 << number(1, 19);
        const BinRectangle object(place.x, place.y, place.x + size, place.y + size);
        // The query starts at the object's middle, so the two overlap.
        const BinRectangle query(place.x + size / 2, place.y + size / 2,
                                 place.x + size / 2 + (1 << number(1, 18)),
                                 place.y + size / 2 + (1 << number(1, 18)));
        // The place is a corner of the object, so a query at that point must find the object's key
        // as well as the point's own.
        const Key key = keys.IndexKey(object), pointKey = keys.IndexKey(place);
        Ranges inBox, atPoint, inHull;
        keys.QueryKeys(query, inBox);
        keys.QueryKeys(PointLL(place), atPoint);
        // The place lies 900 m beside the middle of a line.
        keys.QueryKeys(
            BinBandHull{1000,
                        {{place.x - 50000, place.y - 8100}, {place.x + 50000, place.y - 8100}}},
            inHull);
        // An object without a key isn't in the index, and there is nothing to find.
        if (key != noKey) {
          ASSERT_TRUE(holds(inBox, key));
          ASSERT_TRUE(holds(atPoint, key));
        }
        if (pointKey != noKey) {
          ASSERT_TRUE(holds(atPoint, pointKey));
          ASSERT_TRUE(holds(inHull, pointKey));
        }
        // Ranges must come sorted with at least one free key between them: {0, 5} and {6, 6} would
        // fail, as 6 is not greater than 5 + 1.
        for (const Ranges* ranges : {&inBox, &atPoint, &inHull})
          for (size_t i = 1; i < ranges->size(); ++i)
            ASSERT_GT((*ranges)[i].first, (*ranges)[i - 1].last + 1);
      }
    }
}

TEST(SpatialKeys, joinRangesThatTouch) {
  // The first three touch and become one. The range up to the largest key swallows {20, 30};
  // adding 1 to its end would wrap to 0, so joining has to do without that.
  Ranges ranges{{7, 9}, {0, 5}, {6, 6}, {11, ~uint64_t{0}}, {20, 30}};
  KeyLib::SortAndJoin(ranges);
  EXPECT_THAT(ranges, ElementsAre(SpatialKeyRange{0, 9}, SpatialKeyRange{11, ~uint64_t{0}}));
}

TEST(SpatialKeys, leadBackToTheirCells) {
  // The second box is as wide as the first but crosses the meridian.
  for (const int32_t west : {0, 175000000}) {
    const int32_t east = west == 0 ? 10000000 : -175000000;
    const SpatialKeyGenerator keys({{0, west}, {10000000, east}}, 0, 8, 0.25f, finest);
    const BinPoint place(west + 4000000, 7000000);
    BinPoint southWest, northEast;
    unsigned level = 0;
    const Key key = keys.IndexKey(place);
    ASSERT_TRUE(
        keys.QueryQuadcell(key + (Key{1} << 32), southWest, northEast, level, false, INT32_MAX));
    EXPECT_EQ(level, 8u);
    EXPECT_TRUE(BinRectangle(southWest, northEast).Contains(place));
    // Level 8 divides the width by 256, and a margin of 0.25 on both sides makes each cell 1.5
    // times as wide.
    EXPECT_NEAR(northEast.x - southWest.x, 10000000 / 256 * 1.5, 200);
    ASSERT_TRUE(keys.QueryQuadcell(key, southWest, northEast, level, true, 2));
    EXPECT_EQ(level, 3u);
    // Levels 0 to 8 have (4^9 - 1) / 3 = 87381 cells, so this key is far beyond the last one.
    EXPECT_FALSE(keys.QueryQuadcell(0xFFFFFFFE, southWest, northEast, level, true, INT32_MAX));
  }
}

TEST(SpatialKeys, comeOnceEachFromTheNearestOn) {
  const SpatialKeyGenerator keys({{40000000, 0}, {50000000, 10000000}}, 1, 4, 0.1f, finest);
  const BinPoint place(3000000, 46000000);
  Ranges used;
  uint64_t distance = 0, before = 0;
  size_t count = 0;
  // The generator keeps no record of the walk: the caller has to add each key to the used ranges,
  // or the same cell would come up again. Distances may stay equal but not fall, and the first is
  // 0 because the place lies in a cell.
  for (Key key; (key = keys.NextNearestKey(place, used, distance)) != noKey; ++count) {
    ASSERT_FALSE(holds(used, key));
    ASSERT_GE(distance, before);
    ASSERT_TRUE(count > 0 || distance == 0);
    BinPoint southWest, northEast;
    unsigned level = 0;
    ASSERT_TRUE(keys.QueryQuadcell(key, southWest, northEast, level, false, INT32_MAX));
    // Clamping the place to the cell gives the cell's nearest point, or the place itself if it is
    // inside.
    const BinPoint corner(std::clamp(place.x, southWest.x, northEast.x),
                          std::clamp(place.y, southWest.y, northEast.y));
    EXPECT_NEAR(static_cast<double>(distance), BinSegment(place, corner).EarthDist(), 1);
    before = distance;
    used.push_back({key, key});
    KeyLib::SortAndJoin(used);
  }
  // Levels 1 to 4 without the root, each cell once.
  EXPECT_EQ(count, 4u + 16 + 64 + 256);
  EXPECT_EQ(keys.NextNearestKey({-1, 46000000}, {}, distance), noKey);
}

TEST(QuadTree, snapsPointsToNearEdges) {
  const KeyLib::QuadTree tree({0, 0, 1000, 1000}, 0, 0, 3);
  // Points snap within 0.05 of a cell's width. At level 1 that is 25 of 500, so x = 10 goes to 0
  // and y = 240 stays. At level 2 it is 12.5 of 250, and y goes to 250 too. An x of 30 is too far
  // away, and a point outside the tree is left as it is.
  EXPECT_EQ(tree.Snap({10, 240}, 1, 0.05), BinPoint(0, 240));
  EXPECT_EQ(tree.Snap({10, 240}, 2, 0.05), BinPoint(0, 250));
  EXPECT_EQ(tree.Snap({30, 200}, 1, 0.05), BinPoint(30, 200));
  EXPECT_EQ(tree.Snap({-1, 200}, 1, 0.05), BinPoint(-1, 200));
}

TEST(SpatialKeys, cutPolylinesWhereTheCellChanges) {
  const SpatialKeyGenerator keys(Square, 0, 1, 0, finest);
  const std::vector<BinPoint> line{{10, 10}, {20, 10},  {30, 10}, {40, 10},
                                   {50, 10}, {50, -10}, {50, -20}};
  std::vector<PartialPolyline> pieces;
  // The calls share one vector, so the last, empty result also shows that old pieces are cleared.
  const auto cut = [&](uint32_t count, uint32_t maxPoints) {
    keys.IndexKey(BinPolyline{count, line.data()}, pieces, maxPoints);
    return pieces;
  };
  // Each piece has a key, its first point and its last. Five points stay together despite a limit
  // of 3, as the cell doesn't change.
  EXPECT_THAT(cut(5, 3), ElementsAre(PartialPolyline{0, 0, 4}));
  // The step from point 4 to point 5 crosses into the southern cell, so it goes to the root, key
  // 4. Neighbouring pieces share their end points and no segment is lost.
  EXPECT_THAT(cut(7, 2), ElementsAre(PartialPolyline{0, 0, 4}, PartialPolyline{4, 4, 5},
                                     PartialPolyline{1, 5, 6}));
  EXPECT_THAT(cut(1, 3), ElementsAre());
}

// The sum over the edges is positive for a clockwise ring and negative for the other direction, so
// holes subtract themselves. The factor 1.0 moves the products to double; 1000000 * 1000000 would
// overflow 32 bits.
double areaOf(const std::vector<BinPoint>& ring) {
  double twice = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const BinPoint &a = ring[i], &b = ring[(i + 1) % ring.size()];
    twice += 1.0 * b.x * a.y - 1.0 * a.x * b.y;
  }
  return twice / 2;
}

// The part as a query puts it together again: from its cell, its rings and its stretches.
double areaOf(const PartialPolygon& part, const BinPolygon& polygon) {
  const BinRectangle cell(part.southWest, part.northEast);
  // A part without rings and stretches stands for a cell that lies wholly inside the polygon.
  if (part.wholeRings.empty() && part.pairs.empty())
    return areaOf({cell.Corner(0), cell.Corner(1), cell.Corner(2), cell.Corner(3)});
  std::vector<std::vector<BinPoint>> chains;
  std::vector<bool> closed;
  for (const EntryExitPair& pair : part.pairs) {
    // The ends are exclusive: with ends 400, 460 and 463, entry 400 belongs to the second ring.
    size_t ring = 0;
    while (polygon.ends[ring] <= pair.entry) ++ring;
    const BinRing whole = polygon.ring(ring);
    const uint32_t first = static_cast<uint32_t>(whole.points - polygon.points);
    std::vector<BinPoint>& chain = chains.emplace_back();
    uint32_t at = pair.entry;
    // Follows the ring from entry to exit and wraps at its end, so that 459 is followed by 400 in
    // the second ring. The test comes last, so equal entry and exit go once around instead of
    // giving a single point.
    do {
      chain.push_back(polygon.points[at]);
      at = at + 1 == first + whole.count ? first : at + 1;
    } while (at != pair.exit);
    chain.push_back(polygon.points[at]);
    closed.push_back(false);
  }
  for (const uint32_t ring : part.wholeRings) {
    const BinRing whole = polygon.ring(ring);
    chains.emplace_back(whole.points, whole.points + whole.count);
    closed.push_back(true);
  }
  BinPolygonPartial pieces;
  for (size_t i = 0; i < chains.size(); ++i)
    pieces.Add({static_cast<uint32_t>(chains[i].size()), chains[i].data()}, closed[i]);
  ClipPolygonResults results;
  EXPECT_GT(cell.Clip(pieces, results), 0);
  double sum = 0;
  for (const auto& ring : results.rings) sum += areaOf(ring);
  return sum;
}

TEST(SpatialKeys, divideAreasAmongCells) {
  const SpatialKeyGenerator keys({{-1000000, 0}, {1000000, 2000000}}, 0, 6, 0, finest);
  std::vector<BinPoint> points;
  for (int i = 0; i < 400; ++i) {  // a ragged disc, clockwise
    const double angle = -i * 2 * M_PI / 400, radius = i % 2 ? 900000 : 840000;
    points.push_back({static_cast<int32_t>(1000000 + radius * std::cos(angle)),
                      static_cast<int32_t>(radius * std::sin(angle))});
  }
  for (int i = 0; i < 60; ++i) {  // a large hole over many cells
    const double angle = i * 2 * M_PI / 60;
    points.push_back({static_cast<int32_t>(900000 + 300000 * std::cos(angle)),
                      static_cast<int32_t>(300000 * std::sin(angle))});
  }
  for (const BinPoint& p :
       {BinPoint(1700000, 10000), BinPoint(1710000, 10000), BinPoint(1700000, 20000)})
    points.push_back(p);  // and a small one
  const BinPolygon polygon{points.data(), {400, 460, 463}};

  std::vector<PartialPolygon> parts;
  ASSERT_TRUE(keys.IndexKey(polygon, parts, 20));
  // The outer ring is clockwise and the holes run the other way, so adding the signed areas takes
  // the holes off.
  const double expected = areaOf({points.begin(), points.begin() + 400}) +
                          areaOf({points.begin() + 400, points.begin() + 460}) +
                          areaOf({points.begin() + 460, points.end()});
  double sum = 0;
  size_t full = 0, rings = 0;
  for (const PartialPolygon& part : parts) {
    sum += areaOf(part, polygon);
    full += part.pairs.empty() && part.wholeRings.empty();
    rings += part.wholeRings.size();
    uint32_t length = 0;
    // A stretch that wraps has its exit before its entry. It counts as 0, since the unsigned
    // difference would be huge.
    for (const EntryExitPair& pair : part.pairs)
      length += pair.exit > pair.entry ? pair.exit - pair.entry : 0;
    EXPECT_LE(length, 20u);
  }
  // A gap between parts would lower the sum and an overlap would raise it. The small tolerance
  // leaves room for coordinates rounded to whole numbers.
  EXPECT_NEAR(sum / expected, 1, 1e-5);
  EXPECT_GT(full, 4u);
  // The small hole fits into one cell and comes as a whole ring; the large one reaches over many
  // cells and comes as stretches.
  EXPECT_EQ(rings, 1u);

  // One that fits a cell stays whole.
  const BinPoint small[] = {{10, 10}, {10, 20}, {20, 20}};
  ASSERT_TRUE(keys.IndexKey(BinPolygon{small, {3}}, parts, 20));
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_THAT(parts[0].wholeRings, ElementsAre()) << "holes only";
  // The outer ring arrives through the pairs, not as a whole ring. Joining them must give back a
  // complete polygon.
  PolygonPart read;
  read.pairs = parts[0].pairs;
  const uint32_t end = 3;
  EXPECT_TRUE(read.ConnectEntryExitPairs(&end, 1) && !read.partial);
  // A polygon without rings is refused.
  EXPECT_FALSE(keys.IndexKey(BinPolygon{small, {}}, parts, 20));
}

}  // namespace
}  // namespace Qz::MapDb
