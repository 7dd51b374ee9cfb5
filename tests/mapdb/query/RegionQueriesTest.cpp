/*
 * Draws a small town as text, makes a map of it on disk and checks what box, band, attribute,
 * nearest and containment queries find there. SetUp opens the made map through an OrvikDataset and
 * takes its reader; the tests send queries through that reader into a ResultSet and step through
 * the answers. Found ids are turned back into road letters or place numbers by name(), so one
 * table of expected answers serves the four index layouts the suite runs with.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <optional>

#include "mapdb/geometry/BinSegment.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/query/SpatialSearcher.h"
#include "region/Maker.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;
using region::Index;

// What each query finds in one region, whatever index its features are filed in.
class RegionQueriesTest : public testing::TestWithParam<Index> {
 protected:
  // The body runs before the members are destroyed, so dataset_ still exists when the environment
  // is released. environment_ is a raw pointer, which no member destructor would release.
  ~RegionQueriesTest() override { environment_->Release(); }

  void SetUp() override {
    // Each drawn line between two neighbouring letters is a road of its own, whatever street it
    // belongs to. Places and areas are numbered in the order listed: x is 0, y is 1, z is 2.
    map_.emplace(R"(
        A----B----C----D
        |    |    |    |   x
        E----F----G----H      y
        |    |    |    |
        I----J----K----L         z

        city "SPRINGTOWN"
        road ABCD "OAK STREET"
        place x "FIRST" category=7,300
        place y "SECOND" category=300
        place z "THIRD" category=300
        area ACGE "WEST PARK"
        area BDLJ "EAST PARK")",
                 folder_.path(), region::Options{GetParam()});
    // A fatal failure in SetUp keeps the test body from running, so the tests can use reader_
    // without checking it again.
    ASSERT_EQ(map_->error(), "");
    dataset_.fileCacheBytes = dataset_.featureCacheBytes = dataset_.attrIndexCacheBytes = 1 << 20;
    ASSERT_EQ(dataset_.OpenGrpFile(map_->groupPath(), ORVIK_OPEN_MODE::File), 0u)
        << dataset_.GetLastErrorInfo().GetLastErrorDetail();
    reader_ = dataset_.GetOrvikReader();
    ASSERT_TRUE(reader_);
  }

  // The offsets are in map units and y grows northwards: a negative y leads down the drawing.
  BinPoint at(char node, int x = 0, int y = 0) const {
    const region::Point& point = map_->region().nodes[map_->region().letters.at(node)];
    return {point.x + x, point.y + y};
  }
  // The box between two nodes, a little larger.
  BinRectangle box(char southWest, char northEast) const {
    // The margin gives even box('F', 'F') an extent, 100 by 100 around the node, so it meets the
    // roads that end there.
    return {at(southWest, -50, -50), at(northEast, 50, 50)};
  }
  // Roads by the nodes at their ends, other features by their place in the region.
  std::string name(const std::string& type, const FeatureId& id) const {
    // An id depends on how the index files the feature, its place in the region does not. The
    // search therefore compares the id with that of each made feature in turn.
    for (uint32_t i = 0; i < map_->count(type); ++i) {
      if (map_->feature(type, i) != region::Feature{id.featSet, id.index}) continue;
      if (type != "RF") return std::to_string(i);
      std::string ends;
      for (const auto& [letter, node] : map_->region().letters)
        if (node == map_->region().roads[i].from || node == map_->region().roads[i].to)
          ends += letter;
      return ends;
    }
    // An id that belongs to no made feature shows up in the compared line instead of vanishing.
    return "?";
  }

  // Members are destroyed in reverse order, so the folder outlasts the map and the dataset that
  // use its files.
  support::TemporaryFolder folder_;
  OrvikEnv* const environment_ = CreateEnvWithStaticPlugins();
  std::optional<region::MadeRegion> map_;
  OrvikDataset dataset_{environment_};
  OrvikReader* reader_ = nullptr;
};

TEST_P(RegionQueriesTest, FindTheirFeatures) {
  // A band along the top row meets the roads in that row and also those going down from A, B, C
  // and D.
  const BinBandHull alongTheTop{20, {at('A'), at('D')}};
  const struct {
    const char* what;
    const char* type;
    std::function<uint32_t(ResultSet&)> query;
    const char* found;  // in any order but for the nearest
  } cases[] = {
      {"around a crossing", "RF",
       [&](ResultSet& r) { return reader_->Query(r, "RF", box('F', 'F')); }, "BF EF FG FJ"},
      {"a corner", "RF", [&](ResultSet& r) { return reader_->Query(r, "RF", box('K', 'H')); },
       "CG DH FG GH GK HL JK KL"},
      {"between the roads", "RF",
       [&](ResultSet& r) {
         // A box inside the block north-east of E, clear of the four roads around it.
         return reader_->Query(r, "RF", BinRectangle(at('E', 50, 50), at('E', 90, 90)));
       },
       ""},
      {"beside the region", "RF",
       [&](ResultSet& r) {
         return reader_->Query(r, "RF", BinRectangle(at('A', -9000, 0), at('A', -8000, 900)));
       },
       ""},
      {"along a street", "RF", [&](ResultSet& r) { return reader_->Query(r, "RF", alongTheTop); },
       "AB AE BC BF CD CG DH"},
      {"everything", "RF", [&](ResultSet& r) { return reader_->Query(r, "RF", true); },
       "AB AE BC BF CD CG DH EF EI FG FJ GH GK HL IJ JK KL"},
      {"places in a box", "PF",
       [&](ResultSet& r) { return reader_->Query(r, "PF", box('H', 'y')); }, "1"},
      {"places of a category", "PF",
       [&](ResultSet& r) { return reader_->Query(r, "PF", true, "Category String", "300"); },
       "0 1 2"},
      {"the same in a box", "PF",
       [&](ResultSet& r) {
         // From south to north the box spans all three places; its eastern edge, 900 past x, is
         // what keeps out y and z. Place x counts although 300 is just one of its two categories.
         return reader_->Query(r, "PF", BinRectangle(at('z', -9000, -50), at('x', 900, 50)),
                               "Category String", "300");
       },
       "0"},
      {"nearest first", "PF",
       [&](ResultSet& r) {
         return reader_->Query(r, "PF", at('z'), 0, false, 1e6, 1, "Category String", "300");
       },
       "2 1 0"},
      {"nearest within reach", "PF",
       [&](ResultSet& r) {
         // The search starts at z itself, so that place is still within a reach of 10 while the
         // other two are not.
         return reader_->Query(r, "PF", at('z'), 0, false, 10, 10, "Category String", "300");
       },
       "2"},
      {"no such place", "PF",
       [&](ResultSet& r) { return reader_->Query(r, "PF", true, "Category String", "9"); }, ""},
      {"areas in a box", "AF", [&](ResultSet& r) { return reader_->Query(r, "AF", box('I', 'I')); },
       ""},
      {"areas in another", "AF",
       [&](ResultSet& r) { return reader_->Query(r, "AF", box('G', 'C')); }, "0 1"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    ResultSet results;
    // Finding nothing is no error: the cases that expect an empty line must return 0 too.
    ASSERT_EQ(test.query(results), 0u);
    std::vector<std::string> found;
    while (results.Next(true)) found.push_back(name(test.type, results.GetFeatureId()));
    // Names are sorted as text, so the expected lines must be in that order. Nearest queries keep
    // their own order because it is part of what is tested.
    if (results.GetQueryParam().kind != QueryKind::Nearest) std::sort(found.begin(), found.end());
    std::string line;
    for (const std::string& feature : found) line += (line.empty() ? "" : " ") + feature;
    EXPECT_EQ(line, test.found);
  }
}

TEST_P(RegionQueriesTest, TellHowFarAndHowFittingTheNearestPlacesAre) {
  ResultSet results;
  ASSERT_EQ(reader_->Query(results, "PF", at('z'), 0, true, 1e6, 10, "Name", "SECOND"), 0u);
  EXPECT_FALSE(results.GetSearchResult());
  // There is a search result only while a feature is current: null before the first Next and null
  // again after the last. Hence found is read before Next is called again.
  ASSERT_TRUE(results.Next(false));
  const SearchResult* const found = results.GetSearchResult();
  ASSERT_TRUE(found);
  EXPECT_NEAR(found->GetFeatDistance(), BinSegment(at('z'), at('y')).EarthDist(), 1);
  EXPECT_EQ(found->GetFeatRelevance().level, Relevance::Exact);
  EXPECT_FALSE(results.Next(false));
  EXPECT_FALSE(results.GetSearchResult());
}

TEST_P(RegionQueriesTest, AreasAroundAPoint) {
  const std::pair<BinPoint, std::vector<std::string>> cases[] = {{at('A', 90, -90), {"0"}},
                                                                 {at('B', 90, -90), {"0", "1"}},
                                                                 {at('K', 90, 90), {"1"}},
                                                                 {at('I', 90, 90), {}}};
  for (const auto& [point, areas] : cases) {
    ResultSet results;
    ASSERT_EQ(reader_->QueryContain(results, "AF", point), 0u);
    std::vector<std::string> found;
    while (results.NextContain()) found.push_back(name("AF", results.GetFeatureId()));
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(areas));
  }
}

const char* const indexNames[] = {"Flat", "Quarters", "Deep", "Blocks"};

INSTANTIATE_TEST_SUITE_P(Indexes, RegionQueriesTest,
                         testing::Values(Index::Flat, Index::Quarters, Index::Deep, Index::Blocks),
                         [](const auto& test) {
                           // The number of the enumerator picks the name, so indexNames must
                           // follow the order of the values in Index, and a new value needs an
                           // entry there as well as in the list above.
                           return indexNames[static_cast<size_t>(test.param)];
                         });

}  // namespace
