/*
 * Judges map views by their pictures: tests put roads, areas, routes, imagery or annotations into
 * a DrawnMap's data, send commands and look for the expected colours. A Spot is an offset east and
 * north of the map's origin, and the helpers below lead from pixels to spots and from colours to
 * pixels. Commands are followed by a frame or by settle, which returns the picture, before the
 * result is read. Data that changes after it was drawn shows only once the engine loads it again,
 * so events and reloads are part of many sequences.
 */
#include <cmath>

#include "foundation/log/Topic.h"
#include "renderer/engine/QzMapEngine.h"
#include "support/DrawnMap.h"
#include "support/LogLines.h"
#include "support/MadeTown.h"
#include "support/RendererProxies.h"

using namespace support;
using namespace testing;
using Annotation = IQzMapEngine::Annotation;

namespace {

// Colours that the default settings give to these things. A change of those settings has to be
// repeated here, and for the highway also in EngineTest.cpp.
constexpr Rgba ground{0xeb, 0xe6, 0xdc}, highway{0xdf, 0xa8, 0}, water{0x8f, 0xb2, 0xe0},
    route{0x55, 0x77, 0xdd}, turnArrow{0xff, 0x90, 0};

// Throws if the pixel shows no ground, such as one in the sky, so ask only for pixels that do.
Spot groundAt(DrawnMap& map, int x, int y) {
  const auto place = map.engine->GetLatLon(map.view, x, y).value();
  return Spot::of(place.Latitude(), place.Longitude());
}

double metersBetween(Spot a, Spot b) { return std::hypot(a.east - b.east, a.north - b.north); }

// The middle of all pixels of a colour, where the first pixel reaches from 0 to 1.
std::pair<double, double> middleOf(const Picture& picture, Rgba color) {
  double x = 0, y = 0;
  for (int i = 0; i < picture.width * picture.height; ++i) {
    if (!picture.pixels[i].isNear(color, 2)) continue;
    // Half a pixel is added to reach the middle: columns 3 and 4 give (3.5 + 4.5) / 2 = 4.
    x += i % picture.width + 0.5;
    y += std::floor(i / double(picture.width)) + 0.5;
  }
  // Without any pixel of the colour this is zero by zero, which gives NaN and fails the
  // comparisons of the callers.
  return {x / picture.count(color), y / picture.count(color)};
}

// A square of so many pixels around a spot, without a transition.
QzMapAnnotationParams square(DrawnMap& map, eQzMapAnnotationType type, Spot spot, int side = 16) {
  auto params = map.engine->GetDefaultAnnotationParams(map.view, "annotations.default");
  params.SetAnnotationType(type);
  params.SetAnnotationLayer(1);
  // A screen annotation is refused when its style is of another kind.
  if (type == eAnnotationType_Screen) params.SetStyle("screen_icon");
  params.SetLatitudeLongitude(spot.latitude(), spot.longitude());
  // The icon's point lies at half its side, 8 for 16 pixels, so that the middle of the square
  // lands on the spot.
  params.SetIconX(side / 2);
  params.SetIconY(side / 2);
  params.SetIconWidth(side);
  params.SetIconHeight(side);
  return params;
}

QzMapPickablePtr pickable(int64_t id) { return std::make_shared<QzMapPickable>(id); }

std::vector<const Annotation*> annotationsAt(DrawnMap& map, int x, int y, float radius = 0) {
  std::vector<const Annotation*> found;
  // The result also lists ground and tiles, which have no annotation. They are left out, and the
  // order of the rest is kept.
  for (const auto& hit : map.engine->GetNearest(map.view, x, y, radius))
    if (hit.annotation) found.push_back(hit.annotation);
  return found;
}

TEST(MapView, ShowsTheGroundOfAPixelAtThatPixelInEveryMode) {
  DrawnMap map({.width = 160, .height = 120});
  IQzMapEngine& engine = *map.engine;
  const auto* mark = engine.CreateAnnotation(map.view, square(map, eAnnotationType_Screen, {}, 4),
                                             map.graphic(red), nullptr);
  // The offset moves the camera's centre off the middle of the view, so the way from pixel to
  // ground and the way back must both allow for it.
  engine.SetDouble(map.view, eParameterDouble_VerticalOffset, 0.3);
  map.placeVehicle({}, 130);
  for (int mode = eRenderingMode_3D; mode <= eRenderingMode_2DHeadingUp; ++mode) {
    for (int side = eOrientation_PortraitBottom; side <= eOrientation_LandscapeRight; ++side) {
      // Even and odd modes take turns between a near and a far zoom.
      map.lookAt({}, mode % 2 ? -2.5f : 9, 40);
      engine.SetRenderingMode(map.view, eRenderingMode(mode));
      engine.SetOrientation(map.view, eOrientation(side));
      map.frame(2);
      // One pixel lies left of and above the middle at (80, 60), the other right of and below it,
      // so a mirrored or swapped axis would show.
      for (const auto& [x, y] : {std::pair(9, 20), {140, 105}}) {
        const Spot spot = groundAt(map, x, y);
        // Goes full circle: the pixel gives a place, the mark is put there, and its drawn middle
        // must be within half a pixel of where the search began.
        engine.SetAnnotationLocation(mark, spot.latitude(), spot.longitude(), 0);
        map.frame();
        EXPECT_THAT(middleOf(map.picture(), red), Pair(DoubleNear(x, 0.5), DoubleNear(y, 0.5)))
            << "mode " << mode << ", orientation " << side;
      }
    }
  }
}

TEST(MapView, AStillCameraGivesEqualFramesAndAsksForNothing) {
  DrawnMap map({.width = 320, .height = 240});
  makeTown(*map.data, 6);
  for (const auto parameter :
       {eParameterBool_ShowCar, eParameterBool_ShowMapScale, eParameterBool_ShowLandmarks})
    map.show(parameter);
  for (const auto mode : {eRenderingMode_2DNorthUp, eRenderingMode_3D}) {
    map.engine->SetRenderingMode(map.view, mode);
    map.lookAt({30, 20}, 1.3f, mode == eRenderingMode_3D ? 25 : 0);
    const Picture still = map.settle();
    const int requests = map.data->tileRequests;
    // An empty picture would also stay equal, so first make sure that the town's routes are there.
    EXPECT_GT(still.count(route), 100);
    for (int frame = 0; frame < 40; ++frame) {
      map.frame();
      // Compares exactly, so even one flickering pixel fails. ASSERT stops at the first frame that
      // differs.
      ASSERT_TRUE(map.picture() == still) << "mode " << mode << ", frame " << frame;
    }
    EXPECT_EQ(map.data->tileRequests, requests);
  }
}

TEST(MapView, DrawsViewsSideBySideNorthUpAndSnapshotsFromTheBottom) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  // Water covers the north only, so in a view with north up it fills the upper half.
  map.data->areas.push_back({"water", {{{-900, 0}, {900, 0}, {900, 900}, {-900, 900}}}});
  engine.ResizeView(map.view, 0, 0, 128, 256);
  // A view's rectangle counts from the bottom: y = 128 puts it into the upper right quarter of the
  // picture. Nothing covers the lower right quarter, which stays black.
  const auto* right = engine.CreateView(map.conf, 128, 128, 128, 128, 160, 1);
  // One degree south of the origin there is no water, so this view shows bare ground.
  engine.LookAt(right, 9, 20, 0);
  const Picture picture = map.settle();
  EXPECT_THAT(picture.at(64, 120), looksLike(water));
  EXPECT_THAT(picture.at(64, 136), looksLike(ground));
  EXPECT_THAT(picture.at(192, 64), looksLike(ground));
  EXPECT_THAT(picture.at(192, 192), looksLike(black));

  // The 16 rows cross the shore at row 128. Row 0 is ground and row 15 is water, so a snapshot
  // starts at the bottom, unlike the picture, where y grows downwards.
  const QzBitmap column = engine.GetBitmapSnapshot(64, 120, 1, 16);
  EXPECT_EQ(column.Row(0)[0], ground.red);
  EXPECT_EQ(column.Row(15)[0], water.red);
  // These sides make 2^40 pixels, too many for a 32-bit count. The answer is a bitmap without
  // pixels.
  EXPECT_FALSE(engine.GetBitmapSnapshot(0, 0, 1 << 20, 1 << 20).pixels);

  engine.DisableView(map.view);
  engine.Update(0);
  // The scissor has to be off, or the clearing would leave old water outside its rectangle to be
  // counted.
  map.device->SetScissorTest(false, 0, 0, 0, 0);
  map.device->ClearFramebuffer(0, 0, 0, 1, true);
  engine.Render();
  EXPECT_EQ(map.picture().count(water), 0);
  // A disabled view is passed over when all are drawn, but it is still drawn when it is named.
  engine.Render(map.view);
  EXPECT_EQ(map.picture().count(water), picture.count(water));
}

TEST(MapView, DrawsInTheOrderOfItsSettingsAndPassesOverWhatItCannotUse) {
  // Made before the map, so that messages from creating the engine and view are caught too.
  LogLines log;
  DrawnMap map({.viewJson = R"({"view": {"render_order": ["edge", "typo", "polygon"],
      "draw_grouping": {"route_draw_groups": {"count": 1e15}}}})"});
  // The area covers only the east half of the road. Polygons come after edges in this order, so
  // the road is hidden at 50 and visible at -50.
  map.data->areas.push_back({"water", {{{0, -90}, {90, -90}, {90, 90}, {0, 90}}}});
  map.data->roads.push_back({"highway", {{-200, 0}, {200, 0}}});
  map.settle();
  EXPECT_THAT(map.colorAt({-50, 0}), looksLike(highway));
  EXPECT_THAT(map.colorAt({50, 0}), looksLike(water));
  EXPECT_EQ(log.count("typo"), 1);
}

TEST(MapView, DragsTheGroundWithTheFingerAndFollowsTheVehicle) {
  DrawnMap map;
  map.settle();
  // This place must stay under the finger, first at (50, 60) and after the move at (150, 200).
  const Spot held = groundAt(map, 50, 60);
  LogLines log;
  // The message counted below needs the level for information to be let through.
  Qz::Foundation::Topic::SetAllLevels(Qz::Foundation::LogLevel_Info);
  map.engine->HandleTouchEvent(map.view, 1000, eTouchEvent_Begin, 50, 60, 0);
  map.engine->HandleTouchEvent(map.view, 1050, eTouchEvent_Move, 150, 200, 0);
  map.frame();
  EXPECT_LT(metersBetween(groundAt(map, 150, 200), held), 2);
  EXPECT_EQ(log.count("[Touching Tile]"), 1);

  map.engine->HandleTouchEvent(map.view, 3000, eTouchEvent_End, 150, 200, 0);
  map.engine->SetInteractionMode(map.view, eInteractionMode_FollowVehicle);
  map.engine->SetRenderingMode(map.view, eRenderingMode_2DHeadingUp);
  // Without smoothing the vehicle is at its new place at once, so three frames are enough for the
  // camera.
  map.show(eParameterBool_DisableVehicleSmoothing);
  map.placeVehicle({700, 300}, 90);
  map.frame(3);
  EXPECT_LT(metersBetween(groundAt(map, 128, 128), {700, 300}), 3);
  // The vehicle heads east, so the upper edge shows ground further east than its 700. With north
  // up it would stay near 700.
  EXPECT_GT(groundAt(map, 128, 0).east, 800);
}

TEST(MapView, ZoomsSmoothlyUntilItIsToldToStop) {
  DrawnMap map;
  // Measures the ground across the middle row after some frames; the distance grows as the view
  // zooms out.
  const auto metersAcrossAfter = [&](int frames) {
    for (int frame = 0; frame < frames; ++frame) map.frame();
    return metersBetween(groundAt(map, 0, 128), groundAt(map, 256, 128));
  };
  map.settle();
  const double first = metersAcrossAfter(1);
  map.engine->BeginSmoothZoomOut(map.view);
  EXPECT_GT(metersAcrossAfter(10), first);
  map.engine->EndSmoothZoom(map.view);
  map.settle();
  const double widest = metersAcrossAfter(1);
  // After the stop, five more frames must not change the width, which would show a zoom that still
  // runs.
  EXPECT_NEAR(metersAcrossAfter(5), widest, 0.01);
  map.engine->BeginSmoothZoomIn(map.view);
  EXPECT_LT(metersAcrossAfter(10), widest);
}

TEST(MapView, ShowsSwitchesFitsAndReplacesRoutes) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  map.data->routes = {{"a", "default", {{{1000, 0}, {1500, 0}}, {{1500, 0}, {1500, 400}}}},
                      {"b", "default", {{{1000, 600}, {1300, 600}}}}};
  // The rectangle is the upper right quarter, so the corners of both routes must land between 128
  // and 255 across and above 128.
  engine.ShowRegionForRoutes(map.view, std::set<std::string>{"a", "b"}, 128, 0, 128, 128);
  // No route has this name. If the call moved the camera anyway, it would undo the fit before it.
  engine.ShowRegionForRoutes(map.view, std::set<std::string>{"none"}, 0, 0, 256, 256);
  Picture picture = map.settle();
  for (const Spot corner : {Spot{1000, 0}, {1500, 0}, {1000, 600}}) {
    const auto [x, y] = map.pixelOf(corner);
    EXPECT_THAT(x, AllOf(Gt(128), Lt(255)));
    EXPECT_THAT(y, AllOf(Gt(0), Lt(128)));
  }
  EXPECT_THAT(map.colorAt({1150, 0}), looksLike(route));
  EXPECT_EQ(picture.count(turnArrow), 0);

  engine.EnableTurnArrow(map.view, "a", 1);
  engine.DisableRoute(map.view, "b");
  EXPECT_GT(map.settle().count(turnArrow), 10);
  EXPECT_THAT(map.colorAt({1150, 600}), looksLike(ground));
  // Loading all routes again keeps the turn arrow that was switched on.
  engine.Notify(eEvent_ReloadRoutes);
  EXPECT_GT(map.settle().count(turnArrow), 10);
  // The arrow goes together with its route, although it was not switched off itself.
  engine.DisableRoute(map.view, "a");
  EXPECT_EQ(map.settle().count(turnArrow), 0);
  engine.EnableRoute(map.view, "a");

  // The data now lacks route "a", but only "b" is loaded again, so "a" stays as it was drawn until
  // all routes are reloaded below. Route "b" shows at its new place although it was disabled
  // before.
  map.data->routes = {{"b", "default", {{{1000, 300}, {1300, 300}}}}};
  engine.ReloadRoute(map.view, "b");
  engine.DisableAllTurnArrows(map.view);
  EXPECT_EQ(map.settle().count(turnArrow), 0);
  EXPECT_THAT(map.colorAt({1150, 300}), looksLike(route));
  EXPECT_THAT(map.colorAt({1150, 0}), looksLike(route));
  engine.Notify(eEvent_ReloadRoutes);
  map.settle();
  EXPECT_THAT(map.colorAt({1150, 0}), looksLike(ground));
}

TEST(MapView, LoadsAnewWhatAnEventNames) {
  DrawnMap map;
  map.data->roads.push_back({"highway", {{-200, 0}, {200, 0}}, "h"});
  map.data->labels.push_back({"Name", "flat_labels.city", "", {{0, 80}}});
  // The wide tolerance takes in the shades of the traffic colour, and the one for black takes in
  // the soft edges of letters.
  const auto jam = [](const Picture& picture) { return picture.count({248, 36, 0}, 30); };
  const Picture first = map.settle();
  EXPECT_EQ(jam(first), 0);
  EXPECT_GT(first.count(black, 40), 50);

  map.engine->Notify(eEvent_RecoverGlyphs);
  // Clearing and rebuilding the glyphs must give exactly the same picture.
  EXPECT_TRUE(map.settle() == first);
  // Traffic is matched to the road by its key "h".
  map.data->traffic["h"] = "CONGESTED";
  map.engine->Notify(eEvent_ReloadTraffic);
  EXPECT_GT(jam(map.settle()), 200);

  const std::string night = R"({"edge": {"highway": {"color1": "#0000ffff"}}})";
  map.engine->AddConfig(map.conf, std::vector(night.begin(), night.end()));
  // Text added to a configuration that is in use reaches the drawn roads with this event.
  map.engine->Notify(eEvent_ConfigChanged);
  map.engine->SetStringList(map.view, eParameterString_RejectedLabels, {"Name"});
  const Picture last = map.settle();
  EXPECT_GT(last.count(blue), 200);
  EXPECT_EQ(last.count(highway) + last.count(black, 40), 0);
}

TEST(MapView, ReloadsPicturesWhenTheirKindChangesAndShowsHeightsAsOne) {
  DrawnMap map({.width = 32, .height = 32});
  // What the source serves at each step and what must be seen. In the third step the red pictures
  // from the first are still used although green is served. Going to roads and back changes the
  // kind, so the last step loads aerial pictures anew and shows blue.
  const struct {
    eRasterEnable type;
    Rgba served, shown;
  } steps[] = {{eRasterEnable_Aerial, red, red},
               {eRasterEnable_None, green, ground},
               {eRasterEnable_Aerial, green, red},
               {eRasterEnable_Road, green, green},
               {eRasterEnable_Aerial, blue, blue}};
  for (const auto& step : steps) {
    map.data->imagery = [&](Spot) { return step.served; };
    map.engine->EnableRasterType(map.view, step.type);
    EXPECT_THAT(map.settle().at(16, 16), looksLike(step.shown)) << &step - steps;
  }

  // The step lies at the origin, so the upper and lower edge of the small picture show two very
  // different heights. Only the difference is checked, not the colours.
  map.data->heights = [](Spot spot) { return spot.north > 0 ? 4400 : -80; };
  map.data->roads.push_back({"street", {{-99, 0}, {99, 0}}});
  map.engine->EnableRasterType(map.view, eRasterEnable_HeightmapAsRaster);
  map.engine->Notify(eEvent_Reset);
  const Picture heights = map.settle();
  EXPECT_NE(heights.at(16, 2), heights.at(16, 30));
}

TEST(MapView, SwitchesIncidentsByGroupAndDropsThoseThatWaitAtAReload) {
  DrawnMap map({.viewJson = R"({"traffic_annotation": {"default": {"icon_y": 20}}})"});
  IQzMapEngine& engine = *map.engine;
  map.data->resources->files["textures/traffic1.png"] = imageFile(red);
  map.settle();
  // The first tiles are already there without incidents, so only the reload can bring this one.
  map.data->incidents = {{"traffic_annotation.default", {0, 0}}};
  engine.Notify(eEvent_ReloadTraffic);
  engine.Update(0.1f);
  engine.Build();
  // One update and one build leave the incident loaded but still waiting to be shown. The request
  // drops it at that point, so no red appears.
  engine.RequestTileAnnotations(map.view, eAnnotationLayer_NoLayer);
  EXPECT_EQ(map.settle().count(red), 0);
  // The drop concerned only what was waiting; another reload brings the incident.
  engine.Notify(eEvent_ReloadTraffic);
  EXPECT_GT(map.settle().count(red), 100);

  // The group is the part of the style's name before the dot.
  engine.DisableAnnotationByGroup(map.view, "traffic_annotation");
  EXPECT_EQ(map.settle().count(red), 0);
  engine.EnableAnnotationByGroup(map.view, "traffic_annotation");
  EXPECT_GT(map.settle().count(red), 100);
}

TEST(MapView, SwitchesTheIconsOfALayerThatTilesBringWheneverTheyCome) {
  DrawnMap map({.viewJson = R"({"view": {"defaults": {"show_poi": false}},
                                "traffic_annotation": {"default": {"icon_y": 20}}})"});
  IQzMapEngine& engine = *map.engine;
  map.data->resources->files = {{"textures/traffic1.png", imageFile(red)},
                                {"textures/poi.png", imageFile(blue)}};
  map.data->incidents = {{"traffic_annotation.default", {0, 0}}};
  map.data->icons = {{"poi_annotations.default", {90, 0}}};
  constexpr eQzMapLayer places = 0, incidents = 2;
  // The layer is switched off before its tiles arrive, and the icons that come later must obey
  // that. The other layer starts switched off by the settings.
  engine.DisableAnnotationLayer(map.view, incidents);
  // All 65536 pixels are ground, so not even the edge of an icon is drawn.
  EXPECT_EQ(map.settle().count(ground), 256 * 256);

  // What the host adds there starts in its own state.
  auto own = square(map, eAnnotationType_Sprite, {-90, 0});
  own.SetAnnotationLayer(incidents);
  engine.CreateAnnotation(map.view, own, map.graphic(green), nullptr);
  EXPECT_GT(map.settle().count(green), 100);

  engine.EnableAnnotationLayer(map.view, incidents);
  engine.EnableAnnotationLayer(map.view, places);
  const Picture all = map.settle();
  EXPECT_GT(all.count(red), 100);
  EXPECT_GT(all.count(blue), 100);
  engine.DisableAnnotationLayer(map.view, incidents);
  EXPECT_EQ(map.settle().count(red), 0);
}

TEST(MapView, KeepsItsNamesWhenAnnotationsWithoutALayerAreSwitchedOff) {
  DrawnMap map;
  map.data->labels.push_back({"Name", "flat_labels.city", "", {{0, 80}}});
  const Picture named = map.settle();
  EXPECT_GT(named.count(black, 40), 50);
  auto own = square(map, eAnnotationType_Sprite, {0, -90});
  // The name on the map must not count as an annotation without a layer, or it would vanish with
  // the square.
  own.SetAnnotationLayer(eAnnotationLayer_NoLayer);
  map.engine->CreateAnnotation(map.view, own, map.graphic(red), nullptr);
  EXPECT_GT(map.settle().count(red), 100);
  map.engine->DisableAnnotationLayer(map.view, eAnnotationLayer_NoLayer);
  // Equal to the picture from before the square came: the square is gone and the name untouched.
  EXPECT_TRUE(map.settle() == named);
}

TEST(MapView, TravelsAlongARoute) {
  DrawnMap map({.width = 32, .height = 32});
  map.data->routes = {{"a", "default", {{{100, 0}, {500, 0}}, {{500, 0}, {500, 400}}}}};
  map.settle();
  // The route is 400 + 400 long and takes 4 seconds, so each frame of one second covers 200. The
  // fifth frame shows that the camera stays at the end.
  map.engine->SetTransitionTime(map.view, 4);
  map.engine->PanAlongRoute(map.view, "a");
  for (const Spot passed : {Spot{300, 0}, {500, 0}, {500, 200}, {500, 400}, {500, 400}}) {
    map.frame(1, 1);
    EXPECT_LT(metersBetween(groundAt(map, 16, 16), passed), 5) << passed.north;
  }
}

TEST(MapView, RisesWithTheTerrainAndComesDownWithoutIt) {
  DrawnMap map({.width = 32, .height = 32});
  map.data->imagery = [](Spot) { return green; };
  map.data->heights = [](Spot) { return 100; };
  // Only updates, no drawing: the height moves with time and does not need a picture.
  const auto heightAfter = [&](int frames) {
    for (; frames > 0; --frames) map.engine->Update(0.1f);
    IQzMapEngine::EngineState state;
    map.engine->GetViewState(map.view, state);
    return state.cameraHeight;
  };
  map.engine->EnableRasterType(map.view, eRasterEnable_TerrainAerial);
  map.frame(20);
  // Terrain of 100 lifts the camera to 85, and 200 lifts it to 170. The height is approached step
  // by step, so the shorter runs of 400 updates below get a wider tolerance.
  EXPECT_NEAR(heightAfter(1000), 85, 1);
  map.lookAt({5, 0}, 1);
  // Two updates are far too few for a climb, so the height must have survived the jump to another
  // place.
  EXPECT_NEAR(heightAfter(2), 85, 1);
  map.data->heights = [](Spot) { return 200; };
  // The new resolution makes the engine load the heights again; changing the data alone would not.
  map.engine->SetTerrainGridResolution(eTerrainGridResolution(1));
  map.frame(10);
  EXPECT_NEAR(heightAfter(400), 170, 5);
  map.engine->EnableRasterType(map.view, eRasterEnable_None);
  EXPECT_NEAR(heightAfter(400), 0, 5);
}

// Each kind that has a place on the map.
class PlacedAnnotation : public TestWithParam<std::string> {
 protected:
  // Makes the kind that the parameter names, in red, on layer 1 and with id 7, so that one test
  // fits them all. The label also switches the view to three dimensions, which is why the test
  // finds it by its colour and not at a fixed pixel.
  const Annotation* place(Spot spot) {
    IQzMapEngine& engine = *map.engine;
    if (GetParam() == "model") {
      const QzMapResource box = boxModel(20, 20, red);
      return engine.AddModelAnnotation(map.view, 1, engine.AddModel(box.data, box.size),
                                       spot.latitude(), spot.longitude(), 0, pickable(7));
    }
    if (GetParam() == "label") {
      auto params = engine.GetDefaultBillboardLabelParams(map.view, "billboard_labels.default");
      params.SetLatitudeLongitude(spot.latitude(), spot.longitude());
      params.SetAnnotationLayer(1);
      params.SetText("A");
      params.SetTextColor({255, 0, 0, 255});
      engine.SetRenderingMode(map.view, eRenderingMode_3DNorthUp);
      return engine.CreateAnnotation(map.view, params, pickable(7));
    }
    const auto type = GetParam() == "sprite" ? eAnnotationType_Sprite : eAnnotationType_Screen;
    return engine.CreateAnnotation(map.view, square(map, type, spot), map.graphic(red),
                                   pickable(7));
  }
  // The limit is low because a single letter has few pixels of pure red.
  bool shows() { return map.settle().count(red) > 20; }

  DrawnMap map{{.width = 160, .height = 160}};
};

TEST_P(PlacedAnnotation, IsMovedTappedSwitchedAndTakenAway) {
  IQzMapEngine& engine = *map.engine;
  const Annotation* annotation = place({-60, 0});
  EXPECT_LT(middleOf(map.settle(), red).first, 70);
  engine.SetAnnotationLocation(annotation, 10, Spot{60, 0}.longitude(), 0);
  const auto [middleX, middleY] = middleOf(map.settle(), red);
  // Stops here if nothing red was found, because NaN cannot be turned into a pixel below.
  ASSERT_GT(middleX, 90);
  const int x = int(middleX), y = int(middleY);
  EXPECT_THAT(annotationsAt(map, x, y), ElementsAre(annotation));
  EXPECT_EQ(engine.GetNearest(map.view, x, y, 0).front().pickable->Id(), 7);
  // A changed configuration rebuilds what is drawn, and annotations from the host must come
  // through it.
  engine.Notify(eEvent_ConfigChanged);
  EXPECT_TRUE(shows());

  EXPECT_TRUE(engine.HideAnnotation(annotation));
  EXPECT_FALSE(shows());
  // Hiding and disabling are separate switches, and each has its own way back.
  engine.UnhideAnnotation(annotation);
  EXPECT_TRUE(engine.DisableAnnotation(annotation));
  EXPECT_FALSE(shows());
  EXPECT_TRUE(engine.EnableAnnotation(annotation));
  engine.DisableAnnotationLayer(map.view, 1);
  EXPECT_FALSE(shows());
  // What a disabled layer holds cannot be tapped either.
  EXPECT_THAT(annotationsAt(map, x, y), IsEmpty());
  engine.EnableAnnotationLayer(map.view, 1);
  EXPECT_TRUE(shows());

  engine.ClearAnnotationLayer(map.view, 1);
  EXPECT_FALSE(shows());
  EXPECT_THAT(annotationsAt(map, x, y), IsEmpty());
  // Clearing a layer removes its annotations for good, so the old handle is no longer known.
  EXPECT_FALSE(engine.UnhideAnnotation(annotation));

  LogLines log;
  annotation = place({0, 0});
  // The first removal succeeds in silence; the second finds nothing and leaves the single message.
  for (int twice = 0; twice < 2; ++twice) engine.RemoveAnnotation(map.view, annotation);
  EXPECT_FALSE(shows());
  EXPECT_EQ(log.count("Failed to find annotation:0x2 to remove it from canvas."), 1);
}

// The kind becomes the end of the test's name, so a new kind must be unique and made of letters
// and digits.
INSTANTIATE_TEST_SUITE_P(Kinds, PlacedAnnotation, Values("sprite", "screen", "model", "label"),
                         [](const auto& kind) { return kind.param; });

TEST(Annotations, AreSwitchedAndGivenNewIconsByTheIdOfTheirPickable) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  map.data->resources->files = {{"textures/red", imageFile(red)},
                                {"textures/blue", imageFile(blue)}};
  auto params = square(map, eAnnotationType_Sprite, {-90, 0});
  params.SetIconName("red");
  // Without a graphic the icon's name decides, here the file "textures/red".
  engine.CreateAnnotation(map.view, params, nullptr, pickable(7));
  engine.CreateAnnotation(map.view, square(map, eAnnotationType_Sprite, {0, 0}), map.graphic(green),
                          pickable(7));
  // Icons that tiles bring can carry an id too. With this one, five annotations of four origins
  // share the 7.
  map.data->icons.push_back({"poi_annotations.default", {90, 0}, "", 7});
  for (const auto type : {eAnnotationType_Screen, eAnnotationType_2D})
    engine.CreateAnnotation(map.view, square(map, type, {0, 90}), map.graphic(green), pickable(7));
  map.settle();
  EXPECT_THAT(map.colorAt({-90, 0}), looksLike(red));

  params.SetIconName("blue");
  // Only the annotation that got its icon by name changes. The one with a graphic from the host
  // stays green.
  engine.UpdateAnnotation(map.view, {{7, params}});
  map.settle();
  EXPECT_THAT(map.colorAt({-90, 0}), looksLike(blue));
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(green));

  engine.HideAnnotation(map.view, 7);
  // Nothing but ground is left, so the id reached all five, including the tile's icon.
  EXPECT_EQ(map.settle().count(ground), 256 * 256);
  engine.UnhideAnnotation(map.view, 7);
  // Three green squares of 16 by 16 have 256 pixels each; 200 for each leaves room for soft edges.
  EXPECT_GT(map.settle().count(green), 3 * 200);
  engine.DisableAnnotation(map.view, 7);
  EXPECT_EQ(map.settle().count(ground), 256 * 256);
}

TEST(Annotations, ThatCannotBeMadeGetNoHandle) {
  DrawnMap map;
  LogLines log;
  // Three reasons for a refusal: a type beyond the known ones, a style that does not fit the type,
  // and neither a graphic nor an icon's name.
  auto unknownType = square(map, eQzMapAnnotationType(6), {});
  auto otherStyle = square(map, eAnnotationType_Screen, {});
  auto noIcon = square(map, eAnnotationType_2D, {});
  otherStyle.SetStyle("billboard_icon");
  noIcon.SetIconName("");
  for (const auto& params : {unknownType, otherStyle, noIcon})
    EXPECT_EQ(map.engine->CreateAnnotation(map.view, params, nullptr, nullptr), nullptr);
  EXPECT_EQ(log.count("IQzMapEngine::CreateAnnotation: failed"), 3);
}

TEST(Picking, ListsWhatIsHitThenTheGroundThenWhatIsNear) {
  DrawnMap map;
  IQzMapEngine& engine = *map.engine;
  const auto screen = [&](Rgba color, double bias) {
    auto params = square(map, eAnnotationType_Screen, {});
    params.SetPriorityBias(bias);
    return engine.CreateAnnotation(map.view, params, map.graphic(color), nullptr);
  };
  // All three lie on the same spot and differ only in their bias. The higher one is drawn on top.
  const Annotation *high = screen(red, 1), *low = screen(green, 0), *lowLater = screen(green, 0);
  const Annotation* near = engine.Add2DAnnotation(map.view, 1, map.graphic(blue), 0, 0, 8, 8);
  const Annotation* over = engine.Add2DAnnotation(map.view, 9, map.graphic(blue), 127, 127, 3, 3);
  // Its left edge is now at 148, which is 20 pixels from the tapped 128. A radius of 19 misses it
  // and 21 reaches it.
  dynamic_cast<QzMapEngine&>(engine).Reposition2DAnnotation(near, 148, 120, 16, 16);
  EXPECT_THAT(map.settle().at(123, 123), looksLike(red));

  // The annotation on top of the others by its bias comes last here, and equal ones keep the order
  // in which they were made.
  EXPECT_THAT(annotationsAt(map, 128, 128, 19), ElementsAre(over, low, lowLater, high));
  const auto hits = engine.GetNearest(map.view, 128, 128, 21);
  // Entries 0 to 3 are the annotations that are hit, 4 is the place on the ground, and 6 is the
  // annotation that is only near.
  ASSERT_EQ(hits.size(), 7u);
  EXPECT_NEAR(dynamic_cast<const QzMapPickableLatLon&>(*hits[4].pickable).Latitude(), 10, 1e-4);
  EXPECT_EQ(hits[6].annotation, near);

  engine.SetRenderingMode(map.view, eRenderingMode_3D);
  // The camera looks almost level, so the pixel at (5, 5) lies above the horizon. The answer is
  // then not empty but a single tile that is off the map.
  engine.SetDouble(map.view, eParameterDouble_Declination3D, -3);
  map.frame(2);
  const auto sky = engine.GetNearest(map.view, 5, 5, 0);
  ASSERT_EQ(sky.size(), 1u);
  EXPECT_EQ(dynamic_cast<const QzMapPickableTile&>(*sky[0].pickable).Status(),
            QzMapPickableTile::eTileStatus_OffMap);
}

}  // namespace
