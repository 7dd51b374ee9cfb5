/*
 * Keeps a screen rectangle and its vertex buffer in step, and finds where in the picture a touch
 * falls.
 */
#include "renderer/annotations/QzMapAnnotation2D.h"

#include "renderer/camera/QzMapCamera.h"

using namespace Qz::math;

QzMapAnnotation2D::QzMapAnnotation2D(Qz::Graphics::RenderInterfacePtr device,
                                     const QzMapAnnotationParams& params, QzMapTexturePtr texture,
                                     std::string iconName)
    : device_(std::move(device)),
      layer_(params.GetAnnotationLayer()),
      icon_(params, std::move(texture), std::move(iconName)) {
  Reposition(float(params.GetIconX()), float(params.GetIconY()), std::max(params.GetIconWidth(), 0),
             std::max(params.GetIconHeight(), 0));
}

void QzMapAnnotation2D::Reposition(float x, float y, uint32_t width, uint32_t height) {
  // Here y grows downwards, so the lower left corner has the larger y: x 10, y 20, width 32 and
  // height 16 give (10, 36) and (42, 20).
  quad_ = {{x, y + float(height), 0}, {x + float(width), y, 0}};
  vbo_ = quad_.MakeVBO(device_);
}

// The touch is turned into the oriented screen, where the rectangle lies along the axes.
AnnotationSearchResult QzMapAnnotation2D::Hit(uint32_t touchX, uint32_t touchY,
                                              const QzMapCamera& camera) const {
  const Point3f touch = transform(invert(camera.GetAnnotation2DMatrix()),
                                  camera.PixelToDevice(float(touchX), float(touchY)));
  AnnotationSearchResult result;
  result.distance = quad_.DistanceTo(touch);
  const Vec3f size = quad_.upperRight - quad_.lowerLeft;
  // An empty rectangle can be at distance 0 too, and would divide by zero below.
  if (result.distance > 0 || size.x() == 0 || size.y() == 0) return result;
  result.hitX = touch.x() - quad_.lowerLeft.x();
  result.hitY = quad_.lowerLeft.y() - touch.y();
  result.hitU = result.hitX / size.x();
  // size.y() is negative, so hitV runs down from the top while hitY runs up from the bottom: at
  // height 16, 12 pixels up give 1 + 12 / -16 = 0.25.
  result.hitV = 1 + result.hitY / size.y();
  return result;
}
