#pragma once

#include "geometry/Polyline.h"
#include "renderer/buffers/QzMapVBO.h"

// A circle around the origin as a polygon.
class QzMapCircle {
 public:
  // The sides that a quarter needs so that none strays further than the error: 2 to 256.
  static uint32_t QuarterStepsFor(double radius, double error);

  QzMapCircle(double radius, uint32_t quarterSteps);

  // Anticlockwise from the x axis, and the first again.
  const Qz::math::Polyline& Corners() const { return corners_; }
  // A strip along it, for the texture of roads.
  QzMapVBOPtr<Qz::math::VertexTP3> MakeLine(const Qz::Graphics::RenderInterfacePtr& device,
                                            double halfWidth) const;

 private:
  Qz::math::Polyline corners_;
};
