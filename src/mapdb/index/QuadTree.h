#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/index/KeyLib.h"

namespace Qz::MapDb::KeyLib {

// Coordinates here are those of the key plane: x the longitude from the key box's west edge on, y
// the latitude. Boxes are BinRectangles of such points.

// A corridor on the key plane: a line with a half-width in either direction.
struct KeyBandHull {
  int32_t halfWidth = 0, halfHeight = 0;
  std::vector<BinPoint> points;
  BinRectangle box;  // of the points
};

// One cell of the tree. It takes objects that reach past its edges by up to its margin, so that an
// object across an edge need not go to a far larger cell.
struct Cell {
  BinRectangle box;
  int32_t margin = 0;
  int level = 0;
  int state = 0;  // of the Hilbert curve
  Key first = 0;  // the lowest key of the cells below this one

  BinRectangle loose() const {
    return {box.min.x - margin, box.min.y - margin, box.max.x + margin, box.max.y + margin};
  }
};

// The keys that are in use, in rising order, as the files hold them: with four other bytes behind
// each. They let a query pass over the empty parts of the tree.
struct UsedKeys {
  const uint8_t* items = nullptr;
  uint32_t count = 0;

  uint32_t KeyAt(uint32_t i) const { return LoadLittle<uint32_t>(items + i * size_t{8}); }
  // The first place of [first, end) with a key not below the key, else end.
  uint32_t LowerBound(uint32_t first, uint32_t end, Key key) const;
};

// The quadtree over a root box. Its keys count the cells of the levels firstLevel to deepestLevel
// in post-order, children along a Hilbert curve: the cells below a cell have consecutive keys that
// end with its own, and neighbours mostly have near ones. Constant after construction.
class QuadTree {
 public:
  static constexpr int levelLimit = 15;  // keys have 32 bits in the files

  QuadTree() = default;
  // 0 <= firstLevel <= deepestLevel <= levelLimit.
  QuadTree(const BinRectangle& root, int32_t rootMargin, int firstLevel, int deepestLevel);

  const Cell& Root() const { return root_; }
  int DeepestLevel() const { return deepest_; }
  // The position-th cell below, 0 to 3, in the order of their keys.
  Cell Child(const Cell& parent, int position) const;
  Key KeysBelow(int level) const { return counts_[level]; }  // of a cell there, with its own
  bool HasKey(const Cell& cell) const { return cell.level >= firstKeyed_; }
  Key LastKey(const Cell& cell) const { return cell.first + counts_[cell.level] - 1; }  // its own

  // The key of the deepest cell that takes the object, of several the last one; else noKey.
  Key KeyForObject(const BinPoint& point) const;
  Key KeyForObject(const BinRectangle& box) const;

  // Appends the ranges of all keys whose objects may lie in the area; with used keys, only as far
  // as there are any. The ratio says how small the cells get, against the area's outline, before
  // they are taken as a whole.
  void KeysForQuery(const BinPoint& point, float ratio, const UsedKeys* used,
                    std::vector<SpatialKeyRange>& ranges) const;
  void KeysForQuery(const BinRectangle& box, float ratio, const UsedKeys* used,
                    std::vector<SpatialKeyRange>& ranges) const;
  void KeysForQuery(const KeyBandHull& hull, float ratio, const UsedKeys* used,
                    std::vector<SpatialKeyRange>& ranges) const;

  // The cell of a key, or the one of level depth + 1 that it lies in; false when no cell has it.
  bool FindCell(Key key, int depth, Cell& cell) const;

  // The point moved onto the edges of its cell at the given depth that are nearer than the factor
  // times a quarter of the cell's perimeter.
  BinPoint Snap(const BinPoint& point, int depth, double factor) const;

 private:
  Cell root_;
  int firstKeyed_ = 0;
  int deepest_ = 0;
  std::array<Key, levelLimit + 1> counts_{};  // keys in the tree below a cell, by its level
};

}  // namespace Qz::MapDb::KeyLib
