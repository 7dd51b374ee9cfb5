/*
 * Opens a generated town as a map and checks that the routing helpers read back what the town was
 * made from. The fixture keeps the opened map, the source region and the reader together, so each
 * test can compare a decoded road with the region::Road of the same index. The tests cover single
 * roads and their neighbours, shortcuts built over several roads, and searches by place.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "region/Town.h"
#include "support/OpenRegion.h"

namespace {

using namespace Qz::MapDb;

// The roads of a made town, read as a route search reads them.
class RegionRoutesTest : public testing::Test {
 protected:
  FeatureId id(const std::string& type, uint32_t item) const { return open_.id(type, item); }

  // The edges that leave the node at one end of a road, which is among them.
  uint32_t edgesAround(const FeatureId& road, bool toEnd) const {
    // Steps from edge to edge until it is back at the road. At a crossing of four the first call
    // finds the second road, and three more steps count 2, 3 and 4, the last reaching the road
    // itself. A road with no neighbour there gives 1. The limit of 20 ends a chain that never
    // closes.
    DirectedEdgeId edge;
    if (!RouteAttrAccess::GetConnectedDirEdge(road, edge, toEnd, reader_)) return 1;
    uint32_t count = 1;
    // Its direction says how it comes to the node.
    while (edge.id != road && count < 20 &&
           RouteAttrAccess::GetConnectedDirEdge(edge.id, edge, edge.direction != 0, reader_))
      ++count;
    return count;
  }

  // Must stay the first member: the two below are initialised from it, and members are set up in
  // the order of declaration.
  const OpenRegion open_{region::Town{12, 12}.make(), region::Options{.shortcuts = true}};
  const region::MadeRegion& map_ = open_.map;
  OrvikReader* const reader_ = open_.reader;
};

TEST_F(RegionRoutesTest, RoadsLeadToEachOther) {
  const region::Region& region = map_.region();
  // How many roads meet at each node, counted from the source and compared with the walk in
  // edgesAround.
  std::vector<uint32_t> degrees(region.nodes.size());
  for (const region::Road& road : region.roads) {
    ++degrees[road.from];
    ++degrees[road.to];
  }
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    SCOPED_TRACE(i);
    const region::Road& road = region.roads[i];
    const FeatureId own = id("RF", i);
    EXPECT_EQ(RouteAttrAccess::GetLength(own, reader_), region.length(road));
    // Priorities start at 0 and function classes at 1.
    EXPECT_EQ(RouteAttrAccess::GetPriority(own, reader_), road.functionClass - 1);
    EXPECT_EQ(RouteAttrAccess::IsTrafficDirectionFlowOpen(own, false, reader_), road.backward);
    EXPECT_EQ(edgesAround(own, false), degrees[road.from]);
    EXPECT_EQ(edgesAround(own, true), degrees[road.to]);
    BinPoint end;
    ASSERT_TRUE(RouteAttrAccess::GetEndPoint(own, true, end, reader_));
    EXPECT_EQ(end, BinPoint(region.nodes[road.to].x, region.nodes[road.to].y));
  }
  // An empty id or a missing reader must give null, not a failure.
  EXPECT_EQ(RouteAttrAccess::GetRouteAttrs({}, reader_), nullptr);
  EXPECT_EQ(RouteAttrAccess::GetRouteAttrs(id("RF", 0), nullptr), nullptr);
}

TEST_F(RegionRoutesTest, ShortcutsAreAsLongAsTheirRoads) {
  const FeatType type("SC_2");
  // Without this a town that has no shortcuts would pass, as the loop would not run.
  ASSERT_GT(map_.count("SC_2"), 0u);
  for (uint32_t i = 0; i < map_.count("SC_2"); ++i) {
    SCOPED_TRACE(i);
    const FeatureId own = id("SC_2", i);
    EXPECT_TRUE(OrvikHelperEx::IsShortcut(own, reader_));
    EXPECT_EQ(RouteAttrAccess::GetShortcutLevel(own, reader_), 1);
    auto* const expansion = OrvikHelperEx::GetAttr<AttrScExpand>(own, type, "ScExpand", reader_);
    ASSERT_TRUE(expansion);
    const DirectedEdgeId* edges;
    const uint32_t count = expansion->GetExpandShortcuts(&edges);
    // Stops here on an empty list, since edges[0] and edges[count - 1] are used below and count -
    // 1 would wrap around.
    ASSERT_GT(count, 0u);
    uint32_t length = 0;
    for (uint32_t road = 0; road < count; ++road)
      length += RouteAttrAccess::GetLength(edges[road].id, reader_);
    EXPECT_EQ(RouteAttrAccess::GetLength(own, reader_), length);

    DirectedEdgeId link;
    // The link down from a shortcut is the first road it stands for, in the direction of travel.
    ASSERT_TRUE(RouteAttrAccess::GetDownLink(own, link, reader_));
    EXPECT_EQ(link, edges[0]);
    // Its last road leads up to it.
    const DirectedEdgeId last = edges[count - 1];
    // The side to ask at follows the direction in which the shortcut uses its last road.
    ASSERT_TRUE(RouteAttrAccess::GetUpLink(last.id, link, last.direction != 0, reader_));
    EXPECT_EQ(link, (DirectedEdgeId{own, 1}));
  }
}

TEST_F(RegionRoutesTest, RoadsAreFoundAroundAPlace) {
  const region::Region& region = map_.region();
  const region::Road& road = region.roads[0];
  const region::Point& node = region.nodes[road.from];
  std::vector<FeatureId> found;
  OrvikHelperEx::QueryBaseEdges({node.x, node.y}, 50, found, reader_);
  // The search starts at the node where road 0 begins, so that road has to be among the results;
  // the bound below shows that the radius keeps the rest of the town out.
  EXPECT_NE(std::find(found.begin(), found.end(), id("RF", 0)), found.end());
  EXPECT_LT(found.size(), 9u);

  std::vector<BinPoint> forward, backward;
  const FeatType type("RF");
  const int32_t count =
      OrvikHelperEx::GetDirectedEdgeShapePoints({id("RF", 0), 1}, forward, type, reader_);
  EXPECT_EQ(count, static_cast<int32_t>(region.shape(road).size()));
  OrvikHelperEx::GetDirectedEdgeShapePoints({id("RF", 0), 0}, backward, type, reader_);
  // Direction 0 gives the same points from the far end, so one list is turned round before they
  // are compared.
  std::reverse(backward.begin(), backward.end());
  EXPECT_EQ(forward, backward);
}

}  // namespace
