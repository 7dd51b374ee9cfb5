/*
 * Checks how the manager turns separately delivered routes into one network. SetRoutes takes the
 * routes and the number of the current one; ResolveRoutes merges edges with the same id, gives
 * them their places and lengths, and fills in names; ResolveLink then joins their nodes. Routes
 * can be taken out, extended and set again, and edges already known must keep their identity. The
 * rest covers nearest-edge search, route numbers out of range, and missing edges.
 */
#include <gtest/gtest.h>

#include "positioning/route/TxRouteManager.h"
#include "positioning/snapping/Snap.h"
#include "positioning/support/TJunction.h"
#include "positioning/tiles/QzSolution.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// Each call makes new edge objects, one segment per road, so two routes over the same road start
// with separate copies for the manager to merge.
std::unique_ptr<TxRoute> routeOver(std::vector<int> roads) {
  auto route = std::make_unique<TxRoute>();
  for (const int id : roads)
    route->m_vSegments.push_back(segmentOf(listOf(TJunction::makeRoad(id))));
  return route;
}

// Two routes share the approach and part after it.
struct TwoRoutes : testing::Test {
  TxRouteManager manager;

  TwoRoutes() {
    QzSolution::Create(SOLUTION_SDK);
    manager.SetRoutes(listOf(routeOver({TJunction::approach, TJunction::turn}),
                             routeOver({TJunction::approach, TJunction::ahead})),
                      1);
    manager.ResolveRoutes();
    manager.ResolveLink();
  }
};

TEST_F(TwoRoutes, ShareTheirCommonEdge) {
  // Four edges were delivered, but both routes begin with the same one. It keeps a place for each
  // route, and its tail leads on to both branches.
  EXPECT_EQ(manager.GetEdges().size(), 3u);
  TxEdge* approach = manager.GetEdge(TJunction::approach);
  EXPECT_EQ(manager.GetRoute(0)->GetSegment(0)->GetEdge(0), approach);
  EXPECT_EQ(manager.GetRoute(1)->GetSegment(0)->GetEdge(0), approach);
  EXPECT_EQ(approach->m_nRoadDir, 1);
  EXPECT_EQ(approach->m_vRouteIndex, (std::vector<RIndex>{{0, 0, 0}, {1, 0, 0}}));
  EXPECT_EQ(approach->m_FeatureID, TxIndex(1, 0, 0, 0, FID::TYPE_NR_EDGE));
  EXPECT_EQ(approach->m_pLink->m_Node[1].m_vSuccessors.size(), 2u);
}

TEST_F(TwoRoutes, GrowWithoutDoubleEntries) {
  TxEdge* turn = manager.GetEdge(TJunction::turn);
  const TxEdgeNode* node = &turn->m_pLink->m_Node[0];
  EXPECT_EQ(manager.IncNavIndex(), 0);
  EXPECT_EQ(manager.IncNavIndex(), 1);

  // Taking the routes moves them out but leaves the edges with the manager, which is why the same
  // edge can be found again afterwards.
  TxRouteManager::Routes routes = manager.TakeRoutes();
  EXPECT_EQ(manager.GetRouteCount(), 0);
  routes[0]->m_vSegments.push_back(segmentOf(listOf(road(9, {{0, -300}, {0, -500}}))));
  manager.SetRoutes(std::move(routes), 0);
  manager.ResolveRoutes();
  manager.ResolveLink();

  // Setting routes starts the count afresh.
  EXPECT_EQ(manager.IncNavIndex(), 0);
  EXPECT_EQ(manager.GetEdge(TJunction::turn), turn);
  EXPECT_EQ(&turn->m_pLink->m_Node[0], node) << "the trajectory may point to it";
  // Resolving again must not repeat the place in the route. The one successor is the new edge 9,
  // which adds 200 m to the 1300 m.
  EXPECT_EQ(turn->m_vRouteIndex.size(), 1u);
  EXPECT_EQ(turn->m_pLink->m_Node[1].m_vSuccessors.size(), 1u);
  EXPECT_NEAR(manager.GetRoute(0)->m_nLength, units(1500), 3);
}

TEST(RouteManager, DistancesToTheDestinationAddUp) {
  TxRouteManager manager;
  TJunction::setRoute(manager);
  const TxRoute& route = *manager.GetRoute(0);
  EXPECT_NEAR(route.m_nLength, units(1300), 2);
  // A segment's distance is measured from its start, so the first has the whole length and the
  // second just its own 300 m.
  EXPECT_EQ(route.GetSegment(0)->m_nDistToDest, route.m_nLength);
  EXPECT_NEAR(route.GetSegment(1)->m_nDistToDest, units(300), 1);
  EXPECT_TRUE(route.IsFinalRoute());
  EXPECT_EQ(route.GetSegment(0)->GetHeading(), 90);
  // The rest within a segment is what follows the given edge; with a single edge that is nothing.
  EXPECT_EQ(route.GetSegment(0)->GetRestLength(0), 0);
}

// A zigzag of 200 edges, 100 m each: the index gives the answer of a look at every edge.
TEST(RouteManager, FindsTheNearestEdgeUpToTheNextWaypoint) {
  std::vector<TxSegment> segments;
  for (int i = 0; i < 200; i += 10) {
    std::vector<std::unique_ptr<TxEdge>> edges;
    // Each edge goes 80 m east and 60 m north or south, which makes it 100 m long.
    for (int j = i; j < i + 10; ++j)
      edges.push_back(road(j, {{j * 80.0, j % 2 * 60.0}, {j * 80.0 + 80, (j + 1) % 2 * 60.0}}));
    segments.push_back(segmentOf(std::move(edges)));
  }
  TxRouteManager manager;
  setRoute(manager, 1, std::move(segments));

  RIndex place;
  QzSnapCandidate nearest;
  for (const Place each : {Place{-500, 0}, Place{8043, 30}, Place{9120, 300}, Place{20000, -900}}) {
    TxVehicleLocation fix = fixAt(each, 90, 10, 0);
    double best = 1e9;
    int edgeId = -1;
    for (const auto& [id, edge] : manager.GetEdges()) {
      QzSnapCandidate candidate;
      // No limit flag is set, so edges far beyond maxDist still give a candidate. Places hundreds
      // of metres off the road need that.
      Snap::Snap2Edge(*edge, fix, {.flags = SNAP_RATE_DISTANCE, .maxDist = 100}, candidate);
      // Of equally near edges the first one stays, which matters at the joints.
      if (candidate.m_dDistance >= best) continue;
      best = candidate.m_dDistance;
      edgeId = id;
    }
    ASSERT_TRUE(manager.FindNearestEdge(fix, place, nearest));
    // Segments hold ten edges each, so edge 100 would be segment 10, edge 0.
    EXPECT_EQ(place, (RIndex{0, edgeId / 10, edgeId % 10}));
    EXPECT_EQ(nearest.m_dDistance, best);
  }

  // The search ends with the segment of the next unpassed waypoint. Segments 0 to 4 reach 4000 m
  // east, so their last edge, 49, is now the nearest.
  manager.GetRoute(0)->GetSegment(4)->m_Flag.m_bWaypoint = true;
  ASSERT_TRUE(manager.FindNearestEdge(fixAt({8043, 30}, 90, 10, 0), place, nearest));
  EXPECT_EQ(place, (RIndex{0, 4, 9}));
  manager.ClearRouteData();
  EXPECT_FALSE(manager.FindNearestEdge(fixAt({0, 0}, 90, 10, 0), place, nearest));
}

TEST(RouteManager, CurrentRouteMustExist) {
  TxRouteManager manager;
  manager.SetRoutes(listOf(std::make_unique<TxRoute>(), std::make_unique<TxRoute>()), 1);
  EXPECT_EQ(manager.GetCurRoute(), 1);
  EXPECT_FALSE(manager.GetRoute(1)->IsFinalRoute());
  // Number 5 doesn't fit a list of one route, so there is no current route and hence no first
  // edge.
  manager.SetRoutes(listOf(std::make_unique<TxRoute>()), 5);
  EXPECT_EQ(manager.GetCurRoute(), -1);
  EXPECT_EQ(manager.GetFirstEdge(), nullptr);
}

TEST(RouteManager, SegmentWithAMissingEdgeStaysUnresolved) {
  TxRouteManager manager;
  auto route = routeOver({TJunction::approach, TJunction::turn});
  // Empty edge pointers appear as id -1 and keep the segment unresolved. The search for the last
  // resolved segment then steps back from 1 to 0, and the route isn't final.
  route->m_vSegments[1].SetEdges(listOf(std::shared_ptr<TxEdge>(), std::shared_ptr<TxEdge>()));
  manager.SetRoutes(listOf(std::move(route)), 0);
  manager.ResolveRoutes();
  const TxRoute& resolved = *manager.GetRoute(0);
  EXPECT_EQ(resolved.GetSegment(1)->EdgeIDs(), (std::vector<int32_t>{-1, -1}));
  EXPECT_EQ(resolved.GetLastResolvedSegmentIndex(0), 0);
  EXPECT_EQ(resolved.GetLastResolvedSegmentIndex(1), 0);
  EXPECT_FALSE(resolved.IsFinalRoute());
}

TEST(RouteManager, NamesComeFromItsTable) {
  TxRouteManager manager;
  auto route = routeOver({TJunction::approach});
  TxSegment& segment = route->m_vSegments[0];
  segment.m_Names.m_OfficialNames.m_vNames.resize(2);
  segment.m_Names.m_OfficialNames.m_vNames[0].m_nNameID = 7;
  segment.m_Names.m_OfficialNames.m_vNames[1].SetOwnText("own");
  // The table has to be filled before the routes are resolved, since that is when names get their
  // text.
  manager.m_mapStrings[7] = "Hauptstraße";
  manager.SetRoutes(listOf(std::move(route)), 0);
  manager.ResolveRoutes();
  const auto& names = manager.GetRoute(0)->GetSegment(0)->m_Names.m_OfficialNames.m_vNames;
  EXPECT_EQ(names[0].Text(), manager.GetString(7));
  EXPECT_EQ(*names[1].Text(), "own");
}

}  // namespace
