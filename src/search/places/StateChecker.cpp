/*
 * Tells whether a circle touches a region by turning its bounding box into rows and columns of
 * tenth-degree cells and looking up each row in a sorted list by binary search, so the cells must
 * be read before the first test.
 */
#include "search/places/StateChecker.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "mapdb/geometry/BinPoint.h"
#include "mapdb/plomb/PlombObject.h"
#include "search/places/LineFile.h"

namespace micro {
namespace {

constexpr size_t longestStateLine = 253;
constexpr double marginDegrees = 0.0005;
// Both take in a little more ground than the radius has.
constexpr double latitudePerMetre = 0.00001, metresPerEquatorDegree = 111111.1;

// At the poles a radius spans any number of degrees.
int32_t cellOf(double degrees) {
  // 37.77 becomes 21777 and then cell 2177.
  return Qz::MapDb::toInt32((std::clamp(degrees, -180.0, 180.0) + 180) * 100) / 10;
}

// The first and the last cell.
std::pair<int32_t, int32_t> createRange(double centre, double half) {
  const double reach = std::abs(half) + marginDegrees;
  return {cellOf(centre - reach), cellOf(centre + reach)};
}

}  // namespace

bool StateChecker::Initialize(const std::string& path) {
  const bool isRead = forEachLine(path, longestStateLine, [this](std::string_view line) {
    if (std::string_view lat, lon; takeField(line, ',', lat) && takeField(line, ',', lon))
      cells_.push_back({Qz::MapDb::ReadPlombInt(lat), Qz::MapDb::ReadPlombInt(lon)});
  });
  // InsideQC searches by halves and needs this order, so the cells are sorted even when reading
  // failed.
  std::ranges::sort(cells_);
  return isRead;
}

bool StateChecker::InsideQC(double latitude, double longitude, int32_t radius) const {
  const auto [south, north] = createRange(latitude, radius * latitudePerMetre);
  const auto [west, east] = createRange(
      longitude, radius / std::cos(latitude * std::numbers::pi / 180) / metresPerEquatorDegree);
  for (int32_t row = south; row <= north; ++row) {
    // The first cell not before the west end may belong to a later row, hence the check of both
    // coordinates below. When there is none, no row further north can match either.
    const auto cell = std::ranges::lower_bound(cells_, IdLatLon{row, west});
    if (cell == cells_.end()) break;
    if (cell->lat == row && cell->lon <= east) return true;
  }
  return false;
}

}  // namespace micro
