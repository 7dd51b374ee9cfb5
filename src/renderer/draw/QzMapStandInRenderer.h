#pragma once

#include <functional>

#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/tiles/QzMapRenderSet.h"

// Lets another renderer draw a render set in which coarse tiles stand in for missing fine ones:
// such a tile appears only where no finer one of the set lies. The other must leave the depth test
// alone, and what it draws lies on the ground. A set without stand-ins costs nothing.
class QzMapStandInRenderer {
 public:
  using Draw = std::function<void(const QzMapRenderSet&)>;

  explicit QzMapStandInRenderer(const QzMapDrawTools& tools);

  void Render(const QzMapRenderSet& tiles, const QzMapCamera& camera, const Draw& draw) const;

 private:
  // Where the finer tiles lie that a coarse one has in a set.
  void SetDepthWithin(const Qz::math::QuadCoord& coarse, const QzMapRenderSet& tiles,
                      const QzMapCamera& camera, float depth) const;

  const QzMapDrawTools& tools_;
  const QzMapVBOPtr<Qz::math::VertexP3> square_;
};
