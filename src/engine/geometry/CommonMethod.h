#pragma once

#include <cmath>

#include "mapdb/geometry/BinPoint.h"

namespace micro {

// Points and polylines in the plane of longitude and latitude. Distances are in degrees.
struct CommonMethod {
  using BinPoint = Qz::MapDb::BinPoint;

  static bool DoubleEqual(double a, double b) { return std::abs(a - b) < 1e-7; }
  static double PointDistance(const BinPoint& a, const BinPoint& b);
  // Whether p lies in the box that a and b span.
  static bool IsBetweenPoints(const BinPoint& a, const BinPoint& b, const BinPoint& p);
  // The foot of the perpendicular from p on the line through a and b.
  static BinPoint CalcIntersect(const BinPoint& a, const BinPoint& b, const BinPoint& p);
  // The point nearest to p on a polyline of two points or more, the share of the length that lies
  // before it (0 on a line without length), and the first segment that has it.
  static void CalcDistance(const BinPoint& p, const BinPoint* points, int count,
                           double& minDistance, BinPoint& nearest, double& ratio, int& segment);
};

}  // namespace micro
