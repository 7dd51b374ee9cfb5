// What a host sees of the regions, against the stand-in server.
#include <gtest/gtest.h>

#include "download/Device.h"
#include "download/Offer.h"
#include "download/files/TaskRecord.h"
#include "download/regions/MapRegionInfoRequester.h"
#include "engine/ReaderGuard.h"
#include "engine/ServiceObject.h"
#include "foundation/util/Settings.h"
#include "region/Maker.h"
#include "support/StandInServer.h"
#include "support/UnreadableFile.h"

namespace {

using namespace Qz::DerUvo::Events;
using Qz::DownLoad::MapRegionInfoRequester;
using support::Fault;
using support::publish;
using support::Recorder;

// For the end of a definition. Each file has 4 GiB.
std::string moreFilesThanFit() {
  const std::string file = "\x12\x10\x1a\x0e\x0a\x01x\x10" + std::string(9, '\xff') + '\1';
  const auto room = std::filesystem::space(std::filesystem::temp_directory_path()).free;
  std::string files;
  for (uintmax_t size = 0; size <= room; size += uintmax_t{1} << 32) files += file;
  return files;
}

class Regions : public testing::Test {
 protected:
  Regions() {
    offer("1");
    offerVoice(offered.path("voice"), 1'000'000);  // more blocks than are fetched at once
    server.serveFolder(offered.path());
  }
  ~Regions() override { server.behave(); }

  void offer(const std::string& version, uint32_t pieceSize = 1000) {
    std::filesystem::create_directories(offered.path("1.9.0"));
    EXPECT_EQ(map.publish(offered.path("1.9.0"), server.url("/1.9.0"), pieceSize, version), "");
  }

  void connect(bool withVoice = true) {
    const std::string metadata = server.url("/{format}/metadata.json");
    Device::locate({{"MapRegionId:North", metadata},
                    {"xMapRegionId:South", metadata},
                    {"mapregionid:None", metadata},
                    {withVoice ? "ttsClientRes" : "other", server.url("/voice")}});
    Device::joinWifi();
    ASSERT_EQ(Device::list().regionsCount(), 2);
  }

  void download() {
    ASSERT_EQ(host::start("North"), 0);
    ASSERT_TRUE(Device::await([&] { return device.isComplete(); }));
    expectInstalled();
  }

  void expectInstalled() {
    auto installed = filesBelow(root.path("microdata")), source = filesBelow(made.path());
    for (auto* files : {&installed, &source})
      std::erase_if(*files, [](const auto& file) {  // these tell how it was offered
        return file.first == "rgn_cfg.ptb" || file.first == "version.json";
      });
    EXPECT_EQ(installed, source);
    EXPECT_TRUE(micro::ReaderGuard(micro::ServiceId::routing));
  }

  // As a refresh hands it on.
  void refresh(const std::string& version, int64_t size = 1000, const char* forbidden = "0",
               const char* folder = "/1.9.0") {
    Qz::Events::Internal::UpdateMapRegion update;
    auto region = update.mutableUpdates().addRegions();
    region.setDataVersion(version).setMapDataUrl(server.url(folder));
    region.appendForceUpgradeVersions(forbidden);
    region.mutableRegion().setRegionId("North").setRegionSizeInBytes(size);
    publish(update);
  }

  // By the record, of the task that begins with the file.
  bool taskOfIs(const std::string& file, Qz::DownLoad::TaskStatus::ETaskStatus status) const {
    return Device::await([&] {
      Qz::DownLoad::TaskRecordFile record;
      record.read(support::readFile(root.path("tmp/taskRecord.bin")));
      return std::ranges::any_of(record.tasks, [&](const auto& task) {
        return task.items[0].file.m_name == file && task.status.m_status == status;
      });
    });
  }

  ptrdiff_t timesAsked(const std::string& file) const {
    return std::ranges::count_if(server.requests(),
                                 [&](const auto& request) { return request.path.ends_with(file); });
  }

  // As the SDK does between its stop and its next start.
  void restart() {
    Qz::DownLoad::MapDownLoadAdapter::GetInstance()->Suspend();
    device.start(root.path());
  }

  static std::string stateOfNorth() {
    const auto region = Device::list().getRegions(0);
    return !region.hasFullyDownloaded()                ? "never started"
           : region.getUpgradeAvailable()              ? "outdated"
           : region.getFullyDownloaded()               ? "downloaded"
           : region.getCurrentlyScheduledForDownload() ? "scheduled"
                                                       : "paused";
  }

  const support::TemporaryFolder root, made, offered;
  const region::MadeRegion map{"A---B---C", made.path()};
  support::StandInServer server;
  Device device{root.path()};
  Recorder<DownloadedMapRegionStatusChangeNotification> changes;
};

TEST_F(Regions, GoThroughTheirStatesAsTheHostAsks) {
  EXPECT_EQ(host::start("North"), MapRegionError_Unknown);  // no catalogue yet
  connect();
  server.misbehave(Fault::Hang, "demo");

  const auto wifi = [](const char* name) {
    return [=](const std::string&) { return Device::joinWifi(name), 0; };
  };
  const struct {
    std::function<int(const std::string&)> request;
    const char* region;
    int error;
    const char* state;
  } steps[] = {
      {host::pause, "North", MapRegionError_Unknown, "never started"},
      {host::cancel, "West", MapRegionError_Unknown, "never started"},
      {wifi(""), "", 0, "never started"},
      {host::start, "North", MapRegionError_MustUseWiFi, "never started"},
      {wifi("home"), "", 0, "never started"},
      {host::start, "north", 0, "scheduled"},
      {host::start, "South", MapRegionError_Unknown, "scheduled"},
      {host::cancel, "South", 0, "scheduled"},
      {wifi(""), "", 0, "scheduled"},
      {host::start, "North", 0, "scheduled"},
      {wifi("home"), "", 0, "scheduled"},
      {host::pause, "North", 0, "paused"},
      {host::pause, "North", 0, "paused"},
      {host::start, "South", MapRegionError_Unknown, "paused"},
      {host::start, "North", 0, "scheduled"},
      {host::cancel, "North", 0, "never started"},
  };
  for (const auto& step : steps) {
    EXPECT_EQ(step.request(step.region), step.error) << &step - steps;
    EXPECT_EQ(stateOfNorth(), step.state) << &step - steps;
  }
  EXPECT_TRUE(filesBelow(root.path("download")).empty());
  EXPECT_FALSE(device.isComplete());

  server.behave();
  download();
  EXPECT_EQ(filesBelow(root.path("qzresource/ttsdata")), filesBelow(offered.path("voice")));
  EXPECT_EQ(Device::list().getRegions(0).getDescription(), "DataVersion=1;DownloadedVersion=1");
  EXPECT_EQ(host::start("South"), MapRegionError_Unknown);
  EXPECT_EQ(host::remove("South"), 0);
  expectInstalled();

  Recorder<MapCacheClearResponse> cleared;
  publish(MapCacheClearRequest());
  EXPECT_EQ(stateOfNorth(), "never started");
  EXPECT_EQ(cleared.seen.size(), 1u);
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

TEST_F(Regions, WaitForTheVoiceAndComeAfterAnOutage) {
  connect();
  server.misbehave(Fault::Hang, "model");
  server.misbehave(Fault::Drop, "DataInfo", 7);
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(
      Device::await([&] { return std::filesystem::exists(root.path("microdata/demo.grp")); }));
  EXPECT_EQ(stateOfNorth(), "scheduled");
  EXPECT_EQ(device.progress.seen.back().getPercentDownloaded(), 0.99F);
  EXPECT_TRUE(std::ranges::any_of(device.progress.seen, &Device::Progress::hasStatusCode));

  Recorder<Qz::Events::Internal::TtsDataReady> voices;
  server.behave();
  ASSERT_TRUE(Device::await([&] { return device.isComplete() && voices.seen.size() == 1; }));
  expectInstalled();
}

TEST_F(Regions, StopTheVoiceOnlyWithTheOneUnderWay) {
  const auto voiceTaskIs = [this](auto status) { return taskOfIs("model", status); };
  connect();
  server.misbehave(Fault::Hang, "model");
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_EQ(host::start("South"), MapRegionError_Unknown);
  ASSERT_TRUE(voiceTaskIs(Qz::DownLoad::TaskStatus::ETaskDownloading));
  ASSERT_EQ(host::pause("North"), 0);
  ASSERT_TRUE(voiceTaskIs(Qz::DownLoad::TaskStatus::ETaskUserPaused));

  ASSERT_EQ(host::start("North"), 0);
  ASSERT_EQ(host::pause("South"), MapRegionError_Unknown);
  ASSERT_EQ(host::cancel("South"), 0);
  server.behave();
  EXPECT_TRUE(Device::await([&] { return device.isComplete(); }));
}

TEST_F(Regions, NeverGoBackInTheirProgress) {
  connect(false);
  server.misbehave(Fault::WrongBytes, "demo.grp", 1);  // what has come of this file is dropped
  download();
  EXPECT_TRUE(
      std::ranges::is_sorted(device.progress.seen, {}, &Device::Progress::getPercentDownloaded));
}

TEST_F(Regions, TellOfAFullDiskAndKeepTheInstalledMap) {
  connect(false);
  {
    const FullDisk full(std::filesystem::file_size(offered.path("1.9.0/rgn_cfg.ptb")) - 1);
    ASSERT_EQ(host::start("North"), 0);
    ASSERT_TRUE(Device::await([&] {
      return std::ranges::any_of(device.progress.seen, &Device::Progress::hasStatusCode);
    }));
    EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
  }
  download();

  offer("2", 700);
  refresh("2");
  ASSERT_EQ(stateOfNorth(), "outdated");
  {
    const FullDisk full(0);
    EXPECT_EQ(host::start("North"), MapRegionError_NotEnoughSpace);
    EXPECT_EQ(stateOfNorth(), "outdated");
    expectInstalled();
  }
  download();
}

TEST_F(Regions, AreRefreshedOnceAnHourAndNeverOnATrip) {
  using namespace Qz::Events::Internal;
  const auto toForeground = [] {
    publish(ApplicationLifecycletransitionRequest().setTransition(
        ApplicationLifecycleTransition_ToForeground));
  };
  const auto listed = [] { return Device::list().getRegions(0).getDescription(); };
  // It gives a refresh that was started by mistake the time to arrive.
  const auto expectNoRefresh = [&] {
    listed();
    std::atomic<bool> isLater = false;
    device.workers->RunTask(
        __FILE__, __LINE__, [&] { isLater = true; }, 300, Qz::Foundation::TaskPriority::Medium,
        false);
    Device::await([&] { return isLater.load(); });
    EXPECT_EQ(listed(), "DataVersion=1");
  };
  connect();
  offer("2");
  toForeground();
  expectNoRefresh();

  Qz::DownLoad::FileDownloader::GetInstance()->SetTiming({.refreshMs = 0});
  publish(NavigationModeUpdate().setMode(NavigationMode_Started));
  toForeground();
  expectNoRefresh();
  publish(NavigationModeUpdate().setMode(NavigationMode_Stopped));
  EXPECT_TRUE(Device::await([&] { return listed() == "DataVersion=2"; }));

  offer("3");
  toForeground();
  EXPECT_TRUE(Device::await([&] { return listed() == "DataVersion=3"; }));
}

TEST_F(Regions, NeedNoVoiceWhereNoneIsOffered) {
  connect(false);
  download();
}

TEST_F(Regions, NeedNoVoiceThatTheServerLacks) {
  connect();
  server.misbehave(Fault::NotFound, "/voice");
  Recorder<Qz::Events::Internal::TtsDataReady> voices;
  download();
  restart();  // the voice still goes on
  server.behave();
  Device::joinWifi();
  EXPECT_TRUE(Device::await([&] { return !voices.seen.empty(); }));
}

TEST_F(Regions, NeedNoVoiceThatFailsAndGetItOnceItIsDescribedAnew) {
  connect();
  Recorder<Qz::Events::Internal::TtsDataReady> voices;
  const struct {
    size_t size;
    const char *name, *folder;
  } changed[] = {{100'000, "renamed", "voice"},
                 {90'000, "model", "voice"},
                 {90'001, "model", "voice"},
                 {90'001, "model", "moved"}};
  for (const auto& [size, name, folder] : changed) {
    SCOPED_TRACE(std::to_string(size) + folder);
    server.misbehave(Fault::Drop, "voice/voice");
    download();
    std::filesystem::remove_all(offered.path("voice"));
    offerVoice(offered.path(folder), size, name);
    Device::locate({{"ttsClientRes", server.url(std::string("/") + folder)}});
    server.behave();
    EXPECT_TRUE(Device::await([&] { return !voices.take().empty(); }));
    EXPECT_EQ(filesBelow(root.path("qzresource/ttsdata")), filesBelow(offered.path(folder)));

    EXPECT_EQ(host::remove("North"), 0);
    std::filesystem::remove_all(root.path("qzresource/ttsdata"));
    device.progress.take();
  }
}

TEST_F(Regions, FetchNoFileOfTheVoiceAgainWhileTheServerLacksAnother) {
  connect();
  Recorder<Qz::Events::Internal::TtsDataReady> voices;
  std::filesystem::rename(offered.path("voice/voice/words"), offered.path("words"));
  download();
  const auto described = timesAsked("ttsConfig.bin");
  ASSERT_TRUE(Device::await([&] { return timesAsked("ttsConfig.bin") > described; }));
  const auto fetched = timesAsked("model");
  std::filesystem::rename(offered.path("words"), offered.path("voice/voice/words"));
  ASSERT_TRUE(Device::await([&] { return !voices.seen.empty(); }));
  EXPECT_EQ(timesAsked("model"), fetched);
}

TEST_F(Regions, StandStillFromAStopToTheNextStart) {
  using enum Qz::DownLoad::TaskStatus::ETaskStatus;
  connect();
  server.misbehave(Fault::Hang, "demo");
  server.misbehave(Fault::Hang, "model");
  ASSERT_EQ(host::start("North"), 0);
  for (const char* file : {"version.json", "model"})
    ASSERT_TRUE(taskOfIs(file, ETaskDownloading)) << file;
  Recorder<GetBSSID> questions;
  Qz::DownLoad::MapDownLoadAdapter::GetInstance()->Suspend();
  for (const char* file : {"version.json", "model"})
    EXPECT_TRUE(taskOfIs(file, ETaskUserPaused)) << file;

  server.behave();
  device.start(root.path());
  ASSERT_TRUE(Device::await([&] { return !questions.seen.empty(); }));
  EXPECT_EQ(stateOfNorth(), "scheduled");
  Device::joinWifi();
  ASSERT_TRUE(Device::await([&] { return device.isComplete(); }));
  expectInstalled();
  EXPECT_EQ(filesBelow(root.path("qzresource/ttsdata")), filesBelow(offered.path("voice")));
}

TEST_F(Regions, LeaveNothingWhenTheyAreCancelledAfterAStart) {
  connect();
  server.misbehave(Fault::Hang, "model");
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(
      Device::await([&] { return std::filesystem::exists(root.path("microdata/demo.grp")); }));
  server.misbehave(Fault::Hang, "rgn_cfg.ptb");  // the first that is asked for again
  restart();
  Device::joinWifi();
  ASSERT_TRUE(taskOfIs("rgn_cfg.ptb", Qz::DownLoad::TaskStatus::ETaskPreparing));
  EXPECT_EQ(host::cancel("North"), 0);
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

TEST_F(Regions, RefuseAVoiceThatWouldLeaveItsFolder) {
  offerVoice(offered.path("voice"), 10, "../../escaped");
  connect();
  download();
  EXPECT_TRUE(filesBelow(root.path("qzresource")).empty());
}

TEST_F(Regions, AreGivenUpWhenTheServerKeepsSendingWrongBytes) {
  connect();
  // A cache may hold another copy of the definition for requests without a range.
  server.serve("/1.9.0/rgn_cfg.ptb", [this](const auto& request) {
    const std::string unknownField = request.header("range").empty() ? "\x7a\x01x" : "";
    return support::HttpReply{support::readFile(offered.path("1.9.0/rgn_cfg.ptb")) + unknownField};
  });
  for (const char* file : {"rgn_cfg.ptb", "DataInfo.xml"}) {
    server.behave();
    server.misbehave(Fault::WrongBytes, file);
    ASSERT_EQ(host::start("North"), 0);
    ASSERT_TRUE(Device::await([&] { return !changes.seen.empty(); })) << file;
    EXPECT_EQ(changes.take()[0].getStatus(), DownloadedMapRegionStatusChange_DataInvalid);
    EXPECT_EQ(stateOfNorth(), "never started");
    EXPECT_TRUE(filesBelow(root.path("microdata")).empty()) << file;
    EXPECT_TRUE(filesBelow(root.path("download")).empty()) << file;
  }
}

TEST_F(Regions, ComeThroughAnyNumberOfSingleWrongAnswers) {
  connect(false);
  for (const char* file : {"DataInfo.xml", "demo.grp", "demo.orvik", "demo.orvik_1"})
    server.misbehave(Fault::WrongBytes, file, 1);
  download();
}

TEST_F(Regions, GoOnWithTheMapThatTakesThePlaceOfTheirs) {
  connect(false);
  server.misbehave(Fault::Hang, "demo");
  // The definition changes, too, once its size was asked for.
  server.serve("/1.9.0/rgn_cfg.ptb", [this](const auto&) {
    const bool isOld = timesAsked("rgn_cfg.ptb") == 1;
    return support::HttpReply{isOld ? "old" : support::readFile(offered.path("1.9.0/rgn_cfg.ptb"))};
  });
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(taskOfIs("version.json", Qz::DownLoad::TaskStatus::ETaskDownloading));
  offer("2", 700);
  server.behave();
  ASSERT_TRUE(Device::await([&] { return device.isComplete(); }));
  expectInstalled();
}

TEST_F(Regions, AreUpgradedOnlyWithRoomAndDeletedWhenForbidden) {
  connect();
  download();
  refresh("2", int64_t{1} << 60);
  refresh("2", int64_t{1} << 60);
  EXPECT_EQ(stateOfNorth(), "outdated");
  ASSERT_EQ(changes.seen.size(), 1u);
  EXPECT_EQ(changes.take()[0].getStatus(), DownloadedMapRegionStatusChange_UpgradeAvailable);
  EXPECT_EQ(host::start("North"), MapRegionError_NotEnoughSpace);
  EXPECT_EQ(stateOfNorth(), "outdated");
  expectInstalled();

  offer("2");
  refresh("2");
  server.misbehave(Fault::Hang, "demo");  // its files are the same
  download();
  EXPECT_EQ(Device::list().getRegions(0).getDescription(), "DataVersion=2;DownloadedVersion=2");
  EXPECT_EQ(support::readFile(root.path("microdata/version.json")),
            support::readFile(offered.path("1.9.0/version.json")));

  refresh("3", 1000, "2");
  EXPECT_EQ(stateOfNorth(), "never started");
  EXPECT_EQ(changes.seen.at(0).getStatus(), DownloadedMapRegionStatusChange_ForceDeleted);
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

TEST_F(Regions, KeepTheirMapUntilTheNewDefinitionIsThere) {
  const auto expectOldMap = [this] {
    EXPECT_EQ(stateOfNorth(), "outdated");
    EXPECT_EQ(Device::list().getRegions(0).getDescription(), "DataVersion=2;DownloadedVersion=1");
    expectInstalled();
  };
  connect(false);
  download();
  offer("2", 700);
  refresh("2");

  server.misbehave(Fault::NotFound, "rgn_cfg.ptb");
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(Device::await([&] { return device.progress.seen.back().hasStatusCode(); }));
  EXPECT_EQ(stateOfNorth(), "scheduled");
  expectInstalled();
  for (int times = 0; times < 2; ++times) {
    EXPECT_EQ(host::cancel("North"), 0);
    expectOldMap();
  }

  server.behave();
  server.misbehave(Fault::WrongBytes, "rgn_cfg.ptb");
  changes.take();
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(Device::await([&] { return !changes.seen.empty(); }));
  expectOldMap();

  server.behave();
  const std::string definition = support::readFile(offered.path("1.9.0/rgn_cfg.ptb"));
  support::writeFile(offered.path("1.9.0/rgn_cfg.ptb"), definition + moreFilesThanFit());
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(Device::await([&] { return device.progress.seen.back().hasStatusCode(); }));
  EXPECT_EQ(device.progress.seen.back().getStatusCode(), MapRegionError_NotEnoughSpace);
  expectOldMap();

  support::writeFile(offered.path("1.9.0/rgn_cfg.ptb"), definition);
  std::filesystem::rename(offered.path("1.9.0"), offered.path("moved"));
  refresh("2", 1000, "0", "/moved");
  download();
  EXPECT_EQ(Device::list().getRegions(0).getDescription(), "DataVersion=2;DownloadedVersion=2");

  refresh("3");
  server.misbehave(Fault::Hang, "rgn_cfg.ptb");
  ASSERT_EQ(host::start("North"), 0);
  EXPECT_EQ(host::remove("North"), 0);
  EXPECT_EQ(stateOfNorth(), "never started");
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

TEST_F(Regions, AreNotListedOnceAnUpgradeThatFailsHasReplacedTheirMap) {
  connect(false);
  download();
  support::writeFile(made.path("DataInfo.xml"), "no map");
  offer("2");
  refresh("2");
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(Device::await([&] { return changes.seen.size() == 2; }));
  EXPECT_EQ(changes.seen[1].getStatus(), DownloadedMapRegionStatusChange_DataInvalid);
  EXPECT_EQ(stateOfNorth(), "never started");
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

TEST_F(Regions, AreNotMistakenForAMapThatIsNoLongerListed) {
  const auto listAnew = [this](const char* version) {
    publish(Qz::Events::Internal::UpdateMapRegion());
    refresh(version);
    EXPECT_EQ(stateOfNorth(), "never started");
  };
  connect(false);
  download();
  listAnew("1");
  server.misbehave(Fault::Hang, "demo");
  download();  // the same map is known again

  listAnew("2");
  offer("2", 700);
  server.behave();
  server.misbehave(Fault::WrongBytes, "rgn_cfg.ptb");
  ASSERT_EQ(host::start("North"), 0);
  ASSERT_TRUE(Device::await([&] { return !changes.seen.empty(); }));
  EXPECT_EQ(stateOfNorth(), "never started");
  expectInstalled();

  server.behave();
  download();
  EXPECT_EQ(support::readFile(root.path("microdata/version.json")),
            support::readFile(offered.path("1.9.0/version.json")));
}

// As a kill between the last block and the installation leaves them.
TEST_F(Regions, AreInstalledFromFilesThatHaveAllArrived) {
  std::filesystem::create_directory(root.path("microdata"));
  std::filesystem::copy(offered.path("1.9.0/rgn_cfg.ptb"), root.path("microdata"));
  std::filesystem::copy(offered.path("1.9.0"), root.path("download"));
  // In the way of the first try to join the pieces, which removes it.
  std::filesystem::create_directory(root.path("download/demo.grp.joining"));
  connect(false);
  server.misbehave(Fault::Hang, "demo");
  download();
}

// As while no descriptor is free.
TEST_F(Regions, LoseNothingToListsThatCantBeReadForAMoment) {
  using enum Qz::DownLoad::TaskStatus::ETaskStatus;
  using support::UnreadableFile;
  const std::string definition = root.path("microdata/rgn_cfg.ptb"),
                    description = root.path("qzresource/ttsdata/ttsConfig.bin");
  connect();
  for (const char* file : {"demo", "model"}) server.misbehave(Fault::Hang, file);
  ASSERT_EQ(host::start("North"), 0);
  for (const char* file : {"version.json", "model"}) ASSERT_TRUE(taskOfIs(file, ETaskDownloading));
  ASSERT_EQ(host::pause("North"), 0);
  for (const char* file : {"version.json", "model"}) ASSERT_TRUE(taskOfIs(file, ETaskUserPaused));
  const auto timesListed = timesAsked("rgn_cfg.ptb") + timesAsked("ttsConfig.bin");
  {
    const UnreadableFile first(definition);
    const UnreadableFile second(description + ".downloading", UnreadableFile::Fault::Read);
    ASSERT_EQ(host::start("North"), 0);
    ASSERT_TRUE(taskOfIs("model", ETaskDownloading));
    ASSERT_TRUE(
        Device::await([] { return Device::list().getRegions(0).getPercentDownloaded() > 0; }));
    EXPECT_EQ(host::cancel("North"), MapRegionError_Unknown);
  }
  Recorder<Qz::Events::Internal::TtsDataReady> voices;
  server.behave();
  ASSERT_TRUE(Device::await([&] { return device.isComplete() && !voices.seen.empty(); }));
  EXPECT_EQ(timesAsked("rgn_cfg.ptb") + timesAsked("ttsConfig.bin"), timesListed);

  {
    const UnreadableFile first(definition), second(description);
    Qz::DownLoad::TtsDownloadAdapter::GetInstance()->Init(root.path());
    EXPECT_TRUE(std::filesystem::is_symlink(description)) << "dropped";
    host::remove("North");
    EXPECT_EQ(stateOfNorth(), "downloaded");
  }
  // The upgrade comes from its own address.
  std::filesystem::create_directory(offered.path("new"));
  EXPECT_EQ(map.publish(offered.path("new"), server.url("/new"), 700, "2"), "");
  refresh("2", 1000, "0", "/new");
  const auto timesAskedForOld = timesAsked("1.9.0/rgn_cfg.ptb");
  device.progress.take();
  download();
  EXPECT_EQ(timesAsked("1.9.0/rgn_cfg.ptb"), timesAskedForOld);
  EXPECT_EQ(host::remove("North"), 0);
  EXPECT_EQ(stateOfNorth(), "never started");
  EXPECT_TRUE(filesBelow(root.path("microdata")).empty());
}

// It was cancelled while the card was out.
TEST_F(Regions, DoNotGoOnWithAnOldTask) {
  using namespace Qz::DownLoad;
  std::filesystem::create_directory(root.path("microdata"));
  std::filesystem::copy(offered.path("1.9.0/rgn_cfg.ptb"), root.path("microdata"));
  const FileItem old{"old", server.url(), "tmp", "old", FileItem::unknownSize};
  DownloadRequest request{{std::make_shared<FileItem>(old)}, root.path()};
  server.misbehave(Fault::Hang, "old");
  support::writeFile(root.path("tmp/mapdownloadTaskId.bin"),
                     std::to_string(FileDownloader::GetInstance()->BeginDownloadTask(request, {})));
  connect(false);
  download();
}

TEST_F(Regions, ComeFromTheAlternativeServerWhenTheHostSaysSo) {
  support::StandInServer other;
  other.serveFolder(offered.path());
  Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue(
      Qz::DownLoad::MapDownLoadAdapter::alternativeServerSetting,
      "127.0.0.1:" + std::to_string(other.port()));
  DebugSettingsRequest settings;
  settings.addSettings().setKey("MapDownloadServer").setValue("CN");
  publish(settings);
  server.misbehave(Fault::LoginPage, "metadata.json", 2);  // and the refused lists ask again
  connect();
  server.misbehave(Fault::NotFound, "1.9.0");
  download();
}

TEST(Catalogue, YieldsToTheStoredOneWhenTheCardIsBack) {
  using Qz::DownLoad::RegionCatalogue;
  const support::TemporaryFolder folder;
  const std::string card = folder.path("card"), elsewhere = folder.path("elsewhere");
  const auto make = [&](RegionCatalogue::State state) {
    RegionCatalogue catalogue;
    catalogue.SetRoot(card + "/maps");
    RegionCatalogue::Regions regions;
    auto region = regions.addRegions();
    region.mutableRegion().setRegionId("North");
    RegionCatalogue::SetState(region, state);
    catalogue.Replace(regions);
    return catalogue;
  };
  ASSERT_TRUE(make(RegionCatalogue::State::Downloaded).UpdateLocalData());
  std::filesystem::rename(card, elsewhere);
  support::writeFile(card, "");  // nothing can be made below it

  RegionCatalogue catalogue = make(RegionCatalogue::State::NeverStarted);
  EXPECT_FALSE(catalogue.UpdateLocalData());
  std::filesystem::remove(card);
  std::filesystem::rename(elsewhere, card);
  catalogue.UpdateLocalData();
  EXPECT_EQ(RegionCatalogue::StateOf(catalogue.GetRegionCache()->getRegions(0)),
            RegionCatalogue::State::Downloaded);
}

TEST(Metadata, IsReadAsTexts) {
  MapRegionInfoRequester::Region region;
  const auto parse = [&](const char* json) {
    return MapRegionInfoRequester::ParseMapRegionMetaData(json, region);
  };
  EXPECT_FALSE(parse("<html>"));
  ASSERT_TRUE(parse(R"({"data_size": 5, "force_delete_versions": ["", "a", 3, "b"]})"));
  EXPECT_EQ(region.getRegion().getRegionSizeInBytes(), 0);
  EXPECT_EQ(region.getRegion().getRegionDisplayName(), "@");
  ASSERT_EQ(region.forceUpgradeVersionsCount(), 2);
  EXPECT_EQ(region.getForceUpgradeVersions(1), "b");
  ASSERT_TRUE(parse(R"({"data_size": "4194304", "region": "NA", "region_content": "West"})"));
  EXPECT_EQ(region.forceUpgradeVersionsCount(), 0) << "the ban was withdrawn";
  EXPECT_EQ(region.getRegion().getRegionSizeInBytes(), 4294967296);
  EXPECT_EQ(region.getRegion().getRegionDisplayName(), "NA@West");
}

}  // namespace
