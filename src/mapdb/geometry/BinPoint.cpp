/*
 * Turns degrees, texts or millionths into points within the world.
 */
#include "mapdb/geometry/BinPoint.h"

#include <algorithm>
#include <cmath>

#include "foundation/util/Numbers.h"

namespace Qz::MapDb {
namespace {

int32_t toMillionths(double degrees, double limit) {
  // With floor, negative values also round to the nearest: -1.2345678 becomes -1234568, where a
  // plain cast of the sum would give -1234567.
  return toInt32(std::floor(std::clamp(degrees, -limit, limit) * 1000000.0 + 0.5));
}

}  // namespace

BinPoint BinPoint::FromLatLon(double lat, double lon) {
  return {toMillionths(lon, 180.0), toMillionths(lat, 90.0)};
}

BinPoint BinPoint::FromLatLon(std::string_view lat, std::string_view lon) {
  return FromLatLon(Foundation::readNumber(lat), Foundation::readNumber(lon));
}

BinPoint BinPoint::FromLatLon(int32_t lat, int32_t lon) {
  return {std::clamp(lon, -maxX, maxX), std::clamp(lat, -maxY, maxY)};
}

}  // namespace Qz::MapDb
