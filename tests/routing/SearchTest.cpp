/*
 * Tests three building blocks of the route search without a map: the states that follow turn
 * restrictions, the cache of road records and the queue of open vertices. The expected values fix
 * the order of ties, the limits and what is given up first, on which the result of a search can
 * depend.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "routing/network/RouteAttrsCache.h"
#include "routing/search/OpenSet.h"
#include "routing/search/RestrictionStates.h"

namespace {

using namespace micro;
using Qz::MapDb::MakeRestriction;
using States = std::vector<uint64_t>;

// Restrictions with the keys 1, 2, ... and these positions; a blank leaves a key out, and 4 is the
// last position while the restriction only costs.
std::vector<Qz::MapDb::Restriction> words(const std::string& positions) {
  std::vector<Qz::MapDb::Restriction> all;
  for (uint32_t i = 0; i < positions.size(); ++i)
    if (positions[i] == '4')
      all.push_back(MakeRestriction(3, i + 1, 5, true));
    else if (positions[i] != ' ')
      all.push_back(MakeRestriction(positions[i] - '0', i + 1, 1, false));
  return all;
}

TEST(RestrictionStates, FollowEachRestrictionOnItsOwn) {
  const std::string forty(40, '2');
  // In the first case keys 1 and 3 have their bits set in 0b101. The entered edge has keys 2, 3
  // and 4, which take bits 0, 1 and 2: key 2 stays 0, key 3 brings its 1 along and key 4 starts
  // with 1, which makes 0b110.
  const struct {
    const char* name;
    Step step;
    uint64_t state;
    std::string left, entered;
    States expected;
  } cases[] = {
      {"bits follow their restriction", Step::Forward, 0b101, "121", " 221", {0b110}},
      {"completed", Step::Forward, 0b10, "22", " 3", {}},
      {"completed while it only costs", Step::Forward, 0b10, "22", " 4", {0}},
      {"begun backward while it only costs", Step::Backward, 0, "4", "1", {1}},
      {"joined in the middle", Step::Forward, 0b01, "22", " 3", {0}},
      {"first edge without position", Step::Forward, 0, "0", "3", {}},
      {"the same backward", Step::Backward, 0, "3", "0", {}},
      {"no position, no bit", Step::Forward, 0, "", "01", {1}},
      {"two forks", Step::Backward, 0, "", "212", {0b010, 0b011, 0b110, 0b111}},
      {"a fork that came otherwise", Step::Backward, 1, "2", "", {}},
      {"back to the first edge", Step::Backward, 0, "2", "1", {}},
      {"up with the way begun", Step::Up, 1, "1", "1", {1}},
      {"the 41st is remembered", Step::Forward, 0, "", forty + "1", {uint64_t{1} << 40}},
      {"the 41st forbids", Step::Forward, uint64_t{1} << 40, forty + "1", forty + "3", {}},
      {"more than a state holds", Step::Forward, 0, "", std::string(65, '2'), {}},
  };
  // Shared by the cases on purpose: a call has to replace what the one before left.
  States states;
  for (const auto& c : cases) {
    GenerateNodes(c.step, c.state, words(c.left), words(c.entered), states);
    EXPECT_EQ(states, c.expected) << c.name;
  }
  // Two positions in the middle give four states above, so forty would give 2 to the power of 40.
  // The number is cut at 64.
  GenerateNodes(Step::Backward, 0, {}, words(forty), states);
  EXPECT_EQ(states.size(), 64u);
}

TEST(RouteAttrsCache, GivesUpTheLeastRecentlyUsedRecord) {
  RouteAttrsCache cache;
  const auto id = [](uint32_t i) { return FeatureId{static_cast<uint16_t>(i % 2), i / 2 * 64}; };
  const RouteAttrsItem* const first = &cache.insert(id(0));
  // Two records more than fit are inserted in all. The regular lookups keep record 0 recent, so 1
  // and 2 are the ones that go.
  for (uint32_t i = 1; i < RouteAttrsCache::capacity + 2; ++i) {
    cache.insert(id(i));
    if (i % 1000 == 0) cache.find(id(0));
  }
  EXPECT_EQ(cache.find(id(0)), first);
  for (uint32_t i = 1; i < RouteAttrsCache::capacity + 2; ++i)
    ASSERT_EQ(cache.find(id(i)) != nullptr, i > 2) << i;
  cache.clear();
  EXPECT_FALSE(cache.find(id(0)));
}

TEST(OpenSet, PopsByKeyAndPrefersTheRightChildAmongEqualOnes) {
  OpenSet open;
  for (int32_t vertex = 0; vertex < 4; ++vertex) open.put(vertex, 7);
  std::vector<int32_t> order;
  while (!open.empty()) order.push_back(open.pop());
  EXPECT_THAT(order, testing::ElementsAre(0, 2, 1, 3));

  std::mt19937 random(3);
  std::vector<int32_t> keys(200, 1000);
  for (int i = 0; i < 1000; ++i) {
    const auto vertex = static_cast<int32_t>(random() % keys.size());
    // A vertex put again moves to its new key, which is never higher than the old one.
    open.put(vertex, keys[vertex] -= static_cast<int32_t>(random() % 400));
  }
  for (order.clear(); !open.empty();) order.push_back(keys[open.pop()]);
  // Vertices that were never drawn still have 1000 and never entered the set. Erasing shifts the
  // indices, so the keys of the popped vertices are read before.
  std::erase(keys, 1000);
  std::ranges::sort(keys);
  EXPECT_EQ(order, keys);
}

}  // namespace
