/*
 * Each transition type writes either the matrix or the opacity and leaves the other as it was.
 */
#include "renderer/culling/QzMapCullObjectAnimation.h"

#include "renderer/camera/QzMapCamera.h"

using namespace Qz::math;

void QzMapCullObjectAnimation::update(eAnnotationTransitionType type, const QzMapCamera& camera,
                                      float t) {
  switch (type) {
    case eAnnotationTransition_Resizing: {
      // Eases in and out: t = 0.25 gives about 0.16, and 0.5 gives 0.5.
      const float size = t * t * (3 - 2 * t);
      matrix_ = Matrixf(Scale<float>(size, size, 1));
      break;
    }
    case eAnnotationTransition_Fading:
      opacity_ = t;
      break;
    case eAnnotationTransition_Dropping:
      if (dropped_) break;
      // Set before the matrix is written, so the update that reaches 1 still stores a height of 0,
      // which then stays.
      dropped_ = t >= 1;
      matrix_ = Matrixf(Vec3f(0, camera.GetEyeDistance() * (1 - t), 0));
      break;
  }
}
