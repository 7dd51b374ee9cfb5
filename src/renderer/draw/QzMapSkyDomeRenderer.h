#pragma once

#include "renderer/draw/QzMapDrawTools.h"

class QzMapEphemeris;
class QzMapPreethamSkyDome;

// Draws the stars, the sun and the moon, and over them the sky, which by day hides most of that.
struct QzMapSkyDomeRenderer {
  void Render(const QzMapCamera& camera, const QzMapPreethamSkyDome& dome,
              const QzMapEphemeris& ephemeris) const;

  const QzMapDrawTools& tools;
  const QzMapTexturePtr moonTexture;  // holds the sun and the stars too
};
