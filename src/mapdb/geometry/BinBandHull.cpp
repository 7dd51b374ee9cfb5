/*
 * Widens the box of a centre line by the corridor's width, turned from metres into millionths of a
 * degree.
 */
#include "mapdb/geometry/BinBandHull.h"

#include <algorithm>
#include <cmath>

namespace Qz::MapDb {
namespace {

// A metre counts as nine millionths, a little more than it is, so that no margin falls short.
constexpr double metresPerMillionth = 0.1111111111111111;

// Adds and clamps as double, since a margin near the poles can exceed 32 bits.
int32_t moved(int32_t from, double margin, int32_t limit) {
  return toInt32(std::clamp(from + margin, -1.0 * limit, 1.0 * limit));
}

}  // namespace

double latitudeMargin(double metres) { return std::floor(metres / metresPerMillionth + 0.5); }

double longitudeMargin(double metres, double latitude) {
  // At 60 degrees the cosine is 0.5, so 10 metres make 180 millionths of longitude against 90 of
  // latitude.
  const double shrink = std::cos(latitude * 3.141592653589793 / 180000000.0);
  return std::floor(metres / (shrink * metresPerMillionth) + 0.5);
}

void BinBandHull::GetBoundingBox(BinRectangle& box) const {
  box = {};
  if (points.empty()) return;
  box = {points[0], points[0]};
  box.Union(points.data(), points.size());
  // The latitude farthest from the equator needs the widest longitude margin.
  const double farthest = std::max(std::abs(1.0 * box.min.y), std::abs(1.0 * box.max.y));
  const double high = latitudeMargin(width), wide = longitudeMargin(width, farthest);
  box.min = {moved(box.min.x, -wide, BinPoint::maxX), moved(box.min.y, -high, BinPoint::maxY)};
  box.max = {moved(box.max.x, wide, BinPoint::maxX), moved(box.max.y, high, BinPoint::maxY)};
}

}  // namespace Qz::MapDb
