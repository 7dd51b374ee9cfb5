#pragma once

#include <cstdint>

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// The cross product of the ways from origin to a and to b. Exact for all places of the world;
// other coordinates, which only damaged files hold, give some number.
inline int64_t crossProduct(const BinPoint& origin, const BinPoint& a, const BinPoint& b) {
  const auto way = [](int32_t from, int32_t to) {
    return static_cast<uint64_t>(int64_t{to} - int64_t{from});
  };
  return static_cast<int64_t>(way(origin.x, a.x) * way(origin.y, b.y) -
                              way(origin.x, b.x) * way(origin.y, a.y));
}

// The straight way from one point to another.
struct BinSegment {
  BinPoint start, end;

  BinSegment() = default;
  BinSegment(const BinPoint& from, const BinPoint& to) : start(from), end(to) {}
  bool operator==(const BinSegment&) const = default;

  // 1 when the point lies to the left, -1 to the right, 0 on the endless line.
  int IsLeft(const BinPoint& point) const {
    const int64_t side = crossProduct(start, end, point);
    return (side > 0) - (side < 0);
  }

  bool Contains(const BinPoint& point) const;

  // Touching and collinear overlap count as crossing; a segment without length crosses nothing.
  bool IsCross(const BinSegment& other) const;
  // Tells the crossing point too, rounded; where the segments only touch, the touching end.
  bool IsCross(const BinSegment& other, BinPoint& crossing) const;

  double Distance2() const;  // the squared length, in squared millionths of a degree
  double EarthDist() const;  // the great-circle length in metres

  // Metres from the point to the segment, and the segment's nearest point.
  double DistToSegment(const BinPoint& point, BinPoint& nearest) const;

  // The signed sine of the turn from the segment's direction to the point, positive to the left.
  double CosinAngle(const BinPoint& point) const;

  // Where the point lies along the segment, measured on its longer axis; true for 0 <= ratio < 1.
  bool GetRatio(const BinPoint& point, double& ratio) const;
  // The point at such a ratio; false outside 0 <= ratio < 1.
  bool GetTrimPoint(double ratio, BinPoint& point) const;

 private:
  bool MayCross(const BinSegment& other) const;
};

}  // namespace Qz::MapDb
