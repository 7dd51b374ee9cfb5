/*
 * Ties a model annotation to a cull object and later to its triangles. The public constructors
 * differ in the cull object they make; the private one they delegate to sets it up and hands it to
 * the annotation. Deliver is then called until it returns true: false means that the model still
 * lacks its texture or vertices, true that the data is handed over or that nobody is left to
 * receive it.
 */
#include "renderer/builders/QzMap3DModelBuilder.h"

#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/models/QzMapModel.h"

namespace {

// A null vehicle still gets an object, only without an annotation layer, so the annotation is
// never left without one.
QzMapCullObjectPtr makeVehicleObject(const std::shared_ptr<IQzMapVehicle>& vehicle) {
  auto object = std::make_shared<QzMapVehicleCullObject>(vehicle, 0.0f, "vehicle");
  if (vehicle) object->SetAnnotationLayer(eAnnotationLayer_Vehicle);
  return object;
}

}  // namespace

// The annotation must not be null, as its position is read here. It is held only weakly
// afterwards, while the model is kept alive.
QzMap3DModelBuilder::QzMap3DModelBuilder(WeakDevice renderInterface,
                                         std::weak_ptr<const void> canvas,
                                         std::shared_ptr<QzMapModel> model,
                                         const std::shared_ptr<QzMapAnnotationModel>& annotation)
    : QzMap3DModelBuilder(std::move(renderInterface), std::move(canvas), std::move(model),
                          std::make_shared<QzMapSpriteAnnotationCullObject>(
                              annotation->GetPosition(), 0.0f, "sprite_annotation"),
                          annotation) {}

QzMap3DModelBuilder::QzMap3DModelBuilder(WeakDevice renderInterface,
                                         std::weak_ptr<const void> canvas,
                                         std::shared_ptr<QzMapModel> model,
                                         const std::shared_ptr<QzMapAnnotationModel>& annotation,
                                         const std::shared_ptr<IQzMapVehicle>& vehicle)
    : QzMap3DModelBuilder(std::move(renderInterface), std::move(canvas), std::move(model),
                          makeVehicleObject(vehicle), annotation) {}

QzMap3DModelBuilder::QzMap3DModelBuilder(WeakDevice renderInterface,
                                         std::weak_ptr<const void> canvas,
                                         std::shared_ptr<QzMapModel> model,
                                         const QzMapCullObjectPtr& cullObject,
                                         const std::shared_ptr<QzMapAnnotationModel>& annotation)
    : m_renderInterface(std::move(renderInterface)),
      m_canvas(std::move(canvas)),
      m_model(std::move(model)),
      m_annotation(annotation) {
  cullObject->SetAlwaysShow(true);
  cullObject->SetProjectionStyle(eProjectionStyle_Both);
  annotation->SetCullObject(cullObject);
}

bool QzMap3DModelBuilder::Deliver() {
  const auto annotation = m_annotation.lock();
  const auto device = m_renderInterface.lock();
  // With any of the three gone, waiting longer is pointless, so the work counts as done.
  if (!annotation || !device || m_canvas.expired()) return true;

  // Asked for before the vertices, so that none are fetched while the texture is missing.
  const std::shared_ptr<QzMapTexture> texture = m_model->GetTexture();
  if (!texture) return false;
  QzMapGeometry<QzMap3DModelBuilder> geometry{{texture, annotation->GetCullObject()}, {}};
  m_model->MoveToBuffer(geometry.vertices);
  // The geometry is local, so a failed attempt leaves nothing behind and the next one starts
  // afresh.
  if (geometry.Count() == 0) return false;
  // The bounds are measured while the vertices are still here, before Release hands them over.
  // Both waits return earlier, so repeated attempts add no further rectangles to the shared cull
  // object.
  geometry.segments.cull_object->AddRect(
      QzMapFindBoundingRect(geometry.vertices, geometry.Since(0)));
  annotation->SetRenderData(geometry.Release(device), texture);
  return true;
}
