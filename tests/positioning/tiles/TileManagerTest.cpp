#include <gtest/gtest.h>

#include "positioning/support/TJunction.h"
#include "positioning/tiles/QzSolution.h"
#include "positioning/tiles/TxTileManager.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

std::unique_ptr<TxTile> squareTile(int64_t id, int west, int size = 1000) {
  auto tile = std::make_unique<TxTile>();
  tile->m_nTileID = id;
  tile->SetBoundingBox(west, 0, west + size, size);
  return tile;
}

TxVehicleLocation placeAt(int lat, int lon) {
  TxVehicleLocation place;
  place.m_nLat = lat;
  place.m_nLon = lon;
  return place;
}

struct Holder : TxTileManagerListener {
  bool letsGo = false;
  int asked = 0;
  bool NotifyDeleteTile(TxTile*) override {
    ++asked;
    return letsGo;
  }
};

struct Log : TxTileLog {
  std::vector<int64_t> changes;
  void TileAdded(const TxTile& tile) override { changes.push_back(tile.m_nTileID); }
  void TileDeleted(int64_t id) override { changes.push_back(-id); }
};

TEST(TileManager, TakesEachTileOnceAndNumbersItsEdges) {
  QzSolution::Create(SOLUTION_SDK);
  TxTileManager& manager = TxTileManager::GetInstance();
  EXPECT_TRUE(manager.AddTile(TJunction::makeTile(), true));
  EXPECT_FALSE(manager.AddTile(TJunction::makeTile(), true));
  EXPECT_FALSE(manager.AddTile(nullptr, true));

  const TxTile* tile = manager.GetTile(fixAt({0, 0}, 0, 0, 0));
  ASSERT_EQ(tile, manager.GetTile(TJunction::tileId));
  const TxIndex index(TJunction::tileId, 0, TJunction::turn, 0, FID::TYPE_TILE_EDGE);
  ASSERT_NE(tile->GetEdge(index), nullptr);
  EXPECT_EQ(tile->GetEdge(index)->m_FeatureID, index);
  EXPECT_EQ(tile->GetEdge(index)->m_nTileID, TJunction::tileId);
  EXPECT_FALSE(tile->m_bLinked);
}

TEST(TileManager, FindsTilesByPlace) {
  TxTileManager manager;
  manager.AddTile(squareTile(2, 0), false);
  manager.AddTile(squareTile(1, 1000), false);
  EXPECT_EQ(manager.GetTile(placeAt(500, 999))->m_nTileID, 2);
  EXPECT_EQ(manager.GetTile(placeAt(500, 1000))->m_nTileID, 1) << "the lower id on the border";
  EXPECT_EQ(manager.GetTile(placeAt(500, 2001)), nullptr);

  std::vector<const TxTile*> tiles;
  EXPECT_TRUE(manager.GetCoverdTiles(placeAt(500, 1050), 60, tiles));
  EXPECT_EQ(tiles.size(), 2u);
  EXPECT_FALSE(manager.GetCoverdTiles(placeAt(500, 2100), 60, tiles));
  EXPECT_TRUE(tiles.empty());

  EXPECT_FALSE(manager.bNeedReTiles(placeAt(500, 1000), 400));
  EXPECT_TRUE(manager.bNeedReTiles(placeAt(500, 1000), 600)) << "nothing to the north";
}

TEST(TileManager, PutsMissingTilesFirst) {
  TxTileManager manager;
  manager.AddTile(squareTile(20, 0), false);
  int64_t ids[] = {10, 20, 30};
  EXPECT_EQ(manager.CheckTileCatched(ids, 3), 2);
  EXPECT_EQ(ids[2], 20);
  int64_t cached[] = {20};
  EXPECT_EQ(manager.CheckTileCatched(cached, 1), 0);
  EXPECT_EQ(manager.CheckTileCatched(nullptr, 0), 0);
}

TEST(TileManager, DropsFarTilesThatNobodyHolds) {
  TxTileManager manager;
  Log log;
  Holder holder;
  manager.SetLog(&log);
  manager.AddListener(&holder);
  manager.AddTile(squareTile(1, 0), false);
  manager.AddTile(squareTile(2, 5000), false);

  EXPECT_EQ(manager.CleanTiles(placeAt(500, 3000), 2000), 0) << "touching the area is enough";
  EXPECT_EQ(holder.asked, 0);
  EXPECT_EQ(manager.CleanTiles(placeAt(500, 500), 2000), 0);
  EXPECT_EQ(holder.asked, 1);
  holder.letsGo = true;
  EXPECT_EQ(manager.CleanTiles(placeAt(500, 500), 2000), 1);
  EXPECT_EQ(manager.GetTileCount(), 1);
  EXPECT_EQ(log.changes, (std::vector<int64_t>{1, 2, -2}));
}

TEST(TileManager, LinksNeighboursWhereTheSchemeSaysSo) {
  QzSolution::Create(SOLUTION_AUTO);
  TxTileManager manager;
  for (const int lon : {0, 1024}) {
    auto tile = std::make_unique<TxTile>();
    TxTile::Coord2Ti(lon, 0, tile->m_nTileID);
    tile->SetBoundingBox(lon - 128, -64, lon + 896, 960);
    auto edge = std::make_unique<TxEdge>();
    edge->m_vPoints = {{0, 0}, {0, 1024}};
    edge->Resolve();
    edge->m_FeatureID.m_nId0 = 1;
    const TxIndex index = edge->m_FeatureID;
    tile->AddEdge(index, std::move(edge));
    manager.AddTile(std::move(tile), true);
  }
  const TxTile* east = manager.GetTile(placeAt(0, 1024));
  ASSERT_NE(east, nullptr);
  EXPECT_EQ(east->m_setSurroundingTiles.size(), 9u) << "eight neighbours and the one it reaches";
  EXPECT_TRUE(east->m_setLinkedTiles.contains(manager.GetTile(placeAt(0, 0))->m_nTileID));
  EXPECT_TRUE(manager.bNeedReTiles(placeAt(0, 0), 1024));
  EXPECT_FALSE(manager.bNeedReTiles(placeAt(0, 500), 30));

  EXPECT_EQ(manager.CleanTiles(placeAt(0, 5000), 3500), 1);
  EXPECT_EQ(east->m_setLinkedTiles.size(), 1u) << "its own id stays";
  EXPECT_EQ(manager.CleanTiles(placeAt(0, 50000), 3500), 1) << "although it is linked to itself";
}

}  // namespace
