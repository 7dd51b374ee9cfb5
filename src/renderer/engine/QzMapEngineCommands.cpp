// The operations that become commands for the drawing thread.

#include <algorithm>

#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/canvas/QzMapTopics.h"
#include "renderer/engine/QzMapBinaryBlock.h"
#include "renderer/engine/QzMapEngine.h"
#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/proxies/QzMapInternalProxyFactory.h"
#include "renderer/scene/QzMapVehicle.h"

using Qz::engine::meTopic;

namespace {

using Canvas = QzMapCanvas;
using Camera = QzMapCameraManager;
using Annotations = QzMapCanvasAnnotations;
using Routes = QzMapCanvasRoutes;
using Baker = Qz::openGLMap::ModelVBOBaker;

// The second parameter is a tag: call() passes a null pointer of type Part*, and overload
// resolution turns that type into the object the member runs on. The pointer itself is not read.
// Members of a further class can go through call() once that class has an overload here.
Canvas& partOf(Canvas& canvas, Canvas*) { return canvas; }
// The camera manager, like the vehicle below, comes as a pointer and is dereferenced here, so it
// must exist by the time a command for it runs.
Camera& partOf(Canvas& canvas, Camera*) { return *canvas.CameraManager(); }
Annotations& partOf(Canvas& canvas, Annotations*) { return canvas.Annotations(); }
Routes& partOf(Canvas& canvas, Routes*) { return canvas.Routes(); }
Baker& partOf(Canvas& canvas, Baker*) { return canvas.ModelBaker(); }
QzMapVehicle& partOf(Canvas& canvas, QzMapVehicle*) { return *canvas.GetVehicle(); }

// The call of a member of a canvas, or of one of its parts, with copies of the arguments.
template <class Part, class Result, class... Params>
Canvas::Command call(Result (Part::*member)(Params...), std::decay_t<Params>... args) {
  // Params is deduced from the member alone, so callers may pass std::nullopt or a braced list and
  // have it converted to the member's own type. std::decay_t strips references: a const
  // std::string& parameter is stored as a std::string, and the command can outlive the caller's
  // argument. A raw pointer is copied as a pointer, which does not keep its target alive. The part
  // is looked up when the command runs, and the member's result is dropped.
  return [member, ... args = std::move(args)](Canvas& canvas) {
    (partOf(canvas, static_cast<Part*>(nullptr)).*member)(args...);
  };
}

Canvas::Viewport atLeastOnePixel(int x, int y, uint32_t width, uint32_t height) {
  // Raises a side of zero to one and leaves the origin and other sizes alone: 0 by 480 becomes 1
  // by 480.
  return {x, y, std::max(width, 1u), std::max(height, 1u)};
}

// Takes the place of a route name when a command is meant for the whole set. An empty string would
// not do, since it is passed on as a name like any other.
constexpr std::nullopt_t allRoutes = std::nullopt;

}  // namespace

// True means that the view has a canvas and the command was posted to it. It does not tell whether
// the command has run or what it achieved, and the methods below that return this result promise
// no more than that.
bool QzMapEngine::Queue(const View* view, Command command) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (canvas) canvas->Post(std::move(command));
  return canvas != nullptr;
}

// Takes the command by const reference because every canvas gets its own copy. The list of views
// is taken once, so a view added later does not receive the command. False means that there was no
// view to send it to.
bool QzMapEngine::QueueForAll(const Command& command) {
  const auto all = views_.All();
  for (const auto& [view, canvas] : all) canvas->Post(command);
  return !all.empty();
}

// Views and data

bool QzMapEngine::EnableView(const View* view) { return Queue(view, &Canvas::Enable); }
// A member without arguments needs no call(): the member pointer itself can be invoked with a
// canvas.
bool QzMapEngine::DisableView(const View* view) { return Queue(view, &Canvas::Disable); }

bool QzMapEngine::ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height) {
  // std::nullopt tells Resize that the caller gave no resolution, as opposed to one worked out in
  // the overload below.
  return Queue(view, call(&Canvas::Resize, atLeastOnePixel(x, y, width, height), std::nullopt));
}

bool QzMapEngine::ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height,
                             float dotsPerInch, float viewScaleFactor) {
  // The scale factor is a divisor and must not be zero. A density of 320 with a factor of 2 is
  // passed on as 160.
  return Queue(view, call(&Canvas::Resize, atLeastOnePixel(x, y, width, height),
                          dotsPerInch / viewScaleFactor));
}

void QzMapEngine::SetProxyFactory(IQzMapProxyFactoryPtr factory) {
  // The new factory is in place before the command is queued, so a drawing thread that runs
  // UpdateSky at once already finds it.
  proxies_->Set(std::move(factory));
  QueueForAll(&Canvas::UpdateSky);
}

void QzMapEngine::Notify(eEvent event) {
  QueueForAll(call(&Canvas::Notify, event));
  // The watchdog belongs to the engine and not to a view, so it is forced here even if no view is
  // open.
  if (event == eEvent_RecoverGlyphs) glyphWatchdog_.Force();
}

// Here and below the old icons go first: once the command is queued, new ones may arrive.
bool QzMapEngine::Notify(const View* view, eEvent event) {
  const auto canvas = views_.Find(view);
  // An unknown view ends the call before any side effect: the pending annotations stay and the
  // watchdog is not forced, since both are shared by the whole engine.
  if (!canvas) return false;
  if (event == eEvent_ReloadAnnotations) ClearPendingAnnotations();
  canvas->Post(call(&Canvas::Notify, event));
  if (event == eEvent_RecoverGlyphs) glyphWatchdog_.Force();
  return true;
}

void QzMapEngine::RequestTileAnnotations(eQzMapLayer layer) {
  // ClearPendingAnnotations takes no layer and would drop the waiting icons of other layers as
  // well, so a request for one particular layer leaves them alone.
  if (layer == eAnnotationLayer_NoLayer) ClearPendingAnnotations();
  QueueForAll(call(&Canvas::ReloadAnnotations, layer));
}

bool QzMapEngine::RequestTileAnnotations(const View* view, eQzMapLayer layer) {
  // The view is checked before clearing, because the pending annotations are not kept per view
  // here: a wrong view must not cost the others their icons. Queue then looks the view up again
  // for the post.
  if (layer == eAnnotationLayer_NoLayer && views_.Find(view)) ClearPendingAnnotations();
  return Queue(view, call(&Canvas::ReloadAnnotations, layer));
}

void QzMapEngine::EnableRasterType(const View* view, eRasterEnable type) {
  // The method returns nothing, so an unknown view goes unreported.
  Queue(view, call(&Canvas::EnableRasterType, type));
}

void QzMapEngine::SetTerrainGridResolution(eTerrainGridResolution resolution) {
  const auto rasters = proxies_->GetRasterTileProxy();
  // The resolution is changed on the proxy first, at once, and the canvases are told to reload
  // terrain after that. Without a raster proxy, or when the proxy answers false, no tiles are
  // reloaded.
  if (rasters && rasters->SetTerrainGridResolution(resolution))
    QueueForAll(call(&Canvas::ReloadTileData, eTileDataType_Terrain));
}

bool QzMapEngine::SetStringList(const View* view, eParameterString parameter,
                                const std::vector<std::string>& strings) {
  return Queue(view, call(&Canvas::SetStringList, parameter, strings));
}

bool QzMapEngine::SetBinary(const View* view, eParameterBinary parameter, const Bytes& block) {
  const auto canvas = views_.ViewIdToCanvas(view);
  const auto payload = QzMapBinaryBlock::VerifyBinaryHeader(parameter, block);
  // VerifyBinaryHeader gives the start of the payload, and the end of the block stands for
  // refusal. A block with nothing behind its header therefore fails too, so an empty trail cannot
  // be sent this way.
  if (!canvas || payload == block.end() || parameter != eParameterBinary_Breadcrumbs) return false;
  // Copies just the bytes behind the header, as the block belongs to the caller and may be gone
  // when the command runs.
  canvas->Post([trail = Bytes(payload, block.end())](Canvas& target) {
    target.GetBreadcrumbTrail()->SetData(trail);
  });
  return true;
}

// The camera and the vehicle

bool QzMapEngine::HandleTouchEvent(const View* view, eTouchEvent event, uint32_t x, uint32_t y,
                                   float pinch) {
  // Without a time from the caller, std::nullopt fills its place; the overload below passes the
  // milliseconds on.
  return Queue(view, call(&Canvas::HandleTouchEvent, event, std::nullopt,
                          Canvas::Pixel(int(x), int(y)), pinch));
}

bool QzMapEngine::HandleTouchEvent(const View* view, uint64_t milliseconds, eTouchEvent event,
                                   uint32_t x, uint32_t y, float pinch) {
  return Queue(view, call(&Canvas::HandleTouchEvent, event, milliseconds,
                          Canvas::Pixel(int(x), int(y)), pinch));
}

bool QzMapEngine::SetInteractionMode(const View* view, eInteractionMode mode) {
  // The mode changes when the drawing thread gets to the command, so GetInteractionMode, which
  // reads at once, may still give the old mode right after this call. The rendering mode and the
  // orientation behave the same way.
  return Queue(view, call(&Camera::SetInteractionMode, mode));
}
bool QzMapEngine::SetRenderingMode(const View* view, eRenderingMode mode) {
  return Queue(view, call(&Camera::SetRenderingMode, mode));
}
void QzMapEngine::SetOrientation(const View* view, eOrientation orientation) {
  Queue(view, call(&Camera::SetOrientation, orientation));
}
bool QzMapEngine::LookAt(const View* view, double latitude, double longitude, float heading) {
  return Queue(view, call(&Canvas::LookAt, latitude, longitude, heading));
}
bool QzMapEngine::SetZoomLevel(const View* view, float zoom) {
  // A lambda is written out because SetZoom is also used with a pixel position, in the other
  // SetZoomLevel. The bare member pointer would not give call() the form that takes the zoom
  // alone.
  return Queue(view, [zoom](Canvas& canvas) { canvas.CameraManager()->SetZoom(zoom); });
}
bool QzMapEngine::ZoomBy(const View* view, float levels) {
  // The step is passed on as it is. The present zoom is not read here, since commands queued
  // earlier may still change it.
  return Queue(view, call(&Camera::ZoomBy, levels));
}
bool QzMapEngine::BeginSmoothZoomIn(const View* view) {
  return Queue(view, call(&Camera::BeginSmoothZoomIn));
}
bool QzMapEngine::BeginSmoothZoomOut(const View* view) {
  return Queue(view, call(&Camera::BeginSmoothZoomOut));
}
bool QzMapEngine::EndSmoothZoom(const View* view) {
  return Queue(view, call(&Camera::EndSmoothZoom));
}
bool QzMapEngine::ShowRegion(const View* view, double north, double west, double south, double east,
                             uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
  // The braced list fills the region in the order north, west, south, east, then the pixel
  // rectangle. The four bounds share one type, so a swapped pair would still compile.
  return Queue(view, call(&Canvas::ShowRegion, {north, west, south, east, x, y, width, height}));
}

void QzMapEngine::SetVehiclePosition(double latitude, double longitude, float heading,
                                     uint32_t accuracy) {
  // The height is zero and std::nullopt says that there are no further positions. The position is
  // not stored here: views added later do not learn of it from this call.
  QueueForAll(call(&Canvas::SetVehiclePosition, LatLonHeight(latitude, longitude, 0), heading,
                   accuracy, std::nullopt));
}
void QzMapEngine::SetVehiclePosition(const LatLonHeight& position, double heading,
                                     uint32_t accuracy, const LatLonHeight& second,
                                     const LatLonHeight& third) {
  // The same canvas member serves both overloads; here the optional argument carries the second
  // and third positions as a pair.
  QueueForAll(
      call(&Canvas::SetVehiclePosition, position, heading, accuracy, std::pair(second, third)));
}
void QzMapEngine::SetVehicleRangeRadius(double inner, double outer) {
  QueueForAll(call(&QzMapVehicle::SetRangeRadius, float(inner), float(outer)));
}
void QzMapEngine::SetGPSAccuracyAnimation(bool enabled, double value) {
  QueueForAll(call(&QzMapVehicle::SetGPSAccuracyAnimation, enabled, value));
}

// Models of shapes

const IQzMapEngine::QzCanvasModel* QzMapEngine::AddModelInstance(const View* view,
                                                                 const QzModelPtr& model) {
  const auto canvas = views_.ViewIdToCanvas(view);
  const auto shapes = QzMapResolve(model);
  // Both checks come before the id is created, so a failed call leaves no id behind that nobody
  // could remove.
  if (!canvas || !shapes) return nullptr;
  // The id is made on the caller's thread because it is needed twice: as the return value and
  // inside the command, which ties the shapes to it.
  const QzCanvasModel* instance = services_.annotationIds->CreateCanvasModelId(shapes);
  canvas->Post(call(&Baker::AddModel, shapes, instance));
  return instance;
}

bool QzMapEngine::RemoveModelInstance(const View* view, const QzCanvasModel* instance) {
  // With an unknown view the id is left alone, so the same instance can be passed again with the
  // right view.
  if (!Queue(view, call(&Baker::RemoveModel, instance))) return false;
  services_.annotationIds->DestroyCanvasModelId(instance);
  return true;
}

bool QzMapEngine::SetModelAlphaValue(const QzModelPtr& model, uint8_t alpha) {
  const auto shapes = QzMapResolve(model);
  // The alpha value goes with the model and not with an instance or view, hence the command to
  // every canvas. The result is false if the handle no longer resolves or no view is open.
  return shapes && QueueForAll(call(&Baker::SetModelAlphaValue, shapes, alpha));
}

// Annotations

const IQzMapEngine::Annotation* QzMapEngine::QueueAnnotation(const View* view,
                                                             const Preparation& prepare) {
  const auto canvas = views_.ViewIdToCanvas(view);
  if (!canvas) {
    QZ_LOG(meTopic(), Error) << "IQzMapEngine::CreateAnnotation: invalid ViewId";
    return nullptr;
  }
  // Preparing runs here and now, on the caller's thread, so that the handle can be returned before
  // the drawing thread has created the annotation. The package then carries that handle to
  // CreateAnnotation. If it is null, no command is posted and the caller gets null.
  const auto package = prepare(canvas->Annotations());
  if (package.handle)
    canvas->Post(call(&Annotations::CreateAnnotation, package));
  else
    QZ_LOG(meTopic(), Error) << "IQzMapEngine::CreateAnnotation: failed";
  return package.handle;
}

const IQzMapEngine::Annotation* QzMapEngine::CreateAnnotation(const View* view,
                                                              const QzMapAnnotationParams& params,
                                                              const GraphicPtr& graphic,
                                                              const QzMapPickablePtr& pickable) {
  // Capturing by reference is fine here, unlike in a command: QueueAnnotation calls the function
  // before it returns. The graphic is resolved inside, so that happens only for a known view.
  return QueueAnnotation(view, [&](const Annotations& annotations) {
    return annotations.PrepareAnnotation(params, QzMapResolve(graphic), pickable);
  });
}

const IQzMapEngine::Annotation* QzMapEngine::CreateAnnotation(
    const View* view, const QzMapBillboardLabelParams& params, const QzMapPickablePtr& pickable) {
  return QueueAnnotation(view, [&](const Annotations& annotations) {
    return annotations.PrepareBillboardLabelAnnotation(params, pickable);
  });
}

const IQzMapEngine::Annotation* QzMapEngine::Add2DAnnotation(const View* view, eQzMapLayer layer,
                                                             const GraphicPtr& graphic, uint32_t x,
                                                             uint32_t y, uint32_t width,
                                                             uint32_t height, float left,
                                                             float bottom, float right, float top) {
  const auto texture = QzMapResolve(graphic);
  // The canvas is looked up only if the graphic resolves, so one test below covers both failures.
  // Neither is logged.
  const auto canvas = texture ? views_.ViewIdToCanvas(view) : nullptr;
  if (!canvas) return nullptr;

  QzMapAnnotationParams params;
  params.SetAnnotationType(eAnnotationType_2D);
  params.SetAnnotationLayer(layer);
  params.SetIconX(int(x));
  params.SetIconY(int(y));
  params.SetIconWidth(int(width));
  params.SetIconHeight(int(height));
  params.SetTexCoordLeft(left);
  params.SetTexCoordBottom(bottom);
  params.SetTexCoordRight(right);
  params.SetTexCoordTop(top);
  // The nullptr stands where the other Prepare calls take the pickable object, which this method
  // has no parameter for.
  const auto package = canvas->Annotations().Prepare2DAnnotation(params, texture, nullptr);
  canvas->Post(call(&Annotations::CreateAnnotation, package));
  return package.handle;
}

const IQzMapEngine::Annotation* QzMapEngine::AddModelAnnotation(const View* view, eQzMapLayer layer,
                                                                const ModelPtr& model,
                                                                double latitude, double longitude,
                                                                double height,
                                                                const QzMapPickablePtr& pickable) {
  // An empty handle returns without a message. A handle that is set but resolves to nothing is
  // logged below, and if the canvas is absent as well, the message names the canvas.
  if (!model) return nullptr;
  const auto canvas = views_.ViewIdToCanvas(view);
  const auto triangles = QzMapResolve(model);
  if (!canvas || !triangles) {
    QZ_LOG(meTopic(), Warning) << "QzMapEngine::AddModelAnnotation(): null "
                               << (canvas ? "model" : "canvas");
    return nullptr;
  }
  const auto annotation = std::make_shared<QzMapAnnotationModel>(
      Qz::math::latLonToGlobal(latitude, longitude, height), layer);
  // The id comes before the post because the command carries the handle. The id and the command
  // refer to the same annotation object.
  const Annotation* handle = services_.annotationIds->CreateAnnotationId(annotation);
  canvas->Post(call(&Annotations::AddModelAnnotation, annotation, handle, triangles, pickable));
  QZ_LOG(meTopic(), Info) << "QzMapEngine::AddModelAnnotation(): added model";
  return handle;
}

bool QzMapEngine::RemoveAnnotation(const View* view, const Annotation* annotation) {
  return Queue(view, call(&Annotations::RemoveAnnotation, annotation));
}
bool QzMapEngine::Reposition2DAnnotation(const Annotation* annotation, uint32_t x, uint32_t y,
                                         uint32_t width, uint32_t height) {
  // No view is given, so every canvas gets the command. The result is true even with no view open
  // and says nothing about whether the annotation was found.
  QueueForAll(
      call(&Annotations::Reposition2DAnnotation, annotation, float(x), float(y), width, height));
  return true;
}
bool QzMapEngine::EnableAnnotation(const View* view, uint64_t id) {
  // Finds the annotation by number within one view and goes through the queue. The overloads that
  // take an annotation handle act at once instead.
  return Queue(view, call(&Annotations::UpdateAnnotationEnabled, id, true));
}
bool QzMapEngine::DisableAnnotation(const View* view, uint64_t id) {
  return Queue(view, call(&Annotations::UpdateAnnotationEnabled, id, false));
}
bool QzMapEngine::HideAnnotation(const View* view, uint64_t id) {
  // Drawing and being enabled are set through separate members, so UnhideAnnotation does not undo
  // DisableAnnotation.
  return Queue(view, call(&Annotations::UpdateAnnotationDrawMe, id, false));
}
bool QzMapEngine::UnhideAnnotation(const View* view, uint64_t id) {
  return Queue(view, call(&Annotations::UpdateAnnotationDrawMe, id, true));
}
bool QzMapEngine::UpdateAnnotation(const View* view, const Annotations::Updates& updates) {
  return Queue(view, call(&Canvas::UpdateAnnotation, updates));
}
void QzMapEngine::ClearAnnotationLayer(const View* view, eQzMapLayer layer) {
  Queue(view, call(&Canvas::ClearAnnotationLayer, layer));
}
bool QzMapEngine::EnableAnnotationLayer(const View* view, eQzMapLayer layer) {
  return Queue(view, call(&Annotations::SetAnnotationLayerEnabled, layer, true));
}
bool QzMapEngine::DisableAnnotationLayer(const View* view, eQzMapLayer layer) {
  return Queue(view, call(&Annotations::SetAnnotationLayerEnabled, layer, false));
}
bool QzMapEngine::EnableAnnotationByGroup(const View* view, const std::string& group) {
  return Queue(view, call(&Canvas::SetAnnotationGroupEnabled, group, true));
}
bool QzMapEngine::DisableAnnotationByGroup(const View* view, const std::string& group) {
  return Queue(view, call(&Canvas::SetAnnotationGroupEnabled, group, false));
}

// Routes

void QzMapEngine::ReloadRoute(const View* view, const std::string& name) {
  Queue(view, call(&Routes::ReloadRoutes, name));
}
bool QzMapEngine::EnableRoute(const View* view, const std::string& name) {
  return Queue(view, call(&Routes::SetRouteEnabled, name, true));
}
bool QzMapEngine::DisableRoute(const View* view, const std::string& name) {
  return Queue(view, call(&Routes::SetRouteEnabled, name, false));
}
bool QzMapEngine::EnableAllRoutes(const View* view) {
  // Uses the same member as EnableRoute, with no name given, so one command covers the routes
  // instead of one for each name.
  return Queue(view, call(&Routes::SetRouteEnabled, allRoutes, true));
}
bool QzMapEngine::DisableAllRoutes(const View* view) {
  return Queue(view, call(&Routes::SetRouteEnabled, allRoutes, false));
}
bool QzMapEngine::ReorderRoutes(const View* view, const std::list<std::string>& names) {
  // The braces build the container that ReorderRoutes takes from the caller's list. The names are
  // not checked here, and an unknown one does not change the result.
  return Queue(view, call(&Routes::ReorderRoutes, {names.begin(), names.end()}));
}
void QzMapEngine::PanAlongRoute(const View* view, const std::string& name) {
  Queue(view, call(&Canvas::PanAlongRoute, name));
}
bool QzMapEngine::ShowRegionForRoutes(const View* view, const std::list<std::string>& names,
                                      uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
  // The four zeros fill the places of north, west, south and east, for which the caller gives
  // route names instead. Only the pixel rectangle carries data.
  return Queue(view, call(&Canvas::ShowRegionForRoutes, names, {0, 0, 0, 0, x, y, width, height}));
}
bool QzMapEngine::EnableTurnArrow(const View* view, int index) {
  // The index is not checked against the routes: one that fits no arrow is still queued, and the
  // result is still true.
  return Queue(view, call(&Routes::SetTurnArrowEnabled, allRoutes, index, true));
}
bool QzMapEngine::DisableTurnArrow(const View* view, int index) {
  return Queue(view, call(&Routes::SetTurnArrowEnabled, allRoutes, index, false));
}
bool QzMapEngine::EnableTurnArrow(const View* view, const std::string& name, int index) {
  return Queue(view, call(&Routes::SetTurnArrowEnabled, name, index, true));
}
bool QzMapEngine::DisableTurnArrow(const View* view, const std::string& name, int index) {
  return Queue(view, call(&Routes::SetTurnArrowEnabled, name, index, false));
}
bool QzMapEngine::EnableAllTurnArrows(const View* view) {
  return Queue(view, call(&Routes::SetAllTurnArrowsEnabled, true));
}
bool QzMapEngine::DisableAllTurnArrows(const View* view) {
  return Queue(view, call(&Routes::SetAllTurnArrowsEnabled, false));
}
