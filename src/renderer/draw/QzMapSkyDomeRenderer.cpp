/*
 * Paints the sky from back to front, so the order of the draw calls alone decides what covers
 * what: stars, sun, moon, then the dome. One texture serves the first three, and without it the
 * dome is still drawn.
 */
#include "renderer/draw/QzMapSkyDomeRenderer.h"

#include "renderer/scene/QzMapEphemeris.h"
#include "renderer/scene/QzMapPreethamSkyDome.h"

using namespace Qz::draw;

void QzMapSkyDomeRenderer::Render(const QzMapCamera& camera, const QzMapPreethamSkyDome& dome,
                                  const QzMapEphemeris& ephemeris) const {
  const Qz::math::Matrixf& sky = camera.GetSkyMatrix();
  if (isLoaded(moonTexture)) {
    QzMapShdr& stars = tools.UseClear(eShdr4203, camera);
    stars.SetTexture(moonTexture);
    stars.SetModelView(sky * ephemeris.StarfieldMatrix());
    drawAll(stars, triangles, ephemeris.StarfieldVBO());

    QzMapShdr& discs = tools.UseClear(eShdr0203, camera);
    discs.SetTexture(moonTexture);
    discs.SetModelView(sky * ephemeris.SunMatrix());
    drawAll(discs, strip, ephemeris.SunVBO());
    discs.SetModelView(sky * ephemeris.MoonMatrix());
    drawAll(discs, strip, ephemeris.MoonVBO());
  }

  QzMapShdr& air = tools.UseClear(eShdr4003, camera);
  air.SetModelView(sky);
  // Both buffers must be bound before the indexed draw; if the first fails, the second is not
  // tried.
  if (setBuffer(air, dome.GetVBO()) && setBuffer(air, dome.GetIndexBuffer())) {
    air.DrawIndexed(triangles, dome.GetIndexBuffer()->Count());
  }
}
