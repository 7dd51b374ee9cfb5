#include <set>

#include "navigation/Host.h"
#include "support/RandomHost.h"

namespace navigation_test {
namespace {

using Requests = Host;

NavigateUsingRouteRequest along(int id, const char* name = "1") {
  return NavigateUsingRouteRequest().setRequestId(id).setRouteName(name);
}

AvoidIncidentAheadRequest avoid(int id) { return AvoidIncidentAheadRequest().setRequestId(id); }

Internal::NavigationResponse refusal(int id, int status) {
  return Internal::NavigationResponse().setRequestId(id).setStatus(status).setStatusMessage("no");
}

// A success that names no route.
Internal::NavigationResponse nothing(int id) {
  return Internal::NavigationResponse().setRequestId(id).setStatus(0).setDataSource(
      DataSource_Offboard);
}

TEST_F(Requests, NeedAFixUnlessTheyAreStatic) {
  EXPECT_EQ(outcome<RoutePlanError>(plan(4)).getError(), 7);
  const auto error = outcome<StartNavigationError>(start(5));
  EXPECT_EQ(error.getError(), 7);
  EXPECT_EQ(error.getRequestId(), 5);
  EXPECT_EQ(outcome<NavigateUsingRouteError>(along(6)).getError(), 7);
  EXPECT_EQ(outcome<AvoidIncidentAheadError>(avoid(7)).getError(), 1);
  EXPECT_EQ(outcome<CheckForBetterRouteError>(CheckForBetterRouteRequest()).getError(), 1);

  const auto request = start(8).setNav(trip().setIsStaticNavigation(true));
  EXPECT_EQ(outcome<Internal::StartNavigation>(request).locationsCount(), 0);
  locate();
  EXPECT_EQ(outcome<RoutePlanError>(RoutePlanRequest()).getError(), 1);  // no waypoint
}

TEST_F(Requests, CarryTheHostsPositionsOrElseOurFixes) {
  driveTo(20);
  const auto ours = outcome<Internal::StartNavigation>(start(1));
  EXPECT_EQ(ours.getLastKnownHeading(), 90);
  EXPECT_EQ(ours.getNavSessionId(), "-1");
  ASSERT_EQ(ours.locationsCount(), 3);
  EXPECT_GT(ours.getLocations(0).getTime(), ours.getLocations(1).getTime());

  NavigationParameters nav = trip();
  nav.addRecentPositions().setHeading(271.9f).setSpeedInMS(-1).setHorAccuracy(250);
  const auto hosts = outcome<Internal::GetRoutePlan>(plan(2).setNav(nav));
  EXPECT_EQ(hosts.getLastKnownHeading(), 271);
  ASSERT_EQ(hosts.locationsCount(), 1);
  EXPECT_EQ(hosts.getLocations(0).getHeading(), 0);
  EXPECT_EQ(hosts.getLocations(0).getSpeed(), 0);
  EXPECT_EQ(hosts.getLocations(0).getPositionErrorRadiusInMeters(), 200);
}

TEST_F(Requests, ARefusalBecomesTheErrorOfItsRequest) {
  locate();
  EXPECT_EQ(outcome<StartNavigationError>(start(1), refusal(1, 3)).getError(), 9);
  EXPECT_EQ(outcome<StartNavigationError>(start(1), refusal(1, 2)).getError(), 1);
  EXPECT_EQ(outcome<NavigateUsingRouteError>(along(1), refusal(1, 3)).getError(), 9);
  EXPECT_EQ(outcome<NavigateUsingRouteError>(along(1), refusal(1, 2)).getError(), 4);
  EXPECT_EQ(outcome<AvoidIncidentAheadError>(avoid(1), refusal(1, 3)).getErrorString(), "no");
  EXPECT_EQ(outcome<RoutePlanError>(plan(1), planAnswer(1).setStatus(2)).getError(), 1);

  EXPECT_EQ(outcome<StartNavigationError>(start(1), nothing(1)).getError(), 1);
  EXPECT_EQ(outcome<NavigateUsingRouteError>(along(1), nothing(1)).getError(), 4);
  EXPECT_EQ(outcome<AvoidIncidentAheadError>(avoid(1), nothing(1)).getError(), 1);
  EXPECT_EQ(outcome<RoutePlanError>(plan(1), planAnswer(1).clearRoutes()).getError(), 1);

  Internal::RoutePlanError tooClose;
  tooClose.mutableRoutePlanError().setRequestId(1).setError(NavigationErrorCode{6});
  EXPECT_EQ(outcome<RoutePlanError>(plan(1), tooClose).getError(), 6);

  const auto summary = RouteSummaryRequest().setRouteName("1");
  send(plan(1), planAnswer(1));
  const int id = outcome<Internal::NavigateUsingRoute>(summary).getRequestId();
  EXPECT_EQ(outcome<RouteSummaryError>(refusal(id, 2)).getError(), 4);
  EXPECT_EQ(outcome<RouteSummaryError>(summary, Internal::NavigateUsingRouteError()).getError(), 3);
}

TEST_F(Requests, APlanListsEachLegWithTheTurnIntoIt) {
  locate();
  Internal::RoutePlanResponse answer = planAnswer(1);
  for (int type = 1; const char* street : {"Alder Street", "Birch Street", "Terminal"})
    answer.mutableRoutes(0)
        .mutableRouteSummary()
        .addTurn()
        .setDisplayStreetName(street)
        .setTurnType(RouteTurnType{type++});

  using Qz::DerUvo::Events::Address;
  const std::tuple<Address, const char*, const char*> cases[] = {
      {Address().setFormattedAddress("Terminal"), "",
       "-Alder Street 1Birch Street 2Terminal 3Terminal "},
      {Address().setFormattedAddress("Terminal"), "MDT", "-Alder Street 1Birch Street 3Terminal "},
      {Address().setCity("York").setStateCode("PA"), "MDT",
       "-Alder Street 1Birch Street 2Terminal 3York, PA "},
  };
  for (const auto& [address, airport, expected] : cases) {
    RoutePlanRequest request = plan(1);
    request.mutableNav().mutableWaypoints(0).setAddress(address).setAirportCode(airport);
    const RoutePlan routes = outcome<RoutePlanResponse>(request, answer).getPlan();
    const RouteSummary route = routes.getRoutes(0);
    std::string turns;
    for (const RouteTurn& turn : route.allTurn())
      turns += (turn.hasTurnType() ? std::to_string(turn.getTurnType()) : "-") +
               turn.getDisplayStreetName() + " ";
    EXPECT_EQ(turns, expected);
    EXPECT_NEAR(route.getWaypoints(0).getLocation().getLongitude(), roadA[0].longitude, 1e-6);
    EXPECT_EQ(route.getWaypoints(1).getName(), "Home");
    EXPECT_EQ(routes.getRoutes(1).turnCount(), 0);
  }
}

TEST_F(Requests, ARouteThatWasLookedAtCanBeDriven) {
  Recorder<Internal::NavigationModeUpdate> modes;
  Recorder<NavigateUsingRouteResponse> confirmations;
  Recorder<Internal::RoutesTaken> taken;
  const auto lookAtRoute = [&] {
    send(StopNavigationRequest(), plan(1), planAnswer(1));
    modes.take();
    heard();
    const auto fetch =
        outcome<Internal::NavigateUsingRoute>(RouteSummaryRequest().setRouteName("1"));
    EXPECT_EQ(fetch.getNavSessionId(), "plan");
    EXPECT_TRUE(fetch.getNav().getIsStaticNavigation());
    EXPECT_EQ(fetch.getNav().waypointsCount(), 2);
    const auto summary =
        outcome<RouteSummaryResponse>(serverAnswer(fetch.getRequestId(), overB.event()));
    EXPECT_NEAR(summary.getSummary().getTotalDistanceInMeters(), 1300, 1);
    EXPECT_FALSE(taken.seen.back().getIsNewTrip());
    EXPECT_THAT(modes.seen, IsEmpty());
    EXPECT_EQ(heard(), "");
  };
  locate();
  lookAtRoute();
  EXPECT_EQ(outcome<Internal::NavigateUsingRoute>(along(2)).locationsCount(), 3);
  EXPECT_THAT(confirmations.seen, IsEmpty());
  EXPECT_EQ(outcome<NavigateUsingRouteResponse>(serverAnswer(2, overB.event())).getRouteName(),
            "1");
  EXPECT_TRUE(taken.seen.back().getIsNewTrip());
  EXPECT_EQ(modes.take().size(), 1u);
  EXPECT_EQ(outcome<NavigateUsingRouteResponse>(along(3)).getRequestId(), 3);  // now it is held

  lookAtRoute();
  EXPECT_EQ(outcome<Internal::StartNavigation>(start(4)).locationsCount(), 3);
  send(serverAnswer(4, overB.event()));
  EXPECT_EQ(modes.take().size(), 1u);
}

TEST_F(Requests, AnotherRouteOfTheFollowedSetIsAskedForAnew) {
  locate();
  send(plan(1), planAnswer(1), along(2),
       serverAnswer(2, overB.event()).appendRoutes(overC.event()));
  EXPECT_EQ(outcome<RouteSummaryResponse>(RouteSummaryRequest().setRouteName("2")).getRouteName(),
            "2");
  const auto choice = outcome<Internal::NavigateUsingRoute>(along(3, "2"));
  EXPECT_EQ(choice.getPathId(), "2");
  EXPECT_EQ(choice.getNavSessionId(), "plan");
  outcome<NavigateUsingRouteResponse>(serverAnswer(3, overC.event()).appendRoutes(overB.event()));
  EXPECT_EQ(outcome<RouteSummaryResponse>(RouteSummaryRequest()).getRouteName(), "2");
  EXPECT_EQ(outcome<NavigateUsingRouteResponse>(along(4, "2")).getRequestId(), 4);

  // The last wish counts.
  EXPECT_EQ(outcome<StartNavigationError>(start(5), along(6, "2")).getRequestId(), 5);
}

// A server may count the routes of each plan from 1.
TEST_F(Requests, ANameMeansARouteOfTheLastPlan) {
  locate();
  const auto lookAt = [&](const char* name) {
    const auto question =
        outcome<Internal::NavigateUsingRoute>(RouteSummaryRequest().setRouteName(name));
    send(serverAnswer(question.getRequestId(), overB.event()));
    return question.getNavSessionId();
  };
  send(plan(1), planAnswer(1));
  EXPECT_EQ(lookAt("1"), "plan");
  send(plan(2), planAnswer(2).setNavSessionId("second"));
  EXPECT_EQ(lookAt("1"), "second");
  send(along(3), serverAnswer(3, overB.event()), plan(4), planAnswer(4).setNavSessionId("third"));
  outcome<RouteSummaryResponse>(RouteSummaryRequest().setRouteName("1"));  // of the followed one
  EXPECT_EQ(outcome<Internal::NavigateUsingRoute>(along(5)).getNavSessionId(), "third");
}

// Whatever the host has asked for in the meantime.
TEST_F(Requests, ARouteLeadsToThePlaceThatItWasAskedFor) {
  locate();
  const auto toWork = [](auto request) {
    request.mutableNav().mutableWaypoints(0).setName("Work");
    return request;
  };
  const auto goalOf = [](const auto& request) {
    return request.getNav().getWaypoints(0).getName();
  };
  const auto planned = outcome<RoutePlanResponse>(plan(1), toWork(start(2)), planAnswer(1));
  EXPECT_EQ(planned.getPlan().getRoutes(0).getWaypoints(1).getName(), "Home");
  EXPECT_EQ(goalOf(outcome<Internal::NavigateUsingRoute>(along(3))), "Home");

  send(toWork(plan(4)), serverAnswer(3, overB.event()).appendRoutes(overC.event()));
  Internal::RoutePlanResponse elsewhere = planAnswer(4).setNavSessionId("elsewhere");
  for (int i : {0, 1})
    elsewhere.mutableRoutes(i).mutableRouteSummary().setRouteName(std::to_string(i + 3));
  send(elsewhere);

  const auto choose = [&](const char* name) {
    const auto question = outcome<Internal::NavigateUsingRoute>(along(5, name));
    send(refusal(5, 1));
    return goalOf(question) + " in " + question.getNavSessionId();
  };
  EXPECT_EQ(choose("2"), "Home in plan");
  EXPECT_EQ(choose("3"), "Work in elsewhere");

  const auto check = outcome<Internal::DynamicMinimizeDelay>(CheckForBetterRouteRequest());
  auto better = Internal::DeciRerouteResponse().setReqId(check.getReqId()).setNavSessionId("new");
  better.setRoutePlan(planAnswer(0)).mutableRoutePlan().mutableRoutes(0).addRoute();
  better.mutableRoutePlan().mutableRoutes(1).mutableRouteSummary().setRouteName("5");
  outcome<CheckForBetterRouteResponse>(better);
  EXPECT_EQ(choose("5"), "Home in new");
  EXPECT_EQ(choose("4"), "Work in elsewhere");

  driver_ = Driver({at(900, 0), at(1300, 0)}, {.speed = 20});
  Recorder<Internal::Reroute> reroutes;
  driveTo(300);
  ASSERT_THAT(reroutes.seen, Not(IsEmpty()));
  EXPECT_EQ(goalOf(reroutes.seen[0]), "Home");
}

TEST_F(Requests, APlanThatComesToNothingLeavesTheRoutesOfTheOneBefore) {
  locate();
  send(plan(1), planAnswer(1));
  RoutePlanRequest toWork = plan(2);
  toWork.mutableNav().mutableWaypoints(0).setName("Work");
  Internal::RoutePlanError error;
  error.mutableRoutePlanError().setRequestId(2);
  for (const bool isCancelled : {true, false}) {
    if (isCancelled) {
      Recorder<CancelRoutePlanRequest> cancels;
      send(toWork, CancelRoutePlanRequest().setRequestId(2));
      EXPECT_EQ(cancels.seen.size(), 2u);  // the host's came before our question
    } else {
      outcome<RoutePlanError>(toWork, error);
    }
    const auto question = outcome<Internal::NavigateUsingRoute>(along(3));
    EXPECT_EQ(question.getNav().getWaypoints(0).getName(), "Home");
    EXPECT_EQ(question.getNavSessionId(), "plan");
    if (isCancelled) send(CancelNavigateUsingRouteRequest().setRequestId(3));
  }
  outcome<NavigateUsingRouteResponse>(serverAnswer(3, overB.event()));
}

TEST_F(Requests, ANewTripMakesThoseOfTheFormerVoid) {
  Recorder<CancelNavigateUsingRouteRequest> summaries;
  Recorder<CancelAvoidIncidentAheadRequest> detours;
  Recorder<CancelStartNavigationRequest> starts;
  locate();
  send(plan(1), planAnswer(1));
  const int look =
      outcome<Internal::NavigateUsingRoute>(RouteSummaryRequest().setRouteName("2")).getRequestId();
  EXPECT_EQ(outcome<RouteSummaryError>(start(2), serverAnswer(2, overB.event())).getError(), 3);
  ASSERT_EQ(summaries.seen.size(), 1u);
  EXPECT_EQ(summaries.seen[0].getRequestId(), look);

  const int check =
      outcome<Internal::DynamicMinimizeDelay>(CheckForBetterRouteRequest()).getReqId();
  send(avoid(3), start(4), along(5, "2"));
  Recorder<CheckForBetterRouteError> noOffers;
  Recorder<StartNavigationError> noStarts;
  EXPECT_EQ(outcome<AvoidIncidentAheadError>(serverAnswer(5, overC.event())).getRequestId(), 3);
  EXPECT_EQ(noOffers.seen.size(), 1u);
  EXPECT_THAT(noStarts.seen, ElementsAre(Property(&StartNavigationError::getRequestId, 4)));
  EXPECT_THAT(detours.seen,
              ElementsAre(Property(&CancelAvoidIncidentAheadRequest::getRequestId, 3)));
  EXPECT_THAT(starts.seen, ElementsAre(Property(&CancelStartNavigationRequest::getRequestId, 4)));

  Recorder<CheckForBetterRouteResponse> offers;
  auto offer = Internal::DeciRerouteResponse().setReqId(check).setRoutePlan(planAnswer(0));
  offer.mutableRoutePlan().mutableRoutes(0).addRoute();
  send(serverAnswer(look, overB.event()), serverAnswer(3, overB.event()),
       serverAnswer(4, overB.event()), offer);
  EXPECT_EQ(outcome<RouteSummaryResponse>(RouteSummaryRequest()).getRouteName(), "2");
  EXPECT_THAT(offers.seen, IsEmpty());
}

// The data layer stays, and the next host counts from 1 again.
TEST_F(Requests, ARestartWithdrawsThem) {
  locate();
  send(start(1));
  const auto check = [&] {
    return outcome<Internal::DynamicMinimizeDelay>(CheckForBetterRouteRequest()).getReqId();
  };
  const int before = check();
  Recorder<CancelStartNavigationRequest> cancels;
  service.reset();
  clock_.pass();
  ASSERT_EQ(cancels.seen.size(), 1u);
  EXPECT_EQ(cancels.seen[0].getRequestId(), 1);
  service = NavigationService::CreateInstance(std::make_shared<support::QuickEngine>());
  service->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj(), false);
  locate();
  EXPECT_NE(check(), before);
}

TEST_F(Requests, OfAHostWithoutIdsFindTheirOwnAnswers) {
  locate();
  const auto toB = start(0).clearRequestId(), toC = start(0);
  const auto ask = [&](const StartNavigationRequest& request) {
    return outcome<Internal::StartNavigation>(request).getRequestId();
  };
  const int first = ask(toB);
  Recorder<CancelStartNavigationRequest> cancels;
  send(CancelStartNavigationRequest().setRequestId(0));
  ASSERT_EQ(cancels.seen.size(), 2u);  // the host's, and ours for the data layer
  EXPECT_EQ(cancels.seen[1].getRequestId(), first);

  const int second = ask(toC);
  const int chosen = outcome<Internal::NavigateUsingRoute>(along(0)).getRequestId();
  EXPECT_THAT((std::set{0, first, second, chosen}), SizeIs(4));
  Recorder<StartNavigationResponse> confirmations;
  send(serverAnswer(first, overB.event()));
  EXPECT_THAT(confirmations.seen, IsEmpty());
  const auto response = outcome<StartNavigationResponse>(serverAnswer(second, overC.event()));
  EXPECT_EQ(response.getRouteName(), "2");
  EXPECT_TRUE(response.hasRequestId());
  EXPECT_EQ(response.getRequestId(), 0);
}

TEST_F(Requests, OfTwoKindsWithOneIdFindTheirOwnAnswers) {
  locate();
  send(plan(1), planAnswer(1), start(1));
  const int chosen = outcome<Internal::NavigateUsingRoute>(along(1)).getRequestId();
  const auto response = outcome<NavigateUsingRouteResponse>(serverAnswer(chosen, overB.event()));
  EXPECT_EQ(response.getRequestId(), 1);
}

TEST_F(Requests, AStartRightBehindAStopSurvivesIt) {
  navigate();
  Recorder<StopNavigationResponse> stops;
  send(StopNavigationRequest(), start(2));
  EXPECT_EQ(stops.seen.size(), 1u);
  EXPECT_EQ(outcome<StartNavigationResponse>(serverAnswer(2, overC.event())).getRouteName(), "2");
}

TEST_F(Requests, TheRouteOfACancelledRequestIsDroppedAndTheDriveGoesOn) {
  locate();
  send(start(1), deviceAnswer(1, overB, 0, 1));
  send(start(2), CancelStartNavigationRequest());  // without an id it doesn't count
  Recorder<Internal::StartNavigation> starts;
  send(start(3));
  EXPECT_THAT(starts.seen, IsEmpty());

  Recorder<CancelStartNavigationRequest> cancels;
  send(CancelStartNavigationRequest().setRequestId(9), start(6), serverAnswer(2, overC.event()),
       deviceAnswer(1, overB, 1, 2));
  ASSERT_EQ(cancels.seen.size(), 2u);  // the data layer knows it by its own id
  EXPECT_EQ(cancels.seen[1].getRequestId(), 2);
  outcome<StartNavigationError>(refusal(6, 1));  // our cancel is not the host's
  Recorder<Internal::RoutesTaken> taken;
  send(along(4, "2"), CancelNavigateUsingRouteRequest().setRequestId(4),
       serverAnswer(4, overC.event()));
  send(avoid(5), CancelAvoidIncidentAheadRequest().setRequestId(5), serverAnswer(5, overC.event()));
  const auto summary = outcome<RouteSummaryResponse>(RouteSummaryRequest());
  EXPECT_EQ(summary.getRouteName(), "1");
  EXPECT_TRUE(summary.getIsFinished());
  EXPECT_THAT(taken.seen, IsEmpty()) << "the map would show it";
}

TEST_F(Requests, SessionsAreClosedUntilTheServerConfirms) {
  locate();
  send(plan(1), planAnswer(1), along(2), serverAnswer(2, overB.event()));
  send(avoid(3), serverAnswer(3, overB.event()));
  auto closing = outcome<Internal::ClearNavSessionIdRequest>(StopNavigationRequest());
  ASSERT_EQ(closing.navSessionIdsCount(), 2);
  EXPECT_EQ(closing.getNavSessionIds(1), "session 1");

  send(Internal::ClearNavSessionIdResponse().appendNavSessionIds("plan").appendNavSessionIds("x"));
  closing = outcome<Internal::ClearNavSessionIdRequest>(StopNavigationResponse());
  ASSERT_EQ(closing.navSessionIdsCount(), 1);
  EXPECT_EQ(closing.getNavSessionIds(0), "session 1");
}

TEST_F(Requests, EdgesAreAskedForOnceAndAgainAfterAFailureOrAStop) {
  Recorder<Internal::GetEdges> asked;
  const auto askedInFiveSeconds = [&] {
    clock_.pass(5000);
    return asked.take().size();
  };
  const Internal::Route withoutB = overB.event(0, 2, 1);
  navigate(withoutB);
  EXPECT_EQ(askedInFiveSeconds(), 1u);
  send(Internal::GetEdgesResponse().setStatus(1));
  EXPECT_EQ(askedInFiveSeconds(), 1u);
  send(StopNavigationRequest());
  navigate(withoutB);
  EXPECT_EQ(askedInFiveSeconds(), 1u);

  Internal::GetEdgesResponse edges;
  edges.setRouteId("1").setStartSegmentIndex(1).setEndSegmentIndex(1);
  EXPECT_TRUE(
      outcome<RouteSummaryResponse>(edges.appendEdges(overB.edges(1, 1)[0])).getIsFinished());
  EXPECT_EQ(askedInFiveSeconds(), 0u);
}

TEST_F(Requests, OnlyTheLastCheckForABetterRouteCounts) {
  navigate();
  heard();
  const auto check = [&] {
    return outcome<Internal::DynamicMinimizeDelay>(CheckForBetterRouteRequest()).getReqId();
  };
  const auto answer = [](int id, bool hasShape) {
    auto event = Internal::DeciRerouteResponse().setReqId(id).setRoutePlan(planAnswer(0));
    if (hasShape) event.mutableRoutePlan().mutableRoutes(0).addRoute().setLatitude(40);
    return event;
  };
  const int first = check(), second = check();
  const RoutePlan routes =
      outcome<CheckForBetterRouteResponse>(answer(first, true), answer(second, true))
          .getPossibleRoutes();
  EXPECT_EQ(routes.getRoutes(1).getWaypoints(0).getLocation().getLatitude(), 40);
  EXPECT_EQ(routes.getRoutes(1).getWaypoints(1).getName(), "Home");

  const int cancelled = check();
  send(CancelBetterRouteRequest(), answer(cancelled, false));
  EXPECT_EQ(heard(), "");
  EXPECT_EQ(outcome<CheckForBetterRouteError>(answer(check(), false)).getError(), 2);
  EXPECT_EQ(heard(), "there is no better route");

  NavigationParameters fromYork = trip().setIsStaticNavigation(true);
  fromYork.appendWaypoints(fromYork.getWaypoints(0)).mutableWaypoints(0).setName("York");
  send(start(2).setNav(fromYork), serverAnswer(2, overB.event()));
  EXPECT_EQ(
      outcome<Internal::StaticMinimizeDelay>(CheckForBetterRouteRequest()).getOrig().getName(),
      "York");

  Internal::GetTrafficSummaryResponse legs;
  legs.setStatus(0).addTrafficSegments().setName("Alder Street").appendTmcIDs("a");
  legs.addTrafficSegments().setName("Birch Street").appendTmcIDs("b").appendTmcIDs("c");
  const auto detour = outcome<Internal::StaticAvoidSegment>(
      TrafficDetailRequest(), legs, CheckForBetterRouteRequest().appendSegmentsToAvoid(1));
  EXPECT_EQ(detour.getOrig().getName(), "York");
  EXPECT_EQ(detour.getNavSessionId(), "session 1");
  ASSERT_EQ(detour.avoidEdgeIdsCount(), 2);
  EXPECT_EQ(detour.getAvoidEdgeIds(1), "c");
  outcome<CheckForBetterRouteResponse>(answer(detour.getReqId(), true));
}

// Between a random host and this data layer, which answers each question at some time, also after a
// cancel: with a route, a refusal, an error or nothing.
class RandomRequests : public Host {
 protected:
  enum Kind { Plan, Start, Along, Avoid, Reroute };
  struct Question {
    Kind kind;
    int id;
    std::string routeName;
  };

  RandomRequests() {
    note<Internal::GetRoutePlan>(Plan);
    note<Internal::StartNavigation>(Start);
    note<Internal::NavigateUsingRoute>(Along);
    note<Internal::AvoidIncidentAhead>(Avoid);
    note<Internal::Reroute>(Reroute);
  }
  ~RandomRequests() override { Qz::EventManager::EventBus::getMain()->unsubscribe(&questions_); }

  template <typename Event>
  void note(Kind kind) {
    Qz::EventManager::EventBus::getMain()->subscribe<Event>(
        [this, kind](const Event& event) {
          int id = 0;
          if constexpr (requires { event.getRequestId(); }) id = event.getRequestId();
          std::string routeName = std::to_string(++routes_);
          if constexpr (requires { event.getPathId(); }) routeName = event.getPathId();
          questions_.push_back({kind, id, routeName});
          reroutes_ += kind == Reroute;
        },
        &questions_);
  }

  void postError(Kind kind, int id) {
    if (kind == Plan)
      post(Internal::RoutePlanError().setRoutePlanError(RoutePlanError().setRequestId(id)));
    if (kind == Start)
      post(Internal::StartNavigationError().setNavError(StartNavigationError().setRequestId(id)));
    if (kind == Along)
      post(Internal::NavigateUsingRouteError().setUsingRouteError(
          NavigateUsingRouteError().setRequestId(id)));
    if (kind == Avoid)
      post(Internal::AvoidIncidentAheadError().setNavError(
          AvoidIncidentAheadError().setRequestId(id)));
    if (kind == Reroute) post(Internal::NavigationDeviationError());
  }

  void answerOne() {
    const auto chosen = questions_.begin() + host_.draw(questions_.size());
    const auto [kind, id, routeName] = *chosen;
    questions_.erase(chosen);
    const int way = host_.draw(6);
    if (way == 0) return postError(kind, id);
    if (kind == Plan) {
      Internal::RoutePlanResponse plan = planAnswer(id).setStatus(way == 2);
      for (const int i : {0, 1})
        plan.mutableRoutes(i).mutableRouteSummary().setRouteName(std::to_string(++routes_));
      return post(way == 1 ? plan.clearRoutes() : plan);
    }
    if (way == 1) return post(nothing(id));
    if (way == 2) return post(refusal(id, 1 + host_.draw(3)));
    MadeRoute route = overB;
    route.id = std::stoi(routeName);
    if (way == 3) return post(serverAnswer(id, route.event()));
    post(deviceAnswer(id, route, 0, 1));
    post(deviceAnswer(id, route, 1, 2));
  }

  void takeWrongTurn() {
    driver_ = Driver({at(900, 0), at(1300, 0)}, {.speed = 20});
    driveTo(300);
  }

  void step() {
    const int choice = host_.draw(20);
    if (choice < 11)
      host_.act();
    else if (choice == 11)
      takeWrongTurn();
    else if (!questions_.empty())
      answerOne();
    if (host_.draw(3) > 0) clock_.pass();  // else the next event is queued right behind
  }

  // --gtest_random_seed gives other events.
  support::RandomHost host_{17 + static_cast<uint32_t>(GTEST_FLAG_GET(random_seed)), {trip()}};
  std::vector<Question> questions_;
  int reroutes_ = 0;
  int routes_ = 100;  // each gets a name of its own
};

TEST_F(RandomRequests, EachIsAnsweredOnceAndAStartWorksAfterwards) {
  locate();
  Recorder<NavigationStatus> statuses;
  int drives = 0;
  for (int sequence = 0; sequence < 100; ++sequence) {
    SCOPED_TRACE(sequence);
    for (int i = 0; i < 20; ++i) step();
    for (clock_.pass(); !questions_.empty(); clock_.pass()) answerOne();
    ASSERT_EQ(host_.complaints(), "");
    statuses.take();
    clock_.pass(1000);
    if (const std::string goal = host_.drive().goal.getName();
        !goal.empty() && !statuses.seen.empty() && statuses.seen.back().hasRouteProgress()) {
      ASSERT_EQ(statuses.seen.back().getDestination().getName(), goal);
      ++drives;
    }

    const auto route = overC.event().setRouteId(std::to_string(++routes_));
    host_.start();
    clock_.pass();
    outcome<StartNavigationResponse>(serverAnswer(questions_.back().id, route));
    ASSERT_EQ(outcome<RouteSummaryResponse>(RouteSummaryRequest()).getRouteName(),
              route.getRouteId());
    questions_.clear();
    statuses.take();
    clock_.pass(1000);
    ASSERT_THAT(statuses.seen, Contains(Property(&NavigationStatus::hasRouteProgress, true)));
    if (host_.draw(2)) host_.stop();
    clock_.pass();
    host_.complaints();
  }
  EXPECT_GT(reroutes_, 5);
  EXPECT_GT(drives, 20);
}

}  // namespace
}  // namespace navigation_test
