#pragma once

#include <array>

#include "renderer/scene/QzMapStatisticsGraph.h"

// The history of GPU memory and of the three kinds of request. For the drawing thread.
class QzMapStatisticsGraphs {
 public:
  // The size is the number of frames shown.
  QzMapStatisticsGraphs(const QzMapTextureLoaderPtr& textureLoader, uint32_t size);

  // Once a frame.
  void Update();

  const QzMapTexturePtr& GraphMemoryTexture() const { return memory_.Texture(); }
  const QzMapTexturePtr& GraphDataRequestsTexture() const { return data_.Texture(); }
  const QzMapTexturePtr& GraphTrafficRequestsTexture() const { return traffic_.Texture(); }
  const QzMapTexturePtr& GraphResourceRequestsTexture() const { return resources_.Texture(); }

 private:
  struct Requests {
    int64_t pending, complete, failed, notFound;
  };
  struct Counters {
    static Counters Now();
    Requests data, traffic, resources;
  };

  static void AddSample(QzMapStatisticsGraph& graph, const Requests& now, const Requests& before,
                        QzMapColor completeColor);

  Counters previous_;
  QzMapStatisticsGraph memory_, data_, traffic_, resources_;
};
