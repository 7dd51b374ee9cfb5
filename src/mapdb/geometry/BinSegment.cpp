/*
 * Answers how a segment lies to points and to other segments, and how far away. Side and crossing
 * tests go by the sign of the integer cross product, while lengths, ratios and points in between
 * are worked out in double and turned back into whole units. Both forms of IsCross first let
 * MayCross compare the bounding boxes. GetRatio and GetTrimPoint are counterparts: one turns a
 * point into a ratio, the other a ratio into a point.
 */
#include "mapdb/geometry/BinSegment.h"

#include <algorithm>
#include <cmath>

#include "foundation/util/Earth.h"

namespace Qz::MapDb {
namespace {

// Widened before the subtraction, since the difference of two int32_t may not fit in one.
double way(int32_t from, int32_t to) { return static_cast<double>(int64_t{to} - from); }

int32_t along(int32_t from, int32_t to, double ratio) {
  // Halves go up for negative values too: 2.5 gives 3 and -2.5 gives -2.
  return toInt32(std::floor(from + way(from, to) * ratio + 0.5));
}

bool isBetween(int32_t value, int32_t a, int32_t b) {
  return std::min(a, b) <= value && value <= std::max(a, b);
}

}  // namespace

bool BinSegment::Contains(const BinPoint& point) const {
  return IsLeft(point) == 0 && (start.x != end.x ? isBetween(point.x, start.x, end.x)
                                                 : isBetween(point.y, start.y, end.y));
}

bool BinSegment::MayCross(const BinSegment& other) const {
  // The sign tests can't part collinear segments: for (0, 0)-(1, 0) and (5, 0)-(6, 0) they give 0
  // throughout, and it is the boxes that show the gap.
  return start != end && other.start != other.end &&
         std::max(other.start.x, other.end.x) >= std::min(start.x, end.x) &&
         std::max(other.start.y, other.end.y) >= std::min(start.y, end.y) &&
         std::max(start.x, end.x) >= std::min(other.start.x, other.end.x) &&
         std::max(start.y, end.y) >= std::min(other.start.y, other.end.y);
}

bool BinSegment::IsCross(const BinSegment& other) const {
  return MayCross(other) && IsLeft(other.start) * IsLeft(other.end) < 1 &&
         other.IsLeft(start) * other.IsLeft(end) < 1;
}

bool BinSegment::IsCross(const BinSegment& other, BinPoint& crossing) const {
  if (!MayCross(other)) return false;
  const int otherSides = IsLeft(other.start) * IsLeft(other.end);
  const int ownSides = other.IsLeft(start) * other.IsLeft(end);
  if (otherSides > 0 || ownSides > 0) return false;
  if (otherSides == 0) {
    crossing = Contains(other.start) ? other.start : other.end;
  } else if (ownSides == 0) {
    crossing = other.Contains(start) ? start : end;
  } else {
    const double toStart = static_cast<double>(crossProduct(other.start, other.end, start));
    const double toEnd = static_cast<double>(crossProduct(other.start, other.end, end));
    // Here start and end lie on opposite sides of the other line, so the products differ in sign
    // and the divisor isn't 0: 6 and -2 give 6 / 8 = 0.75.
    const double ratio = toStart / (toStart - toEnd);
    crossing = {along(start.x, end.x, ratio), along(start.y, end.y, ratio)};
  }
  return true;
}

double BinSegment::Distance2() const {
  const double dx = way(end.x, start.x), dy = way(end.y, start.y);
  return dy * dy + dx * dx;
}

double BinSegment::EarthDist() const {
  using namespace Foundation::Earth;
  return distance(Latitude(start.GetLatitude() * radiansPerDegree),
                  Latitude(end.GetLatitude() * radiansPerDegree),
                  (start.GetLongitude() - end.GetLongitude()) * radiansPerDegree);
}

double BinSegment::DistToSegment(const BinPoint& point, BinPoint& nearest) const {
  const double dx = way(start.x, end.x), dy = way(start.y, end.y);
  const double px = way(start.x, point.x), py = way(start.y, point.y);
  const double reach = (py * dy + px * dx) / 1e12;    // in squared degrees
  const double length2 = (dy * dy + dx * dx) / 1e12;  // likewise
  // A segment shorter than 10 units, or 1e-5 degrees, counts as its start, which also keeps a zero
  // length out of the division below.
  if (length2 < 1e-10 || reach < 0) {
    nearest = start;
  } else if (reach > length2) {
    nearest = end;
  } else {
    const double ratio = reach / length2;
    nearest = {start.x + toInt32(dx * ratio), start.y + toInt32(dy * ratio)};
  }
  return BinSegment(point, nearest).EarthDist();
}

double BinSegment::CosinAngle(const BinPoint& point) const {
  const double ax = way(start.x, end.x), ay = way(start.y, end.y);
  const double bx = way(start.x, point.x), by = way(start.y, point.y);
  const double cross = ax * by - ay * bx;
  // A cross product other than 0 means that both ways have a length, so the root isn't 0.
  return cross == 0 ? 0 : cross / std::sqrt((ax * ax + ay * ay) * (bx * bx + by * by));
}

bool BinSegment::GetRatio(const BinPoint& point, double& ratio) const {
  const double dx = way(start.x, end.x), dy = way(start.y, end.y);
  const bool steep = std::abs(dx) < std::abs(dy);
  const double passed = steep ? way(start.y, point.y) : way(start.x, point.x);
  // The test for 0 avoids 0 / 0 when the segment has no length and the point is its start.
  ratio = passed == 0 ? 0 : passed / (steep ? dy : dx);
  return ratio >= 0 && ratio < 1;
}

bool BinSegment::GetTrimPoint(double ratio, BinPoint& point) const {
  // Put this way round, the test refuses NaN as well.
  if (!(ratio >= 0 && ratio < 1)) return false;
  point = ratio == 0 ? start : BinPoint(along(start.x, end.x, ratio), along(start.y, end.y, ratio));
  return true;
}

}  // namespace Qz::MapDb
