#pragma once

#include <memory>

#include "renderer/packages/QzMapRenderData.h"
#include "renderer/packages/QzMapRenderPackage.h"

class IQzMapVehicle;
class QzMapAnnotationModel;
class QzMapModel;

// Gives a model annotation its cull object at once, and its triangles as soon as the model has
// vertices and a texture. It ends with the canvas, the annotation or the device. For the drawing
// thread.
class QzMap3DModelBuilder final : public QzMapRenderPackage {
 public:
  using WeakDevice = std::weak_ptr<Qz::Graphics::RenderInterface>;

  // At the annotation's position.
  QzMap3DModelBuilder(WeakDevice renderInterface, std::weak_ptr<const void> canvas,
                      std::shared_ptr<QzMapModel> model,
                      const std::shared_ptr<QzMapAnnotationModel>& annotation);
  // Moving and turning with the vehicle, which may be null.
  QzMap3DModelBuilder(WeakDevice renderInterface, std::weak_ptr<const void> canvas,
                      std::shared_ptr<QzMapModel> model,
                      const std::shared_ptr<QzMapAnnotationModel>& annotation,
                      const std::shared_ptr<IQzMapVehicle>& vehicle);

  bool Deliver() override;
  // The vertices are copied only on delivery.
  uint32_t Count() override { return 0; }

 private:
  QzMap3DModelBuilder(WeakDevice renderInterface, std::weak_ptr<const void> canvas,
                      std::shared_ptr<QzMapModel> model, const QzMapCullObjectPtr& cullObject,
                      const std::shared_ptr<QzMapAnnotationModel>& annotation);

  const WeakDevice m_renderInterface;
  const std::weak_ptr<const void> m_canvas;
  const std::shared_ptr<QzMapModel> m_model;
  const std::weak_ptr<QzMapAnnotationModel> m_annotation;
};
