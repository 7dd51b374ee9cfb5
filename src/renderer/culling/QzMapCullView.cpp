/*
 * Tests a built presentation against a centred rectangle and the near side of the camera, with
 * settings read anew at each call.
 */
#include "renderer/culling/QzMapCullView.h"

#include "renderer/config/QzMapConf.h"

using namespace Qz::math;
using Presentation = QzMapCullObjectPresentation;

QzMapCullView::QzMapCullView(const QzMapConf& conf,
                             std::shared_ptr<const QzMapCameraManager> cameras)
    : cameras_(std::move(cameras)),
      visibilityFraction_(conf.GetParam<double>("text.visibility_fraction_3d")),
      cullByNear_(conf.GetParam<bool>("view.defaults.cull_by_near")) {}

bool QzMapCullView::InView(const Presentation& presentation) const {
  // The fraction is a half extent: at 1 the rectangle runs from -1 to 1 on both axes, at 0.5 from
  // -0.5 to 0.5.
  const auto half = float(*visibilityFraction_);
  const QzMapCullObject::Rect view(Point3f(-half, -half, 0), Point3f(half, half, 0));
  return presentation.Overlaps(Presentation::Tetragon(OrientedBoundingRect2<float>(view)));
}

bool QzMapCullView::OnScreen(const Presentation& presentation) const {
  // The setting picks one of two near tests, and either ends the matter before the overlap is
  // computed.
  if (*cullByNear_ ? Presentation::collideWithNear(presentation)
                   : Presentation::collideZPaint(presentation, -0.1f * Camera().GetNearClipPlane()))
    return false;
  return InView(presentation);
}
