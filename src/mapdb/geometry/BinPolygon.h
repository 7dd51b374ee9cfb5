#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// One closed ring over points that somebody else owns: the first point is not repeated.
struct BinRing {
  const BinPoint* points = nullptr;
  uint32_t count = 0;
  bool outer = true;  // false: a hole

  // Whether the place lies strictly inside; on the ring it does not.
  bool Contains(double x, double y) const;
  bool Contains(const BinPoint& point) const { return Contains(point.x, point.y); }

  // 1 clockwise, 0 counter-clockwise, -1 without area.
  int IsClockwise() const;
};

// An area: ring i takes the points from the end of ring i - 1 up to, not including, ends[i]. The
// first ring is the outer one, the others are holes. The points belong to somebody else.
struct BinPolygon {
  const BinPoint* points = nullptr;
  std::vector<uint32_t> ends;

  BinRing ring(size_t index) const {
    const uint32_t first = index == 0 ? 0 : ends[index - 1];
    return {points + first, ends[index] - first, index == 0};
  }
};

}  // namespace Qz::MapDb
