#include <gmock/gmock.h>

#include <optional>
#include <set>

#include "maptiles/MapReader.h"
#include "maptiles/ServiceVectorMap.h"
#include "maptiles/TileCache.h"
#include "maptiles/TileJudge.h"
#include "region/Town.h"
#include "support/StartedEngine.h"

namespace {

using namespace micro;
using testing::ElementsAre;

// With a lake that has an island, and a winding river: both reach over many tiles.
region::Region townWithWater() {
  region::Region town = region::Town{24, 16}.make();
  const region::Point centre = town.nodes[8 * 24 + 12];
  const auto circle = [&](double radius, double turn) {
    std::vector<region::Point> ring;
    for (int i = 0; i < 200; ++i) {
      const double angle = turn * i * M_PI / 100, wavy = radius * (1 + 0.2 * std::sin(7 * angle));
      ring.push_back({centre.x + static_cast<int>(wavy * std::sin(angle)),
                      centre.y + static_cast<int>(wavy * std::cos(angle))});
    }
    return ring;
  };
  town.areas.push_back({{circle(14000, 1), circle(900, -1)}, "LAKE", 4310});
  town.lines.push_back({circle(6000, 1), "RIVER", 43});
  return town;
}

class VectorMapTest : public testing::Test {
 protected:
  template <typename Source>
  void start(Source source, const region::Options& options = {}) {
    engine_.emplace(source, options);
    ASSERT_EQ(service_.Initialize(), 1);
  }
  // Replaces all that there is of a text in "DataInfo.xml".
  int change(const std::string& from, const std::string& to) {
    const std::string path = engine_->folder.path("DataInfo.xml");
    std::string text = support::readFile(path);
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
      text.replace(at, from.size(), to);
    support::writeFile(path, text);
    engine_->restart();
    return service_.Initialize();
  }
  void useCache() {
    support::writeFile(engine_->folder.path("micro_service.xml"),
                       R"(<MicroService><ServiceVectorMap><TileCache limitedCount="8"/>
                          </ServiceVectorMap></MicroService>)");
    engine_->restart();
    ASSERT_EQ(service_.Initialize(), 1);
  }

  const region::Region& region() const { return engine_->map.region(); }
  TileID tileAt(char node, int level) const {
    const region::Point at = region().nodes[region().letters.at(node)];
    return {BaseIntLatLon{at.y / 10, at.x / 10}, level};
  }
  ServiceMapTileResp get(const TileID& id) {
    std::vector<ServiceMapTileResp> responses;
    service_.GetTiles({id}, responses);
    return responses.at(0);
  }

  std::optional<StartedEngine> engine_;
  ServiceVectorMap service_;
};

class StoredFormTest : public VectorMapTest, public testing::WithParamInterface<region::Options> {};

TEST_P(StoredFormTest, TheTilesOfLevelOneTogetherAreTheRegion) {
  start(townWithWater(), GetParam());
  const TileJudge judge(service_, region(), 1);
  EXPECT_EQ(judge.unanswered, 0);
  for (const region::Road& road : region().roads)
    ASSERT_LT(judge.missed(road), 2) << "road " << &road - region().roads.data();
  for (const region::Line& line : region().lines) EXPECT_LT(judge.missed(line), 2) << line.name;
  std::map<int, double> drawn = judge.drawnAreas();
  for (const auto& [type, size] : judge.trueAreas())
    EXPECT_NEAR(drawn[type] / size, 1, 0.01) << "type " << type;
}

INSTANTIATE_TEST_SUITE_P(Forms, StoredFormTest,
                         testing::Values(region::Options{region::Index::Deep},
                                         region::Options{.index = region::Index::Blocks,
                                                         .twoFiles = true,
                                                         .piecePoints = 8}));

TEST_F(VectorMapTest, CoarseLevelsShowMainRoadsAndLargeAreas) {
  start(townWithWater(), {region::Index::Deep});
  for (int level = 2; level <= 17; ++level) {
    SCOPED_TRACE(level);
    std::set<int> roads, areas;
    for (const TileJudge judge(service_, region(), level); const auto& [id, tile] : judge.tiles) {
      for (const auto& road : tile->rf()) roads.insert(road.roadtype());
      for (const auto& area : tile->af()) areas.insert(area.maintype());
    }
    EXPECT_EQ(roads, (level <= 4 ? std::set{1, 2, 3, 5} : std::set{1, 2, 5}));
    EXPECT_EQ(areas.contains(proto::AreaType_Park), level <= 5);
    EXPECT_EQ(areas.contains(proto::AreaType_Water), level <= 8);
  }
}

// All of it lies in one tile of level 2.
constexpr char allKinds[] = R"(
      A---B---C
      |   |
      D---E   x

      origin 0.005 -0.008
      road ABC "OAK STREET" number="I 80" motorway tmc=112+01234 back=112-01234,112-00007
      road DE "ELM STREET"
      area ABED "POND" code=4310
      area BCE "HALL" code=7110 subtype=2009011
      area ACx code=3110
      line Dx "RAILWAY" subtype=3
      label x "TOWN" directions=90,4095
      label AC "ALONG"
      label DEx "CURVED" curved)";

TEST_F(VectorMapTest, FeaturesCarryTheirFields) {
  start(allKinds);
  const ServiceMapTileResp response = get(tileAt('A', 2));
  ASSERT_EQ(response.result, TileResult::success);
  const proto::VectorMapTile& tile = *response.tile;
  const auto at = [&](char node) { return region().nodes[region().letters.at(node)]; };

  const auto road = std::ranges::find(tile.rf(), "OAK STREET", &proto::RoadFeature::roadname);
  ASSERT_NE(road, tile.rf().end());
  EXPECT_EQ(std::tuple(road->roadtype(), road->roadsubtype(), road->roadalias()),
            std::tuple(proto::RoadType_Highway, proto::RoadSubType_3, "I 80"));
  const proto::Polyline& line = road->lines(0);
  ASSERT_EQ(std::pair(line.tfcidright_size(), line.tfcidleft_size()), std::pair(1, 2));
  EXPECT_EQ(line.tfcidright(0).trafficid(), "112+01234");
  EXPECT_EQ(line.tfcidleft(1).trafficid(), "112-00007");
  EXPECT_EQ(line.tfcidleft(1).endidx(), 1u);

  ASSERT_EQ(tile.af_size(), 3) << "by weight";
  EXPECT_EQ(tile.af(0).maintype(), proto::AreaType_BuiltUp);
  EXPECT_FALSE(tile.af(0).has_name());
  EXPECT_EQ(tile.af(1).name(), "POND");
  EXPECT_EQ(tile.af(2).subtype(), "2009011");
  EXPECT_EQ(tile.af(2).rings(0).orient(), proto::RingOrientation_Clockwise);

  EXPECT_EQ(std::tuple(tile.lf(0).maintype(), tile.lf(0).name(), tile.lf(0).subtype()),
            std::tuple(proto::LineType_Railway, "RAILWAY", "3"));

  ASSERT_EQ(tile.pf_size(), 3);
  EXPECT_EQ(std::tuple(tile.pf(0).name(), tile.pf(0).fontsize()), std::tuple("TOWN", 12));
  EXPECT_THAT(tile.pf(0).latlon(), ElementsAre(at('x').y / 10, at('x').x / 10));
  EXPECT_THAT(tile.pf(0).rdnameori(), ElementsAre(90, 4095));
  EXPECT_EQ(std::tuple(tile.pf(1).name(), tile.pf(1).latlon_size()), std::tuple("ALONG", 4));
  EXPECT_EQ(std::pair(tile.pf(2).latlon_size(), tile.pf(2).spline().latlon_size()),
            std::pair(0, 6));

  // At level 0 the labels' lines cross into another tile.
  ASSERT_NE(tileAt('A', 0), tileAt('C', 0));
  const ServiceMapTileResp beside = get(tileAt('C', 0));
  for (const auto& label : beside.tile->pf()) EXPECT_NE(label.name(), "ALONG");
}

TEST_F(VectorMapTest, NamesAreLeftOutByRoadType) {
  start(allKinds);
  ASSERT_EQ(change(" RF=", " FilterRoadName=\"2\" RF="), 1);
  for (const int level : {2, 8}) {
    std::set<std::string> names;
    for (const ServiceMapTileResp response = get(tileAt('A', level));
         const auto& road : response.tile->rf())
      names.insert(road.roadname() + road.roadalias());
    EXPECT_EQ(names,
              (level == 2 ? std::set<std::string>{"", "ELM STREET"} : std::set<std::string>{""}));
  }
}

TEST_F(VectorMapTest, TilesOfForeignStatesAreMarkedAlsoWhenCached) {
  start(R"(
      a               b               c               d
          A---B               C---D           E---F
      e               f               g               h

      scale 1000
      state abfe "California"
      state bcgf "NEVADA"
      state cdhg "ATLANTIS")");
  change("<BoundaryCheck value=\"false\"/>", "");
  change("<DataInfo>", "<DataInfo><region_content value=\"OR,CA\"/>");
  useCache();
  const auto results = [&](int level) {
    return std::vector{get(tileAt('B', level)).result, get(tileAt('C', level)).result,
                       get(tileAt('E', level)).result};
  };
  for (int round = 0; round < 2; ++round) EXPECT_THAT(results(1), ElementsAre(0, -10, -10));
  EXPECT_THAT(results(5), ElementsAre(0, 0, 0));
  change(" SB=\"SB\"", "");
  EXPECT_THAT(results(1), ElementsAre(0, -10, 0)) << "only known states count";
}

TEST_F(VectorMapTest, EveryIdGetsItsAnswer) {
  std::vector<ServiceMapTileResp> responses(9);
  EXPECT_EQ(service_.Initialize(), 0) << "no engine";
  EXPECT_EQ(service_.GetTiles({{}}, responses), -1);
  EXPECT_EQ(responses.size(), 9u);

  start(allKinds);
  useCache();
  const TileID full = tileAt('A', 0);
  const std::vector<TileID> ids = {
      full, {5, 5, 1}, {full.x, full.y, -3}, {INT32_MAX, -1, 17}, {0, 0, 99}};
  service_.Abort();
  EXPECT_EQ(service_.GetTiles(ids, responses), 5);
  std::vector<int> results;
  for (size_t i = 0; i < responses.size(); ++i) {
    EXPECT_EQ(responses[i].id, ids.at(i));
    EXPECT_TRUE(responses[i].tile);
    results.push_back(responses[i].result);
  }
  EXPECT_THAT(results, ElementsAre(0, -5, 0, -5, -5));
  EXPECT_EQ(get(full).tile, responses[0].tile) << "cached";
  EXPECT_EQ(get(ids[1]).result, TileResult::empty);

  engine_->proxy().Clear();
  EXPECT_EQ(get(full).result, TileResult::noReader) << "nothing of a removed map";
  EXPECT_EQ(service_.Initialize(), 0);
  EXPECT_EQ(change("<Level15", "<Level16"), 0);
}

TEST_F(VectorMapTest, AnAbortedTileIsNotKept) {
  start(allKinds);
  MapConfig config;
  OrvikConfigHandle element;
  std::string folder;
  engine_->proxy().GetConfigHandle("VectorMap", element, folder);
  ASSERT_EQ(config.Initialize(element, OrvikConfigHandle()), 1);
  std::atomic<bool> isAborted = true;
  MapReader reader(config, isAborted);
  ASSERT_EQ(reader.Initialize(), 1);

  TileCache cache;
  ServiceMapTileResp response;
  cache.GetTile(reader, tileAt('A', 2), response);
  EXPECT_EQ(response.result, TileResult::aborted);
  isAborted = false;
  cache.GetTile(reader, tileAt('A', 2), response);
  EXPECT_EQ(response.result, TileResult::success);
}

}  // namespace
