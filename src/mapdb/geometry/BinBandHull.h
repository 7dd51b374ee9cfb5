#pragma once

#include <vector>

#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

// A corridor around a centre line.
struct BinBandHull {
  double width = 0;  // metres from the centre line to either side
  std::vector<BinPoint> points;

  void AddPoint(const BinPoint& point) { points.push_back(point); }
  size_t GetNumPoints() const { return points.size(); }

  // The box that holds the whole corridor; an unset one when there is no centre line.
  void GetBoundingBox(BinRectangle& box) const;
};

// A width in metres as millionths of a degree: of latitude, and of longitude at the given latitude
// (in millionths). Near the poles the second one exceeds every integer.
double latitudeMargin(double metres);
double longitudeMargin(double metres, double latitude);

}  // namespace Qz::MapDb
