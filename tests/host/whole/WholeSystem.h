#pragma once

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "download/MapDownLoadAdapter.h"
#include "foundation/util/Settings.h"
#include "host/StartSteps.h"
#include "http/QzUrlStatistics.h"
#include "hybrid/network/NetworkStatusDetector.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "server/transport/NetworkManager.h"
#include "support/DeviceMap.h"
#include "support/DriveJudge.h"
#include "support/Driver.h"
#include "support/QuickEngine.h"
#include "support/SampleReplies.h"
#include "support/TextClips.h"

namespace whole_system {

using namespace testing;
using namespace Qz::DerUvo::Events;
using support::publish;
using support::Recorder;
using Places = support::DeviceMap::Places;

// Each place but the first is that of a maneuver.
struct Journey {
  Places planned;
  Places detour;  // from the wrong turn to the destination; may be empty
  size_t plannedBeforeDetour;
  double speed;
};

inline constexpr char town[] = R"(B---D-d
|   |
|   |
|   |
|   |
|   |
|   |
X---C-c
|
|    w
A
scale 100
city "SPRINGTOWN"
road AXB "MAIN STREET" left=1-99 right=2-98
road XC "MILL LANE" oneway
road CD "PARK AVENUE"
road DB "HILL ROAD"
category "Cafe" id=100
place w "CORNER CAFE" category=100)";
inline const Journey throughTown{{"A", "B"}, {"X", "C", "D", "B"}, 1, 10};

// The device guides from AB to HI in several pieces.
inline constexpr char country[] = R"(
    A-B-a
      |
      C--------------------D-d
      |                    |
      c                    E-F-f
                           | |
                           e G-H-I
                             | |
                             J-K-k
                             |
                             j
    scale 1000
    road GJKH oneway)";
inline const Journey acrossCountry{
    {"AB", "B", "C", "D", "E", "F", "G", "HI"}, {"G", "J", "K", "H", "HI"}, 6, 30};

// Counts what a drive has asked of the server and is not yet answered.
class OpenRequests {
 public:
  bool areAnswered() const {
    const auto completed = std::ranges::count_if(routes_.seen, [](const auto& route) {
      return route.getCompleted() && route.getDataSource() != DataSource_Onboard;
    });
    return edges_.seen.size() == edgeRequests_.seen.size() && completed >= routeRequests_;
  }

  // Once a second. Routes that the device makes need no waiting.
  void noteReroutes(bool goToServer) {
    const auto count = std::ssize(reroutes_.take());
    if (goToServer) routeRequests_ += count;
  }
  void noteStart() { ++routeRequests_; }

 private:
  Recorder<Qz::Events::Internal::GetEdges> edgeRequests_;
  Recorder<Qz::Events::Internal::GetEdgesResponse> edges_;
  Recorder<Qz::Events::Internal::Reroute> reroutes_;
  Recorder<Qz::Events::Internal::NavigationResponse> routes_;
  std::ptrdiff_t routeRequests_ = 0;
};

// All services as the SDK starts them, on the quick clock, and a host that knows only the public
// events. The test's thread is the bus thread.
class WholeSystem : public Test {
 protected:
  void TearDown() override {
    server.behave();
    awaitTransfers();
  }

  void start(const char* drawing, bool isInstalled = true) {
    using Qz::Network::NetworkManager;
    device.emplace(drawing);
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder.path());
    const auto settings = Qz::Common::SecretSettingFileHelper::GetInstance();
    settings->SetValue("MapDownloadDataPath", (isInstalled ? device->root : folder).path() + "/");
    settings->SetValue(NetworkManager::reachabilityProbeSetting, server.url("/heartbeat.png"));
    settings->SetValue(NetworkManager::speedProbeSetting, server.url("/speed.png"));
    NetworkManager::GetInstance()->SetRetryPause({});
    serveSamples(server);

    init();
  }

  // What these two of the SDK do, but for the bus thread.
  void init() {
    Qz::StartContext context(members_.emplace());
    context.engine = std::make_shared<support::QuickEngine>();
    runStartSteps(context);
    members_->m_speech.reset();  // the clips speak in its place
    clock.pass(1000);
  }
  void uninit() {
    Qz::Hybrid::NetworkStatusDetector::GetInstance()->Stop();
    Qz::DownLoad::MapDownLoadAdapter::GetInstance()->Suspend();
    members_.reset();
  }

  void switchFeaturesOn() {
    FeatureListUpdateRequest request;
    for (const char* name : {"FE_HYBRID", "FE_MAP_DATA_PATH", "FE_VISUAL_NAVIGATION_AUDIO",
                             "FE_VISUAL_NAVIGATION_AUTO_REROUTE", "FE_NAV_SPEED_LIMIT"})
      request.addFeatures().setName(name).setStatus(FeatureStatus_Available);
    publish(request);
  }
  // Were the server still to answer the probes, the network would soon count as back. A reroute
  // would then wait for a transfer in real time, while the quick clock drives on.
  void setNetwork(NetworkStatus status) {
    status == NetworkStatus_Connected ? server.behave() : server.misbehave(support::Fault::Refuse);
    publish(OnNetworkStatusChangedRequest().setStatus(status));
    clock.pass();
  }

  NavigationParameters tripTo(const std::string& place) const {
    return device->trip({place})
        .appendDestinationType(1)
        .setComputationMode(RouteComputationMode_1)
        .setVoicePromptsForDirectionsEnabled(true)
        .setVoicePromptsForTrafficEnabled(true)
        .setDistanceUnit(DistanceUnit_0)
        .setAudioFilePath(clips_.clipFolder())
        .setAudioRuleFilePath(clips_.ruleFolder())
        .setAudioFileFormat(support::TextClips::format);
  }

  support::Way wayOver(const Places& places) const {
    support::Way way;
    for (const std::string& place : places)
      way.push_back({device->at(place).getLatitude(), device->at(place).getLongitude()});
    return way;
  }

  void locate(support::Driver& driver) {
    publish(LocationUpdatedRequest()
                .setProvider(ProviderType_7)
                .setLocation(*driver.fix(clock.nowMs())));
  }

  // Transfers take real time. The quick clock moves by `step` at each look.
  bool await(const std::function<bool()>& isDone, int step = 0) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(100);
    for (clock.pass(); !isDone(); clock.pass(step)) {
      if (std::chrono::steady_clock::now() > end) return false;
      std::this_thread::yield();
    }
    return true;
  }
  void awaitTransfers() {
    EXPECT_TRUE(await([] { return QzUrlStatistics::GetInstance()->Requests() == 0; }));
  }

  // The device has a second for its answer; for the server the clock stands still.
  template <typename Response, typename Request>
  Response ask(const Request& request) {
    Recorder<Response> responses;
    publish(request);
    if (isServerAsked)
      await([&] { return !responses.seen.empty(); });
    else
      clock.pass(1000);
    if (responses.seen.size() != 1)
      throw std::runtime_error("not one answer to " + std::string(request.getClassName()));
    return responses.seen[0];
  }

  // Plans, drives, arrives and stops, and judges all that the host is told. `meanwhile` is called
  // once a second. Gives what was spoken.
  std::string travel(const Journey& journey,
                     const std::function<void(const support::Driver&)>& meanwhile = {}) {
    Places driven = journey.planned;
    if (!journey.detour.empty()) driven.resize(journey.plannedBeforeDetour);
    driven.insert(driven.end(), journey.detour.begin(), journey.detour.end());
    const std::vector<double> marks = metresTo(driven);
    const double tolerance = 2 * journey.speed + 10;
    support::Driver driver(wayOver(driven), {.speed = journey.speed, .noise = 2});
    support::DriveJudge judge(metresTo(journey.planned), tolerance);
    if (!journey.detour.empty()) judge.wrongTurnAt(marks[journey.plannedBeforeDetour - 1]);

    // The engine cycles on the full second. In between two fixes, what it asks of the device is
    // answered before the next.
    clock.pass(1500 - clock.nowMs() % 1000);

    Told told;
    OpenRequests requests;
    locate(driver);
    const auto plan = ask<RoutePlanResponse>(
        RoutePlanRequest().setRequestId(1).setNav(tripTo(journey.planned.back())));
    const std::string name = plan.getPlan().getRoutes(0).getRouteName();
    ask<NavigateUsingRouteResponse>(NavigateUsingRouteRequest().setRequestId(2).setRouteName(name));
    if (isServerAsked) requests.noteStart();

    double routeStart = 0;
    int reroutes = 0;
    for (int standing = 0; standing < 3; standing += driver.isOver()) {
      driver.driveASecond();
      locate(driver);
      clock.pass(1000);
      requests.noteReroutes(isServerAsked);
      if (!await([&] { return requests.areAnswered(); })) throw std::runtime_error("no answer");
      judge.driverAt(driver.driven() - routeStart, true);
      for (const NavigationDeviation& deviation : told.deviations.take()) {
        judge.seeReroute();
        EXPECT_THAT(judge.rerouteAfter(), Optional(Le(150)));
        EXPECT_THAT(judge.complaints(), IsEmpty());
        EXPECT_NE(deviation.getNewRoute().getRouteName(), name);
        if (++reroutes > 1) throw std::runtime_error("rerouted again");
        routeStart = driver.driven();
        std::vector<double> ahead;
        for (const double mark : marks)
          if (mark > routeStart) ahead.push_back(mark - routeStart);
        judge = {ahead, tolerance};
      }
      told.showTo(judge);
      if (meanwhile) meanwhile(driver);
    }
    EXPECT_THAT(judge.complaints(), IsEmpty());
    EXPECT_EQ(reroutes, !journey.detour.empty());
    EXPECT_LE(told.last.getRouteProgress().getMetersToDestination(), 60);

    ask<StopNavigationResponse>(StopNavigationRequest());
    told.statuses.take();
    locate(driver);
    clock.pass(5000);
    EXPECT_THAT(told.statuses.seen, IsEmpty());
    return told.sounds.seen.empty() ? "" : support::TextClips::said(told.sounds.seen);
  }

  support::QuickClock& clock = support::QuickClock::get();
  const support::TemporaryFolder folder;
  support::StandInServer server;
  std::optional<support::DeviceMap> device;
  bool isServerAsked = false;

 private:
  struct Told {
    void showTo(support::DriveJudge& judge) {
      for (const auto& response : summaries.take()) judge.see(response.getSummary());
      for (const auto& prompt : prompts.take()) judge.see(prompt);
      for (const auto& status : statuses.take()) judge.see(last = status);
    }

    Recorder<RouteSummaryResponse> summaries;
    Recorder<VoiceGuidancePlayNotification> prompts;
    Recorder<NavigationStatus> statuses;
    Recorder<NavigationDeviation> deviations;
    Recorder<PlayAudio> sounds;
    NavigationStatus last;
  };

  // From the first place to each of the others.
  std::vector<double> metresTo(const Places& places) const {
    const support::Way way = wayOver(places);
    std::vector<double> metres;
    for (auto end = way.begin() + 1; end != way.end(); ++end)
      metres.push_back(support::lengthOf({way.begin(), end + 1}));
    return metres;
  }

  const support::TextClips clips_{folder.path()};
  std::optional<Qz::NavigationSDKMembers> members_;
};

}  // namespace whole_system
