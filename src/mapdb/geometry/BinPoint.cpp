#include "mapdb/geometry/BinPoint.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Qz::MapDb {
namespace {

int32_t toMillionths(double degrees, double limit) {
  return toInt32(std::floor(std::clamp(degrees, -limit, limit) * 1000000.0 + 0.5));
}

// The decimal number that the text begins with; 0 when it begins with none.
double leadingNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  if (!text.empty() && (text[0] == '.' || (text[0] >= '0' && text[0] <= '9')))
    std::from_chars(text.data(), text.data() + text.size(), number);
  return negative ? -number : number;
}

}  // namespace

BinPoint BinPoint::FromLatLon(double lat, double lon) {
  return {toMillionths(lon, 180.0), toMillionths(lat, 90.0)};
}

BinPoint BinPoint::FromLatLon(std::string_view lat, std::string_view lon) {
  return FromLatLon(leadingNumber(lat), leadingNumber(lon));
}

BinPoint BinPoint::FromLatLon(int32_t lat, int32_t lon) {
  return {std::clamp(lon, -maxX, maxX), std::clamp(lat, -maxY, maxY)};
}

}  // namespace Qz::MapDb
