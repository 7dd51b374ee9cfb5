/*
 * Checks how a ResultSet decides which features of a query count and what geometry it gives for
 * them: trimmed lines, clipped areas, and lines or areas put together from separately filed
 * pieces. The tests describe feature sets as bytes, write them to a temporary file and open it
 * with an OrvikReader; find() and around() then run a query and turn the answers into text or
 * indexes. The last test needs no file and joins the stretches of a PolygonPart directly. The
 * fixture's tests share one ResultSet, so each new query replaces the answers of the one before.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/PolygonPart.h"
#include "mapdb/query/ResultSet.h"
#include "mapdb/query/SmallDatabase.h"
#include "mapdb/query/TestPlugins.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace small_database;
using namespace test_plugins;
using testing::ElementsAre;

constexpr uint32_t withoutKey = 0xFFFFFFFE;  // whole features whose pieces are filed instead

// "x y x y", with "|" between the lists.
template <typename List>
std::string print(const List* lists, uint32_t count) {
  // Works for lines and rings alike, as both have count and points. Two lists come out as "10 20
  // 10 100|50 100 50 20".
  std::ostringstream out;
  for (uint32_t i = 0; i < count; ++i) {
    out << (i ? "|" : "");
    for (uint32_t p = 0; p < lists[i].count; ++p)
      out << (p ? " " : "") << lists[i].points[p].x << ' ' << lists[i].points[p].y;
  }
  return out.str();
}

std::string points(std::initializer_list<int> numbers) {
  // The number of points comes first, then the coordinates: {10, 10, 50, 10} is written as 2
  // followed by the four numbers. The list must hold whole pairs.
  return u8({static_cast<int>(numbers.size() / 2)}) + u16(numbers);
}

class ResultSetTest : public testing::Test {
 protected:
  void open(FeatureSet set) {
    // The set is a copy, so the caller's is left alone. Coverage ends at 2000 here, which is why a
    // box that starts at x 2000 finds nothing.
    set.coverage[2] = set.coverage[3] = 2000;
    const std::string path = folder.path("data");
    support::writeFile(path, dataFile({set}));
    ASSERT_EQ(reader.OpenFile(path, ORVIK_OPEN_MODE::File), 0u);
  }

  // The features in a box, each with its geometry.
  std::vector<std::string> find(const BinRectangle& box, bool exact = true, bool cut = true) {
    reader.Query(results, "XX", box);
    std::vector<std::string> found;
    // The geometry must be read while its feature is current. With exact false, features that
    // merely lie near the box are given too.
    while (results.Next(exact))
      found.push_back(std::to_string(results.GetFeatureId().index) + ": " + geometry(cut));
    return found;
  }

  // Tries lines, then rings, then a point, and takes the first that yields something. Of a point
  // only x is printed. Nothing at all gives an empty string, so a line wholly outside the box
  // appears as "2: ".
  std::string geometry(bool cut) {
    const BinPolyline* lines = nullptr;
    if (const uint32_t count = results.GetGeometry(lines, cut)) return print(lines, count);
    const BinRing* rings = nullptr;
    if (const uint32_t count = results.GetGeometry(rings, cut)) return print(rings, count);
    BinPoint point;
    return results.GetGeometry(point) ? std::to_string(point.x) : "";
  }

  std::vector<uint32_t> around(int x, int y) {
    reader.QueryContain(results, "XX", {x, y});
    std::vector<uint32_t> found;
    while (results.NextContain()) found.push_back(results.GetFeatureId().index);
    return found;
  }

  // The order matters: reader is made from environment, and both it and the results are destroyed
  // before the folder that holds the open file.
  support::TemporaryFolder folder;
  Environment environment;
  OrvikReader reader{environment, true};
  ResultSet results;
};

TEST_F(ResultSetTest, PointsOnTheBoundaryCountAndTouchingBoxesDoNot) {
  EXPECT_FALSE(results.Next(true)) << "not bound";
  open({.kind = 0,
        .columns = {{"ShapePoint", "TestPoint"}},
        .features = {{0, u16({10, 10})}, {0, u16({100, 0})}, {0, u16({101, 0})}}});
  // The point at x 100 lies on the edge of the box and counts, the one at 101 does not. The loose
  // search below gives both.
  EXPECT_THAT(find({0, 0, 100, 100}), ElementsAre("0: 10", "1: 100"));
  EXPECT_THAT(find({0, 0, 100, 100}, false), ElementsAre("0: 10", "1: 100", "2: 101"));
  EXPECT_THAT(find({2000, 0, 2100, 100}, false), ElementsAre()) << "beside the coverage";
  EXPECT_FALSE(results.Next(true)) << "over for good";

  OrvikReader other(environment, true);
  const std::string path = folder.path("boxes");
  // Three sets of one type: an ordinary one, one without spatial keys and one of a kind the reader
  // does not know. The first box only touches the query at x 100, the second reaches in by one
  // unit.
  support::writeFile(
      path, dataFile({{.type = "XX",
                       .kind = 3,
                       .columns = {{"Bounding Box", "TestBox"}},
                       .features = {{0, u16({100, 0, 110, 10})}, {0, u16({99, 0, 110, 10})}}},
                      {.type = "XX",
                       .kind = 254,
                       .columns = {{"Bounding Box", "TestBox"}},
                       .features = {{0, u16({0, 0, 1, 1})}}},
                      {.type = "XX",
                       .kind = 7,
                       .columns = {{"Bounding Box", "TestBox"}},
                       .features = {{0, u16({0, 0, 1, 1})}}}}));
  ASSERT_EQ(other.OpenFile(path, ORVIK_OPEN_MODE::File), 0u);
  ResultSet boxes;
  other.Query(boxes, "XX", BinRectangle(0, 0, 100, 100));
  EXPECT_TRUE(boxes.Next(true));
  EXPECT_EQ(boxes.GetFeatureId(), (FeatureId{0, 1}));
  EXPECT_FALSE(boxes.Next(true)) << "a set without spatial keys is only walked whole";
  // Walking the whole type adds the two boxes of the first set and the one of the second.
  other.Query(boxes, "XX", true);
  int count = 0;
  while (boxes.Next(true)) ++count;
  EXPECT_EQ(count, 3) << "a set of unknown kind has no features";
}

TEST_F(ResultSetTest, LinesAreTrimmedAndTheirPiecesPutTogether) {
  const std::string inside = points({10, 10, 50, 10});
  const std::string leaving = points({10, 20, 10, 150, 50, 150, 50, 20});
  const std::string outside = points({10, 200, 50, 200});
  const std::string lengthy = points({10, 50, 20, 50, 30, 50, 40, 50, 50, 50});
  // Features that begin with 0 hold whole lines, those with 1 hold pieces. A piece names its line
  // and the first and last point it covers: 6, 3, 4 is the stretch from point 3 to point 4 of the
  // line at index 6. Moving a feature in this list therefore breaks the pieces.
  open({.kind = 1,
        .columns = {{"ShapeLine", "TestLine"}, {"Partial Polyline", "TestLinePart"}},
        .features = {{0, inside},
                     {0, leaving},
                     {0, outside},
                     {1, u8({6, 3, 4})},
                     {1, u8({6, 1, 2})},
                     {1, u8({6, 0, 1})},
                     {0, lengthy, withoutKey}},
        .masks = {"\x01", "\x02"}});
  const BinRectangle box(0, 0, 100, 100);
  // The second line leaves through y 100 and returns, so it falls into two lists. Of the pieces, 0
  // to 1 and 1 to 2 share a point and become one stretch; 3 to 4 shares none and stays a result of
  // its own. Both carry the index of the whole line, 6.
  EXPECT_THAT(find(box), ElementsAre("0: 10 10 50 10", "1: 10 20 10 100|50 100 50 20",
                                     "6: 10 50 20 50 30 50", "6: 40 50 50 50"));
  EXPECT_THAT(find(box, false), ElementsAre("0: 10 10 50 10", "1: 10 20 10 100|50 100 50 20",
                                            "2: ", "6: 10 50 20 50 30 50", "6: 40 50 50 50"))
      << "what is known of one line says nothing of the next";
  EXPECT_THAT(find({15, 0, 100, 60}, true, false),
              ElementsAre("0: 10 10 50 10", "1: 10 20 10 150 50 150 50 20", "6: 10 50 20 50 30 50",
                          "6: 40 50 50 50"));

  // Another read of a line does not change the geometry at hand.
  reader.Query(results, "XX", box);
  ASSERT_TRUE(results.Next(true));
  reader.GetFeatureAttribute({0, 1}, reader.GetAttrId("XX", "ShapeLine"));
  EXPECT_EQ(geometry(true), "10 10 50 10");

  // A walk through the whole type joins nothing: it gives the four whole lines, including the one
  // without a key, and the three pieces as well unless they are skipped.
  for (const bool skipPartial : {true, false}) {
    reader.Query(results, "XX", skipPartial);
    int count = 0;
    while (results.Next(true)) ++count;
    EXPECT_EQ(count, skipPartial ? 4 : 7);
  }
}

// The outer ring runs clockwise from its south-west corner, the hole the other way.
const std::string withHole = u8({2, 4, 8}) + points({10, 10, 10, 90, 90, 90, 90, 10,  //
                                                     40, 40, 60, 40, 60, 60, 40, 60});

TEST_F(ResultSetTest, WholeAreasAreClippedToTheBox) {
  // An area begins with its number of rings and the end of each in the common list of points: 2,
  // 4, 8 means points 0 to 3 for the outer ring and 4 to 7 for the hole.
  open({.kind = 2,
        .columns = {{"ShapeRing", "TestArea"}},
        .features = {{0, withHole},
                     {0, u8({1, 4}) + points({50, 50, 50, 150, 150, 150, 150, 50})},
                     {0, u8({1, 4}) + points({500, 500, 500, 600, 600, 600, 600, 500})}}});
  EXPECT_THAT(find({0, 0, 100, 100}),
              ElementsAre("0: 10 10 10 90 90 90 90 10|40 40 60 40 60 60 40 60",
                          testing::StartsWith("1: ")));
  const BinRing* rings = nullptr;
  // The box lies wholly within the second area, so no edge crosses it and the clipped ring has to
  // be made from the corners of the box.
  reader.Query(results, "XX", BinRectangle(100, 100, 120, 120));
  ASSERT_TRUE(results.Next(true));
  EXPECT_EQ(results.GetFeatureId().index, 1u);
  ASSERT_EQ(results.GetGeometry(rings, true), 1u);
  EXPECT_EQ(print(rings, 1), "100 100 100 120 120 120 120 100") << "all of the box";

  EXPECT_THAT(around(20, 20), ElementsAre(0));
  // The second area starts at y 50, so it does not hold this point either.
  EXPECT_THAT(around(50, 45), ElementsAre()) << "in the hole";
  EXPECT_THAT(around(70, 70), ElementsAre(0, 1));
}

// A large square from (0, 0) to (2000, 2000) of which the query finds the pieces given here.
class PartialAreaTest : public ResultSetTest {
 protected:
  static std::string part(int type, std::initializer_list<int> cell,
                          std::initializer_list<int> holes, std::initializer_list<int> pairs) {
    // The piece begins with 9, the index openParts gives the whole area. Then come its type, its
    // cell, the rings that are holes in it, and pairs of points where the boundary enters and
    // leaves. Type 1 is used for cells with boundary or holes, type 0 for full ones.
    return u8({9, type}) + u16(cell) + u8({static_cast<int>(holes.size())}) + u8(holes) +
           u8({static_cast<int>(pairs.size() / 2)}) + u8(pairs);
  }

  void openParts(std::vector<std::string> parts) {
    FeatureSet set{.kind = 2,
                   .columns = {{"ShapeRing", "TestArea"}, {"Partial Polygon", "TestAreaPart"}},
                   .masks = {"\x01", "\x02"}};
    for (const std::string& fields : parts) set.features.push_back({1, fields});
    // Small triangles away from the queried boxes fill the list up to index 8, so that the whole
    // area lands at 9. This holds for at most nine pieces, since resize would drop the rest.
    set.features.resize(9, {0, u8({1, 3}) + points({-9, -9, -9, -8, -8, -8})});
    set.features.push_back({0,
                            u8({2, 4, 8}) + points({0, 0, 0, 2000, 2000, 2000, 2000, 0,  //
                                                    400, 400, 500, 400, 500, 500, 400, 500}),
                            withoutKey});
    open(set);
  }
};

TEST_F(PartialAreaTest, AStretchOfTheBoundaryIsClipped) {
  // The pair 3, 1 runs past the end of the ring: from (2000, 0) through (0, 0) to (0, 2000).
  // Clipped to the first box, it enters at x 100, turns at the origin and leaves at y 100, and the
  // corner of the box closes the ring.
  openParts({part(1, {0, 0, 1000, 1000}, {1}, {3, 1})});
  EXPECT_THAT(find({-5, -5, 100, 100}), ElementsAre("9: 100 0 0 0 0 100 100 100"));
  EXPECT_THAT(find({100, 100, 200, 200}), ElementsAre("9: 100 100 100 200 200 200 200 100"))
      << "between the boundary and the hole";
  EXPECT_THAT(find({420, 420, 440, 440}), ElementsAre("9: ")) << "in the hole";
  EXPECT_THAT(around(300, 300), ElementsAre(9));
  EXPECT_THAT(around(450, 450), ElementsAre());
  EXPECT_THAT(around(1500, 1500), ElementsAre()) << "no cell there was found";
}

TEST_F(PartialAreaTest, FullCellsGiveTheBoxItself) {
  // Two full cells that meet at x 1000. The box lies across both, yet the area comes once and with
  // the box undivided.
  openParts({part(0, {500, 500, 1000, 1000}, {}, {}), part(0, {1000, 500, 1500, 1000}, {}, {})});
  EXPECT_THAT(find({900, 600, 1100, 700}), ElementsAre("9: 900 600 900 700 1100 700 1100 600"));
  EXPECT_THAT(around(600, 600), ElementsAre(9));
}

TEST_F(PartialAreaTest, StretchesAllAroundGiveTheWholeArea) {
  // The four stretches overlap, 3-0-1, 0-1-2, 1-2-3 and 2-3-0, and so close the outer ring. The
  // hole is named by the first piece alone and still belongs to the result.
  openParts({part(1, {0, 0, 1000, 1000}, {1}, {3, 1}), part(1, {0, 1000, 1000, 2000}, {}, {0, 2}),
             part(1, {1000, 1000, 2000, 2000}, {}, {1, 3}),
             part(1, {1000, 0, 2000, 1000}, {}, {2, 0})});
  EXPECT_THAT(find({0, 0, 2000, 2000}),
              ElementsAre("9: 0 0 0 2000 2000 2000 2000 0|400 400 500 400 500 500 400 500"));
}

TEST_F(PartialAreaTest, PiecesOfWhatIsNotThereAreLeftOut) {
  // The area has two rings and eight points, so neither hole 5 nor point 200 exists. Both pieces
  // are dropped, although their cell covers the box.
  openParts({part(1, {0, 0, 1000, 1000}, {5}, {3, 1}), part(1, {0, 0, 1000, 1000}, {}, {200, 1})});
  EXPECT_THAT(find({0, 0, 100, 100}), ElementsAre());
  EXPECT_THAT(around(50, 50), ElementsAre());
}

// The ring of ten points, then one of five.
TEST(PolygonPartTest, StretchesThatTouchBecomeOne) {
  // Each entry is one past the last point of its ring: 0 to 9 are the outer ring, 10 to 14 the
  // hole.
  const uint32_t ends[] = {10, 15};
  // Stretches join only when they share a point: 0-3 and 4-6 stay apart because nothing covers the
  // edge from 3 to 4. Likewise 10-12 and 12-14 touch all points of the hole but not the edge from
  // 14 back to 10, so they stay a stretch. With 10-13 and 12-11 that edge is covered, and the ring
  // moves from pairs to holes. Joined pairs are ordered by their first point.
  const struct {
    std::vector<EntryExitPair> pairs, joined;
    bool partial;
    std::vector<uint32_t> holes;
  } cases[] = {
      {{{3, 5}, {0, 3}}, {{0, 5}}, true, {}},
      {{{0, 3}, {4, 6}}, {{0, 3}, {4, 6}}, true, {}},
      {{{2, 6}, {3, 4}}, {{2, 6}}, true, {}},
      {{{8, 2}, {2, 4}}, {{8, 4}}, true, {}},           // round the end
      {{{8, 2}, {4, 6}}, {{4, 6}, {8, 2}}, true, {}},   // not reached
      {{{5, 9}, {8, 2}}, {{5, 2}}, true, {}},           // begins inside
      {{{0, 4}, {6, 1}}, {{6, 4}}, true, {}},           // ends inside
      {{{0, 6}, {5, 2}}, {{0, 6}, {5, 2}}, false, {}},  // all around: left as they are
      {{{8, 2}, {9, 8}}, {{8, 2}, {9, 8}}, false, {}},
      {{{0, 3}, {10, 13}, {12, 11}}, {{0, 3}}, true, {1}},  // a whole hole
      {{{10, 12}, {0, 3}, {12, 14}}, {{0, 3}, {10, 14}}, true, {}},
  };
  for (const auto& test : cases) {
    PolygonPart part;
    part.pairs = test.pairs;
    // The pairs are joined in place, so the part itself holds the result.
    ASSERT_TRUE(part.ConnectEntryExitPairs(ends, 2));
    SCOPED_TRACE(&test - cases);
    EXPECT_EQ(part.pairs, test.joined);
    EXPECT_EQ(part.partial, test.partial);
    EXPECT_EQ(part.holes, test.holes);
  }
  // Point 15 is one past the last, as start or as end, and 3 to 12 would lead from one ring into
  // the other.
  for (const EntryExitPair wrong : {EntryExitPair{15, 1}, {3, 15}, {3, 12}}) {
    PolygonPart part;
    part.pairs = {wrong};
    EXPECT_FALSE(part.ConnectEntryExitPairs(ends, 2));
  }
}

}  // namespace
