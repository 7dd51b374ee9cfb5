#include <gmock/gmock.h>

#include <filesystem>
#include <list>

#include "engine/ReaderGuard.h"
#include "engine/RegionManager.h"
#include "engine/ServiceManager.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "platform/Log.h"
#include "support/Bytes.h"
#include "support/StartedEngine.h"
#include "support/UnreadableFile.h"

namespace {

using namespace micro;

bool routingFindsRoads() {
  const ReaderGuard reader(ServiceId::routing);
  Qz::MapDb::ResultSet roads;
  return reader && reader->Query(roads, "RF", true) == 0 && roads.Next(true);
}

TEST(ServiceManager, StartsOnceWhenTheFilesAreGood) {
  const support::TemporaryFolder folder, logs;
  Qz::Foundation::SimpleFileSystem::SetDataCachePath(logs.path());
  Qz::Common::Util::SetLogger(true);
  const region::MadeRegion map("A---B", folder.path());
  ServiceManager& manager = *ServiceManager::GetInstance();
  const auto start = [&] { return manager.Initialize("nowhere", folder.path().c_str()); };
  const auto logLines = [&] {
    std::string log;
    for (const auto& file : std::filesystem::directory_iterator(logs.path()))
      if (file.path().extension() == ".log") log += support::readFile(file.path());
    return std::ranges::count(log, '\n');
  };
  OrvikConfigHandle element;
  std::string dataFolder;
  EXPECT_FALSE(manager.GetConfigHandle("Routing", element, dataFolder));

  const std::string data = support::readFile(folder.path("demo.orvik"));
  const struct {
    const char* file;
    std::optional<std::string> content;
    int result;
  } faults[] = {{"DataInfo.xml", std::nullopt, -12},
                {"DataInfo.xml", "<MicroData><Group value=", -12},
                {"DataInfo.xml", "<Other/>", -12},
                {"DataInfo.xml", "<MicroData/>", -12},
                {"DataInfo.xml", R"(<MicroData><DataInfo><data_format_version value="2.9"/>
                    </DataInfo><Group value="demo.grp"/></MicroData>)",
                 -13},
                {"demo.grp", std::nullopt, -12},
                {"demo.grp", data, -12},
                {"demo.orvik", std::nullopt, -12},
                {"demo.orvik", data.substr(0, data.size() / 2), -12}};
  for (const auto& fault : faults) {
    SCOPED_TRACE(&fault - faults);
    const std::string path = folder.path(fault.file), good = support::readFile(path);
    std::filesystem::remove(path);
    if (fault.content) support::writeFile(path, *fault.content);
    const auto linesBefore = logLines();
    EXPECT_EQ(start(), fault.result);
    EXPECT_GT(logLines(), linesBefore);
    EXPECT_FALSE(routingFindsRoads());
    support::writeFile(path, good);
  }
  EXPECT_FALSE(RegionManager::GetInstance()->IsMandatoryInstalled());

  ASSERT_EQ(start(), 0);
  EXPECT_EQ(manager.Initialize("other", "folders"), 0);
  EXPECT_TRUE(routingFindsRoads());
  EXPECT_TRUE(RegionManager::GetInstance()->IsMandatoryInstalled());
  EXPECT_STREQ(manager.GetSepcificDataInfo(DATA_INFO_CONTENT_VERSION), "made");
  EXPECT_EQ(manager.GetSepcificDataInfo(EDataInfo(4)), nullptr);
  EXPECT_TRUE(manager.GetConfigHandle("Nothing", element, dataFolder) && element.IsEmpty());
  EXPECT_EQ(dataFolder, folder.path() + '/');
}

TEST(ServiceManager, WaitsForFilesThatCantBeReadAndThenSaysSo) {
  const support::TemporaryFolder folder, logs;
  Qz::Foundation::SimpleFileSystem::SetDataCachePath(logs.path());
  Qz::Common::Util::SetLogger(true);
  const region::MadeRegion map("A---B", folder.path());
  const auto start = [&] {
    return ServiceManager::GetInstance()->Initialize("nowhere", folder.path().c_str());
  };
  using support::UnreadableFile;
  for (const auto fault : {UnreadableFile::Fault::Open, UnreadableFile::Fault::Read}) {
    for (const char* file : {"DataInfo.xml", "demo.grp", "demo.orvik"}) {
      const UnreadableFile unreadable(folder.path(file), fault);
      EXPECT_EQ(start(), StartResult::unreadableData) << file << ' ' << static_cast<int>(fault);
    }
  }
  const std::string settings = folder.path("micro_service.xml");
  support::writeFile(settings, R"(<MicroService><Cache fileCache="64"/></MicroService>)");
  std::list<UnreadableFile> unreadable;
  for (const std::string& path : {settings, folder.path("demo.grp")}) unreadable.emplace_back(path);
  Qz::Platform::setLogHook([&](auto...) { unreadable.clear(); });  // with the first failure
  EXPECT_EQ(start(), StartResult::success);
  Qz::Platform::setLogHook({});
  EXPECT_TRUE(routingFindsRoads());
  EXPECT_EQ(ReaderGuard(ServiceId::routing)->GetDataset()->fileCacheBytes, 64u << 10);
}

TEST(ServiceManager, AnOpenMapOutlivesDamagedFiles) {
  StartedEngine engine("A---B");
  const std::string path = engine.folder.path("DataInfo.xml");
  support::feedDamaged(R"(<MicroData><DataInfo><data_format_version value="1.9"/></DataInfo>
                          <Group value="demo.grp"/></MicroData>)",
                       [&](const std::string& damaged) {
                         support::writeFile(path, damaged);
                         EXPECT_THAT(engine.restart(), testing::AnyOf(0, -12, -13));
                         EXPECT_TRUE(routingFindsRoads());
                       });
}

TEST(ServiceManager, FormatsFitUpToTheEnginesPatch) {
  for (const char* good : {"", "1.9", "1.9.0", "1.9."})
    EXPECT_TRUE(ServiceManagerProxy::IsDataFormatCompatible(good)) << good;
  for (const char* bad : {"1.9.1", "1.8.0", "1.10", "2.9.0", "1", "1.", "x"})
    EXPECT_FALSE(ServiceManagerProxy::IsDataFormatCompatible(bad)) << bad;
}

TEST(ServiceManager, CountriesHaveTheirLanguages) {
  for (const auto& [country, language] : {std::pair{"ITA", "FRE"},
                                          {"VAT", "ITA"},
                                          {"NLD", "FRY"},
                                          {"SGP", "ENG"},
                                          {"JPN", "OLD"},
                                          {"", "OLD"},
                                          {"US", "OLD"}}) {
    Qz::MapDb::LangTag tag("OLD");
    const bool isKnown = ServiceManagerProxy::GetDefaultLangTagByCountry(country, tag);
    EXPECT_STREQ(tag.GetTag(), language);
    EXPECT_NE(isKnown, tag == "OLD");
  }
}

TEST(ServiceManager, TheConfigurationOverridesSingleDefaults) {
  StartedEngine engine("A---B");
  const std::string path = engine.folder.path("micro_service.xml");
  support::writeFile(path, R"(<MicroService><Cache fileCache="64"/>
      <ServiceRouting maxRes="3" reserverdRes=""/></MicroService>)");
  ServiceConfigManager config;
  ASSERT_TRUE(config.Load(engine.folder.path().c_str()));
  const auto limits = [&](int id) {
    return std::pair(config.GetReservedResCount(id), config.GetMaxResCount(id));
  };
  EXPECT_EQ(limits(ServiceId::routing), std::pair(0, 3));
  EXPECT_EQ(limits(ServiceId::vectorMap), std::pair(1, 2));
  EXPECT_EQ(limits(256), std::pair(0, 0));
  OrvikConfigHandle element;
  EXPECT_TRUE(config.GetConfigHandle(ServiceId::routing, element));
  EXPECT_FALSE(config.GetConfigHandle(ServiceId::guidance, element));

  ASSERT_EQ(engine.proxy().Initialize("nowhere", engine.folder.path().c_str()), 0);
  const ReaderGuard reader(ServiceId::routing);
  EXPECT_EQ(reader->GetDataset()->fileCacheBytes, 64u << 10);
  EXPECT_EQ(reader->GetDataset()->featureCacheBytes, 2048u << 10);

  support::writeFile(path, R"(<Other><ServiceRouting maxRes="3"/></Other>)");
  EXPECT_FALSE(config.Load(engine.folder.path().c_str()));
  EXPECT_EQ(limits(ServiceId::routing), std::pair(0, 1));
}

}  // namespace
