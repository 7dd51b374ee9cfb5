#pragma once

#include <gmock/gmock.h>

#include <map>

#include "messages/Constants.h"
#include "navigation/NavigationService.h"
#include "support/MadeRoute.h"
#include "support/QuickEngine.h"
#include "support/TextClips.h"

namespace navigation_test {

using namespace testing;
using namespace Qz::DerUvo::Events;
using namespace Qz::Navigation;
using support::at;
using support::Driver;
using support::MadeRoute;
using support::Recorder;
using support::Way;

// The T junction: A leads east for 1000 m, B from there south, and C straight on.
inline const Way roadA{at(0, 0), at(500, 0), at(1000, 0)};
inline const Way roadB{at(1000, 0), at(1000, -300)};
inline const Way roadC{at(1000, 0), at(1300, 0)};
inline const MadeRoute overB{{{"Alder Street", {roadA}}, {"Birch Street", {roadB}}}, 1};
inline const MadeRoute overC{{{"Alder Street", {roadA}}, {"Cedar Street", {roadC}}}, 2};

template <typename Event>
void post(const Event& event) {
  Qz::EventManager::EventBus::getMain()->broadcast(event);
}

inline Internal::NavigationResponse serverAnswer(int requestId, const Internal::Route& route) {
  return Internal::NavigationResponse()
      .setStatus(0)
      .setRequestId(requestId)
      .setDataSource(DataSource_Offboard)
      .setNavSessionId("session " + route.getRouteId())
      .appendRoutes(route);
}

// The legs from `first` to before `end`.
inline Internal::NavigationResponse deviceAnswer(int requestId, const MadeRoute& route, int first,
                                                 int end) {
  return serverAnswer(requestId, route.event(first, end))
      .clearNavSessionId()
      .setDataSource(DataSource_Onboard)
      .setFirstOffboardSegmentIndex(-1)
      .setSegmentsChunkStartIndex(first)
      .setCompleted(end == route.legCount());
}

inline Internal::RoutePlanResponse planAnswer(int requestId) {
  Internal::RoutePlanResponse plan;
  plan.setStatus(0).setRequestId(requestId).setNavSessionId("plan");
  for (const char* name : {"1", "2"}) plan.addRoutes().mutableRouteSummary().setRouteName(name);
  return plan;
}

inline LocationUpdatedRequest fixEvent(const Position& position) {
  return LocationUpdatedRequest().setProvider(ProviderType_1).setLocation(position);
}

// The real service with follower, engine and prompts. It gets the tiles of the junction; every
// other answer of the data layer is the test's.
class Setting : Qz::EventManager::EventHandler<Internal::GetMapTile> {
 public:
  explicit Setting(std::shared_ptr<NavEngineAdapter> engine) {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path("cache"));
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder_.path());
    NavDataUtil::Init();
    NavDataUtil::SetTileSize(256);
    service = NavigationService::CreateInstance(std::move(engine));
    service->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj(), false);

    using namespace Qz::Constants;
    FeatureListUpdateRequest features;
    for (const char* name :
         {FE_VISUAL_NAVIGATION_AUDIO, FE_VISUAL_NAVIGATION_AUTO_REROUTE, FE_NAV_SPEED_LIMIT,
          FE_TRAFFIC, FE_NAV_TRAFFIC, FE_NAV_TRAFFIC_CAMERA, FE_NAV_SPEED_TRAP})
      features.addFeatures().setName(name).setStatus(FeatureStatus_Available);
    post(features);
  }

  // To the end of B, with everything spoken.
  NavigationParameters trip() const {
    NavigationParameters trip;
    PointOfInterest home = trip.addWaypoints().setName("Home");
    home.mutableAddress().setFormattedAddress("1 Birch Street");
    home.mutableLocation().setLatitude(roadB[1].latitude).setLongitude(roadB[1].longitude);
    return trip.setVoicePromptsForDirectionsEnabled(true)
        .setVoicePromptsForTrafficEnabled(true)
        .setTrafficIncidentAlertEnabled(true)
        .setTrafficCameraAlertEnabled(true)
        .setDistanceUnit(DistanceUnit_0)
        .setAudioFilePath(clips_.clipFolder())
        .setAudioRuleFilePath(clips_.ruleFolder())
        .setAudioFileFormat(support::TextClips::format);
  }
  StartNavigationRequest start(int id) const {
    return StartNavigationRequest().setRequestId(id).setNav(trip());
  }
  RoutePlanRequest plan(int id) const { return RoutePlanRequest().setRequestId(id).setNav(trip()); }

 private:
  void handle(const Internal::GetMapTile& request) override {
    Internal::MapTileResponse answer{request.zoom, {}};
    for (const auto id : request.tileIds) {
      auto tile = support::tileOf(Internal::tileKey(id, request.zoom), {roadA, roadB, roadC});
      answer.tiles.push_back({id, std::make_shared<decltype(tile)>(std::move(tile)), ""});
    }
    post(answer);
  }

  const support::TemporaryFolder folder_;
  const support::TextClips clips_{folder_.path()};

 public:
  std::shared_ptr<NavigationService> service;
};

// The host and the data layer on the quick clock.
class Host : public Test, public Setting {
 protected:
  Host() : Setting(std::make_shared<support::QuickEngine>()) {}

  template <typename... Events>
  void send(const Events&... events) {
    (post(events), ...);
    clock_.pass();
  }

  // The one event of its type that comes of these.
  template <typename Outcome, typename... Events>
  Outcome outcome(const Events&... events) {
    Recorder<Outcome> recorder;
    send(events...);
    EXPECT_EQ(recorder.seen.size(), 1u) << Outcome().getClassName();
    return recorder.seen.empty() ? Outcome() : recorder.seen.back();
  }

  void locate() { send(fixEvent(*driver_.fix(clock_.nowMs()))); }

  void navigate(const Internal::Route& route = overB.event()) {
    locate();
    outcome<StartNavigationResponse>(start(1), serverAnswer(1, route));
  }

  void driveTo(double metres) {
    while (driver_.driven() < metres && !driver_.isOver()) {
      driver_.driveASecond();
      locate();
      clock_.pass(1000);
    }
  }

  std::string heard() {
    return played_.seen.empty() ? "" : support::TextClips::said(played_.take());
  }

  static std::map<int64_t, std::string> attributesOf(const Internal::ReportMISLog& report) {
    std::map<int64_t, std::string> values;
    const SendMISLog entry = report.getSendMISLog();
    for (const auto& item : entry.allLogitems()) values[item.getAttr()] = item.getValue();
    return values;
  }

  support::QuickClock& clock_ = support::QuickClock::get();
  Driver driver_{overB.way()};
  Recorder<PlayAudio> played_;
};

}  // namespace navigation_test
