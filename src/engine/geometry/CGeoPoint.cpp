/*
 * Measures distances between places in degrees, finds the nearest points on lines, and writes
 * point lists as compact text. The methods for lines and segments share one path: shareOf projects
 * a point onto the line as a fraction, pointAt turns a fraction into a place, and footOnSegment
 * limits it to the ends. The foot is always found in the plane of longitude and latitude, even
 * where the distance to it is then taken in metres on the earth.
 */
#include "engine/geometry/CGeoPoint.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/util/Earth.h"
#include "mapdb/geometry/BinPoint.h"

namespace micro {
namespace {

using Point = QZ_DOUBLE_POINT;
using Qz::Foundation::Earth::radiansPerDegree;
using Qz::MapDb::toInt32;

constexpr double unitsPerDegree = 1e5;

// Where the foot of p lies: 0 at a, 1 at b.
double shareOf(const Point& p, const Point& a, const Point& b) {
  // For a = (0, 0), b = (4, 0) and p = (1, 3) the share is 4 / 16 = 0.25. Equal ends would divide
  // by zero, so they give 0, which makes a the foot.
  const double dx = b.x - a.x, dy = b.y - a.y, squared = dx * dx + dy * dy;
  return squared > 0 ? ((p.x - a.x) * dx + (p.y - a.y) * dy) / squared : 0;
}

Point pointAt(double share, const Point& a, const Point& b) {
  return {a.x + share * (b.x - a.x), a.y + share * (b.y - a.y)};
}

Point footOnSegment(const Point& p, const Point& a, const Point& b) {
  const double share = shareOf(p, a, b);
  // Beyond the ends the given point itself is returned, so rounding in pointAt cannot move the
  // foot off a vertex.
  return share <= 0 ? a : share >= 1 ? b : pointAt(share, a, b);
}

double metresBetween(const Point& a, const Point& b) {
  return CGeoPoint::EarthDist({a.x, a.y}, {b.x, b.y});
}

}  // namespace

bool CGeoPoint::ApprEquals(const CGeoPoint& other, double eps) const {
  return ApprEquals(ToVEX_DOUBLE_POINT(), other.ToVEX_DOUBLE_POINT(), eps);
}

bool CGeoPoint::ApprEquals(const Point& a, const Point& b, double eps) {
  return std::abs(a.x - b.x) < eps && std::abs(a.y - b.y) < eps;
}

bool CGeoPoint::IsPtsInRect(const Point* points, int count, const Point& min, const Point& max) {
  // No points at all count as inside, since all_of holds for an empty range.
  return std::all_of(points, points + count, [&](const Point& p) {
    return p.x >= min.x && p.x < max.x && p.y >= min.y && p.y < max.y;
  });
}

double CGeoPoint::EarthDist(const CGeoPoint& a, const CGeoPoint& b) {
  using namespace Qz::Foundation::Earth;
  const CGeoPoint from = a * radiansPerDegree, to = b * radiansPerDegree;
  // Equal places skip the formula, so its rounding cannot give them a distance other than 0.
  if (from.lat == to.lat && from.lon == to.lon) return 0;
  return distance(Latitude(from.lat), Latitude(to.lat), from.lon - to.lon);
}

double CGeoPoint::EarthDist(const std::vector<CGeoPoint>& line) {
  double metres = 0;
  for (size_t i = 1; i < line.size(); ++i) metres += EarthDist(line[i - 1], line[i]);
  return metres;
}

double CGeoPoint::Dist(const tagQZ_INT_POINT& a, const tagQZ_INT_POINT& b) {
  // A latitude of 6000000 is 60 degrees, whose cosine halves the difference in longitude. Below,
  // the factor 1.0 moves the subtraction to double, where it cannot overflow as it could in 32
  // bits.
  const double shrink = std::cos(a.lat / unitsPerDegree * radiansPerDegree);
  return std::hypot((1.0 * b.lon - a.lon) * shrink, 1.0 * b.lat - a.lat);
}

double CGeoPoint::DistanceBetweenPt(const CGeoPoint& other) const {
  return std::hypot((other.lon - lon) * std::cos(lat * radiansPerDegree), other.lat - lat);
}

double CGeoPoint::DistToLineInMeter(const Point& p, const Point& a, const Point& b, Point& foot) {
  // The share is not limited here, so the foot may lie beyond a or b.
  foot = pointAt(shareOf(p, a, b), a, b);
  return metresBetween(foot, p);
}

double CGeoPoint::DistToSegmentInMeter(const Point& p, const Point& a, const Point& b,
                                       Point& foot) {
  foot = footOnSegment(p, a, b);
  return metresBetween(p, foot);
}

double CGeoPoint::DistToSegment(const Point& p, const Point& a, const Point& b, Point& foot) {
  foot = footOnSegment(p, a, b);
  return std::hypot(p.x - foot.x, p.y - foot.y);
}

double CGeoPoint::NearestOfPL(const Point& p, const Point* points, long count, Point& nearest,
                              long& index) {
  index = 0;
  // Without points nearest is left as the caller had it.
  if (count < 1) return std::numeric_limits<double>::infinity();
  // The first segment sets the best so far. A single point is taken as a segment from itself to
  // itself, so that point is the nearest.
  double best = DistToSegment(p, points[0], points[count > 1 ? 1 : 0], nearest);
  for (long i = 1; i + 1 < count; ++i) {
    Point foot;
    if (const double distance = DistToSegment(p, points[i], points[i + 1], foot); distance < best) {
      best = distance;
      nearest = foot;
      index = i;
    }
  }
  return best;
}

int32_t CGeoPoint::GetScaledRoundoffLon() const {
  // Halves go up on both sides of zero: 1.5 units become 2, and -1.5 become -1.
  return toInt32(std::floor(0.5 + lon * unitsPerDegree));
}

int32_t CGeoPoint::GetScaledRoundoffLat() const {
  return toInt32(std::floor(0.5 + lat * unitsPerDegree));
}

void CGeoPoint::ToDM5String(const std::vector<CGeoPoint>& points, std::string& out) {
  std::vector<Point> plain;
  for (const CGeoPoint& point : points) plain.push_back(point.ToVEX_DOUBLE_POINT());
  ToDM5String(plain, out);
}

void CGeoPoint::ToDM5String(const std::vector<Point>& points, std::string& out) {
  out = std::to_string(points.size());
  const auto append = [&out](double degrees, int64_t& last) {
    const int64_t units = toInt32(degrees * unitsPerDegree + 0.5);
    // The difference is taken between rounded units, not degrees, so a reader who adds them up
    // meets no growing rounding error. Units of 500 and then 503 are written as 500 and 3.
    out += ',' + std::to_string(units - last);
    last = units;
  };
  int64_t lastLat = 0, lastLon = 0;
  for (const Point& point : points) {
    append(point.y, lastLat);
    append(point.x, lastLon);
  }
}

}  // namespace micro
