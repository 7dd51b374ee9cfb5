#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/index/QuadTree.h"
#include "mapdb/records/EntryExitPair.h"

namespace Qz::MapDb::KeyLib {

// What one cell holds of an area: the holes that lie wholly in it, and stretches of other rings.
struct PolygonCell {
  Key key = noKey;
  BinRectangle box;
  std::vector<uint32_t> wholeRings;
  std::vector<EntryExitPair> pairs;
};

// Divides an area on the key plane among the cells of the tree, in the order of their keys. A cell
// is divided further while its part of the boundary has more than pointLimit points.
std::vector<PolygonCell> SplitPolygon(const QuadTree& tree, const BinPolygon& polygon,
                                      uint32_t pointLimit);

}  // namespace Qz::MapDb::KeyLib
