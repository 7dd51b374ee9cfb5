#pragma once

#include <cstdint>
#include <vector>

#include "renderer/config/QzMapColor.h"
#include "renderer/images/QzMapTextureLoader.h"

// A scrolling graph in a square texture: each row is a sample, a stacked bar with a pixel for each
// unit, and the last row is the newest. For the drawing thread.
class QzMapStatisticsGraph {
 public:
  QzMapStatisticsGraph(const QzMapTextureLoaderPtr& textureLoader, uint32_t size);

  // What does not fit into the row is left out.
  void AddSampleComponent(uint32_t units, const QzMapColor& color);
  void FinishSample(const QzMapColor& rest);
  const QzMapTexturePtr& Texture() const { return texture_; }

 private:
  const uint32_t size_;
  std::vector<QzMapColor> pixels_;  // a ring of rows
  const QzMapTexturePtr texture_;
  uint32_t row_ = 0;
  uint32_t filled_ = 0;  // pixels of that row
};
