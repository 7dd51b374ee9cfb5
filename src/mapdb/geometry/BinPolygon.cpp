#include "mapdb/geometry/BinPolygon.h"

#include <algorithm>

#include "mapdb/geometry/BinSegment.h"

namespace Qz::MapDb {

// Counts the edges that a ray towards greater x crosses. An edge owns its lower end only, so that a
// corner on the ray counts once.
bool BinRing::Contains(double x, double y) const {
  bool inside = false;
  for (uint32_t i = 0; i < count; ++i) {
    const BinPoint &a = points[i], &b = points[i + 1 == count ? 0 : i + 1];
    if ((a.y < y && b.y < y) || (a.y > y && b.y > y)) continue;
    const double width = static_cast<double>(b.x) - a.x, height = static_cast<double>(b.y) - a.y;
    const double side = (x - a.x) * height - (y - a.y) * width;
    if (side == 0 && std::min(a.x, b.x) <= x && x <= std::max(a.x, b.x)) return false;
    if ((a.y <= y) != (b.y <= y) && (side < 0) == (height > 0)) inside = !inside;
  }
  return inside;
}

int BinRing::IsClockwise() const {
  double area = 0;  // seen from the first point, so that small rings far from 0 stay exact
  for (uint32_t i = 2; i < count; ++i)
    area += static_cast<double>(crossProduct(points[0], points[i - 1], points[i]));
  return area == 0 ? -1 : area < 0;
}

}  // namespace Qz::MapDb
