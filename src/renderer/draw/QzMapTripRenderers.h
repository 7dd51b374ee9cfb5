#pragma once

#include "renderer/draw/QzMapDrawTools.h"
#include "renderer/routes/QzMapTileRouteProxy.h"

class QzMapBreadcrumbTrail;
class QzMapVehicle;

// The renderers of where the vehicle was, where it is and where it is to turn. Their line texture
// is a soft disc, whose halves are a line's caps.

struct QzMapBreadcrumbRenderer {
  void Render(const QzMapBreadcrumbTrail& trail, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};

// What lies around the vehicle, which itself is an annotation.
struct QzMapVehicleRenderer {
  // The disc and the rings of its accuracy.
  void Render(QzMapVehicle& vehicle, const QzMapCamera& camera) const;
  void RenderRangeRings(QzMapVehicle& vehicle, const QzMapCamera& camera) const;
  // The straight line to the destination.
  void RenderADI(QzMapVehicle& vehicle, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
  const QzMapTexturePtr lineTexture;
};

// The enabled turn arrows.
struct QzMapRouteRenderer {
  void RenderArrows(const QzMapTileRouteProxy::Routes& routes, const QzMapCamera& camera,
                    const QzMapTexturePtr& headTexture) const;

  const QzMapDrawTools& tools;
  const QzMapTexturePtr lineTexture;
};
