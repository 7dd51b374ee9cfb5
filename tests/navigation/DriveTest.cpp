#include <condition_variable>
#include <thread>

#include "navigation/Host.h"

namespace navigation_test {
namespace {

using Drive = Host;

auto justBelow(double metres) { return AllOf(Le(metres), Ge(metres - 14)); }

TEST_F(Drive, OverTheJunctionPromptsComeAtTheirDistances) {
  Recorder<NavigationStatus> statuses;
  Recorder<VehiclePosition> positions;
  Recorder<VoiceGuidancePlayNotification> notices;
  Recorder<Internal::Reroute> reroutes;
  locate();
  EXPECT_EQ(outcome<NavigationStatus>(start(1)).getStatus(),
            NAVIGATION_ROUTE_STATUS_CODE_GETTING_ROUTE);
  outcome<StartNavigationResponse>(deviceAnswer(1, overB, 0, 1), deviceAnswer(1, overB, 1, 2));
  EXPECT_EQ(heard(), "starting a new route");

  std::vector<std::tuple<VoiceGuidanceType, double, std::string>> prompts;
  while (!driver_.isOver()) {
    statuses.take();
    positions.take();
    driveTo(driver_.driven() + 1);
    ASSERT_EQ(statuses.seen.size(), 1u);
    EXPECT_EQ(positions.seen.size(), 1u);  // the matched one, not the fix as well
    const RouteProgress progress = statuses.seen[0].getRouteProgress();
    EXPECT_EQ(statuses.seen[0].getDestination().getName(), "Home");
    EXPECT_NEAR(progress.getMetersToDestination(), 1300 - driver_.driven(), 10);
    for (const auto& notice : notices.take())
      prompts.emplace_back(notice.getGuidanceType(), progress.getMetersToNextManeuver(), heard());
  }
  // The last leg is too short for an information, so its first prompt is the preparation.
  const auto turn = HasSubstr("turn right"), arrival = HasSubstr("destination");
  EXPECT_THAT(prompts, ElementsAre(FieldsAre(VOICE_GUIDANCE_TYPE_INFO, justBelow(1000), _),
                                   FieldsAre(VOICE_GUIDANCE_TYPE_PREPARE, justBelow(278), turn),
                                   FieldsAre(VOICE_GUIDANCE_TYPE_ACTION, justBelow(102), turn),
                                   FieldsAre(VOICE_GUIDANCE_TYPE_PREPARE, justBelow(301), arrival),
                                   FieldsAre(VOICE_GUIDANCE_TYPE_ACTION, justBelow(102), arrival)));
  EXPECT_THAT(reroutes.seen, IsEmpty());
}

TEST_F(Drive, TheTripCountsAsArrivedFrom200MetresBeforeItsEnd) {
  for (const auto& [metres, arrived] : {std::pair{1080, "0"}, {1110, "1"}, {1300, "1"}}) {
    driver_ = Driver(overB.way());
    navigate();
    driveTo(metres);
    auto log = attributesOf(outcome<Internal::ReportMISLog>(StopNavigationRequest()));
    EXPECT_EQ(log[MISLogAttr_Arrived], arrived);
    EXPECT_EQ(log[MISLogAttr_EndMode], "Manual");
    EXPECT_EQ(log[MISLogAttr_StartDistanceToDestination], "1300");
    EXPECT_EQ(log[MISLogAttr_TripDuration], std::to_string(metres * 100));
    EXPECT_NEAR(std::stoi(log[MISLogAttr_DistanceTravelled]), metres, 6);
  }
}

// It shows when the driver leaves the route: he is then sent to the destination, not back.
TEST_F(Drive, TheDriverHasArrivedFrom60MetresBeforeTheEnd) {
  for (const auto& [left, hasArrived] : {std::pair{70, false}, {50, true}}) {
    driver_ = Driver(overB.way());
    navigate();
    driveTo(1300 - left);
    Recorder<NavigationStatus> statuses;
    driver_ = Driver({at(1100, left - 300), at(1200, left - 300)});
    while (statuses.seen.empty() || !statuses.seen.back().hasAdiRoadLocation()) {
      ASSERT_FALSE(driver_.isOver());
      driveTo(driver_.driven() + 1);
    }
    const Location goal = statuses.seen.back().getAdiRoadLocation();
    const Point expected = hasArrived ? roadB[1] : at(1000, left - 300);
    EXPECT_LT(support::metresBetween({goal.getLatitude(), goal.getLongitude()}, expected), 10)
        << left;
    send(StopNavigationRequest());
  }
}

TEST_F(Drive, ANewStartEndsTheTripWhereItHadCome) {
  navigate();
  driveTo(300);
  send(OnNetworkStatusChangedRequest().setStatus(NetworkStatus_3),
       OnNetworkStatusChangedRequest().setStatus(NetworkStatus_Disconnected));
  const auto ahead =
      outcome<Internal::SearchAlongInfo>(Internal::GetSearchAlongInfo().setRequestId(8));
  EXPECT_EQ(ahead.getRouteLocation(ahead.routeLocationCount() - 1).getLatitude(),
            roadB[1].latitude);
  const auto ads =
      outcome<Internal::GetBillBoardAdsRequest>(GetBillBoardAdsRequest().setRouteName("1"));
  EXPECT_EQ(ads.getNavSessionId(), "session 1");
  EXPECT_THAT(outcome<Guidance>(GuidanceRequest()).getTtsString(), Not(IsEmpty()));
  driveTo(350);
  send(OnNetworkStatusChangedRequest().setStatus(NetworkStatus_Connected));
  driveTo(380);
  send(OnNetworkStatusChangedRequest().setStatus(NetworkStatus_Disconnected));
  driveTo(400);

  auto log =
      attributesOf(outcome<Internal::ReportMISLog>(start(2), serverAnswer(2, overC.event())));
  EXPECT_THAT(log, IsSupersetOf({Pair(MISLogAttr_RouteId, "1"), Pair(MISLogAttr_EndReason, "2"),
                                 Pair(MISLogAttr_SearchCount, "1"),
                                 Pair(MISLogAttr_NetworkLossCount, "2")}));
  EXPECT_EQ(log[MISLogAttr_NetworkLossDuration], "7000");
  EXPECT_NEAR(std::stoi(log[MISLogAttr_EndDistanceToDestination]), 900, 6);
}

class WrongTurn : public Host {
 protected:
  WrongTurn() {
    driver_ = Driver(overC.way());
    navigate();
    driveTo(1000);
    EXPECT_THAT(reroutes_.seen, IsEmpty());
    heard();
    driveTo(1150);
  }

  Recorder<Internal::Reroute> reroutes_;
};

TEST_F(WrongTurn, AsksOnceForANewRouteAndFollowsIt) {
  ASSERT_EQ(reroutes_.seen.size(), 1u);
  const Internal::Reroute request = reroutes_.seen[0];
  EXPECT_EQ(request.locationsCount(), 3);
  EXPECT_EQ(request.getRouteId(), "1");
  EXPECT_EQ(request.getNavSessionId(), "session 1");
  EXPECT_EQ(request.getDataSource(), DataSource_Offboard);
  EXPECT_THAT(heard(), EndsWith("finding another route"));

  const MadeRoute rest{{{"Cedar Street", {{at(1150, 0), at(1300, 0)}}}}, 3};
  send(AvoidIncidentAheadRequest().setRequestId(2), TrafficDetailRequest());
  Recorder<AvoidIncidentAheadError> detours;  // they would begin on the old route
  const auto deviation = outcome<NavigationDeviation>(serverAnswer(0, rest.event()));
  EXPECT_EQ(detours.seen.size(), 1u);
  outcome<TrafficDetailError>(Internal::GetTrafficSummaryResponse().setStatus(0));
  EXPECT_EQ(deviation.getNewRoute().getRouteName(), "3");
  driveTo(1250);
  EXPECT_EQ(reroutes_.seen.size(), 1u);
  auto log = attributesOf(outcome<Internal::ReportMISLog>(StopNavigationRequest()));
  EXPECT_EQ(log[MISLogAttr_NewRouteDeviationCount], "1");
  EXPECT_NEAR(std::stoi(log[MISLogAttr_DistanceTravelled]), 1100, 20);
}

TEST_F(WrongTurn, AWayBackFromTheDeviceJoinsTheServersRoute) {
  const MadeRoute back{{{"Cedar Street", {{at(1150, 0), at(1300, 0)}}},
                        {"Dale Street",
                         {{at(1300, 0), at(1300, 200)},
                          {at(1300, 200), at(1000, 200)},
                          {at(1000, 200), at(1000, 0)}}}},
                       9};
  Internal::Route route = back.event();
  // The joined route holds one edge for each id.
  for (int i = 0; i < 3; ++i)
    route.mutableSegments(1).mutableEdges(i).setEdgeId(std::to_string(70 + i));
  const auto answer = serverAnswer(0, route)
                          .clearNavSessionId()
                          .setDataSource(DataSource_Onboard)
                          .setSegmentsChunkStartIndex(0)
                          .setFirstOffboardSegmentIndex(1);
  const RouteSummary joined = outcome<NavigationDeviation>(answer).getNewRoute();
  EXPECT_EQ(joined.getRouteName(), "1");
  EXPECT_EQ(joined.getTotalDistanceInMeters(), 1150);
  EXPECT_THAT(heard(), Not(HasSubstr("new route")));

  Way way = back.way();
  way.push_back(roadB[1]);
  driver_ = Driver(way);
  Recorder<NavigationStatus> statuses;
  for (const auto& [metres, street] :
       {std::pair{100, "Cedar Street"}, {600, "Dale Street"}, {1100, "Birch Street"}}) {
    driveTo(metres);
    EXPECT_EQ(statuses.seen.back().getCurrentStreetName(), street);
    EXPECT_NEAR(statuses.seen.back().getRouteProgress().getMetersToDestination(), 1150 - metres,
                10);
  }
  EXPECT_THAT(heard(), HasSubstr("destination"));
  EXPECT_EQ(reroutes_.seen.size(), 1u);
}

TEST_F(WrongTurn, OfTwoReroutesNoneCountsAsANewTrip) {
  Recorder<Internal::ReportMISLog> logs;
  Recorder<NavigationDeviation> deviations;
  clock_.pass(125'000);
  driveTo(1200);
  ASSERT_EQ(reroutes_.seen.size(), 2u);
  const MadeRoute first{{{"Cedar Street", {{at(1150, 0), at(1300, 0)}}}}, 3};
  const MadeRoute second{{{"Cedar Street", {{at(1200, 0), at(1300, 0)}}}}, 4};
  send(serverAnswer(0, first.event()), serverAnswer(0, second.event()));
  ASSERT_EQ(deviations.seen.size(), 2u);
  EXPECT_EQ(deviations.seen[1].getNewRoute().getRouteName(), "4");
  EXPECT_THAT(logs.seen, IsEmpty());
}

TEST_F(WrongTurn, AFailedRerouteIsNothingToADriverWhoIsBack) {
  Recorder<NavigationDeviationError> errors;
  Recorder<NavigationStatus> statuses;
  driver_ = Driver({at(900, 0), at(1000, 0), at(1000, -300)});
  driveTo(200);
  send(Internal::NavigationDeviationError());
  statuses.take();
  driveTo(250);
  EXPECT_THAT(errors.seen, IsEmpty());
  ASSERT_THAT(statuses.seen, Not(IsEmpty()));
  EXPECT_EQ(statuses.seen.back().getCurrentStreetName(), "Birch Street");
}

TEST_F(WrongTurn, ARefusedRerouteEndsTheDriveAndNothingElse) {
  send(plan(6), planAnswer(6), start(7));
  Recorder<Internal::ReportMISLog> logs;
  Recorder<NavigationStatus> statuses;
  const auto refusal = Internal::NavigationResponse().setStatus(2).setStatusMessage("closed");
  EXPECT_EQ(outcome<NavigationDeviationError>(refusal).getErrorString(), "closed");
  EXPECT_EQ(attributesOf(logs.seen.at(0))[MISLogAttr_EndMode], "Auto");
  driveTo(1200);
  EXPECT_THAT(statuses.seen, IsEmpty());
  outcome<StartNavigationResponse>(serverAnswer(7, overC.event()));
  outcome<Internal::NavigateUsingRoute>(NavigateUsingRouteRequest().setRouteName("1"));
}

TEST_F(WrongTurn, ALateRerouteDoesNotReplaceTheHostsNewRoute) {
  outcome<StartNavigationResponse>(start(2), serverAnswer(2, overC.event()));
  send(serverAnswer(0, overB.event()), Internal::NavigationDeviationError());
  EXPECT_EQ(outcome<RouteSummaryResponse>(RouteSummaryRequest()).getRouteName(), "2");
}

TEST_F(Drive, APlanOnTheWayChangesTheDestinationOnlyWhenItIsDriven) {
  Recorder<Internal::Reroute> reroutes;
  Recorder<NavigationStatus> statuses;
  driver_ = Driver(overC.way());
  navigate();
  RoutePlanRequest elsewhere = plan(2);
  elsewhere.mutableNav().setIsStaticNavigation(true).mutableWaypoints(0).setName("Shop");
  outcome<RoutePlanResponse>(elsewhere, planAnswer(2));
  EXPECT_EQ(outcome<RouteSummaryError>(RouteSummaryRequest().setRouteName("2")).getError(), 3);
  const auto check = outcome<Internal::DynamicMinimizeDelay>(CheckForBetterRouteRequest());
  EXPECT_EQ(check.getRoutePathId(), "1");
  auto offer =
      Internal::DeciRerouteResponse().setReqId(check.getReqId()).setRoutePlan(planAnswer(0));
  offer.mutableRoutePlan().mutableRoutes(0).addRoute();
  const auto choice = NavigateUsingRouteRequest().setRequestId(3).setRouteName("2");
  const auto better = outcome<Internal::NavigateUsingRoute>(offer, choice);
  EXPECT_EQ(better.getNav().getWaypoints(0).getName(), "Home");
  EXPECT_GT(better.locationsCount(), 0);
  send(CancelNavigateUsingRouteRequest().setRequestId(3));
  driveTo(1150);
  EXPECT_EQ(reroutes.seen.at(0).getNav().getWaypoints(0).getName(), "Home");
  EXPECT_EQ(statuses.seen.back().getDestination().getName(), "Home");

  elsewhere.mutableNav().clearIsStaticNavigation();
  outcome<RoutePlanResponse>(elsewhere, planAnswer(2));
  EXPECT_EQ(outcome<NavigationStatus>(choice).getDestination().getName(), "Shop");
  outcome<NavigateUsingRouteResponse>(serverAnswer(3, overC.event()));
  driveTo(1200);
  EXPECT_EQ(statuses.seen.back().getDestination().getName(), "Shop");
}

TEST_F(Drive, TheHostsSettingsReachTheFollower) {
  Recorder<SwitchBacklight> light;
  Recorder<SpeedLimitExceeded> warnings;
  Recorder<CancelLimitExceeded> withdrawals;
  Internal::Route route = overB.event();
  route.mutableSegments(0).mutableEdges(0).setSpeedLimitInKMH(30);
  const auto driveWith = [&](const NavigationParameters& nav) {
    driver_ = Driver(overB.way());
    locate();
    send(start(1).setNav(nav), serverAnswer(1, route));
    driveTo(100);
    withdrawals.take();
    send(StopNavigationRequest());
    return std::tuple(!heard().empty(), warnings.take().size(), light.take().size());
  };
  EXPECT_THAT(driveWith(trip()), FieldsAre(true, 0, 0));
  EXPECT_THAT(
      driveWith(trip().clearVoicePromptsForTrafficEnabled().setSpeedLimitAlertEnabled(true)),
      FieldsAre(false, 1, 0));
  EXPECT_EQ(withdrawals.take().size(), 1u);  // at the stop
  EXPECT_THAT(driveWith(trip()
                            .setSpeedLimitAlertEnabled(true)
                            .setComputationMode(ROUTE_COMPUTATION_MODE_PEDESTRIAN)
                            .setBacklightOption(BACK_LIGHT_OPTION_ALWAYS_ON)),
              FieldsAre(true, 0, 2));

  // Those of a plan on the way wait until its trip is followed.
  driver_ = Driver(overB.way());
  locate();
  send(start(1).setNav(trip().setSpeedLimitAlertEnabled(true)), serverAnswer(1, route),
       plan(2).setNav(trip().setComputationMode(ROUTE_COMPUTATION_MODE_PEDESTRIAN)), planAnswer(2));
  driveTo(100);
  EXPECT_EQ(warnings.take().size(), 1u);
  send(NavigateUsingRouteRequest().setRequestId(3).setRouteName("2"), serverAnswer(3, route));
  driveTo(200);
  EXPECT_THAT(warnings.seen, IsEmpty());
  send(StopNavigationRequest());

  DebugSettingsRequest simulate;
  simulate.addSettings().setKey("SimulateNav").setValue("1");
  send(simulate);
  navigate();
  Recorder<NavigationStatus> statuses;
  clock_.pass(10'000);
  EXPECT_LT(statuses.seen.back().getRouteProgress().getMetersToDestination(), 1100);
}

TEST_F(Drive, TheHostAndTheMapLearnOfAChangeToAnotherRouteOfTheSet) {
  Recorder<NavigationDeviation> deviations;
  Internal::Route second = overC.event();
  second.mutableSegments(1).mutableEdges(0).setEdgeId("7");
  driver_ = Driver(overC.way());
  locate();
  send(start(1), serverAnswer(1, overB.event()).appendRoutes(second));
  driveTo(1200);
  ASSERT_THAT(deviations.seen, Not(IsEmpty()));
  EXPECT_EQ(deviations.seen.back().getNewRoute().getRouteName(), "2");
  const Internal::NotifyMapEngineLoadRouteDataFinished mapIsReady;
  EXPECT_EQ(outcome<RouteSummaryResponse>(mapIsReady).getRouteName(), "2");
}

TEST_F(Drive, WithoutARouteTheVehicleIsMatchedWhileTheMapIsInFront) {
  Recorder<VehiclePosition> positions;
  const auto metresOffTheRoad = [&] {
    driveTo(driver_.driven() + 100);
    const auto seen = positions.take();
    return (seen.back().getMatchedLocation().getLatitude() - roadA[0].latitude) *
           support::metresPerDegree;
  };
  const auto become = [](int state) {
    return ApplicationLifecycletransitionRequest().setTransition(
        ApplicationLifecycleTransition{state});
  };
  driver_ = Driver({at(0, 8), at(1000, 8)});
  EXPECT_NEAR(metresOffTheRoad(), 8, 1);
  ServiceLocatorUpdateRequest services;
  services.addServices().setName("vectorMap").setUrl("http://127.0.0.1/tiles");
  send(services, become(3), become(4));
  EXPECT_NEAR(metresOffTheRoad(), 0, 2);
  navigate();
  send(StopNavigationRequest());
  driveTo(driver_.driven() + 50);
  EXPECT_THAT(positions.take(), SizeIs(5));  // after a drive too, without the fixes between them
  send(become(3));
  driveTo(driver_.driven() + 30);
  EXPECT_THAT(positions.seen, IsEmpty());
}

// ---- Traffic

// On the road A.
Internal::TrafficIncident incidentAt(double east, int type) {
  return Internal::TrafficIncident()
      .setId(std::lround(east))
      .setType(type)
      .setSeverity(1)
      .setEdgeID(MadeRoute::edgeId(0, 0))
      .setLat(static_cast<int>(std::lround(at(east, 0).latitude * 1e5)))
      .setLon(static_cast<int>(std::lround(at(east, 0).longitude * 1e5)));
}

TEST_F(Drive, AnIncidentIsAnnouncedUntilItIsPassed) {
  Recorder<Internal::GetTrafficAlerts> fetches;
  Recorder<TrafficIncidentsAhead> announcements;
  driver_ = Driver(overB.way(), {.speed = 5});
  navigate();
  ASSERT_EQ(fetches.seen.size(), 1u);
  send(Internal::GetTrafficAlertsResponse().setStatus(7));  // the server wasn't reached
  driveTo(360);
  EXPECT_EQ(fetches.seen.size(), 2u);
  EXPECT_EQ(fetches.seen[0].getRoutePathId(), "1");
  EXPECT_TRUE(fetches.seen[0].getShowTrafficCamera());
  EXPECT_FALSE(fetches.seen[0].getShowSpeedTrap());  // not among the trip's wishes

  heard();
  auto alerts = Internal::GetTrafficAlertsResponse().appendIncidents(incidentAt(510, 2));
  send(alerts.setRoutePathId("2"));
  EXPECT_THAT(announcements.seen, IsEmpty());
  const auto first = outcome<TrafficIncidentsAhead>(alerts.setRoutePathId("1")).getIncidents(0);
  EXPECT_NEAR(first.getMetersToIncident(), 150, 10);
  EXPECT_EQ(first.getIncidentType(), TRAFFIC_INCIDENT_TYPE_CONGESTION);
  EXPECT_THAT(heard(), HasSubstr("heavy traffic"));

  driveTo(700);
  std::string counts;
  for (const auto& event : announcements.seen) counts += std::to_string(event.incidentsCount());
  EXPECT_THAT(counts, MatchesRegex("1{6,8}0"));  // every five seconds, and the withdrawal
  EXPECT_THAT(heard(), Not(HasSubstr("heavy traffic")));

  // It may also dissolve, unless the server has failed.
  alerts.clearIncidents().appendIncidents(incidentAt(950, 2));
  EXPECT_EQ(outcome<TrafficIncidentsAhead>(alerts).incidentsCount(), 1);
  announcements.take();
  send(alerts.clearIncidents().setStatus(1));
  EXPECT_THAT(announcements.seen, IsEmpty());
  EXPECT_EQ(outcome<TrafficIncidentsAhead>(alerts.setStatus(0)).incidentsCount(), 0);

  outcome<StartNavigationResponse>(start(2), deviceAnswer(2, overB, 0, overB.legCount()));
  fetches.take();
  clock_.pass(301'000);
  EXPECT_THAT(fetches.seen, IsEmpty()) << "the server doesn't know the device's route";
}

// The second camera counts by its distance from the vehicle, not from the last bend of the road.
TEST_F(Drive, EachCameraOfAStraightRoadIsSpoken) {
  const MadeRoute straight{
      {{"Alder Street", {{roadA.front(), roadA.back()}}}, {"Birch Street", {roadB}}}, 1};
  driver_ = Driver(overB.way(), {.speed = 5});
  navigate(straight.event());
  driveTo(360);
  send(Internal::GetTrafficAlertsResponse()
           .setRoutePathId("1")
           .appendIncidents(incidentAt(420, 7))
           .appendIncidents(incidentAt(940, 7)));
  const auto camera = HasSubstr("traffic camera ahead");
  EXPECT_THAT(heard(), camera);
  driveTo(430);
  heard();
  driveTo(900);
  EXPECT_THAT(heard(), camera);
}

TEST_F(Drive, TheTrafficSummaryListsLegsAndServesLaterRequests) {
  navigate();
  driveTo(100);
  EXPECT_EQ(outcome<Internal::GetTrafficSummary>(TrafficDetailRequest()).getRoutePathId(), "1");
  Internal::GetTrafficSummaryResponse summary;
  summary.setStatus(0).setTotalDelay(90);
  summary.addTrafficSegments()
      .setName("Alder Street")
      .setLength(898)
      .setAvgSpeed(250)
      .appendTmcIDs("a")
      .appendIncidents(incidentAt(700, 7))
      .appendIncidents(incidentAt(300, 3).setCrossSt("Elm").setMsg("Works").setLaneClosed(2));
  summary.addTrafficSegments().setName("Birch Street").setLength(270).appendTmcIDs("b");

  const auto response = outcome<TrafficDetailResponse>(summary);
  EXPECT_EQ(response.getTrafficDelayInSeconds(), 90u);
  ASSERT_EQ(response.trafficDetailsCount(), 3);
  EXPECT_EQ(response.getTrafficDetails(2).getDisplayStreetName(), "1 Birch Street");
  const TrafficDetail alder = response.getTrafficDetails(0);
  EXPECT_TRUE(alder.getCurrentLeg());
  EXPECT_EQ(alder.getTotalLegDistanceInMeters(), 1000);
  EXPECT_NEAR(alder.getLegSpeed(), 100.18, 0.01);
  EXPECT_EQ(alder.getIncidents(0).getIncidentdetails(), "Near Elm Works 2 lanes closed");
  EXPECT_NEAR(alder.getIncidents(0).getMetersToIncident(), 200, 15);
  EXPECT_EQ(alder.getIncidents(0).getIncidentSeverity(), 3);
  EXPECT_EQ(alder.getIncidents(1).getIncidentType(), 6);

  for (const auto& [status, error] : {std::pair{2, 3}, {4, 4}, {3, 5}})
    EXPECT_EQ(outcome<TrafficDetailError>(Internal::GetTrafficSummaryResponse().setStatus(status))
                  .getError(),
              error);
  heard();
  send(TrafficInfoRequest().setRouteLeg(2), TrafficInfoRequest().setRouteLeg(0));
  EXPECT_THAT(heard(), StartsWith("traffic camera ahead"));
  const auto detour = outcome<Internal::DynamicAvoidSegment>(
      CheckForBetterRouteRequest().appendSegmentsToAvoid(2).appendSegmentsToAvoid(1));
  ASSERT_EQ(detour.avoidEdgeIdsCount(), 1);
  EXPECT_EQ(detour.getAvoidEdgeIds(0), "b");

  for (const auto& [metres, leg] : {std::pair{1050, 1}, {1200, 2}}) {
    driveTo(metres);
    EXPECT_TRUE(outcome<TrafficDetailResponse>(summary).getTrafficDetails(leg).getCurrentLeg());
  }
}

// ---- With the real clock, the bus thread, the workers and the engine's thread

// Counts events for another thread to wait on.
template <typename Event>
class Counter : Qz::EventManager::EventHandler<Event> {
 public:
  bool reaches(int count) {
    std::unique_lock lock(mutex_);
    return changed_.wait_for(lock, std::chrono::seconds(60), [&] { return count_ >= count; });
  }
  bool seesMore() {
    std::unique_lock lock(mutex_);
    const int next = count_ + 1;
    lock.unlock();
    return reaches(next);
  }

 private:
  void handle(const Event&) override {
    const std::lock_guard lock(mutex_);
    ++count_;
    changed_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  int count_ = 0;
};

TEST(Threads, StopAndRestartInMidDrive) {
  Setting setting(std::make_shared<NavEngineAdapterImpl>(2, false, ""));
  Counter<StartNavigationResponse> starts;
  Counter<VehiclePosition> cycles;
  Counter<StopNavigationResponse> stops;
  auto& loop = Qz::EventManager::EventBus::getMain()->commandLoop;
  std::thread bus([&] { loop.run(0); });

  int64_t nowMs = 1'700'000'000'000;
  constexpr int drives = 12;
  for (int id = 1; id <= drives; ++id) {
    Driver driver({at(850, 0), at(1300, 0)}, {.speed = 15});
    post(fixEvent(*driver.fix(nowMs)));
    post(setting.start(id));
    post(id % 2 ? serverAnswer(id, overB.event()) : deviceAnswer(id, overB, 0, 1));
    if (id % 2 == 0) post(deviceAnswer(id, overB, 1, 2));
    EXPECT_TRUE(starts.reaches(id));
    while (driver.driven() < 35 * id) {  // the later ones miss the turn
      driver.driveASecond();
      post(fixEvent(*driver.fix(nowMs += 1000)));
      post(RouteSummaryRequest());
      post(GuidanceRequest());
      post(Internal::GetSearchAlongInfo());
      post(Internal::GetTrafficAlertsResponse().setRoutePathId("1").appendIncidents(
          incidentAt(990, 2)));
      EXPECT_TRUE(cycles.seesMore());
    }
    post(serverAnswer(0, overB.event()));  // races with the stop
    if (id < drives) post(StopNavigationRequest());
  }
  EXPECT_TRUE(stops.reaches(drives - 1));

  // In mid-drive, and perhaps on a worker that still uses it.
  const std::weak_ptr<NavigationService> service = std::exchange(setting.service, nullptr);
  Qz::Foundation::FoundationFactory::GetTaskManagerObj()->ShutDown();
  EXPECT_TRUE(service.expired());
  loop.stop();
  bus.join();
}

}  // namespace
}  // namespace navigation_test
