/*
 * Times one update of the cull system once its labels have settled, for many labels and for few. A
 * minimal tile hands out one list of labels and leaves its other lists empty; the counter "shown"
 * reports how many labels are visible at the end.
 */
#include <benchmark/benchmark.h>

#include "renderer/camera/TestView.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/culling/QzMapCullSystem.h"

// One frame of culling with 2,000 objects, 300 of them shown, against a tenth of both.
namespace {

using namespace Qz::math;

struct Tile : IQzMapCullTile {
  const QzMapCullObjects& GetBillboardLabelCullObjects() const override { return labels; }
  const QzMapCullObjects& GetBillboardIconCullObjects() const override { return none; }
  const QzMapCullObjects& GetFlatLabelCullObjects() const override { return none; }
  QzMapCullObjects GetAndReleaseExpiredFlatLabelCullObjects() override { return {}; }
  float GetTextZoomLevel() const override { return noTextZoom; }

  QzMapCullObjects labels, none;
};

// The objects lie in heaps on a grid, so that one of each heap is shown.
void cullFrame(benchmark::State& state, int objects, int heaps) {
  TestView view;
  view.cameras->SetRenderingMode(eRenderingMode_2D);
  view.Settle();
  Tile tile;
  for (int i = 0; i < objects; ++i) {
    // Heaps lie 40 apart in rows of 20, and a label is 30 by 16, so labels of one heap cover each
    // other but not those of the next. Label 345 falls to heap 45, in column 5 and row 2, at 220,
    // 100.
    const int heap = i % heaps;
    tile.labels.push_back(std::make_shared<QzMapBillboardLabelCullObject>(
        view.GroundAt(20 + heap % 20 * 40, 20 + heap / 20 * 40), 1, "billboard"));
    tile.labels.back()->AddRect({Point3f(-15, -8, 0), Point3f(15, 8, 0)});
    tile.labels.back()->SetTileSpecific({});
  }
  QzMapCullSystem cull(view.conf, view.cameras, view.vehicle, nullptr);
  QzMapCullFrame frame;
  frame.seconds = 1 / 60.f;
  frame.sceneTiles = {{QuadCoord(), &tile}};
  // Ten seconds of frames before the timing, so that labels have finished appearing and vanishing.
  for (int i = 0; i < 600; ++i) cull.Update(frame);

  for (auto _ : state) cull.Update(frame);
  state.counters["shown"] = double(std::ranges::count_if(
      tile.labels, [&](const auto& label) { return cull.FindVisible(label) != nullptr; }));
}

BENCHMARK_CAPTURE(cullFrame, many, 2000, 300)->Name("cull_ten_times_the_objects/ours");
BENCHMARK_CAPTURE(cullFrame, few, 200, 30)->Name("cull_ten_times_the_objects/reference");

}  // namespace
