/*
 * Orders the stops of a trip by straight distances between them, and tells when two places are too
 * close for a leg.
 */
#include "routing/service/WayPoints.h"

#include <algorithm>
#include <numeric>

#include "mapdb/geometry/BinSegment.h"

namespace micro {
namespace {

int64_t metresBetween(const Location& a, const Location& b) {
  return Qz::MapDb::toInt32(Qz::MapDb::BinSegment(toBinPoint(a), toBinPoint(b)).EarthDist());
}

}  // namespace

void OptimizeWayPoints(const Location& origin, std::vector<Location>& waypoints,
                       const Location& destination) {
  std::vector<size_t> order(waypoints.size()), best;
  // Starts from the sorted order, as next_permutation visits all orders only from there. The work
  // grows with the factorial: five waypoints make 120 rounds.
  std::iota(order.begin(), order.end(), 0);
  int64_t shortest = INT64_MAX;
  do {
    int64_t length = 0;
    const Location* last = &origin;
    for (const size_t i : order) {
      length += metresBetween(*last, waypoints[i]);
      last = &waypoints[i];
    }
    length += metresBetween(*last, destination);
    // Only a strictly shorter way replaces the best, so among equals the earliest tried wins, and
    // the given order is tried first.
    if (length < shortest) {
      shortest = length;
      best = order;
    }
  } while (std::next_permutation(order.begin(), order.end()));

  std::vector<Location> reordered;
  for (const size_t i : best) reordered.push_back(waypoints[i]);
  waypoints = std::move(reordered);
}

bool isTooClose(const Location& a, const Location& b) { return metresBetween(a, b) < 2; }

}  // namespace micro
