/*
 * Cuts a polygon into pieces by cells of the quadtree, going down from the root with the list of
 * segments that touch each cell. A child gets its segments from the list of its parent, so the
 * lists shrink on the way down. A cell is either recorded or divided, never both, and children are
 * visited in key order, which gives the result its order. Recording turns the segment list into
 * whole rings and stretches.
 */
#include "mapdb/index/PolygonSplit.h"

#include <algorithm>

namespace Qz::MapDb::KeyLib {
namespace {

// The boundary inside a cell: the segments of the polygon with a piece there, in ascending order.
// Segment i begins at point i.
using Segments = std::vector<uint32_t>;

class PolygonSplitter {
 public:
  PolygonSplitter(const QuadTree& tree, const BinPolygon& polygon, uint32_t pointLimit)
      : tree_(tree), polygon_(polygon), pointLimit_(pointLimit) {}

  std::vector<PolygonCell> run() {
    Segments all(polygon_.ends.back());
    for (uint32_t i = 0; i < all.size(); ++i) all[i] = i;
    visit({tree_.Root(), select(tree_.Root().box, all)});
    // This empties the member, so a splitter is good for one run.
    return std::move(cells_);
  }

 private:
  struct Part {
    Cell cell;
    Segments segments;  // none: the cell lies wholly in the area
  };

  size_t ringOf(uint32_t point) const {
    // ends holds for each ring the index behind its last point. With ends 4 and 7, point 3 is in
    // ring 0 and point 4 in ring 1; the point after 6 is 4 again.
    return static_cast<size_t>(std::upper_bound(polygon_.ends.begin(), polygon_.ends.end(), point) -
                               polygon_.ends.begin());
  }
  uint32_t after(uint32_t point, size_t ring) const {
    if (point + 1 < polygon_.ends[ring]) return point + 1;
    return ring == 0 ? 0 : polygon_.ends[ring - 1];
  }

  Segments select(const BinRectangle& box, const Segments& from) const {
    Segments found;
    BinSegment piece;
    for (const uint32_t i : from)
      if (box.TrimEx({polygon_.points[i], polygon_.points[after(i, ringOf(i))]}, piece))
        found.push_back(i);
    return found;
  }

  bool contains(const BinRectangle& box) const {
    // One point can speak for the whole box only because visit asks this for boxes without any
    // boundary. It must lie in ring 0 and in none of the others, which are holes.
    const double x = (static_cast<double>(box.min.x) + box.max.x) / 2;
    const double y = (static_cast<double>(box.min.y) + box.max.y) / 2;
    for (size_t i = 0; i < polygon_.ends.size(); ++i)
      if (polygon_.ring(i).Contains(x, y) != (i == 0)) return false;
    return true;
  }

  void visit(const Part& part) {
    std::vector<Part> below;
    if (part.cell.level < tree_.DeepestLevel())
      for (int position = 0; position < 4; ++position) {
        const Cell cell = tree_.Child(part.cell, position);
        Segments segments = select(cell.box, part.segments);
        if (!segments.empty() || contains(cell.box)) below.push_back({cell, std::move(segments)});
      }
    // At the deepest level below stays empty, so the cell is taken however many segments it has.
    // When just one child has a share in the area, the search goes on to that child, since its
    // smaller cell holds the same piece. A cell without a key is divided whatever its size.
    const bool small = below.empty() || part.segments.size() <= pointLimit_;
    if (small && below.size() != 1 && tree_.HasKey(part.cell))
      record(part);
    else
      for (const Part& next : below) visit(next);
  }

  void record(const Part& part) {
    PolygonCell& cell = cells_.emplace_back();
    cell.key = tree_.LastKey(part.cell);
    cell.box = part.cell.box;
    for (auto begin = part.segments.begin(); begin != part.segments.end();) {
      const size_t ring = ringOf(*begin);
      // The segments ascend, so those of one ring stand together and end before the first index of
      // the next ring.
      const auto end = std::lower_bound(begin, part.segments.end(), polygon_.ends[ring]);
      addRing(cell, ring, {begin, end});
      begin = end;
    }
  }

  // Joins consecutive segments of one ring to stretches.
  void addRing(PolygonCell& cell, size_t ring, const Segments& segments) const {
    const BinRing whole = polygon_.ring(ring);
    if (segments.size() == whole.count) {
      const auto outside = std::find_if(segments.begin(), segments.end(), [&](uint32_t i) {
        return !cell.box.Contains(polygon_.points[i]);
      });
      if (outside != segments.end())
        cell.pairs.push_back({*outside, *outside});  // all around, from a point outside
      else if (ring > 0)
        cell.wholeRings.push_back(static_cast<uint32_t>(ring));
      else  // only holes can be listed; readers join the two stretches to the whole outline
        cell.pairs.insert(cell.pairs.end(), {{0, whole.count - 1}, {whole.count - 1, 0}});
      return;
    }
    const size_t first = cell.pairs.size();
    for (const uint32_t i : segments) {
      // In a ring of points 0 to 5, segments 0, 1, 4, 5 give the stretches 0-2 and 4-0. The step
      // below then joins them to 4-2.
      if (cell.pairs.size() == first || cell.pairs.back().exit != i) cell.pairs.push_back({i, i});
      cell.pairs.back().exit = after(i, ring);
    }
    // The last stretch may go on through the ring's first point.
    if (cell.pairs.size() > first + 1 && cell.pairs.back().exit == cell.pairs[first].entry) {
      cell.pairs[first].entry = cell.pairs.back().entry;
      cell.pairs.pop_back();
    }
  }

  const QuadTree& tree_;
  const BinPolygon& polygon_;
  const uint32_t pointLimit_;
  std::vector<PolygonCell> cells_;
};

}  // namespace

std::vector<PolygonCell> SplitPolygon(const QuadTree& tree, const BinPolygon& polygon,
                                      uint32_t pointLimit) {
  // The splitter reads the last end and takes ring 0 as the outline, so both must exist.
  if (polygon.ends.empty() || polygon.ends.back() == 0) return {};
  return PolygonSplitter(tree, polygon, pointLimit).run();
}

}  // namespace Qz::MapDb::KeyLib
