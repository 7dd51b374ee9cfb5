#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/index/QuadTree.h"

namespace Qz::MapDb::KeyLib {

// The key of the cell nearest to the point whose key no used range holds; of several cells the
// highest key. The distance is that to the cell with its margin, in metres. noKey when none is left
// or the point lies outside the tree. The ranges are sorted.
Key FindNearestKey(const QuadTree& tree, const BinPoint& point,
                   const std::vector<SpatialKeyRange>& used, uint64_t& distance);

}  // namespace Qz::MapDb::KeyLib
