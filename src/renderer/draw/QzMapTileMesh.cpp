/*
 * Builds the vertices and the index strip of a grid once, for any number of tiles to share.
 */
#include "renderer/draw/QzMapTileMesh.h"

#include <algorithm>
#include <limits>

using namespace Qz::math;

QzMapTileMesh::QzMapTileMesh(const Qz::Graphics::RenderInterfacePtr& device, uint32_t resolution)
    : ibo_(std::make_shared<QzMapIBO>(device)) {
  const int side = int(std::clamp(resolution, 2u, maxResolution)) + 2;
  // The skirt shares the border's x and y. For a resolution of 3, side is 5 and the places are 0,
  // 0, 0.5, 1, 1.
  const auto place = [&](int i) { return std::clamp(float(i - 1) / float(side - 3), 0.f, 1.f); };
  const auto vertices = std::make_shared<std::vector<VertexP3>>();
  for (int row = 0; row < side; ++row) {
    for (int column = 0; column < side; ++column) {
      const bool isSkirt = row % (side - 1) == 0 || column % (side - 1) == 0;
      addVertex(*vertices, Point3f(place(column), place(row),
                                   isSkirt ? std::numeric_limits<float>::lowest() : 0));
    }
  }
  vertices_ = vertices;

  // Repeated indices join the rows with triangles that have no area.
  for (int row = 0; row + 1 < side; ++row) {
    const int lower = row * side, upper = lower + side;
    if (row > 0) ibo_->Add(uint16_t(upper));
    for (int column = 0; column < side; ++column) {
      ibo_->Add(uint16_t(upper + column));
      ibo_->Add(uint16_t(lower + column));
    }
    // For side 5, the first two rows join as 4, 4, 10, 10. Each join adds two indices, an even
    // number, so the triangles of all rows keep the same winding.
    ibo_->Add(uint16_t(upper - 1));
  }
}
