#include "messages/conversions/Units.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Qz::Messages {

namespace {

constexpr float metresARouteUnit = 1.11316f;

}  // namespace

std::int64_t metresOfRouteUnits(std::int32_t length) {
  return (std::int64_t{length} * 9119 + 4096) >> 13;  // 9119/8192 is 1.11316
}

float exactMetresOfRouteUnits(std::int32_t length) {
  return static_cast<float>(length) * metresARouteUnit;
}

float kmhOfRouteSpeed(std::int32_t speed) {
  return static_cast<float>(speed) / 10 * metresARouteUnit * 3600 / 1000;
}

std::int32_t metresPerSecondOfRouteSpeed(std::int32_t speed) {
  return cutToInt(static_cast<float>(speed) / 10 * metresARouteUnit);
}

std::int32_t routeSpeedOfMetresPerSecond(float speed) { return cutToInt(speed / 0.111316f); }

std::int32_t errorSizeOfMetres(float radius) {
  const std::int64_t metres = cutToInt(radius);
  return static_cast<std::int32_t>((metres * 7359 + 4096) >> 13);  // 8192/7359 is 1.1132
}

std::int32_t cutToInt(double value) {
  using Limits = std::numeric_limits<std::int32_t>;
  if (std::isnan(value)) return 0;
  return static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

}  // namespace Qz::Messages
