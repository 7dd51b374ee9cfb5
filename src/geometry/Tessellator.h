#pragma once

#include <deque>
#include <memory>

#include "geometry/Polyline.h"

namespace Qz::math {

// Fills a polygon, seen from above, with separate triangles of three points each; null when there
// are none. A hole must run against the ring around it. Any thread may call it.
std::shared_ptr<Polyline> polygonToTriangles(const std::deque<Polyline>& rings);

}  // namespace Qz::math
