/*
 * Checks how the shape of an edge reads in the direction of travel. The same edge is entered once
 * at its head and once at its tail: offsets and point numbers then count from the end entered, and
 * curvatures, slopes and headings are turned round where needed. The last test lets the data come
 * from a copy of the edge in a linked tile.
 */
#include <gtest/gtest.h>

#include "positioning/horizon/EdgeTravel.h"
#include "positioning/horizon/Network.h"

namespace CPNL::Test {

namespace {

constexpr int unknown = EdgeTravel::unknown;
constexpr int none = TxEdgeAdas::noValue;

TxEdgeAdas::NodeCHS connection(const TxEdge& to, int curvature, int heading, int slope) {
  TxEdgeAdas::NodeCHS value;
  value.m_nCurvature = curvature;
  value.m_nHeading = heading;
  value.m_nSlope = slope;
  // Names the neighbour for which the values hold; without an edge ahead the end of the edge has
  // no curvature or slope.
  value.m_Index = to.m_FeatureID;
  return value;
}

TEST(EdgeTravel, PlacesCountFromWhereTravelEnters) {
  Network network;
  TxEdge& edge = network.add(1, {{0, 0}, {100, 0}, {300, 0}});
  const EdgeTravel along(Network::head(edge), nullptr);
  const EdgeTravel against(Network::tail(edge), nullptr);
  const double second = along.DistanceTo(1);
  EXPECT_NEAR(second, units(100), 1);
  EXPECT_NEAR(against.DistanceTo(1), units(200), 1);
  // Offsets before the start belong to the first piece and those beyond the end to the last. A
  // point itself still belongs to the piece before it.
  const struct {
    double offset;
    int piece;
  } cases[] = {{-5, 0}, {0, 0}, {second, 0}, {second + 1, 1}, {1e6, 1}};
  for (const auto& test : cases) EXPECT_EQ(along.PieceAt(test.offset), test.piece) << test.offset;
  EXPECT_EQ(against.PieceAt(units(150)), 0);
  EXPECT_EQ(against.PlaceAt(against.DistanceTo(1)), edge.m_vPoints[1]);
  EXPECT_EQ(along.PlaceAt(1e6), edge.m_vPoints.back());
}

TEST(EdgeTravel, ShapeDependsOnTheDirection) {
  Network network;
  TxEdge& edge = network.add(1, {{0, 0}, {100, 0}, {200, 0}, {300, 0}});
  TxEdge& next = network.add(2, {{300, 0}, {400, 0}});
  // Raw headings fit steps of 360/254 degrees: 64 is 91 degrees, 74 is 105 and 84 is 119. Changes
  // of heading are kept positive, so 14 degrees back are 346.
  edge.m_pAdas->m_vCHS = {{300, 64, 12}, {none, 74, none}};
  edge.m_pAdas->m_vHeadCHS = {connection(next, 100, 10, 5)};
  edge.m_pAdas->m_vTailCHS = {connection(next, 200, 84, 6)};
  next.m_pAdas->m_vHeadCHS = {connection(edge, none, none, 7)};
  const EdgeTravel along(Network::head(edge), nullptr);
  const EdgeTravel against(Network::tail(edge), nullptr);
  const TxEdgeNode* ahead = &Network::head(next);

  // Curvatures seen from the other side are taken from 1022: 100 becomes 922, 300 becomes 722. The
  // slope of an inner point changes its sign, that of a connection at the start does not. At the
  // end, the slope 7 of the edge ahead beats the 6 of the edge itself.
  const struct {
    const char* what;
    EdgeTravel::Shape shape;
    int curvature;
    int slope;
    int headingChange;
  } cases[] = {
      {"start", along.ShapeAtStart(), 922, 5, 0},
      // From the first connection's 10 turned round, 194 degrees, to 91.
      {"first", along.ShapeAt(1, ahead, nullptr), 300, 12, 257},
      {"second", along.ShapeAt(2, ahead, nullptr), unknown, unknown, 14},
      {"end", along.ShapeAt(3, ahead, nullptr), 200, 7, 14},
      {"end, going nowhere", along.ShapeAt(3, nullptr, nullptr), unknown, unknown, 345},
      {"start, against", against.ShapeAtStart(), 822, 6, 0},
      {"first, against", against.ShapeAt(1, nullptr, nullptr), unknown, unknown, 346},
      {"second, against", against.ShapeAt(2, nullptr, nullptr), 722, -12, 346},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(test.shape.m_nCurvature, test.curvature) << test.what;
    EXPECT_EQ(test.shape.m_nSlope, test.slope) << test.what;
    EXPECT_EQ(test.shape.m_nHeadingChange, test.headingChange) << test.what;
  }
}

TEST(EdgeTravel, TheRichestCopyOfAnEdgeCounts) {
  auto copy = road(1, {{0, 0}, {100, 0}});
  copy->m_pAdas.reset(new TxEdgeAdas());
  copy->m_pAdas->m_vHeadCHS = {connection(*copy, 100, 10, 5)};
  std::vector<std::unique_ptr<TxEdge>> roads;
  roads.push_back(std::move(copy));
  TxTileManager tiles;
  tiles.AddTile(tileOf(78, std::move(roads)), false);

  Network network;
  TxEdge& edge = network.add(1, {{0, 0}, {100, 0}});
  // The copy is found by its feature ID, so both must have the same one.
  edge.m_FeatureID = tiles.GetTile(78)->m_mapEdges.begin()->first;
  // Tile 79 is not loaded and must simply be passed over.
  edge.m_pLink->m_vLinkedTiles = {78, 79};
  EXPECT_EQ(EdgeTravel(Network::head(edge), &tiles).ShapeAtStart().m_nSlope, 5);
  EXPECT_EQ(EdgeTravel(Network::head(edge), nullptr).ShapeAtStart().m_nSlope, unknown);
}

}  // namespace

}  // namespace CPNL::Test
