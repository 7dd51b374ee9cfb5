#include "renderer/canvas/QzMapCanvasAnnotations.h"

#include <algorithm>
#include <iomanip>

#include "renderer/annotations/QzMapAnnotation2D.h"
#include "renderer/annotations/QzMapAnnotation3D.h"
#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/annotations/QzMapAnnotationScreen.h"
#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/builders/QzMap3DModelBuilder.h"
#include "renderer/builders/QzMapBillboardLabelBuilder.h"
#include "renderer/canvas/QzMapTopics.h"
#include "renderer/culling/QzMapCullSystem.h"

using Qz::engine::canvasTopic;

namespace {

using Package = QzMapCanvasAnnotations::AnnotationPackage;

template <class Visitor>
void forEachKind(QzMapAnnotationLayers& layers, Visitor visit) {
  visit(layers.flat);
  visit(layers.standing);
  visit(layers.models);
  visit(layers.screen);
  visit(layers.labels);
}

template <class Kind, class Visitor>
void forEach(const QzMapAnnotationLayers::Of<Kind>& layers, Visitor visit) {
  for (const auto& [layer, annotations] : layers)
    for (const auto& annotation : annotations) visit(*annotation);
}

// The name under which an annotation keeps its icon: none when the host gave the texture.
std::string iconNameOf(const QzMapAnnotationParams& params, const QzMapTexturePtr& texture) {
  return texture ? "" : params.GetIconName();
}

}  // namespace

QzMapCanvasAnnotations::QzMapCanvasAnnotations(QzMapCanvasServices services,
                                               std::shared_ptr<IQzMapVehicle> vehicle,
                                               QzMapCullSystem& cull)
    : services_(std::move(services)), vehicle_(std::move(vehicle)), cull_(cull) {}

QzMapCanvasAnnotations::~QzMapCanvasAnnotations() {
  for (const auto& [annotation, record] : records_)
    services_.annotationIds->DestroyAnnotationId(record.handle);
}

QzMapTexturePtr QzMapCanvasAnnotations::LoadIcon(const std::string& name) const {
  return services_.textureLoader->AsyncLoad(name, Qz::Graphics::eColorFormat_RGBA, false,
                                            Qz::Graphics::eSamplerAddressMode_Clamp);
}

template <class Kind>
Package QzMapCanvasAnnotations::Register(const std::shared_ptr<Kind>& annotation, eQzMapLayer layer,
                                         const QzMapPickablePtr& pickable) const {
  annotation->AttachPickable(pickable);
  return {annotation, layer, services_.annotationIds->CreateAnnotationId(annotation)};
}

Package QzMapCanvasAnnotations::PrepareAnnotation(const QzMapAnnotationParams& params,
                                                  const QzMapTexturePtr& texture,
                                                  const QzMapPickablePtr& pickable) const {
  if (!params.Valid())
    QZ_LOG(canvasTopic(), Warning)
        << "Invalid annotationParams in QzMapCanvas::PrepareAnnotation()";
  switch (params.GetAnnotationType()) {
    case eAnnotationType_Fixed:
    case eAnnotationType_Billboard:
    case eAnnotationType_Sprite:
    case eAnnotationType_Splatted:
      return Prepare3DAnnotation(params, texture, pickable);
    case eAnnotationType_Screen:
      return PrepareScreenAnnotation(params, texture, pickable);
    case eAnnotationType_2D:
      return Prepare2DAnnotation(params, texture, pickable);
  }
  QZ_LOG(canvasTopic(), Warning) << "Annotation type not supported yet";
  return {};
}

Package QzMapCanvasAnnotations::Prepare2DAnnotation(const QzMapAnnotationParams& params,
                                                    const QzMapTexturePtr& texture,
                                                    const QzMapPickablePtr& pickable) const {
  const std::string name = iconNameOf(params, texture);
  if (!texture && name.empty()) return {};
  return Register(std::make_shared<QzMapAnnotation2D>(services_.device, params,
                                                      texture ? texture : LoadIcon(name), name),
                  params.GetAnnotationLayer(), pickable);
}

Package QzMapCanvasAnnotations::Prepare3DAnnotation(const QzMapAnnotationParams& params,
                                                    const QzMapTexturePtr& texture,
                                                    const QzMapPickablePtr& pickable) const {
  const std::string name = iconNameOf(params, texture);
  const QzMapTexturePtr icon = texture ? texture : LoadIcon(name);
  const auto annotation =
      std::make_shared<QzMapAnnotation3D>(services_.device, params, vehicle_, icon, name);
  Package package = Register(annotation, params.GetAnnotationLayer(), pickable);
  annotation->GetCullObject()->SetAnnotationInfo(package.handle, icon);
  return package;
}

Package QzMapCanvasAnnotations::PrepareScreenAnnotation(const QzMapAnnotationParams& params,
                                                        const QzMapTexturePtr& texture,
                                                        const QzMapPickablePtr& pickable) const {
  if (params.GetStyle() != "screen_icon") {
    QZ_LOG(canvasTopic(), Warning)
        << "AddScreenAnnotation: for style, expected \"screen_icon\" but found: "
        << std::quoted(params.GetStyle());
    return {};
  }
  const std::string name = iconNameOf(params, texture);
  const eQzMapLayer layer = params.GetAnnotationLayer();
  Package package =
      Register(std::make_shared<QzMapAnnotationScreen>(
                   services_.device, params, texture ? texture : LoadIcon(name), name,
                   services_.glyphServer, layer == eAnnotationLayer_Vehicle ? vehicle_ : nullptr),
               layer, pickable);
  package.priority = float(params.GetBiasedPriority());
  return package;
}

Package QzMapCanvasAnnotations::PrepareBillboardLabelAnnotation(
    const QzMapBillboardLabelParams& params, const QzMapPickablePtr& pickable) const {
  const auto label = std::make_shared<QzMapLabel>(params.GetStyleKey(), params.GetText(),
                                                  eProjectionStyle_3D, params.GetGlobalPosition());
  const auto annotation = std::make_shared<QzMapBillboardLabelBuilder>(
      services_.device, services_.glyphServer, label, params);
  Package package = Register(annotation, params.GetAnnotationLayer(), pickable);
  annotation->GetCullObject()->SetAnnotationInfo(package.handle, nullptr);
  return package;
}

void QzMapCanvasAnnotations::CreateAnnotation(const Package& package) {
  std::visit(
      [&](const auto& annotation) {
        records_[annotation.get()] = {package.handle, package.priority};
        Insert(package.layer, annotation);
      },
      package.annotation);
}

void QzMapCanvasAnnotations::Insert(eQzMapLayer layer,
                                    const std::shared_ptr<QzMapAnnotation2D>& annotation) {
  layers_.flat[layer].push_back(annotation);
}

void QzMapCanvasAnnotations::Insert(eQzMapLayer layer,
                                    const std::shared_ptr<QzMapAnnotation3D>& annotation) {
  layers_.standing[layer].push_back(annotation);
  cull_.AddCullObjectPresentation(annotation->CullPresentation());
}

void QzMapCanvasAnnotations::Insert(eQzMapLayer layer,
                                    const std::shared_ptr<QzMapAnnotationScreen>& annotation) {
  const auto priorityOf = [&](const auto& other) { return records_.at(other.get()).priority; };
  auto& others = layers_.screen[layer];
  others.insert(std::ranges::upper_bound(others, priorityOf(annotation), {}, priorityOf),
                annotation);
}

void QzMapCanvasAnnotations::Insert(eQzMapLayer layer,
                                    const std::shared_ptr<QzMapBillboardLabelBuilder>& annotation) {
  layers_.labels[layer].push_back(annotation);
  cull_.AddCullObjectPresentation(annotation->CullPresentation());
}

// The builder needs no other sign that the view has ended: the annotation ends with it.
void QzMapCanvasAnnotations::AddModelAnnotation(
    const std::shared_ptr<QzMapAnnotationModel>& annotation, QzMapAnnotationId handle,
    const std::shared_ptr<QzMapModel>& model, const QzMapPickablePtr& pickable) {
  const auto& device = services_.device;
  services_.packages->push(
      annotation->GetLayer() == eAnnotationLayer_Vehicle
          ? std::make_shared<QzMap3DModelBuilder>(device, annotation, model, annotation, vehicle_)
          : std::make_shared<QzMap3DModelBuilder>(device, annotation, model, annotation));
  records_[annotation.get()] = {handle};
  layers_.models[annotation->GetLayer()].push_back(annotation);

  const QzMapCullObjectPtr object = annotation->GetCullObject();
  object->SetPickable(pickable);
  object->SetAnnotationInfo(handle, nullptr);
  cull_.AddCullObjectPresentation(std::make_shared<QzMapCullObjectPresentation>(object));
}

void QzMapCanvasAnnotations::Forget(const QzMapAnnotation& annotation) {
  if (const auto object = annotation.GetCullObject()) cull_.RemoveCullObject(object);
  services_.annotationIds->DestroyAnnotationId(records_.extract(&annotation).mapped().handle);
}

void QzMapCanvasAnnotations::RemoveAnnotation(QzMapAnnotationId handle) {
  const auto annotation = services_.annotationIds->IdToAnnotation(handle);
  if (!records_.contains(annotation.get())) {
    QZ_LOG(canvasTopic(), Warning)
        << "Failed to find annotation:" << static_cast<const void*>(handle)
        << " to remove it from canvas.";
    return;
  }
  Forget(*annotation);
  forEachKind(layers_, [&](auto& layers) {
    for (auto& [layer, annotations] : layers) std::erase(annotations, annotation);
  });
}

void QzMapCanvasAnnotations::ClearAnnotationLayer(eQzMapLayer layer) {
  forEachKind(layers_, [&](auto& layers) {
    if (const auto cleared = layers.extract(layer))
      for (const auto& annotation : cleared.mapped()) Forget(*annotation);
  });
}

void QzMapCanvasAnnotations::SetAnnotationLayerEnabled(eQzMapLayer layer, bool enabled) {
  // The names of streets have none, as have annotations whose layer doesn't exist.
  if (layer != eAnnotationLayer_NoLayer) switchedLayers_[layer] = enabled;
  forEachKind(layers_, [&](auto& layers) {
    if (const auto found = layers.find(layer); found != layers.end())
      for (const auto& annotation : found->second) annotation->SetEnabled(enabled);
  });
}

template <class Switch>
void QzMapCanvasAnnotations::SwitchThoseWithId(uint64_t id, Switch change) const {
  const auto changeIfMeant = [&](auto& target) {
    const QzMapPickablePtr& pickable = target.GetPickable();
    if (pickable && uint64_t(pickable->Id()) == id) change(target);
  };
  cull_.ForEachPresentation([&](const QzMapPresentationPtr& presentation) {
    changeIfMeant(*presentation->CullObjectModel());
  });
  // These two kinds take no part in culling.
  forEach(layers_.flat, changeIfMeant);
  forEach(layers_.screen, changeIfMeant);
}

void QzMapCanvasAnnotations::UpdateAnnotationEnabled(uint64_t id, bool enabled) {
  SwitchThoseWithId(id, [&](auto& target) { target.SetEnabled(enabled); });
}

void QzMapCanvasAnnotations::UpdateAnnotationDrawMe(uint64_t id, bool drawMe) {
  SwitchThoseWithId(id, [&](auto& target) { target.SetDrawMe(drawMe); });
}

void QzMapCanvasAnnotations::UpdateAnnotation(const Updates& updates) {
  const auto update = [&](auto& annotation) {
    const QzMapPickablePtr& pickable = annotation.GetPickable();
    const auto found = pickable ? updates.find(uint64_t(pickable->Id())) : updates.end();
    if (found == updates.end()) return;
    QzMapAnnotationIcon& icon = annotation.GetIconTextureInfo();
    icon.SetRectangle(found->second);
    if (icon.name.empty() || icon.name == found->second.GetIconName()) return;
    icon.name = found->second.GetIconName();
    icon.texture = LoadIcon(icon.name);
    if (const auto object = annotation.GetCullObject())
      object->SetAnnotationInfo(object->GetAnnotation(), icon.texture);
  };
  forEach(layers_.flat, update);
  forEach(layers_.standing, update);
  forEach(layers_.screen, update);
}

void QzMapCanvasAnnotations::Reposition2DAnnotation(QzMapAnnotationId handle, float x, float y,
                                                    uint32_t width, uint32_t height) {
  if (const auto annotation = services_.annotationIds->IdToAnnotation<QzMapAnnotation2D>(handle))
    annotation->Reposition(x, y, width, height);
}

std::vector<AnnotationSearchResult> QzMapCanvasAnnotations::HitOverlays(
    uint32_t x, uint32_t y, float radius, const QzMapCamera& camera) const {
  std::vector<AnnotationSearchResult> hits;
  const auto test = [&](const auto& annotation) {
    AnnotationSearchResult hit = annotation.Hit(x, y, camera);
    if (!annotation.IsEnabled() || !(hit.distance <= radius)) return;
    hit.layer = annotation.GetLayer();
    hit.annotation = records_.at(&annotation).handle;
    hit.pickable = annotation.GetPickable();
    hits.push_back(std::move(hit));
  };
  forEach(layers_.flat, test);
  forEach(layers_.screen, test);
  return hits;
}
