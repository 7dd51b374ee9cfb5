/*
 * Times one engine cycle, a fix set and then processed, for a vehicle that drives east on a route
 * or beside it. drive() gives a user object its tiles and route, attaches it to the engine, calls
 * IniNav() and then feeds one fix a second. After the loop it checks that the engine matched the
 * road that was meant, since a wrong match would time other work.
 */
#include <benchmark/benchmark.h>

#include "positioning/engine/TxNavEngine.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/support/RoadMap.h"

// One whole cycle of the engine amid nine tiles with 5,000 streets, on a route of 1,000 km. The
// reference has a route of 10 km: the length must not matter.

namespace {

using namespace CPNL;
using namespace CPNL::Test;

constexpr int64_t million = 1000000;

struct Passenger : TxNavEngineUser {
  Passenger() : TxNavEngineUser(SOLUTION_SDK) {}
  void GotNotification() override {}
};

// Streets every 65 m, cut at each crossing.
std::unique_ptr<TxTile> makeTile(int column, int row) {
  constexpr int streets = 17;
  constexpr double block = 65;
  const Place corner = {column * streets * block, row * streets * block};
  std::vector<std::unique_ptr<TxEdge>> edges;
  for (int x = 0; x < streets; ++x)
    for (int y = 0; y < streets; ++y) {
      const Place at = {corner.east + x * block, corner.north + y * block};
      // Taken before the two pushes, so ids equal positions: even for the street to the east, odd
      // for the one to the north. A tile gets 17 * 17 * 2 = 578 edges, nine tiles 5202.
      const int id = static_cast<int>(edges.size());
      edges.push_back(road(id, {at, {at.east + block, at.north}}));
      edges.push_back(road(id + 1, {at, {at.east, at.north + block}}));
    }
  // Distinct for each tile while rows stay far below a million: column 1 and row -1 give 999999.
  return tileOf(column * million + row, std::move(edges), 0);
}

// Along the street through the origin, which lies in its middle.
void makeRoute(TxRouteManager& manager, int kilometres) {
  int id = 0;
  std::vector<TxSegment> segments;
  // kilometres must be even, as both halves are rounded towards zero: 3 would give only the
  // segments -1 and 0.
  for (int segment = -kilometres / 2; segment < kilometres / 2; ++segment) {
    std::vector<std::unique_ptr<TxEdge>> edges;
    for (int i = 0; i < 10; ++i, ++id) {
      const double west = segment * 1000.0 + i * 100;
      edges.push_back(road(id, {{west, 0}, {west + 100, 0}}));
    }
    segments.push_back(segmentOf(std::move(edges)));
  }
  setRoute(manager, 1, std::move(segments));
}

void drive(benchmark::State& state, int kilometres, double besideRoute) {
  Passenger passenger;
  for (int column = -1; column <= 1; ++column)
    for (int row = -1; row <= 1; ++row) passenger.AddMmTile(makeTile(column, row));
  makeRoute(passenger.GetRouteManager(), kilometres);
  TxNavEngine engine({.m_bGPSfilter = false});
  engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);
  passenger.IniNav(nullptr);

  int second = 1;
  for (auto _ : state) {
    // Moves 10 m a second and jumps back to 0 after 590, while the time keeps rising, so the
    // vehicle stays in the middle column of tiles.
    engine.SetFix(fixAt({second % 60 * 10.0, besideRoute}, 90, 10, second));
    engine.OneProc();
    ++second;
  }
  const bool onRoute = passenger.GetIndicator().m_NavStatus & NAV_STATUS_ROUTE;
  // At 650 m the vehicle is on the tenth street north of the route, so the route's flag has to be
  // clear.
  if (onRoute != (besideRoute == 0)) state.SkipWithError("matched with the wrong road");
  engine.SetUser(nullptr, 0);
}

void onRoute(benchmark::State& state, int kilometres) { drive(state, kilometres, 0); }
void offRoute(benchmark::State& state, int kilometres) { drive(state, kilometres, 650); }

BENCHMARK_CAPTURE(onRoute, long, 1000)->Name("cycle on a long route/ours");
BENCHMARK_CAPTURE(onRoute, short, 10)->Name("cycle on a long route/reference");
BENCHMARK_CAPTURE(offRoute, long, 1000)->Name("cycle off a long route/ours");
BENCHMARK_CAPTURE(offRoute, short, 10)->Name("cycle off a long route/reference");

}  // namespace
