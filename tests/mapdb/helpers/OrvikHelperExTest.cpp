/*
 * Checks the helpers that answer guidance questions about roads: names, limits, lanes, signs,
 * cameras, junction views and restrictions. Many tests share a small region described as text, in
 * which road AB has nearly everything and road BE is the bare counterpart for the answers when
 * nothing is there. Others write a data file of their own to control the stored bytes, and open it
 * with a reader on an environment with static plugins. The last tests cover table output and plain
 * conversions of numbers.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/helpers/RouteRecordBuilders.h"
#include "mapdb/query/SmallDatabase.h"
#include "support/Bytes.h"
#include "support/OpenRegion.h"

namespace {

using namespace Qz::MapDb;
using namespace OrvikHelperEx;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

// What guidance asks about the roads of a small region.
class OrvikHelperExTest : public testing::Test {
 protected:
  FeatureId road(const char* ends) const { return open_.road(ends); }

  // The letters in the drawing are the places that the lines below it refer to. What is said of
  // ABCD holds for its part AB, which the tests ask about.
  const OpenRegion open_{R"(
      A----B----C----D
           |
           E
      city "SPRINGTOWN"
      road ABCD "OAK STREET" also="OLD ROAD" number="I 80" limit=50 lanes=ls,s
      road BE
      sign ABE "DOWNTOWN" exit="12" route="I 80"
      lanes ABC 1/1,2/2
      fork ABC
      booth ABC
      view ABC "FORK.JPG"
      camera AB limit=50)"};
  // Taken from open_, which must therefore be declared before it.
  OrvikReader* const reader_ = open_.reader;
  const FeatType type_{"RF"};
};

TEST_F(OrvikHelperExTest, RoadsTellTheirNames) {
  EXPECT_STREQ(GetStreetNameEx(road("AB"), type_, reader_), "OAK STREET");
  // A road without a name gives an empty string, not null.
  EXPECT_STREQ(GetStreetNameEx(road("BE"), type_, reader_), "");
  std::vector<NAV_StreetName> names;
  EXPECT_EQ(GetStreetNameEx(road("AB"), type_, names, reader_), 3u);
  std::string all;
  for (const auto& [type, name] : names)
    all += std::to_string(static_cast<uint32_t>(type)) + name + ' ';
  // The digit is the type of the name: 1 for the street name, 2 for the route number, 3 for the
  // further name.
  EXPECT_EQ(all, "1OAK STREET 2I 80 3OLD ROAD ");
  std::vector<StreetAddressEx> addresses;
  EXPECT_EQ(GetStreetAddress(road("AB"), type_, addresses, reader_), 2);
  EXPECT_EQ(GetStreetONAddress(road("BE"), type_, addresses, reader_), -1);
  // The failed call for BE has left the two addresses of AB in place.
  EXPECT_THAT(addresses, SizeIs(2));
}

// The same set id, but the records are another attribute there.
TEST_F(OrvikHelperExTest, WhereRecordsLieIsNotCarriedOverToAnotherDatabase) {
  const FeatureId id = road("AB");
  const support::TemporaryFolder folder;
  const small_database::FeatureSet set{
      .type = "RF", .columns = {{"RA", "RoadDistance", 0x3000000}}, .features = {{0, "1234"}}};
  support::writeFile(folder.path("data"),
                     small_database::dataFile(std::vector(id.featSet + 1, set)));
  OrvikReader other(&open_.environment(), true);
  ASSERT_EQ(other.OpenFile(folder.path("data"), ORVIK_OPEN_MODE::File), 0u);

  EXPECT_FALSE(RouteAttrAccess::GetRouteAttrs({id.featSet, 0}, &other)) << "of another family";
  // A successful lookup in the region comes between two equal questions to the other file. A place
  // remembered from the region by set number alone would make the second one succeed.
  EXPECT_GT(RouteAttrAccess::GetLength(id, reader_), 0u);
  EXPECT_FALSE(RouteAttrAccess::GetRouteAttrs({id.featSet, 0}, &other));
}

TEST(OrvikHelperEx, TheLengthOfABridgeMayBeAnyKindOfNumber) {
  const support::TemporaryFolder folder;
  support::writeFile(
      folder.path("data"),
      small_database::dataFile({{.type = "SC_2",
                                 .columns = {{"Bridge Length", "FeatureCode", 0x3000000}},
                                 .features = {{0, "\x2C\x01"}}}}));
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  OrvikReader reader(environment, true);
  // The reader goes on using the environment, so it must hold a reference of its own.
  environment->Release();
  ASSERT_EQ(reader.OpenFile(folder.path("data"), ORVIK_OPEN_MODE::File), 0u);
  EXPECT_EQ(GetBridgeLength({0, 0}, "SC_2", &reader), 300u);
}

TEST_F(OrvikHelperExTest, RoadsTellWhatGuidanceShows) {
  const FeatureId first = road("AB"), bare = road("BE");
  EXPECT_EQ(GetRoadSpeedLimit(DirectedEdgeId{first, 1}, reader_), 50);
  EXPECT_EQ(GetRoadSpeedLimit(DirectedEdgeId{bare, 1}, reader_), -1);
  EXPECT_EQ(GetLaneNumber(first, type_, reader_), 2);
  EXPECT_EQ(GetLaneNumber(bare, type_, reader_), 0);

  // Starts with five entries to show that the call replaces the content: two remain for AB and
  // none for BE.
  std::vector<LaneInformation> lanes(5);
  GetLaneInfo(first, type_, reader_, lanes);
  EXPECT_THAT(lanes, SizeIs(2));
  GetLaneInfo(bare, type_, reader_, lanes);
  EXPECT_THAT(lanes, SizeIs(0));

  std::vector<SpeedCamera> cameras;
  GetSpeedCamera(first, type_, reader_, cameras);
  ASSERT_THAT(cameras, SizeIs(1));
  EXPECT_EQ(cameras[0].speedLimit, 50);
  // The camera was described by a limit alone, so its category is -1 for unknown.
  EXPECT_EQ(cameras[0].speedCategory, -1);
  EXPECT_TRUE(BinPoint(cameras[0].longitude, cameras[0].latitude).IsValid());

  const SRInfo* signs = nullptr;
  ASSERT_EQ(GetSignPostRelationShip(first, type_, &signs, reader_), 1u);
  EXPECT_THAT(signs[0].officialNames, HasSubstr("DOWNTOWN"));
  std::vector<LCInfo> connections;
  GetLaneConnectivity(first, type_, reader_, connections);
  ASSERT_THAT(connections, SizeIs(1));
  EXPECT_EQ(connections[0].lanes, "1/1,2/2");
  std::vector<JunctionViewInfo> views;
  GetJunctionView(first, type_, reader_, views);
  ASSERT_THAT(views, SizeIs(1));
  // The picture is named FORK.JPG in the region, and the name comes without its ending.
  EXPECT_EQ(views[0].items.at(0).name.name, "FORK");

  std::vector<TBInfo> booths(3);
  EXPECT_EQ(GetTollBooth(first, reader_, booths), 1u);
  std::vector<BFInfo> forks;
  EXPECT_EQ(GetBF(first, type_, reader_, forks), 1u);
  EXPECT_EQ(GetBF(bare, type_, reader_, forks), 0u);
  // Unlike GetLaneInfo, a call that finds nothing leaves the earlier entry in the list.
  EXPECT_THAT(forks, SizeIs(1));
}

TEST(OrvikHelperEx, AnEdgeHasTheEndsOfItsRoadAsItIsTravelled) {
  const support::TemporaryFolder folder;
  const small_database::FeatureSet roads{
      .type = "RF",
      .columns = {{"CT", "CT"}},
      .features = {{0, support::bytes("01 00 00 00  09 00 00 00 01 01  01  00 00 00 00")}, {1, ""}},
      .masks = {"\xff", std::string(1, 0)}};
  support::writeFile(folder.path("data"), small_database::dataFile({roads}));
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  OrvikReader reader(environment, true);
  environment->Release();
  ASSERT_EQ(reader.OpenFile(folder.path("data"), ORVIK_OPEN_MODE::File), 0u);

  EXPECT_TRUE(IsFeatureHasRestriction({0, 0}, "RF", &reader));
  EXPECT_FALSE(IsFeatureHasRestriction({0, 1}, "RF", &reader));
  // Filled beforehand, as the call has to replace old entries and not add to them.
  std::vector<CTInfo> along(3), against;
  GetDirectedEdgeCtInfos({{0, 0}, 1}, along, "RF", &reader);
  GetDirectedEdgeCtInfos({{0, 0}, 0}, against, "RF", &reader);
  ASSERT_THAT(along, SizeIs(1));
  ASSERT_THAT(against, SizeIs(1));
  EXPECT_EQ(along[0].id, 9u);
  // Travelling the other way swaps the ends, so one answer is 0 and the other 1, and their sum is
  // 1 whichever is which.
  EXPECT_EQ(along[0].end + against[0].end, 1);
}

TEST_F(OrvikHelperExTest, ShapesAreWrittenAsLinesOfATable) {
  // A thousandth of a degree of latitude is 111 m; the road is 250 m long.
  const std::vector<BinPoint> points = {{7, 0}, {7, 1000}};
  std::ostringstream shape, line, ofRoad;
  ShapePointsToStatistics({1, 2}, points, shape);
  // Each line has the set, the feature, the index of the point, then latitude before longitude,
  // the reverse of the order in BinPoint.
  EXPECT_EQ(shape.str(), "1,2,0,0,7\n1,2,1,1000,7\n");
  ShapePointsToStatistics_AFLF({1, 2}, points, line);
  EXPECT_EQ(line.str(), "1,2,2,111\n");
  ShapePointsToStatistics_RF(road("AB"), points, ofRoad, reader_);
  // The length is that of the road in the database, 250, and not the 111 that the points measure.
  EXPECT_THAT(ofRoad.str(), testing::EndsWith(",2,250\n"));

  std::map<int32_t, uint32_t> longitudes, latitudes;
  InsertMapData(points, longitudes, latitudes);
  // The maps count how often a coordinate occurs: longitude 7 is shared by both points, while
  // their latitudes differ.
  EXPECT_THAT(longitudes, ElementsAre(testing::Pair(7, 2u)));
  EXPECT_THAT(latitudes, SizeIs(2));
}

TEST(OrvikHelperExNumbers, ConvertsNumbers) {
  // Slower speeds have higher categories. The border between 1 and 2 lies between 33.4 and 33.5,
  // and standing still is 16.
  for (const auto& [speed, category] :
       {std::pair(40.0, 1), {33.5, 1}, {33.4, 2}, {9.0, 12}, {2.0, 15}, {1.9, 16}, {0.0, 16}})
    EXPECT_EQ(CalcSpeedCategory(speed), category) << speed;
  // Only 1 and 2 change places; 0 and 3 stay as they are, and 5, which is out of range, becomes 3.
  for (const auto& [flow, reverse] : {std::pair(0, 0), {1, 2}, {2, 1}, {3, 3}, {5, 3}})
    EXPECT_EQ(GetReverseTrafficFlow(static_cast<uint8_t>(flow)), reverse);

  const std::vector<DirectedEdgeId> edges = {{{1, 1}, 1}, {{1, 2}, 0}, {{1, 3}, 1}};
  std::vector<DirectedEdgeId> out;
  // The end of the range is not included, so the first two edges come out in reverse order, each
  // with its direction flipped, and the third is left out.
  ReverseDirectedEdges(edges, 0, 2, out);
  EXPECT_THAT(out, ElementsAre(DirectedEdgeId{{1, 2}, 1}, DirectedEdgeId{{1, 1}, 0}));
  // An end of 4 lies beyond the three edges and throws.
  EXPECT_THROW(ReverseDirectedEdges(edges, 0, 4, out), std::out_of_range);
}

}  // namespace
