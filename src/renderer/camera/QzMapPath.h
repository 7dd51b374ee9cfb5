#pragma once

#include <array>
#include <vector>

#include "geometry/Polyline.h"

// A way for the camera to travel: global points, and for each segment its length.
class QzMapPath {
 public:
  // A point that repeats the last is left out.
  void Add(const Qz::math::Point3d& point);
  // Only a path of one segment gets any; without them a segment is travelled straight.
  void CalculateControlPoints();

  const Qz::math::Polyline& Edge() const { return points_; }
  const std::vector<double>& Lengths() const { return lengths_; }
  double TotalLength() const { return totalLength_; }
  // For the first segments, the inner points of a cubic curve.
  const std::vector<std::array<Qz::math::Point3d, 2>>& ControlPoints() const { return controls_; }

 private:
  Qz::math::Polyline points_;
  std::vector<double> lengths_;
  double totalLength_ = 0;
  std::vector<std::array<Qz::math::Point3d, 2>> controls_;
};
