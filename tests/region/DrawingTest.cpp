/*
 * Reads maps drawn in text and checks the region that results, the messages for faulty drawings,
 * and the links between road ends that Network derives. One drawing serves both the reading test
 * and the network test, so a change to its lines alters the counts in the first and the rings in
 * the second.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "region/Drawing.h"
#include "region/Network.h"

namespace {

using namespace region;

const char* const drawnTown = R"(
    A---B---C
    |   |    \
    D---#---E +
        |     |
        F-----+   x

    scale 100
    origin 10 20
    city "SPRINGTOWN" at=B
    road DE "ELM ST" number="I 80" arterial oneway left=1-9 right=2-10 level=0,1 tmc=112+00007,112+00008
    road CBA "OAK ST" left=1-19
    turn CBF
    place x "CORNER CAFE" category=7,300 phone=4085551234
    area ABFD "PARK" code=7120
    house x "OAK ST" number=5
    line ABC "RAILWAY" theme=42
    label x "SPRINGTOWN" directions=90,180
    label AB "OAK ST"
    label DE "ELM ST" curved
    state ACF "OHIO"
    province "EAST"
)";

TEST(Drawing, LinesAreRoads) {
  Region region;
  ASSERT_EQ(readDrawing(drawnTown, region), "");
  // The six capitals and x are nodes. The # is a crossing without a junction, so DE and BF pass
  // through it as single roads, and each + is only a bend. That leaves AB, BC, AD, DE, BF and CF.
  ASSERT_EQ(region.nodes.size(), 7u);
  ASSERT_EQ(region.roads.size(), 6u);

  const Point a = region.nodes[region.letters['A']], c = region.nodes[region.letters['C']];
  EXPECT_NEAR(distance(a, c), 800, 1);
  EXPECT_EQ(bearing(a, c), 90u);

  const Road& bent = region.roads[*region.findRoad('C', 'F')];
  EXPECT_EQ(bent.bends.size(), 2u);
  EXPECT_EQ(bearing(c, bent.bends[0]), 135u);

  const Road& elm = region.roads[*region.findRoad('D', 'E')];
  EXPECT_EQ(elm.functionClass, 3);
  EXPECT_FALSE(elm.backward);
  EXPECT_EQ(elm.toLevel, 1);
  EXPECT_EQ(elm.right.last, 10u);
  EXPECT_EQ(region.streets[elm.names[0]].name, "ELM ST");

  // The roads run as the table lists their nodes, and share the numbers.
  const Road& first = region.roads[*region.findRoad('B', 'C')];
  const Road& second = region.roads[*region.findRoad('A', 'B')];
  EXPECT_EQ(first.from, region.letters['C']);
  EXPECT_EQ(first.left.last, 9u);
  // Both roads are four columns long, so the odd numbers 1 to 19 split evenly into 1-9 and 11-19.
  EXPECT_EQ(second.left.first, 11u);
  EXPECT_EQ(second.left.last, 19u);

  ASSERT_EQ(region.turns.size(), 1u);
  EXPECT_THAT(region.turns[0].forward, testing::ElementsAre(true, true));
  EXPECT_THAT(region.places.at(0).categories, testing::ElementsAre(7, 300));
  EXPECT_EQ(region.admins.at(0).centre, region.nodes[region.letters['B']]);

  EXPECT_THAT(elm.trafficCodes[0], testing::ElementsAre("112+00007", "112+00008"));
  EXPECT_EQ(region.streets[region.houses.at(0).street].name, "OAK ST");
  EXPECT_EQ(region.lines.at(0).points.size(), 3u);
  EXPECT_EQ(region.lines[0].themeCode, 42);
  EXPECT_THAT(region.labels.at(0).directions, testing::ElementsAre(90, 180));
  EXPECT_EQ(region.lineLabels.at(0).text, "OAK ST");
  EXPECT_EQ(region.curvedLabels.at(0).line.back(), region.nodes[region.letters['E']]);
  EXPECT_EQ(region.states.at(0).name, "OHIO");
  EXPECT_EQ(region.province, "EAST");
}

TEST(Drawing, FaultsAreNamed) {
  // Lines, rows and columns count from one, and blank lines count too. A road needs a direct line
  // between neighbouring letters, so AC fails although B joins them.
  const std::pair<const char*, const char*> cases[] = {
      {"A--B\nA--C", "there are two nodes A"},
      {"A-- B", "the line from A is lost at row 1, column 4"},
      {"A--B\nroad AC", "line 2: there is no node C"},
      {"A--B--C\nroad AC", "line 2: there is no line from A to C"},
      {"A--B\n\nroad AB steep", "line 3: not understood: steep"},
      {"A--B\nriver AB", "line 2: unknown word river"}};
  for (const auto& [text, fault] : cases) {
    Region region;
    EXPECT_EQ(readDrawing(text, region), fault);
  }
}

TEST(Network, TheEndsAtEachNodeFormOneRing) {
  Region region;
  ASSERT_EQ(readDrawing(drawnTown, region), "");
  const Network network(edgesOf(region), region.nodes.size());
  for (uint32_t road = 0; road < region.roads.size(); ++road)
    for (const bool isLast : {false, true}) {
      const Road& r = region.roads[road];
      const uint32_t node = isLast ? r.to : r.from;
      size_t degree = 0;
      // A road that starts and ends here counts twice, once for each end.
      for (const Road& other : region.roads) degree += (other.from == node) + (other.to == node);
      if (degree == 1) {
        EXPECT_FALSE(network.ends[road][isLast].isConnected);
        continue;
      }
      uint32_t at = road;
      bool end = isLast;
      for (size_t i = 0; i < degree; ++i) {
        const Network::End next = network.ends[at][end];
        ASSERT_TRUE(next.isConnected);
        at = next.next;
        end = next.arrivesForward;
        EXPECT_EQ(end ? region.roads[at].to : region.roads[at].from, node);
        // The walk must be back at its start after exactly as many steps as the node has ends, and
        // not before. At B, with three roads, steps one and two reach the others and step three
        // returns, so no end is skipped or left in a ring of its own.
        EXPECT_EQ(at == road && end == isLast, i + 1 == degree);
      }
    }
}

}  // namespace
