/*
 * Sorts edges into strips by style. A dashed edge gives a background and a dash strip, even if it
 * is textured too; a textured one gives a single strip; the rest give a fill and then traffic.
 */
#include "renderer/builders/QzMapBaseEdgeBuilder.h"

#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

QzMapBaseEdgeBuilder::Styles QzMapBaseEdgeBuilder::ProcessEdges(
    const QzMapEdges& edges, const QzMapStyleParamsFactory& factory, uint32_t level) {
  Styles styles;
  for (const QzMapEdge& edge : edges) {
    const Qz::math::Polyline* points = edge.points.get();
    if (points->size() < 2 || !QzMapIsDrawable(*points)) continue;
    auto style = styles.find(edge.styleKey);
    // The factory is asked once per style key, however many edges share it.
    if (style == styles.end()) {
      const QzMapEdgeParams params = factory.GetEdgeParams(edge.styleKey, level);
      const Style read{params, QzMapCRC(params.DrawGroup1()), QzMapCRC(params.DrawGroup2())};
      style = styles.emplace(edge.styleKey, read).first;
    }

    // The strips point into this entry. Nodes of a std::map stay in place when others are added,
    // so the pointers outlast later insertions.
    const auto& [params, group1, group2] = style->second;
    const QzMapCRC* outline = params.Outlined() && !QzMapCRC::null(group2) ? &group2 : nullptr;
    if (params.Dashed()) {
      BuildEdge({eEdgeDashBackground, &group2, nullptr, &params, points});
      BuildEdge({eEdgeDash, &group1, nullptr, &params, points});
    } else if (params.Textured()) {
      BuildEdge({eEdgeTextured, &group1, outline, &params, points});
    } else {
      BuildEdge({eEdgeFill, &group1, outline, &params, points});
      BuildTraffic(params, edge);
    }
  }
  return styles;
}
