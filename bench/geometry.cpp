/*
 * Measures three pieces of geometry: strips along roads, triangles of a lake with islands, and
 * products of 4 by 4 matrices. The strips are set against merely storing as many vertices, the
 * lake against the GLU tessellator, and the products against Eigen. Both sides of a pair work on
 * the same generated input, or on counts taken from it.
 */
#include <GL/glu.h>
#include <benchmark/benchmark.h>

#include <Eigen/Core>
#include <numbers>
#include <random>
#include <vector>

#include "geometry/Matrix.h"
#include "geometry/Strips.h"
#include "geometry/Tessellator.h"

namespace {

using namespace Qz::math;

// 2,000 winding roads of 2 to 20 points.
std::vector<Polyline> roads() {
  // The fixed seed gives both strip benchmarks the same roads.
  std::mt19937 random(1);
  std::normal_distribution<double> turn(0, 0.4);
  std::vector<Polyline> all(2000, Polyline(1));
  for (Polyline& road : all) {
    double heading = 0;
    // random() % 19 is 0 to 18, so the loop adds 1 to 19 points to the first one. The heading
    // drifts by a random turn after each step of length 30.
    for (int i = random() % 19; i >= 0; --i, heading += turn(random)) {
      road.push_back(road.back() + Vec3d(std::cos(heading), std::sin(heading), 0) * 30);
    }
  }
  return all;
}

void stripsOurs(benchmark::State& state) {
  const std::vector<Polyline> all = roads();
  for (auto _ : state) {
    for (const Polyline& road : all)
      benchmark::DoNotOptimize(edgeToTriStripWithVectorOffset(road, 1, 45));
  }
}
BENCHMARK(stripsOurs)->Name("strips of 2,000 roads/ours");

// The lengths of the real strips are found before the timed loop, which then only fills deques of
// those lengths. That is the least any function returning such a strip must spend.
void stripsReference(benchmark::State& state) {
  std::vector<size_t> counts;
  for (const Polyline& road : roads())
    counts.push_back(edgeToTriStripWithVectorOffset(road, 1, 45)->size());
  for (auto _ : state) {
    for (const size_t count : counts) {
      const auto strip = std::make_shared<std::deque<VertexWithOffsetDatum>>();
      for (size_t i = 0; i < count; ++i) strip->push_back({{double(i), 0, 0}, {0.5, 1}, {0, 1, 0}});
      benchmark::DoNotOptimize(strip->back());
    }
  }
}
BENCHMARK(stripsReference)->Name("strips of 2,000 roads/reference");

// A ragged shore of 2,000 points around 20 islands of 50.
std::deque<Polyline> lake() {
  std::deque<Polyline> rings;
  // A direction of 1 runs counterclockwise and -1 clockwise. The sine moves each point by up to 5
  // percent, so a radius of 1000 varies between 950 and 1050.
  const auto addRing = [&](Point3d center, double radius, int count, int direction) {
    Polyline& ring = rings.emplace_back();
    for (int i = 0; i < count; ++i) {
      const double angle = direction * 2 * std::numbers::pi * i / count;
      ring.push_back(center + Vec3d(std::cos(angle), std::sin(angle), 0) *
                                  (radius * (1 + 0.05 * std::sin(i))));
    }
  };
  addRing({}, 1000, 2000, 1);
  // Five columns and four rows, 200 apart: island 7 has column 2 and row 1, so its centre is (0,
  // -100). With radii of at most 52.5 they never touch. The farthest centres lie 500 from the
  // middle, well inside the shore.
  for (int i = 0; i < 20; ++i) addRing({i % 5 * 200 - 400.0, i / 5 * 200 - 300.0, 0}, 50, 50, -1);
  return rings;
}

void lakeOurs(benchmark::State& state) {
  const std::deque<Polyline> rings = lake();
  for (auto _ : state) benchmark::DoNotOptimize(polygonToTriangles(rings));
}
BENCHMARK(lakeOurs)->Name("a lake with islands/ours");

void lakeReference(benchmark::State& state) {
  using Callback = void (*)();
  // Not const, because gluTessVertex takes pointers to mutable data.
  std::deque<Polyline> rings = lake();
  for (auto _ : state) {
    GLUtesselator* tessellator = gluNewTess();
    gluTessCallback(tessellator, GLU_TESS_VERTEX,
                    Callback(+[](void* p) { benchmark::DoNotOptimize(p); }));
    // Merely having an edge flag callback makes GLU emit separate triangles and no fans or strips.
    gluTessCallback(tessellator, GLU_TESS_EDGE_FLAG, Callback(+[](GLboolean) {}));
    // The shore winds once forwards and an island once backwards, so the sum inside an island is 0
    // and it stays a hole.
    gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_NONZERO);
    gluTessNormal(tessellator, 0, 0, 1);
    gluTessBeginPolygon(tessellator, nullptr);
    for (Polyline& ring : rings) {
      gluTessBeginContour(tessellator);
      // GLU keeps these pointers until the polygon ends, so the rings must not change or move
      // before that.
      for (Point3d& point : ring) gluTessVertex(tessellator, point.data(), &point);
      gluTessEndContour(tessellator);
    }
    gluTessEndPolygon(tessellator);
    gluDeleteTess(tessellator);
  }
}
BENCHMARK(lakeReference)->Name("a lake with islands/reference");

template <class M>
void products(benchmark::State& state, const M& value) {
  // One factor more than results, as the last product, i = 255, reads factors[256].
  std::vector<M> factors(257, value), results(256, value);
  for (auto _ : state) {
    for (size_t i = 0; i < results.size(); ++i) results[i] = factors[i] * factors[i + 1];
    benchmark::DoNotOptimize(results.data());
    // Makes the compiler treat the results as read, so it can't drop the stores.
    benchmark::ClobberMemory();
  }
}

const Matrixf view = buildFrustum(-1.f, 1.f, -1.f, 1.f, 1.f, 9.f) * buildRotateZDeg(30.f);
BENCHMARK_CAPTURE(products, ours, view)->Name("256 matrix products/ours");
// Eigen gets the same sixteen floats.
BENCHMARK_CAPTURE(products, reference, Eigen::Matrix4f(view.data()))
    ->Name("256 matrix products/reference");

}  // namespace
