#pragma once

#include <vector>

#include "geometry/OrientedBoundingBox.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/routes/QzMapArrow.h"
#include "renderer/routes/QzMapTileRouteProxy.h"

// An enabled turn arrow of a visible route, before a camera. One that runs into the next has no
// head, so that both look like one. It lasts as long as its route. For the drawing thread.
struct QzMapShownArrow {
  const QzMapArrow::RenderData& data;
  Qz::math::Matrixf view;
  bool hasHead;
};

std::vector<QzMapShownArrow> QzMapShownArrowsOf(const QzMapTileRouteProxy::Routes& routes,
                                                const QzMapCamera& camera);

// The parts of the screen that they take up.
std::vector<Qz::math::OrientedBoundingTetragon2<float>> QzMapFootprintsOf(
    const std::vector<QzMapShownArrow>& arrows, const QzMapCamera& camera);
