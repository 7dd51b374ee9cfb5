#pragma once

#include "renderer/draw/QzMapDrawTools.h"

class QzMapScale;
class QzMapScreenText;
class QzMapStatisticsGraphs;

// The renderers of what has its place on the screen, not on the map.

struct QzMapScaleRenderer {
  void Render(const QzMapScale& scale, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};

struct QzMapScreenTextRenderer {
  void Render(const QzMapScreenText& text, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};

// The four graphs in a row near the bottom, their bars upright and the newest on the right.
class QzMapStatisticsRenderer {
 public:
  explicit QzMapStatisticsRenderer(const QzMapDrawTools& tools);

  void Render(const QzMapStatisticsGraphs& graphs) const;

 private:
  const QzMapDrawTools& tools_;
  const QzMapVBOPtr<Qz::math::VertexTP3> panel_;  // the first
};
