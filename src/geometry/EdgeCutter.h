#pragma once

#include <cstddef>
#include <deque>
#include <list>
#include <memory>
#include <optional>
#include <utility>

#include "geometry/Polyline.h"

// Cuts a line along the axes into runs over one shared list of points, and thins runs out. A cut
// inserts into the list, so all edges over one list are for one thread at a time.
namespace Qz::math::edge_cutter {

using Point3dListPtr = std::shared_ptr<std::list<Point3d>>;
using Point3dDeqPtr = std::shared_ptr<Polyline>;
using PointIterator = std::list<Point3d>::iterator;

// A run of points. It names its last point, not the one behind it: that one belongs to a neighbour,
// whose cuts insert before it.
struct Segment {
  PointIterator first, last;
};

struct Edge {
  Point3dListPtr points;
  std::shared_ptr<std::deque<Segment>> segments;  // null until the first is added
};

// Low holds what is not greater than the cut's value.
enum eSide { eSideLow, eSideHigh };

size_t size(const Segment& segment);
void add(std::pair<Edge, Edge>& edges, eSide side, PointIterator first, PointIterator last);

// Where p to q crosses x = value (axis 0) or y = value (axis 1), strictly between its ends.
template <int Axis, class T>
std::optional<Point<3, T>> cutSegment(const Point<3, T>& p, const Point<3, T>& q, Scalar<T> value) {
  const bool crosses = (p[Axis] < value && value < q[Axis]) || (q[Axis] < value && value < p[Axis]);
  if (!crosses) return std::nullopt;
  Point<3, T> crossing = p + (q - p) * ((value - p[Axis]) / (q[Axis] - p[Axis]));
  crossing[Axis] = value;
  return crossing;
}

// The pieces on the low and on the high side. Pieces that follow each other share a point.
template <int Axis>
std::pair<Edge, Edge> cutEdge(const Edge& edge, double value);

// From the line through a and b, seen from above; from a itself when both coincide there.
double getDistanceSquared(const Point3d& p, const Point3d& a, const Point3d& b);
// The inner point that lies farthest from the run's chord, and how far; the last point and 0 when
// none lies off it.
std::pair<PointIterator, double> findFarthest(const Segment& segment);
// The run without the points that stray less than the tolerance, moved by -offset.
Point3dDeqPtr simplify(const Segment& segment, const Vec3d& offset, double tolerance);

}  // namespace Qz::math::edge_cutter
