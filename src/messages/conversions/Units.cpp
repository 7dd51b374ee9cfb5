/*
 * Converts between the servers' route units and metres, in single precision. Speeds and radii that
 * must be whole numbers pass through cutToInt.
 */
#include "messages/conversions/Units.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Qz::Messages {

namespace {

using Foundation::routeMetresPerDegree;

constexpr auto metresARouteUnit = static_cast<float>(routeMetresPerDegree / 1e5);
// A speed unit is a tenth of a route unit, hence 1e6: 10 m/s make 10 / 0.111316 = 89.8, cut to 89.
constexpr auto metresPerSecondASpeedUnit = static_cast<float>(routeMetresPerDegree / 1e6);

}  // namespace

float exactMetresOfRouteUnits(std::int32_t length) {
  return static_cast<float>(length) * metresARouteUnit;
}

float kmhOfRouteSpeed(std::int32_t speed) {
  return static_cast<float>(speed) / 10 * metresARouteUnit * 3600 / 1000;
}

std::int32_t metresPerSecondOfRouteSpeed(std::int32_t speed) {
  return cutToInt(static_cast<float>(speed) / 10 * metresARouteUnit);
}

std::int32_t routeSpeedOfMetresPerSecond(float speed) {
  return cutToInt(speed / metresPerSecondASpeedUnit);
}

std::int32_t errorSizeOfMetres(float radius) { return routeUnitsOfMetres(cutToInt(radius)); }

std::int32_t cutToInt(double value) {
  using Limits = std::numeric_limits<std::int32_t>;
  // Clamping lets NaN through, and casting NaN to an integer is undefined.
  if (std::isnan(value)) return 0;
  return static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

}  // namespace Qz::Messages
