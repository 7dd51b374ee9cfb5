#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "region/Town.h"
#include "routing/RoutedRegion.h"

namespace {

using namespace micro;

constexpr region::Town town{36, 36};

struct Setting {
  const char* name;
  bool shortcuts;
  int promoteAt;
  int style;
  double medianExcess, worstExcess;  // over the shortest way
};

const Setting settings[] = {
    {"ShortestOnAllRoads", true, 60000, 2, 0.003, 0.01},
    {"ShortestOverShortcuts", true, 50, 2, 0.01, 0.5},
    {"ShortestWithoutShortcuts", false, 50, 2, 0.01, 0.5},
    {"FastestOnEveryLevel", true, 4, 1, 1, 20},
};

class TownRoutes : public testing::TestWithParam<size_t> {};

TEST_P(TownRoutes, StandThePlainSearch) {
  const Setting& setting = settings[GetParam()];
  RoutedRegion map(town.make(), {.shortcuts = setting.shortcuts});
  map.promoteAt(setting.promoteAt);
  map.service.SetRouteStyle(setting.style);
  const std::vector<region::Road>& roads = map.map.region().roads;
  std::mt19937 random(7);
  std::vector<double> excesses;
  for (int pair = 0; pair < 40; ++pair) {
    const uint32_t a = random() % roads.size(), b = random() % roads.size();
    SCOPED_TRACE(testing::Message() << "from road " << a << " to " << b);
    map.service.SetMaxAlternativeRouteCount(pair % 2 * 2);
    if (map.calculate(map.between(roads[a].from, roads[a].to),
                      map.between(roads[b].from, roads[b].to)) != 0) {
      EXPECT_FALSE(map.plain.shortest({a, 1}, {b, 1}));
      continue;
    }
    for (const RouteStruct& route : map.routes())
      ASSERT_EQ(map.plain.faults(route.route.legs[0], route.odPoints[0]), "");
    const RouteStruct& best = map.routes()[0];
    const auto [from, to] = map.plain.endsOf(best.route.legs[0], best.odPoints[0]);
    if (const auto shortest = map.plain.shortest(from, to))
      excesses.push_back(best.route.legs[0].length / *shortest - 1);
  }
  ASSERT_GE(excesses.size(), 35u);
  std::ranges::sort(excesses);
  EXPECT_LE(excesses[excesses.size() / 2], setting.medianExcess);
  EXPECT_LE(excesses.back(), setting.worstExcess);
}

INSTANTIATE_TEST_SUITE_P(, TownRoutes, testing::Range<size_t>(0, std::size(settings)),
                         [](const auto& row) { return settings[row.param].name; });

// Its way over a shortcut goes on to the next crossing, turns round there and comes back.
TEST(ATownRoute, DoesNotPassItsTurn) {
  constexpr region::Town small{8, 8};
  RoutedRegion map(small.make(), {.shortcuts = true});
  map.promoteAt(1);
  ASSERT_EQ(map.calculate(map.between(small.node(4, 2), small.node(5, 2)),
                          map.between(small.node(5, 4), small.node(6, 4))),
            RouteResult::found);
  EXPECT_NEAR(map.routes()[0].route.legs[0].length, 400, 2);
}

TEST(Abort, EndsCalculationsFromAnotherThreadUntilClear) {
  RoutedRegion map(town.make());
  const Location from = map.between(0, 1), to = map.between(town.node(30, 35), town.node(31, 35));
  ASSERT_EQ(map.calculate(from, to), RouteResult::found);

  std::thread aborter([&] { map.service.Abort(); });
  while (map.calculate(from, to) == RouteResult::found)
    ASSERT_EQ(map.plain.faults(map.routes()[0].route.legs[0], map.routes()[0].odPoints[0]), "");
  aborter.join();
  EXPECT_EQ(map.calculate(from, to), RouteResult::noRoute);

  map.service.Clear();
  EXPECT_EQ(map.calculate(from, to), RouteResult::found);
}

}  // namespace
