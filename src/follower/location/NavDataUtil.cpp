/*
 * Places global coordinates in a grid of square tiles whose sides are powers of two, so that
 * finding a tile is a mere shift. The side doubles with each zoom level from the one that
 * SetTileSize stores. Indexes, ranges, centres and boxes all get it from sideBits, so another tile
 * size changes what existing keys mean.
 */
#include "follower/location/NavDataUtil.h"

#include <algorithm>
#include <atomic>
#include <bit>

#include "foundation/util/Mercator.h"

namespace Qz::Navigation {

namespace {

namespace Mercator = Foundation::Mercator;
static_assert(NavDataUtil::GLOBAL_LENGTH == Mercator::worldSize);

constexpr int worldBits = 25;

std::atomic<bool> isInitialised = false;
std::atomic<int> tileBits = 0;  // of a tile's side at zoom 0

// Zoom levels come from outside, up to 255.
int sideBits(int32_t zoom) { return std::clamp<int64_t>(int64_t{zoom} + tileBits, 0, 31); }

struct Span {
  int32_t low;
  int32_t high;
};

// With a side of 4096 at zoom 0, tile 0 spans 0 to 4097 and tile 1 spans 4095 to 8193. A lone tile
// has its high end padded too, but the clamp takes that back.
Span widenedSpan(int32_t index, int32_t zoom, int32_t count) {
  const int64_t side = int64_t{1} << sideBits(zoom);
  const int64_t pad = int64_t{1} << std::min(zoom, 31);
  const int64_t centre = NavDataUtil::calcGlobalCenterByIndex(index, zoom);
  const auto inWorld = [](int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, 0, Mercator::worldSize));
  };
  return {inWorld(centre - side / 2 - (index == 0 ? 0 : pad)),
          inWorld(centre + side / 2 + (index != 0 && index == count - 1 ? 0 : pad))};
}

}  // namespace

bool NavDataUtil::Init(const std::string&, const std::string&) { return isInitialised = true; }

void NavDataUtil::Release() { isInitialised = false; }

void NavDataUtil::SetTileSize(int32_t side) {
  // The bit width less one is the logarithm rounded down: 5000 has 13 bits, so the side becomes
  // 4096. Zero and negative sides count as 1.
  tileBits = static_cast<int>(std::bit_width(static_cast<uint32_t>(std::max(side, 1)))) - 1;
}

int32_t NavDataUtil::GetTileSize() { return 1 << tileBits; }

int32_t NavDataUtil::earthLonToGlobal(int32_t longitude) {
  return Mercator::lonToGlobal(longitude);
}

int32_t NavDataUtil::earthLatToGlobal(int32_t latitude) {
  return isInitialised ? Mercator::latToGlobal(latitude) : 0;
}

int32_t NavDataUtil::globalLonToEarth(int32_t x) { return Mercator::globalToLon(x); }

int32_t NavDataUtil::globalLatToEarth(int32_t y) {
  return isInitialised ? Mercator::globalToLat(y) : 0;
}

int32_t NavDataUtil::calcGlobalXIndex(int32_t x, int32_t zoom) { return x >> sideBits(zoom); }

int32_t NavDataUtil::calcGlobalYIndex(int32_t y, int32_t zoom) { return y >> sideBits(zoom); }

void NavDataUtil::calcIndexRange(int32_t zoom, int32_t& columns, int32_t& rows) {
  const int bits = sideBits(zoom);
  columns = rows = zoom >= 0 && bits <= worldBits ? 1 << (worldBits - bits) : 0;
}

int32_t NavDataUtil::calcGlobalCenterByIndex(int32_t index, int32_t zoom) {
  // Tile 3 with a side of 4096 gives 7 * 4096 / 2 = 14336. Halving last keeps a side of 1 working.
  return static_cast<int32_t>(((2 * int64_t{index} + 1) << sideBits(zoom)) >> 1);
}

void NavDataUtil::calcEarthBoundBoxOfTile(int64_t key, int32_t& minLat, int32_t& minLon,
                                          int32_t& maxLat, int32_t& maxLon) {
  const auto zoom = static_cast<int32_t>(key & 0xFF);
  int32_t columns = 0, rows = 0;
  calcIndexRange(zoom, columns, rows);
  const Span x = widenedSpan(static_cast<int32_t>((key >> 32) & 0xFFFFFF), zoom, columns);
  const Span y = widenedSpan(static_cast<int32_t>((key >> 8) & 0xFFFFFF), zoom, rows);
  // Global y grows southwards, so the span's high end gives the least latitude.
  minLat = globalLatToEarth(y.high);
  minLon = globalLonToEarth(x.low);
  maxLat = globalLatToEarth(y.low);
  maxLon = globalLonToEarth(x.high);
}

}  // namespace Qz::Navigation
