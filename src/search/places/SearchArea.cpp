/*
 * Measures distances in degrees and enlarges the area of a search step by step. ExpandBBox and
 * ExtendBandHull keep their progress in the caller's variables, which must be passed on unchanged
 * from call to call.
 */
#include "search/places/SearchArea.h"

#include <algorithm>
#include <cmath>

namespace micro {

double Distance2(const BaseDoubleLatLon& a, const BaseDoubleLatLon& b) {
  constexpr double radiansPerDegree = 0.0174532923;
  const double north = a.lat - b.lat;
  // At latitude 60 the cosine is 0.5, so 2 degrees of longitude count as 1.
  const double east = (a.lon - b.lon) * std::cos(0.5 * (a.lat + b.lat) * radiansPerDegree);
  return north * north + east * east;
}

double Distance(const BaseDoubleLatLon& a, const BaseDoubleLatLon& b) {
  return std::hypot(a.lat - b.lat, a.lon - b.lon);
}

bool ExpandBBox(double& half, size_t found, size_t wanted, double maxHalf) {
  if (half >= maxHalf) return false;
  // The area grows with the square of its side, hence the root: 4 found of 9 wanted give 1.5. None
  // found would mean a division by zero.
  const double factor =
      found == 0 ? 2 : std::sqrt(static_cast<double>(wanted) / static_cast<double>(found));
  half = std::min(half * std::clamp(factor, 1.2, 2.0), maxHalf);
  return true;
}

bool ExtendBandHull(const std::vector<BaseDoubleLatLon>& path, size_t& nextIndex, double& covered,
                    Qz::MapDb::BinBandHull& hull, double maxCovered) {
  constexpr double rounding = 1e-9;  // by which a sum of miles may fall short
  if (covered >= maxCovered - rounding || nextIndex >= path.size()) return false;
  BaseDoubleLatLon at{hull.points.back().GetLatitude(), hull.points.back().GetLongitude()};
  for (double left = mileInDegrees; left > 0 && nextIndex < path.size();) {
    const BaseDoubleLatLon& next = path[nextIndex];
    const double distance = Distance(at, next), step = std::min(distance, left);
    // A leg longer than what is left of the mile is cut at that share of it, and the index stays
    // for the next call. Shorter legs are taken whole, also those of length zero, which therefore
    // never reach the division.
    if (distance > left) {
      const double share = left / distance;
      at = {at.lat + share * (next.lat - at.lat), at.lon + share * (next.lon - at.lon)};
    } else {
      at = path[nextIndex++];
    }
    hull.AddPoint(toBinPoint(at));
    covered += step;
    left -= step;
  }
  return true;
}

}  // namespace micro
