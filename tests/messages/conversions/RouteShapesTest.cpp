/*
 * Feeds hand-written little-endian bytes to the decoders of route shapes, map edges and street
 * ids, and compares the points and records that come out. Good input is followed by cut or altered
 * input, where the decoders must keep what they had read before the damage and then stop. The
 * shared byte strings are put together or altered in copies by the tests, so a change to one of
 * them shifts the offsets and sizes that other tests rely on.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "messages/conversions/RouteShapes.h"
#include "messages/server/ProtoMapSection.pb.h"
#include "support/Bytes.h"

namespace {

using namespace Qz::Messages;
using support::bytes;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;

// Plain pairs let the Pair matcher compare points.
std::vector<std::pair<int, int>> pairs(const std::vector<RoutePoint>& points) {
  std::vector<std::pair<int, int>> result;
  for (const RoutePoint& point : points) result.emplace_back(point.latitude, point.longitude);
  return result;
}

// The reader works on a view, so the bytes must last for this call; a temporary string passed as
// the argument does.
std::vector<EdgeRecord> records(std::string_view mapEdges) {
  std::vector<EdgeRecord> result;
  EdgeRecordReader reader(mapEdges);
  for (EdgeRecord record; reader.next(record);) result.push_back(record);
  return result;
}

const std::string shapeHead = bytes("64000000 38ffffff 0a00");  // 100, -200, in steps of 10

TEST(RouteShapes, Shape) {
  // The head takes ten bytes, so nine give no point at all.
  EXPECT_THAT(decodeRouteShape(shapeHead.substr(0, 9)), IsEmpty());
  EXPECT_THAT(pairs(decodeRouteShape(shapeHead)), ElementsAre(Pair(100, -200)));
  // A step needs two signed bytes, and a lone one at the end is dropped. Below, 05 fd is 5 and -3,
  // times 10, which leads from 100, -200 to 150, -230.
  EXPECT_THAT(pairs(decodeRouteShape(shapeHead + bytes("05"))), ElementsAre(Pair(100, -200)));
  EXPECT_THAT(pairs(decodeRouteShape(shapeHead + bytes("05 fd ff 00"))),
              ElementsAre(Pair(100, -200), Pair(150, -230), Pair(140, -230)));
}

TEST(RouteShapes, ShapeEndsWhereAPointCanNotBe) {
  // The second step would take the latitude past the greatest int. Decoding ends there: the step
  // 00 00 behind it, harmless by itself, adds no point.
  const std::string atTheEdge = bytes("ffffff7f 00000000 0100 00 01 01 00 00 00");
  EXPECT_THAT(pairs(decodeRouteShape(atTheEdge)),
              ElementsAre(Pair(2147483647, 0), Pair(2147483647, 1)));
}

// Every width 1: id 5, name 7, 60 km/h, road type 2, one point.
const std::string shortRecord = bytes("00 05 07 aa bb 3c000000 cccccccc 02 00 64000000 38ffffff");
// Every width 4: id -2, name 8, steps of 1, 2 and 3 bytes.
const std::string longRecord = bytes(
    "ff feffffff 08000000 aaaaaaaa bb 32000000 cccccccc 07 02000000 00000000 00000000"
    "fe 0100 fdff 030080");

TEST(RouteShapes, EdgeRecords) {
  ASSERT_EQ(shortRecord.size(), 23u);
  const std::vector<EdgeRecord> edges = records(shortRecord + longRecord + shortRecord);
  ASSERT_EQ(edges.size(), 3u);
  EXPECT_EQ(edges[0].edgeId, 5);
  EXPECT_EQ(edges[0].streetNameId, 7);
  EXPECT_EQ(edges[0].speedLimitInKMH, 60);
  EXPECT_EQ(edges[0].roadType, 2);
  EXPECT_THAT(pairs(edges[0].points), ElementsAre(Pair(100, -200)));
  EXPECT_EQ(edges[1].edgeId, -2);
  EXPECT_EQ(edges[1].streetNameId, 8);
  EXPECT_EQ(edges[1].roadType, 7);
  // The low bits of a step fit its width, the rest its value: fe is -2 and gives -1, 0100 gives 0,
  // fdff is -3 and gives -1, 030080 is -8388605 and a quarter of it, rounded down, is -2097152.
  EXPECT_THAT(pairs(edges[1].points), ElementsAre(Pair(0, 0), Pair(-1, 0), Pair(-2, -2097152)));
  EXPECT_EQ(edges[2].edgeId, 5);
}

TEST(RouteShapes, ARecordThatDoesNotFitEndsTheList) {
  std::string tooManySteps = shortRecord, negativeSteps = shortRecord;
  // Byte 14 of the short record is its count of steps. 100 steps need at least 200 bytes, but only
  // 40 follow.
  tooManySteps[14] = 100;
  // This is -128 as a signed byte. Read as 128 it would find exactly the 256 bytes it needs below,
  // so only a signed reading refuses it.
  negativeSteps[14] = '\x80';
  const struct {
    std::string name, damaged;
  } cases[] = {{"cut short", shortRecord.substr(0, 22)},
               {"steps past the end", tooManySteps + std::string(40, '\0')},
               {"a negative count", negativeSteps + std::string(256, '\0')},
               {"last step cut", longRecord.substr(0, longRecord.size() - 1)}};
  for (const auto& [name, damaged] : cases)
    EXPECT_EQ(records(shortRecord + damaged).size(), 1u) << name;
}

TEST(RouteShapes, DamagedBytesAreReadWithinTheirEnd) {
  support::feedDamaged(shortRecord + longRecord, [](const std::string& damaged) {
    // A record with no steps still has its starting point, so an empty list would mean a half-read
    // record was given out.
    for (const EdgeRecord& record : records(damaged)) EXPECT_FALSE(record.points.empty());
  });
}

TEST(RouteShapes, StreetNames) {
  com::quilfex::framework::protocol::ProtoMapSection section;
  // The third id repeats the first and the fourth is cut in half. The first name of an id wins, so
  // "c" is left out, and "d" has no id to belong to.
  section.set_routestreetids(bytes("01000000 ffffffff 01000000 0200"));
  for (const char* name : {"a", "b", "c", "d"}) section.add_routestreets(name);
  EXPECT_THAT(streetNames(section), UnorderedElementsAre(Pair(1, "a"), Pair(-1, "b")));
  EXPECT_THAT(decodeIds(section.routestreetids()), ElementsAre(1, -1, 1));
}

}  // namespace
