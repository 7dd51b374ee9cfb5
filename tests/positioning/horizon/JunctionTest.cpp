/*
 * Checks how the ways out of a junction are weighed and how the weights become shares of thirty.
 * The fixture lays four roads around the origin, one leading in and three leading away; tests join
 * them as needed, change an edge, the configuration or the route, and then build a Junction anew.
 * Restrictions, road scores, roundabouts and route membership are tested through functions that
 * need no Junction object. Places in the network are passed as edge nodes, and a node stands for
 * the end at which its edge is entered.
 */
#include <gtest/gtest.h>

#include "positioning/horizon/Junction.h"
#include "positioning/horizon/Network.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/horizon/Restrictions.h"

namespace CPNL::Test {

namespace {

class JunctionTest : public testing::Test {
 protected:
  // The edge is entered at its head, so the junction in question lies at its tail, where joinAll()
  // links the other roads.
  Junction leaving(TxEdge& edge) { return Junction(Network::head(edge), preferences()); }
  // Built on each call, so a change to config or routes counts for the next Junction.
  MppPreferences preferences() { return {config, routes, TimePoint(2020, 1, 1, 12, 0)}; }

  // Must stay above the references below: members are initialized in order, and add() needs a
  // finished network, which then owns the edges.
  Network network;
  TxEdge& from = network.add(1, {{0, -300}, {0, 0}});
  TxEdge& ahead = network.add(2, {{0, 0}, {0, 300}});
  TxEdge& right = network.add(3, {{300, 0}, {0, 0}});  // entered at its end
  TxEdge& left = network.add(4, {{0, 0}, {-300, 0}});
  QzMppConfiguration config = {.m_nWeight_TurnAngle = 100};
  const TxRouteManager* routes = nullptr;

  static TxEdgeAdas::RestrictionItem maneuver(int id, int type) {
    TxEdgeAdas::RestrictionItem item;
    item.m_nId = id;
    item.m_nType = static_cast<uint8_t>(type);
    return item;
  }

  void joinAll() {
    Network::join(
        {&Network::tail(from), &Network::head(ahead), &Network::tail(right), &Network::head(left)});
  }
};

TEST_F(JunctionTest, WeighsBranchesByTheirTurn) {
  joinAll();
  const Junction junction = leaving(from);
  EXPECT_EQ(junction.Best(), &Network::head(ahead));
  ASSERT_EQ(junction.Branches().size(), 3U);
  // Straight on, then right and left, with angles counted clockwise from the direction of travel.
  const struct {
    double weight;
    int angle;
  } expected[] = {{100.5, 0}, {50.5, 90}, {50.5, 270}};
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_NEAR(junction.Branches()[i].m_dWeight, expected[i].weight, 1e-4);
    EXPECT_EQ(junction.Branches()[i].m_nTurnAngle, expected[i].angle);
  }
  // The whole parts 100 + 50 + 50 make 200; the full weights would make 201.5.
  EXPECT_EQ(junction.WeightSum(), 200);
  // 100 of 200 gives 15 thirtieths and 50 of 200 gives 7.5, rounded to 8. The last branch gets the
  // 7 that remain.
  EXPECT_EQ(junction.Shares(), (std::vector{15, 8, 7}));
}

TEST_F(JunctionTest, ClosedAndWrongWayRoadsAreHardlyProbable) {
  joinAll();
  right.m_nRoadDir = 1;  // leads to the junction
  left.m_pAdas->m_vRestrictions3.emplace_back();
  // A maneuver from one road into another.
  from.m_pAdas->m_vRestrictions1.push_back(maneuver(7, 1));
  ahead.m_pAdas->m_vRestrictions1.push_back(maneuver(7, 3));
  const Junction closed = leaving(from);
  for (const Junction::Branch& branch : closed.Branches()) EXPECT_EQ(branch.m_dWeight, 1);
  // Closed roads stay in the list with weight 1, so three equal weights split 30 evenly.
  EXPECT_EQ(closed.Shares(), (std::vector{10, 10, 10}));

  // A maneuver needs the same id on both edges. With 7 on one and 8 on the other, the road ahead
  // is open again.
  ahead.m_pAdas->m_vRestrictions1.front().m_nId = 8;
  EXPECT_EQ(leaving(from).Best(), &Network::head(ahead));
}

TEST_F(JunctionTest, FlowRestrictionsCountForTheirDirection) {
  // The reference points into the edge's vector, so later changes to item act on the edge, but
  // adding another entry could leave it dangling.
  TxEdgeAdas::RestrictionItem& item = ahead.m_pAdas->m_vRestrictions4.emplace_back();
  item.m_bNotAlong = true;
  item.m_vTimeDomain = {0x31, 0, 0, 1, 0, 24};  // every day from 0:00 for 24 hours
  const TimePoint now(2020, 1, 1, 12, 0);
  // Entering at the head is closed by m_bNotAlong, while entering at the tail stays allowed.
  EXPECT_FALSE(RestrictionCheck(Network::head(from), Network::head(ahead), now));
  EXPECT_TRUE(RestrictionCheck(Network::head(from), Network::tail(ahead), now));
  item.m_vTimeDomain.clear();
  EXPECT_TRUE(RestrictionCheck(Network::head(from), Network::head(ahead), now));
}

TEST_F(JunctionTest, WeightsOfNothingStillMakeThirtyThirtieths) {
  joinAll();
  config = {.m_nWeight_TurnTime = 100};
  EXPECT_EQ(leaving(from).WeightSum(), 0);
  // A sum of 0 gives the first two branches nothing, and the last one still takes the remainder,
  // here all 30.
  EXPECT_EQ(leaving(from).Shares(), (std::vector{0, 0, 30}));
}

TEST_F(JunctionTest, RoadsScoreByFormClassAndNumber) {
  const struct {
    int formOfWay;
    int roadClass;
    unsigned numbers;
    const char* name;
    float score;
  } cases[] = {
      {9, 4, 0, "", 0.25F},        {11, 4, 0, "", 0.15F},         {12, 4, 0, "", 0.05F},
      {1, 3, 0, "", 0.36F},        {1, 3, 0b011, "", 0.36F},      {1, 3, 0b110, "", 0.96F},
      {1, 3, 0b110, "E45", 0.86F}, {1, 3, 0b110, "E1234", 0.96F}, {1, 3, 1 << 8, "", 1.06F},
  };
  for (const auto& test : cases) {
    from.m_pAdas->m_nFOW = static_cast<uint8_t>(test.formOfWay);
    from.m_pAdas->m_nFRC = static_cast<uint8_t>(test.roadClass);
    // The number bits start at bit 10 of the flag word. Compared with 0, 0b011 changes nothing,
    // 0b110 adds 0.60 and 1 << 8 adds 0.70.
    from.m_pAdas->m_nFlagWord = test.numbers << 10;
    from.m_NumberNames.m_vNames.resize(1);
    // With 0b110 set, the short name E45 costs 0.10, while E1234 costs nothing.
    from.m_NumberNames.m_vNames.front().SetOwnText(test.name);
    EXPECT_FLOAT_EQ(Junction::RoadScore(from), test.score) << test.name << test.numbers;
  }
}

// The circle runs counterclockwise: enter, a, exit east, b, exit north, c, back.
TEST_F(JunctionTest, CrossesRoundaboutsToTheBestExit) {
  TxEdge& a = network.add(10, {{0, 0}, {20, 20}}, 1);
  TxEdge& b = network.add(11, {{20, 20}, {0, 40}}, 1);
  TxEdge& c = network.add(12, {{0, 40}, {-20, 20}, {0, 0}}, 1);
  TxEdge& east = network.add(13, {{20, 20}, {300, 20}});
  TxEdge& north = network.add(14, {{0, 40}, {0, 300}});
  for (TxEdge* edge : {&a, &b, &c}) edge->m_nFormOfWay = 0;
  // The tail of c lies at the entry too, but starting there would run against the circle.
  Network::join({&Network::tail(from), &Network::head(a), &Network::tail(c)});
  Network::join({&Network::tail(a), &Network::head(b), &Network::head(east)});
  Network::join({&Network::tail(b), &Network::head(c), &Network::head(north)});
  // The path names each edge by the node where it is entered and ends with the exit. North keeps
  // the heading of the road leading in, while east turns off by 90 degrees.
  EXPECT_EQ(CrossRoundabout(Network::head(from), preferences()),
            (std::vector{&Network::head(a), &Network::head(b), &Network::head(north)}));

  // Nearly as good, and nearer.
  east.m_vPoints.back() = at({25, 300});
  // The exit now runs from (20, 20) to (25, 300), about 1 degree off north, so the path leaves the
  // circle one edge sooner.
  east.Resolve();
  EXPECT_EQ(CrossRoundabout(Network::head(from), preferences()),
            (std::vector{&Network::head(a), &Network::head(east)}));
}

TEST_F(JunctionTest, KnowsTheRoutesEdges) {
  TxRouteManager manager;
  auto copy = std::make_unique<TxEdge>(ahead);
  copy->m_FeatureID.m_nId1 ^= 1 << 20;  // the same feature, seen the other way
  setRoute(manager, 5, listOf(segmentOf(listOf(std::move(copy)))));
  // The second argument is the direction of travel, and the last tells whether it has to match.
  // The wrong direction is therefore found only when the last is false.
  EXPECT_TRUE(IsEdgeOnRoute(ahead, true, &manager, true));
  EXPECT_FALSE(IsEdgeOnRoute(ahead, false, &manager, true));
  EXPECT_TRUE(IsEdgeOnRoute(ahead, false, &manager, false));
  EXPECT_FALSE(IsEdgeOnRoute(left, true, &manager, false));
  EXPECT_FALSE(IsEdgeOnRoute(ahead, true, nullptr, false));

  joinAll();
  config = {.m_nWeight_TurnAngle = 50, .m_nWeight_PreRouteSeg = 50};
  routes = &manager;
  // Going straight on brings 50 and lying on the route another 50, which with the 0.5 equals the
  // weight that the turn angle alone gave before.
  EXPECT_NEAR(leaving(from).Branches().front().m_dWeight, 100.5, 1e-4);

  // A route's own edges are found by their numbers.
  const TxEdge& onRoute = *manager.GetRoute(0)->GetSegment(0)->GetEdge(0);
  TxEdge same = onRoute;
  // Only the copy gets this id at first, so the route has no edge to match it until its own edge
  // is given the same id below.
  same.m_FeatureID = TxIndex(0, 0, 0, 0, FID::TYPE_NR_EDGE);
  EXPECT_FALSE(IsEdgeOnRoute(same, true, &manager, false));
  manager.GetRoute(0)->GetSegment(0)->GetEdge(0)->m_FeatureID = same.m_FeatureID;
  EXPECT_TRUE(IsEdgeOnRoute(same, true, &manager, true));
}

}  // namespace

}  // namespace CPNL::Test
