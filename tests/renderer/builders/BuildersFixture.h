/*
 * Gives the builder tests a device, a loader, glyphs, styles and a tile, and helpers that judge
 * the vertices a builder has left in the tile. A test runs a builder on the tile, fetches the
 * render data, and measures bounds, area or finiteness over a range of vertices.
 */
#pragma once

#include <cmath>

#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "renderer/tiles/QzMapTile.h"
#include "support/Drawing.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

// A tile of zoom 2 with the built-in styles, and all that its builders need.
struct BuildersFixture : testing::Test {
  // Works both queues in turn for a fixed number of rounds. It does not tell whether the glyphs
  // have come, so a test has to check that by its results.
  void loadGlyphs() {
    for (int frame = 0; frame < 30; ++frame) {
      loader->Pump();
      glyphs->ProcessQueue();
    }
  }

  // The device comes first because the loader, the glyphs and the tile below are made with it, and
  // it has to outlive them.
  support::Drawing drawing{128, 128};
  support::LogLines log;
  const Qz::Graphics::RenderInterfacePtr device = drawing.device;
  const std::shared_ptr<support::Proxies> proxies = std::make_shared<support::Proxies>();
  const QzMapConfPtr engineConf = QzMapConf::DefaultEngine(), conf = QzMapConf::DefaultView();
  const QzMapTextureLoaderPtr loader =
      std::make_shared<QzMapTextureLoader>(device, proxies, engineConf);
  const QzMapGlyphServerPtr glyphs =
      std::make_shared<QzMapGlyphServer>(proxies->font, loader, engineConf);
  // Reads the same conf as the tile, so a test that extends conf before it runs a builder changes
  // the styles.
  const std::shared_ptr<QzMapStyleParamsFactory> styles =
      std::make_shared<QzMapStyleParamsFactory>(conf);
  // Not const, as tests replace the tile to get another zoom, or drop it to see what a builder
  // does without one.
  QzMapTilePtr tile =
      std::make_shared<QzMapTile>(QzMapTileId(4096, 8192, 2, 256), device, conf, styles, nullptr);
};

template <class RenderData>
const auto& verticesOf(const RenderData& data) {
  // The reference is good only while the buffer keeps its vertices, which baking can end.
  return *data->GetVBO()->GetVertices();
}

// Left, bottom, right and top.
template <class Vertices>
std::array<float, 4> boundsOf(const Vertices& vertices, QzMapVertexRange range) {
  // An empty range leaves the infinities, which match no finite bounds. NaN loses both comparisons
  // and is passed over, so it has to be looked for with allFinite.
  std::array<float, 4> bounds{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (uint32_t i = range.first; i < range.first + range.count; ++i) {
    const float x = vertices.at(i).coord[0], y = vertices.at(i).coord[1];
    bounds = {std::min(bounds[0], x), std::min(bounds[1], y), std::max(bounds[2], x),
              std::max(bounds[3], y)};
  }
  return bounds;
}

inline auto spans(float left, float bottom, float right, float top, float tolerance = 0.01f) {
  return testing::Pointwise(testing::FloatNear(tolerance), std::array{left, bottom, right, top});
}

// Of separate triangles; those that run clockwise, which the GPU would not draw, count against it.
template <class Vertices>
float areaOf(const Vertices& vertices, QzMapVertexRange range) {
  // Sums half the cross product of two sides: (0, 0), (4, 0), (0, 4) gives 4 * 4 / 2 = 8, and -8
  // the other way round. The count has to be a multiple of three, or the last step reads past the
  // range.
  float area = 0;
  for (uint32_t i = range.first; i < range.first + range.count; i += 3) {
    const auto &a = vertices.at(i).coord, &b = vertices.at(i + 1).coord,
               &c = vertices.at(i + 2).coord;
    area += ((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
  }
  return area;
}

// Adding up is enough, since NaN and infinity survive any further addition. Offsets and shifts are
// included for the vertex types that have them.
template <class Vertices>
bool allFinite(const Vertices& vertices) {
  return std::ranges::all_of(vertices, [](const auto& vertex) {
    float sum = 0;
    for (const float value : vertex.coord) sum += value;
    if constexpr (Vertices::value_type::hasOffset)
      sum += vertex.offset_vec[0] + vertex.offset_vec[1];
    if constexpr (Vertices::value_type::hasShift) sum += vertex.shift_vec[0] + vertex.shift_vec[1];
    return std::isfinite(sum);
  });
}
