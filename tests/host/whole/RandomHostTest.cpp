/*
 * Plays a random host against a faulty server and checks that each request gets its answer and
 * that the map shows the right route. Each sequence takes random steps, settles, then starts a
 * trip under good conditions, which has to work whatever came before. RandomHost makes the
 * requests and keeps the complaints, RouteServer plans the routes, and Screen tells which lines
 * are drawn. Chance comes from the host's generator, so one seed fixes the choices.
 */
#include "host/whole/RouteServer.h"
#include "host/whole/Screen.h"
#include "host/whole/WholeSystem.h"
#include "support/RandomHost.h"

namespace whole_system {
namespace {

// A host that asks, cancels, stops and restarts at random, and a server with which anything may go
// wrong.
class RandomHostTest : public WholeSystem {
 protected:
  RandomHostTest() {
    start(town);
    screen.emplace(folder.path());
    routes.emplace(server, wayOver(throughTown.planned));
    routes->setDetour(wayOver(throughTown.detour));
    server.serve("Traffic_Avoid_Incidents_Reroute",
                 support::HttpReply::plain({{"Traffic_Selected_Reroute", ""}}));
    enter(17 + static_cast<uint32_t>(GTEST_FLAG_GET(random_seed)));
  }

  // A host begins, and counts its requests from 1.
  void enter(uint32_t seed) {
    switchFeaturesOn();
    // Sends each of these actions to the test's server, under a path equal to its name.
    ServiceLocatorUpdateRequest locator;
    for (const char* action :
         {"Decimated_MultiRouteWithSegment", "Chunked_Dynamic_Route", "Chunk_Selection_Route",
          "Chunk_CheckSelected_Deviation", "Traffic_Avoid_Incidents_Reroute", "Get_Extra_Edge"})
      locator.addServices().setName(action).setUrl(server.url("/") + action);
    publish(locator);
    publish(UserProfileUpdateRequest().setUserId("driver"));
    support::Driver driver(wayOver(throughTown.planned));
    locate(driver);
    // A new host replaces the old one, so its count and its expectations start afresh.
    host.emplace(seed, std::vector{tripTo("B"), tripTo("D"), tripTo("DB")});
  }

  void restart() {
    uninit();
    init();
    // Lines of the time before must not outlive the restart.
    EXPECT_THAT(screen->lineEnds(), IsEmpty());
    // The seed is drawn from the old host before it is replaced, so the run still follows from the
    // first seed.
    enter(static_cast<uint32_t>(host->draw(1'000'000)));
  }

  void step() {
    using enum support::Fault;
    constexpr support::Fault faults[] = {Drop,      Cut,   ByteByByte, NotFound,
                                         LoginPage, Empty, ShortBody,  WrongBytes};
    // The server knows a way in three steps out of four.
    routes->setKnowsWay(host->draw(4) > 0);
    if (host->draw(3) == 0) server.misbehave(faults[host->draw(std::size(faults))], "", 1);
    if (host->draw(20) == 0)
      setNetwork(host->draw(2) ? NetworkStatus_Connected : NetworkStatus_Disconnected);
    if (host->draw(50) == 0) restart();
    host->act();
    if (host->draw(5) == 0) wander();
    // In two steps of three, 0, 500 or 1000 ms pass, so requests overlap in varying ways.
    if (host->draw(3) > 0) clock.pass(host->draw(3) * 500);
    if (host->draw(3) == 0) awaitTransfers();
  }

  // Off the route, so that a new one is asked for.
  void wander() {
    support::Driver driver(wayOver({"X", "C"}), {.speed = 15});
    while (!driver.isOver()) {
      driver.driveASecond();
      locate(driver);
      clock.pass(1000);
    }
  }

  // The device takes over from a server that is 15 s late.
  void settle() {
    awaitTransfers();
    EXPECT_TRUE(await([&] { return host->isAnswered(); }, 1000));
    // An answer may set off more transfers, so they are given time to begin and are awaited once
    // more.
    clock.pass(1000);
    awaitTransfers();
  }

  // The map has the line of the driven route and no other, and it leads to the goal.
  void judgeLines() {
    const auto& [routeName, goal] = host->drive();
    // Without a goal that has a location there is no end to compare.
    if (!goal.hasLocation()) return;
    const auto lines = screen->lineEnds();
    ASSERT_THAT(lines, ElementsAre(Key(routeName)));
    const support::Point end = lines.begin()->second;
    if (end.latitude == 0) return;
    const Location place = goal.getLocation();
    // The end may lie up to 20 m from the goal.
    EXPECT_LE(support::metresBetween(end, {place.getLatitude(), place.getLongitude()}), 20);
  }

  std::optional<Screen> screen;
  std::optional<RouteServer> routes;
  std::optional<support::RandomHost> host;
};

TEST_F(RandomHostTest, GetsOneAnswerToEachRequestAndCanStartAfterwards) {
  // This driver never moves: locating him puts the host back at the start of the route, wherever
  // it had wandered.
  support::Driver driver(wayOver(throughTown.planned));
  for (int sequence = 0; sequence < 15; ++sequence) {
    SCOPED_TRACE(sequence);
    locate(driver);
    for (int i = 0; i < 15; ++i) step();
    settle();
    ASSERT_EQ(host->complaints(), "");
    // A fatal failure ends only judgeLines(); the macro makes it end the test too.
    ASSERT_NO_FATAL_FAILURE(judgeLines());

    routes->setKnowsWay(true);
    // Odd sequences start with a network and even ones without, so both kinds of start are
    // covered.
    setNetwork(sequence % 2 ? NetworkStatus_Connected : NetworkStatus_Disconnected);
    Recorder<StartNavigationResponse> starts;
    Recorder<NavigationStatus> statuses;
    locate(driver);
    host->start();
    settle();
    ASSERT_EQ(host->complaints(), "");
    ASSERT_THAT(starts.seen, SizeIs(1));
    ASSERT_NO_FATAL_FAILURE(judgeLines());
    // Drops the statuses so far, so that those checked below belong to the running trip.
    statuses.take();
    locate(driver);
    clock.pass(2000);
    ASSERT_THAT(statuses.seen, Contains(Property(&NavigationStatus::hasRouteProgress, true)));
    EXPECT_EQ(statuses.seen.back().getDestination().getName(), host->drive().goal.getName());
  }
}

}  // namespace
}  // namespace whole_system
