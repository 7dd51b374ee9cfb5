/*
 * Checks the geometry codecs against records built by hand: points, boxes, lines, areas and parts
 * of these. Small builders pack the numbers of each stored form bit by bit, from points on a known
 * curve, and make the group tables that the packed forms need as common data. The rows go through
 * plugin_table::run, which decodes, copies, cuts and damages each of them, while the has... and
 * is... functions look at the getters. Two tests stand outside the table, for skipping areas by a
 * box and for reading values from text, since both need calls that a row does not make.
 */
#include <limits>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"
#include "region/Tables.h"

namespace {

using namespace plugin_table;
using region::groupTable;

// The plain forms store whole 32-bit numbers, lowest byte first, so words({10}) gives 0a 00 00 00.
std::string words(std::initializer_list<uint32_t> numbers) {
  std::string bytes;
  for (const uint32_t number : numbers) AppendLittle(bytes, number);
  return bytes;
}
// A negative coordinate keeps its 32 bits on the way into the writer: -5 becomes 0xFFFFFFFB.
uint32_t u(int32_t number) { return static_cast<uint32_t>(number); }

// Group tables of so many bits, with their sizes in front of all or of each.
std::string tables(std::initializer_list<unsigned> widths, bool eachWithSize = false) {
  std::string sizes, all;
  for (const unsigned width : widths) {
    // For {8, 10, 10} this yields size, size, size, table, table, table, or with eachWithSize
    // size, table, size, table, size, table. The sizes are in bytes.
    const std::string table = groupTable(width),
                      size = words({static_cast<uint32_t>(table.size())});
    (eachWithSize ? all : sizes) += size;
    all += table;
  }
  return sizes + all;
}

// Takes the row by value and hands back a changed copy, so it can wrap a row written in place. The
// row then also has to encode to exactly the bits of its field, which suits the plain forms.
Row writes(Row row) {
  row.writes = true;
  return row;
}
// For such a row run checks only that decoding gives a negative result, so its text and getters
// are not looked at, though the damage rounds on its common data still take place.
Row fails(Row row) {
  row.fails = true;
  return row;
}

// Wants two ways of asking to agree with the expected points. Each range from some point to the
// last is read, so a range that begins inside a group must give the same points as one that begins
// at its start. Ranges that run backwards or past the last point must give null.
std::function<void(AttrValue&)> hasPoints(std::vector<BinPoint> expected) {
  return [expected](AttrValue& value) {
    auto& line = dynamic_cast<AttrPolyline&>(value);
    const auto count = static_cast<uint32_t>(expected.size());
    ASSERT_EQ(line.GetNumberOfPoints(), count);
    for (uint32_t first = 0; first < count; ++first) {
      const BinPoint* const points = line.GetPoints(first, count - 1);
      ASSERT_TRUE(points);
      EXPECT_EQ(std::vector<BinPoint>(points, points + count - first),
                std::vector<BinPoint>(expected.begin() + first, expected.end()));
    }
    EXPECT_EQ(line.GetFirstPoint(), expected.front());
    EXPECT_EQ(line.GetLastPoint(), expected.back());
    EXPECT_FALSE(line.GetPoints(1, 0));
    EXPECT_FALSE(line.GetPoints(0, count));
  };
}

// A line that bends all the way, so that no step is 0 or below, and its packed numbers: points of
// 32 bits a coordinate where a group begins, then steps of 10.
constexpr unsigned stepBits = 10;
// Gives (0, 0), (1000, 1), (2000, 4), (3000, 9) and so on. Any point can be worked out from its
// index, so the checks need no stored list.
BinPoint bend(int32_t i) { return {1000 * i, i * i}; }
std::vector<BinPoint> bends(int32_t count) {
  std::vector<BinPoint> points;
  for (int32_t i = 0; i < count; ++i) points.push_back(bend(i));
  return points;
}
using Numbers = std::vector<std::pair<uint32_t, unsigned>>;
void addPoint(Numbers& out, const BinPoint& point) {
  out.insert(out.end(), {{u(point.x), 32}, {u(point.y), 32}});
}
// A step is the change of the change: the point less twice the last one plus the one before. Right
// after a group's start there is only one point to look back on, so it stands for both and the
// step is a plain difference. In the group that starts at 10, point 11 gives (1000, 21) and point
// 12 gives (0, 2). 1000 is the largest step and still fits into 10 bits.
void addStep(Numbers& out, int32_t i, int32_t groupStart) {
  const BinPoint point = bend(i), last = bend(i - 1), before = bend(std::max(i - 2, groupStart));
  out.insert(out.end(), {{u(point.x - 2 * last.x + before.x), stepBits},
                         {u(point.y - 2 * last.y + before.y), stepBits}});
}

// Holds the number of points, the sizes in bits of all groups but the last, then the groups of ten
// points. A full group takes 64 bits for its first point and 9 times 20 for its steps, 244 in all.
// With 25 points there are two such sizes, and the last group has 64 + 4 * 20 = 144 bits that are
// not written down.
Field lineV3(int32_t count) {
  Numbers out{{u(count), 8}};
  for (int32_t group = 10; group < count; group += 10) out.push_back({64 + 9 * 2 * stepBits, 16});
  for (int32_t i = 0; i < count; ++i)
    i % 10 == 0 ? addPoint(out, bend(i)) : addStep(out, i, i / 10 * 10);
  return bits(out);
}
// Here both ends stand in front as whole points, and only those between them are packed. The first
// group thus lacks its point 0 and has 9 * 20 = 180 bits, while later full ones have 244. With 22
// points the sizes are 180 and 244, and point 20 makes up the last group alone.
Field lineV2(int32_t count) {
  Numbers out{{3, 2}};
  addPoint(out, bend(0));
  addPoint(out, bend(count - 1));
  out.push_back({u(count), 8});
  for (int32_t group = 10; group < count - 1; group += 10)
    out.push_back({group == 10 ? 9 * 2 * stepBits : 64 + 9 * 2 * stepBits, 16});
  for (int32_t i = 1; i < count - 1; ++i)
    i % 10 == 0 ? addPoint(out, bend(i)) : addStep(out, i, i / 10 * 10);
  return bits(out);
}

TEST(GeometryPlugins, ReadPolylines) {
  const std::string v3 = tables({8, stepBits, stepBits}),
                    v2 = tables({8, stepBits, stepBits}, true);
  // Text puts y before x and counts in degrees, while the record counts in millionths: the point
  // (10, 20) reads "2e-05,1e-05". The failing rows give a point count too large for the record, a
  // count of 0, and a line of one point in a form that keeps its ends apart.
  std::vector<Row> rows = {
      writes({"Polyline", 0x3000000, aligned("02000000 0a000000 14000000 f6ffffff 1e000000"),
              "2e-05,1e-05,3e-05,-1e-05", hasPoints({{10, 20}, {-10, 30}})}),
      fails({"Polyline", 0x3000000, aligned("ffffffff 0a000000")}),
      fails({"Polyline", 0x3020000, bits({{0, 8}}), {}, {}, v3}),
      fails({"Polyline", 0x3010000, bits({{0, 2}, {1, 8}}), {}, {}, v2}),
      // Ends that other roads store cannot be told without a reader.
      {"Polyline",
       0x3010000,
       bits({{0, 2}, {2, 8}}),
       {},
       [](AttrValue& value) {
         // The record says that neither end is stored in it, and the row has no reader to fetch
         // them. The number of points is known all the same.
         auto& line = dynamic_cast<AttrPolyline&>(value);
         EXPECT_EQ(line.GetNumberOfPoints(), 2u);
         EXPECT_FALSE(line.GetPolyline());
         EXPECT_FALSE(line.GetFirstPoint().IsValid());
       },
       v2},
      // No line has more than one point, so there are no tables of steps.
      {"Polyline",
       0x3020000,
       lineV3(1),
       {},
       hasPoints(bends(1)),
       words({u(static_cast<int32_t>(groupTable(8).size())), 0, 0}) + groupTable(8)},
  };
  // The current form: the body's length, no ends of its own, 24 points, the size of the first
  // group.
  Numbers v5{{2 + 8 + 4 + 19 * 2 * stepBits + 64 + 2 * 2 * stepBits, 16}, {0, 2}, {24, 8}, {3, 4}};
  // The first group holds points 1 to 19, as point 0 is an end. Its size is stored as the distance
  // from the smallest one in the common data, 377 + 3 = 380 bits, and as sizes run from 377 to
  // 385, 4 bits are enough for it.
  for (int i = 0; i < 19 * 2; ++i) v5.push_back({0, stepBits});
  // Point 20 begins the second group and is stored whole, so what follows can be decoded without
  // the ends.
  addPoint(v5, {1000, 2000});
  // Steps count in tens in this form. The step (3, 4) leads from (1000, 2000) to (1030, 2040). The
  // step (0, 1) then changes the move to (30, 50), which leads to (1060, 2090).
  v5.insert(v5.end(), {{3, stepBits}, {4, stepBits}, {0, stepBits}, {1, stepBits}});
  // The two words are the largest and the smallest size of a group, 385 and 377. One table of
  // steps serves both coordinates.
  const std::string v5Tables =
      words({19 * 2 * stepBits + 5, 19 * 2 * stepBits - 3}) + tables({8, stepBits, 16});
  rows.push_back({"Polyline",
                  0x3030001,
                  bits(v5),
                  {},
                  [](AttrValue& value) {
                    auto& line = dynamic_cast<AttrPolyline&>(value);
                    ASSERT_EQ(line.GetNumberOfPoints(), 24u);
                    const BinPoint* const points = line.GetPoints(21, 22);
                    ASSERT_TRUE(points);
                    EXPECT_EQ(points[0], BinPoint(1030, 2040));
                    EXPECT_EQ(points[1], BinPoint(1060, 2090));
                    EXPECT_FALSE(line.GetPolyline());  // without a reader there are no ends
                  },
                  v5Tables});
  // No line has groups, so their largest size lies below the smallest.
  rows.push_back({"Polyline",
                  0x3030001,
                  bits({{10, 16}, {0, 2}, {2, 8}}),
                  {},
                  {},
                  words({0, 0xFFFFFFFF}) + tables({8, stepBits, 16})});
  rows.push_back(
      fails({"Polyline", 0x3030001, bits({{10, 16}, {0, 2}, {1, 8}}), {}, {}, v5Tables}));
  // One point alone, a full group with the start of the next, and two full groups with a part of a
  // third.
  for (const int32_t count : {1, 11, 25})
    rows.push_back({"Polyline", 0x3020000, lineV3(count), {}, hasPoints(bends(count)), v3});
  // A line of ends only, then lines whose last inner point is the first of its group, so that
  // group has no steps.
  for (const int32_t count : {2, 12, 22})
    rows.push_back({"Polyline", 0x3010000, lineV2(count), {}, hasPoints(bends(count)), v2});
  run(RegisterGeometryAttrs(), rows);
}

// Two rings of 4 and 6 points.
void hasRings(AttrValue& value) {
  auto& area = dynamic_cast<AttrPolygon&>(value);
  const std::vector<BinPoint> all = bends(10);
  const BinPoint* points = nullptr;
  EXPECT_EQ(area.GetNumberOfRings(), 2u);
  EXPECT_EQ(*area.GetBoundary(), BinRectangle(0, 0, 9000, 81));
  ASSERT_EQ(area.GetPointsInRing(1, &points), 6u);
  EXPECT_EQ(std::vector<BinPoint>(points, points + 6),
            std::vector<BinPoint>(all.begin() + 4, all.end()));
  EXPECT_EQ(area.GetPointsInRing(2, &points), 0u);
  EXPECT_EQ(area.GetPoints(&points), 10u);

  // Indexes count through all rings, here 0 to 3 and 4 to 9. When the last lies before the first,
  // the range goes round the end of the ring, as 7 to 5 does; when both are equal it goes round
  // once and comes back to its start. A range that leaves the ring or the area is empty.
  const struct {
    uint32_t first, last;
    std::vector<int32_t> points;
  } ranges[] = {{5, 7, {5, 6, 7}},
                {7, 5, {7, 8, 9, 4, 5}},
                {2, 2, {2, 3, 0, 1, 2}},
                {10, 11, {}},
                {9, 10, {}},
                {5, 1, {}}};
  for (const auto& [first, last, indexes] : ranges) {
    // The call with null only counts the points, which gives the size of the buffer for the second
    // call. Both calls must return the same number.
    std::vector<BinPoint> found(area.GetRangePoints(first, last, nullptr)), expected;
    for (const int32_t i : indexes) expected.push_back(bend(i));
    EXPECT_EQ(area.GetRangePoints(first, last, found.data()), found.size());
    EXPECT_EQ(found, expected) << first << " to " << last;
  }
}

void hasEmptyHole(AttrValue& value) {
  auto& area = dynamic_cast<AttrPolygon&>(value);
  const BinPoint* points = nullptr;
  EXPECT_EQ(area.GetNumberOfRings(), 2u);
  EXPECT_EQ(area.GetPointsInRing(0, &points), 1u);
  EXPECT_EQ(area.GetPointsInRing(1, &points), 0u);
}

// In groups of seven bits, the highest first.
void addNumber(Numbers& out, int32_t number) {
  // The top bit of a byte says that more follow, and leading groups of 0 are left out. 9000
  // becomes 0xC6 0x28, as 70 * 128 + 40 = 9000, while 0 is a single byte. Only numbers of 0 or
  // more can be written this way.
  for (int shift = 28; shift > 0; shift -= 7)
    if (number >> shift > 0) out.push_back({0x80 | (u(number) >> shift & 127), 8});
  out.push_back({u(number) & 127, 8});
}

Field areaV4(const std::vector<int32_t>& rings, int32_t count) {
  Numbers groups, sizes;
  // Areas have groups of 100 points, each opening with a whole point in bytes of seven bits.
  // Unlike in lines, the size of every group is written, the last one too. Ten points give 16 + 9
  // * 20 = 196 bits. All sizes stand in front of the first group, so they are gathered in a list
  // of their own.
  for (int32_t start = 0; start < count; start += 100) {
    const size_t before = groups.size();
    addNumber(groups, bend(start).x);
    addNumber(groups, bend(start).y);
    for (int32_t i = start + 1; i < std::min(count, start + 100); ++i) addStep(groups, i, start);
    uint32_t size = 0;
    for (size_t i = before; i < groups.size(); ++i) size += groups[i].second;
    sizes.push_back({size, 16});
  }
  Numbers out;
  addPoint(out, {0, 0});
  // The box is that of the first ten points whatever the count, so only the rows with ten points
  // compare it.
  addNumber(out, 9000);
  addNumber(out, 81);
  out.push_back({u(static_cast<int32_t>(rings.size())), 4});
  for (const int32_t size : rings) out.push_back({u(size), 8});
  out.insert(out.end(), sizes.begin(), sizes.end());
  out.insert(out.end(), groups.begin(), groups.end());
  return bits(out);
}

TEST(GeometryPlugins, ReadPolygons) {
  const std::string v4 = tables({4, 8, stepBits, stepBits});
  // After the box and the number of rings come running totals, not the size of each ring: rings of
  // 4 and 6 points are written as 4 and 10.
  std::string std = words({0, 0, 9000, 81, 2, 4, 10});
  for (const BinPoint& point : bends(10)) std += words({u(point.x), u(point.y)});
  // A hole is set off by a backslash and the digit 3. The text "\31.6e-05" is thus that mark
  // followed by 1.6e-05, the y of point 4.
  const std::string text =
      "0,0,1e-06,0.001,4e-06,0.002,9e-06,0.003\\31.6e-05,0.004,2.5e-05,0.005,3.6e-05,0.006,4.9e-05,"
      "0.007,6.4e-05,0.008,8.1e-05,0.009";
  // Totals of 2 and then 1 run backwards and are refused, as is an area with no ring. Totals of 1
  // and 1 are fine and mean a second ring with no points.
  run(RegisterGeometryAttrs(),
      {writes({"Polygon", 0x3000000, alignedBytes(std), text, hasRings}),
       fails({"Polygon", 0x3000000, alignedBytes(words({0, 0, 9, 9, 0, 0, 0}))}),
       fails({"Polygon", 0x3000000, alignedBytes(words({0, 0, 9, 9, 2, 2, 1, 5, 5, 6, 6}))}),
       {"Polygon", 0x3000000, alignedBytes(words({0, 0, 9, 9, 2, 1, 1, 5, 5})), {}, hasEmptyHole},
       {"Polygon", 0x3010000, areaV4({4, 6}, 10), text, hasRings, v4},
       {"Polygon",
        0x3010000,
        areaV4({50, 53}, 103),
        {},
        [](AttrValue& value) {
          // The range crosses from the first group of 100 points into the second, within the ring
          // of points 50 to 102.
          auto& area = dynamic_cast<AttrPolygon&>(value);
          std::vector<BinPoint> found(3);
          EXPECT_EQ(area.GetRangePoints(99, 101, found.data()), 3u);
          EXPECT_EQ(found, std::vector<BinPoint>({bend(99), bend(100), bend(101)}));
        },
        v4},
       fails({"Polygon", 0x3010000, areaV4({}, 10), {}, {}, v4}),
       {"Polygon", 0x3010000, areaV4({1, 0}, 1), {}, hasEmptyHole, v4}});
}

// An area outside the query's box is not decoded, and only the next decode asks for the box.
TEST(GeometryPlugins, PolygonsApartAreSkipped) {
  // The codec keeps a reference to its plugin, so this list has to outlive it.
  const std::vector<RegisterAttrImpl> plugins = RegisterGeometryAttrs();
  const auto plugin = std::find_if(plugins.begin(), plugins.end(), [](const auto& candidate) {
    return std::string(candidate.name) == "Polygon" && candidate.version == 0x3010000;
  });
  ASSERT_NE(plugin, plugins.end());
  const Codec codec(*plugin, tables({4, 8, stepBits, stepBits}));
  const AttrValuePtr value = MakeAttrValue(codec.get(), nullptr);
  auto& area = dynamic_cast<AttrPolygon&>(*value);
  BitWriter out;
  areaV4({4, 6}, 10)(out);
  const Record record(out.bytes());
  const auto size = static_cast<int32_t>(out.position());
  const std::pair<BinRectangle, int32_t> cases[] = {
      {{9000, 81, 9999, 99}, 0}, {{8999, 0, 9999, 99}, size}};  // the first one only touches it
  for (const auto& [box, expected] : cases) {
    // The area's box ends at (9000, 81). A query box that begins right there shares only a corner
    // with it and gives 0, with no rings left in the value; one that begins at x 8999 overlaps and
    // gives the full size. The second decode has no box set before it and must read everything.
    area.PreCheck(box);
    EXPECT_EQ(value->FromOrvik({}, record.at(0)), expected);
    EXPECT_EQ(area.GetNumberOfRings(), expected ? 2u : 0u);
    EXPECT_EQ(value->FromOrvik({}, record.at(0)), size);
  }
}

// Both stored forms of the same part are held against this one check.
void isPartOfArea(AttrValue& value) {
  auto& part = dynamic_cast<AttrPartialPolygon&>(value);
  const uint32_t* holes = nullptr;
  const EntryExitPair* pairs = nullptr;
  EXPECT_EQ(part.GetReferenceId(), 7u);
  EXPECT_EQ(part.GetQuadCellType(), 1u);
  ASSERT_EQ(part.GetHoleIndexes(&holes), 2u);
  EXPECT_EQ(holes[1], 5u);
  ASSERT_EQ(part.GetEntryExitPairs(&pairs), 1u);
  EXPECT_EQ(pairs[0], (EntryExitPair{3, 200}));
}

TEST(GeometryPlugins, ReadPointsBoxesAndParts) {
  const std::string table = groupTable(4);
  const auto size = static_cast<uint32_t>(table.size());
  // The first word covers all that follows it: three sizes of 4 bytes each, which make the 12, and
  // the three tables.
  const std::string partTables = words({12 + 3 * size, size, size, size}) + table + table + table;
  // The plain form of the polygon part puts the number of holes and of pairs before both lists,
  // while the packed form gives the pairs first and the holes after them. There 200 is written as
  // 0x81 and 72, that is 1 * 128 + 72.
  run(RegisterGeometryAttrs(),
      {writes({"Point", 0x3010000, bits({{u(-5), 32}, {20, 32}}), "2e-05,-5e-06"}),
       writes({"BoundingBox", 0x3000000, bits({{1, 32}, {2, 32}, {3, 32}, {u(-4), 32}}),
               "2e-06,1e-06,-4e-06,3e-06"}),
       writes({"PartialPolyline", 0x3000000, bits({{7, 32}, {1, 32}, {12, 32}}), "7;1,12"}),
       writes({"PartialPolygon", 0x3000000,
               alignedBytes(words({7}) + '\1' + words({1, 2, 3, 4, 2, 1, 2, 5, 3, 200})),
               "7;1;2e-06,1e-06,4e-06,3e-06;2,5;3,200", isPartOfArea}),
       {"PartialPolygon",
        0x3010101,
        bits(
            {{7, 4}, {1, 2}, {1, 4}, {3, 8}, {0x81, 8}, {72, 8}, {2, 4}, {2, 32}, {5, 32}, {0, 1}}),
        {},
        isPartOfArea,
        partTables}});
}

// Values read back from their text, with places moved into the world.
TEST(GeometryPlugins, ReadTheirText) {
  // Latitudes are brought to 90 and longitudes to 180 at most, so "91.5,200" comes back as
  // "90,180". An odd count of coordinates, a box with too many numbers or a part that lacks its
  // last list is refused. A hole may be read after "|", and the polygon writes it with its own
  // mark.
  const struct {
    const char* encoding;
    uint32_t version;
    const char *text, *written;  // null: refused
  } cases[] = {
      {"Point", 0x3010000, "95,1.5", "90,1.5"},
      {"Point", 0x3010000, "95", nullptr},
      {"BoundingBox", 0x3000000, "1,2,3,4", "1,2,3,4"},
      {"BoundingBox", 0x3000000, "1,2,3,4,5,6", nullptr},
      {"Polyline", 0x3000000, "91.5,200,1,2", "90,180,1,2"},
      {"Polyline", 0x3000000, "1,2,3", nullptr},
      {"Polygon", 0x3000000, "1,2,3,4|5,6", "1,2,3,4\\35,6"},
      {"PartialPolyline", 0x3000000, "7;1,12", "7;1,12"},
      {"PartialPolygon", 0x3000000, "7;2;1,2,3,4;5;6,7|8,9", "7;2;1,2,3,4;5;6,7|8,9"},
      {"PartialPolygon", 0x3000000, "7;2;1,2,3,4;5", nullptr},
  };
  const std::vector<RegisterAttrImpl> plugins = RegisterGeometryAttrs();
  for (const auto& test : cases) {
    SCOPED_TRACE(test.text);
    for (const RegisterAttrImpl& plugin : plugins) {
      // Name and version must both match a plugin exactly, for a case that matches none runs no
      // checks.
      if (std::string(plugin.name) != test.encoding || plugin.version != test.version) continue;
      // These forms are read without group tables, so empty common data is enough.
      const Codec codec(plugin, "");
      const AttrValuePtr value = MakeAttrValue(codec.get(), nullptr);
      EXPECT_EQ(value->FromPlomb(test.text, std::strlen(test.text)), test.written != nullptr);
      if (test.written) {
        EXPECT_EQ(textOf(*value), test.written);
      }
      // Null is refused as well by a value that has just been filled from good text.
      EXPECT_FALSE(value->FromPlomb(nullptr, 0));
    }
  }
}

}  // namespace
