/*
 * Does the arithmetic of a square tile grid by shifts, which works because the sides are powers of
 * two. One shared instance holds the tile size as a number of bits, on which counts, indexes and
 * boxes depend.
 */
#include "engine/geometry/TileUtil.h"

#include <bit>
#include <utility>

namespace micro {

namespace Mercator = Qz::Foundation::Mercator;

TileUtil* TileUtil::GetInstance() {
  static TileUtil grid;
  return &grid;
}

void TileUtil::SetTileSize(int32_t size) {
  // A size of 300 takes 9 bits and gives 8, a side of 256.
  sizeBits_ = size > 1 ? static_cast<int>(std::bit_width(static_cast<uint32_t>(size))) - 1 : 0;
}

int32_t TileUtil::TileCount(int level) const {
  // Shifting a 32-bit number by a negative count or by 32 is undefined, hence the bounds.
  return level >= 0 && level < 32 ? Mercator::worldSize >> sizeBits_ >> level : 0;
}

void TileUtil::calcIndexRange(int level, int32_t& countX, int32_t& countY) const {
  countX = countY = TileCount(level);
}

void TileUtil::calcEarthBoundBoxOfTile(int32_t x, int32_t y, int level, int32_t& minLat,
                                       int32_t& minLon, int32_t& maxLat, int32_t& maxLon) const {
  const auto span = [&](int32_t index) {
    // At level 2 with 8 size bits a pixel is 4 units and a side 1024, so tile 1 spans 1020 to 2052
    // with its margins.
    const int64_t pixel = int64_t{1} << level, side = pixel << sizeBits_;
    const bool isFirst = index == 0, isLast = !isFirst && index == TileCount(level) - 1;
    const int64_t start = index * side;
    return std::pair{isFirst ? start : start - pixel, start + side + (isLast ? 0 : pixel)};
  };
  const auto [west, east] = span(x);
  const auto [north, south] = span(y);
  // Global y grows southward, so the larger end of the row gives the smaller latitude.
  minLat = Mercator::globalToLat(south);
  maxLat = Mercator::globalToLat(north);
  minLon = Mercator::globalToLon(west);
  maxLon = Mercator::globalToLon(east);
}

}  // namespace micro
