/*
 * Builds small maps from drawings or by hand, opens them as databases and checks that queries and
 * attribute reads give back what went in. Every test runs once for each index layout, with the
 * same expectations, so the layout must not change any answer. A test calls open first, since
 * region and find work on the database it leaves in open_. Query results come back as feature ids,
 * which find turns into positions in the region's own tables, so expectations can be written in
 * terms of the drawing.
 */
#include <gmock/gmock.h>

#include <map>
#include <optional>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/text/Query.h"
#include "region/PackedShapes.h"
#include "region/Town.h"
#include "support/OpenRegion.h"

namespace {

using namespace Qz::MapDb;

class DatabaseTest : public testing::TestWithParam<region::Index> {
 protected:
  // The source is whatever OpenRegion accepts: a drawing, a town or a finished Region. Calling
  // this again replaces the database opened before.
  template <typename Source>
  void open(Source source, bool shortcuts = false) {
    open_.emplace(source, region::Options{GetParam(), shortcuts});
  }
  const region::Region& region() const { return open_->map.region(); }

  // The places among the region's features of a type that a query finds.
  template <typename... Query>
  std::vector<uint32_t> find(const std::string& type, const Query&... query) {
    // Maps each id of the type back to its position. A result with an id outside the type makes at
    // throw, which fails the test, and a feature returned twice appears twice in the list.
    std::map<FeatureId, uint32_t> items;
    for (uint32_t i = 0; i < open_->map.count(type); ++i) items[open_->id(type, i)] = i;
    ResultSet results;
    EXPECT_EQ(open_->reader->Query(results, type.c_str(), query...), 0u);
    std::vector<uint32_t> found;
    while (results.Next(true)) found.push_back(items.at(results.GetFeatureId()));
    return found;
  }

  std::optional<OpenRegion> open_;
};

TEST_P(DatabaseTest, RoadsAreFoundByPlace) {
  open(R"(
      A---B---C---D
      |   |   |   |
      E---F---G---H
      |   |    \  |
      I---J     +-K )");
  // Coordinates grow to the east and north. The margin of 50 makes a box around a single node, or
  // around nodes in one column, wide enough to touch the roads that end there.
  const auto around = [&](char southWest, char northEast) {
    const region::Point a = region().nodes[region().letters.at(southWest)];
    const region::Point b = region().nodes[region().letters.at(northEast)];
    return BinRectangle(a.x - 50, a.y - 50, b.x + 50, b.y + 50);
  };
  const std::pair<BinRectangle, std::vector<const char*>> cases[] = {
      {around('F', 'F'), {"BF", "EF", "FG", "FJ"}},
      {around('I', 'E'), {"AE", "EF", "EI", "IJ"}},
      {around('K', 'D'), {"CD", "DH", "GH", "GK", "HK"}}};
  for (const auto& [rectangle, ends] : cases) {
    std::vector<uint32_t> expected;
    for (const char* road : ends) expected.push_back(*region().findRoad(road[0], road[1]));
    EXPECT_THAT(find("RF", rectangle), testing::UnorderedElementsAreArray(expected));
  }
}

TEST_P(DatabaseTest, NamesAndPlacesAreFiledByTheirKeys) {
  open(R"(
      A---B---C
      |   |   |   x   y
      D---E---F

      city "SPRINGTOWN" zip=94040
      city "LAKEVIEW" state="NEVADA" also="SEEBLICK" alsolanguage=GER
      road ABC "OAK STREET" left=1-99 right=2-98
      road DEF "ELM STREET" city="LAKEVIEW" number="I 80"
      road BE "OAK LANE"
      road CF "East Lombard St"
      place x "RED OAK CAFE" category=7,300 phone=4085551234 street="OAK STREET" house=12
      place y "CAFE LUNA McDonald's Löwen" category=300)");
  using testing::ElementsAre;
  using testing::UnorderedElementsAre;
  EXPECT_THAT(find("PF", true, "Category String", "300"), UnorderedElementsAre(0u, 1u));
  EXPECT_THAT(find("PF", true, "Category String", "7"), ElementsAre(0u));
  EXPECT_THAT(find("PF", true, "Name", "cafe"), UnorderedElementsAre(0u, 1u));
  // Neither word position nor case matters, and an apostrophe or a letter beyond ASCII must not
  // split or lose a word.
  for (const char* word : {"luna", "McDonald's", "löwen"})
    EXPECT_THAT(find("PF", true, "Name", word), ElementsAre(1u)) << word;
  EXPECT_THAT(find("AD", true, "Zip Code", "94040"), ElementsAre(0u));

  const auto findStreets = [&](const char* name, const FeatureId& city) {
    StreetQuery query(QueryType::Prefix);
    query.name = name;
    query.adminId = city;
    std::vector<std::string> names;
    // The temporary string behind c_str lives until find returns, which is long enough, as find
    // copies the positions out.
    for (const uint32_t street : find("ST", true, "Street Name", query.ToQuery().c_str()))
      names.push_back(region().streets[street].name);
    return names;
  };
  EXPECT_THAT(findStreets("OAK", {}), UnorderedElementsAre("OAK STREET", "OAK LANE"));
  EXPECT_THAT(findStreets("ELM", open_->id("AD", 1)), ElementsAre("ELM STREET"));
  EXPECT_THAT(findStreets("ELM", open_->id("AD", 0)), ElementsAre());
  // An empty id stands for no particular city. The road names no city and is found under the first
  // one; the full word STREET must match the St of the drawing.
  for (const FeatureId& city : {FeatureId(), open_->id("AD", 0)})
    EXPECT_THAT(findStreets("EAST LOMBARD STREET", city), ElementsAre("East Lombard St"));

  const auto findCities = [&](const char* state, const char* city) {
    const CityQuery query(QueryType::Prefix, Admin("USA", state, city, ""));
    return find("AD", true, "Admin Info", query.ToQuery().c_str());
  };
  EXPECT_THAT(findCities("", ""), UnorderedElementsAre(0u, 1u));
  EXPECT_THAT(findCities("CALIFORNIA", ""), ElementsAre(0u));
  EXPECT_THAT(findCities("NEVADA", "LAKE"), ElementsAre(1u));
  EXPECT_THAT(findCities("", "SPRING"), ElementsAre(0u));
  EXPECT_THAT(findCities("", "SEEBLICK"), ElementsAre(1u));
}

TEST_P(DatabaseTest, TheNearestPlaceIsFoundFromFarOutside) {
  open(R"(
      A---B  x

      place x "CAFE" category=7)");
  const region::Point at = region().places[0].at;
  // 270000 units for 30 km makes 9 units to the metre.
  const BinPoint farNorth(at.x, at.y + 270000);  // 30 km
  EXPECT_THAT(find("PF", farNorth, 0, false, 40000.0, 10u, "Category String", "7"),
              testing::ElementsAre(0u));
}

TEST_P(DatabaseTest, AShortcutNamesItsTwoLongestStreets) {
  open(R"(
      A---B-C-----D-E

      road AB "OAK STREET" arterial
      road BC "ELM STREET" arterial
      road CDE "ASH STREET" arterial)",
       true);
  auto* const shortcut = ReadAttr<AttrScExpand>(open_->reader, open_->id("SC_2", 0), "ScExpand");
  const BaseEdgeSummary* streets = nullptr;
  ASSERT_EQ(shortcut->GetEdgeSummarys(&streets), 2u);
  // A column of the drawing is 50 long here. OAK STREET has 4 columns, 200, and ASH STREET adds up
  // CD and DE, 6 + 2 columns, to 400. ELM STREET with 100 is dropped. The two left stand in the
  // order of travel, not of length.
  EXPECT_THAT(streets[0], testing::FieldsAre("OAK STREET", 200));
  EXPECT_THAT(streets[1], testing::FieldsAre("ASH STREET", 400));
}

// The loop is the shorter road at its node, so the other takes that point from it.
TEST_P(DatabaseTest, PackedShapesHoldLoopsAndShortcuts) {
  region::Region map;
  map.nodes = {{8000000, 50000000}, {8010000, 50000000}};
  map.roads.resize(2);
  // Road 0 keeps its default ends, both node 0, so the two bends make it a loop.
  map.roads[0].bends = {{7999900, 50000100}, {7999900, 49999900}};
  map.roads[1].to = 1;
  map.roads[1].functionClass = 2;
  open(map, true);
  const support::TemporaryFolder folder;
  const std::string group =
      region::writePacked(map, GetParam(), folder.path(), *open_->reader, true);
  // A new dataset for each road makes that road the first shape its reader reads, so neither can
  // lean on the other having been read.
  for (const uint32_t road : {0, 1}) {
    OrvikDataset packed(&open_->environment());
    ASSERT_EQ(packed.OpenGrpFile(group, ORVIK_OPEN_MODE::File), 0u);
    OrvikReader* const reader = packed.GetOrvikReader();
    auto* const shape = ReadAttr<AttrPolyline>(reader, open_->id("RF", road), "ShapeLine");
    ASSERT_TRUE(shape && shape->GetPolyline());
    EXPECT_EQ(shape->GetFirstPoint(), BinPoint(8000000, 50000000));
    // Road 0 ends at node 0 and road 1 at node 1, so the road's number serves as that of its last
    // node.
    EXPECT_EQ(shape->GetLastPoint().x, map.nodes[road].x);
    EXPECT_TRUE(ReadAttr<AttrScExpand>(reader, open_->id("SC_2", 0), "ScExpand"));
  }
}

// Whoever knows in which province he looks opens its file by that.
TEST_P(DatabaseTest, AProvinceHasAFileOfItsOwn) {
  open(R"(
      A---B---C

      province "WEST")");
  // With an empty tag the province's file is not searched, so even a query for all roads finds
  // none.
  EXPECT_THAT(find("RF", true, nullptr, nullptr, ""), testing::IsEmpty());
  std::string tags;
  const region::Point at = region().nodes[0];
  const BinRectangle box(at.x - 50, at.y - 50, at.x + 50, at.y + 50);
  OrvikHelperEx::GetTagsByRect(box, tags, open_->reader);
  // Each name is followed by a comma, and the query below takes the list in just this form.
  EXPECT_EQ(tags, "WEST,");
  EXPECT_THAT(find("RF", box, nullptr, nullptr, tags.c_str()), testing::ElementsAre(0u));
}

TEST_P(DatabaseTest, ATownHoldsAllThatTheEngineAsksFor) {
  const region::Town town{30, 20};
  open(town.make(), true);
  for (const char* type : {"RF", "ST", "AD", "CC", "PF", "AF", "PLF", "CAM", "AirPort", "ZipCenter",
                           "LF", "LLF", "SPF", "SB", "SC_2", "SC_3", "SC_4", "SC_5"}) {
    SCOPED_TRACE(type);
    // Without this, a type missing from the town would pass the next check as 0 == 0.
    EXPECT_GT(open_->map.count(type), 0u);
    EXPECT_EQ(find(type, true).size(), open_->map.count(type));
  }
  // Around a crossing in the middle of nowhere: its four roads, and the next ones in a larger box.
  const region::Point at = region().nodes[town.node(17, 7)];
  EXPECT_EQ(find("RF", BinRectangle(at.x - 100, at.y - 100, at.x + 100, at.y + 100)).size(), 4u);
  // On a plain grid, a box holding three by three crossings touches 3 * 4 roads along the rows and
  // 3 * 4 along the columns.
  EXPECT_EQ(find("RF", BinRectangle(at.x - 1500, at.y - 1000, at.x + 1500, at.y + 1000)).size(),
            24u);
}

INSTANTIATE_TEST_SUITE_P(Indexes, DatabaseTest,
                         testing::Values(region::Index::Flat, region::Index::Quarters,
                                         region::Index::Deep, region::Index::Blocks));

}  // namespace
