/*
 * Tests and intersects boxes, also across the 180th meridian, and puts lists of key ranges in
 * order in place.
 */
#include "mapdb/index/KeyLib.h"

#include <algorithm>

namespace Qz::MapDb::KeyLib {

bool Box::Contains(const PointLL& point) const {
  if (point.lat < sw.lat || point.lat > ne.lat) return false;
  const bool east = point.lon >= sw.lon, west = point.lon <= ne.lon;
  // A box from 170 to -170 degrees holds 175, which is east of its west edge, but not 0, which
  // meets neither test.
  return IsCrossing() ? east || west : east && west;
}

bool Box::Overlap(const Box& other, std::vector<Box>& parts) const {
  parts.clear();
  const auto add = [&](int32_t west, int32_t east) {
    const Box part{{std::max(sw.lat, other.sw.lat), std::max(west, other.sw.lon)},
                   {std::min(ne.lat, other.ne.lat), std::min(east, other.ne.lon)}};
    // The comparisons are strict, so boxes that share no more than an edge have no part.
    if (part.sw.lat < part.ne.lat && part.sw.lon < part.ne.lon) parts.push_back(part);
  };
  if (IsCrossing()) {
    add(-BinPoint::maxX, ne.lon);
    add(sw.lon, BinPoint::maxX);
  } else {
    add(sw.lon, ne.lon);
  }
  return !parts.empty();
}

void SortAndJoin(std::vector<SpatialKeyRange>& ranges) {
  std::sort(ranges.begin(), ranges.end(),
            [](const SpatialKeyRange& a, const SpatialKeyRange& b) { return a.first < b.first; });
  size_t count = 0;
  for (const SpatialKeyRange& range : ranges) {
    const uint64_t last = count == 0 ? 0 : ranges[count - 1].last;
    // Taking 1 from range.first avoids last + 1, which would wrap at the highest key. Ranges 1 to
    // 4 and 5 to 9 become 1 to 9.
    if (count > 0 && (range.first <= last || range.first - 1 == last))
      ranges[count - 1].last = std::max(last, range.last);
    else
      ranges[count++] = range;
  }
  ranges.resize(count);
}

}  // namespace Qz::MapDb::KeyLib
