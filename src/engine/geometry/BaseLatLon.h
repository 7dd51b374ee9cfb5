#pragma once

#include <cstdint>

#include "mapdb/geometry/BinPoint.h"

namespace micro {

// A position in 1e-5 degree, as it crosses the engine's border. One that was never set lies outside
// the world.
struct BaseIntLatLon {
  int32_t lat = 9000001;
  int32_t lon = 18000001;

  bool operator==(const BaseIntLatLon&) const = default;
  bool IsValid() const {
    return lat >= -9000000 && lat <= 9000000 && lon >= -18000000 && lon <= 18000000;
  }
};

// The same in degrees.
struct BaseDoubleLatLon {
  double lat = 90.00001;
  double lon = 180.00001;
};

// Truncates toward zero.
inline BaseIntLatLon toLatLon(const Qz::MapDb::BinPoint& point) {
  return {point.y / 10, point.x / 10};
}
inline Qz::MapDb::BinPoint toBinPoint(const BaseIntLatLon& position) {
  return {Qz::MapDb::toInt32(position.lon * 10.0), Qz::MapDb::toInt32(position.lat * 10.0)};
}

}  // namespace micro
