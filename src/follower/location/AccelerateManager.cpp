/*
 * Judges from accelerometer samples whether the vehicle is pushed along or sideways, moves
 * steadily or stands still. Each usable sample first updates the learned gravity, is then split by
 * it into a forward and a lateral force, and at last passes the lateral, forward and calm
 * judgements. These run in that order because a later one may clear bits that an earlier one set.
 * They work on status_, which is copied to the atomic published_ at the end, so other threads do
 * not see half a judgement. The averages and counters have no lock and belong to the thread that
 * delivers the samples.
 */
#include "follower/location/AccelerateManager.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/util/TaggedLog.h"

namespace Qz::Navigation {

namespace {

constexpr Common::TaggedLog log{"Acceleratemanager"};
constexpr int listenerId = 1;
constexpr int frequency = 200;

// The share of a new sample in a running average.
constexpr double quickShare = 0.1;
// After a sudden step, the quick average has covered about 65% of it in 10 samples; the slow one
// needs about 500 for 63%.
constexpr double slowShare = 0.002;

// On each axis, in units of gravity.
constexpr double trackingLimit = 0.2;
// Between the two limits the old gravity still holds for up to 30 samples; beyond this one it is
// lost at once.
constexpr double validityLimit = 0.4;
constexpr int mostSamplesUntracked = 30;
constexpr int quietSamplesForNewGravity = 50;

constexpr double weakForce = 0.05;  // counts when it lasts
constexpr double strongForce = 0.1;
constexpr double leastLateralChange = 0.002;
constexpr double calmChange = 0.005;
constexpr int samplesForWeakForce = 10;
constexpr int samplesForCalm = 15;

constexpr double degree = std::numbers::pi / 180;
// As readings on an axis, these angles mean below about -0.985 for upright, -0.17 for level, and
// above 0.985 for upside down.
constexpr double upright = 10 * degree;
constexpr double level = 80 * degree;
constexpr double upsideDown = 170 * degree;

double blend(double average, double sample, double share) {
  return (1 - share) * average + share * sample;
}

void blend(std::array<double, 3>& average, const std::array<double, 3>& sample, double share) {
  for (size_t i = 0; i < average.size(); ++i) average[i] = blend(average[i], sample[i], share);
}

double largestGap(const std::array<double, 3>& a, const std::array<double, 3>& b) {
  // The largest gap on a single axis, not the distance: 0.1 on all three axes gives 0.1.
  return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

// Between an axis and straight up. Sensors read a little more than 1.
double tilt(double gravity) { return std::acos(std::clamp(-gravity, -1.0, 1.0)); }

}  // namespace

// Joins the bus in the body, when all members have their values, so that no sample meets a
// half-made object.
AccelerateManager::AccelerateManager() : EventHandlers(EventManager::subscribeLater) { joinBus(); }

// Leaves before the members are destroyed, since handle() uses them.
AccelerateManager::~AccelerateManager() { leaveBus(); }

void AccelerateManager::StartAccelerateUpdate() {
  log("Send request: StartAccelerometerUpdate");
  broadcast(
      DerUvo::Events::StartAccelerometerUpdate().setFrequency(frequency).setListenerId(listenerId));
}

void AccelerateManager::StopAccelerateUpdate() {
  log("Send request: StopAccelerometerUpdate");
  // The id has to be the one given at the start. Averages, counters and the last status are kept.
  broadcast(DerUvo::Events::StopAccelerometerUpdate().setListenerId(listenerId));
}

void AccelerateManager::handle(const DerUvo::Events::AccelerometerUpdateRequest& update) {
  const auto data = update.getData();
  // A sample that lacks an axis is skipped and leaves the status as it was.
  if (data.hasX() && data.hasY() && data.hasZ())
    OnAccelerateUpdated(data.getX(), data.getY(), data.getZ());
}

void AccelerateManager::OnAccelerateUpdated(double x, double y, double z) {
  // The sum is enough for the test: NaN and infinity carry through, and opposite infinities add up
  // to NaN.
  if (!std::isfinite(x + y + z)) return;  // it would stay in the averages for good
  const Vector sample{x, y, z};
  const Gravity gravity = TrackGravity(sample);
  const std::optional<Projection> projection = Project(sample);
  // Gravity found anew counts even when the device's position allows no projection; the forces are
  // then taken as zero. Known gravity without a projection leads to the reset below.
  if (gravity == Gravity::FoundAnew || (gravity == Gravity::Known && projection)) {
    const Projection forces = projection.value_or(Projection());
    forward_.add(forces.forward);
    lateral_.add(forces.lateral);
    JudgeLateral();
    JudgeForward();
    // A stronger force has already been dealt with in JudgeForward.
    if (std::abs(forward_.value) < weakForce) JudgeCalm();
  } else {
    status_ = 0;
    // The biases go as well, as they belong to a mounting that no longer holds.
    forward_ = lateral_ = {};
  }
  published_ = status_;
}

// Compares the quick average with the learned gravity and replaces the latter only after a long
// quiet spell. For a device that rests at (0, -1, 0) from the beginning, samples 1 and 2 lie
// within the tracking limit, samples 3 and 4 within the validity limit, and from the 5th on
// gravity is lost. The quiet count then starts, passes 50 with the 55th sample, and the 56th finds
// gravity anew at about -0.997.
AccelerateManager::Gravity AccelerateManager::TrackGravity(const Vector& sample) {
  const Vector filteredBefore = filtered_;
  blend(filtered_, sample, quickShare);
  const double drift = largestGap(gravity_, filtered_);
  // Compares raw neighbours, since a jolt would hardly show in the average. One jolt restarts the
  // quiet count.
  const bool isQuiet = largestGap(sample, lastSample_) < trackingLimit;
  lastSample_ = sample;

  if (drift < trackingLimit) {
    quietCount_ = sinceTracking_ = 0;
    // The small share keeps a passing push from bending the learned gravity.
    blend(gravity_, sample, slowShare);
    return Gravity::Known;
  }
  Gravity result = drift < validityLimit && sinceTracking_ < mostSamplesUntracked ? Gravity::Known
                                                                                  : Gravity::Lost;
  if (sinceTracking_ > 1) {
    if (isQuiet && quietCount_ > quietSamplesForNewGravity) {
      result = Gravity::FoundAnew;
      gravity_ = filteredBefore;
      quietCount_ = sinceTracking_ = 0;
    }
    quietCount_ = isQuiet ? quietCount_ + 1 : 0;
  }
  ++sinceTracking_;
  return result;
}

std::optional<AccelerateManager::Projection> AccelerateManager::Project(
    const Vector& sample) const {
  const auto [x, y, z] = sample;
  const double tiltX = tilt(gravity_[0]);
  const double tiltY = tilt(gravity_[1]);
  // With gravity along x, the sign of y depends on which end of that axis is down.
  if (tiltX < upright || tiltX > upsideDown) return Projection{z, gravity_[0] > 0 ? y : -y};
  if (tiltY < upright) return Projection{z, x};
  if (tilt(gravity_[2]) < upright) return std::nullopt;
  // Turns the lean out of the forward force. With gravity at (0, -0.5, -0.87), tiltY is 60
  // degrees, and a sample at rest gives -0.87 * 0.5 + 0.5 * 0.87 = 0.
  if (tiltY < level && tiltX > level)
    return Projection{z * std::cos(tiltY) - y * std::sin(tiltY), x};
  // Leaning on x and y at once: neither axis can serve as the lateral one.
  if (tiltY <= level) return std::nullopt;
  if (tiltX < level) return Projection{z * std::cos(tiltX) - x * std::sin(tiltX), y};
  return Projection{z * std::cos(tiltX) + x * std::sin(tiltX), -y};
}

void AccelerateManager::Component::add(double sample) {
  // The bias slowly absorbs a force that lasts. A first sample of 0.3 gives a bias of 0.0006 and a
  // value and change of 0.02994.
  bias = blend(bias, sample, slowShare);
  const double smoothed = blend(value, sample - bias, quickShare);
  change = std::abs(smoothed - value);
  value = smoothed;
}

void AccelerateManager::JudgeLateral() {
  // While the value hardly changes, bits and counters stay as they are, so the counters below hold
  // only samples with a real change.
  if (lateral_.change <= leastLateralChange) return;
  const double force = lateral_.value;
  lateralPositiveCount_ = force > weakForce ? lateralPositiveCount_ + 1 : 0;
  lateralNegativeCount_ = force < -weakForce ? lateralNegativeCount_ + 1 : 0;
  // A force of 0.07 needs ten counted samples in a row, one above 0.1 sets the bit at once.
  if (lateralPositiveCount_ >= samplesForWeakForce || force > strongForce)
    status_ |= lateralPositive;
  if (lateralNegativeCount_ >= samplesForWeakForce || force < -strongForce)
    status_ |= lateralNegative;
  if (force <= weakForce) status_ &= ~lateralPositive;
  if (force >= -weakForce) status_ &= ~lateralNegative;
  if (std::abs(force) > weakForce) status_ &= ~still;
}

void AccelerateManager::JudgeForward() {
  const double force = forward_.value;
  positiveCount_ = force > weakForce ? positiveCount_ + 1 : 0;
  negativeCount_ = force < -weakForce ? negativeCount_ + 1 : 0;
  if (std::abs(force) <= weakForce) {
    status_ &= ~(forwardPositive | forwardNegative);
    return;
  }
  const Status pushed = force > 0 ? forwardPositive : forwardNegative;
  // From still, a weak positive force is believed at once; from steady, after ten samples. Out of
  // forwardNegative it takes a strong one. A weak negative force needs ten samples in any other
  // state.
  const bool isSure =
      force > 0 ? state_ == still || (state_ == steady && positiveCount_ >= samplesForWeakForce)
                : negativeCount_ >= samplesForWeakForce;
  if (isSure || state_ == pushed || std::abs(force) > strongForce) {
    Enter(pushed, steady);
    steadyCount_ = 0;
  } else if (state_ == steady) {
    Enter(steady, pushed);
    ++steadyCount_;
  }
  stillCount_ = 0;
  // Needed whatever was decided above: Enter was told to clear only steady, and an undecided force
  // still rules out standing and the opposite push.
  status_ &= ~(still | (force > 0 ? forwardNegative : forwardPositive));
}

void AccelerateManager::JudgeCalm() {
  constexpr int32_t pushes = forwardPositive | forwardNegative;
  if (forward_.change >= calmChange) {
    ++steadyCount_;
    stillCount_ = 0;
    // A disturbance while still takes the bit away but keeps the state, so the next calm sample
    // sets the bit again without waiting for 15.
    if (state_ == still || (state_ == forwardNegative && steadyCount_ < samplesForCalm))
      status_ &= ~(still | steady);
    else
      Enter(steady, pushes);
  } else if (++stillCount_ >= samplesForCalm || state_ == still) {
    Enter(still, lateralNegative | lateralPositive | pushes | steady);
    lateralPositiveCount_ = lateralNegativeCount_ = steadyCount_ = 0;
  } else {
    // One calm sample ends forwardNegative. The state forwardPositive lasts until still, though
    // JudgeForward has already cleared its bit.
    if (state_ == forwardNegative) {
      Enter(steady, pushes);
      ++steadyCount_;
    }
    status_ &= ~still;
  }
}

void AccelerateManager::Enter(Status state, int32_t cleared) {
  state_ = state;
  // Clearing comes last, so a caller must not name the new state among the cleared bits.
  status_ = (status_ | state) & ~cleared;
}

}  // namespace Qz::Navigation
