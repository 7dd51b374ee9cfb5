#include "renderer/camera/QzMapCameraAnimation.h"

#include <cassert>

QzMapCameraAnimation::QzMapCameraAnimation(const Record& from, const Record& to,
                                           const std::vector<Record>& controls, double seconds,
                                           bool eased)
    : duration_(seconds > 0 ? seconds : 0), eased_(eased), points_{from, to}, current_(from) {
  assert(controls.size() <= 2);
  points_.insert(points_.begin() + 1, controls.begin(), controls.end());
}

void QzMapCameraAnimation::Shift(double x, double y, double zoom) {
  for (Record& point : points_) {
    point.origin.SetX(point.origin.X() + x);
    point.origin.SetY(point.origin.Y() + y);
    point.zoom += zoom;
  }
}

const QzMapCameraAttributes& QzMapCameraAnimation::IncrementTime(double seconds) {
  elapsed_ += seconds;
  if (Finished()) return current_ = points_.back();
  const double t = elapsed_ / duration_;
  return current_ = At(eased_ ? t * t * (3 - 2 * t) : t);
}

QzMapCameraAttributes QzMapCameraAnimation::At(double t) const {
  const std::vector<Record>& p = points_;
  const double c = 1 - t;
  if (p.size() == 2) return Record::Lerp(p[0], p[1], t);
  if (p.size() == 3) return p[0] * (c * c) + p[1] * (2 * c * t) + p[2] * (t * t);
  return p[0] * (c * c * c) + p[1] * (3 * c * c * t) + p[2] * (3 * c * t * t) + p[3] * (t * t * t);
}
