#include "renderer/camera/QzMapPath.h"

using namespace Qz::math;

void QzMapPath::Add(const Point3d& point) {
  if (!points_.empty()) {
    if (point == points_.back()) return;
    totalLength_ += lengths_.emplace_back(magnitude(point - points_.back()));
  }
  points_.push_back(point);
}

void QzMapPath::CalculateControlPoints() {
  if (points_.size() != 2) return;
  const auto nearer = [](const Point3d& to, const Point3d& other) {
    return toPoint(0.666666 * toVec(to) + 0.333333 * toVec(other));
  };
  controls_.push_back({nearer(points_[0], points_[1]), nearer(points_[1], points_[0])});
}
