/*
 * Numbers the cells of a quadtree and answers two kinds of question with it: which key an object
 * is filed under, and which key ranges a query must read. Both go down from the root through
 * Child, which derives box, margin, curve state and first key of a cell from its parent; cells are
 * not stored. The area types give one common interface to points, boxes and corridors, so that the
 * searches are written once as templates. Filing and querying both test the loose box of a cell,
 * and they must agree on that, or queries would miss objects that reach past an edge.
 */
#include "mapdb/index/QuadTree.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "mapdb/index/FirstWith.h"

namespace Qz::MapDb::KeyLib {
namespace {

using Relation = BinRectangle::Relation;

// By the state of the curve in a cell: its quadrants in the order of their keys (0 north-west, 1
// north-east, 2 south-west, 3 south-east), and the states there.
constexpr uint8_t quadrants[4][4] = {{0, 2, 3, 1}, {3, 1, 0, 2}, {0, 1, 3, 2}, {3, 2, 0, 1}};
constexpr uint8_t nextStates[4][4] = {{2, 0, 0, 3}, {3, 1, 1, 2}, {0, 2, 2, 1}, {1, 3, 3, 0}};

double perimeter(const BinRectangle& box) {
  return 2.0 * (static_cast<double>(box.max.x) - box.min.x + box.max.y - box.min.y);
}

// The areas of queries: how they lie to a cell, and how long their outline is.
struct PointArea {
  const BinPoint& point;

  Relation relate(const BinRectangle& cell) const {
    return cell.Contains(point) ? Relation::Inside : Relation::Disjoint;
  }
  // With an outline of 0 the size test in the search does not stop a point query, which goes on to
  // the deepest level.
  double outline() const { return 0; }
};

struct BoxArea {
  const BinRectangle& box;

  Relation relate(const BinRectangle& cell) const { return cell.GetRelationship(box); }
  double outline() const { return perimeter(box); }
};

struct HullArea {
  const KeyBandHull& hull;

  // The cell is widened in place of the line.
  Relation relate(const BinRectangle& cell) const {
    // Widening the cell by the half-widths lets the corridor be tested as a plain line. Inside and
    // Around are not reported, so a corridor query divides cells until they are small enough or
    // the deepest.
    const BinRectangle wide(cell.min.x - hull.halfWidth, cell.min.y - hull.halfHeight,
                            cell.max.x + hull.halfWidth, cell.max.y + hull.halfHeight);
    if (wide.max.x < hull.box.min.x || hull.box.max.x < wide.min.x || wide.max.y < hull.box.min.y ||
        hull.box.max.y < wide.min.y)
      return Relation::Disjoint;
    int before = 0;
    for (size_t i = 0; i < hull.points.size(); ++i) {
      const int sides = wide.GetPositionCode(hull.points[i]);
      if (sides == 0) return Relation::Partial;
      // Two points beyond the same side of the box cannot have a line between them that meets it,
      // which saves the exact test.
      if (i > 0 && (before & sides) == 0 &&
          wide.IsEdgeIntersected({hull.points[i - 1], hull.points[i]}))
        return Relation::Partial;
      before = sides;
    }
    return Relation::Disjoint;
  }
  double outline() const { return perimeter(hull.box); }
};

// Goes down the tree with the used keys of each cell: those from first up to, not including, end.
// Without a list of them every cell counts as used.
template <typename Area>
class QueryKeySearch {
 public:
  QueryKeySearch(const QuadTree& tree, const Area& area, float ratio, const UsedKeys* used,
                 std::vector<SpatialKeyRange>& ranges)
      : tree_(tree),
        area_(area),
        outline_(area.outline()),
        ratio_(ratio),
        used_(used),
        ranges_(ranges),
        before_(ranges.size()) {}

  void run() {
    // Used keys beyond the tree are left out. Without a list, the places 0 to 1 stand for a cell
    // that is not empty, and they stay the same all the way down.
    const uint32_t end = used_ ? used_->LowerBound(0, used_->count, tree_.KeysBelow(0)) : 1;
    if (end > 0) visit(tree_.Root(), 0, end);
  }

 private:
  void visit(const Cell& cell, uint32_t first, uint32_t end) {
    const Relation relation = area_.relate(cell.loose());
    if (relation == Relation::Disjoint) return;
    // A cell that the area encloses is taken whole, as is one that is small against the area. With
    // a ratio of 0.5 and an outline of 100, cells with a perimeter of 200 or more are divided.
    const bool divide = relation != Relation::Around && cell.level < tree_.DeepestLevel() &&
                        perimeter(cell.box) * ratio_ >= outline_;
    if (!divide) {
      push({cell.first, tree_.LastKey(cell)}, first, end);
      return;
    }
    Key next = cell.first;
    for (int position = 0; position < 4; ++position) {
      // next is the first key behind the child. After four children it is the cell's own key, if
      // it has one: with first 0 and one key in each child it goes 1, 2, 3, 4, and 4 is the last
      // of the five keys. Used keys still left after the loop are therefore the cell's own.
      next += tree_.KeysBelow(cell.level + 1);
      const uint32_t childEnd = used_ ? used_->LowerBound(first, end, next) : end;
      if (first != childEnd) visit(tree_.Child(cell, position), first, childEnd);
      if (used_) first = childEnd;
    }
    if (first != end && tree_.HasKey(cell)) push({next, next}, first, end);
  }

  // Ranges come in rising order.
  void push(SpatialKeyRange range, uint32_t first, uint32_t end) {
    if (used_) range = {used_->KeyAt(first), used_->KeyAt(end - 1)};
    // Ranges the caller already had are not extended. With a list, neighbouring places count as
    // adjoining: of used keys 3, 9 and 20, taking 3 and then 9 gives the range 3-9, as nothing
    // between them is in use.
    const bool follows = ranges_.size() > before_ &&
                         (used_ ? first == end_ : range.first <= ranges_.back().last + 1);
    if (follows)
      ranges_.back().last = range.last;
    else
      ranges_.push_back(range);
    end_ = end;
  }

  const QuadTree& tree_;
  const Area area_;
  const double outline_;
  const double ratio_;
  const UsedKeys* const used_;
  std::vector<SpatialKeyRange>& ranges_;
  const size_t before_;
  uint32_t end_ = 0;  // of the last range
};

template <typename Area>
void findDeepest(const QuadTree& tree, const Area& area, const Cell& cell, int& level, Key& key) {
  // The loose box of a child lies within that of its parent, so an object that does not fit here
  // fits nowhere below.
  if (area.relate(cell.loose()) != Relation::Inside) return;
  // Equality lets a later cell of the same level win. When the deepest cell found has no key, the
  // result is noKey.
  if (cell.level >= level) {
    level = cell.level;
    key = tree.HasKey(cell) ? tree.LastKey(cell) : noKey;
  }
  if (cell.level == tree.DeepestLevel()) return;
  for (int position = 0; position < 4; ++position)
    findDeepest(tree, area, tree.Child(cell, position), level, key);
}

}  // namespace

uint32_t UsedKeys::LowerBound(uint32_t first, uint32_t end, Key wanted) const {
  return FirstWith(first, end, [&](uint32_t i) { return KeyAt(i) >= wanted; });
}

QuadTree::QuadTree(const BinRectangle& root, int32_t rootMargin, int firstLevel, int deepestLevel)
    : firstKeyed_(firstLevel), deepest_(deepestLevel) {
  root_.box = root;
  root_.margin = rootMargin;
  // Each level below a cell has four times the cells of the one above, and only levels with keys
  // count. With levels 1 to 2 a deepest cell counts 1, a cell of level 1 counts 1 + 4 = 5 and the
  // root 4 + 16 = 20.
  for (int level = 0; level <= deepestLevel; ++level)
    for (int keyed = std::max(level, firstLevel); keyed <= deepestLevel; ++keyed)
      counts_[level] += Key{1} << 2 * (keyed - level);
}

Cell QuadTree::Child(const Cell& parent, int position) const {
  const int quadrant = quadrants[parent.state][position];
  // Halving before adding keeps the sum within 32 bits. For odd edges the middle may be off by
  // one, but all four children use the same one and so leave no gap.
  const int32_t midX = parent.box.min.x / 2 + parent.box.max.x / 2;
  const int32_t midY = parent.box.min.y / 2 + parent.box.max.y / 2;
  Cell cell;
  cell.box = parent.box;
  (quadrant & 1 ? cell.box.min.x : cell.box.max.x) = midX;
  (quadrant & 2 ? cell.box.max.y : cell.box.min.y) = midY;
  cell.margin = parent.margin / 2;
  cell.level = parent.level + 1;
  cell.state = nextStates[parent.state][position];
  cell.first = parent.first + static_cast<Key>(position) * counts_[cell.level];
  return cell;
}

Key QuadTree::KeyForObject(const BinPoint& point) const {
  int level = 0;
  Key key = noKey;
  findDeepest(*this, PointArea{point}, root_, level, key);
  return key;
}

Key QuadTree::KeyForObject(const BinRectangle& box) const {
  int level = 0;
  Key key = noKey;
  findDeepest(*this, BoxArea{box}, root_, level, key);
  return key;
}

void QuadTree::KeysForQuery(const BinPoint& point, float ratio, const UsedKeys* used,
                            std::vector<SpatialKeyRange>& ranges) const {
  QueryKeySearch(*this, PointArea{point}, ratio, used, ranges).run();
}

void QuadTree::KeysForQuery(const BinRectangle& box, float ratio, const UsedKeys* used,
                            std::vector<SpatialKeyRange>& ranges) const {
  QueryKeySearch(*this, BoxArea{box}, ratio, used, ranges).run();
}

void QuadTree::KeysForQuery(const KeyBandHull& hull, float ratio, const UsedKeys* used,
                            std::vector<SpatialKeyRange>& ranges) const {
  QueryKeySearch(*this, HullArea{hull}, ratio, used, ranges).run();
}

bool QuadTree::FindCell(Key key, int depth, Cell& cell) const {
  cell = root_;
  if (key > LastKey(cell)) return false;
  while (cell.level <= depth && !(HasKey(cell) && key == LastKey(cell))) {
    if (cell.level == deepest_) return false;
    int position = 0;
    // Skips the children whose keys all lie below the wanted one. With 5 keys in each child and 12
    // left, two are skipped and position 2 remains.
    for (Key left = key - cell.first; left >= counts_[cell.level + 1]; ++position)
      left -= counts_[cell.level + 1];
    cell = Child(cell, position);
  }
  return true;
}

BinPoint QuadTree::Snap(const BinPoint& point, int depth, double factor) const {
  if (!root_.box.Contains(point)) return point;
  Cell cell = root_;
  while (cell.level < std::min(depth, deepest_)) {
    int position = 0;
    while (position < 3 && !Child(cell, position).box.Contains(point)) ++position;
    cell = Child(cell, position);
  }
  // A quarter of the perimeter is the mean side length. A cell of 100 by 60 has a mean of 80, so a
  // factor of 0.1 moves coordinates less than 8 from an edge onto it; the lower edge goes first.
  const double reach = factor * perimeter(cell.box) * 0.25;
  const auto snap = [reach](int32_t value, int32_t low, int32_t high) {
    if (value - low < reach) return low;
    return high - value < reach ? high : value;
  };
  return {snap(point.x, cell.box.min.x, cell.box.max.x),
          snap(point.y, cell.box.min.y, cell.box.max.y)};
}

}  // namespace Qz::MapDb::KeyLib
