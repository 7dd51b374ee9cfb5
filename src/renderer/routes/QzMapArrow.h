#pragma once

#include <atomic>
#include <map>
#include <vector>

#include "geometry/Graph.h"
#include "geometry/OrientedBoundingBox.h"
#include "renderer/buffers/QzMapVBO.h"
#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/features/QzMapEdge.h"
#include "renderer/styles/QzMapArrowParams.h"

// The arrow that lies on a route around one maneuver: an outlined band along the road, and a head.
// Any thread may make and switch it; its geometry is for the drawing thread.
class QzMapArrow {
 public:
  // Each range is one triangle strip, relative to the route's origin.
  struct RenderData {
    QzMapVBOPtr<Qz::math::VertexTP3> vbo;  // null when there is nothing to draw
    QzMapVertexRange outerShaft, innerShaft, outerHead, innerHead;
    QzMapColor outerColor, innerColor;
    std::vector<Qz::math::OrientedBoundingRect<float>> footprint;  // on the ground
    bool overlapsNext = false;  // the next maneuver is no farther than this arrow is long
  };

  // The edges are global and may not change any more. The maneuver is where startEdge begins, and
  // the next one where nextStartEdge does, if that lies farther on.
  QzMapArrow(Qz::Graphics::RenderInterfacePtr renderInterface, QzMapArrowParams params,
             QzMapEdgesPtr edges, const Qz::math::Point3d& origin, uint32_t startEdge,
             uint32_t nextStartEdge);

  // Built when a level is first asked for, and kept as long as the arrow.
  const RenderData& GetRenderData(uint32_t zoom);

  std::atomic<bool> m_enabled = false;

 private:
  using Graph = Qz::math::Graph<double>;

  RenderData BuildArrow(uint32_t zoom) const;
  bool OverlapsNext(float arrowLength) const;
  Graph buildSegmentEdges(double lengthBefore, double lengthAfter) const;
  Graph handleUTurns(const Graph& graph, double width) const;

  const Qz::Graphics::RenderInterfacePtr m_renderInterface;
  const QzMapArrowParams m_params;
  const QzMapEdgesPtr m_edges;
  const Qz::math::Point3d m_origin;
  const uint32_t m_startEdge, m_nextStartEdge;
  std::map<uint32_t, RenderData> m_renderData;
};
