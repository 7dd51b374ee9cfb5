#pragma once

#include <cstdint>
#include <string_view>

namespace Qz::MapDb {

// The number without its fraction; what 32 bits cannot hold becomes their nearest end, no number 0.
inline int32_t toInt32(double value) {
  if (value >= INT32_MAX) return INT32_MAX;
  if (value <= INT32_MIN) return INT32_MIN;
  return value == value ? static_cast<int32_t>(value) : 0;
}

// A place in millionths of a degree, longitude first.
struct BinPoint {
  static constexpr int32_t maxX = 180000000;
  static constexpr int32_t maxY = 90000000;

  int32_t x = maxX + 1;  // longitude; a point that was never set lies outside the world
  int32_t y = maxY + 1;  // latitude

  BinPoint() = default;
  BinPoint(int32_t longitude, int32_t latitude) : x(longitude), y(latitude) {}

  // Latitude first, here only; what lies beyond the world is moved to its edge.
  static BinPoint FromLatLon(double lat, double lon);                      // degrees
  static BinPoint FromLatLon(std::string_view lat, std::string_view lon);  // degrees as texts
  static BinPoint FromLatLon(int32_t lat, int32_t lon);                    // millionths

  double GetLatitude() const { return y / 1e6; }
  double GetLongitude() const { return x / 1e6; }
  bool IsValid() const { return x >= -maxX && x <= maxX && y >= -maxY && y <= maxY; }

  // The dot product of both as vectors in degrees.
  double DotMetrix(const BinPoint& other) const {
    return GetLatitude() * other.GetLatitude() + GetLongitude() * other.GetLongitude();
  }

  bool operator==(const BinPoint&) const = default;
};

}  // namespace Qz::MapDb
