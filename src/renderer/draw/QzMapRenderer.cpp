/*
 * Draws one frame of a canvas: it sets the fog, the viewport and the baseline state, clears the
 * background, draws the entries in the canvas's own order and ends with the debug overlays. A
 * short-lived Frame reads the canvas and hands each entry to a renderer of the pack, which lasts
 * from frame to frame. An entry is drawn only if its setting, its tiles or its data allow it.
 * Terrain, flat pictures and polygons exclude one another, and the methods for tiles decide which
 * of them applies.
 */
#include "renderer/draw/QzMapRenderer.h"

#include "renderer/canvas/QzMapCanvas.h"
#include "renderer/draw/QzMapRendererPack.h"
#include "renderer/scene/QzMapPreethamSkyDome.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

// As shares of the depth between the clip planes.
constexpr float fogStart = 0.1f, fogEnd = 0.975f;

// The first match wins, so aerial pictures go before both kinds of raster road if several are
// switched on. Terrain and flat map share a type. Aerial is also the answer when nothing is
// switched on; whether there are tiles to draw is decided elsewhere.
QzMapRasterTileData::eProviderType toRasterTileProviderType(const ViewShowConfig& show) {
  using Raster = QzMapRasterTileData;
  if (*show.m_showTerrainAerial || *show.m_showAerialPhotos) return Raster::eAerial;
  if (*show.m_showTerrainRasterRoad || *show.m_showRasterRoad) return Raster::eRasterRoad;
  if (*show.m_showTerrainQzRasterRoad || *show.m_showQzRasterRoad) return Raster::eQzRasterRoad;
  return *show.m_showHeightmapAsRaster ? Raster::eHeightmap : Raster::eAerial;
}

// One frame of one view.
class Frame {
 public:
  Frame(QzMapRendererPack& pack, const QzMapCanvas& canvas) : pack_(pack), canvas_(canvas) {}

  void Render() {
    Begin();
    RenderBackground();
    // The canvas sets the order, and with it what covers what. An entry it doesn't list isn't
    // drawn.
    for (const QzRenderable::eRenderable entry : canvas_.RenderOrder()) RenderEntry(entry);
    RenderDebugOverlays();
  }

 private:
  void Begin() const {
    // The fog scales with the clip planes: with near at 1 and far at 1001 the depth is 1000, and
    // the fog runs from 100 to 975. It takes the sky's colour, so that distant ground passes into
    // the sky.
    const float depth = camera_.GetFarClipPlane() - camera_.GetNearClipPlane();
    pack_.tools.shaders->SetFogProperties(canvas_.GetSkyDome().GetColor(), fogStart * depth,
                                          fogEnd * depth);
    const auto [x, y, width, height] = canvas_.GetViewport();
    pack_.tools.device->Begin();
    pack_.tools.SetViewport(x, y, width, height);
    // Each frame starts from the same state, whatever the last one left behind.
    pack_.tools.SetBaseline();
  }

  void RenderBackground() const {
    // Under a sky the frame is cleared to transparent black, and the dome is drawn over it.
    // Without one the ground's colour fills the view.
    const QzMapColor color = *show_.m_showSky ? QzMapColor(0, 0, 0, 0) : canvas_.GroundColor();
    // The colour's channels run to 255, the device's to 1: 51 becomes 0.2.
    pack_.tools.device->ClearFramebuffer(color.red / 255.f, color.green / 255.f, color.blue / 255.f,
                                         color.alpha / 255.f, true);
    if (*show_.m_showSky) {
      pack_.skyDome.Render(camera_, canvas_.GetSkyDome(), canvas_.GetEphemeris());
    }
  }

  void RenderEntry(QzRenderable::eRenderable entry) {
    const QzMapAnnotationLayers& annotations = canvas_.AnnotationLayers();
    // The vehicle is dereferenced for every entry, so the canvas must have one even when the car
    // is hidden.
    QzMapVehicle& vehicle = *canvas_.GetVehicle();
    // A value without a case draws nothing. Simple entries check their setting here, the others in
    // their own methods.
    switch (entry) {
      case QzRenderable::eAerialImage:
        return RenderAerialImages();
      case QzRenderable::eTerrain:
        return RenderTerrain();
      case QzRenderable::ePolygon:
        return RenderPolygons();
      case QzRenderable::eEdge:
        return RenderEdges();
      case QzRenderable::eRoute:
        return RenderRoutes();
      case QzRenderable::eTraffic:
        return RenderTraffic();
      case QzRenderable::eTrafficIncident:
        return RenderIncidents();
      case QzRenderable::eLandmark:
        return RenderLandmarks();
      case QzRenderable::eText3D:
        return Render3dText();
      case QzRenderable::eModel:
        return RenderModels();
      case QzRenderable::eBoundingBox:
        // No setting is checked here, because the renderer returns at once if its colour is clear.
        return pack_.boundingBox.Render(canvas_.CullSystem());
      case QzRenderable::eText2D:
        if (*show_.m_show2dText) pack_.flatLabel.Render(instructions_.flatLabels, camera_);
        return;
      case QzRenderable::eBreadcrumb:
        // The trail may be missing even when breadcrumbs are switched on.
        if (*show_.m_showBreadcrumbs && canvas_.GetBreadcrumbTrail()) {
          pack_.breadcrumb.Render(*canvas_.GetBreadcrumbTrail(), camera_);
        }
        return;
      case QzRenderable::eRouteArrow:
        if (*show_.m_showRoute) {
          // The arrows are an entry apart from the routes' strips, so that the order can put other
          // things between them.
          pack_.route.RenderArrows(canvas_.GetRoutes(), camera_, canvas_.ArrowHeadTexture());
        }
        return;
      case QzRenderable::eAdiLine:
        if (*show_.m_showAdi) pack_.vehicle.RenderADI(vehicle, camera_);
        return;
      case QzRenderable::eRangeRing:
        if (*show_.m_showRangeRings) pack_.vehicle.RenderRangeRings(vehicle, camera_);
        return;
      case QzRenderable::eVehicle:
        if (*show_.m_showCar) pack_.vehicle.Render(vehicle, camera_);
        return;
      case QzRenderable::eAnnotation2D:
        if (*show_.m_show2dAnnotations) pack_.annotation2D.Render(annotations.flat, camera_);
        return;
      case QzRenderable::eAnnotation3D:
        if (*show_.m_show3dAnnotations) {
          pack_.annotation3D.Render(annotations.standing, camera_, *show_.m_showCar, flatMode_);
        }
        return;
      case QzRenderable::eAnnotationModel:
        if (*show_.m_showModelAnnotations) {
          pack_.annotationModel.Render(instructions_.models, camera_);
        }
        return;
      case QzRenderable::eAnnotationScreen:
        if (*show_.m_showScreenAnnotations) {
          pack_.annotationScreen.Render(annotations.screen, camera_);
        }
        return;
      case QzRenderable::eAnnotationBillboardLabel:
        if (*show_.m_showBillboardLabelAnnotations) {
          pack_.billboardLabel.Render(instructions_.labelAnnotations, camera_);
        }
        return;
      case QzRenderable::eScaleBar:
        if (*show_.m_showMapScale) pack_.scale.Render(*canvas_.GetMapScale(), camera_);
        return;
    }
  }

  QzMapRenderSetPtr RasterTiles() const {
    // Null means that no raster is wanted, so callers must check the result before they use it.
    const eQzMapLoadedCriteria criteria = QzMapGetRasterCriteria(canvas_.GetRasterState());
    return criteria == eCriteriaNone ? nullptr : canvas_.GetRenderSet(criteria);
  }

  QzMapRenderSetPtr FlatPictureTiles() const {
    // Terrain carries the pictures itself, and this keeps them from being drawn a second time as
    // flat tiles.
    if (show_.ShowTerrain()) return nullptr;
    QzMapRenderSetPtr tiles = RasterTiles();
    // The heightmap can be shown without any raster layer, and then borrows the tiles of the
    // roads.
    if (!tiles && *show_.m_showHeightmapAsRaster) tiles = canvas_.GetRenderSet(eCriteriaRoads);
    return tiles;
  }

  // Not while the first are on their way, nor where none comes.
  bool ShowsPictures() const {
    const QzMapRenderSetPtr tiles = FlatPictureTiles();
    // One segment with a loaded texture, in any tile, is enough. A tile without render data for
    // this provider counts as having no pictures.
    return tiles && std::ranges::any_of(*tiles, [&](const auto& tile) {
             const auto pictures =
                 tile.second.first->GetRasterTileRenderData(toRasterTileProviderType(show_));
             return pictures && std::ranges::any_of(pictures->GetSegments(), Qz::draw::isLoaded,
                                                    &QzMapRasterSegment::m_texture);
           });
  }

  void RenderAerialImages() const {
    const QzMapRenderSetPtr tiles = FlatPictureTiles();
    if (tiles) pack_.rasterTile.Render(*tiles, camera_, toRasterTileProviderType(show_));
  }

  void RenderTerrain() {
    const QzMapRenderSetPtr tiles = RasterTiles();
    // The opposite test to that of FlatPictureTiles, so a frame draws its pictures on terrain or
    // flat, but not both.
    if (!tiles || !show_.ShowTerrain()) return;
    pack_.terrain.Render(*tiles, camera_, toRasterTileProviderType(show_));
  }

  // Pictures show the woods and the buildings themselves.
  void RenderPolygons() const {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaRegions);
    // Until the first picture has loaded the polygons stay, so the map isn't bare while it waits.
    if (!tiles || show_.ShowTerrain() || ShowsPictures()) return;
    // The callback must draw the part it is given, not the whole set. Roads, routes and traffic
    // follow the same rule.
    pack_.standIn.Render(*tiles, camera_, [&](const QzMapRenderSet& part) {
      pack_.polygon.Render(part, camera_, styles_);
    });
  }

  // Terrain has only the roads that its pictures show.
  void RenderEdges() {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaRoads);
    if (!tiles || show_.ShowTerrain()) return;
    pack_.standIn.Render(*tiles, camera_, [&](const QzMapRenderSet& part) {
      pack_.edge.Render(part, camera_, canvas_.EdgeDrawGroups(), styles_);
      // Drawn within the same callback as the roads, so that the arrows of a part come right after
      // the strips they lie on.
      pack_.arrow.Render(part, camera_, canvas_.ArrowTexture(), canvas_.LabelLineTexture());
    });
  }

  void RenderRoutes() {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaRoute);
    if (!tiles) return;
    // Fetched once before the callback, so that every part stacks the routes in the same order.
    const auto order = canvas_.TileRouteProxy()->GetRouteOrder();
    pack_.standIn.Render(*tiles, camera_, [&](const QzMapRenderSet& part) {
      pack_.edge.RenderRoutes(part, camera_, canvas_.RouteDrawGroups(), order, styles_);
    });
  }

  void RenderTraffic() {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaTrafficFlow);
    // Traffic lies on the roads, so it is left out when there is no set of road tiles, even if its
    // own tiles are there.
    if (!tiles || !canvas_.GetRenderSet(eCriteriaRoads)) return;
    const auto debugColor =
        canvas_.GetConf()->GetParam<std::string>("view.debug.traffic.debug_intermittent_color");
    pack_.standIn.Render(*tiles, camera_, [&](const QzMapRenderSet& part) {
      pack_.edge.RenderTraffic(part, camera_, QzMapColor(*debugColor), styles_);
    });
  }

  void RenderIncidents() const {
    // The tile set serves only as a switch here; the icons come from the frame's instructions.
    if (!canvas_.GetRenderSet(eCriteriaTrafficIncidents)) return;
    pack_.billboardIcon.Render(instructions_.incidentIcons, camera_, flatMode_);
  }

  void RenderLandmarks() {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaLandmarks);
    if (!tiles || !*show_.m_showLandmarks) return;
    // The alpha is read in each frame. From 1 upwards the buildings are drawn straight into the
    // view, below that through a layer.
    pack_.landmark.Render(*tiles, camera_, canvas_.GetViewport(),
                          float(*canvas_.Parameters()[eParameterDouble_LandmarkAlpha]));
  }

  void Render3dText() const {
    if (!*show_.m_show3dText) return;
    // Within this entry icons come first, then names on signs, then the group icons.
    pack_.billboardIcon.Render(instructions_.textIcons, camera_, flatMode_);
    pack_.billboardLabel.Render(instructions_.billboardLabels, camera_);
    pack_.groupIcon.Render(canvas_.CullSystem(), camera_);
  }

  void RenderModels() const {
    for (const auto& delivered : canvas_.GetModelDeliverables()) {
      // The list holds weak pointers. Locking keeps a model alive while it is drawn, and one that
      // is already gone is skipped.
      if (const auto model = delivered.lock()) pack_.model.Render(*model, camera_);
    }
  }

  // These come after the canvas's order and so lie over the map. The grid has a setting; the
  // statistics and the text are drawn whenever the canvas has them.
  void RenderDebugOverlays() {
    const QzMapRenderSetPtr tiles = canvas_.GetRenderSet(eCriteriaRoadsAndRegions);
    if (tiles && *show_.m_showDebugGrid) pack_.debugGrid.Render(*tiles, camera_);
    if (canvas_.Statistics()) pack_.statistics.Render(*canvas_.Statistics());
    if (canvas_.ScreenText()) pack_.screenText.Render(*canvas_.ScreenText(), camera_);
  }

  QzMapRendererPack& pack_;
  // Must stay declared before the members below, whose initialisers read it: members are
  // initialised in the order of declaration.
  const QzMapCanvas& canvas_;
  const QzMapCamera& camera_ = canvas_.CameraManager()->GetMasterCamera();
  const bool flatMode_ = canvas_.CameraManager()->RenderingMode2D();
  const ViewShowConfig& show_ = canvas_.GetViewShowConfig();
  const QzMapStyleParamsFactory& styles_ = *canvas_.GetStyleParamsFactory();
  const QzMapFrameInstructions& instructions_ = canvas_.Instructions();
};

}  // namespace

QzMapRenderer::QzMapRenderer(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
                             QzMapShaderPackPtr shaders, QzMapTextureLoaderPtr textureLoader,
                             QzMapGlyphServerPtr glyphServer, QzMapTexturePtr defaultTexture,
                             QzMapTexturePtr moonTexture)
    : pack_(new QzMapRendererPack{
          .tools = {std::move(device), std::move(shaders), std::move(textureLoader),
                    std::move(glyphServer), conf->GetParam<bool>("enable_cull_face")},
          .conf = conf,
          .defaultTexture = std::move(defaultTexture),
          .moonTexture = std::move(moonTexture)}) {
  // Goes through the pack, because the parameter was moved into it above and is empty by now.
  pack_->tools.shaders->Enable(*conf->GetParam<bool>("hardcodes.fog"),
                               *conf->GetParam<bool>("hardcodes.alpha_test"));
}

// Defined here, where QzMapRendererPack is a complete type.
QzMapRenderer::~QzMapRenderer() = default;

// The Frame lives for this one call, so its references into the canvas don't outlast it, and the
// next call may bring another canvas.
void QzMapRenderer::Render(const QzMapCanvas& canvas) { Frame(*pack_, canvas).Render(); }
