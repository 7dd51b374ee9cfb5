// Downloads from nginx, by this process and by others that are killed.
#ifdef NGINX_PROGRAM

#include <gtest/gtest.h>

#include "download/Device.h"
#include "download/Offer.h"
#include "download/files/TaskRecord.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "routing/service/ServiceRouting.h"
#include "speech/TtsService.h"
#include "support/Folders.h"
#include "support/Nginx.h"

namespace {

using support::readFile;

Qz::DerUvo::Events::DownloadableMapRegion connect(const std::string& server) {
  Device::locate({{"MapRegionId:Town", server + "/{format}/metadata.json"},
                  {"ttsClientRes", server + "/voice"}});
  Device::joinWifi();
  return Device::list().getRegions(0);
}

class RealServer : public testing::Test {
 protected:
  void offerTown(uint32_t blocks, const std::string& version = "1") {
    std::filesystem::create_directory(offered);
    town.emplace(region::Town{blocks, blocks}.make(), made.path());
    ASSERT_EQ(town->publish(offered, nginx.url("/1.9.0"), 500'000, version), "");
  }

  const support::TemporaryFolder root, made;
  const support::Nginx nginx;
  const std::string offered = nginx.folder() + "/1.9.0", voice = nginx.folder() + "/voice";
  std::optional<region::MadeRegion> town;
};

#ifdef HAS_GUIDANCE_DATA
TEST_F(RealServer, GivesARegionThatRoutesAndAVoiceThatSpeaks) {
  using namespace Qz::Events::Internal;
  offerTown(10);
  std::filesystem::create_directory_symlink(support::resourcePath("ttsdata"), voice);
  const auto speech = Qz::Tts::TtsService::CreateInstance();
  support::Recorder<TtsDataReady> voices;
  support::Recorder<TtsResponse> spoken;
  Device device(root.path());
  speech->Init(device.workers);
  connect(nginx.url());
  ASSERT_EQ(host::start("Town"), 0);
  ASSERT_TRUE(Device::await([&] { return device.isComplete() && !voices.seen.empty(); }));

  support::publish(GetTts().setText("Main Street"));
  ASSERT_TRUE(Device::await([&] { return !spoken.seen.empty(); }));
  EXPECT_GT(spoken.seen[0].getData().size(), 16000u);

  const std::string data = root.path("microdata");
  auto* const routing = micro::ServiceRouting::GetInstance();
  ASSERT_TRUE(routing->Initialize(data.c_str(), data.c_str()));
  const auto lock = routing->LockSequence();
  const auto at = [](const region::Point& node) {
    micro::Location location;
    location.latitude = node.y / 10;
    location.longitude = node.x / 10;
    return location;
  };
  routing->SetOrig(at(town->region().nodes[0]));
  routing->SetDest(at(town->region().nodes[55]));
  void* routes = nullptr;
  EXPECT_EQ(routing->Calc(routes), micro::RouteResult::found);
}
#endif

// The process that the next test starts and kills.
TEST(DISABLED_Victim, Downloads) {
  Device device(std::getenv("ROOT"), {.tickMs = 1, .retryMs = 5, .busyMs = 5});
  connect(std::getenv("SERVER"));
  const auto town = [] { return Device::list().getRegions(0); };
  const std::string version = std::string("DataVersion=") + std::getenv("VERSION");
  ASSERT_TRUE(Device::await([&] { return town().getDescription().starts_with(version); }));
  if (!town().getCurrentlyScheduledForDownload()) {  // else Wi-Fi alone lets it go on
    ASSERT_EQ(host::start("Town"), 0);
  }
  ASSERT_TRUE(Device::await([&] { return device.isComplete(); }));
}

// As nginx logs the requests for them.
std::vector<std::string> blocksHeldBy(const std::string& record) {
  Qz::DownLoad::TaskRecordFile file;
  file.read(record);
  std::vector<std::string> blocks;
  for (const auto& task : file.tasks)
    for (const auto& item : task.items)
      for (int64_t at = 0; at < item.data.nextOffset; at += 65536)
        if (item.file.m_bCheckMd5 && std::ranges::count(item.data.retryOffsets, at) == 0)
          blocks.push_back("/" + item.file.m_name + " bytes=" + std::to_string(at) + "-" +
                           std::to_string(at + 65535) + "\n");
  return blocks;
}

// A download, then its upgrade.
TEST_F(RealServer, OutlivesFiftyKills) {
  constexpr int killsOfEach = 25;
  offerVoice(voice, 30'000'000);
  std::mt19937 random(19);
  size_t blocksSpared = 0;
  for (const auto& [version, blocks] : {std::pair("1", 40), std::pair("2", 41)}) {
    offerTown(blocks, version);
    const std::vector<std::string> victim = {"/usr/bin/env",
                                             "ROOT=" + root.path(),
                                             "SERVER=" + nginx.url(),
                                             "VERSION=" + std::string(version),
                                             std::filesystem::read_symlink("/proc/self/exe"),
                                             "--gtest_filter=*Victim*",
                                             "--gtest_also_run_disabled_tests",
                                             "--gtest_brief"};
    for (int kills = 0; kills <= killsOfEach; ++kills) {
      const auto held = blocksHeldBy(readFile(root.path("tmp/taskRecord.bin")));
      const size_t before = nginx.requests().size();
      {
        support::ChildProcess process(victim);
        // The moment is counted in requests, so that a slow machine is hit at the same ones.
        const auto requests = static_cast<ptrdiff_t>(random() % 40);
        Device::await([&] {
          return kills == killsOfEach || process.hasEnded() ||
                 std::ranges::count(nginx.requests().substr(before), '\n') > requests;
        });
        if (kills == killsOfEach || process.hasEnded()) {
          ASSERT_TRUE(process.wait()) << "after " << kills << " kills";
        }
      }
      const std::string asked = nginx.requests().substr(before);
      for (const std::string& block : held) ASSERT_EQ(asked.find(block), asked.npos) << block;
      blocksSpared += held.size();
    }
    auto source = filesBelow(made.path());
    for (const char* name : {"rgn_cfg.ptb", "version.json"})
      source[name] = filesBelow(offered)[name];
    EXPECT_EQ(filesBelow(root.path("microdata")), source);
  }
  EXPECT_GT(blocksSpared, 0u);
  EXPECT_EQ(filesBelow(root.path("qzresource/ttsdata")), filesBelow(voice));
}

}  // namespace

#endif
