/*
 * Checks the spatial and positional lookup over a route's edges against a plain search through all
 * of them. The index comes from the manager once the route is set, and its answers are compared by
 * edge id, order included.
 */
#include <gtest/gtest.h>

#include "positioning/route/RouteEdgeIndex.h"
#include "positioning/support/RoadMap.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// A straight road of 100 edges of 100 m in four segments; every tenth edge has an alert point.
TEST(RouteEdgeIndex, FindsWhatASearchOfAllEdgesFinds) {
  TxRouteManager manager;
  std::vector<TxSegment> segments;
  for (int segment = 0; segment < 4; ++segment) {
    std::vector<std::unique_ptr<TxEdge>> edges;
    for (int i = 0; i < 25; ++i) {
      const int id = segment * 25 + i;
      edges.push_back(road(id, {{id * 100.0, 0}, {id * 100.0 + 100, 0}}));
      if (id % 10 == 0) edges.back()->m_vHazardSpots.resize(1);
    }
    segments.push_back(segmentOf(std::move(edges)));
  }
  setRoute(manager, 1, std::move(segments));
  const RouteEdgeIndex& index = manager.GetEdgeIndex();

  const auto ids = [](const std::vector<const RouteEdgeIndex::Entry*>& entries) {
    std::vector<int> result;
    for (const auto* entry : entries) result.push_back(entry->m_pEdge->m_nEdgeID);
    return result;
  };
  // The places lie just before the start, inside an edge, near joints where two boxes are within
  // the margin, and far beyond the end, where the result is empty.
  for (const double east : {-10.0, 3150.0, 3205.0, 6400.0, 9990.0, 20000.0}) {
    const TxVehicleLocation fix = fixAt({east, 5}, 90, 10, 1);
    std::vector<int> expected;
    for (const auto& [id, edge] : manager.GetEdges())
      if (edge->BoundingBoxCheck(static_cast<int>(fix.m_nLon), static_cast<int>(fix.m_nLat), 20))
        expected.push_back(id);
    EXPECT_EQ(ids(index.FindAround(fix, 20)), expected) << east;
  }
  // Segment 2, edge 20 is edge 2 * 25 + 20 = 70. Its own spot still counts as ahead, and later
  // segments are searched too.
  EXPECT_EQ(ids(index.FindSpotsAhead({0, 2, 20})), (std::vector{70, 80, 90}));
  ASSERT_NE(index.Find({0, 1, 0}), nullptr);
  EXPECT_NEAR(index.Find({0, 1, 0})->m_dStart * metresPerUnit, 2500, 25);
  EXPECT_EQ(index.Find(*manager.GetEdge(30)), index.Find({0, 1, 5}));
  // Edge numbers run from 0 to 24 here, so 25 is the first that doesn't exist.
  EXPECT_EQ(index.Find({0, 1, 25}), nullptr);
}

}  // namespace
