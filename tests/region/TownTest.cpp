/*
 * Checks that traffic can get from any crossing of a generated town to any other, and how
 * shortcuts are built over a small drawn network. The first test walks the made roads breadth
 * first; the second reads its roads from text and compares the shortcut levels and the links up to
 * them with fixed values.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <queue>

#include "region/Drawing.h"
#include "region/Shortcuts.h"
#include "region/Town.h"

namespace {

using namespace region;

TEST(Town, EveryCrossingIsReachedFromEveryOther) {
  for (const Town& town : {Town{6, 6}, Town{23, 17}}) {
    const Region region = town.make();
    // Two searches from one crossing are enough: if (0, 0) reaches every crossing along the roads
    // and also against them, any crossing gets to any other by way of (0, 0).
    for (const bool backward : {false, true}) {
      std::vector<std::vector<uint32_t>> next(region.nodes.size());
      for (const Road& road : region.roads) {
        if (backward ? road.backward : road.forward) next[road.from].push_back(road.to);
        if (backward ? road.forward : road.backward) next[road.to].push_back(road.from);
      }
      std::vector<bool> isReached(region.nodes.size());
      std::queue<uint32_t> left({town.node(0, 0)});
      while (!left.empty()) {
        const uint32_t node = left.front();
        left.pop();
        // A node can be queued by several neighbours before its turn comes; skipping the repeats
        // also ends the search on loops.
        if (isReached[node]) continue;
        isReached[node] = true;
        for (const uint32_t other : next[node]) left.push(other);
      }
      for (uint32_t node = 0; node < town.columns * town.rows; ++node)
        EXPECT_TRUE(isReached[node]) << node;
    }
  }
}

TEST(Shortcuts, LeadOverRoadsThatNoBetterRoadJoins) {
  Region region;
  ASSERT_EQ(readDrawing(R"(
      A---B---C---D---E
          |   |   |
          F   G   H

      road DCBA arterial
      road DE arterial
      road DH arterial oneway)",
                        region),
            "");
  const Shortcuts shortcuts(region);
  for (const uint32_t level : {2u, 3u}) {
    std::vector<size_t> lengths;
    for (const Shortcut& shortcut : shortcuts.level(level))
      lengths.push_back(shortcut.roads.size());
    // D-C-B-A is one shortcut of three roads, as the roads to F and G that join it on the way are
    // not arterial. D-E and D-H give one road each.
    EXPECT_THAT(lengths, testing::UnorderedElementsAre(3, 1, 1));
  }
  EXPECT_TRUE(shortcuts.level(4).empty());

  const auto up = [&](char from, char to) {
    return shortcuts.upLinks(1)[*region.findRoad(from, to)];
  };
  // The link of a level 1 road holds an index into the shortcuts of level 2.
  const Shortcut& chain = shortcuts.level(2)[up('D', 'C').shortcut];
  ASSERT_EQ(chain.parts.size(), 3u);
  // The chain can only be entered or left at its ends.
  const bool isFromD = chain.nodes[0] == region.letters['D'];
  EXPECT_EQ(up('D', 'C').status(), isFromD ? 2 : 3);
  EXPECT_EQ(up('C', 'B').status(), 0);
  EXPECT_EQ(up('B', 'A').status(), isFromD ? 4 : 1);
  EXPECT_EQ(up('D', 'E').status(), 6);
  EXPECT_EQ(up('B', 'F').status(), 0);
}

}  // namespace
