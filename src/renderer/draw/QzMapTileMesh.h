#pragma once

#include "renderer/buffers/QzMapIBO.h"
#include "renderer/buffers/QzMapVBO.h"

// A regular grid over the unit square, which every tile lifts to its own heights. A ring of further
// vertices on its border, marked by a z that is not 0, becomes a skirt that hides the gaps between
// tiles of different detail.
class QzMapTileMesh {
 public:
  // What indices of 16 bits can reach.
  static constexpr uint32_t maxResolution = 254;

  // With so many samples a side, brought into the range from 2 to the most.
  QzMapTileMesh(const Qz::Graphics::RenderInterfacePtr& device, uint32_t resolution);

  // Row by row, from the south.
  const std::shared_ptr<const std::vector<Qz::math::VertexP3>>& GetVertices() const {
    return vertices_;
  }
  // One strip.
  const QzMapIBOPtr& GetIBO() const { return ibo_; }

 private:
  std::shared_ptr<const std::vector<Qz::math::VertexP3>> vertices_;
  const QzMapIBOPtr ibo_;
};
