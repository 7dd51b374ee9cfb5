#pragma once

#include <cstdint>

// The enumerations of the engine's interface. Hosts pass their numbers, so these never change.

// Each names a key of a view's settings: see QzEnumToString.
enum eParameterBool : int32_t {
  eParameterBool_ShowCar = 0,
  eParameterBool_ShowAdi = 1,
  eParameterBool_ShowRoute = 2,
  eParameterBool_ShowMapScale = 3,
  eParameterBool_EnglishUnits = 4,
  eParameterBool_ShowRegions = 5,
  eParameterBool_ShowRoads = 6,
  eParameterBool_Show2DAnnotations = 7,
  eParameterBool_Show3DAnnotations = 8,
  eParameterBool_ShowModelAnnotations = 9,
  eParameterBool_Show2DText = 10,
  eParameterBool_ShowAerialPhotos = 11,
  eParameterBool_ShowDebugGrid = 12,
  eParameterBool_ShowTrafficHighlight = 13,
  eParameterBool_ShowTrafficIncidents = 14,
  eParameterBool_ShowBreadcrumbs = 15,
  eParameterBool_ShowRasterRoad = 16,
  eParameterBool_Show3DText = 17,
  eParameterBool_ShowLandmarks = 18,
  eParameterBool_RecordBreadcrumbs = 19,
  eParameterBool_ShowSky = 20,
  eParameterBool_ShowScreenAnnotations = 21,
  eParameterBool_DisableVehicleSmoothing = 22,
  eParameterBool_ShowTerrainAerial = 23,
  eParameterBool_ShowTerrainRasterRoad = 24,
  eParameterBool_ShowHeightmapAsRaster = 25,
  eParameterBool_ShowDebugInfo = 26,
  eParameterBool_ShowQzRasterRoad = 27,
  eParameterBool_ShowTerrainQzRasterRoad = 28,
  eParameterBool_ShowOnlyOneTileLevel = 29,
  eParameterBool_DangerCone = 30,
  eParameterBool_ShowRangeRings = 31,
  eParameterBool_LowDetail = 32,
  eParameterBool_DriveRightSide = 33,
  eParameterBool_ShowBillboardLabelAnnotations = 34,
};

enum eParameterDouble : int32_t {
  eParameterDouble_VehicleScale = 0,
  eParameterDouble_AdiLatitude = 1,
  eParameterDouble_AdiLongitude = 2,
  eParameterDouble_VerticalOffset = 3,
  eParameterDouble_LodBias = 4,
  eParameterDouble_Declination2D = 5,
  eParameterDouble_Declination3D = 6,
  eParameterDouble_HorizontalOffset = 7,
  eParameterDouble_AnnotationScale2D = 8,
  eParameterDouble_AnnotationScale3D = 9,
  eParameterDouble_DangerConeAngle = 10,
  eParameterDouble_DangerConeRadius = 11,
  eParameterDouble_EyeDistance = 12,
  eParameterDouble_LandmarkAlpha = 13,
};

enum eParameterString : int32_t { eParameterString_RejectedLabels = 0 };
enum eParameterBinary : int32_t { eParameterBinary_Breadcrumbs = 0 };

enum eEvent : int32_t {
  eEvent_ReloadRoutes = 0,
  eEvent_ReloadTraffic = 1,
  eEvent_ConfigChanged = 3,  // the sky anew, then a reset
  eEvent_Reset = 4,
  eEvent_ReloadAnnotations = 8,
  eEvent_ClearBreadcrumbs = 9,
  eEvent_RecoverGlyphs = 10,
  eEvent_NetworkReturned = 12,  // what failed is asked for at once
};

enum eTouchEvent : int32_t { eTouchEvent_Begin = 0, eTouchEvent_Move = 1, eTouchEvent_End = 2 };

enum eRenderingMode : int32_t {
  eRenderingMode_Invalid = -1,
  eRenderingMode_3D,
  eRenderingMode_3DNorthUp,
  eRenderingMode_3DHeadingUp,
  eRenderingMode_2D,
  eRenderingMode_2DNorthUp,
  eRenderingMode_2DHeadingUp,
};

enum eInteractionMode : int32_t {
  eInteractionMode_Invalid = -1,
  eInteractionMode_None,
  eInteractionMode_PanAndZoom,
  eInteractionMode_FollowVehicle,
  eInteractionMode_RotateAroundPt,
  eInteractionMode_FreeLook,
};

enum eOrientation : int32_t {
  eOrientation_Invalid = -1,
  eOrientation_PortraitBottom,
  eOrientation_PortraitTop,
  eOrientation_LandscapeLeft,
  eOrientation_LandscapeRight,
};

enum eRasterEnable : int32_t {
  eRasterEnable_Aerial,
  eRasterEnable_AerialWithLabels,
  eRasterEnable_Road,
  eRasterEnable_TerrainAerial,
  eRasterEnable_TerrainAerialWithLabels,
  eRasterEnable_TerrainRasterRoad,
  eRasterEnable_HeightmapAsRaster,
  eRasterEnable_QzRoad,
  eRasterEnable_TerrainQzRoad,
  eRasterEnable_None,
};

// Height samples along a tile's side.
enum eTerrainGridResolution : int32_t {
  eTerrainGridResolution_32,
  eTerrainGridResolution_64,
  eTerrainGridResolution_128,
  eTerrainGridResolution_256,
};

enum eTileDataType : int32_t {
  eTileDataType_Vector,
  eTileDataType_Traffic,
  eTileDataType_Route,
  eTileDataType_Annotation,
  eTileDataType_Landmark,
  eTileDataType_Aerial,
  eTileDataType_AerialWithLabels,
  eTileDataType_RasterRoad,
  eTileDataType_Terrain,
  eTileDataType_QzRasterRoad,
  eTileDataTypeEnd,
};

// The number of an annotation layer.
using eQzMapLayer = int32_t;
constexpr eQzMapLayer eAnnotationLayer_NoLayer = -1;
constexpr eQzMapLayer eAnnotationLayer_Vehicle = 6;
constexpr eQzMapLayer eAnnotationLayer_Max = 127;  // one past the last

// Whether a thing shows on the flat map, on the tilted one, or on both.
enum eQzMapProjectionStyle : int32_t {
  eProjectionStyle_2D,
  eProjectionStyle_3D,
  eProjectionStyle_Both,
};

enum eAnnotationTransitionType : int32_t {
  eAnnotationTransition_Resizing,
  eAnnotationTransition_Fading,
  eAnnotationTransition_Dropping,
};

enum eQzMapAnnotationType : int32_t {
  eAnnotationType_Fixed,      // turned by a matrix of its own
  eAnnotationType_Billboard,  // upright, turns with the heading
  eAnnotationType_Sprite,     // faces the eye
  eAnnotationType_Splatted,   // lies on the ground
  eAnnotationType_Screen,     // sized in pixels, anchored on the map
  eAnnotationType_2D,         // sized and placed in pixels
};
