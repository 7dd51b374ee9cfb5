/*
 * Draws what accompanies a trip: the trail behind the vehicle, the rings around it, the line to
 * its destination and the turn arrows. Each method places its vertices with a view matrix made for
 * a nearby origin, such as the vehicle's position, and returns early if a texture or buffer cannot
 * be bound. Within a method the order of drawing is the order of covering, so fills come before
 * their borders. The vehicle is passed as mutable because it hands out its buffers on request.
 */
#include "renderer/draw/QzMapTripRenderers.h"

#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/routes/QzMapShownArrows.h"
#include "renderer/scene/QzMapVehicle.h"

using namespace Qz::draw;
using namespace Qz::math;

void QzMapBreadcrumbRenderer::Render(const QzMapBreadcrumbTrail& trail,
                                     const QzMapCamera& camera) const {
  // An empty trail ends here, before a shader is chosen.
  if (trail.VertexCount() == 0) return;
  QzMapShdr& program = tools.UseClear(eShdr0203, camera);
  if (!setTexture(program, trail.GetTexture()) || !setBuffer(program, trail.GetVBO())) return;
  program.SetModelView(camera.GetViewMatrix(trail.GetOrigin()));
  drawRange(program, triangles, {0, trail.VertexCount()});
}

void QzMapVehicleRenderer::Render(QzMapVehicle& vehicle, const QzMapCamera& camera) const {
  const QzMapDepthTest depth(tools, QzMapDepthTest::Read);
  const Matrixf view = camera.GetViewMatrix(vehicle.GetPositionDM5());
  QzMapShdr& program = tools.UseClear(eShdrU203, camera);
  if (vehicle.GetAccuracyRadius() > 0 && setTexture(program, vehicle.GetAccuracyRadiusTexture())) {
    // The square has sides of 1, so a radius of 30 needs a scale of 60.
    program.SetModelView(scaled(view, 2 * vehicle.GetAccuracyRadius()));
    program.SetColor(QzMapColor());
    drawAll(program, triangles, vehicle.GetSquareVBO());
  }

  const auto& rings = vehicle.GetAccuracyRings(camera.GetBiasedZoom());
  if (!setTexture(program, lineTexture)) return;
  // The disc above left its scaled matrix in the same program, so the plain view has to be set
  // again for the rings.
  program.SetModelView(view);
  program.SetColor(vehicle.GetRingColor());
  for (const QzMapAccuracyRings::Ring& ring : rings) drawAll(program, strip, ring.strip);
}

void QzMapVehicleRenderer::RenderRangeRings(QzMapVehicle& vehicle,
                                            const QzMapCamera& camera) const {
  QzMapRangeRings& rings = vehicle.GetRangeRings();
  const Matrixf view = camera.GetViewMatrix(vehicle.GetPositionDM5());
  QzMapShdr& shades = tools.UseClear(eShdrU003, camera);
  // Without the shades' vertices the borders are left out as well.
  if (!setBuffer(shades, rings.GetVBO())) return;
  for (const QzMapRangeRings::Segment& ring : rings.GetSegments()) {
    shades.SetModelView(scaled(view, ring.scale));
    shades.SetColor(QzMapColor(*ring.color));
    drawRange(shades, triangles, {ring.first, ring.count});
  }

  // The borders come in a second pass, after all shades, so that no shade covers the border of
  // another ring.
  QzMapShdr& lines = tools.UseClear(eShdrU203, camera);
  if (!setTexture(lines, lineTexture)) return;
  const auto& borders = rings.GetBorders(camera.GetBiasedZoom(), camera.GetDistance());
  for (size_t i = 0; i < borders.size(); ++i) {
    // Border i belongs to segment i, and takes its scale and colour from there. GetBorders must
    // therefore keep the order of the segments and return no more than there are.
    const QzMapRangeRings::Segment& ring = rings.GetSegments()[i];
    lines.SetModelView(scaled(view, ring.scale));
    lines.SetColor(QzMapColor(*ring.borderColor));
    drawAll(lines, strip, borders[i]);
  }
}

void QzMapVehicleRenderer::RenderADI(QzMapVehicle& vehicle, const QzMapCamera& camera) const {
  QzMapShdr& program = tools.UseFogged(eShdrU202VectorOffset, camera);
  if (!setTexture(program, lineTexture)) return;
  program.SetModelView(camera.GetViewMatrix(vehicle.GetPositionDM5()));
  // The width is recomputed from the zoom on each call and given to the shader, so the vertices
  // need not change for it.
  program.SetEdgeWidthMultiplier(vehicle.ADIWidth(camera.GetZoom()));
  program.SetColor(vehicle.ADIColor());
  drawAll(program, strip, vehicle.GetADIVBO());
}

void QzMapRouteRenderer::RenderArrows(const QzMapTileRouteProxy::Routes& routes,
                                      const QzMapCamera& camera,
                                      const QzMapTexturePtr& headTexture) const {
  using Data = QzMapArrow::RenderData;
  struct Pass {
    QzMapVertexRange Data::*range;
    QzMapColor Data::*color;
    bool isHead;
  };
  // Each pass goes over all arrows before the next begins. Where two arrows cross, the outline of
  // one thus cannot cover the filling of the other, and heads lie on top of every shaft.
  constexpr Pass passes[] = {{&Data::outerShaft, &Data::outerColor, false},
                             {&Data::innerShaft, &Data::innerColor, false},
                             {&Data::outerHead, &Data::outerColor, true},
                             {&Data::innerHead, &Data::innerColor, true}};

  // Checked before the arrows are computed, since that work would be wasted without both textures.
  if (routes.empty() || !isLoaded(lineTexture) || !isLoaded(headTexture)) return;
  const std::vector<QzMapShownArrow> arrows = QzMapShownArrowsOf(routes, camera);
  QzMapShdr& program = tools.UseClear(eShdrU203, camera);
  for (const Pass& pass : passes) {
    program.SetTexture(pass.isHead ? headTexture : lineTexture);
    for (const auto& [data, view, hasHead] : arrows) {
      // An arrow without a head still gets its two shaft passes. One with a head and one without
      // make six draw calls together.
      if ((pass.isHead && !hasHead) || !setBuffer(program, data.vbo)) continue;
      program.SetModelView(view);
      program.SetColor(data.*pass.color);
      drawRange(program, strip, data.*pass.range);
    }
  }
}
