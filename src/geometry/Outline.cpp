/*
 * Shifts the segments of a polyline sideways in the x-y plane, once for each sign of the width,
 * and has intersect find where neighbouring shifted lines meet, so that both outlines gain a joint
 * per point.
 */
#include "geometry/Outline.h"

namespace Qz::math {
namespace {

// A negative distance lies to the left.
void appendOutline(const Polyline& edge, double distance, std::deque<EdgeJoint>& joints) {
  const auto segment = [&](size_t k) { return noZ(edge[k + 1] - edge[k]); };
  const auto beside = [&](size_t point, size_t k) {
    const Vec2d along = normalize(segment(k));
    return noZ(edge[point]) + Vec2d(along.y(), -along.x()) * distance;
  };
  const size_t last = edge.size() - 1;
  joints.push_back({{}, {}, {}, {}, beside(0, 0), 0.5});
  for (size_t i = 1; i < last; ++i) {
    // The point starts out as incomingEnd, which stands when the segments are parallel and
    // intersect writes nothing. For (0,0), (10,0), (10,10) at distance 1, the lines through
    // (10,-1) and (11,0) meet at (11,-1) with t -0.1.
    EdgeJoint j{beside(i, i - 1), beside(i, i), -segment(i - 1), segment(i), beside(i, i - 1)};
    intersect(j.incomingEnd, j.outgoingStart, j.incomingDirection, j.outgoingDirection, j.point,
              j.t);
    joints.push_back(j);
  }
  joints.push_back({{}, {}, {}, {}, beside(last, last - 1), 0.5});
}

}  // namespace

Point2d intersect(const Ray<2, double>& a, const Ray<2, double>& b) {
  return a.origin +
         a.direction * (cross(b.origin - a.origin, b.direction) / cross(a.direction, b.direction));
}

bool intersect(const Point2d& p1, const Point2d& p2, const Vec2d& d1, const Vec2d& d2,
               Point2d& point, double& t) {
  const double denominator = cross(d1, d2);
  if (denominator == 0) return false;
  t = cross(p2 - p1, d2) / denominator;
  point = p1 + d1 * t;
  return true;
}

void edgeToOutline(const Polyline& edge, std::deque<EdgeJoint>& leftJoints,
                   std::deque<EdgeJoint>& rightJoints, double width) {
  // appendOutline needs a first segment, and its size() - 1 would wrap on an empty edge.
  if (edge.size() < 2) return;
  appendOutline(edge, width, rightJoints);
  appendOutline(edge, -width, leftJoints);
}

}  // namespace Qz::math
