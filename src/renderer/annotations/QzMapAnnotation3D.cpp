/*
 * Builds the icon's cull object and its vertex buffer from the same anchored rectangle, so that
 * what is culled matches what is drawn.
 */
#include "renderer/annotations/QzMapAnnotation3D.h"

#include "renderer/culling/QzMapCullObjectKinds.h"

namespace {

QzMapCullObjectPtr makeCullObject(const QzMapAnnotationParams& params,
                                  const std::shared_ptr<IQzMapVehicle>& vehicle) {
  // The vehicle counts on its own layer only; elsewhere the parameters' position places the icon.
  const QzMapCullObjectPtr object =
      params.GetAnnotationLayer() == eAnnotationLayer_Vehicle
          ? std::make_shared<QzMapVehicleAnnotationCullObject>(vehicle, 0, "vehicle")
          : QzMapMakeIconCullObject(params, params.GetGlobalPosition(), 1);
  object->ApplyStyle(params);
  const QzMapIconQuad quad = QzMapIconQuad::Anchored(params);
  object->AddRect({quad.lowerLeft, quad.upperRight});
  return object;
}

}  // namespace

// The cull object must exist once the constructor ends, as the base's switches use it without a
// null test.
QzMapAnnotation3D::QzMapAnnotation3D(const Qz::Graphics::RenderInterfacePtr& device,
                                     const QzMapAnnotationParams& params,
                                     const std::shared_ptr<IQzMapVehicle>& vehicle,
                                     QzMapTexturePtr texture, std::string iconName)
    : presentation_(std::make_shared<QzMapCullObjectPresentation>(makeCullObject(params, vehicle))),
      vbo_(QzMapIconQuad::Anchored(params).MakeVBO(device)),
      icon_(params, std::move(texture), std::move(iconName)) {}
