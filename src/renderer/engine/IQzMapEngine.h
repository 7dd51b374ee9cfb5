#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "geometry/LatLonHeight.h"
#include "renderer/canvas/QzMapEngineState.h"
#include "renderer/config/QzMapPickables.h"
#include "renderer/images/QzBitmap.h"
#include "renderer/proxies/QzMapResource.h"
#include "renderer/styles/QzMapArrowParams.h"
#include "renderer/styles/QzMapLabelParams.h"

class IQzMapProxyFactory;
class QzMapGraveyard;
namespace Qz::Graphics {
class RenderInterface;
}
namespace Qz::openGLMap {
class Model;
}

// The map renderer: views of one map on one drawing surface.
//
// Any thread may call it, unless a member says otherwise. What changes a view is queued and done at
// the start of the next Update, in the order of the calls; true then only says that the view
// exists. An unknown view is logged and gives false, null, nothing or "invalid", and leaves outputs
// as they were. A view's place on the surface counts from the bottom left, pixels within a view
// from its top left. Angles are in degrees, heights and radii in metres.
class IQzMapEngine {
 public:
  // Pointers to these three are numbers, never dereferenced and never used twice. Null is none.
  struct View;
  using Annotation = QzMapAnnotationHandle;
  using QzCanvasModel = QzMapCanvasModelHandle;

  // These keep nothing alive: after its object's removal a handle is unknown.
  struct Graphic;
  struct Model;
  struct QzModel;
  // These own their settings.
  struct Conf;
  struct EngineConf;

  using GraphicPtr = std::shared_ptr<Graphic>;
  using ModelPtr = std::shared_ptr<Model>;
  using QzModelPtr = std::shared_ptr<QzModel>;
  using ConfPtr = std::shared_ptr<Conf>;
  using EngineConfPtr = std::shared_ptr<EngineConf>;

  using Pickable = QzMapPickable;
  using EngineState = QzMapEngineState;
  using AnnotationSearchResult = ::AnnotationSearchResult;
  using LatLonHeight = Qz::math::LatLonHeight;
  using DoubleArray = std::vector<std::pair<int32_t, double>>;  // index and value
  using Bytes = std::vector<uint8_t>;

  using eEvent = ::eEvent;
  using eTouchEvent = ::eTouchEvent;
  using eRenderingMode = ::eRenderingMode;
  using eInteractionMode = ::eInteractionMode;
  using eOrientation = ::eOrientation;
  using eRasterEnable = ::eRasterEnable;
  using eTerrainGridResolution = ::eTerrainGridResolution;
  using eParameterBool = ::eParameterBool;
  using eParameterDouble = ::eParameterDouble;
  using eParameterString = ::eParameterString;
  using eParameterBinary = ::eParameterBinary;

  // Without settings, or when the last file that they name cannot be read, it starts on the
  // built-in ones. It sets the level of every log topic.
  static std::shared_ptr<IQzMapEngine> CreateMapEngine(
      std::shared_ptr<Qz::Graphics::RenderInterface> renderInterface,
      std::shared_ptr<IQzMapProxyFactory> proxyFactory, const EngineConfPtr& conf);
  static EngineConfPtr GetDefaultEngineConfig();
  // JSON text, or a file below "config/": merged in order when the engine is made. One thread.
  static void AddConfig(const EngineConfPtr& conf, const std::vector<char>& json);
  static void AddConfig(const EngineConfPtr& conf, const std::string& name);
  static const std::string& GetVersionNumber();
  static QzMapGraveyard* GetGpuBufferGraveyard();

  virtual ~IQzMapEngine();

  // Views. Those made with one Conf share its settings, tiles and routes.
  virtual ConfPtr GetDefaultConfig() = 0;
  virtual bool AddConfig(const ConfPtr& conf, const std::string& name) = 0;
  virtual bool AddConfig(const ConfPtr& conf, const std::vector<char>& json) = 0;
  virtual const View* CreateView(const ConfPtr& conf, int x, int y, uint32_t width, uint32_t height,
                                 float dotsPerInch, float viewScaleFactor) = 0;
  // What is still queued for it is dropped.
  virtual bool DeleteView(const View* view) = 0;
  virtual bool ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height) = 0;
  virtual bool ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height,
                          float dotsPerInch, float viewScaleFactor) = 0;
  // A disabled view is updated and built, but drawn only on its own.
  virtual bool EnableView(const View* view) = 0;
  virtual bool DisableView(const View* view) = 0;
  // Of the last frame.
  virtual bool GetViewState(const View* view, EngineState& state) = 0;
  virtual void GetEngineState(std::map<const View*, EngineState>& states) = 0;

  // Frames. Build is for one thread at a time, which need not be the drawing thread; the others
  // are for the thread that owns the graphics context.
  virtual void Build() = 0;
  virtual void Update(float seconds) = 0;
  virtual void Render() = 0;
  void UpdateAndRender(float seconds);
  void UpdateAndRenderAndBuild(float seconds);
  // Builds no tiles.
  virtual void Build(const View* view) = 0;
  virtual void Update(const View* view, float seconds) = 0;
  virtual void Render(const View* view) = 0;
  void UpdateAndRender(const View* view, float seconds);
  void UpdateAndRenderAndBuild(const View* view, float seconds);
  // RGBA from the frame buffer; without pixels when it would be too large.
  virtual QzBitmap GetBitmapSnapshot(int x, int y, uint32_t width, uint32_t height) = 0;

  // Data. The forms without a view reach all views that exist.
  virtual void SetProxyFactory(std::shared_ptr<IQzMapProxyFactory> factory) = 0;
  virtual void Notify(eEvent event) = 0;
  virtual bool Notify(const View* view, eEvent event) = 0;
  // "No layer" stands for all.
  virtual void RequestTileAnnotations(eQzMapLayer layer) = 0;
  virtual bool RequestTileAnnotations(const View* view, eQzMapLayer layer) = 0;
  virtual void EnableRasterType(const View* view, eRasterEnable type) = 0;
  virtual void SetTerrainGridResolution(eTerrainGridResolution resolution) = 0;

  // Parameters. Lists and binary ones are queued, the others act at once.
  virtual bool SetBool(const View* view, eParameterBool parameter, bool value) = 0;
  virtual bool GetBool(const View* view, eParameterBool parameter, bool& value) = 0;
  virtual bool SetDouble(const View* view, eParameterDouble parameter, double value) = 0;
  virtual bool GetDouble(const View* view, eParameterDouble parameter, double& value) = 0;
  virtual bool SetDoubleArray(const View* view, eParameterDouble parameter,
                              const DoubleArray& elements) = 0;
  // Appends.
  virtual bool GetDoubleArray(const View* view, eParameterDouble parameter,
                              DoubleArray& elements) = 0;
  virtual bool SetStringList(const View* view, eParameterString parameter,
                             const std::vector<std::string>& strings) = 0;
  // A block is "AARD", the version 1 and the parameter in 16 bits each, low byte first, then data.
  virtual bool SetBinary(const View* view, eParameterBinary parameter, const Bytes& block) = 0;
  virtual bool GetBinary(const View* view, eParameterBinary parameter, Bytes& block) = 0;
  virtual bool SetTransitionTime(const View* view, float seconds) = 0;

  // The camera. The pinch value is 0 for one finger.
  virtual bool HandleTouchEvent(const View* view, eTouchEvent event, uint32_t x, uint32_t y,
                                float pinch) = 0;
  virtual bool HandleTouchEvent(const View* view, uint64_t milliseconds, eTouchEvent event,
                                uint32_t x, uint32_t y, float pinch) = 0;
  virtual bool SetInteractionMode(const View* view, eInteractionMode mode) = 0;
  virtual eInteractionMode GetInteractionMode(const View* view) = 0;
  virtual bool SetRenderingMode(const View* view, eRenderingMode mode) = 0;
  virtual eRenderingMode GetRenderingMode(const View* view) = 0;
  virtual void SetOrientation(const View* view, eOrientation orientation) = 0;
  virtual eOrientation GetOrientation(const View* view) = 0;
  virtual bool LookAt(const View* view, double latitude, double longitude, float heading) = 0;
  virtual bool SetZoomLevel(const View* view, float zoom) = 0;
  // Also centres the ground under a pixel, and tells where that is. At once, on the drawing thread.
  virtual bool SetZoomLevel(const View* view, float zoom, uint32_t x, uint32_t y, double& latitude,
                            double& longitude) = 0;
  // From the zoom that the camera is heading for, so that quick steps add up.
  virtual bool ZoomBy(const View* view, float levels) = 0;
  virtual float GetZoomLevel(const View* view) = 0;
  virtual bool BeginSmoothZoomIn(const View* view) = 0;
  virtual bool BeginSmoothZoomOut(const View* view) = 0;
  virtual bool EndSmoothZoom(const View* view) = 0;
  // Fits a region into a rectangle of the view.
  virtual bool ShowRegion(const View* view, double north, double west, double south, double east,
                          uint32_t x, uint32_t y, uint32_t width, uint32_t height) = 0;
  // The same without moving; it fits the region's limiting side, or else its diagonal.
  virtual bool CalcRegion(const View* view, double north, double west, double south, double east,
                          uint32_t x, uint32_t y, uint32_t width, uint32_t height, float& zoom,
                          double& latitude, double& longitude, bool fitAxes) = 0;

  // Nothing for a pixel above the horizon.
  virtual std::optional<LatLonHeight> GetLatLon(const View* view, uint32_t x, uint32_t y) = 0;
  // What lies within so many pixels, the nearest first. On the drawing thread.
  virtual std::vector<AnnotationSearchResult> GetNearest(const View* view, uint32_t x, uint32_t y,
                                                         float radius) = 0;

  // The vehicle, in all views.
  virtual void SetVehiclePosition(double latitude, double longitude, float heading,
                                  uint32_t accuracy) = 0;
  virtual void SetVehiclePosition(const LatLonHeight& position, double heading, uint32_t accuracy,
                                  const LatLonHeight& second, const LatLonHeight& third) = 0;
  virtual void SetVehicleRangeRadius(double inner, double outer) = 0;
  virtual void SetGPSAccuracyAnimation(bool enabled, double value) = 0;

  // Graphics and models belong to the engine until they are removed. From RGBA pixels, which are
  // copied, or from a file below "textures/":
  virtual GraphicPtr AddAnnotationGraphic(const uint8_t* pixels, uint32_t width,
                                          uint32_t height) = 0;
  virtual GraphicPtr AddAnnotationGraphic(const std::string& name) = 0;
  virtual bool RemoveAnnotationGraphic(const GraphicPtr& graphic) = 0;
  // From a QzMapModelData message, or from a file below "models/":
  virtual ModelPtr AddModel(const QzMapBytes& bytes, uint32_t length) = 0;
  virtual ModelPtr AddModel(const std::string& name) = 0;
  virtual bool RemoveModel(const ModelPtr& model) = 0;
  // Of lines and shapes:
  virtual QzModelPtr AddModel(const std::shared_ptr<Qz::openGLMap::Model>& model) = 0;
  virtual bool RemoveModel(const QzModelPtr& model) = 0;
  virtual const QzCanvasModel* AddModelInstance(const View* view, const QzModelPtr& model) = 0;
  virtual bool RemoveModelInstance(const View* view, const QzCanvasModel* instance) = 0;
  virtual bool SetModelAlphaValue(const QzModelPtr& model, uint8_t alpha) = 0;

  // Styles. For an unknown view the oldest one answers.
  virtual QzMapArrowParams GetDefaultArrowParams(const View* view, const std::string& style) = 0;
  virtual QzMapAnnotationParams GetDefaultAnnotationParams(const View* view,
                                                           const std::string& style) = 0;
  virtual QzMapBillboardLabelParams GetDefaultBillboardLabelParams(const View* view,
                                                                   const std::string& style) = 0;

  // Annotations. A handle may be used at once. Without a graphic the parameters name the icon.
  virtual const Annotation* CreateAnnotation(const View* view, const QzMapAnnotationParams& params,
                                             const GraphicPtr& graphic,
                                             const QzMapPickablePtr& pickable) = 0;
  virtual const Annotation* CreateAnnotation(const View* view,
                                             const QzMapBillboardLabelParams& params,
                                             const QzMapPickablePtr& pickable) = 0;
  virtual const Annotation* AddModelAnnotation(const View* view, eQzMapLayer layer,
                                               const ModelPtr& model, double latitude,
                                               double longitude, double height,
                                               const QzMapPickablePtr& pickable) = 0;
  // The last four choose a part of the graphic.
  virtual const Annotation* Add2DAnnotation(const View* view, eQzMapLayer layer,
                                            const GraphicPtr& graphic, uint32_t x, uint32_t y,
                                            uint32_t width, uint32_t height, float left,
                                            float bottom, float right, float top) = 0;
  const Annotation* Add2DAnnotation(const View* view, eQzMapLayer layer, const GraphicPtr& graphic,
                                    uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
    return Add2DAnnotation(view, layer, graphic, x, y, width, height, 0, 0, 1, 1);
  }
  virtual bool RemoveAnnotation(const View* view, const Annotation* annotation) = 0;
  // By handle, at once. A disabled annotation gives up its room, a hidden one keeps it.
  virtual void SetAnnotationLocation(const Annotation* annotation, double latitude,
                                     double longitude, double height) = 0;
  virtual bool EnableAnnotation(const Annotation* annotation) = 0;
  virtual bool DisableAnnotation(const Annotation* annotation) = 0;
  virtual bool HideAnnotation(const Annotation* annotation) = 0;
  virtual bool UnhideAnnotation(const Annotation* annotation) = 0;
  // By the id of the pickable, for all that have it.
  virtual bool EnableAnnotation(const View* view, uint64_t id) = 0;
  virtual bool DisableAnnotation(const View* view, uint64_t id) = 0;
  virtual bool HideAnnotation(const View* view, uint64_t id) = 0;
  virtual bool UnhideAnnotation(const View* view, uint64_t id) = 0;
  // Changes only icons.
  virtual bool UpdateAnnotation(const View* view,
                                const std::map<uint64_t, QzMapAnnotationParams>& updates) = 0;
  virtual void ClearAnnotationLayer(const View* view, eQzMapLayer layer) = 0;
  virtual bool EnableAnnotationLayer(const View* view, eQzMapLayer layer) = 0;
  virtual bool DisableAnnotationLayer(const View* view, eQzMapLayer layer) = 0;
  virtual bool EnableAnnotationByGroup(const View* view, const std::string& group) = 0;
  virtual bool DisableAnnotationByGroup(const View* view, const std::string& group) = 0;

  // Routes come from the route proxy, when a view is told to reload them.
  virtual void ReloadRoute(const View* view, const std::string& name) = 0;
  virtual bool EnableRoute(const View* view, const std::string& name) = 0;
  virtual bool DisableRoute(const View* view, const std::string& name) = 0;
  virtual bool EnableAllRoutes(const View* view) = 0;
  virtual bool DisableAllRoutes(const View* view) = 0;
  virtual bool ReorderRoutes(const View* view, const std::list<std::string>& names) = 0;
  bool ReorderRoutes(const View* view, const std::vector<std::string>& names) {
    return ReorderRoutes(view, std::list(names.begin(), names.end()));
  }
  virtual void PanAlongRoute(const View* view, const std::string& name) = 0;
  virtual bool ShowRegionForRoutes(const View* view, const std::list<std::string>& names,
                                   uint32_t x, uint32_t y, uint32_t width, uint32_t height) = 0;
  bool ShowRegionForRoutes(const View* view, const std::set<std::string>& names, uint32_t x,
                           uint32_t y, uint32_t width, uint32_t height) {
    return ShowRegionForRoutes(view, std::list(names.begin(), names.end()), x, y, width, height);
  }
  // Without a name, of every route.
  virtual bool EnableTurnArrow(const View* view, int index) = 0;
  virtual bool DisableTurnArrow(const View* view, int index) = 0;
  virtual bool EnableTurnArrow(const View* view, const std::string& name, int index) = 0;
  virtual bool DisableTurnArrow(const View* view, const std::string& name, int index) = 0;
  virtual bool EnableAllTurnArrows(const View* view) = 0;
  virtual bool DisableAllTurnArrows(const View* view) = 0;
};

using IQzMapEnginePtr = std::shared_ptr<IQzMapEngine>;
