#include "geometry/Polyline.h"

#include <algorithm>

namespace Qz::math {
namespace {

// At six vertices a dash, more would crowd everything else out of a tile's buffer.
constexpr double mostDashes = 20'000;

// Finds points at growing distances in one walk along an edge of two points or more.
class Walker {
 public:
  explicit Walker(const Polyline& edge)
      : to_(edge.begin() + 1), last_(edge.end() - 1), end_(magnitude(*to_ - edge.front())) {}

  Point3d pointAt(double distance) {
    while (distance > end_ && to_ != last_) {
      ++to_;
      start_ = end_;
      end_ += magnitude(to_[0] - to_[-1]);
    }
    if (end_ == start_) return *to_;
    return to_[-1] + (to_[0] - to_[-1]) * ((distance - start_) / (end_ - start_));
  }

 private:
  Polyline::const_iterator to_, last_;
  double start_ = 0, end_;  // the distances of the segment that ends at to_
};

}  // namespace

double length(const Polyline& edge) {
  double sum = 0;
  for (size_t i = 1; i < edge.size(); ++i) sum += magnitude(edge[i] - edge[i - 1]);
  return sum;
}

Point3d findPointAlongLinearSpline(double distance, const Polyline& edge) {
  if (edge.size() < 2) return edge.empty() ? Point3d() : edge.front();
  return Walker(edge).pointAt(distance);
}

Polyline dash(const Polyline& edge, double onLength, double offLength) {
  if (edge.size() < 2) return edge;
  const double period = onLength + offLength;
  if (period == 0) return {};
  const double total = length(edge);
  const double periods = std::floor(total / period);
  Polyline ends{edge.front()};
  if (periods > 0 && periods <= mostDashes) {
    const double firstGap = (total - periods * period) / 2 + onLength / 2;
    Walker walker(edge);
    for (int i = 0; i < periods; ++i) {
      ends.push_back(walker.pointAt(firstGap + i * period));
      ends.push_back(walker.pointAt(firstGap + i * period + offLength));
    }
  }
  ends.push_back(edge.back());
  return ends;
}

std::pair<Point3d, Point3d> FindBounds(const Polyline& points) {
  if (points.empty()) return {};
  Point3d least = points.front(), greatest = points.front();
  for (const Point3d& point : points) {
    for (int i = 0; i < 3; ++i) {
      least[i] = std::min(least[i], point[i]);
      greatest[i] = std::max(greatest[i], point[i]);
    }
  }
  return {least, greatest};
}

}  // namespace Qz::math
