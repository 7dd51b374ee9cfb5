#pragma once

#include <algorithm>
#include <cmath>

// The earth as a sphere. Angles are in radians, lengths in metres. For any thread.
namespace Qz::Foundation::Earth {

inline constexpr double radius = 6378137;      // at the equator; what places are measured with
inline constexpr double meanRadius = 6371010;  // for the map's vehicle and the routes it drives on
inline constexpr double radiansPerDegree = 0.017453292519943295;
inline constexpr double metresPerDegree = radius * radiansPerDegree;

// Made once where one place is measured to many.
struct Latitude {
  explicit Latitude(double angle) : sine(std::sin(angle)), cosine(std::cos(angle)) {}

  double sine, cosine;
};

// The great-circle distance of two places whose longitudes differ by `turn`. Too coarse for a few
// centimetres: equal places may be up to 0.13 m apart, so a caller to whom that matters compares
// them first.
inline double distance(const Latitude& a, const Latitude& b, double turn) {
  const double cosine = a.sine * b.sine + a.cosine * b.cosine * std::cos(turn);
  return std::acos(std::clamp(cosine, -1.0, 1.0)) * radius;
}

}  // namespace Qz::Foundation::Earth
