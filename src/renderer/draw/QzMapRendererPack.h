/*
 * Builds one complete set of renderers and holds them by value, so that drawing needs no further
 * allocation of them. The maker supplies the tools, the settings and two textures, and the default
 * initializers derive the rest from these. The alpha tests and the box colour are read from the
 * settings once, when the pack is made. Members are destroyed in reverse order, so the tools
 * outlive the renderers that refer to them.
 */
#pragma once

#include "renderer/draw/QzMapAnnotationRenderers.h"
#include "renderer/draw/QzMapEdgeRenderer.h"
#include "renderer/draw/QzMapLabelRenderers.h"
#include "renderer/draw/QzMapLandmarkRenderer.h"
#include "renderer/draw/QzMapOverlayRenderers.h"
#include "renderer/draw/QzMapSkyDomeRenderer.h"
#include "renderer/draw/QzMapStandInRenderer.h"
#include "renderer/draw/QzMapTerrainRenderer.h"
#include "renderer/draw/QzMapTileRenderers.h"
#include "renderer/draw/QzMapTripRenderers.h"

// One renderer of every kind, each with its share of the engine's settings. Making it does not call
// the device. The renderers refer to its tools, so it is never copied.
struct QzMapRendererPack {
  // These four must stay ahead of the renderers: members are initialized in the order of their
  // declaration, and the initializers below use them. A renderer moved above conf would read a
  // pointer that is not yet set.
  QzMapDrawTools tools;
  const QzMapConfPtr conf;
  const QzMapTexturePtr defaultTexture;
  const QzMapTexturePtr moonTexture;

  QzMapSkyDomeRenderer skyDome{tools, moonTexture};
  QzMapRasterTileRenderer rasterTile{tools};
  QzMapTerrainRenderer terrain{tools};
  QzMapStandInRenderer standIn{tools};
  QzMapPolygonRenderer polygon{tools};
  QzMapEdgeRenderer edge{tools};
  QzMapArrowRenderer arrow{tools};
  QzMapLandmarkRenderer landmark{tools, *conf};

  QzMapFlatLabelRenderer flatLabel{tools, *conf};
  QzMapBillboardIconRenderer billboardIcon{tools, {*conf, "icon"}};
  QzMapBillboardLabelRenderer billboardLabel{tools, {*conf, "label"}};
  QzMapGroupIconRenderer groupIcon{tools,
                                   conf->GetParam<double>("renderers.alpha_test_group_icon")};

  QzMapBreadcrumbRenderer breadcrumb{tools};
  QzMapVehicleRenderer vehicle{tools, defaultTexture};
  QzMapRouteRenderer route{tools, defaultTexture};

  QzMapAnnotation2DRenderer annotation2D{tools};
  QzMapAnnotation3DRenderer annotation3D{
      tools, conf->GetParam<double>("renderers.alpha_test_annotation_3d")};
  QzMapAnnotationModelRenderer annotationModel{
      tools, conf->GetParam<double>("renderers.alpha_test_annotation_model")};
  QzMapAnnotationScreenRenderer annotationScreen{tools};
  QzMapModelRenderer model{tools};

  QzMapScaleRenderer scale{tools};
  QzMapScreenTextRenderer screenText{tools};
  QzMapStatisticsRenderer statistics{tools};
  QzMapDebugGridRenderer debugGrid{tools};
  // The colour must be present in the settings, as its value is dereferenced at once; the alpha
  // tests above are handed on just as GetParam returns them.
  QzMapBoundingBoxRenderer boundingBox{
      tools,
      QzMapColor(*conf->GetParam<std::string>("debug.bounding_box.projected_bounding_box_color"))};
};
