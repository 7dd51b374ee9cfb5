#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "mapview/views/MapSurface.h"
#include "mapview/views/OGLMapView.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"

namespace Qz::MapEngine {

// What the host has said of all views; it outlasts their engine.
struct MapPreferences {
  bool m_showBlueCircle = true;
  bool m_enableCoarseAnimation = true;
  bool m_disableRoutesInSatelliteView = false;
  double m_lastAccuracy = 0;
  DerUvo::Events::Location m_vehicleLocation;
  float m_vehicleHeading = 0;
  int m_vehicleErrorMeters = 0;
};

// The named views of one engine, with their annotations and assets: it turns each request of the
// host into calls of the engine. A request that fails is only logged. Its owner guards it.
class MapViews {
 public:
  MapViews(IQzMapEngine& engine, MapPreferences& preferences)
      : m_engine(engine), m_preferences(preferences) {}

  // Closed ones too. Null for an unknown name.
  OGLMapView* GetView(const std::string& name);
  std::map<std::string, OGLMapView>& All() { return m_views; }

  // Life and properties: MapViews.cpp
  void handle(const DerUvo::Events::MapViewOpenRequest&);
  void handle(const DerUvo::Events::MapViewCloseRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewResizeRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewChangeConfigRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewSetPropertiesRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewGetPropertiesRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewScreenshotRequest&, OGLMapView&);

  // Moves the camera at once; what the touch has hit is told at the next frame.
  void HandleTouchEvent(const TouchEvent& touch);

  // In all views, where it was last.
  void ShowVehicle();

  // Both on the drawing thread. The answers that are owed when a frame begins are given after it;
  // reading pixels waits for the drawing, so the second needs no guard.
  struct Screenshot {
    DerUvo::Events::MapViewScreenshotRequest request;
    SurfaceRect rect;
  };
  struct Owed {
    std::vector<DerUvo::Events::MapViewResizeResponse> resizes;  // the last of each view
    std::vector<Screenshot> screenshots;
  };
  Owed BeforeFrame();
  void AfterFrame(const Owed& owed) const;

  // The camera: MapViewsCamera.cpp
  void handle(const DerUvo::Events::MapViewLookAtViewpointRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewLookAtRegionRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewLookAtRoutesRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewLookAtAnnotationsRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewFollowVehicleRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewZoomInRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewZoomOutRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewProjectionRequest&, OGLMapView&);
  // Where the route goes on; nowhere without a place.
  void PlaceDeviationIndicator(const std::optional<DerUvo::Events::Location>& place);
  // Takes away the indicator and all turn arrows.
  void EndTrip();
  // In the views that want it, with the vehicle in the middle.
  void FrameDeviationIndicator();

  // Routes: MapViewsRoutes.cpp
  void handle(const DerUvo::Events::MapViewDisplayRoutesRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewEnableTurnArrowsRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewDisableTurnArrowsRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewEnableAllTurnArrowsRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewDisableAllTurnArrowsRequest&, OGLMapView&);
  // After the routes of the route proxy have changed.
  void RefreshEngineRouteCache();

  // Assets and annotations: MapViewsAnnotations.cpp
  void handle(const DerUvo::Events::MapViewLoadAssetRequest&);
  void handle(const DerUvo::Events::MapViewUnloadAssetRequest&);
  void handle(const DerUvo::Events::MapViewAddAnnotationRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewUpdateAnnotationRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewMoveAnnotationsRequest&, OGLMapView&);
  void handle(const DerUvo::Events::MapViewOperateAnnotationsRequest&, OGLMapView&);

 private:
  struct Box {
    double north, west, south, east;
  };
  struct ViewRect {
    uint32_t x, y, width, height;
  };
  // To the built-in configuration: a file's name, or else a JSON text.
  struct Addition {
    bool isFile;
    std::string text;
    bool operator==(const Addition&) const = default;
  };
  // At most one of the two is set.
  struct VisualAsset {
    IQzMapEngine::GraphicPtr m_graphic;
    IQzMapEngine::ModelPtr m_model;
    int m_imageWidth = 0, m_imageHeight = 0;
  };

  void Add(const Addition& addition, const IQzMapEngine::ConfPtr& config);
  template <typename Items>
  std::string AddConfigurations(Items&& items, const IQzMapEngine::ConfPtr& config);
  void SetLayers(const DerUvo::Events::MapViewSetPropertiesRequest&, OGLMapView&,
                 std::ostream& said);
  void SetCamera(const DerUvo::Events::MapViewSetPropertiesRequest&, OGLMapView&,
                 std::ostream& said);
  void TakeScreenshot(const Screenshot& wanted) const;

  static ViewRect FittingRect(const OGLMapView& view, eOrientation orientation);
  void LookAtRegion(const OGLMapView& view, const Box& box);
  void StopFollowing(OGLMapView& view);
  template <typename Request>
  void ZoomBy(float levels, const Request& request, OGLMapView& view);

  void ShowRoutes(const OGLMapView& view, const std::vector<std::string>& ids);

  IQzMapEngine::GraphicPtr LoadPixels(const DerUvo::Events::MapViewLoadAssetRequest& request);
  void RemoveGraphicByAssetName(const std::string& name);
  template <typename Request>
  const VisualAsset* AssetOf(const Request& request);
  template <typename Request>
  void Show(const Request& request, const VisualAsset& asset, OGLMapView& view,
            AnnotationDetail& record);
  std::string OperateOnLayer(OGLMapView& view, int zorder,
                             DerUvo::Events::AnnotationOperation operation);
  std::string OperateOn(OGLMapView& view, const std::string& name,
                        DerUvo::Events::AnnotationOperation operation);
  void HandleAnnotationTouched(const TouchEvent& touch);

  IQzMapEngine& m_engine;
  MapPreferences& m_preferences;
  std::vector<Addition> m_additions;  // to the configuration of any view: new ones start with them
  std::map<std::string, OGLMapView> m_views;  // none is ever removed
  std::map<std::string, VisualAsset> m_visualAssets;
  uint64_t m_lastPickableId = 5000;

  std::vector<TouchEvent> m_touchEvents;
  Owed m_asked;
};

}  // namespace Qz::MapEngine
