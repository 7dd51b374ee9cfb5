/*
 * Drives NavAgent through made-up roads and checks what it tells its owner: statuses, prompts,
 * speech, reroute requests and host calls. In the junction tests a Driver moves second by second,
 * Owner::second hands each fix over and returns what came back as a Heard, and driveTo gathers
 * reroutes and speech across those seconds. The town tests leave the same loop to drive() in
 * LongDrive.h, whose judge collects complaints. The last test has no such clockwork: a second
 * thread feeds fixes and questions while the test thread starts, extends and stops routes.
 */
#include <gmock/gmock.h>

#include <thread>

#include "follower/LongDrive.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "region/Town.h"
#include "support/TextClips.h"

// The follower with the real engine.
namespace follower_test {
namespace {

using namespace testing;
using support::Driver;
using support::QuickClock;

// at() takes metres east and metres north. A runs 1000 m east, and the other two leave from its
// end: B turns right to the south, C goes straight on. The route over B is thus 1300 m long, the
// figure from which the distances below are counted.
const Way roadA{at(0, 0), at(500, 0), at(1000, 0)};
const Way roadB{at(1000, 0), at(1000, -300)};
const Way roadC{at(1000, 0), at(1300, 0)};
const MadeRoute overB{{{"Alder Street", {roadA}}, {"Birch Street", {roadB}}}};
// Both routes share their first leg. The 2 is the route's id, by which a test recognises the
// change to it.
const MadeRoute overC{{{"Alder Street", {roadA}}, {"Cedar Street", {roadC}}}, 2};

class TJunction : public Test {
 protected:
  TJunction() {
    owner_.roads = {roadA, roadB, roadC};
    owner_.destination.setName("Home")
        .mutableLocation()
        .setLatitude(roadB[1].latitude)
        .setLongitude(roadB[1].longitude);
  }

  // Runs while owner_ is being initialised, so it may use folder_ and clips_, which are declared
  // before owner_, but none of the members after it.
  std::shared_ptr<Qz::Guidance::AudioManager> makeAudio() {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path("cache"));
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder_.path());
    auto audio = std::make_shared<Qz::Guidance::AudioManager>();
    audio->Init(nullptr);
    audio->SetDistanceUnit(DistanceUnit_0);
    clips_.install(*audio);
    return audio;
  }

  void start(Driver& driver, const std::vector<Internal::Route>& routes = {overB.event()}) {
    owner_.locate(*driver.fix(clock_.nowMs()));
    agent_.StartNewRouteNormal(routes, false, true, true);
  }

  // Drives so far, and gives the last second.
  Heard driveTo(Driver& driver, double metres) {
    Heard heard;
    // The target is checked before each second, so the drive stops at the first fix at or beyond
    // it, and a target already reached gives an empty Heard. Asking for driven() + 1 therefore
    // drives a single second, as long as the vehicle makes at least a metre in it.
    while (driver.driven() < metres && !driver.isOver()) {
      heard = owner_.second(driver);
      reroutes_.insert(reroutes_.end(), heard.reroutes.begin(), heard.reroutes.end());
      // take() empties the recorder, so an entry of said_ is the speech of one second; silent
      // seconds leave no entry.
      if (!played_.seen.empty()) said_.push_back(support::TextClips::said(played_.take()));
    }
    return heard;
  }

  // The order of these members counts: the audio needs the folder and the clips, owner_ needs the
  // audio, and agent_ refers into owner_. Destruction runs the other way, so the owner is gone
  // before its folder.
  QuickClock& clock_ = QuickClock::get();
  const support::TemporaryFolder folder_;
  const support::TextClips clips_{folder_.path()};
  support::Recorder<PlayAudio> played_;
  Owner owner_{std::make_shared<support::QuickEngine>(), makeAudio()};
  NavAgent& agent_ = *owner_.agent;
  std::vector<Heard::Reroute> reroutes_;
  std::vector<std::string> said_;
};

TEST_F(TJunction, PromptsAndArrivalComeAtTheirDistances) {
  Driver driver(overB.way());
  start(driver);
  std::vector<std::tuple<int, VoiceGuidanceType, double>> prompts;
  double arrivingAt = 0;
  while (!driver.isOver()) {
    const Heard heard = driveTo(driver, driver.driven() + 1);
    // Each second must bring exactly one status; the lines below index it without looking again.
    ASSERT_EQ(heard.statuses.size(), 1u);
    const NavigationStatus status = *heard.statuses[0].navigationStatus;
    const RouteProgress progress = status.getRouteProgress();
    EXPECT_EQ(status.getStatus(), NAVIGATION_ROUTE_STATUS_CODE_ON_ROAD);
    EXPECT_NEAR(progress.getMetersToDestination(), 1300 - driver.driven(), 10);
    // The route is timed at 10 m a second: after 400 m, 900 m and 90 s must be left.
    EXPECT_NEAR(progress.getSecondsToDestination(), 130 - driver.driven() / 10, 1);
    EXPECT_EQ(status.getNextTurn().getDisplayStreetName(),
              progress.getNextTurnIndex() == 1 ? "Birch Street" : "Home");
    for (const auto type : heard.prompts)
      prompts.emplace_back(progress.getNextTurnIndex(), type, progress.getMetersToNextManeuver());
    if (agent_.IsArrived() && arrivingAt == 0) arrivingAt = progress.getMetersToDestination();
  }

  // Distances are seen once a second, so a prompt shows at the first fix below its threshold, not
  // on it. For 278 the window is 264 to 278.
  const auto justBelow = [](double metres) { return AllOf(Le(metres), Ge(metres - 14)); };
  EXPECT_THAT(prompts, ElementsAre(FieldsAre(1, VOICE_GUIDANCE_TYPE_INFO, justBelow(1000)),
                                   FieldsAre(1, VOICE_GUIDANCE_TYPE_PREPARE, justBelow(278)),
                                   FieldsAre(1, VOICE_GUIDANCE_TYPE_ACTION, justBelow(102)),
                                   FieldsAre(2, VOICE_GUIDANCE_TYPE_PREPARE, justBelow(301)),
                                   FieldsAre(2, VOICE_GUIDANCE_TYPE_ACTION, justBelow(102))));
  EXPECT_THAT(arrivingAt, justBelow(200));
  // One entry for each of the five prompts above, in the same order; the wording of the first is
  // left open.
  EXPECT_THAT(said_,
              ElementsAre(_, HasSubstr("turn right onto Birch Street"), HasSubstr("turn right"),
                          HasSubstr("destination"), HasSubstr("destination")));
  EXPECT_THAT(reroutes_, IsEmpty());
}

TEST_F(TJunction, StraightOnAsksForOneNewRouteAndFollowsIt) {
  // The route leads over B while the driver goes straight on along C, so he leaves it at 1000 m.
  Driver driver(overC.way());
  start(driver);
  driveTo(driver, 1000);
  EXPECT_THAT(reroutes_, IsEmpty());
  driveTo(driver, 1150);
  ASSERT_EQ(reroutes_.size(), 1u);
  EXPECT_EQ(reroutes_[0].fixes.size(), 3u);
  EXPECT_EQ(reroutes_[0].route.segmentsCount(), 2);
  EXPECT_TRUE(reroutes_[0].dataSource2 && reroutes_[0].complete);
  EXPECT_EQ(said_.back(), "finding another route");

  // The answer to the reroute begins at 1100 m, behind the junction. About 1200 m into the drive,
  // 100 m of its 200 m are left, and the count of reroutes must still be the one from before.
  const MadeRoute rest{{{"Cedar Street", {{at(1100, 0), at(1300, 0)}}}}, 3};
  agent_.StartNewRouteNormal({rest.event()}, false, true, true);
  const auto status = driveTo(driver, 1195).statuses.at(0).navigationStatus;
  EXPECT_NEAR(status->getRouteProgress().getMetersToDestination(), 100, 6);
  EXPECT_EQ(reroutes_.size(), 1u);
}

TEST_F(TJunction, PromptsGoOnWhenTheDriverReturnsBeforeANewRouteCame) {
  // Overshoots the junction by 150 m, turns back and then follows B: 1150 + 150 + 300 = 1600 m. No
  // new route is ever handed in, so the later prompts can come from the old one alone.
  Driver driver({at(0, 0), at(1150, 0), at(1000, 0), at(1000, -300)});
  start(driver);
  driveTo(driver, 1600);
  EXPECT_THAT(said_, Contains("finding another route"));
  EXPECT_THAT(said_.back(), HasSubstr("destination"));
}

TEST_F(TJunction, AnotherRouteOfTheSetIsTakenOverWithoutAReroute) {
  Driver driver(overC.way());
  auto second = overC.event();
  // Edge ids follow from leg and place, so the second legs of both routes would carry the same id
  // for different roads. The 7 keeps them apart.
  second.mutableSegments(1).mutableEdges(0).setEdgeId("7");
  start(driver, {overB.event(), second});
  std::vector<std::string> calls;
  while (!driver.isOver())
    std::ranges::copy(driveTo(driver, driver.driven() + 1).calls, std::back_inserter(calls));
  EXPECT_THAT(calls, Contains("route 2"));
  EXPECT_THAT(reroutes_, IsEmpty());
}

TEST_F(TJunction, TheSimulationDrivesOnceAlsoAfterAQuickRestart) {
  support::publish(DebugSettingsRequest().appendSettings(
      DebugOption().setKey("SimulateNavSpeed").setValue("20 m/s")));
  agent_.SetEnableSimulation(true);
  const MadeRoute south{{{"Birch Street", {{at(1000, 0), at(1000, -150), at(1000, -300)}}}}};
  // The second round stops and restarts the drive only 300 ms after the first start, while that
  // first simulation is still under way.
  for (int i = 0; i < 2; ++i) {
    agent_.StopNavigation();
    agent_.StartNewRouteNormal({south.event()}, false, true, true);
    clock_.pass(300);
  }
  // These fixes run east along road A. The heading of 180 and the distances below show that the
  // simulation counts instead of them: 300 m less 9 s at 20 m/s leaves 120 m.
  Driver ignored(roadA);
  const Heard heard = driveTo(ignored, 100);
  EXPECT_NEAR(agent_.GetDistanceToDestination(), 120, 8);  // of the fix after 9 s
  EXPECT_NEAR(heard.statuses.at(0).vehiclePosition->getHeading(), 180, 1);
  EXPECT_LT(driveTo(ignored, 250).statuses.at(0).vehiclePosition->getSpeed(), 1);
  EXPECT_LT(agent_.GetDistanceToDestination(), 5);
}

TEST_F(TJunction, FourPredictedPositionsFillEachSecond) {
  support::Recorder<VehiclePosition> predicted;
  agent_.SetEnablePredictor(true);
  Driver driver(overB.way(), {.speed = 15});
  start(driver);
  const Location base = driveTo(driver, 300).statuses.at(0).vehiclePosition->getMatchedLocation();
  predicted.take();
  // One millisecond short of the next full second. At 15 m/s, four predictions 200 ms apart lie 3,
  // 6, 9 and 12 m ahead of the last matched place.
  clock_.pass(999);
  std::vector<double> ahead;
  for (const auto& position : predicted.take())
    ahead.push_back(support::stepBetween({base.getLatitude(), base.getLongitude()},
                                         {0, position.getMatchedLocation().getLongitude()})
                        .first);
  EXPECT_THAT(ahead, Pointwise(DoubleNear(1), {3., 6., 9., 12.}));

  clock_.pass(1);  // without a fix the position's time stands, which ends the predictions
  clock_.pass(999);
  EXPECT_THAT(predicted.take(), IsEmpty());
}

TEST_F(TJunction, TheFollowMeMapShowsTheVehicleOnItsRoadUntilItIsHidden) {
  // So many steps that cutting each of them would move the road away.
  Way road;
  for (int i = 0; i <= 100; ++i) road.push_back(at(i * 10, i * 0.9));
  owner_.roads = {road};
  // Drives parallel to the road, 10 m north of it. The road climbs 0.09 m per metre east, so a
  // shown position that fits east * 0.09 within 2 m has been moved onto the road.
  Driver driver({at(0, 10), at(1000, 100)});
  agent_.StartFollowMeMap();
  const NavAgentStatus status = driveTo(driver, 900).statuses.at(0);
  const Location shown = status.vehiclePosition->getMatchedLocation();
  const auto [east, north] =
      support::stepBetween(at(0, 0), {shown.getLatitude(), shown.getLongitude()});
  EXPECT_NEAR(north, east * 0.09, 2);
  EXPECT_FALSE(status.navigationStatus);

  agent_.GoBackground();
  EXPECT_THAT(owner_.second(driver).statuses, IsEmpty());
  agent_.GoForeground();
  EXPECT_THAT(owner_.second(driver).statuses, SizeIs(1));
  agent_.StopFollowMeMap();
  EXPECT_THAT(owner_.second(driver).statuses, IsEmpty());
}

// ---- Long drives

class TownDrive : public TestWithParam<unsigned> {
 protected:
  static constexpr region::Town town{16, 16};

  // Across the town by way of a corner, for the sake of turns.
  Streets::Path path(unsigned number) const {
    // Five variants of the corners. Number 3 goes from node (4, 1) by (14, 10) to (2, 11).
    const uint32_t shift = number % 5;
    auto path = streets_.path(town.node(1 + shift, 1), town.node(14, 7 + shift));
    const auto rest = streets_.path(town.node(14, 7 + shift), town.node(2, 14 - shift));
    auto onward = rest.begin();
    // Cuts out the U-turn at the corner. If the first part ends X to Y to corner and the second
    // begins corner to Y to W, both links between Y and the corner go, and X to Y joins Y to W.
    // The parts have to separate before either is used up.
    for (; path.back()->from == (*onward)->to; ++onward) path.pop_back();
    path.insert(path.end(), onward, rest.end());
    return path;
  }

  support::DriveJudge drive(unsigned number, bool strays) {
    owner_.roads = streets_.roads;
    return follower_test::drive(owner_, streets_, path(number), mannerOf(number),
                                Delivery(number % 3), strays);
  }

  Owner owner_{std::make_shared<support::QuickEngine>()};
  const Streets streets_{town.make()};
};

TEST_P(TownDrive, TheJudgeFindsNoFault) {
  // Adding 7 keeps the manner, which goes by number % 7, but moves the delivery, which goes by
  // number % 3. Parameter 4 drives 4, 11 and 18, with deliveries 1, 2 and 0; the seven parameters
  // together cover each pairing once.
  for (const unsigned number : {GetParam(), GetParam() + 7, GetParam() + 14})
    EXPECT_THAT(drive(number, false).complaints(), IsEmpty()) << number;
}
INSTANTIATE_TEST_SUITE_P(EachManner, TownDrive, Range(0u, 7u));

TEST_F(TownDrive, AWrongTurnIsFollowedByARerouteSoon) {
  std::vector<double> metres;
  for (unsigned number = 0; number < 7; ++number) {
    auto judge = drive(number, true);
    EXPECT_THAT(judge.complaints(), IsEmpty()) << number;
    ASSERT_TRUE(judge.rerouteAfter()) << number;
    metres.push_back(*judge.rerouteAfter());
  }
  // Judged by the median, the fourth of seven, since receivers without heading or speed may notice
  // the wrong turn later. That a reroute comes at all is asked of each drive.
  std::ranges::sort(metres);
  EXPECT_LT(metres[metres.size() / 2], 150);
}

// ---- Threads

TEST(FollowerThreads, RoutesStartGrowAndStopWhileFixesTilesAndQuestionsCome) {
  Owner owner(std::make_shared<NavEngineAdapterImpl>(1, false, ""));
  NavAgent& agent = *owner.agent;
  agent.SetEnablePredictor(true);
  // Declared after owner, so on leaving the test the thread is told to stop and joined before the
  // owner it uses is destroyed.
  const std::jthread host([&](const std::stop_token& stop) {
    Driver driver(overC.way(), {.speed = 1, .noise = 3});
    for (int64_t time = 1000; !stop.stop_requested(); time += 1000) {
      if (driver.isOver()) driver = Driver(overC.way(), {.speed = 1, .noise = 3});
      driver.driveASecond();
      owner.locate(*driver.fix(time));
      RouteSummary summary;
      agent.GetRouteSummary(summary);
      agent.PlayUserVoiceGuidance(false, 0);
      std::this_thread::yield();
    }
  });
  // Waits, with no time limit, until three statuses have come, and meanwhile answers the requests
  // for tiles, which the real engine needs for matching.
  const auto awaitStatus = [&] {
    for (size_t count = 0; count < 3; std::this_thread::yield()) {
      const Heard heard = owner.take();
      count += heard.statuses.size();
      for (const int64_t key : heard.tiles)
        agent.AddTile(key, support::tileOf(key, {roadA, roadB, roadC}), "");
    }
  };
  for (int round = 0; round < 20; ++round) {
    agent.SetEnableSimulation(round % 4 == 3);
    // Both legs are announced but only the first has its shape; AppendEdges brings the second
    // while the fixes keep coming.
    agent.StartNewRouteNormal({overB.event(0, 2, 1)}, false, false, true);
    awaitStatus();
    agent.AppendEdges(overB.edges(1, 1), overB.id, 1, 1);
    awaitStatus();
    if (round % 2 == 1) continue;  // the next route starts over this one, and the last one stays
    agent.StopNavigation();
    // Drops what was reported up to the stop. Whatever comes afterwards must no longer speak of a
    // route.
    owner.take();
    agent.StartFollowMeMap();
    agent.StopFollowMeMap();
    for (const auto& status : owner.take().statuses) EXPECT_FALSE(status.navigationStatus);
  }
}

}  // namespace
}  // namespace follower_test
