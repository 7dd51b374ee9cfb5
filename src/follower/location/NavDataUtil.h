#pragma once

#include <cstdint>
#include <string>

namespace Qz::Navigation {

// The grid of the map-matching tiles. Latitudes and longitudes are in 1e-5 degree; global
// coordinates are those of foundation/util/Mercator.h. A tile's key holds its zoom level in bits 0
// to 7, its row in bits 8 to 31 and its column in bits 32 to 55.
//
// The process calls Init and SetTileSize once, at its start; then any thread may call the rest.
class NavDataUtil {
 public:
  static constexpr int32_t GLOBAL_LENGTH = 1 << 25;

  // Before Init and after Release the conversions of latitudes give 0. The texts aren't read.
  static bool Init(const std::string& = {}, const std::string& = {});
  static void Release();

  // The side of a tile at zoom 0 in global units, rounded down to a power of two.
  static void SetTileSize(int32_t side);
  static int32_t GetTileSize();

  static int32_t earthLonToGlobal(int32_t longitude);
  static int32_t earthLatToGlobal(int32_t latitude);
  static int32_t globalLonToEarth(int32_t x);
  static int32_t globalLatToEarth(int32_t y);

  // Column and row.
  static int32_t calcGlobalXIndex(int32_t x, int32_t zoom);
  static int32_t calcGlobalYIndex(int32_t y, int32_t zoom);
  // Both 0 for a zoom level that the grid doesn't have.
  static void calcIndexRange(int32_t zoom, int32_t& columns, int32_t& rows);
  static int32_t calcGlobalCenterByIndex(int32_t index, int32_t zoom);
  // The tile, widened by 2^zoom global units on each side that isn't the edge of the grid.
  static void calcEarthBoundBoxOfTile(int64_t key, int32_t& minLat, int32_t& minLon,
                                      int32_t& maxLat, int32_t& maxLon);
};

}  // namespace Qz::Navigation
