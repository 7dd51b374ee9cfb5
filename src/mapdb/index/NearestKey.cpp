/*
 * Finds the free cell nearest to a point by going down the quadtree and cutting off branches that
 * cannot win. A search object holds the best key and distance so far while visit calls itself. The
 * loose box of a cell encloses those of its children, and its own key is the highest below it, so
 * distance and key of a cell bound what its whole branch can offer. Branches whose keys one used
 * range holds are dropped at once.
 */
#include "mapdb/index/NearestKey.h"

#include <algorithm>
#include <cmath>

#include "foundation/util/Earth.h"

namespace Qz::MapDb::KeyLib {
namespace {

using Foundation::Earth::Latitude;

constexpr double radiansPerMillionth = Foundation::Earth::radiansPerDegree / 1e6;

class NearestKeySearch {
 public:
  NearestKeySearch(const QuadTree& tree, const BinPoint& point,
                   const std::vector<SpatialKeyRange>& used)
      : tree_(tree), point_(point), used_(used), latitude_(point.y * radiansPerMillionth) {}

  void run() {
    const Cell& root = tree_.Root();
    if (!root.box.Contains(point_)) return;
    const Key key = tree_.LastKey(root);
    // The root has distance 0 and the highest key, so once it is taken nothing in the visit below
    // improves on it.
    if (tree_.HasKey(root) && useOf(key, key) == Use::None) take(key, 0);
    visit(root, true);
  }

  Key best = noKey;
  uint64_t distance = ~uint64_t{0};

 private:
  enum class Use { None, Part, All };

  struct Candidate {
    Cell cell;
    uint64_t distance;
    Use use;
  };

  void take(Key key, uint64_t metres) {
    best = key;
    distance = metres;
  }

  bool improves(Key key, uint64_t metres) const {
    return metres < distance || (metres == distance && key > best);
  }

  // How much of these keys one used range holds.
  Use useOf(Key first, Key last) const {
    // The ranges must be sorted and disjoint, so the first one that does not end before these keys
    // decides. With ranges 3-5 and 9-12, keys 6-8 find 9-12, which begins too late: None. Keys 4-8
    // find 3-5: Part.
    const auto range = std::lower_bound(
        used_.begin(), used_.end(), first,
        [](const SpatialKeyRange& candidate, Key key) { return candidate.last < key; });
    if (range == used_.end() || range->first > last) return Use::None;
    return range->first <= first && range->last >= last ? Use::All : Use::Part;
  }

  // Great-circle metres to the nearest place of the box, as the key plane sees it.
  uint64_t distanceTo(const BinRectangle& box) const {
    const BinPoint near(std::clamp(point_.x, box.min.x, box.max.x),
                        std::clamp(point_.y, box.min.y, box.max.y));
    if (near == point_) return 0;
    // The difference is taken in double, so that far apart coordinates cannot overflow.
    const double turn = (static_cast<double>(near.x) - point_.x) * radiansPerMillionth;
    return static_cast<uint64_t>(
        Foundation::Earth::distance(latitude_, Latitude(near.y * radiansPerMillionth), turn));
  }

  void visit(const Cell& parent, bool mayBeUsed) {
    if (parent.level == tree_.DeepestLevel()) return;
    Candidate candidates[4];  // the nearest first
    Candidate* end = candidates;
    for (int position = 0; position < 4; ++position) {
      const Cell cell = tree_.Child(parent, position);
      const Use use = mayBeUsed ? useOf(cell.first, tree_.LastKey(cell)) : Use::None;
      if (use == Use::All) continue;
      const uint64_t metres = distanceTo(cell.loose());
      Candidate* place = end++;
      // Insertion sort: distances 50, 20, 20 become 20, 20, 50, equal ones in the order of their
      // keys. Near cells first bring the distance down early, which cuts off more of the others.
      for (; place != candidates && metres < place[-1].distance; --place) *place = place[-1];
      *place = {cell, metres, use};
    }
    for (const Candidate* candidate = candidates; candidate != end; ++candidate) {
      // No cell below is nearer or has a higher key.
      const Key key = tree_.LastKey(candidate->cell);
      if (!improves(key, candidate->distance)) continue;
      // A cell with Use::None needs no second look at the ranges, nor do the cells below it.
      const bool used = candidate->use == Use::Part && useOf(key, key) != Use::None;
      if (tree_.HasKey(candidate->cell) && !used)
        take(key, candidate->distance);
      else
        visit(candidate->cell, candidate->use == Use::Part);
    }
  }

  const QuadTree& tree_;
  const BinPoint point_;
  const std::vector<SpatialKeyRange>& used_;
  const Latitude latitude_;
};

}  // namespace

Key FindNearestKey(const QuadTree& tree, const BinPoint& point,
                   const std::vector<SpatialKeyRange>& used, uint64_t& distance) {
  NearestKeySearch search(tree, point, used);
  search.run();
  distance = search.distance;
  return search.best;
}

}  // namespace Qz::MapDb::KeyLib
