/*
 * Tells how points, boxes, segments and lines lie to a box, and joins boxes. Segments and lines
 * are sorted out by position codes first, and the edges are tested only when the codes leave the
 * answer open.
 */
#include "mapdb/geometry/BinRectangle.h"

#include <algorithm>

namespace Qz::MapDb {
namespace {

bool hasExtent(const BinRectangle& box) { return box.min.x < box.max.x && box.min.y < box.max.y; }

}  // namespace

int BinRectangle::OnBoxCorner(const BinPoint& p) const {
  for (const int number : {0, 2, 3, 1})
    if (p == Corner(number)) return number;
  return 5;
}

// Each edge leaves out one of its ends, so a corner belongs to one edge: (min.x, max.y) is on edge
// 1, not 0. 6 means no edge.
int BinRectangle::OnBoxEdge(const BinPoint& p) const {
  if (p.x == min.x && p.y < max.y) return 0;
  if (p.y == max.y && p.x < max.x) return 1;
  if (p.x == max.x && p.y > min.y) return 2;
  if (p.y == min.y && p.x > min.x) return 3;
  return 6;
}

bool BinRectangle::Contains(const BinPolyline& line) const {
  return std::all_of(line.points, line.points + line.count,
                     [this](const BinPoint& p) { return Contains(p); });
}

bool BinRectangle::Overlap(const BinRectangle& other, BinRectangle& common) const {
  if (!IsOverlap(other)) return false;
  common = {std::max(min.x, other.min.x), std::max(min.y, other.min.y),
            std::min(max.x, other.max.x), std::min(max.y, other.max.y)};
  return true;
}

// A box without width or height adds nothing and is replaced, not joined, when it is this one.
void BinRectangle::Union(const BinRectangle& other) {
  if (!hasExtent(other)) return;
  if (!hasExtent(*this)) {
    *this = other;
    return;
  }
  min = {std::min(min.x, other.min.x), std::min(min.y, other.min.y)};
  max = {std::max(max.x, other.max.x), std::max(max.y, other.max.y)};
}

void BinRectangle::Union(const BinPoint& point) { Union(&point, 1); }

void BinRectangle::Union(const BinPoint* points, size_t count) {
  if (!points) return;
  // While both corners are invalid, each point replaces them; from the first valid point on, the
  // box only grows.
  const BinPoint* const end = points + count;
  while (points != end && !min.IsValid() && !max.IsValid()) min = max = *points++;
  for (; points != end; ++points) {
    min = {std::min(min.x, points->x), std::min(min.y, points->y)};
    max = {std::max(max.x, points->x), std::max(max.y, points->y)};
  }
}

// Inside means that the other box lies in this one, Around the reverse. Equal boxes give Inside,
// which is tested first.
BinRectangle::Relation BinRectangle::GetRelationship(const BinRectangle& other) const {
  const auto holds = [](const BinRectangle& a, const BinRectangle& b) {
    return a.Contains(b.min) && a.max.x >= b.max.x && a.max.y >= b.max.y;
  };
  if (!IsOverlap(other)) return Disjoint;
  return holds(*this, other) ? Inside : holds(other, *this) ? Around : Partial;
}

BinRectangle::Relation BinRectangle::GetRelationship(const BinSegment& segment) const {
  const int from = GetPositionCode(segment.start), to = GetPositionCode(segment.end);
  if (from & to) return Disjoint;
  if (from == 0 && to == 0) return Inside;
  // Both ends outside without a common bit prove nothing: for a box from 0 to 10, (-2, 5) to (5,
  // 12) cuts a corner, but (-5, 8) to (5, 18) misses it.
  return from == 0 || to == 0 || IsEdgeIntersected(segment) ? Partial : Disjoint;
}

BinRectangle::Relation BinRectangle::GetRelationship(const BinPolyline& line) const {
  if (line.count < 2) return Inside;
  uint32_t inside = 0;
  int from = GetPositionCode(line.points[0]);
  for (uint32_t i = 1; i < line.count; ++i) {
    const int to = GetPositionCode(line.points[i]);
    if (from == 0 && to == 0) {
      ++inside;
    } else if (from & to) {
      if (inside > 0) return Partial;
    } else if (IsEdgeIntersected({line.points[i - 1], line.points[i]})) {
      return Partial;
    }
    from = to;
  }
  // A line of n points has n - 1 segments, and all must have been counted as inside.
  return inside + 1 == line.count ? Inside : Disjoint;
}

// A segment wholly within the box crosses no edge, so callers settle that case first.
bool BinRectangle::IsEdgeIntersected(const BinSegment& segment) const {
  for (int edge = 0; edge < 4; ++edge)
    if (segment.IsCross({Corner(edge), Corner((edge + 1) % 4)})) return true;
  return false;
}

}  // namespace Qz::MapDb
