/*
 * Draws a set of map views on one graphics device and spreads their work over frames. A call that
 * changes a view usually becomes a command, which Queue leaves with the view's canvas. Update runs
 * the waiting commands, moves the canvases on by the time passed and then delivers render
 * packages; Render draws the result, so it comes after Update in a frame. Build makes tiles and
 * canvas content and may run on another thread. The services, the tile factory and the renderer
 * are made once, in the constructor, and serve all views.
 */
#pragma once

#include "renderer/engine/QzMapGlyphWatchdog.h"
#include "renderer/engine/QzMapHandles.h"
#include "renderer/engine/QzMapViews.h"

class QzMapInternalProxyFactory;
class QzMapRenderer;

// The one engine: it owns what its views share, and turns calls into commands for their canvases.
// No lock of its own is held while a canvas, a proxy or a command runs.
class QzMapEngine final : public IQzMapEngine {
 public:
  // proxies and conf must not be null, since the constructor goes through both at once. conf must
  // also hold the raster zoom bias and the default logging level, which are read without a
  // fallback.
  QzMapEngine(const Qz::Graphics::RenderInterfacePtr& device, const IQzMapProxyFactoryPtr& proxies,
              const QzMapConfPtr& conf);
  // Defined in the .cpp file, because renderer_ points to a type that is incomplete here, and
  // deleting it needs the full one.
  ~QzMapEngine() override;

  // In whatever view holds it.
  bool Reposition2DAnnotation(const Annotation* annotation, uint32_t x, uint32_t y, uint32_t width,
                              uint32_t height);

  using IQzMapEngine::Add2DAnnotation;
  using IQzMapEngine::AddConfig;
  using IQzMapEngine::ReorderRoutes;
  using IQzMapEngine::ShowRegionForRoutes;

  ConfPtr GetDefaultConfig() override;
  bool AddConfig(const ConfPtr& conf, const std::string& name) override;
  bool AddConfig(const ConfPtr& conf, const std::vector<char>& json) override;
  const View* CreateView(const ConfPtr& conf, int x, int y, uint32_t width, uint32_t height,
                         float dotsPerInch, float viewScaleFactor) override;
  bool DeleteView(const View* view) override;
  bool ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height) override;
  bool ResizeView(const View* view, int x, int y, uint32_t width, uint32_t height,
                  float dotsPerInch, float viewScaleFactor) override;
  bool EnableView(const View* view) override;
  bool DisableView(const View* view) override;
  bool GetViewState(const View* view, EngineState& state) override;
  void GetEngineState(std::map<const View*, EngineState>& states) override;
  void Build() override;
  void Update(float seconds) override;
  void Render() override;
  void Build(const View* view) override;
  // Runs one view's commands, but the glyph queue and package delivery of the whole engine. Three
  // views updated one by one take three frame numbers and three deliveries, each with the full
  // vertex budget, where Update(seconds) takes one.
  void Update(const View* view, float seconds) override;
  void Render(const View* view) override;
  QzBitmap GetBitmapSnapshot(int x, int y, uint32_t width, uint32_t height) override;
  void SetProxyFactory(std::shared_ptr<IQzMapProxyFactory> factory) override;
  void Notify(eEvent event) override;
  bool Notify(const View* view, eEvent event) override;
  void RequestTileAnnotations(eQzMapLayer layer) override;
  bool RequestTileAnnotations(const View* view, eQzMapLayer layer) override;
  void EnableRasterType(const View* view, eRasterEnable type) override;
  void SetTerrainGridResolution(eTerrainGridResolution resolution) override;
  bool SetBool(const View* view, eParameterBool parameter, bool value) override;
  bool GetBool(const View* view, eParameterBool parameter, bool& value) override;
  bool SetDouble(const View* view, eParameterDouble parameter, double value) override;
  bool GetDouble(const View* view, eParameterDouble parameter, double& value) override;
  bool SetDoubleArray(const View* view, eParameterDouble parameter,
                      const DoubleArray& elements) override;
  bool GetDoubleArray(const View* view, eParameterDouble parameter, DoubleArray& elements) override;
  bool SetStringList(const View* view, eParameterString parameter,
                     const std::vector<std::string>& strings) override;
  // In the form of QzMapBinaryBlock: for a parameter with the number 3 the block starts with
  // "AARD" and the bytes 1, 0, 3, 0, and its data begin at index 8. VerifyBinaryHeader gives the
  // block's end both for a wrong header and for a right one without data, so its caller cannot
  // tell these apart.
  bool SetBinary(const View* view, eParameterBinary parameter, const Bytes& block) override;
  bool GetBinary(const View* view, eParameterBinary parameter, Bytes& block) override;
  bool SetTransitionTime(const View* view, float seconds) override;
  bool HandleTouchEvent(const View* view, eTouchEvent event, uint32_t x, uint32_t y,
                        float pinch) override;
  bool HandleTouchEvent(const View* view, uint64_t milliseconds, eTouchEvent event, uint32_t x,
                        uint32_t y, float pinch) override;
  bool SetInteractionMode(const View* view, eInteractionMode mode) override;
  eInteractionMode GetInteractionMode(const View* view) override;
  bool SetRenderingMode(const View* view, eRenderingMode mode) override;
  eRenderingMode GetRenderingMode(const View* view) override;
  void SetOrientation(const View* view, eOrientation orientation) override;
  eOrientation GetOrientation(const View* view) override;
  bool LookAt(const View* view, double latitude, double longitude, float heading) override;
  bool SetZoomLevel(const View* view, float zoom) override;
  bool SetZoomLevel(const View* view, float zoom, uint32_t x, uint32_t y, double& latitude,
                    double& longitude) override;
  bool ZoomBy(const View* view, float levels) override;
  float GetZoomLevel(const View* view) override;
  bool BeginSmoothZoomIn(const View* view) override;
  bool BeginSmoothZoomOut(const View* view) override;
  bool EndSmoothZoom(const View* view) override;
  bool ShowRegion(const View* view, double north, double west, double south, double east,
                  uint32_t x, uint32_t y, uint32_t width, uint32_t height) override;
  bool CalcRegion(const View* view, double north, double west, double south, double east,
                  uint32_t x, uint32_t y, uint32_t width, uint32_t height, float& zoom,
                  double& latitude, double& longitude, bool fitAxes) override;
  std::optional<LatLonHeight> GetLatLon(const View* view, uint32_t x, uint32_t y) override;
  std::vector<AnnotationSearchResult> GetNearest(const View* view, uint32_t x, uint32_t y,
                                                 float radius) override;
  void SetVehiclePosition(double latitude, double longitude, float heading,
                          uint32_t accuracy) override;
  void SetVehiclePosition(const LatLonHeight& position, double heading, uint32_t accuracy,
                          const LatLonHeight& second, const LatLonHeight& third) override;
  void SetVehicleRangeRadius(double inner, double outer) override;
  void SetGPSAccuracyAnimation(bool enabled, double value) override;
  GraphicPtr AddAnnotationGraphic(const uint8_t* pixels, uint32_t width, uint32_t height) override;
  GraphicPtr AddAnnotationGraphic(const std::string& name) override;
  bool RemoveAnnotationGraphic(const GraphicPtr& graphic) override;
  ModelPtr AddModel(const QzMapBytes& bytes, uint32_t length) override;
  ModelPtr AddModel(const std::string& name) override;
  bool RemoveModel(const ModelPtr& model) override;
  QzModelPtr AddModel(const std::shared_ptr<Qz::openGLMap::Model>& model) override;
  bool RemoveModel(const QzModelPtr& model) override;
  const QzCanvasModel* AddModelInstance(const View* view, const QzModelPtr& model) override;
  bool RemoveModelInstance(const View* view, const QzCanvasModel* instance) override;
  bool SetModelAlphaValue(const QzModelPtr& model, uint8_t alpha) override;
  QzMapArrowParams GetDefaultArrowParams(const View* view, const std::string& style) override;
  QzMapAnnotationParams GetDefaultAnnotationParams(const View* view,
                                                   const std::string& style) override;
  QzMapBillboardLabelParams GetDefaultBillboardLabelParams(const View* view,
                                                           const std::string& style) override;
  const Annotation* CreateAnnotation(const View* view, const QzMapAnnotationParams& params,
                                     const GraphicPtr& graphic,
                                     const QzMapPickablePtr& pickable) override;
  const Annotation* CreateAnnotation(const View* view, const QzMapBillboardLabelParams& params,
                                     const QzMapPickablePtr& pickable) override;
  const Annotation* AddModelAnnotation(const View* view, eQzMapLayer layer, const ModelPtr& model,
                                       double latitude, double longitude, double height,
                                       const QzMapPickablePtr& pickable) override;
  // The last four are fractions of the graphic: the shorter form in IQzMapEngine passes 0, 0, 1, 1
  // for the whole of it, and 0.5, 0, 1, 1 would take the right half.
  const Annotation* Add2DAnnotation(const View* view, eQzMapLayer layer, const GraphicPtr& graphic,
                                    uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                                    float left, float bottom, float right, float top) override;
  bool RemoveAnnotation(const View* view, const Annotation* annotation) override;
  void SetAnnotationLocation(const Annotation* annotation, double latitude, double longitude,
                             double height) override;
  bool EnableAnnotation(const Annotation* annotation) override;
  bool DisableAnnotation(const Annotation* annotation) override;
  bool HideAnnotation(const Annotation* annotation) override;
  bool UnhideAnnotation(const Annotation* annotation) override;
  bool EnableAnnotation(const View* view, uint64_t id) override;
  bool DisableAnnotation(const View* view, uint64_t id) override;
  bool HideAnnotation(const View* view, uint64_t id) override;
  bool UnhideAnnotation(const View* view, uint64_t id) override;
  bool UpdateAnnotation(const View* view,
                        const std::map<uint64_t, QzMapAnnotationParams>& updates) override;
  void ClearAnnotationLayer(const View* view, eQzMapLayer layer) override;
  bool EnableAnnotationLayer(const View* view, eQzMapLayer layer) override;
  bool DisableAnnotationLayer(const View* view, eQzMapLayer layer) override;
  bool EnableAnnotationByGroup(const View* view, const std::string& group) override;
  bool DisableAnnotationByGroup(const View* view, const std::string& group) override;
  void ReloadRoute(const View* view, const std::string& name) override;
  bool EnableRoute(const View* view, const std::string& name) override;
  bool DisableRoute(const View* view, const std::string& name) override;
  bool EnableAllRoutes(const View* view) override;
  bool DisableAllRoutes(const View* view) override;
  // The vector form in IQzMapEngine copies its names into a list, in the same order, and ends
  // here. An override hides the base overloads of its name, so that form can be called on this
  // class only thanks to the using-declaration above.
  bool ReorderRoutes(const View* view, const std::list<std::string>& names) override;
  void PanAlongRoute(const View* view, const std::string& name) override;
  // The form with a set ends here too, its names sorted and without duplicates: "b", "a", "b"
  // arrive as "a", "b".
  bool ShowRegionForRoutes(const View* view, const std::list<std::string>& names, uint32_t x,
                           uint32_t y, uint32_t width, uint32_t height) override;
  bool EnableTurnArrow(const View* view, int index) override;
  bool DisableTurnArrow(const View* view, int index) override;
  bool EnableTurnArrow(const View* view, const std::string& name, int index) override;
  bool DisableTurnArrow(const View* view, const std::string& name, int index) override;
  bool EnableAllTurnArrows(const View* view) override;
  bool DisableAllTurnArrows(const View* view) override;

 private:
  using Command = QzMapCanvas::Command;
  using Preparation =
      std::function<QzMapCanvasAnnotations::AnnotationPackage(const QzMapCanvasAnnotations&)>;

  // The command runs in a later Update, often after the caller has returned, so it must own what
  // it uses: captured references to the caller's locals would dangle by then.
  bool Queue(const View* view, Command command);
  // False without any view.
  bool QueueForAll(const Command& command);
  // prepare sees the view's annotations as const: it can make a package from them, but not put it
  // in place itself.
  const Annotation* QueueAnnotation(const View* view, const Preparation& prepare);
  // The view's styles, else the oldest view's, else the built-in ones.
  std::shared_ptr<QzMapStyleParamsFactory> StylesOf(const View* view, const char* operation,
                                                    const char* kind);

  // The part of an Update that concerns the whole engine. It comes after the commands and the
  // canvases, and keeps what it delivers within the vertex settings.
  void PumpEngine();
  void PrepareToRender();
  // Drops the icons of incidents that wait for their delivery.
  void ClearPendingAnnotations();

  // The pointer is fixed, but the factory behind it can be exchanged with Set. It stands first
  // because services_ is made with it.
  const std::shared_ptr<QzMapInternalProxyFactory> proxies_;
  // Kept as settings, not as numbers: PumpEngine turns them into counts at each Update, where a 0
  // gives way to the built-in value.
  const QzMapParam<double> vertexBudget_, vertexLimit_;
  // Members are made in the order in which they stand here, whatever the constructor's list says.
  // The next two and views_ are made from services_, so it must stay above them. const fixes only
  // the pointers; the queue and the loader behind them keep changing.
  const QzMapCanvasServices services_;
  const QzMapTileFactory tileFactory_;
  const std::unique_ptr<QzMapRenderer> renderer_;
  // Three stores, one for each type of handle; the same types choose between the overloads of
  // AddModel and RemoveModel.
  QzMapAssets<Graphic> graphics_;
  QzMapAssets<Model> models_;
  QzMapAssets<QzModel> shapeModels_;
  // Stands below the renderer, the tile factory and the services, so it is destroyed before them
  // and can still rely on them while it goes.
  QzMapViews views_;
  QzMapGlyphWatchdog glyphWatchdog_;
  // Raised by both forms of Update before a canvas sees it, so the first frame is 1. It is a plain
  // integer without a lock, so two threads must not update at once.
  uint64_t frame_ = 0;
};
