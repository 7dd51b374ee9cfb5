/*
 * Animates rings around the position. Start aims the rings at a new radius and sets the pattern
 * that later ones copy; Advance moves them by the time gone, adds a new one when it is due and
 * builds the missing strips. The first Advance after a Start only sets the timer, so time from
 * before it moves nothing. The rings stay in order of falling radius, the outermost in front, on
 * which Start and Advance rely.
 */
#include "renderer/scene/QzMapAccuracyRings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "renderer/scene/QzMapCircle.h"

namespace {

// Rings a second.
constexpr double minFrequency = 1e-3, maxFrequency = 1e3;

std::string keyOf(const std::string& name) { return "vehicle.gps_accuracy_animation." + name; }

float numberOf(const QzMapConf& conf, const std::string& name) {
  return float(*conf.GetParam<double>(keyOf(name)));
}

}  // namespace

bool QzMapAccuracyRings::Ring::Travel(float distance) {
  const float way = endRadius - startRadius;
  // From 10 to 30, a ring at 15 that moves by 5 has done (5 + 5) / 20 = 0.5 and stands at 20. With
  // no way to go the share is 1, and the width jumps to its end.
  const float share = way == 0 ? 1 : (std::abs(radius - startRadius) + distance) / std::abs(way);
  radius = std::lerp(startRadius, endRadius, std::min(share, 1.f));
  width = std::lerp(startWidth, endWidth, std::min(share, 1.f));
  strip.reset();
  return share <= 1;
}

QzMapAccuracyRings::Mode::Mode(const QzMapConf& conf, const std::string& name)
    : startWidth(numberOf(conf, "start_width_for_" + name)),
      endWidth(numberOf(conf, "end_width_for_" + name)),
      speed(std::abs(numberOf(conf, "radius_speed_for_" + name))) {
  const float frequency = numberOf(conf, name + "_ring_frequency");
  if (frequency >= minFrequency && frequency <= maxFrequency && speed > 0) period = 1 / frequency;
}

QzMapAccuracyRings::QzMapAccuracyRings(Qz::Graphics::RenderInterfacePtr device,
                                       const QzMapConf& conf)
    : device_(std::move(device)),
      roundError_(numberOf(conf, "round_error")),
      color_(*conf.GetParam<std::string>(keyOf("color"))),
      coarseMode_(conf, "coarse"),
      accurateMode_(conf, "accurate"),
      maxAccurateRings_(QzMapTruncate<uint32_t>(numberOf(conf, "max_accurate_ring_num"))) {}

void QzMapAccuracyRings::Start(bool accurate, float radius) {
  const bool wasAccurate = std::exchange(accurate_, accurate);
  // Taken before the rings and the pattern change, as accurate rings that follow coarse ones start
  // from the old radius.
  const float previousRadius = rings_.empty() ? 0 : pattern_.endRadius;
  const Mode& mode = CurrentMode();
  arrivedRings_ = 0;
  restarted_ = true;

  // Rings of the same kind go on from where they are.
  if (accurate != wasAccurate) rings_.clear();
  if (accurate && rings_.size() > 1) rings_.resize(1);
  // Coarse rings only run outwards, so those at or past the new radius go. A radius of 0 removes
  // them all.
  if (!accurate) std::erase_if(rings_, [&](const Ring& ring) { return ring.radius >= radius; });
  for (Ring& ring : rings_) ring = Ring(ring.radius, radius, ring.width, mode.endWidth);

  pattern_ = accurate && !rings_.empty()
                 ? rings_.front()
                 : Ring(accurate ? previousRadius : 0, radius, mode.startWidth, mode.endWidth);
  if (rings_.empty() && (accurate || radius > 0)) rings_.push_back(pattern_);
}

const std::deque<QzMapAccuracyRings::Ring>& QzMapAccuracyRings::Advance(float zoom,
                                                                        float unitsPerMeter) {
  const QzMapClock::time_point now = QzMapClock::now();
  const auto elapsed = now - std::exchange(lastAdvance_, now);
  const float speed = CurrentMode().speed * unitsPerMeter;
  if (std::exchange(restarted_, false)) {
    untilNextRing_ = CurrentMode().period.value_or(0);
    // The innermost ring left the centre radius / speed seconds ago. With a period of 2, a speed
    // of 10 and a radius of 5, the next is due in 1.5.
    if (!accurate_ && !rings_.empty() && speed > 0) untilNextRing_ -= rings_.back().radius / speed;
  } else if (!rings_.empty() || pattern_.endRadius > 0) {
    const float seconds = std::chrono::duration<float>(elapsed).count();
    Move(seconds * speed);
    Emit(seconds, speed);
  }
  BuildStrips(std::exp2(zoom));
  return rings_;
}

void QzMapAccuracyRings::Move(float distance) {
  bool oneStays = false;
  for (auto ring = rings_.begin(); ring != rings_.end();) {
    bool drop = false;
    // Exact comparison works because lerp at a share of 1 returns the end itself. The first ring
    // found there stays and keeps its strip; the others are dropped and counted.
    if (accurate_ && ring->radius == ring->endRadius && ring->width == ring->endWidth) {
      drop = std::exchange(oneStays, true);
      arrivedRings_ += drop;
    } else {
      drop = !ring->Travel(distance) && !accurate_;
    }
    ring = drop ? rings_.erase(ring) : std::next(ring);
  }
}

// One ring at most, however many periods have passed, as far out as it would be by now.
void QzMapAccuracyRings::Emit(float seconds, float speed) {
  const std::optional<float> period = CurrentMode().period;
  untilNextRing_ -= seconds;
  if (!period || untilNextRing_ > 0) return;
  // With a period of 2, a timer 4.5 seconds over gives 0.5 overdue, and the next ring comes in
  // 1.5.
  const float overdue = std::fmod(-untilNextRing_, *period);
  untilNextRing_ = *period - overdue;
  if (pattern_.startRadius == pattern_.endRadius) return;
  // Dropped rings count too, so the limit is for the whole run since Start, not for one moment.
  if (accurate_ && rings_.size() + arrivedRings_ >= maxAccurateRings_) return;

  Ring ring = pattern_;
  if (!ring.Travel(overdue * speed) && !accurate_) return;
  rings_.insert(ring.endRadius < ring.startRadius ? rings_.begin() : rings_.end(), ring);
}

void QzMapAccuracyRings::BuildStrips(float widthScale) {
  // Widths are in pixels but strips in global units, so a new zoom makes every strip anew, even
  // that of a ring at rest.
  const bool zoomed = std::exchange(builtWidthScale_, widthScale) != widthScale;
  for (Ring& ring : rings_) {
    if (ring.strip && !zoomed) continue;
    const QzMapCircle circle(ring.radius, QzMapCircle::QuarterStepsFor(ring.radius, roundError_));
    ring.strip = circle.MakeLine(device_, widthScale * ring.width);
  }
}
