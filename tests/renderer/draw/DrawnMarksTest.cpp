/*
 * Draws labels, icons, annotations, models, the vehicle and the sky, and judges the pictures by
 * the bounds and counts of their colours. The style sheet gives pictures, texts and halos plain
 * colours of their own, so Extent can measure one of them by colour alone and compare it with
 * another or with a projected spot. Fixtures derived from DrawnMarks differ in the engine settings
 * they pass on. Map tests set up data or annotations, settle and measure, while the DrawnSky tests
 * leave out the map and run the sky's renderer through skyAt.
 */
#include "../camera/TestView.h"
#include "renderer/draw/Colours.h"
#include "renderer/draw/QzMapSkyDomeRenderer.h"
#include "renderer/models/Model.h"
#include "renderer/scene/QzMapEphemeris.h"
#include "renderer/scene/QzMapPreethamSkyDome.h"
#include "support/DrawnMap.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

// What stands on the map and above it. Glyphs are blocks.
namespace {

using namespace support;
using testing::Not;

// Every picture is yellow, every text red, every halo green.
constexpr const char* markStyles = R"({
  "view": {"default_zoom": 2},
  "flat_labels": {"default": {"text_color": "#ff0000ff", "outline_color": "#00ff00ff",
                              "render_size": 20}},
  "billboard_labels": {"default": {"icon_name": "yellow.png", "text_color": "#ff0000ff"}},
  "annotations": {"default": {"icon_name": "yellow.png", "text_color": "#ff0000ff",
                              "outline_color": "#00ff00ff"}},
  "traffic_annotation": {"default": {"icon_name": "yellow.png", "icon_y": 20,
                                     "super_group": "traffic_annotation_group"}},
  "traffic_annotation_group": {"icon_name": "blue.png", "icon_y": 20, "text": "+", "text_x": 0,
                               "text_y": 0, "text_color": "#ff0000ff"},
  "breadcrumb": {"spacing": 0.04},
  "scalebar": {"text_color": "#ff0000ff", "outline_color": "#00ff00ff", "bar_width_maximum": 120},
  "vehicle": {"adi_line": {"color": "#ff0000ff", "width": [2, 2, 2, 2]},
              "gps_accuracy_animation": {"color": "#0000ffff", "end_width_for_accurate": 2},
              "range_rings": {"color1": "#00ff00ff", "color2": "#0000ffff",
                              "border_color1": "#ff0000ff", "border_width": [2, 2, 2]}}})";

// The bounds of all that has a colour.
struct Extent {
  // The tolerance of 70 takes in edges that are blended with their surroundings. Rows are visited
  // from the top, so the last match sets the bottom; columns start again in each row and need the
  // comparison. Right and bottom lie one past the last pixel, so that a difference is a size.
  Extent(const Picture& picture, Rgba color) {
    for (int y = 0; y < picture.height; ++y) {
      for (int x = 0; x < picture.width; ++x) {
        if (!picture.at(x, y).isNear(color, 70)) continue;
        left = std::min(left, x);
        right = std::max(right, x + 1);
        top = std::min(top, y);
        bottom = y + 1;
      }
    }
  }
  int width() const { return std::max(right - left, 0); }
  int height() const { return std::max(bottom - top, 0); }
  // An inner extent without pixels counts as not surrounded, so a text that is missing altogether
  // fails the test. An empty outer one fails too, as its left of 9999 is beyond any pixel.
  bool surrounds(const Extent& inner) const {
    return inner.width() > 0 && left <= inner.left && right >= inner.right && top <= inner.top &&
           bottom >= inner.bottom;
  }

  // These starting values are turned inside out: the first match replaces them, and without one
  // the sizes come out as 0 instead of negative.
  int left = 9999, right = 0, top = 9999, bottom = 0;
};

struct DrawnMarks : testing::Test {
  explicit DrawnMarks(const char* engineJson = "{}")
      : map({.viewJson = markStyles, .engineJson = engineJson}) {
    // This replaces the whole set of files. A test can erase or add a picture afterwards, before
    // the map asks for it.
    map.data->resources->files = {{"textures/yellow.png", imageFile(yellow)},
                                  {"textures/blue.png", imageFile(blue)}};
  }

  void tilt() { map.engine->SetRenderingMode(map.view, eRenderingMode_3DNorthUp); }
  // Puts a picture of one plain colour at a spot, with the text on it if there is one. Screen
  // annotations need a style of their own. Being always visible matters where two overlap, as in
  // the test of the layers, which needs both of them drawn.
  void annotate(eQzMapAnnotationType type, Spot spot, Rgba color, const char* text = "",
                eQzMapLayer layer = 1) {
    auto params = map.engine->GetDefaultAnnotationParams(map.view, "annotations.default");
    params.SetAnnotationType(type);
    if (type == eAnnotationType_Screen) params.SetStyle("screen_icon");
    params.SetAnnotationLayer(layer);
    params.SetLatitudeLongitude(spot.latitude(), spot.longitude());
    params.SetAlwaysVisible(true);
    params.SetText(text);
    map.engine->CreateAnnotation(map.view, params, map.graphic(color), nullptr);
  }

  DrawnMap map;
};

TEST_F(DrawnMarks, ANameLiesAlongItsRoadInAHalo) {
  map.data->labels = {{"Main", "flat_labels.default", "", {{60, -200}, {60, 200}}}};
  const Picture picture = map.settle();
  const Extent text(picture, red);
  // The road runs north, so a name that follows it is taller than wide; one written level would
  // fail here.
  EXPECT_GT(text.height(), 1.5 * text.width());
  EXPECT_NEAR((text.left + text.right) / 2, map.pixelOf({60, 0}).x, 2);
  EXPECT_TRUE(Extent(picture, green).surrounds(text));

  map.show(eParameterBool_Show2DText, false);
  EXPECT_EQ(map.settle().count(ground), 256 * 256);
}

TEST_F(DrawnMarks, ANameStandsOnItsSignOnceThatIsLoaded) {
  map.data->resources->files.erase("textures/yellow.png");
  map.data->labels = {{"Main", "", "billboard_labels.street", {{20, 20}, {60, 20}}}};
  tilt();
  // The text waits for its sign as well: not one pixel differs from the ground.
  EXPECT_EQ(map.settle().count(ground), 256 * 256);

  map.data->resources->files["textures/yellow.png"] = imageFile(yellow);
  // A picture that failed to load is only asked for again after a pause, so this gives the retry
  // time to happen before the map settles.
  map.frame(60);
  const Picture picture = map.settle();
  const Extent sign(picture, yellow);
  EXPECT_TRUE(sign.surrounds(Extent(picture, red)));
  // The sign stands with its foot on the middle of the label's line, which runs from 20 to 60
  // metres east, hence 40.
  EXPECT_NEAR(sign.bottom, map.pixelOf({40, 20}).y, 6);
}

TEST_F(DrawnMarks, ASignLeavesTheTurnArrowInSight) {
  constexpr Rgba arrow{0xff, 0x90, 0};
  map.data->routes = {{"a", "default", {{{0, -250}, {0, 0}}, {{0, 0}, {250, 0}}}}};
  // The long name makes the sign wide enough to reach over the corner at the origin from 30 metres
  // away.
  map.data->labels = {{"Harrisburg Memorial Highway", "", "billboard_labels.street", {{30, -20}}}};
  tilt();
  EXPECT_GT(map.settle().count(yellow), 200);
  map.engine->EnableTurnArrow(map.view, 1);
  const Picture picture = map.settle();
  EXPECT_EQ(picture.count(yellow), 0);
  map.data->labels.clear();
  map.engine->Notify(eEvent_Reset);
  // The sign gives way as a whole. The arrow has as many pixels as on a map without any label, so
  // nothing of the sign or its text is left over it.
  EXPECT_EQ(picture.count(arrow), map.settle().count(arrow));
}

// The engine's settings for the three ways in which pictures and texts choose their programs.
constexpr const char* programChoices[] = {
    "{}", R"({"hardcodes": {"fog": true, "alpha_test": false}})",
    R"({"hardcodes": {"fog": true}, "use_polygon_offset": true,
        "renderers": {"alpha_test_billboard_icon_text": 0}})"};

struct DrawnIcons : DrawnMarks, testing::WithParamInterface<int> {
  // GetParam is static, so it can be called here, before the base that provides it is constructed.
  DrawnIcons() : DrawnMarks(programChoices[GetParam()]) {}
};
// The numbers 0 to 2 are indices into programChoices, so the range has to grow with that array.
INSTANTIATE_TEST_SUITE_P(, DrawnIcons, testing::Range(0, 3));

TEST_P(DrawnIcons, CarryTheirText) {
  map.data->icons = {{"annotations.default", {50, 50}, "66"}};
  for (const bool tilted : {false, true}) {
    if (tilted) tilt();
    const Picture picture = map.settle();
    const Extent icon(picture, yellow), halo(picture, green);
    EXPECT_NEAR((icon.left + icon.right) / 2, map.pixelOf({50, 50}).x, 2);
    // The icon stays as high as it is wide in the tilted view too, so it faces the eye and does
    // not lie on the ground.
    EXPECT_NEAR(icon.width(), icon.height(), 2);
    EXPECT_TRUE(icon.surrounds(halo));
    EXPECT_TRUE(halo.surrounds(Extent(picture, red)));
  }
}

TEST_F(DrawnMarks, IncidentsWithoutRoomBecomeOneGroup) {
  // The last two are 10 metres, about 5 pixels, apart and cannot both be shown. They give way to
  // the blue picture of their super_group with its red plus sign, while the first, far to the
  // left, stays yellow.
  map.data->incidents = {{"traffic_annotation.default", {-150, 0}},
                         {"traffic_annotation.default", {100, 0}},
                         {"traffic_annotation.default", {110, 0}}};
  const Picture picture = map.settle();
  EXPECT_THAT(map.colorAt({-150, 0}), looksLike(yellow));
  EXPECT_LT(Extent(picture, yellow).right, 128);
  EXPECT_GT(Extent(picture, blue).left, 128);
  EXPECT_TRUE(Extent(picture, blue).surrounds(Extent(picture, red)));
}

TEST_F(DrawnMarks, AnIncidentStandsAloneOrInOneGroupAtEachZoom) {
  // Six incidents stand 30 metres apart from -75 to 75, with ids from 10 to 15. How many of them
  // fit side by side changes with the zoom, and the last zoom repeats the first to show that
  // groups also form again on the way back.
  for (int i = 0; i < 6; ++i)
    map.data->incidents.push_back({"traffic_annotation.default", {30.0 * i - 75, 0}, "", 10 + i});
  for (const float zoom : {1, 2, 3, 1}) {
    map.lookAt({}, zoom);
    map.settle();
    // A multiset keeps duplicates, so an incident shown both alone and in a group would appear
    // twice and fail the comparison, just as a missing one would.
    std::multiset<int64_t> ids;
    for (const auto& hit : map.engine->GetNearest(map.view, 128, 128, 200)) {
      const auto* group = dynamic_cast<const QzMapPickableGroupIcon*>(hit.pickable.get());
      if (group)
        for (const auto& member : group->GetMembers()) ids.insert(member->Id());
      else if (hit.pickable->Id() >= 10)
        ids.insert(hit.pickable->Id());
    }
    EXPECT_THAT(ids, testing::ElementsAre(10, 11, 12, 13, 14, 15)) << zoom;
  }
}

struct DrawnBoxes : DrawnMarks {
  DrawnBoxes()
      : DrawnMarks(R"({"debug": {"bounding_box": {
      "projected_bounding_box_color": "#0000ffff", "show_bounding_box_for_flat_feature": true,
      "flat_feature_bounding_box_color": {"label": "#ffff00ff", "orthogonal": "#ffff00ff",
                                          "optimized": "#ffff00ff"}}}})") {}
};

TEST_F(DrawnBoxes, ShowTheRoomThatThingsTake) {
  map.data->labels = {{"Main", "flat_labels.default", "", {{-200, 150}, {200, 150}}}};
  // The picture is fully transparent, so the blue found at its place can only be the box.
  annotate(eAnnotationType_Sprite, {0, -100}, {0, 0, 0, 0});
  EXPECT_GT(Extent(map.settle(), yellow).width(), 20);
  EXPECT_THAT(map.colorAt({0, -100}), looksLike(blue));
}

TEST_F(DrawnMarks, PicturesOnTheScreenShowTheirPartByLayer) {
  // The picture is 8 pixels wide and 1 high, red on the left and blue on the right. It is handed
  // over as plain bytes from the first member on, which relies on Rgba having no padding.
  const Rgba halves[] = {red, red, red, red, blue, blue, blue, blue};
  const auto graphic = map.engine->AddAnnotationGraphic(&halves[0].red, 8, 1);
  // Of the picture's width only 0.7 to 1 is shown, which is pixel 5.6 onwards and thus blue alone.
  // The place is 10, 20 and the size 40 by 30, so the right and bottom edges are both at 50.
  const auto* upper =
      map.engine->Add2DAnnotation(map.view, 2, graphic, 10, 20, 40, 30, 0.7f, 0, 1, 1);
  // Added later but in a lower layer, this one lies underneath: the layer decides and not the
  // order of the calls. Its full 100 * 100 pixels show once the upper one is hidden.
  map.engine->Add2DAnnotation(map.view, 1, map.graphic(green), 0, 0, 100, 100);
  const Extent picture(map.settle(), blue);
  EXPECT_EQ(std::tie(picture.left, picture.top, picture.right, picture.bottom),
            std::tuple(10, 20, 50, 50));

  map.engine->HideAnnotation(upper);
  EXPECT_EQ(map.settle().count(green), 100 * 100);
}

TEST_F(DrawnMarks, TheHigherLayerCoversOnTheFlatMapAndTheNearerOnTheTiltedOne) {
  // The two are 20 metres, about 10 pixels, apart and overlap in the middle of the view. Blue has
  // the higher layer, but red stands further south and so nearer to an eye that looks north.
  annotate(eAnnotationType_Sprite, {0, -10}, red, "", 1);
  annotate(eAnnotationType_Sprite, {0, 10}, blue, "", 2);
  EXPECT_THAT(map.settle().at(128, 128), looksLike(blue));
  tilt();
  EXPECT_THAT(map.settle().at(128, 128), looksLike(red));
}

TEST_F(DrawnMarks, AScreenAnnotationKeepsItsPixels) {
  annotate(eAnnotationType_Screen, {-60, 150}, blue, "A1");
  tilt();
  const Picture picture = map.settle();
  const Extent icon(picture, blue);
  // The size is exact even in the tilted view, where things that lie on the map shrink with the
  // distance. The icon is centred on its spot, so half of 40 is added to its top.
  EXPECT_EQ(std::pair(icon.width(), icon.height()), std::pair(40, 40));
  EXPECT_NEAR(icon.top + 20, map.pixelOf({-60, 150}).y, 1);
  EXPECT_TRUE(icon.surrounds(Extent(picture, green)));
  EXPECT_TRUE(Extent(picture, green).surrounds(Extent(picture, red)));
}

TEST_F(DrawnMarks, ModelsStandWhereTheyArePut) {
  const auto [bytes, size] = boxModel(40, 40, blue);
  const Spot box{-150, 100};
  map.engine->AddModelAnnotation(map.view, 1, map.engine->AddModel(bytes, size), box.latitude(),
                                 box.longitude(), 0, nullptr);

  using namespace Qz::openGLMap;
  const auto shapes = std::make_shared<Model>();
  const auto add = [&](eShapeType type, const Line& line, const ShapeAttributes& attributes) {
    Shape<LatLonAlt> shape{.type = type, .attributes = attributes};
    for (const Spot spot : line) shape.points.push_back({spot.latitude(), spot.longitude(), 0});
    shapes->Add(shape);
  };
  const QzMapColor tint(255, 0, 0, 255);
  // The triangle covers the half of the square below its diagonal: (150, 50) is inside, (50, 150)
  // is not.
  add(eShapeType_Polygon, {{0, 0}, {200, 0}, {200, 200}}, {.color = QzMapColor(0, 255, 0, 255)});
  add(eShapeType_Polyline, {{0, -100}, {200, -100}}, {.color = tint, .useColor = true, .width = 5});
  // Two opposite corners are enough for the quad. It has a red colour as well but no useColor, and
  // its picture appears in plain yellow.
  add(eShapeType_TexturedQuad, {{-200, -200}, {-100, -100}},
      {.color = tint, .textureName = "yellow.png"});
  const auto model = map.engine->AddModel(shapes);
  const auto* instance = map.engine->AddModelInstance(map.view, model);

  map.settle();
  EXPECT_THAT(map.colorAt(box), looksLike(blue));
  EXPECT_THAT(map.colorAt({150, 50}), looksLike(green));
  EXPECT_THAT(map.colorAt({50, 150}), looksLike(ground));
  EXPECT_THAT(map.colorAt({100, -100}), looksLike(red));
  EXPECT_THAT(map.colorAt({-150, -150}), looksLike(yellow));

  EXPECT_TRUE(map.engine->SetModelAlphaValue(model, 128));
  map.settle();
  // An alpha of 128 / 255 mixes about half green with half ground: red is 235 * 0.498 = 117, green
  // 255 * 0.502 + 230 * 0.498 = 243 and blue 220 * 0.498 = 110.
  EXPECT_THAT(map.colorAt({150, 50}), looksLike({117, 243, 110}));
  EXPECT_TRUE(map.engine->RemoveModelInstance(map.view, instance));
  map.settle();
  EXPECT_THAT(map.colorAt({150, 50}), looksLike(ground));
}

TEST_F(DrawnMarks, TheVehicleStandsOnItsAccuracy) {
  map.engine->SetInteractionMode(map.view, eInteractionMode_PanAndZoom);
  // The accuracy is 100 metres, so the disc has to colour the spot at 90 and leave the one at 110
  // alone. The animation's ring is a separate circle at 200.
  map.placeVehicle({0, 0}, 0, 100);
  map.engine->SetGPSAccuracyAnimation(true, 200);
  annotate(eAnnotationType_Sprite, {}, red, "", eAnnotationLayer_Vehicle);
  // The annotation in the vehicle's layer stands for the car here, and it stays hidden together
  // with the disc and the ring until the car is shown.
  EXPECT_EQ(map.settle().count(ground), 256 * 256);

  map.show(eParameterBool_ShowCar);
  map.settle();
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(red));
  EXPECT_THAT(map.colorAt({90, 0}), Not(looksLike(ground)));
  EXPECT_THAT(map.colorAt({110, 0}), looksLike(ground));
  // The last spot is on the diagonal: the root of 141² + 141² is about 199.
  for (const Spot spot : {Spot{200, 0}, {0, -200}, {-141, 141}}) {
    EXPECT_THAT(map.colorAt(spot), looksLike(blue));
  }
}

TEST_F(DrawnMarks, RangeRingsShadeWhatIsOutOfReach) {
  map.placeVehicle({0, 0});
  map.engine->SetVehicleRangeRadius(100, 200);
  map.show(eParameterBool_ShowRangeRings);
  const Picture picture = map.settle();
  // These are directions of length 1, such as (-0.6, 0.8), so that multiplying by the metres gives
  // the distance from the vehicle. Within 100 metres the map stays as it is, the border at 100 is
  // red, the ring up to 200 is green and beyond that the shade is blue.
  for (const Spot way : {Spot{1, 0}, {-0.6, 0.8}, {0, -1}, {-0.8, -0.6}}) {
    for (const auto& [meters, color] :
         {std::pair(60, ground), {100, red}, {150, green}, {250, blue}}) {
      EXPECT_THAT(map.colorAt({way.east * meters, way.north * meters}), looksLike(color)) << meters;
    }
  }
  // The mean is compared exactly, so the outer shade has to fill these top rows without a gap up
  // to the edge of the picture.
  EXPECT_EQ(picture.mean(0, 0, 256, 15), blue);
}

TEST_F(DrawnMarks, ALineLeadsToTheDestinationAndCrumbsBackToTheStart) {
  const Spot destination{200, 200};
  map.engine->SetDouble(map.view, eParameterDouble_AdiLatitude, destination.latitude());
  map.engine->SetDouble(map.view, eParameterDouble_AdiLongitude, destination.longitude());
  map.show(eParameterBool_ShowAdi);
  map.show(eParameterBool_RecordBreadcrumbs);
  // Without this, the drawn vehicle could lag behind the places it is given.
  map.show(eParameterBool_DisableVehicleSmoothing);
  for (int east = -280; east <= 0; east += 10) {
    map.placeVehicle({double(east), 0}, 90);
    // A frame after each step lets the crumbs be recorded along the way; otherwise only the last
    // place would be seen.
    map.frame();
  }
  const Picture picture = map.settle();
  EXPECT_THAT(map.colorAt({100, 100}), looksLike(red));
  EXPECT_THAT(map.colorAt({230, 230}), looksLike(ground));
  // The crumbs are small and have gaps, so the mean of a narrow strip along the way is compared,
  // not single pixels. The strip further south must remain plain ground.
  EXPECT_THAT(picture.mean(10, 126, 100, 4), Not(looksLike(ground, 5)));
  EXPECT_EQ(picture.mean(0, 140, 256, 100), ground);
}

TEST_F(DrawnMarks, TheScaleBarIsAsLongAsItSays) {
  map.show(eParameterBool_ShowMapScale);
  map.show(eParameterBool_EnglishUnits, false);
  map.settle();
  const int pixelsOf200m = map.pixelOf({200, 0}).x - 128;
  const auto barStart = [&] {
    const Picture picture = map.settle();
    EXPECT_GT(picture.count(green, 70), 50);
    EXPECT_LT(Extent(picture, red).top, 232);
    return Extent(picture, red).left;
  };
  // The bar ends 10 pixels from the right edge, at 246, and reaches left by its length. In metres
  // it is 200 long, about 98 pixels and so within bar_width_maximum.
  EXPECT_NEAR(barStart(), 246 - pixelsOf200m, 3);
  map.show(eParameterBool_EnglishUnits);
  EXPECT_NEAR(barStart(), 246 - pixelsOf200m * 152.4 / 200, 3);  // 500 ft

  LogLines log;
  // "top" is no horizontal alignment. The bar then falls back to the centre, with half its length
  // on either side of column 128, and the message is logged once, not for each frame.
  const std::string json =
      R"({"scalebar": {"horizontal_alignment": "top", "vertical_alignment": "top"}})";
  map.engine->AddConfig(map.conf, std::vector(json.begin(), json.end()));
  map.show(eParameterBool_EnglishUnits, false);
  const Extent bar(map.settle(), red);
  EXPECT_NEAR(bar.left, 128 - pixelsOf200m / 2, 3);
  EXPECT_LT(bar.bottom, 42);
  EXPECT_EQ(log.count("GetHorizontalAlignment(\"top\"): expected one of left, center, right"), 1);
}

TEST_F(DrawnMarks, DebugTextStartsAtTheLowerLeft) {
  map.show(eParameterBool_ShowDebugInfo);
  map.frame(20);
  // The debug text has its own dark colour, so it is measured without the help of the style sheet.
  const Extent text(map.picture(), {0x00, 0x11, 0x22});
  EXPECT_NEAR(text.left, 17, 2);
  EXPECT_NEAR(text.bottom, 256 - 21 + 7, 2);

  map.show(eParameterBool_ShowDebugInfo, false);
  EXPECT_EQ(map.settle().count(ground), 256 * 256);
}

// At whatever hour the test runs.
TEST_F(DrawnMarks, TheSkyEndsAtTheHorizon) {
  tilt();
  map.engine->SetDouble(map.view, eParameterDouble_Declination3D, -1);
  map.show(eParameterBool_ShowSky);
  map.frame(3);
  EXPECT_THAT(map.picture().at(128, 200), looksLike(ground));
  // The sky may be bright or dark, depending on the hour, so it is only required to differ from
  // the ground below.
  EXPECT_NE(map.picture().mean(0, 0, 256, 40), map.picture().mean(0, 200, 256, 40));
}

// The horizon of a place on the equator, with sun and moon about 5 degrees wide.
Picture skyAt(Drawing& drawing, int month, int day, int hour, int minute, double heading) {
  const auto proxies = std::make_shared<Proxies>();
  const auto loader =
      std::make_shared<QzMapTextureLoader>(drawing.device, proxies, QzMapConf::DefaultEngine());
  const QzMapDrawTools tools{
      drawing.device, std::make_shared<QzMapShaderPack>(drawing.device, proxies->resources), loader,
      nullptr, QzMapConf::DefaultEngine()->GetParam<bool>("enable_cull_face")};
  const QzMapSkyDomeRenderer renderer{
      tools, loader->AsyncLoad("moon.png", Qz::Graphics::eColorFormat_RGBA, true,
                               Qz::Graphics::eSamplerAddressMode_Clamp)};
  // The moon's picture is loaded asynchronously and needs this call before anything is drawn with
  // it.
  loader->Pump();

  std::tm time{};
  // The years of std::tm count from 1900 and its months from 0, hence month - 1.
  std::tie(time.tm_year, time.tm_mon, time.tm_mday, time.tm_hour, time.tm_min) =
      std::tuple(124, month - 1, day, hour, minute);
  QzMapEphemeris ephemeris(drawing.device, 10, 4000);
  // At latitude and longitude 0, the hour given is close to the local solar time. This has to come
  // before the dome's update, which takes the sun's place from here.
  ephemeris.Update(&time, 0, 0);
  QzMapPreethamSkyDome dome(drawing.device, QzMapColor(0, 255, 0, 255), 10, 36);
  dome.Update(QzMapColor(0, 255, 0, 255), ephemeris.SunAzimuth(), ephemeris.SunElevation(), 2,
              0.95);

  // With 60 degrees over 256 pixels and a look 1 degree downwards, the horizon is about 4 rows
  // above the middle, near row 124.
  QzMapCameraAttributes eye = TestView().Camera().GetAttributes();
  eye.width = eye.height = 256;
  eye.heading = heading;
  eye.declination = -1;
  eye.fov = 60;
  drawing.device->Begin();
  tools.SetViewport(0, 0, 256, 256);
  tools.SetBaseline();
  // The same drawing serves several skies, so the previous one has to be cleared. Cleared pixels
  // are black.
  drawing.device->ClearFramebuffer(0, 0, 0, 0, true);
  renderer.Render(QzMapCamera(eye, -89, -45), dome, ephemeris);
  return drawing.picture();
}

TEST(DrawnSky, IsBlueAtNoonAndGlowsAtSunset) {
  Drawing drawing(256, 256);
  // At the equator the sun is almost overhead at noon around the equinox, so it is out of this
  // view and the sky in it is plain blue. The lower part shows the green given to the dome.
  const Picture noon = skyAt(drawing, 3, 20, 12, 0, 0);
  EXPECT_GT(noon.at(128, 5).blue, noon.at(128, 5).red + 50);
  EXPECT_THAT(noon.at(128, 200), looksLike(green));

  const Picture west = skyAt(drawing, 3, 20, 17, 50, 270);
  // The second probe is 20 pixels, about 5 degrees, to the side and thus outside a disc that
  // reaches 2.5 degrees from its centre. The sky there is reddish, while the disc itself is whiter
  // and so has more blue.
  const Rgba sun = west.at(128, 99), beside = west.at(108, 99);
  EXPECT_GT(beside.red, beside.blue + 100);
  EXPECT_GT(sun.blue, beside.blue + 5);
}

// A waning half moon rises at midnight, lit from below by the sun that follows it.
TEST(DrawnSky, ShowsStarsAndTheMoonAtNight) {
  Drawing drawing(256, 256);
  const Picture west = skyAt(drawing, 1, 4, 1, 0, 270);
  // At least 110 rows' worth of pixels are entirely black. The next check wants more than 10
  // pixels that are neither nearly black nor the green of the ground, which are the stars.
  EXPECT_GT(west.count(black), 256 * 110);
  EXPECT_LT(west.count(black, 20) + west.count(green), 256 * 256 - 10);

  const Picture east = skyAt(drawing, 1, 4, 1, 0, 90);
  EXPECT_THAT(east.at(151, 36), looksLike(white, 40));
  EXPECT_THAT(east.at(151, 20), looksLike(black, 70));
}

}  // namespace
