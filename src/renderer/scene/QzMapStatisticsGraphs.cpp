/*
 * Turns the counters of QzMapStatistics into graphs of memory and of three kinds of requests. Each
 * Update adds one row to every graph. Results are running totals, so they are drawn as the
 * difference from the previous Update, while pending requests and memory are drawn as they stand.
 */
#include "renderer/scene/QzMapStatisticsGraphs.h"

#include "renderer/proxies/QzMapStatistics.h"

namespace {

constexpr QzMapColor failureColor(255, 96, 96, 255);

// Rounds down, so a part of a mebibyte is not drawn: 5500000 bytes give 5 pixels.
uint32_t mebibytes(int64_t bytes) { return uint32_t(bytes >> 20); }

}  // namespace

QzMapStatisticsGraphs::Counters QzMapStatisticsGraphs::Counters::Now() {
  const QzMapStatistics& all = *QzMapStatistics::Instance();
  const auto read = [&all](int64_t pending, auto results) {
    return Requests{pending, (all.*results)(eQzMapRequestResult_Complete),
                    (all.*results)(eQzMapRequestResult_Fail),
                    (all.*results)(eQzMapRequestResult_NotFound)};
  };
  return {read(all.DataPending(), &QzMapStatistics::DataResults),
          read(all.TrafficPending(), &QzMapStatistics::TrafficResults),
          read(all.ResourcePending(), &QzMapStatistics::ResourceResults)};
}

QzMapStatisticsGraphs::QzMapStatisticsGraphs(const QzMapTextureLoaderPtr& textureLoader,
                                             uint32_t size)
    : previous_(Counters::Now()),
      memory_(textureLoader, size),
      data_(textureLoader, size),
      traffic_(textureLoader, size),
      resources_(textureLoader, size) {}

// Totals of 120 before and 125 now give 5 pixels. The totals must not fall, as a negative
// difference would wrap to a huge count. Pending comes first, so when the row is too short it is
// the later parts that are cut.
void QzMapStatisticsGraphs::AddSample(QzMapStatisticsGraph& graph, const Requests& now,
                                      const Requests& before, QzMapColor completeColor) {
  graph.AddSampleComponent(uint32_t(now.pending), QzMapColor("LightGrey"));
  graph.AddSampleComponent(uint32_t(now.complete - before.complete), completeColor);
  graph.AddSampleComponent(uint32_t(now.failed - before.failed), failureColor);
  graph.AddSampleComponent(uint32_t(now.notFound - before.notFound), QzMapColor("LightSalmon"));
  graph.FinishSample(QzMapColor::Black());
}

void QzMapStatisticsGraphs::Update() {
  const QzMapStatistics& all = *QzMapStatistics::Instance();
  memory_.AddSampleComponent(mebibytes(all.GPUTextureFootprint()), QzMapColor("OliveDrab"));
  memory_.AddSampleComponent(mebibytes(all.GPUVboFootprint()), QzMapColor("OrangeRed"));
  memory_.FinishSample(QzMapColor::Black());

  const Counters now = Counters::Now();
  AddSample(data_, now.data, previous_.data, QzMapColor("Green"));
  AddSample(traffic_, now.traffic, previous_.traffic, QzMapColor("LightGreen"));
  AddSample(resources_, now.resources, previous_.resources, QzMapColor("LightGreen"));
  // Stores the very counters just drawn, so a result that arrives meanwhile falls into the next
  // sample and is not lost.
  previous_ = now;
}
