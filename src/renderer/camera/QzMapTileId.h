#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <optional>

#include "geometry/BoundingBox.h"
#include "geometry/QuadCoord.h"

// Names one tile: a cell of the quad tree, and the side of a tile at the finest zoom. Level and
// zoom run against each other: level 0 is the world, zoom 0 the finest level (17 for a side of
// 256). Ids compare by level and corner, whatever their base size.
class QzMapTileId {
 public:
  QzMapTileId(const Qz::math::QuadCoord& coord, uint32_t baseTileSize);
  // The tile that holds a global point. The zoom must not exceed GetMaxZoom.
  QzMapTileId(uint32_t globalX, uint32_t globalY, uint32_t zoom, uint32_t baseTileSize);
  static QzMapTileId pointToTileID(const Qz::math::Point3d& point, uint32_t zoom,
                                   uint32_t baseTileSize);

  // The bits of a global coordinate below the finest tile.
  static uint32_t ignoredBits(uint32_t baseTileSize);
  static uint32_t GetMaxZoom(uint32_t baseTileSize);
  // Nothing for a level finer than zoom 0.
  static std::optional<uint32_t> LevelToZoom(uint32_t level, uint32_t baseTileSize);
  static uint32_t TileSize(uint32_t zoom, uint32_t baseTileSize);
  static Qz::math::Point3d tileIdToPoint(const QzMapTileId& id);
  static Qz::math::QuadCoord globalToQuadCoord(uint32_t globalX, uint32_t globalY);
  // Columns and rows from a to b, which share level and base size.
  static int32_t DifferenceX(const QzMapTileId& a, const QzMapTileId& b);
  static int32_t DifferenceY(const QzMapTileId& a, const QzMapTileId& b);

  const Qz::math::QuadCoord& GetQuadCoord() const { return coord_; }
  uint32_t GetLevel() const { return coord_.level; }
  std::optional<uint32_t> GetZoom() const { return LevelToZoom(coord_.level, baseTileSize_); }
  // The south-western corner.
  uint32_t GlobalX() const;
  uint32_t GlobalY() const;
  uint32_t IndexX() const { return coord_.x; }
  // The row, counted from the north.
  uint32_t IndexY() const { return coord_.span - coord_.y - 1; }
  // Sides, in global units.
  uint32_t TileSize() const;
  uint32_t TileSize(uint32_t zoom) const { return TileSize(zoom, baseTileSize_); }
  uint32_t BaseTileSize() const { return baseTileSize_; }

  Qz::math::BoundingBox<double> GetBounds() const { return GetVolumetricBounds(0, 0); }
  Qz::math::BoundingBox<double> GetVolumetricBounds(double minElevation, double maxElevation) const;
  // Stops at the world's border.
  QzMapTileId Neighbor(int32_t dx, int32_t dy) const;

  std::strong_ordering operator<=>(const QzMapTileId& other) const;
  bool operator==(const QzMapTileId& other) const { return (*this <=> other) == 0; }  // NOLINT

 private:
  uint32_t baseTileSize_;
  Qz::math::QuadCoord coord_;
  // All ones for a level finer than a global unit.
  uint32_t cornerX_ = UINT32_MAX;
  uint32_t cornerY_ = UINT32_MAX;
};

// As in "TILE256:768:1280:0": base size, corner, zoom.
std::ostream& operator<<(std::ostream& stream, const QzMapTileId& id);
