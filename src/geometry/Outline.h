#pragma once

#include <deque>

#include "geometry/Plane.h"
#include "geometry/Polyline.h"

namespace Qz::math {

// Where the lines of two rays meet; they must not be parallel.
Point2d intersect(const Ray<2, double>& a, const Ray<2, double>& b);
// Where the lines through p1 and p2 meet: point = p1 + d1 * t. Parallel ones change nothing.
bool intersect(const Point2d& p1, const Point2d& p2, const Vec2d& d1, const Vec2d& d2,
               Point2d& point, double& t);

// The corner of an outline at one point of a polyline. At its two ends only point is set, and t
// 0.5.
struct EdgeJoint {
  Point2d incomingEnd;
  Point2d outgoingStart;
  Vec2d incomingDirection;  // pointing back, as long as the segment
  Vec2d outgoingDirection;
  Point2d point;
  double t = 0;  // of point along incomingDirection: above 0 on the inner side of a turn
};

// Appends a joint for each point to both outlines, which run at this distance from the edge.
void edgeToOutline(const Polyline& edge, std::deque<EdgeJoint>& leftJoints,
                   std::deque<EdgeJoint>& rightJoints, double width);

}  // namespace Qz::math
