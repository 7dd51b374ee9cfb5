/*
 * Fixes set targets, and each Update moves the smoothed values a share of the way towards them.
 * The getters for place and heading give the target or the smoothed value, as the smoothing
 * parameter says. The position is the one state that several threads share, so each access to it
 * holds positionMutex_, while headings, speed samples and rings have no lock. Radii come in metres
 * and become global units at the latitude of the target. The time that Update adds up between
 * fixes is what the speed is measured with.
 */
#include "renderer/scene/QzMapVehicle.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "foundation/util/Earth.h"
#include "geometry/Strips.h"
#include "renderer/scene/QzMapRenderInterpolate.h"

using namespace Qz::math;

namespace {

constexpr float minStepSeconds = 0.005f;
constexpr double maxGlide = 1000;  // global units; further away, it jumps
constexpr double maxSpeedKmh = 1000;
constexpr uint32_t maxSpeedSamples = 10000;
constexpr float minRangeMeters = 0.005f;
constexpr float maxRadiusMeters = 4e7f;  // around the world

// The share of the way to its target that a value goes in one step.
float shareOf(float seconds, const QzMapParam<double>& damping) {
  // Negated so that a step that is not a number also gives 0. Below 5 ms nothing moves.
  if (!(seconds >= minStepSeconds)) return 0;
  // A damping of 0.2 and a step of 0.05 s give 0.05 / 0.25, a fifth of the way. No damping gives
  // 1, a jump to the target. A negative damping counts as 0, which keeps the divisor from falling
  // below the step and the share from passing 1.
  return seconds / (float(std::max(*damping, 0.0)) + seconds);
}

// What is no number gives the least.
float radiusFrom(double meters, float least) {
  // The cap comes before the narrowing to float, so an infinite radius ends as 4e7.
  return meters > least ? float(std::min<double>(meters, maxRadiusMeters)) : least;
}

QzMapVBOPtr<VertexTP3> makeSquare(const Qz::Graphics::RenderInterfacePtr& device) {
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  // Two triangles that share the diagonal from (0, 0) to (1, 1), both counterclockwise. The corner
  // itself is the texture coordinate, and half a side is taken off to centre the square on the
  // origin.
  for (const Point2f corner : {Point2f(0, 0), {1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 1}}) {
    addVertex(*vertices, corner - Vec2f(0.5f, 0.5f), corner);
  }
  return std::make_shared<QzMapVBO<VertexTP3>>(device, vertices);
}

}  // namespace

// The sample count and the texture's name are read once, here; the other parameters are kept and
// read when they are used. At least one speed slot must exist, because SampleSpeed takes a
// remainder by the number of slots and GetSpeed divides by it.
QzMapVehicle::QzMapVehicle(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
                           const QzMapTextureLoaderPtr& textureLoader)
    : device_(std::move(device)),
      modelScale_(conf->GetParam<double>("vehicle.model_scale")),
      disableSmoothing_(conf->GetParam<bool>("view.defaults.disable_vehicle_smoothing")),
      driveRightSide_(conf->GetParam<bool>("traffic_rules.drive_right_side")),
      positionDamping_(conf->GetParam<double>("vehicle.position_damping")),
      headingDamping_(conf->GetParam<double>("vehicle.heading_damping")),
      accuracyRadiusDamping_(conf->GetParam<double>("vehicle.accuracyradius_damping")),
      predictiveHeadingDamping_(conf->GetParam<double>("vehicle.predictive_heading_damping")),
      rangeRingsDamping_(conf->GetParam<double>("vehicle.range_rings.damping")),
      adiColor_(conf->GetParam<std::string>("vehicle.adi_line.color")),
      adiWidths_(conf->GetArray<double>("vehicle.adi_line.width")),
      accuracyTexture_(textureLoader->AsyncLoad(
          *conf->GetParam<std::string>("vehicle.radius_texture"), Qz::Graphics::eColorFormat_RGBA,
          false, Qz::Graphics::eSamplerAddressMode_Clamp)),
      squareVBO_(makeSquare(device_)),
      speeds_(std::clamp(
          QzMapTruncate<uint32_t>(*conf->GetParam<double>("vehicle.speed_average_samples")), 1u,
          maxSpeedSamples)),
      rangeRings_(device_, *conf),
      accuracyRings_(device_, *conf) {}

void QzMapVehicle::SetPosition(const DM5Position& position) {
  std::lock_guard lock(positionMutex_);
  position_.target = {position, DM5Position::toLatLonHeight(position)};
}

void QzMapVehicle::SetPosition(const LatLonHeight& position, float heading) {
  // One test of the sum covers all three parts, since a single infinite or undefined part makes
  // the sum so too.
  const DM5Position global(position);
  // Smoothed, what is not finite would stay for ever.
  if (!std::isfinite(global.X() + global.Y() + global.ElevationMeters())) return;
  // This must come before the target is replaced, as the old target is where the distance starts.
  // Target() takes the mutex itself, and the mutex is not recursive, so the lock for the write has
  // to wait until after this.
  SampleSpeed(Target().degrees, position);
  hasPredictiveHeading_ = false;
  if (std::isfinite(heading)) heading_.target = heading;
  std::lock_guard lock(positionMutex_);
  position_.target = {global, position};
}

void QzMapVehicle::SetPosition(const LatLonHeight& position, float heading, const LatLonHeight& a,
                               const LatLonHeight& b) {
  // This clears the predictive heading, so the new one can only be set afterwards.
  SetPosition(position, heading);
  const auto ahead = float(getMercatorHeading(b, a));
  hasPredictiveHeading_ = std::isfinite(ahead);
  if (hasPredictiveHeading_) predictiveHeading_.target = ahead;
}

void QzMapVehicle::SetElevationDM5(double elevation) {
  std::lock_guard lock(positionMutex_);
  position_.target.global.SetElevationMeters(elevation);
}

void QzMapVehicle::SetRangeRadius(float meters1, float meters2) {
  // The scale is taken from the target of this moment; a later move does not convert the radii
  // again.
  const float units = UnitsPerMeter();
  rangeRings_.SetRadii(
      {units * radiusFrom(meters1, minRangeMeters), units * radiusFrom(meters2, minRangeMeters)});
}

void QzMapVehicle::SetGPSAccuracyAnimation(bool accurate, double meters) {
  // A negative radius, or one that is no number, becomes 0 here, with no minimum as for the range
  // rings.
  accuracyRings_.Start(accurate, UnitsPerMeter() * radiusFrom(meters, 0));
}

void QzMapVehicle::SampleSpeed(const LatLonHeight& from, const LatLonHeight& to) {
  // Two fixes without an Update between them have no time to divide by, so the second gives no
  // sample.
  if (secondsSinceFix_ <= std::numeric_limits<double>::epsilon()) return;
  // The distance is an angle, which the radius turns into metres: 25 m in 1 s are 25 * 3.6 = 90
  // km/h.
  const double kmh =
      sphericalDistance(from, to) * Qz::Foundation::Earth::meanRadius / secondsSinceFix_ * 3.6;
  // Reset even if the sample is dropped below, because the next distance starts at the new target.
  secondsSinceFix_ = 0;
  // A jump is not driving: 1000 m in 1 s would be 3600 km/h. The negation drops what is no number
  // too.
  if (!(kmh < maxSpeedKmh)) return;
  speeds_[oldestSpeed_] = float(kmh);
  oldestSpeed_ = (oldestSpeed_ + 1) % speeds_.size();
}

void QzMapVehicle::Update(float seconds) {
  // The smoothed values still hold their defaults, and without this the vehicle would glide in
  // from there. The seconds of this first call do not count towards the speed.
  if (std::exchange(firstUpdate_, false)) {
    for (auto* value : {&accuracyRadius_, &heading_, &predictiveHeading_}) {
      value->smoothed = value->target;
    }
    std::lock_guard lock(positionMutex_);
    position_.smoothed = position_.target;
    return;
  }
  accuracyRadius_.smoothed = std::lerp(accuracyRadius_.smoothed, accuracyRadius_.target,
                                       shareOf(seconds, accuracyRadiusDamping_));
  SmoothPosition(shareOf(seconds, positionDamping_));
  rangeRings_.Approach(shareOf(seconds, rangeRingsDamping_));
  SmoothHeading(heading_, shareOf(seconds, headingDamping_));
  SmoothHeading(predictiveHeading_, shareOf(seconds, predictiveHeadingDamping_));
  // Steps too short to move anything still count as time between fixes.
  secondsSinceFix_ += seconds;
}

void QzMapVehicle::SmoothPosition(float share) {
  std::lock_guard lock(positionMutex_);
  auto& [target, smoothed] = position_;
  const Vec3d way = target.global.Raw() - smoothed.global.Raw();
  // Height plays no part in the choice. At a share of 0.25, a way of 800 units moves 200, while
  // one of 1200 jumps at once.
  if (std::abs(way.x()) <= maxGlide && std::abs(way.y()) <= maxGlide) {
    smoothed.global = DM5Position(smoothed.global.Raw() + way * share);
    // Derived from the smoothed global position, so that both forms name the same spot.
    smoothed.degrees = DM5Position::toLatLonHeight(smoothed.global);
  } else {
    smoothed = target;
  }
}

// The shorter way round, but a U-turn goes across the oncoming lane.
void QzMapVehicle::SmoothHeading(Smoothed<float>& heading, float share) const {
  const float difference = heading.target - heading.smoothed;
  // Cut to whole degrees, the test below holds from 179 up to just under 182.
  const float whole = std::trunc(std::abs(difference));
  float turn = wrapDeg(difference);
  if (whole > 178 && whole < 182) {
    // Driving on the right, a turn from 0 to 179 becomes 179 - 360 = -181, so it goes round to the
    // left. From 0 to 181 the shorter way is already -179 and stays.
    if (*driveRightSide_ && turn > 0) turn -= 360;
    if (!*driveRightSide_ && turn < 0) turn += 360;
  }
  heading.smoothed += turn * share;
  // Floor brings negative headings back as well: -10 becomes 350, and 370 becomes 10.
  heading.smoothed -= 360 * std::floor(heading.smoothed / 360);
}

// Gives a copy, so that callers can calculate without holding the lock.
QzMapVehicle::Place QzMapVehicle::Target() const {
  std::lock_guard lock(positionMutex_);
  return position_.target;
}

float QzMapVehicle::UnitsPerMeter() const {
  // Only the whole part of Y counts, so moves within one unit leave the scale as it is.
  return metersToGlobalAtLat(1, globalToLat(std::trunc(Target().global.Y())));
}

DM5Position QzMapVehicle::GetPositionDM5() const {
  std::lock_guard lock(positionMutex_);
  return Shown(position_).global;
}

LatLonHeight QzMapVehicle::GetPositionLatLonHeight() const {
  std::lock_guard lock(positionMutex_);
  return Shown(position_).degrees;
}

std::optional<float> QzMapVehicle::GetPredictiveHeading() const {
  if (!hasPredictiveHeading_) return std::nullopt;
  return Shown(predictiveHeading_);
}

float QzMapVehicle::GetSpeed() const {
  // Slots start at 0 and count from the beginning: one sample of 80 in four slots gives 20.
  return std::accumulate(speeds_.begin(), speeds_.end(), 0.f) / float(speeds_.size());
}

const std::deque<QzMapAccuracyRings::Ring>& QzMapVehicle::GetAccuracyRings(float zoom) {
  return accuracyRings_.Advance(zoom, UnitsPerMeter());
}

const QzMapVBOPtr<VertexTP2O>& QzMapVehicle::GetADIVBO() {
  // Measured from the target, not from the smoothed position.
  const Vec3d line = adiEndpoint_ - Target().global.Raw();
  // The buffer is kept while the vector stays the same, even if both ends have moved alike. The
  // null test makes the first call build one whatever the vector is.
  if (adiVBO_ && line == builtAdiLine_) return adiVBO_;
  builtAdiLine_ = line;
  const auto strip = edgeToTriStripWithVectorOffset({toPoint(line), Point3d()}, 1, 45);
  const auto vertices = std::make_shared<std::vector<VertexTP2O>>();
  for (const VertexWithOffsetDatum& datum : *strip) addVertex(*vertices, datum);
  adiVBO_ = std::make_shared<QzMapVBO<VertexTP2O>>(device_, vertices);
  return adiVBO_;
}

float QzMapVehicle::ADIWidth(float zoom) const {
  if (adiWidths_.empty()) return 0;
  // Levels past the end use the last width: of three widths, level 15 takes the third. The empty
  // list has to be ruled out first, or the size less one would wrap round.
  const auto at = [&](size_t level) { return *adiWidths_[std::min(level, adiWidths_.size() - 1)]; };
  const QzMapRenderInterpolate levels(zoom);
  return float(levels.Interpolate(at(levels.ViewZoomLevel()), at(levels.BlendZoomLevel())));
}
