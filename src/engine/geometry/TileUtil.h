#pragma once

#include <cstdint>

#include "foundation/util/Mercator.h"

namespace micro {

// The grid of the vector map tiles, over foundation/util/Mercator.h. Any thread may read it; the
// tile size is set, if at all, before the first does.
class TileUtil {
 public:
  static TileUtil* GetInstance();

  // The side of a tile of level 0 in global units, rounded down to a power of two.
  void SetTileSize(int32_t size);
  int32_t GetTileSize() const { return 1 << sizeBits_; }

  int32_t earthLonToGlobal(int32_t lon) const { return Qz::Foundation::Mercator::lonToGlobal(lon); }
  int32_t computeGlobal(int32_t lat) const { return Qz::Foundation::Mercator::latToGlobal(lat); }
  int32_t computeLat(int32_t y) const { return Qz::Foundation::Mercator::globalToLat(y); }

  int32_t TileIndex(int32_t global, int level) const { return global >> (level + sizeBits_); }
  // Both 0 for a level that the grid lacks.
  void calcIndexRange(int level, int32_t& countX, int32_t& countY) const;
  void calcEarthBoundBoxOfTile(int32_t x, int32_t y, int level, int32_t& minLat, int32_t& minLon,
                               int32_t& maxLat, int32_t& maxLon) const;

 private:
  int32_t TileCount(int level) const;

  int sizeBits_ = 8;
};

}  // namespace micro
