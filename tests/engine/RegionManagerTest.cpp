#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "engine/ReaderGuard.h"
#include "engine/RegionManager.h"
#include "engine/regions/RegionFiles.h"
#include "engine/regions/regionaldef.pb.h"
#include "foundation/util/MD5.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Maker.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"
#include "support/UnreadableFile.h"

namespace {

using namespace micro;
namespace fs = std::filesystem;
using Contents = std::map<std::string, std::string>;

Contents contentsOf(const support::TemporaryFolder& folder) {
  Contents contents;
  for (const auto& file : fs::directory_iterator(folder.path()))
    contents[file.path().filename()] = file.is_directory() ? "" : support::readFile(file.path());
  return contents;
}

bool findsRoads() {
  const ReaderGuard reader(ServiceId::vectorMap);
  Qz::MapDb::ResultSet roads;
  return reader && reader->Query(roads, "RF", true) == 0 && roads.Next(true);
}

// A map has been downloaded in pieces. The corners of its state lie level with its middle.
class RegionManagerTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(map_.publish(download_.path(), "", 400), "");
    ASSERT_TRUE(fs::exists(download_.path("demo.orvik_10"))) << "sorts before piece 2";
    for (const char* name : {"rgn_cfg.ptb", "cn_boundary.dat"})
      fs::copy(download_.path(name), config_.path(name));
    ASSERT_EQ(initialize(), 1);
  }
  int initialize() { return manager_.Initialize(config_.path(), data_.path() + '/'); }

  template <typename Change>
  std::string definitions(Change change) {
    rgn::RegionalDefinition message;
    EXPECT_TRUE(message.ParseFromString(support::readFile(config_.path("rgn_cfg.ptb"))));
    change(message);
    return message.SerializePartialAsString();
  }
  static void addRegionFile(rgn::RegionalDefinition& message, const std::string& name,
                            size_t size) {
    rgn::File& file = *message.mutable_regional()->mutable_regions(0)->add_file();
    file.set_name(name);
    file.set_size(static_cast<int32_t>(size));
  }

  support::TemporaryFolder made_, download_, config_, data_;
  const region::MadeRegion map_{R"(
          n
      w A-B-C e
          s

      road ABC "OAK STREET"
      place B "CAFE"
      state nesw "NEVADA"
      province "WEST")",
                                made_.path()};
  RegionManager& manager_ = *RegionManager::GetInstance();
};

TEST_F(RegionManagerTest, InstallsTheMapAndRemovesIt) {
  EXPECT_FALSE(manager_.IsMandatoryInstalled());
  ASSERT_EQ(manager_.InstallMandatoryFiles(download_.path()), 1);
  EXPECT_TRUE(manager_.IsMandatoryInstalled());
  EXPECT_TRUE(findsRoads());
  Contents expected = contentsOf(made_);
  for (const char* name : {"rgn_cfg.ptb", "version.json"}) expected.erase(name);
  EXPECT_TRUE(contentsOf(data_) == expected);
  EXPECT_EQ(contentsOf(download_).size(), 3u) << "the definitions and two descriptions";

  fs::remove(data_.path("DataInfo.xml"));
  support::writeFile(data_.path("DataInfo.xml/cannot go"), "");
  EXPECT_EQ(manager_.RemoveAllData(), 0);
  EXPECT_EQ(contentsOf(data_).size(), 1u);
  fs::remove_all(data_.path("DataInfo.xml"));
  EXPECT_EQ(manager_.RemoveAllData(), 1);
  EXPECT_FALSE(manager_.IsMandatoryInstalled());
  EXPECT_FALSE(findsRoads());
}

TEST_F(RegionManagerTest, AMissingOrCutDownloadChangesNothing) {
  support::writeFile(data_.path("demo.grp"), "installed before");
  for (const char* name : {"demo.orvik_2", "labels.txt"})
    for (const bool isCut : {false, true}) {
      const std::string good = support::readFile(download_.path(name));
      fs::remove(download_.path(name));
      if (isCut) support::writeFile(download_.path(name), good.substr(1));
      const Contents before = contentsOf(download_);
      EXPECT_EQ(manager_.InstallMandatoryFiles(download_.path()), -105);
      EXPECT_EQ(contentsOf(data_), (Contents{{"demo.grp", "installed before"}}));
      EXPECT_TRUE(contentsOf(download_) == before);
      support::writeFile(download_.path(name), good);
    }
}

TEST_F(RegionManagerTest, AMapThatCantBeReadNowIsInstalledAllTheSame) {
  support::writeFile(data_.path("other"), "");
  const support::UnreadableFile unreadable(data_.path("other"));
  const std::string group = download_.path("demo.grp");
  support::writeFile(group, std::string(fs::file_size(group), 'x'));  // as if its reading failed
  EXPECT_EQ(manager_.InstallMandatoryFiles(download_.path()), 1);
}

TEST_F(RegionManagerTest, AFullDiskIsRolledBackAndCostsNoPiece) {
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full{static_cast<rlim_t>(fs::file_size(made_.path("demo.grp")) - 1),
                    before.rlim_max};
  const std::string piece = support::readFile(download_.path("demo.grp"));
  setrlimit(RLIMIT_FSIZE, &full);
  const int result = manager_.InstallMandatoryFiles(download_.path());
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(result, -105);
  EXPECT_EQ(contentsOf(data_), Contents());
  EXPECT_EQ(support::readFile(download_.path("demo.grp")), piece);
  EXPECT_TRUE(fs::exists(download_.path("demo.grp_1")));
}

TEST_F(RegionManagerTest, TheEngineHasAMapAfterEveryChangeOfARegion) {
  ASSERT_EQ(manager_.InstallMandatoryFiles(download_.path()), 1);
  const std::string roads = support::readFile(data_.path("demo.orvik"));
  support::writeFile(config_.path("rgn_cfg.ptb"), definitions([&](auto& message) {
                       addRegionFile(message, "demo.orvik", roads.size());
                       addRegionFile(message, "extra", 0);
                     }));
  ASSERT_EQ(initialize(), 1);
  const RegionInfo& region = *manager_.GetRegionByRegionName("NEVADA");

  support::writeFile(data_.path("extra/in the way"), "");
  EXPECT_EQ(manager_.UninstallRegion(region), -106);
  EXPECT_TRUE(ReaderGuard(ServiceId::vectorMap));
  EXPECT_FALSE(findsRoads());
  EXPECT_EQ(manager_.IsRegionInstalled("NEVADA"), 0);

  for (const int result : {-105, 1}) {
    support::writeFile(download_.path("demo.orvik"), roads);
    support::writeFile(download_.path("extra"), "");
    EXPECT_EQ(manager_.InstallRegion(region, download_.path()), result);
    EXPECT_TRUE(findsRoads());
    if (result != 1) fs::remove_all(data_.path("extra"));
  }
  std::vector<const RegionInfo*> present{nullptr};
  manager_.GetExistRegions(present);
  EXPECT_THAT(present, testing::ElementsAre(nullptr, &region));
  EXPECT_EQ(manager_.UninstallRegion(region), 1);
}

TEST_F(RegionManagerTest, AForeignFileDoesNotCostTheOneThatItWasToReplace) {
  ASSERT_EQ(manager_.InstallMandatoryFiles(download_.path()), 1);
  const Contents before = contentsOf(data_);
  const std::string good = before.at("demo.grp"), foreign(good.size(), 'x');
  const std::string digest = MD5(good).toString();
  const struct {
    std::string content, md5;
    int result;
  } cases[] = {{foreign, digest, -105}, {foreign, "", -108}, {good, digest, 1}};
  RegionInfo region;
  region.fileNames = {"demo.grp"};
  region.fileSizes = {static_cast<int32_t>(good.size())};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.result);
    region.fileMd5s = {test.md5};
    support::writeFile(download_.path("demo.grp"), test.content);
    EXPECT_EQ(manager_.InstallRegion(region, download_.path()), test.result);
    EXPECT_TRUE(contentsOf(data_) == before);
    EXPECT_TRUE(findsRoads());
  }
}

TEST_F(RegionManagerTest, BadDefinitionsAreRefusedWhole) {
  const std::string good = support::readFile(config_.path("rgn_cfg.ptb")),
                    path = download_.path("new");
  std::vector<std::string> bad = {
      definitions([](auto& message) { message.clear_regional(); }),
      definitions([](auto& message) { message.mutable_regional()->set_count(2); }),
      definitions([](auto& message) { addRegionFile(message, "../x", 1); })};
  for (const std::string& name :
       std::vector<std::string>{"", ".", "..", "a/b", "a\\b", {"..\0x", 4}})
    bad.push_back(definitions(
        [&](auto& message) { message.mutable_mandatory()->mutable_file(1)->set_name(name); }));
  for (const std::string& content : bad) {
    support::writeFile(path, content);
    EXPECT_EQ(manager_.InitializeRgns(path), -2);
    EXPECT_TRUE(manager_.GetMandatoryList().empty());
    EXPECT_EQ(manager_.UpdateRegionDefinition(path), -2);
  }
  EXPECT_EQ(manager_.InitializeRgns(download_.path("none")), -3);
  EXPECT_EQ(manager_.UpdateRegionDefinition(download_.path("none")), -1);
  EXPECT_EQ(support::readFile(config_.path("rgn_cfg.ptb")), good);
  support::feedDamaged(good, RegionDefinitions::parse);

  support::writeFile(path,
                     definitions([](auto& message) { message.mutable_regional()->set_count(0); }));
  EXPECT_EQ(manager_.UpdateRegionDefinition(path), 1);
  EXPECT_FALSE(manager_.GetMandatoryList().empty());
  ASSERT_EQ(initialize(), 1);
  EXPECT_EQ(manager_.GetRegionByRegionName("NEVADA"), nullptr);
}

TEST_F(RegionManagerTest, FindsTheRegionOfAPosition) {
  const auto at = [&](char row, char column, const RegionInfo*& found) {
    const region::Region& drawn = map_.region();
    const int32_t lat = drawn.nodes[drawn.letters.at(row)].y / 10;
    return manager_.GetRegionByLatLon(lat / 1e5, drawn.nodes[drawn.letters.at(column)].x / 1e6,
                                      found);
  };
  const RegionInfo* found = nullptr;
  EXPECT_EQ(at('n', 'A', found), 0) << "in the box only";
  ASSERT_EQ(at('B', 'B', found), 1);
  EXPECT_EQ(found->name, "NEVADA");

  const std::string path = config_.path("cn_boundary.dat"), good = support::readFile(path);
  support::feedDamaged(good, [&](const std::string& damaged) {
    support::writeFile(path, damaged);
    EXPECT_EQ(initialize(), 1);
    const int result = at('B', 'B', found);
    EXPECT_TRUE(result == -1 || damaged.size() == good.size());
  });
}

TEST(RegionFiles, PiecesFollowTheirFirst) {
  std::vector<std::string> names = {"b_2",   "a",   "b_10", "b", "b_x", "c",
                                    "c.idx", "c_1", "b_1",  "d", "d_"};
  std::map<std::string, int> counts;
  std::vector<std::string> whole;
  CollectSerialPartialFiles(names, counts, whole);
  EXPECT_THAT(counts, testing::ElementsAre(std::pair("b", 4)));
  EXPECT_THAT(whole, testing::ElementsAre("a", "b_x", "c", "c.idx", "c_1", "d", "d_"));
}

}  // namespace
