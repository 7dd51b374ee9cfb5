#pragma once

#include "geometry/Matrix.h"
#include "renderer/config/QzMapEnums.h"

class QzMapCamera;

// Turns how far an object has come into view into a size, an opacity or a height.
class QzMapCullObjectAnimation {
 public:
  // t runs from 0, gone, to 1. A drop plays only once; the others follow t both ways.
  void update(eAnnotationTransitionType type, const QzMapCamera& camera, float t);

  const Qz::math::Matrixf& AnimationMatrix() const { return matrix_; }
  // 1 is opaque.
  float Transparency() const { return opacity_; }

 private:
  Qz::math::Matrixf matrix_;
  float opacity_ = 1;
  bool dropped_ = false;
};
