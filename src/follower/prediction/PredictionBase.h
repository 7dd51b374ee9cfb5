#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "follower/route/Shapes.h"

namespace Qz::Navigation {

// A matched position and its time in seconds.
struct TimedPoint {
  Point place = {};
  int64_t time = 0;
};

// Carries a matched position along the route, at the speed with which it came.
class PredictionBase {
 public:
  // Nothing when the two positions give no believable speed, or the newer lies off the shape.
  static std::optional<PredictionBase> CheckBasePosition(const TimedPoint& base,
                                                         const TimedPoint& previous,
                                                         const std::vector<Point>& shapeAhead);

  // No farther than the shape reaches.
  Point GetPositionAlongRoute(int32_t elapsedMs) const;

 private:
  std::vector<Point> way_;  // from the base's foot on
  float speed_ = 0;         // m/s
};

}  // namespace Qz::Navigation
