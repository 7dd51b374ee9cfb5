/*
 * Derives a speed from two matched positions and moves the newer one along the route's shape at
 * that speed. CheckBasePosition does the judging once and keeps only the part of the shape that
 * lies ahead, so that GetPositionAlongRoute can be called repeatedly with nothing but a time.
 */
#include "follower/prediction/PredictionBase.h"

#include "foundation/util/TaggedLog.h"

namespace Qz::Navigation {

namespace {

constexpr double longestStep = 100;  // metres
constexpr int64_t longestPause = 5;  // seconds
constexpr float highestSpeed = 40;   // m/s
constexpr double farthestFromShape = 30;

template <class... Parts>
std::nullopt_t refuse(const Parts&... reason) {
  Common::TaggedLog{"NavPredictWorker"}(reason...);
  return std::nullopt;
}

}  // namespace

std::optional<PredictionBase> PredictionBase::CheckBasePosition(
    const TimedPoint& base, const TimedPoint& previous, const std::vector<Point>& shapeAhead) {
  // Makes the pause at least one second, which the division further down relies on.
  if (base.time <= previous.time)
    return refuse("Timestamp of base position is not newer than last one. Don't start Prediction.",
                  base.time, ',', previous.time);
  if (shapeAhead.size() < 2) return refuse("Bad base route. Don't start Prediction.");

  const double step = distanceBetween(base.place, previous.place);
  const int64_t pause = base.time - previous.time;
  if (step > longestStep || pause > longestPause)
    return refuse("Too big diff in distance or time. Don't start Prediction. ", step, ", ", pause);
  PredictionBase result;
  result.speed_ = static_cast<float>(step / static_cast<double>(pause));
  if (result.speed_ == 0) return std::nullopt;
  // The earlier limits don't cover this: 90 m in 2 s passes them, yet gives 45 m/s.
  if (result.speed_ > highestSpeed)
    return refuse("Estimate speed is not reasonable. (", result.speed_,
                  "). Don't start Prediction.", step);

  const PointCalculationRecord snap = SnapPointToLines(base.place, shapeAhead);
  if (snap.distance >= farthestFromShape)
    return refuse("Base position is not on base route. Don't start Prediction.");
  // Drops the points before the piece that was hit, then lets the foot replace that piece's start.
  // With piece 2 of five points, the way is the foot and points 3 and 4.
  result.way_.assign(shapeAhead.begin() + snap.pieceIndex, shapeAhead.end());
  result.way_.front() = snap.foot;
  return result;
}

Point PredictionBase::GetPositionAlongRoute(int32_t elapsedMs) const {
  double left = double{speed_} * elapsedMs / 1000;
  for (size_t i = 0; i + 1 < way_.size(); ++i) {
    const double leg = distanceBetween(way_[i], way_[i + 1]);
    // At 20 m/s, 600 ms make 12 m; after a leg of 5 m, 7 remain, which is 0.7 of a next leg of 10
    // m. The strict comparison skips legs of no length, so the division is never by zero.
    if (leg > left) return between(way_[i], way_[i + 1], left / leg);
    left -= leg;
  }
  return way_.back();
}

}  // namespace Qz::Navigation
