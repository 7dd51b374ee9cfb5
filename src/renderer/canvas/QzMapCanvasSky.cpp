/*
 * Recomputes a view's sky once the clock has moved more than a minute from the last computation,
 * and until then leaves it as it is. Update runs the ephemeris before the dome, because the dome
 * takes the sun's place from it, and the turbidity follows from the sun's elevation.
 */
#include "renderer/canvas/QzMapCanvasSky.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "geometry/Angle.h"

namespace {

constexpr int64_t secondsBetweenUpdates = 60;
constexpr QzMapColor firstGroundColor = QzMapColor::FromRgba(0xebe6dcff);

uint32_t countOf(const QzMapConf& conf, const char* key) {
  return QzMapTruncate<uint32_t>(*conf.GetParam<double>(key));
}

}  // namespace

QzMapCanvasSky::QzMapCanvasSky(const Qz::Graphics::RenderInterfacePtr& device,
                               const QzMapConf& conf)
    : artificialTime_(conf.GetParam<double>("map.artificial_time")),
      horizonTurbidity_(conf.GetParam<double>("sky.sunrise_sunset_turbidity")),
      dayTurbidity_(conf.GetParam<double>("sky.day_turbidity")),
      nightTurbidity_(conf.GetParam<double>("sky.night_turbidity")),
      turbiditySlope_(conf.GetParam<double>("sky.turbidity_per_sun_elevation")),
      alphaScale_(conf.GetParam<double>("sky.alpha_scale")),
      groundColor_(conf.GetParam<std::string>("view.ground_color")),
      dome_(device, firstGroundColor, countOf(conf, "sky.theta_steps"),
            countOf(conf, "sky.phi_steps")),
      ephemeris_(device, *conf.GetParam<double>("sky.sun_moon_exaggeration"),
                 countOf(conf, "sky.max_stars")) {}

void QzMapCanvasSky::Update(int64_t now, double latitude, double longitude) {
  // The sum grows with each frame: with a step of 30, the third frame is 90 seconds ahead of the
  // given time.
  if (const auto step = QzMapTruncate<int32_t>(*artificialTime_)) now += artificialSeconds_ += step;
  // The clock also runs backwards: when it is set, and when artificial time ends.
  if (computedAt_ && std::abs(now - *computedAt_) <= secondsBetweenUpdates) return;
  computedAt_ = now;

  const auto clock = std::time_t(now);
  std::tm utc{};
  // The time is already noted as computed, so a failure keeps the old sky until the clock has
  // moved on by another minute.
  if (!gmtime_r(&clock, &utc)) return;
  ephemeris_.Update(&utc, Qz::math::toRadians(latitude), Qz::math::toRadians(longitude));
  dome_.Update(GroundColor(), ephemeris_.SunAzimuth(), ephemeris_.SunElevation(),
               Turbidity(ephemeris_.SunElevation()), *alphaScale_);
}

// Elevations count downwards: zero or less is day. With 10 at the horizon, 2 by day and a slope of
// 8, an elevation of -0.5 gives 10 - 4 = 6, and -1.2 gives 0.4, which is held at 2.
double QzMapCanvasSky::Turbidity(double sunElevation) const {
  const double atHorizon = *horizonTurbidity_;
  const bool isDay = sunElevation <= 0;
  const double farFromIt = isDay ? *dayTurbidity_ : *nightTurbidity_;
  // At night only whole radians count: a sky that cleared sooner would glow long after dusk.
  const double change = (isDay ? -sunElevation : std::trunc(sunElevation)) * *turbiditySlope_;
  const auto [low, high] = std::minmax(atHorizon, farFromIt);
  return std::clamp(atHorizon + (farFromIt >= atHorizon ? change : -change), low, high);
}
