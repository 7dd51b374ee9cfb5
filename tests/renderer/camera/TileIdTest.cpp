#include <gtest/gtest.h>

#include <sstream>

#include "renderer/camera/QzMapTileId.h"

namespace {

using Qz::math::QuadCoord;

std::string textOf(const QzMapTileId& id) { return (std::ostringstream() << id).str(); }

TEST(TileId, ConvertsBetweenPointsCellsAndZooms) {
  EXPECT_EQ(QzMapTileId(1000, 2000, 0, 256).GetQuadCoord(), QuadCoord(3, 7, 17));
  EXPECT_EQ(textOf(QzMapTileId::pointToTileID({1000.9, 2000, 5}, 2, 256)), "TILE256:0:1024:2");
  EXPECT_EQ(textOf({QuadCoord(3, 5, 18), 256}), "TILE256:384:640:4294967295");
  EXPECT_EQ(textOf({QuadCoord(3, 5, 26), 256}), "TILE256:0:0:4294967295");
  for (const auto& [size, bits] : {std::pair{0u, 0u}, {1, 0}, {2, 1}, {255, 7}, {256, 8}, {257, 8}})
    EXPECT_EQ(QzMapTileId::ignoredBits(size), bits);

  const auto box = QzMapTileId(QuadCoord(3, 5, 17), 256).GetVolumetricBounds(10, 30);
  EXPECT_EQ(box.corner(0), Qz::math::Point3d(768, 1280, 10));
  EXPECT_EQ(box.corner(7), Qz::math::Point3d(1024, 1536, 30));
}

TEST(TileId, NeighboursStopAtTheWorldsBorder) {
  const QzMapTileId id(QuadCoord(0, 6, 3), 256);
  EXPECT_EQ(id.Neighbor(-1, 5), QzMapTileId(QuadCoord(0, 7, 3), 512));
  EXPECT_EQ(QzMapTileId::DifferenceY(id, id.Neighbor(2, -4)), -4);
  EXPECT_EQ(id.IndexY(), 1u);
  EXPECT_LT(id, id.Neighbor(1, -1));
}

}  // namespace
