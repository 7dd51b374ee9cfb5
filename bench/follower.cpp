#include <benchmark/benchmark.h>
#include <malloc.h>

#include "follower/Owner.h"

// The route follower with the real engine, on the quick clock.
namespace {

using namespace follower_test;
using support::Driver;

// A staircase to the north-east, with legs of ten edges of 100 m, and five pieces in each edge.
MadeRoute stairs(int legs, Point from = at(0, 0)) {
  MadeRoute route;
  for (int leg = 0; leg < legs; ++leg) {
    std::vector<Way>& edges = route.legs.emplace_back().edges;
    while (edges.size() < 10) {
      Way& edge = edges.emplace_back(1, from);
      while (edge.size() < 6)
        edge.push_back(from = support::moved(from, leg % 2 ? 0 : 20, leg % 2 ? 20 : 0));
    }
  }
  return route;
}

// From the fix to the status, the engine's cycle included.
void cycle(benchmark::State& state, int kilometres) {
  Owner owner(std::make_shared<support::QuickEngine>());
  const Way way = stairs(9).way();
  Driver driver(way, {.noise = 3});
  owner.second(driver);
  owner.agent->StartNewRouteNormal({stairs(kilometres).event()}, false, true, true);
  owner.second(driver);
  for (auto _ : state) {
    // Again on the same route: the heap would pay for freeing an old one during the next cycles.
    if (driver.isOver()) {
      owner.second(std::nullopt);  // or the filter would smooth the way back
      driver = Driver(way, {.noise = 3});
    }
    const Heard heard = owner.second(driver);
    if (heard.statuses.size() != 1 || !heard.reroutes.empty()) state.SkipWithError("off the route");
  }
}
BENCHMARK_CAPTURE(cycle, ours, 1000)->Name("a cycle on 1,000 km, against 10 km/ours");
BENCHMARK_CAPTURE(cycle, reference, 10)->Name("a cycle on 1,000 km, against 10 km/reference");

// Each also frees the route before.
void takeIn(benchmark::State& state) {
  Owner owner(std::make_shared<support::QuickEngine>());
  const Internal::Route route = stairs(500).event();
  for (auto _ : state) {
    owner.agent->StartNewRouteNormal({route}, false, false, true);
    owner.take();
  }
}
void copyEvent(benchmark::State& state) {
  const Internal::Route route = stairs(500).event();
  for (auto _ : state) Internal::Route().copyFrom(route);
}
BENCHMARK(takeIn)->Name("taking in 5,000 edges, against copying the event/ours");
BENCHMARK(copyEvent)->Name("taking in 5,000 edges, against copying the event/reference");

// Leaves each route of 10 km after 6 km, and gets a new one. Gives the heap's bytes in use.
double bytesAfterDriving(int hours) {
  Owner owner(std::make_shared<support::QuickEngine>());
  Point from = at(0, 0);
  for (int second = 0; second < hours * 3600;) {
    const MadeRoute route = stairs(10, from);
    Way way = stairs(6, from).way();
    way.push_back(support::moved(way.back(), 0, 500));
    owner.roads = {route.way(), {way.end() - 2, way.end()}};
    owner.agent->StartNewRouteNormal({route.event()}, false, true, true);
    Driver driver(way, {.noise = 3});
    for (++second; owner.second(driver).reroutes.empty(); ++second)
      if (driver.isOver()) return 0;
    from = support::moved(way.back(), 0, driver.driven() - support::lengthOf(way));
    owner.forgetEmptyTiles();
  }
  const auto heap = mallinfo2();
  return static_cast<double>(heap.uordblks + heap.hblkhd);
}

// Bytes take the place of nanoseconds.
void memory(benchmark::State& state, int hours) {
  for (auto _ : state) {
    const double bytes = bytesAfterDriving(hours);
    if (bytes == 0) state.SkipWithError("no reroute");
    state.SetIterationTime(bytes * 1e-9);
  }
}
BENCHMARK_CAPTURE(memory, reference, 1)
    ->Name("bytes after 24 hours, against the first/reference")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(memory, ours, 24)
    ->Name("bytes after 24 hours, against the first/ours")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace
