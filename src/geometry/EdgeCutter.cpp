#include "geometry/EdgeCutter.h"

#include <iterator>
#include <limits>
#include <vector>

#include "foundation/log/TopicLog.h"

namespace Qz::math::edge_cutter {
namespace {

const Foundation::Topic topic("QzMapRouteQuadTree");

std::string text(const Point3d& p) {
  std::ostringstream stream;
  stream << "(" << p.x() << ", " << p.y() << ")";
  return stream.str();
}

template <int Axis>
void cutRun(const Segment& run, double value, std::pair<Edge, Edge>& halves) {
  const auto sideOf = [value](PointIterator p) {
    return value < (*p)[Axis] ? eSideHigh : eSideLow;
  };
  PointIterator start = run.first;
  for (PointIterator from = run.first; from != run.last;) {
    const PointIterator to = std::next(from);
    if (sideOf(from) != sideOf(to)) {
      const auto crossing = cutSegment<Axis>(*from, *to, value);
      const PointIterator border = crossing ? halves.first.points->insert(to, *crossing) : to;
      add(halves, sideOf(from), start, border);
      start = border;
    }
    from = to;
  }
  if (start != run.last) add(halves, sideOf(run.last), start, run.last);
}

}  // namespace

size_t size(const Segment& segment) { return std::distance(segment.first, segment.last) + 1; }

void add(std::pair<Edge, Edge>& edges, eSide side, PointIterator first, PointIterator last) {
  auto& segments = (side == eSideLow ? edges.first : edges.second).segments;
  if (!segments) segments = std::make_shared<std::deque<Segment>>();
  segments->push_back({first, last});
}

template <int Axis>
std::pair<Edge, Edge> cutEdge(const Edge& edge, double value) {
  if (!edge.points || !edge.segments) return {};
  std::pair<Edge, Edge> halves{{edge.points, nullptr}, {edge.points, nullptr}};
  for (const Segment& run : *edge.segments) cutRun<Axis>(run, value, halves);
  return halves;
}

template std::pair<Edge, Edge> cutEdge<0>(const Edge&, double);
template std::pair<Edge, Edge> cutEdge<1>(const Edge&, double);

double getDistanceSquared(const Point3d& p, const Point3d& a, const Point3d& b) {
  constexpr double epsilon = std::numeric_limits<double>::epsilon();
  const Vec2d chord = noZ(b - a);
  if (std::abs(chord.x()) <= epsilon && std::abs(chord.y()) <= epsilon) return dot(p - a, p - a);
  const double area = cross(chord, noZ(p - a));
  return area * area / dot(chord, chord);
}

std::pair<PointIterator, double> findFarthest(const Segment& segment) {
  PointIterator farthest = segment.last;
  double best = 0;
  if (segment.first == segment.last) return {farthest, best};
  for (PointIterator p = std::next(segment.first); p != segment.last; ++p) {
    const double squared = getDistanceSquared(*p, *segment.first, *segment.last);
    if (squared > best) {
      best = squared;
      farthest = p;
    }
  }
  return {farthest, std::sqrt(best)};
}

// Douglas and Peucker, with a stack of its own: a long route may split as deep as it has points.
Point3dDeqPtr simplify(const Segment& segment, const Vec3d& offset, double tolerance) {
  auto kept = std::make_shared<Polyline>();
  for (std::vector<Segment> open{segment}; !open.empty();) {
    const Segment run = open.back();
    open.pop_back();
    const auto [farthest, distance] = findFarthest(run);
    if (farthest == run.last || tolerance > distance) {
      kept->push_back(*run.first - offset);
      QZ_LOG(topic, Verbose) << "pushing point " << text(*run.first);
    } else {
      QZ_LOG(topic, Verbose) << "recursing: \n\t" << text(*run.first) << "\n\t" << text(*farthest)
                             << "\n\t" << text(*run.last) << "\n";
      open.push_back({farthest, run.last});
      open.push_back({run.first, farthest});
    }
  }
  if (segment.first != segment.last) kept->push_back(*segment.last - offset);
  return kept;
}

}  // namespace Qz::math::edge_cutter
