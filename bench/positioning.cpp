/*
 * Times the full match of one vehicle fix with one road, against nothing but the distance between
 * the two. Both sides build the same road and fix before the loop starts, so that only the
 * computation is timed.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "positioning/snapping/Snap.h"

namespace {

using namespace CPNL;

// One fix beside a road of one straight piece, in the middle of Europe.
TxEdge makeRoad() {
  TxEdge edge;
  edge.m_nRoadDir = 2;
  edge.m_vPoints = {{4800000, 1100000}, {4800060, 1100090}};
  edge.m_FeatureID.type = FID::TYPE_TILE_EDGE;
  edge.Resolve();
  edge.InitLink();
  return edge;
}

TxVehicleLocation makeFix() {
  TxVehicleLocation fix;
  fix.m_nLat = 4800036;
  fix.m_nLon = 1100040;
  // Nearly along the road, which runs 60 north and, with longitudes shrunk at 48 degrees, 90 *
  // 0.669 = 60 east.
  fix.m_nHeading = 45;
  return fix;
}

// All that matching asks for: place, direction of travel, both limits and both scores.
void snapOurs(benchmark::State& state) {
  TxEdge edge = makeRoad();
  TxVehicleLocation fix = makeFix();
  const SnapOptions options{
      .flags = SNAP_LIMIT_HEADING | SNAP_LIMIT_DISTANCE | SNAP_RATE_HEADING | SNAP_RATE_DISTANCE,
      .maxDist = 30,
      .headingLimit = 45,
      .distWeight = 50,
      .headingWeight = 50};
  QzSnapCandidate out;
  for (auto _ : state) {
    // Makes the compiler take the fix as changed, so that the result is computed anew in each
    // iteration.
    benchmark::DoNotOptimize(fix);
    benchmark::DoNotOptimize(Snap::Snap2Edge(edge, fix, options, out));
    benchmark::DoNotOptimize(out);
  }
}

// The bare distance from the fix to the segment.
double distance(const TxLocation& fix, const TxPoint& from, const TxPoint& to) {
  // Coordinates count 1/100000 degree. Longitudes are shrunk to the scale of latitudes.
  const double shrink = std::cos((double(from.m_nLat) + to.m_nLat) / 2 * (M_PI / 18000000));
  const double north = to.m_nLat - from.m_nLat;
  const double east = (to.m_nLon - from.m_nLon) * shrink;
  const double lat = fix.m_nLat - from.m_nLat;
  const double lon = (fix.m_nLon - from.m_nLon) * shrink;
  // The foot of the perpendicular, held within the segment: here 3772 / 7227 = 0.52 of the way,
  // which leaves 6.6 units to the fix. The ends must differ, or the divisor is zero.
  const double share =
      std::clamp((lat * north + lon * east) / (north * north + east * east), 0.0, 1.0);
  return std::hypot(lat - share * north, lon - share * east);
}

void snapReference(benchmark::State& state) {
  const TxEdge edge = makeRoad();
  TxVehicleLocation fix = makeFix();
  for (auto _ : state) {
    benchmark::DoNotOptimize(fix);
    benchmark::DoNotOptimize(distance(fix, edge.m_vPoints[0], edge.m_vPoints[1]));
  }
}

BENCHMARK(snapOurs)->Name("snap/ours");
BENCHMARK(snapReference)->Name("snap/reference");

}  // namespace
