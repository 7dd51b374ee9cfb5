#pragma once

#include <deque>
#include <utility>

#include "geometry/Vec.h"

// Measures of polylines. Distances are taken in three dimensions, from the first point.
namespace Qz::math {

using Polyline = std::deque<Point3d>;

double length(const Polyline& edge);

// Before the start and beyond the end, the first and the last segment go on.
Point3d findPointAlongLinearSpline(double distance, const Polyline& edge);

// The ends of the dashes of a pattern that is centred on the edge: dash k reaches from point 2k to
// point 2k + 1. A period of 0 gives none, a pattern too fine to draw one dash over all.
Polyline dash(const Polyline& edge, double onLength, double offLength);

// The least and the greatest corner; both zero without points.
std::pair<Point3d, Point3d> FindBounds(const Polyline& points);

}  // namespace Qz::math
