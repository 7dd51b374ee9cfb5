#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "engine/ServiceManager.h"
#include "foundation/util/Util.h"
#include "hybrid/HybridDataSourceAdapter.h"
#include "hybrid/network/NetworkStatusDetector.h"
#include "messages/internal/MISLog.h"
#include "onboard/LocalAdapter.h"
#include "server/CServerAdapter.h"
#include "server/transport/NetworkManager.h"
#include "services/CrashLogController.h"
#include "support/Bytes.h"
#include "support/DeviceMap.h"
#include "support/QuickClock.h"
#include "support/SampleReplies.h"

namespace {

using namespace Qz::Hybrid;
using namespace Qz::Events::Internal;
using namespace support;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Texts = std::vector<std::string>;

std::string sourceOf(Public::DataSource source) {
  return source == Public::DataSource_Onboard ? "device" : "server";
}

// The real bus, device and network, with the stand-in for a server and the quick clock for time.
struct Choice : testing::Test, DeviceMap {
  Choice() : DeviceMap(stairs) {
    keepToCalifornia();
    const auto tasks = Qz::Foundation::FoundationFactory::GetTaskManagerObj();
    Qz::Network::NetworkManager::GetInstance()->SetRetryPause({});
    Qz::Offboard::CServerAdapter::GetInstance()->Init(tasks);
    NetworkStatusDetector::GetInstance()->Init(tasks);
    startAgain();
    Qz::Onboard::LocalAdapter::GetInstance()->Init(root.path(), tasks, true);
    serveSamples(server);
    listen();
    switchHybrid(true);
    clock.pass(50);
  }

  // No transfer may run while the process ends.
  void TearDown() override {
    server.behave();
    awaitFreeWorkers();
  }

  static void startAgain() {
    HybridDataSourceAdapter::GetInstance()->SetTaskManager(
        Qz::Foundation::FoundationFactory::GetTaskManagerObj());
  }

  template <typename Event, typename Describe>
  void note(Describe describe) {
    Qz::EventManager::EventBus::getMain()->subscribe<Event>(
        [=, this](const Event& event) { answers.push_back(describe(event)); }, this);
  }
  void listen() {
    const auto error = [](const char* kind, int code) { return kind + std::to_string(code); };
    note<RoutePlanResponse>(
        [](auto& plan) { return plan.getNavSessionId() == "S1" ? "server plan" : "device plan"; });
    note<NavigationResponse>([](auto& response) {
      return sourceOf(response.getDataSource()) + (response.routesCount() ? " route" : " word") +
             (response.getCompleted() ? " end" : "");
    });
    note<SearchPoiResponse>([](auto& found) { return sourceOf(found.getResponse().getSource()); });
    note<EtaResponse>(
        [](auto& eta) { return eta.getEtaResp().etaResultsCount() ? "eta" : "none"; });
    note<MapTileResponse>([](auto&) { return "tiles"; });
    note<RoutePlanError>([=](auto& e) { return error("plan ", e.getRoutePlanError().getError()); });
    note<StartNavigationError>(
        [=](auto& e) { return error("start ", e.getNavError().getError()); });
    note<NavigationDeviationError>(
        [=](auto& e) { return error("reroute ", e.getNavError().getError()); });
    note<NavigateUsingRouteError>(
        [=](auto& e) { return error("route ", e.getUsingRouteError().getError()); });
    note<Public::PoiSearchError>([=](auto& e) { return error("search ", e.getError()); });
    note<Public::EtaError>([=](auto& e) { return error("eta ", e.getError()); });
    note<GetMapTileError>([=](auto& e) { return error("no tiles ", e.request.tileIds.size()); });
  }

  void switchHybrid(bool on) {
    Public::FeatureListUpdateRequest list;
    list.addFeatures()
        .setName("FE_HYBRID")
        .setStatus(on ? Public::FeatureStatus_Available : Public::FeatureStatus_1);
    publish(list);
  }
  void nameServer(const Texts& keys = {"Decimated_MultiRouteWithSegment", "Chunked_Dynamic_Route",
                                       "Chunk_Selection_Route", "Chunk_CheckSelected_Deviation",
                                       "SearchPoi", "OneBox", "GET_ETA", "ClientLogging"}) {
    Public::ServiceLocatorUpdateRequest locator;
    for (const std::string& key : keys)
      locator.addServices().setName(key).setUrl(server.url("/" + key));
    publish(locator);
    publish(Public::UserProfileUpdateRequest().setUserId("u"));
  }
  void loseNetwork() {
    publish(Public::NetworkStatusNotifyRequest().setStatus(Public::NetworkStatus_Disconnected));
    clock.pass();
  }

  // The network's workers take real time; the quick clock stands still meanwhile.
  void await(const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    for (clock.pass(); !isDone(); clock.pass()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end) << testing::PrintToString(answers);
      std::this_thread::yield();
    }
  }
  void awaitFreeWorkers() {
    await([] { return QzUrlStatistics::GetInstance()->Requests() == 0; });
  }
  int usage(int type) const {
    return std::ranges::count(records.seen, type,
                              [](auto& record) { return record.getSendMISLog().getType(); });
  }
  // Until that many replies of the server have been dealt with.
  void awaitReplies(int count) {
    await([&] { return usage(Public::MISLogType_ServerRoundTrip) >= count; });
  }
  void awaitDevice(int type) {
    await([&] { return usage(type) > 0; });
    // A network worker may have logged the request and not yet posted it.
    await([&] {
      clock.pass(50);
      if (answers.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
      return !answers.empty();
    });
  }
  // All that has come, once there is something, and a minute more.
  Texts outcome() {
    await([&] { return !answers.empty(); });
    clock.pass(60'000);
    return std::exchange(answers, {});
  }
  Texts askedOfServer() const {
    Texts paths;
    for (const HttpRequest& request : server.requests()) paths.push_back(request.path);
    return paths;
  }

  GetRoutePlan plan(const std::string& from = "AB", const std::string& to = "BC") const {
    return request<GetRoutePlan>(from, {to});
  }
  static std::string nameOfPlanned(Recorder<RoutePlanResponse>& plans) {
    return plans.take().back().getRoutes(0).getRouteSummary().getRouteName();
  }
  // What the navigation makes of an answer that it wants.
  static RoutesTaken taken(Public::DataSource source, const std::string& name = "") {
    NavigationResponse route;
    route.setDataSource(source).setRequestId(5).addRoutes().setRouteId(name);
    return RoutesTaken().setAnswer(route);
  }
  SearchPoi search(Public::SearchType type) const {
    SearchPoi event;
    event.mutablePoiSearch().setRequestId(1).setSearchType(type).mutableNearPoi().setLocation(
        at("A"));
    return event;
  }

  QuickClock& clock = QuickClock::get();
  StandInServer server;
  Recorder<ReportMISLog> records;
  Texts answers;
};

// ---- Plans, by what the two sources do

struct PlanCase {
  const char* name;
  std::optional<Fault> server;
  const char *from, *to;  // an empty one is off the map
  bool hasServer, isOnline, isHybrid;
  const char* answer;
  bool asksServer, asksDevice;
};

void PrintTo(const PlanCase& given, std::ostream* text) { *text << given.name; }

const PlanCase planCases[] = {
    {"ServerAnswers", {}, "AB", "BC", true, true, true, "server plan", true, false},
    {"ServerSendsAPage", Fault::LoginPage, "AB", "BC", true, true, true, "device plan", true, true},
    {"BothFail", Fault::NotFound, "", "BC", true, true, true, "plan 7", true, true},
    {"Offline", {}, "AB", "BC", true, false, true, "device plan", false, true},
    {"OfflineDeviceFails", {}, "AB", "", true, false, true, "server plan", true, true},
    {"OfflineTooClose", {}, "AB", "AB", true, false, true, "plan 6", false, true},
    {"SwitchedOff", {}, "AB", "BC", true, false, false, "server plan", true, false},
    {"NoAddress", {}, "", "BC", false, false, true, "plan 7", false, true},
    {"NoAddressOnline", {}, "AB", "BC", false, true, true, "device plan", false, true},
};

struct Plan : Choice, testing::WithParamInterface<PlanCase> {};

TEST_P(Plan, HasOneAnswer) {
  const PlanCase& given = GetParam();
  if (given.server) server.misbehave(*given.server);
  if (given.hasServer) nameServer();
  if (!given.isOnline) loseNetwork();
  switchHybrid(given.isHybrid);

  publish(plan(given.from, given.to));
  if (given.asksDevice) awaitDevice(Public::MISLogType_OnboardRoutePlan);
  EXPECT_THAT(outcome(), ElementsAre(given.answer));
  EXPECT_EQ(!server.requests().empty(), given.asksServer);
  EXPECT_EQ(usage(Public::MISLogType_OnboardRoutePlan), given.asksDevice);
}

INSTANTIATE_TEST_SUITE_P(Choice, Plan, testing::ValuesIn(planCases),
                         testing::PrintToStringParamName());

// ---- A server that holds the connection

struct SlowServer : Choice {
  SlowServer() {
    nameServer();
    server.misbehave(Fault::Hang);
  }

  template <typename Event>
  void hold(const Event& event) {
    const size_t before = server.requests().size();
    publish(event);
    EXPECT_EQ(server.waitForRequests(before + 1).size(), before + 1);
  }
};

TEST_F(SlowServer, LosesThePlanAndItsRoutesToTheDevice) {
  hold(plan());
  clock.pass(15'049);
  EXPECT_THAT(answers, IsEmpty());
  clock.pass(1);
  EXPECT_THAT(answers, ElementsAre("device plan"));
  awaitFreeWorkers();
  server.behave();
  publish(NavigateUsingRoute().setPathId("1"));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("device plan", testing::StartsWith("device route")));
}

TEST_F(SlowServer, StillWinsWhenTheDeviceFails) {
  hold(plan("", "BC"));
  clock.pass(20'000);
  EXPECT_THAT(answers, IsEmpty());
  server.behave();
  EXPECT_THAT(outcome(), ElementsAre("server plan"));
  publish(NavigateUsingRoute().setPathId("7"));
  EXPECT_EQ(outcome().at(0), "server route");
}

TEST_F(SlowServer, APlanThatIsTakenBackNeverReachesTheDevice) {
  hold(plan());
  publish(Public::CancelRoutePlanRequest().setRequestId(5));
  clock.pass(20'000);
  hold(plan());
  publish(Public::StopNavigationRequest());
  clock.pass(20'000);
  EXPECT_THAT(answers, IsEmpty());
  EXPECT_EQ(usage(Public::MISLogType_OnboardRoutePlan), 0);

  hold(plan());
  publish(Public::CancelRoutePlanRequest().setRequestId(6));
  clock.pass(20'000);
  EXPECT_THAT(outcome(), ElementsAre("device plan"));
}

TEST_F(SlowServer, APlanGivesWayToTheNextOnTheDevice) {
  hold(plan());
  loseNetwork();
  publish(plan("AB", "AB"));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("plan 6"));
}

TEST_F(SlowServer, ARerouteOfTheDeviceComesWhole) {
  hold(request<Reroute>("AB", {"KL"}));
  clock.pass(10'049);
  EXPECT_THAT(answers, IsEmpty());
  clock.pass(1);
  awaitFreeWorkers();
  EXPECT_THAT(outcome(), ElementsAre("device route", "device route", "device route end"));
}

TEST_F(SlowServer, ARerouteThatIsAskedForEachSecondKeepsItsTurn) {
  hold(request<Reroute>("AB", {"B"}));
  for (int second = 0; second < 10; ++second) {
    clock.pass(1000);
    publish(request<Reroute>("AB", {"B"}));
  }
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("device route end"));
  EXPECT_EQ(server.requests().size(), 1u);
}

TEST_F(SlowServer, AReroutesAnswerNeverReachesAnotherTrip) {
  switchHybrid(false);
  Reroute deviation = request<Reroute>("AB", {"B"});
  deviation.mutableCurrentRoute().addSegments();
  hold(deviation);
  hold(deviation);
  server.behave();
  await([&] { return answers.size() >= 3; });
  EXPECT_THAT(outcome(), ElementsAre("server route", "server word", "server word end"));

  for (const bool isTaken : {false, true}) {  // else it came too late, and the drive goes on
    server.misbehave(Fault::Hang, "Deviation");
    hold(deviation);
    publish(request<StartNavigation>("AB", {"KL"}));
    await([&] { return answers.size() >= 3; });
    EXPECT_THAT(outcome(), ElementsAre("server route", "server word", "server word end"));
    if (isTaken)
      publish(taken(Public::DataSource_Offboard));
    else
      server.behave();
    awaitFreeWorkers();
    clock.pass(50);
    EXPECT_THAT(std::exchange(answers, {}), SizeIs(isTaken ? 0 : 3));
  }
}

TEST_F(SlowServer, NothingThatAnEarlierStartHasAskedForIsAnswered) {
  hold(plan());
  hold(GetEta().appendNav(trip({"AB", "BC"})));
  hold(search(Public::SearchType_Poi));
  startAgain();
  server.behave();
  awaitFreeWorkers();
  loseNetwork();
  publish(search(Public::SearchType_Poi));
  publish(request<StartNavigation>("AB", {"KL"}));
  startAgain();
  clock.pass(20'000);
  EXPECT_THAT(answers, IsEmpty());
}

// ---- The other kinds

TEST_F(Choice, ARouteOfTheDeviceIsReroutedByAStartOrQuicklyOnTheDevice) {
  nameServer();
  const Reroute reroute = request<Reroute>("AB", {"B"}).setDataSource(Public::DataSource_Onboard);
  publish(reroute);
  await([&] { return answers.size() == 3; });
  EXPECT_THAT(std::exchange(answers, {}),
              ElementsAre("server route", "server word", "server word end"));
  clock.pass(19'000);
  publish(reroute);
  clock.pass(20'000);
  EXPECT_THAT(std::exchange(answers, {}), ElementsAre("device route end"));
  publish(reroute);
  awaitReplies(2);
  EXPECT_THAT(askedOfServer(), ElementsAre("/Chunked_Dynamic_Route", "/Chunked_Dynamic_Route"));
}

TEST_F(Choice, ARerouteThatTheServerRefusesIsTheDevices) {
  nameServer();
  const auto refusal = HttpReply::units({{"Proto_Multi_Route", bytes("0807 12026e6f")},
                                         {"Proto_Route_Audio", ""},
                                         {"Proto_MapTile", ""}});
  server.serve("Chunk_CheckSelected_Deviation", refusal);
  server.serve("Chunked_Dynamic_Route", refusal);
  for (const auto followed : {Public::DataSource_Offboard, Public::DataSource_Onboard}) {
    const size_t before = server.requests().size();
    publish(request<Reroute>("AB", {"B"}).setDataSource(followed));
    server.waitForRequests(before + 1);
    awaitFreeWorkers();
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre("device route end"));
  }
}

TEST_F(Choice, ARerouteThatFailsTwiceFailsAsAReroute) {
  nameServer();
  loseNetwork();
  server.misbehave(Fault::LoginPage);
  publish(request<Reroute>("", {"BC"}));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("reroute 1")) << "the device said 7";
  EXPECT_THAT(askedOfServer(), ElementsAre("/Chunked_Dynamic_Route"));
}

TEST_F(Choice, WhatFailsOnTheDeviceGoesToTheServerIfThereIsOne) {
  note<Public::ReverseGeocodeResponse>([](auto&) { return "position"; });
  note<Public::ReverseGeocodeError>([](auto&) { return "no position"; });
  note<Public::AutocompleteAddressResponse>([](auto&) { return "address"; });
  note<Public::AutocompleteAddressError>([](auto&) { return "no address"; });
  const auto tryOut = [&](const auto& event, const std::string& key, const char* devicesError,
                          const Texts& serversAnswers) {
    publish(event);
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre(devicesError));
    nameServer({key});
    publish(event);
    clock.pass(50);
    await([&] { return answers.size() >= serversAnswers.size(); });
    EXPECT_EQ(outcome(), serversAnswers);
    EXPECT_EQ(std::ranges::count(askedOfServer(), "/" + key), 1);
  };
  loseNetwork();
  tryOut(request<StartNavigation>("", {"BC"}), "Chunked_Dynamic_Route", "start 7",
         {"server route", "server word", "server word end"});
  ReverseGeocodeRequest position;
  position.mutableReq().setLoc(at(""));
  tryOut(position, "Reverse_Geocoding", "no position", {"position"});
  micro::ServiceManager::GetInstance()->Clear();
  AutocompleteAddress address;
  address.mutableReq().mutablePartialAddress().setStreetName("Main");
  tryOut(address, "ValidateAddress", "no address", {"address"});
}

TEST_F(Choice, TrafficReroutesAreTheServersAndSoAreTheirRoutes) {
  note<DeciRerouteResponse>([](auto& offer) {
    return std::to_string(offer.getReqId()) + (offer.hasRoutePlan() ? " offer" : " nothing");
  });
  nameServer();
  loseNetwork();
  Recorder<RoutePlanResponse> plans;
  const auto tryOut = [&](auto event, const std::string& key) {
    nameServer({key});
    server.serve(key, HttpReply::plain({{key, bytes("0800 1a020807 1a020808")}}));
    publish(plan());
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre("device plan"));
    publish(event.setReqId(4));
    EXPECT_THAT(outcome(), ElementsAre("4 offer")) << key;
    publish(NavigateUsingRoute().setPathId("7"));
    await([&] { return answers.size() == 3; });
    EXPECT_EQ(outcome().at(0), "server route") << key;
    publish(NavigateUsingRoute().setPathId(nameOfPlanned(plans)));
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre(testing::StartsWith("device route"))) << key;
  };
  tryOut(StaticMinimizeDelay(), "Traffic_Static_Min_Delay_Deci_Reroute");
  tryOut(DynamicMinimizeDelay(), "Traffic_Min_Delay_Deci_Reroute");
  tryOut(StaticAvoidSegment(), "Traffic_Static_Avoid_Selected_Seg_Deci_Reroute");
  tryOut(DynamicAvoidSegment(), "Traffic_Avoid_Selected_Seg_Deci_Reroute");
}

TEST_F(Choice, WhoOffersNoRoutesIsNotAskedForThem) {
  const std::string key = "Traffic_Min_Delay_Deci_Reroute";
  nameServer({"Decimated_MultiRouteWithSegment", "Chunk_Selection_Route", key});
  server.serve(key, HttpReply::plain({{key, bytes("0800 1a020807")}}));  // only the present one
  publish(plan());
  EXPECT_THAT(outcome(), ElementsAre("server plan"));
  loseNetwork();
  publish(plan("AB", "AB"));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("plan 6"));
  publish(NavigateUsingRoute().setPathId("7"));
  await([&] { return answers.size() == 3; });
  EXPECT_THAT(outcome(), ElementsAre("server route", "server word", "server word end"));

  publish(plan());
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("device plan"));
  Recorder<DeciRerouteResponse> offers;
  publish(DynamicMinimizeDelay());
  await([&] { return !offers.seen.empty(); });
  publish(NavigateUsingRoute().setPathId("1"));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre(testing::StartsWith("device route")));
}

// Both sources may count their routes from 1.
TEST_F(Choice, ANameMeansTheLastRouteThatBoreIt) {
  nameServer();
  loseNetwork();
  const auto planned = [](const std::string& name) {
    RoutePlanResponse plan;
    plan.setNavSessionId("S1").addRoutes().mutableRouteSummary().setRouteName(name);
    publish(plan);
  };
  const auto followed = [](const std::string& name) {
    publish(taken(Public::DataSource_Offboard, name));
  };
  const auto offered = [](const std::string& name) {
    Public::CheckForBetterRouteResponse offer;
    offer.mutablePossibleRoutes().addRoutes().setRouteName(name);
    publish(offer);
  };
  Recorder<RoutePlanResponse> plans;
  const std::function<void(const std::string&)> ways[] = {planned, followed, offered};
  for (const auto& comeFromServer : ways) {
    publish(plan());
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre("device plan"));
    const std::string name = nameOfPlanned(plans);
    for (const auto& [servers, source] :
         {std::pair("other", "device"), std::pair(name.c_str(), "server")}) {
      comeFromServer(servers);
      answers.clear();
      publish(NavigateUsingRoute().setPathId(name));
      clock.pass(50);
      await([&] { return !answers.empty() && answers.back().ends_with("end"); });
      EXPECT_THAT(outcome().at(0), testing::StartsWith(source)) << name;
    }
  }
}

// The device keeps one plan, and a host may choose from the one before. A server could hang.
TEST_F(Choice, ARouteThatTheDeviceHasForgottenFailsAtOnce) {
  nameServer();
  loseNetwork();
  server.misbehave(Fault::Hang);
  Recorder<RoutePlanResponse> plans;
  std::string former, name;
  for (int i = 0; i < 2; ++i) {
    publish(plan());
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre("device plan"));
    former = std::exchange(name, nameOfPlanned(plans));
  }
  publish(NavigateUsingRoute().setPathId(former));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("route 1"));
}

TEST_F(Choice, SearchesGoWhereTheHostPrefers) {
  nameServer();
  const auto prefer = [](const char* value) {
    Public::DebugSettingsRequest settings;
    settings.addSettings().setKey("EnablePreferOffBoard").setValue(value);
    publish(settings);
  };
  const auto ask = [&](Public::SearchType type) {
    publish(search(type));
    clock.pass(50);
    return outcome();
  };
  EXPECT_THAT(ask(Public::SearchType_Poi), ElementsAre("server"));
  prefer("");
  EXPECT_THAT(ask(Public::SearchType_Poi), ElementsAre("device"));
  EXPECT_THAT(ask(Public::SearchType_OneBox), ElementsAre("server"));
  EXPECT_THAT(ask(Public::SearchType_Suggestion), ElementsAre("search 2")) << "it has no address";
  prefer("1");
  EXPECT_THAT(ask(Public::SearchType_Poi), ElementsAre("server"));
}

TEST_F(Choice, OnlyTheTilesThatTheDeviceLacksGoToTheServer) {
  const long long foreign = tileAt(at("x"));
  const GetMapTile tiles{{tileAt(at("B")), foreign}, 0};
  publish(tiles);
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre("tiles", "no tiles 1"));

  Public::ServiceLocatorUpdateRequest locator;
  locator.addServices().setName("vectorMap").setUrl(server.url());
  publish(locator);
  publish(tiles);
  clock.pass(1000);
  await([&] { return answers.size() == 2; });
  EXPECT_THAT(askedOfServer(),
              testing::Each(testing::AnyOf(
                  "/BigTileConfig", testing::EndsWith("/" + std::to_string(foreign >> 24)))));
  EXPECT_GT(server.requests().size(), 1u);
}

TEST_F(Choice, TheDeviceEstimatesForAFailedServerUnlessItNavigates) {
  const auto estimate = [&] {
    publish(GetEta().appendNav(trip({"AB", "BC"})));
    await([&] {
      clock.pass(50);
      return !answers.empty();
    });
    return outcome();
  };
  EXPECT_THAT(estimate(), ElementsAre("eta"));
  loseNetwork();
  const auto stop = [] {
    publish(Public::StopNavigationRequest());
    publish(taken(Public::DataSource_Onboard));  // it was on its way
    publish(RoutesTaken());
  };
  const std::function<void()> ends[] = {stop, startAgain};
  for (const auto& end : ends) {
    publish(request<StartNavigation>("AB", {"B"}));
    clock.pass(50);
    EXPECT_THAT(outcome(), ElementsAre("device route end"));
    publish(taken(Public::DataSource_Onboard));
    publish(DynamicMinimizeDelay());  // which leaves it the device's
    EXPECT_THAT(estimate(), ElementsAre("eta 1"));
    end();
    EXPECT_THAT(estimate(), ElementsAre("eta"));
  }
}

TEST_F(Choice, AnEstimateSparesThePlanThatTheServerHasLeftToTheDevice) {
  nameServer({"Decimated_MultiRouteWithSegment"});
  server.misbehave(Fault::LoginPage);
  publish(plan());
  await([&] { return usage(Public::MISLogType_OnboardRoutePlan) > 0; });
  publish(GetEta().appendNav(trip({"AB", "BC"})));
  awaitReplies(2);
  await([&] {
    clock.pass(50);
    return answers.size() == 2;
  });
  EXPECT_THAT(outcome(), testing::UnorderedElementsAre("device plan", "eta 1"));
  publish(NavigateUsingRoute().setPathId("1"));
  clock.pass(50);
  EXPECT_THAT(outcome(), ElementsAre(testing::StartsWith("device route")));
}

TEST_F(Choice, ARouteWithoutAPlanIsTheServers) {
  nameServer();
  publish(NavigateUsingRoute().setPathId("7"));
  EXPECT_EQ(outcome().at(0), "server route");
}

TEST_F(Choice, ACrashLogWaitsForAStartWithAServerAndIsSentOnce) {
  const std::string log = root.path("CrashLog/crash1.log");
  writeFile(log, "the stack");
  Qz::Misc::CrashLogController().AddToIndexFile("crash1.log");
  Recorder<CrashLogUploadResponse> replies;
  const auto run = [&](size_t repliesSoFar) {
    const auto controller = std::make_shared<Qz::Misc::CrashLogController>();
    controller->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj());
    clock.pass(1000);
    nameServer();  // as a host does, after the start
    await([&] { return replies.seen.size() == repliesSoFar; });
  };
  server.misbehave(Fault::Refuse);
  run(1);
  server.behave();
  run(2);
  run(2);
  ASSERT_EQ(server.requests().size(), 1u);
  EXPECT_THAT(server.requests()[0].body, testing::HasSubstr("the stack"));
  EXPECT_FALSE(std::filesystem::exists(log));
}

}  // namespace
