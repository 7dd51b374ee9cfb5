#pragma once

#include <cstdint>

// The grid in which tiles are cut: a spherical Mercator square, x eastward from 180 degrees west
// and y southward from 85.05112 degrees north. Latitudes and longitudes are in 1e-5 degree. All who
// name or cut tiles convert here, so that they agree to the unit. For any thread.
namespace Qz::Foundation::Mercator {

inline constexpr int32_t worldSize = 1 << 25;
inline constexpr int32_t maxLatitude = 8505112;

constexpr int32_t lonToGlobal(int32_t lon) {
  return static_cast<int32_t>(int64_t{lon} * worldSize / 36000000 + worldSize / 2);
}
constexpr int32_t globalToLon(int64_t x) {
  return static_cast<int32_t>((x - worldSize / 2) * 36000000 / worldSize);
}

// Interpolated between samples, within 6 units of the exact curve. What lies beyond the square is
// moved to its edge.
int32_t latToGlobal(int32_t lat);
int32_t globalToLat(int64_t y);

}  // namespace Qz::Foundation::Mercator
