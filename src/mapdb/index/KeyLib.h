#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// Keys from first to last, both included. Lists of them are sorted and don't overlap.
struct SpatialKeyRange {
  uint64_t first = 0;
  uint64_t last = 0;

  bool operator==(const SpatialKeyRange&) const = default;
};

}  // namespace Qz::MapDb

// Spatial keys number the cells of a quadtree over a box of the map.
namespace Qz::MapDb::KeyLib {

using Key = uint64_t;
inline constexpr Key noKey = ~Key{0};

// A place in millionths of a degree, latitude first.
struct PointLL {
  int32_t lat = 0, lon = 0;

  PointLL() = default;
  PointLL(int32_t latitude, int32_t longitude) : lat(latitude), lon(longitude) {}
  explicit PointLL(const BinPoint& point) : lat(point.y), lon(point.x) {}
  bool operator==(const PointLL&) const = default;
};

// A box of places with its edges. One whose west edge is not west of its east edge reaches across
// the 180th meridian.
struct Box {
  PointLL sw, ne;

  bool operator==(const Box&) const = default;
  bool IsCrossing() const { return sw.lon >= ne.lon; }
  bool Contains(const PointLL& point) const;
  bool Contains(const Box& other) const { return Contains(other.sw) && Contains(other.ne); }

  // Empties the list and adds the parts of the other box in this one: two at most, when this one
  // crosses the meridian. A box without extent has none. False when there is no part.
  bool Overlap(const Box& other, std::vector<Box>& parts) const;
};

inline constexpr int32_t fullTurn = 360000000;

// Puts ranges in order and joins those that overlap or follow each other.
void SortAndJoin(std::vector<SpatialKeyRange>& ranges);

inline Box GetWorldBox() { return {{-90000000, -180000000}, {90000000, 180000000}}; }

}  // namespace Qz::MapDb::KeyLib
