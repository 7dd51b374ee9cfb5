#include <gmock/gmock.h>

#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/SmallDatabase.h"
#include "search/streets/RdSearcher.h"
#include "support/TemporaryFolder.h"

// Maps whose roads carry their names and admin areas themselves, which made regions do not.
namespace {

using namespace micro;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;

TEST(RoadNames, AreGivenInEachOfTheRoadsCities) {
  // An official name, an alternate one, a route number and an exit number; a city on either side.
  const std::string fields =
      "\4\1\2\3MAIN STREET\0\0OLD MAIN ROAD\0\0US 22\0\0EXIT 7\0\0"
      "%IC=3,USA%L2=4,OHIO%L3+=3,ADA%L3-=4,LIMA\0"s;
  const std::string file = small_database::dataFile(
      {{.type = "RF",
        .columns = {{"Street Name", "MultiName"}, {"Admin Area", "AdminInfo", 0x3010000}},
        .features = {{0, fields}, {1, ""}},
        .masks = {"\xff", "\0"s}}});
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("map.dat"), file);
  support::writeFile(
      folder.path("map.grp"),
      small_database::groupFile({{"map.dat", file}}, {{"RF", {"Street Name", "Admin Area"}}}));
  const auto release = [](Db::OrvikEnv* environment) { environment->Release(); };
  const std::unique_ptr<Db::OrvikEnv, decltype(release)> environment(
      Db::CreateEnvWithStaticPlugins());
  Db::OrvikDataset dataset(environment.get());
  ASSERT_EQ(dataset.OpenGrpFile(folder.path("map.grp"), Db::ORVIK_OPEN_MODE::File), 0u);

  RdSearcher searcher(*dataset.GetOrvikReader());
  const FeatureId road{0, 0}, bare{0, 1};
  const Admin ada{"USA", "OHIO", "ADA", ""}, lima{"USA", "OHIO", "LIMA", ""};
  std::set<std::string> names;
  searcher.GetStreetName(road, names);
  EXPECT_THAT(names, ElementsAre("MAIN STREET", "OLD MAIN ROAD", "US 22"));

  searcher.Search({QueryType::Prefix, ada, "MAI"});  // the name by which roads are accepted
  std::vector<Road> roads;
  searcher.GetRoads(bare, roads);
  EXPECT_THAT(roads, IsEmpty());
  searcher.GetRoads(road, roads);
  std::vector<std::string> told;
  for (const Road& found : roads) told.push_back(found.name + '|' + found.admin.GetCity());
  EXPECT_THAT(told, ElementsAre("MAIN STREET|ADA", "MAIN STREET|LIMA", "OLD MAIN ROAD|ADA",
                                "OLD MAIN ROAD|LIMA"));

  std::vector<Highway> highways;
  searcher.GetHighway("US", *StreetMatchFactory::GetStretMatch(QueryType::Prefix), road, highways);
  EXPECT_THAT(highways, ElementsAre(FieldsAre("US 22", ada), FieldsAre("US 22", lima)));
}

}  // namespace
