#include <gtest/gtest.h>

#include "positioning/support/TJunction.h"
#include "positioning/tiles/QzSolution.h"
#include "positioning/tiles/TxTile.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

TxEdgeNode& nodeOf(const TxTile& tile, int id, int end) {
  return tile.GetEdge(id)->m_pLink->m_Node[end];
}

// A road whose data names the roads at its ends.
std::unique_ptr<TxEdge> feature(int id, std::vector<TxPoint> points, std::vector<int> atHead,
                                std::vector<int> atTail) {
  auto edge = std::make_unique<TxEdge>();
  const auto indexOf = [](int of) { return TxIndex(of, 0, 0, 0, FID::TYPE_TILE_FEATURE); };
  edge->m_nEdgeID = id;
  edge->m_nRoadDir = 2;
  edge->m_FeatureID = indexOf(id);
  edge->m_vPoints = std::move(points);
  edge->Resolve();
  edge->InitLink();
  for (const int other : atHead) edge->m_pLink->m_vHeadConnect.push_back(indexOf(other));
  for (const int other : atTail) edge->m_pLink->m_vTailConnect.push_back(indexOf(other));
  return edge;
}

std::unique_ptr<TxTile> tileAt(int lon, int lat, std::vector<std::unique_ptr<TxEdge>> edges) {
  auto tile = std::make_unique<TxTile>();
  TxTile::Coord2Ti(lon, lat, tile->m_nTileID);
  int west;
  int south;
  TxTile::Ti2Coord(tile->m_nTileID, west, south);
  tile->SetBoundingBox(west, south, west + 1024, south + 1024);
  for (auto& edge : edges) {
    const TxIndex index = edge->m_FeatureID;
    tile->AddEdge(index, std::move(edge));
  }
  return tile;
}

TEST(Tile, IdsFollowFromCoordinates) {
  int64_t id;
  TxTile::Coord2Ti(0, 0, id);
  EXPECT_EQ(id, 8789 * 65536 + 17578);
  int lon;
  int lat;
  TxTile::Ti2Coord(id, lon, lat);
  EXPECT_EQ(lon, -128);
  EXPECT_EQ(lat, -64);

  std::set<int64_t> around;
  TxTile::SurroundingTiles(id, around);
  EXPECT_EQ(around.size(), 8u);
  EXPECT_FALSE(around.contains(id));
}

TEST(Solution, FirstSchemeStaysUntilItIsDeleted) {
  EXPECT_EQ(QzSolution::Instance(), nullptr);
  EXPECT_TRUE(QzSolution::Create(SOLUTION_AUTO));
  EXPECT_FALSE(QzSolution::Create(SOLUTION_SDK));
  EXPECT_TRUE(QzSolution::Instance()->b_Tile_TopoTree());
  EXPECT_EQ(QzSolution::solutionType(), SOLUTION_AUTO);

  std::vector<int64_t> tiles;
  EXPECT_TRUE(QzSolution::Instance()->GeoRect2Tis({0, 0, 1024, 2048}, tiles));
  EXPECT_EQ(tiles.size(), 6u);
  EXPECT_EQ(tiles[3], tiles[0] + 65536);

  QzSolution::DelInstance();
  EXPECT_TRUE(QzSolution::Create(SOLUTION_SDK));
  EXPECT_TRUE(QzSolution::Instance()->b_Route_TopoTree());
  EXPECT_FALSE(QzSolution::Instance()->GeoRect2Tis({0, 0, 1024, 2048}, tiles));
}

TEST(Tile, CopyHasItsOwnEdgesAndTexts) {
  auto tile = TJunction::makeTile();
  tile->AddString(7, "Hauptstraße");
  TxEdge* edge = tile->GetEdge(TJunction::turn);
  edge->m_OfficialNames.m_vNames.resize(1);
  edge->m_OfficialNames.m_vNames[0].m_nNameID = 7;
  tile->ResolveNames();

  const TxTile copy(*tile);
  tile.reset();
  ASSERT_EQ(copy.m_mapEdges.size(), 3u);
  EXPECT_EQ(*copy.GetEdge(TJunction::turn)->m_OfficialNames.m_vNames[0].Text(), "Hauptstraße");
  EXPECT_EQ(copy.GetEdge(99), nullptr);
}

TEST(Tile, LinksTheRoadsOfAJunction) {
  const auto tile = tileAt(0, 0,
                           listOf(feature(1, {{400, 200}, {400, 400}}, {}, {2, 3}),
                                  feature(2, {{400, 400}, {400, 600}}, {1, 3}, {}),
                                  feature(3, {{200, 400}, {399, 401}}, {}, {1, 2})));
  tile->ResolveLink(nullptr);
  TxEdgeNode& arrival = nodeOf(*tile, 1, 1);
  EXPECT_EQ(arrival.m_vSuccessors,
            (std::vector<TxEdgeNode*>{&nodeOf(*tile, 2, 0), &nodeOf(*tile, 3, 1)}));
  EXPECT_EQ(nodeOf(*tile, 2, 0).m_vPredecessors.size(), 2u);
  EXPECT_TRUE(nodeOf(*tile, 1, 0).m_vSuccessors.empty());
  EXPECT_FALSE(tile->GetEdge(1)->m_bBorder);
}

// Feature 1 crosses the border at longitude 896 and each tile has its part; feature 2 begins in the
// eastern tile, where the whole of it is known to both.
TEST(Tile, LinksAcrossTheBorderAndLetsGoAgain) {
  const auto west = tileAt(0, 0, listOf(feature(1, {{400, 200}, {400, 900}}, {}, {2})));
  const auto east = tileAt(1000, 0,
                           listOf(feature(1, {{400, 890}, {400, 1400}}, {}, {2}),
                                  feature(2, {{400, 1400}, {400, 1600}}, {1}, {})));
  std::set<int64_t> reached;
  west->ResolveLink(&reached);
  east->ResolveLink(nullptr);
  EXPECT_TRUE(reached.contains(east->m_nTileID));
  west->Link2Tile(*east);

  TxEdgeNode& leaving = nodeOf(*west, 1, 1);
  TxEdgeNode& entered = nodeOf(*east, 1, 0);
  EXPECT_EQ(leaving.m_Clone.pNode, &entered);
  EXPECT_NEAR(leaving.m_Clone.m_dOffset, 10, 0.01);
  EXPECT_EQ(entered.m_vClonedBy, std::vector<TxEdgeNode*>{&leaving});
  EXPECT_TRUE(east->m_setLinkedTiles.contains(west->m_nTileID));

  west->ResolveCutLink();
  EXPECT_EQ(leaving.m_Clone.pNode, nullptr);
  EXPECT_TRUE(entered.m_vClonedBy.empty());
  EXPECT_EQ(entered.m_Clone.pNode, nullptr);
  EXPECT_FALSE(nodeOf(*east, 1, 1).m_vSuccessors.empty()) << "links inside the other tile stay";
}

TEST(Tile, WholeCopiesTakeOverEachOthersLinks) {
  const std::vector<TxPoint> shared = {{400, 800}, {400, 1000}};
  const auto west = tileAt(
      0, 0, listOf(feature(1, shared, {2}, {3}), feature(2, {{400, 300}, {400, 800}}, {}, {1})));
  const auto east =
      tileAt(1000, 0,
             listOf(feature(1, shared, {2}, {3}), feature(3, {{400, 1000}, {400, 1300}}, {1}, {})));
  west->ResolveLink(nullptr);
  east->ResolveLink(nullptr);
  west->Link2Tile(*east);
  EXPECT_EQ(nodeOf(*west, 1, 1).m_Clone.pNode, nullptr);
  EXPECT_EQ(nodeOf(*west, 1, 1).m_vSuccessors, std::vector<TxEdgeNode*>{&nodeOf(*east, 3, 0)});

  west->CutLink(*east);
  EXPECT_TRUE(nodeOf(*west, 1, 1).m_vSuccessors.empty());
  EXPECT_FALSE(east->m_setLinkedTiles.contains(west->m_nTileID));
}

}  // namespace
