#pragma once

#include "geometry/QuadCoord.h"

namespace Qz::math {

constexpr eQuadrant allQuadrants[] = {eQuadrantMinXMinY, eQuadrantMaxXMinY, eQuadrantMinXMaxY,
                                      eQuadrantMaxXMaxY};

// Which child of a tile's ancestor at a coarser level leads to the tile.
constexpr eQuadrant towards(const QuadCoord& coord, uint32_t ancestorLevel) {
  const uint32_t bit = coord.level - ancestorLevel - 1;
  return allQuadrants[(coord.x >> bit & 1) + 2 * (coord.y >> bit & 1)];
}

}  // namespace Qz::math
