// The operations that act at once, on the caller's thread.

#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/canvas/QzMapTopics.h"
#include "renderer/engine/QzMapBinaryBlock.h"
#include "renderer/engine/QzMapEngine.h"
#include "renderer/models/QzMapModel.h"
#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/proxies/QzMap3DModelData.h"
#include "renderer/proxies/QzMapInternalProxyFactory.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

using namespace Qz::Graphics;
using Qz::engine::meTopic;

namespace {

// A zoom that was asked for earlier and still waits would undo a tilt that is set at once.
void repeatTilt(QzMapCanvas& canvas, double degrees) {
  // The number is captured by value and the canvas arrives as an argument, so the command holds no
  // reference to either. With a zoom waiting, a tilt of 45 is set at once, the zoom command may
  // change it, and this command then sets 45 again.
  canvas.Post([degrees](QzMapCanvas& later) {
    later.Parameters().SetDouble(eParameterDouble_Declination3D, degrees);
  });
}

}  // namespace

// Parameters and state

bool QzMapEngine::SetBool(const View* view, eParameterBool parameter, bool value) {
  // False has two meanings here and in the methods below that end the same way: the view is
  // unknown, or the parameter object itself refused. The && keeps a null canvas from being used.
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas && canvas->Parameters().SetBool(parameter, value);
}
bool QzMapEngine::GetBool(const View* view, eParameterBool parameter, bool& value) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas && canvas->Parameters().GetBool(parameter, value);
}
bool QzMapEngine::SetDouble(const View* view, eParameterDouble parameter, double value) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // The repeat is queued in addition to the direct call below, not in its place: GetDouble can see
  // the new tilt without waiting for the drawing thread. It is queued before the outcome of that
  // call is known.
  if (canvas && parameter == eParameterDouble_Declination3D) repeatTilt(*canvas, value);
  return canvas && canvas->Parameters().SetDouble(parameter, value);
}
bool QzMapEngine::GetDouble(const View* view, eParameterDouble parameter, double& value) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas && canvas->Parameters().GetDouble(parameter, value);
}
bool QzMapEngine::SetDoubleArray(const View* view, eParameterDouble parameter,
                                 const DoubleArray& elements) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // repeatTilt writes the parameter without an index, so just the elements with a negative index
  // are repeated. The element {-1, 45} queues 45 again, while {0, 30} is set once, by the call
  // below.
  if (canvas && parameter == eParameterDouble_Declination3D)
    for (const auto& [index, value] : elements)
      if (index < 0) repeatTilt(*canvas, value);
  return canvas && canvas->Parameters().SetDoubleArray(parameter, elements);
}
bool QzMapEngine::GetDoubleArray(const View* view, eParameterDouble parameter,
                                 DoubleArray& elements) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas && canvas->Parameters().GetDoubleArray(parameter, elements);
}

bool QzMapEngine::GetBinary(const View* view, eParameterBinary parameter, Bytes& block) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (!canvas) return false;
  // The header is written before the parameter is checked, so a kind other than breadcrumbs
  // returns false with the old contents of the block already replaced. An unknown view leaves the
  // block as it was.
  block = QzMapBinaryBlock::header(parameter);
  if (parameter != eParameterBinary_Breadcrumbs) return false;
  // GetData receives the block with the header in it, which is the layout SetBinary expects when
  // the block is passed back.
  canvas->GetBreadcrumbTrail()->GetData(block);
  return true;
}

bool QzMapEngine::SetTransitionTime(const View* view, float seconds) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (canvas) canvas->Parameters().SetTransitionTime(seconds);
  // True means that the view was found, since SetTransitionTime on the parameters gives no result
  // that is used here.
  return canvas != nullptr;
}

bool QzMapEngine::GetViewState(const View* view, EngineState& state) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // Copies the state that the canvas has latched, so commands still waiting in the queue do not
  // show in it. For an unknown view the caller's state is not touched.
  if (canvas) state = canvas->GetLatchedCanvasState();
  return canvas != nullptr;
}

void QzMapEngine::GetEngineState(std::map<const View*, EngineState>& states) {
  // Entries are added or overwritten but not erased: a map that is used again keeps the views that
  // have since gone.
  for (const auto& [view, canvas] : views_.All()) states[view] = canvas->GetLatchedCanvasState();
}

// The camera

eInteractionMode QzMapEngine::GetInteractionMode(const View* view) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // The Invalid value is the sign for an unknown view, as in the two getters below.
  return canvas ? canvas->CameraManager()->GetInteractionMode() : eInteractionMode_Invalid;
}
eRenderingMode QzMapEngine::GetRenderingMode(const View* view) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas ? canvas->CameraManager()->GetRenderingMode() : eRenderingMode_Invalid;
}
eOrientation QzMapEngine::GetOrientation(const View* view) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas ? canvas->CameraManager()->GetOrientation() : eOrientation_Invalid;
}
float QzMapEngine::GetZoomLevel(const View* view) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // Reads the published camera, so a zoom that is still queued is not included. An unknown view
  // gives 0, with no other sign of failure.
  return canvas ? canvas->CameraManager()->PublishedCamera().GetZoom() : 0;
}

bool QzMapEngine::SetZoomLevel(const View* view, float zoom, uint32_t x, uint32_t y,
                               double& latitude, double& longitude) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (!canvas) return false;
  // Runs at once and not through the queue like the other SetZoomLevel, because the caller wants
  // the resulting center back. For an unknown view both outputs keep their old values.
  const LatLonHeight center = canvas->CameraManager()->SetZoom(zoom, x, y);
  latitude = center.Latitude();
  longitude = center.Longitude();
  return true;
}

bool QzMapEngine::CalcRegion(const View* view, double north, double west, double south, double east,
                             uint32_t x, uint32_t y, uint32_t width, uint32_t height, float& zoom,
                             double& latitude, double& longitude, bool fitAxes) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (!canvas) return false;
  // Calculates a fit and posts no command. The point comes back in global coordinates, from which
  // latitude and longitude are derived separately below.
  const auto fit = canvas->CalcRegion({north, west, south, east, x, y, width, height}, fitAxes);
  zoom = fit.zoom;
  latitude = Qz::math::globalToLat(fit.lookAt);
  longitude = Qz::math::globalToLon(fit.lookAt);
  return true;
}

std::optional<IQzMapEngine::LatLonHeight> QzMapEngine::GetLatLon(const View* view, uint32_t x,
                                                                 uint32_t y) {
  const auto canvas = views_.ViewIdToCanvas(view);
  // Empty for an unknown view, and also when the canvas itself has no position for the pixel.
  return canvas ? canvas->GetLatLon(x, y) : std::nullopt;
}

std::vector<AnnotationSearchResult> QzMapEngine::GetNearest(const View* view, uint32_t x,
                                                            uint32_t y, float radius) {
  const auto canvas = views_.ViewIdToCanvas(view);
  return canvas ? canvas->GetNearest(x, y, radius) : std::vector<AnnotationSearchResult>();
}

QzBitmap QzMapEngine::GetBitmapSnapshot(int x, int y, uint32_t width, uint32_t height) {
  // The longer side decides, and one equal to the limit still passes. Beyond it the result is an
  // empty bitmap, and no buffer of that size is allocated.
  if (std::max(width, height) > QzBitmap::largestSide) return {};
  // Zeros stay wherever the frame buffer has nothing to read.
  QzBitmap snapshot(nullptr, width, height, eColorFormat_RGBA);
  services_.device->ReadPixels(x, y, width, height, snapshot.pixels);
  return snapshot;
}

// Graphics and models

IQzMapEngine::GraphicPtr QzMapEngine::AddAnnotationGraphic(const uint8_t* pixels, uint32_t width,
                                                           uint32_t height) {
  // Unusable input still goes through Add, so the handle table alone decides what the caller gets
  // for it. The AddModel overloads for bytes and names do the same.
  if (!pixels || width == 0 || height == 0) return graphics_.Add(nullptr);
  // The load is asynchronous, so the handle can be returned before the texture is ready.
  return graphics_.Add(services_.textureLoader->AsyncLoad(pixels, width, height, eColorFormat_RGBA,
                                                          false, eSamplerAddressMode_Clamp, false));
}

IQzMapEngine::GraphicPtr QzMapEngine::AddAnnotationGraphic(const std::string& name) {
  return graphics_.Add(services_.textureLoader->AsyncLoad(name, eColorFormat_RGBA, false,
                                                          eSamplerAddressMode_Clamp));
}

bool QzMapEngine::RemoveAnnotationGraphic(const GraphicPtr& graphic) {
  if (!graphic)
    QZ_LOG(meTopic(), Warning) << "IQzMapEngine::RemoveAnnotationGraphic: invalid GraphicId";
  // A null handle is logged but still passed to Remove, whose answer is the result.
  return graphics_.Remove(graphic);
}

IQzMapEngine::ModelPtr QzMapEngine::AddModel(const QzMapBytes& bytes, uint32_t length) {
  if (!bytes || length == 0) return models_.Add(nullptr);
  const auto model = std::make_shared<QzMapModel>();
  // The model gets its bytes before it gets a handle, unlike a model added by name, whose data may
  // arrive later.
  model->AddBinaryData(services_.textureLoader, bytes, length);
  return models_.Add(model);
}

IQzMapEngine::ModelPtr QzMapEngine::AddModel(const std::string& name) {
  constexpr const char* operation = "QzMapEngine::AddModel(std::string source): ";
  if (name.empty()) {
    QZ_LOG(meTopic(), Warning) << operation << "empty string for model source";
    return models_.Add(nullptr);
  }
  const auto resources = proxies_->GetResourceProxy();
  if (!resources) {
    QZ_LOG(meTopic(), Warning) << operation << "Invalid resource proxy with source=" << name;
    return models_.Add(nullptr);
  }
  const auto model = std::make_shared<QzMapModel>();
  // The request and the handle table share one model object: the handle is given out now, and the
  // data is meant to reach the same object through the request. The name "car" asks for
  // "models/car".
  resources->RequestResource(
      std::make_shared<QzMap3DModelData>("models/" + name, model, services_.textureLoader), 0);
  QZ_LOG(meTopic(), Info) << operation << "Added model:" << name;
  return models_.Add(model);
}

IQzMapEngine::QzModelPtr QzMapEngine::AddModel(const std::shared_ptr<Qz::openGLMap::Model>& model) {
  // A null model gives a null handle directly, without an entry in the table.
  return model ? shapeModels_.Add(model) : nullptr;
}

// Unlike a graphic, a model counts as removed again while anything still holds it.
bool QzMapEngine::RemoveModel(const ModelPtr& model) {
  // Remove has to run first; only if it reports false does QzMapResolve settle the result.
  return models_.Remove(model) || QzMapResolve(model);
}
bool QzMapEngine::RemoveModel(const QzModelPtr& model) {
  return shapeModels_.Remove(model) || QzMapResolve(model);
}

// Styles and annotations

std::shared_ptr<QzMapStyleParamsFactory> QzMapEngine::StylesOf(const View* view,
                                                               const char* operation,
                                                               const char* kind) {
  // Tries three sources in turn: the given view, the first open view, and the default
  // configuration. The callers dereference the result unchecked, so each path must give a factory.
  // The two names serve only the log.
  if (const auto canvas = views_.ViewIdToCanvas(view)) return canvas->GetStyleParamsFactory();
  QZ_LOG(meTopic(), Warning) << "IQzMapEngine::" << operation << ": invalid ViewId";
  const auto all = views_.All();
  // This factory is made for the one call; the shared pointer keeps it alive until the caller has
  // read its parameters.
  if (all.empty()) return std::make_shared<QzMapStyleParamsFactory>(QzMapConf::DefaultView());
  QZ_LOG(meTopic(), Warning) << "Getting " << kind << " params from first valid view";
  return all.front().second->GetStyleParamsFactory();
}

QzMapArrowParams QzMapEngine::GetDefaultArrowParams(const View* view, const std::string& style) {
  // __func__ passes this method's own name, so the warning in StylesOf names the operation that
  // was called.
  return StylesOf(view, __func__, "arrow")->GetArrowParams(style);
}
QzMapAnnotationParams QzMapEngine::GetDefaultAnnotationParams(const View* view,
                                                              const std::string& style) {
  return StylesOf(view, __func__, "annotation")->GetAnnotationParams(style, 0);
}
QzMapBillboardLabelParams QzMapEngine::GetDefaultBillboardLabelParams(const View* view,
                                                                      const std::string& style) {
  return StylesOf(view, __func__, "billboard label")->GetBillboardLabelParams(style, 0);
}

void QzMapEngine::SetAnnotationLocation(const Annotation* annotation, double latitude,
                                        double longitude, double height) {
  // Goes to the id table directly, without a view or a command, so it can take effect while the
  // command that creates the annotation is still waiting.
  services_.annotationIds->SetLocation(
      annotation, Qz::math::DM5Position(LatLonHeight(latitude, longitude, height)));
}
bool QzMapEngine::EnableAnnotation(const Annotation* annotation) {
  // The result comes from the id table, unlike that of the overload with a view and a number,
  // which only tells that a command was queued. The three methods below work the same way.
  return services_.annotationIds->EnableAnnotation(annotation);
}
bool QzMapEngine::DisableAnnotation(const Annotation* annotation) {
  return services_.annotationIds->DisableAnnotation(annotation);
}
bool QzMapEngine::HideAnnotation(const Annotation* annotation) {
  return services_.annotationIds->HideAnnotation(annotation);
}
bool QzMapEngine::UnhideAnnotation(const Annotation* annotation) {
  return services_.annotationIds->UnhideAnnotation(annotation);
}
