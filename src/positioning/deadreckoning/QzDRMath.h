#pragma once

#include <cmath>
#include <numbers>

namespace CPNL {

// The conversions of dead reckoning, which computes in degrees, metres and metres per second.
namespace QzDRMath {

inline constexpr double metresPerDegree = 111318.84502145022;  // stored scale factors rest on it
// The engine's speed units in a metre per second.
inline constexpr double unitsPerMPS = 8.983154296875;

constexpr double DegreeToMeter(double degrees) { return degrees * metresPerDegree; }
constexpr double MeterToDegree(double metres) { return metres / metresPerDegree; }
constexpr double DegreeToRadians(double degrees) { return degrees * std::numbers::pi / 180; }
constexpr double RadiansToDegree(double radians) { return radians * 180 / std::numbers::pi; }
constexpr double KPHToMPS(double speed) { return speed * 1000 / 3600; }
constexpr double MPSToMPH(double speed) { return speed * 3600 / 1609; }
inline double GetCosLat(double degrees) { return std::cos(DegreeToRadians(degrees)); }

// The same direction between 0 and 360, both included.
inline double FoldHeading(double degrees) {
  if (degrees >= 0 && degrees <= 360) return degrees;
  const double rest = std::fmod(degrees, 360);
  return rest < 0 ? rest + 360 : rest;
}

}  // namespace QzDRMath
}  // namespace CPNL
