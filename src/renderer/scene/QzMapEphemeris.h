#pragma once

#include <ctime>

#include "geometry/Matrix.h"
#include "renderer/buffers/QzMapVBO.h"

// The sun, the moon and the stars of a view's sky, as quads on the unit sphere with a matrix each:
// x east, y up, z south. Their texture has 5 x 5 cells: 24 phases of the moon, then a bright disc.
// Angles are radians. For the drawing thread.
class QzMapEphemeris {
 public:
  using Matrixf = Qz::math::Matrixf;

  // The exaggeration is a factor on all apparent sizes. The brightest stars are taken first.
  QzMapEphemeris(const Qz::Graphics::RenderInterfacePtr& device, double exaggeration,
                 uint32_t maxStars);

  // For a time in UTC. True when the moon's phase has changed.
  bool Update(const std::tm* time, double latitude, double longitude);

  // From the south towards the east.
  double SunAzimuth() const { return sunAzimuth_; }
  // Positive below the horizon.
  double SunElevation() const { return sunElevation_; }
  // From 0, new, over 12, full, to 23; it counts backwards through a month.
  int32_t MoonPhase() const { return moonPhase_; }

  // Triangles.
  const QzMapVBOPtr<Qz::math::VertexCTP3>& StarfieldVBO() const { return starfieldVBO_; }
  // A strip each.
  const QzMapVBOPtr<Qz::math::VertexTP3>& SunVBO() const { return sunVBO_; }
  const QzMapVBOPtr<Qz::math::VertexTP3>& MoonVBO() const { return moonVBO_; }
  const Matrixf& StarfieldMatrix() const { return starfieldMatrix_; }
  const Matrixf& SunMatrix() const { return sunMatrix_; }
  const Matrixf& MoonMatrix() const { return moonMatrix_; }

 private:
  const double moonDiameter_;
  const QzMapVBOPtr<Qz::math::VertexCTP3> starfieldVBO_;
  const QzMapVBOPtr<Qz::math::VertexTP3> sunVBO_;
  const QzMapVBOPtr<Qz::math::VertexTP3> moonVBO_;
  Matrixf starfieldMatrix_;
  Matrixf sunMatrix_;
  Matrixf moonMatrix_;
  double sunElevation_ = 0;
  double sunAzimuth_ = 0;
  int32_t moonPhase_ = 0;
};
