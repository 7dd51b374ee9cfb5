#include <gmock/gmock.h>

#include <future>

#include "foundation/util/Settings.h"
#include "foundation/util/Util.h"
#include "hybrid/network/NetworkStatusDetector.h"
#include "support/QuickClock.h"
#include "support/SampleReplies.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::DerUvo::Events;
using namespace Qz::Hybrid;
using namespace support;
using Qz::Common::Util;
using testing::ElementsAre;
using testing::IsEmpty;

auto tasks() { return Qz::Foundation::FoundationFactory::GetTaskManagerObj(); }

struct WithTransfers : testing::Test {
  WithTransfers() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path()); }

  static void transfers(int count, QzUrl::ErrorCode code, double bytes = 0, double speed = 0) {
    const std::string url = "http://maps.example/tile?key=secret";
    for (int i = 0; i < count; ++i) {
      QzUrlStatistics::GetInstance()->Begin(&i, url);
      QzUrlStatistics::GetInstance()->End(&i, url, code, 0,
                                          {.sizeDownload = bytes, .speedDownload = speed});
    }
  }

  QuickClock& clock = QuickClock::get();
  TemporaryFolder folder;
};

struct Network : WithTransfers {
  Network() {
    serveSamples(server);
    const auto settings = Qz::Common::SecretSettingFileHelper::GetInstance();
    settings->SetValue("NetworkSpeedProbeUrl", server.url("/speed.png"));
    settings->SetValue("NetworkReachabilityProbeUrl", server.url("/heartbeat.png"));
    NetworkStatusDetector::GetInstance()->Init(tasks());
    EXPECT_THAT(changesIn(0), ElementsAre(true));
  }

  static void hostSays(NetworkStatus status) {
    publish(OnNetworkStatusChangedRequest().setStatus(status));
  }
  std::vector<bool> changesIn(int64_t milliseconds) {
    clock.pass(milliseconds);
    std::vector<bool> changes;
    for (const auto& update : updates.take()) changes.push_back(update.getConnected());
    if (!changes.empty()) {
      EXPECT_EQ(NetworkStatusDetector::GetInstance()->IsNetworkAvailable(), changes.back());
    }
    return changes;
  }

  StandInServer server;
  Recorder<DataConnectionStatusUpdate> updates;
  Recorder<RegisterNetworkStatusUpdate> registrations;
};

TEST_F(Network, GoesOnTheHostsWordAndComesBackOnADownload) {
  EXPECT_TRUE(registrations.seen.at(0).getRegisterForUpdates());
  hostSays(NetworkStatus_3);
  EXPECT_THAT(changesIn(0), ElementsAre(false));
  EXPECT_THAT(server.requests(), IsEmpty());

  server.misbehave(Fault::NotFound, "speed", 1);
  hostSays(NetworkStatus_Connected);
  EXPECT_THAT(changesIn(0), IsEmpty());
  hostSays(NetworkStatus_Connected);
  EXPECT_THAT(changesIn(0), ElementsAre(true));
  EXPECT_THAT(changesIn(200'000), IsEmpty());
  EXPECT_EQ(server.requests().size(), 2u) << "no heart beats any more";
}

TEST_F(Network, FollowsTheHostAloneWhenThereIsNothingToDownload) {
  Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("NetworkSpeedProbeUrl", "");
  transfers(4, QzUrl::COULDNT_CONNECT);
  EXPECT_THAT(changesIn(60'000), IsEmpty());
  hostSays(NetworkStatus_Disconnected);
  EXPECT_THAT(changesIn(120'000), ElementsAre(false));
  hostSays(NetworkStatus_Connected);
  EXPECT_THAT(changesIn(0), ElementsAre(true));
}

TEST_F(Network, AReportThatIsOvertakenSaysTheLastWord) {
  hostSays(NetworkStatus_Disconnected);
  hostSays(NetworkStatus_Connected);
  EXPECT_THAT(changesIn(0), IsEmpty());
}

TEST_F(Network, FailedTransfersCountAfterHalfAMinuteAndOnlyIfTheProbeFailsToo) {
  clock.pass(20'000);
  transfers(4, QzUrl::COULDNT_CONNECT);
  EXPECT_THAT(changesIn(10'500), IsEmpty());
  EXPECT_THAT(server.requests(), IsEmpty());
  EXPECT_THAT(changesIn(500), IsEmpty());
  EXPECT_EQ(server.requests().size(), 1u);

  server.misbehave(Fault::NotFound);
  clock.pass(10'000);
  transfers(4, QzUrl::COULDNT_CONNECT);
  EXPECT_THAT(changesIn(20'500), IsEmpty());
  EXPECT_THAT(changesIn(500), ElementsAre(false));
  server.behave();
  EXPECT_THAT(changesIn(30'500), IsEmpty());
  EXPECT_THAT(changesIn(500), ElementsAre(true)) << "the failures have grown old";
}

TEST_F(Network, TheHeartbeatBringsItBackOnlyWhileTheHostIsConnected) {
  QzUrlStatistics::GetInstance()->SetRequestBufferSize(0);  // keeps the URL monitor out of it
  hostSays(NetworkStatus_Disconnected);
  EXPECT_THAT(changesIn(60'000), ElementsAre(false));
  EXPECT_EQ(server.requests().size(), 1u);

  server.misbehave(Fault::NotFound, "", 2);  // the test of the host's word, and the next beat
  hostSays(NetworkStatus_Connected);
  EXPECT_THAT(changesIn(119'999), IsEmpty());
  EXPECT_THAT(changesIn(1), ElementsAre(true));
}

TEST_F(Network, NothingIsWatchedOrFetchedBetweenAStopAndAStart) {
  hostSays(NetworkStatus_Disconnected);
  EXPECT_THAT(changesIn(0), ElementsAre(false));
  NetworkStatusDetector::GetInstance()->Stop();
  transfers(4, QzUrl::COULDNT_CONNECT);
  EXPECT_THAT(changesIn(180'000), IsEmpty());
  EXPECT_THAT(server.requests(), IsEmpty());

  NetworkStatusDetector::GetInstance()->Init(tasks());
  EXPECT_THAT(changesIn(0), ElementsAre(true));
  server.misbehave(Fault::NotFound);
  transfers(4, QzUrl::COULDNT_CONNECT);
  EXPECT_THAT(changesIn(500), ElementsAre(false));
}

// The download of a test hangs meanwhile.
TEST_F(Network, NobodyWaitsForATest) {
  struct Listener : SwitchStatusMachineListener {
    void OnEnterStatus(SwitchStatus status) override { entered.push_back(status); }
    std::vector<SwitchStatus> entered;
  } listener;
  SwitchStatusMachine machine(listener);
  machine.OnCondition(ConditionDeviceDisconnected);
  server.misbehave(Fault::Hang);
  auto test = std::async([&] { machine.OnCondition(ConditionDeviceConnected); });
  server.waitForRequests(1);
  auto others = std::async([&] {
    machine.Init(SwitchStatusAvailable);
    machine.OnCondition(ConditionDeviceDisconnected);
  });
  EXPECT_EQ(others.wait_for(std::chrono::seconds(15)), std::future_status::ready);
  server.behave();
  test.get();
  others.get();
  EXPECT_THAT(listener.entered,
              ElementsAre(SwitchStatusUnavailable, SwitchStatusAvailable, SwitchStatusUnavailable))
      << "what the test finds is out of date";

  machine.Init(SwitchStatusAvailable);
  clock.pass(31'000);
  server.misbehave(Fault::Hang);
  server.misbehave(Fault::NotFound, "speed", 1);
  test = std::async([&] { machine.OnCondition(ConditionUrlFailed); });
  server.waitForRequests(2);
  machine.OnCondition(ConditionDeviceConnected);
  server.behave();
  test.get();
  EXPECT_EQ(machine.GetCurrentStatus(), SwitchStatusAvailable) << "the host has found another";
}

struct UrlMonitor : WithTransfers, QzUrlMonitorListener {
  UrlMonitor() {
    monitor->Init(tasks());
    monitor->StartMonitor();
  }
  void QzUrlStatusChanged(bool) override { ++reports; }
  bool isHealthyAfter(int seconds) {
    clock.pass(seconds * 1000);
    return monitor->GetLaskKnownStatus();
  }

  const std::shared_ptr<QzUrlMonitor> monitor = std::make_shared<QzUrlMonitor>(*this);
  int reports = 0;
};

TEST_F(UrlMonitor, JudgesTheLatestTransfers) {
  const struct {
    int count;
    QzUrl::ErrorCode code;
    double bytes, speed;
    int unhealthySeconds;
  } cases[] = {{3, QzUrl::COULDNT_CONNECT, 0, 0, 0},
               {4, QzUrl::COULDNT_CONNECT, 0, 0, 39},
               {9, QzUrl::HTTP_ERROR, 0, 0, 0},
               {1, QzUrl::OK, 101, 9.9, 9},
               {1, QzUrl::OK, 100, 1, 0},
               {1, QzUrl::OK, 101, 10, 0}};
  for (const auto& [count, code, bytes, speed, seconds] : cases) {
    transfers(count, code, bytes, speed);
    EXPECT_FALSE(seconds > 0 && isHealthyAfter(seconds)) << count << " " << bytes;
    EXPECT_TRUE(isHealthyAfter(1)) << count << " " << bytes;
    clock.pass(60'000);
  }
  transfers(1, QzUrl::OK, 101, 1);
  transfers(5, QzUrl::OK);
  EXPECT_TRUE(isHealthyAfter(1)) << "only five are looked at";
}

TEST_F(UrlMonitor, KeepsOneChainOfChecks) {
  clock.pass(1000);
  EXPECT_EQ(reports, 0);
  transfers(1, QzUrl::OK);
  monitor->StopMonitor();
  monitor->StartMonitor();
  clock.pass(1000);
  EXPECT_EQ(reports, 2);
  monitor->StopMonitor();
  clock.pass(5000);
  EXPECT_EQ(reports, 3);
}

TEST_F(UrlMonitor, LogsNoQuery) {
  Util::SetLogger(true);
  transfers(4, QzUrl::COULDNT_CONNECT);
  clock.pass(1000);
  Util::ClearLogger();
  const std::string log = readFile(folder.path("derUVO-" + Util::GetDate() + ".log"));
  EXPECT_THAT(log, testing::HasSubstr("fail_count = 4"));
  EXPECT_THAT(log, testing::HasSubstr("url: http://maps.example/tile uploadSize"));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("secret")));
}

TEST(History, IsStableTwoMinutesAfterAChange) {
  QuickClock& clock = QuickClock::get();
  StatusChangeHistory history;
  history.AddRecord(SwitchStatusUnavailable);
  clock.pass(120'000);
  EXPECT_FALSE(history.CheckStable());
  clock.pass(1000);
  EXPECT_TRUE(history.CheckStable());
}

}  // namespace
