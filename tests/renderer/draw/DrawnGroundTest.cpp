/*
 * Draws small made-up maps through the engine and checks single pixels, or counts of one colour,
 * in the finished picture. A typical test fills map.data, lets the map settle and probes; spots
 * are metres east and north, pixels count from the upper left. Tile data that changes after
 * loading needs a reset event, unless the old tiles are meant to stay. The fixture passes the
 * style sheet and optional engine settings to the map, and the fog test reuses it with other
 * settings. The mesh test needs no map at all.
 */
#include <cmath>

#include "renderer/camera/QzMapTileId.h"
#include "renderer/draw/Colours.h"
#include "renderer/draw/QzMapTileMesh.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "support/DrawnMap.h"
#include "support/RendererProxies.h"

// What the tiles hold, seen from above: the view is 256 pixels and about 520 metres a side.
namespace {

using namespace support;
using testing::Not;

// A half-width of 1 is 2.3 pixels.
constexpr const char* styles = R"({
  "view": {"default_zoom": 2},
  "edge": {
    "wide": {"outlined": true, "color1": "#ff0000ff", "width1": 4.3, "color2": "#0000ffff",
             "width2": 8.6, "traffic_width": 2, "traffic_shift": 13},
    "dashes": {"dashed": true, "color1": "#ff0000ff", "width1": 2, "color2": "#00ff00ff",
               "width2": 2},
    "pattern": {"textured": true, "color1": "#ffffffff", "width1": 8, "texture1": "yellow.png"},
    "late": {"draw_group1": "traffic", "color1": "#ff0000ff", "width1": 8}},
  "route": {"red": {"color1": "#ff0000ff", "width1": 2, "width2": 4},
            "green": {"color1": "#00ff00ff"}},
  "traffic": {"CONGESTED": {"color1": "#00ff00ff"}}})";

// The corners run counterclockwise from the south-west and the first is not repeated, so
// square(200) is a ring 400 metres wide. It serves as an area's outer ring and also as four spots
// to probe.
Line square(double half) { return {{-half, -half}, {half, -half}, {half, half}, {-half, half}}; }

struct DrawnGround : testing::Test {
  explicit DrawnGround(const char* engineJson = "{}")
      : map({.viewJson = styles, .engineJson = engineJson}) {}

  DrawnMap map;
};

TEST_F(DrawnGround, RoadsHaveRoundEndsAndOutlinesUnderAllFills) {
  map.data->roads = {{"wide", {{-200, 0}, {200, 0}}}, {"wide", {{0, -900}, {0, 900}}}};
  const Picture picture = map.settle();
  const int end = map.pixelOf({200, 0}).x;
  // Half-widths of 4.3 and 8.6 are about 10 and 20 pixels, so 15 rows off the middle is outline
  // and 24 rows off is ground. At the crossing the same 15 pixels are red, because the other
  // road's fill covers this outline. A point 17 right of the end and 17 up is 24 pixels away:
  // ground with a round end, but blue with a square one.
  const struct {
    int x, y;
    Rgba color;
  } probes[] = {{180, 128, red},       {180, 113, blue},       {180, 104, ground},
                {128, 113, red},       {113, 128, red},        {end + 5, 128, red},
                {end + 15, 128, blue}, {end + 17, 111, ground}};
  for (const auto& [x, y, color] : probes) {
    EXPECT_THAT(picture.at(x, y), looksLike(color)) << x << ", " << y;
  }
  for (int y = 0; y < 256; ++y) ASSERT_THAT(picture.at(128, y), looksLike(red)) << "seam at " << y;
}

TEST_F(DrawnGround, RoadsKeepTheirWidthBetweenZoomLevels) {
  map.data->roads = {{"wide", {{0, -3000}, {0, 3000}}}};
  const int atFirst = map.settle().count(red);
  // The road is about 20 pixels wide over 256 rows, so the tolerance of 2 * 256 allows two pixels
  // of width. A zoom such as 2.95 shows a width that drifts within a level and jumps back at the
  // next.
  for (const float zoom : {0.f, 1.5f, 2.95f, 4.f}) {
    map.lookAt({}, zoom);
    EXPECT_NEAR(map.settle().count(red), atFirst, 2 * 256) << zoom;
  }
}

TEST_F(DrawnGround, LinesAreDashedOrPatternedUpToTheTrafficGroup) {
  map.data->resources->files["textures/yellow.png"] = imageFile(yellow);
  map.data->roads = {{"dashes", {{-250, 100}, {250, 100}}},
                     {"pattern", {{-250, 0}, {250, 0}}},
                     {"late", {{-250, -100}, {250, -100}}}};
  const Picture picture = map.settle();
  EXPECT_GT(picture.count(red), 500);
  EXPECT_GT(picture.count(green), 100);
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(yellow));
  // The style puts this line into the traffic group, where the drawing of ordinary lines has
  // stopped, so the ground stays bare although the line has a colour and a width.
  EXPECT_THAT(map.colorAt({0, -100}), looksLike(ground));
}

TEST_F(DrawnGround, AMissingTextureIsAskedForAgainNowAndThen) {
  Resources& files = *map.data->resources;
  map.data->roads = {{"pattern", {{-250, 0}, {250, 0}}}};
  // Two requests in 80 frames are the first one and a single retry after a pause, not one per
  // frame. Until the picture is there the line is left out, not drawn in its plain white color1.
  map.frame(80);
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(ground));
  EXPECT_EQ(std::ranges::count(files.asked, "textures/yellow.png"), 2);

  files.files["textures/yellow.png"] = imageFile(yellow);
  // There is no reset here: a later retry has to find the picture by itself within these frames.
  map.frame(55);
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(yellow));
}

TEST_F(DrawnGround, AreasKeepTheirHolesAndLieUnderRoads) {
  // The hole is wound clockwise, against the outer ring. The centre falls into it, while (-150,
  // -150) lies between the two rings.
  map.data->areas = {{"water", {square(200), {{-50, -50}, {-50, 50}, {50, 50}, {50, -50}}}}};
  map.data->roads = {{"wide", {{-100, 150}, {100, 150}}}};
  map.settle();
  EXPECT_THAT(map.colorAt({-150, -150}), looksLike(water));
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(ground));
  EXPECT_THAT(map.colorAt({0, 150}), looksLike(red));
  EXPECT_THAT(map.colorAt({250, 0}), looksLike(ground));

  map.show(eParameterBool_ShowRegions, false);
  EXPECT_EQ(map.settle().count(water), 0);
}

TEST_F(DrawnGround, OneWayArrowsLieOnTheirRoad) {
  map.data->roads = {{"wide", {{-200, 50}, {200, 50}}}};
  const Picture plain = map.settle();
  map.data->oneWayArrows = {{{20, 50}, {60, 50}}};
  map.engine->Notify(eEvent_Reset);
  const Picture picture = map.settle();
  // The outline is blue too, so only the surplus over the plain road counts as arrow. An unchanged
  // number of ground pixels means that the arrow does not reach beyond the road.
  EXPECT_GT(picture.count(blue, 40) - plain.count(blue, 40), 5);
  EXPECT_EQ(picture.count(ground), plain.count(ground));
}

TEST_F(DrawnGround, TrafficLiesOnTheRightOfItsRoad) {
  // Both pieces run north, so right is east. A traffic_shift of 13 is about 30 pixels, which puts
  // the line at column 158, clear of the outline that ends near 148; 98 is the mirrored column.
  // Row 170 crosses the jammed southern piece, row 80 the northern one, whose level has no traffic
  // style and draws nothing.
  map.data->roads = {{"wide", {{0, -200}, {0, 0}}, "jam"}, {"wide", {{0, 0}, {0, 200}}, "unknown"}};
  map.data->traffic = {{"jam", "CONGESTED"}, {"unknown", "UNKNOWN_LEVEL"}};
  const Picture picture = map.settle();
  EXPECT_THAT(picture.at(158, 170), looksLike(green));
  EXPECT_THAT(picture.at(98, 170), looksLike(ground));
  EXPECT_THAT(picture.at(158, 80), looksLike(ground));
}

TEST_F(DrawnGround, TheLastRouteLiesOnTopUntilItIsHidden) {
  map.data->routes = {{"a", "red", {{{-200, 0}, {200, 0}}}},
                      {"b", "green", {{{0, -200}, {0, 200}}}}};
  map.settle();
  // Later names lie over earlier ones, so red wins at the crossing. Row 121 below is 7 pixels off
  // the red line's middle, between its half-widths of about 5 and 9, and shows a border colour
  // that this style sheet does not set.
  map.engine->ReorderRoutes(map.view, std::vector<std::string>{"b", "a"});
  const Picture picture = map.settle();
  EXPECT_THAT(picture.at(128, 128), looksLike(red));
  EXPECT_THAT(picture.at(128, 80), looksLike(green));
  EXPECT_THAT(picture.at(180, 121), looksLike({0x22, 0x33, 0xaa}, 30));

  map.engine->DisableRoute(map.view, "a");
  EXPECT_EQ(map.settle().count(red), 0);
  EXPECT_THAT(map.colorAt({0, 0}), looksLike(green));
}

TEST_F(DrawnGround, ATurnArrowGoesAroundItsCorner) {
  constexpr Rgba inner{0xff, 0x90, 0x00};
  map.data->routes = {{"a", "default", {{{0, -250}, {0, 0}}, {{0, 0}, {250, 0}}}}};
  EXPECT_EQ(map.settle().count(inner), 0);
  // Arrow 1 belongs to the start of the second leg, the corner at the origin. It covers the road
  // shortly before and after that corner, but not the spot 200 metres back.
  map.engine->EnableTurnArrow(map.view, 1);
  const Picture picture = map.settle();
  EXPECT_THAT(map.colorAt({0, -20}), looksLike(inner));
  EXPECT_THAT(map.colorAt({20, 0}), looksLike(inner));
  EXPECT_THAT(map.colorAt({0, -200}), Not(looksLike(inner)));

  // Counts the arrow's pixels in one column, which is its thickness where it runs east. Column 138
  // cuts the shaft 10 pixels after the corner; the maximum from 145 on belongs to the head.
  const auto heightAt = [&](int x) {
    int height = 0;
    for (int y = 100; y < 156; ++y) height += picture.at(x, y).isNear(inner, 30);
    return height;
  };
  int head = 0;
  for (int x = 145; x < 220; ++x) head = std::max(head, heightAt(x));
  EXPECT_GT(head, heightAt(138) + 2);
}

TEST_F(DrawnGround, ATurnArrowThatRunsIntoTheNextHasNoHead) {
  map.data->routes = {
      {"a", "default", {{{0, -250}, {0, 0}}, {{0, 0}, {60, 0}}, {{60, 0}, {60, -250}}}}};
  const auto pictureWith = [&](std::initializer_list<int> arrows) {
    // Starting from no arrows makes each picture depend on its own list alone.
    map.engine->DisableAllTurnArrows(map.view);
    for (const int arrow : arrows) map.engine->EnableTurnArrow(map.view, arrow);
    return map.settle();
  };
  const Picture none = pictureWith({}), first = pictureWith({1}), both = pictureWith({1, 2});
  int ofFirstAlone = 0;
  // The corners are 60 metres, about 30 pixels, apart. A pixel counts when the first arrow alone
  // changes it but both together leave it as it was without arrows, which is the part of the first
  // head that goes once its shaft runs into the second arrow.
  for (size_t i = 0; i < none.pixels.size(); ++i) {
    ofFirstAlone += first.pixels[i] != none.pixels[i] && both.pixels[i] == none.pixels[i];
  }
  EXPECT_GT(ofFirstAlone, 20);
}

TEST_F(DrawnGround, ACoarseTileShowsOnlyWhereNoFinerOneStands) {
  const auto middle = QzMapTileId::pointToTileID(Qz::math::latLonToGlobal(10, 20, 0), 2, 256);
  // This spot is halfway up the tile's western edge, so the tile fills the right half of the
  // picture and its neighbour the left.
  const Spot border = Spot::of(Qz::math::globalToLat(middle.GetBounds().center),
                               Qz::math::globalToLon(middle.GlobalX()));
  const auto fill = [&](const char* area, const char* road) {
    map.data->areas = {{area, {square(5000)}}};
    map.data->roads = {{road, {{-5000, border.north}, {5000, border.north}}}};
  };
  fill("water", "wide");
  map.lookAt(border, 4);
  map.settle();

  fill("park", "street");
  // No reset comes between the two fills, because the coarse tiles loaded at zoom 4 have to keep
  // their water. The finer tiles bring the park, except for this one, which is lost.
  map.data->isLost = [&](const QzMapTileId& id) { return id == middle; };
  map.lookAt(border, 2);
  map.frame(20);
  const Picture picture = map.picture();
  constexpr Rgba park{0xa3, 0xcc, 0x99};
  for (int y = 0; y < 256; y += 5) {
    EXPECT_THAT(picture.at(200, y), Not(looksLike(park))) << y;
    if (std::abs(y - 128) < 30) continue;
    EXPECT_THAT(picture.at(60, y), looksLike(park)) << y;
    EXPECT_THAT(picture.at(200, y), looksLike(water)) << y;
  }
  EXPECT_THAT(picture.at(200, 128), looksLike(red));
  EXPECT_THAT(picture.at(60, 128), looksLike(white));
}

TEST_F(DrawnGround, NothingAtTheAntimeridianRunsAroundTheWorld) {
  const Spot east = Spot::of(10, 180), west = Spot::of(10, -180);
  // 180 and -180 degrees are the same meridian but a whole world apart in metres east, so offsets
  // start from whichever side a line is on.
  const auto from = [](Spot spot, double metres, double north = 0) {
    return Spot{spot.east + metres, spot.north + north};
  };
  map.data->roads = {{"wide", {from(east, -200), east}}, {"wide", {west, from(west, 200)}}};
  map.data->routes = {
      {"a",
       "green",
       {{from(east, -200, 100), from(east, 0, 100)}, {from(east, 0, 100), from(west, 200, 100)}}}};
  map.engine->EnableTurnArrow(map.view, 1);
  map.lookAt(east, 2);
  const Picture border = map.settle();
  for (const int x : {60, 196}) {
    EXPECT_THAT(border.at(x, 128), looksLike(red)) << x;
    EXPECT_GT(border.count(green), 500);
  }
  // This is half a world away at the same latitude: a line whose ends were joined the long way
  // round would pass through the view.
  map.lookAt(Spot::of(10, 0), 2);
  const Picture otherSide = map.settle();
  EXPECT_EQ(otherSide.count(red) + otherSide.count(green), 0);
}

// Gives each quarter around the origin its own colour, so that a mirrored or turned picture puts a
// wrong colour at one of the probed corners.
Rgba quadrants(Spot spot) {
  return spot.north > 0 ? (spot.east > 0 ? red : green) : (spot.east > 0 ? blue : yellow);
}

TEST_F(DrawnGround, PicturesCoverTheMapNorthUp) {
  map.data->areas = {{"water", {square(900)}}};
  map.engine->EnableRasterType(map.view, eRasterEnable_Aerial);
  EXPECT_GT(map.settle().count(water), 0) << "without any picture the map stays";
  map.data->imagery = quadrants;
  map.engine->Notify(eEvent_Reset);
  EXPECT_EQ(map.settle().count(ground, 20), 0);
  for (const Spot spot : square(150)) EXPECT_THAT(map.colorAt(spot), looksLike(quadrants(spot)));
}

TEST_F(DrawnGround, AHillHidesWhatLiesBehindIt) {
  map.data->imagery = [](Spot spot) { return std::abs(spot.north - 120) < 60 ? red : green; };
  // The ridge is 150 metres high at 120 metres north and level again 60 metres to either side, as
  // 150 - 2.5 * 60 = 0, which is just the strip coloured red. For an eye looking north, the ground
  // at 240 lies behind it.
  map.data->heights = [](Spot spot) {
    return std::max(0.0, 150 - 2.5 * std::abs(spot.north - 120));
  };
  map.data->roads = {{"wide", {{0, -900}, {0, 900}}}};
  map.engine->SetRenderingMode(map.view, eRenderingMode_3DNorthUp);
  map.engine->EnableRasterType(map.view, eRasterEnable_TerrainAerial);
  const Picture picture = map.settle();
  const auto isRed = [](Rgba color) { return color.red > 2 * color.green; };
  EXPECT_TRUE(isRed(map.colorAt({0, 240})));
  EXPECT_FALSE(isRed(map.colorAt({0, 0})));
  EXPECT_EQ(picture.count(blue, 60), 0);
  EXPECT_EQ(picture.count(ground, 8), 0);
}

TEST(TileMesh, IsOneStripWithASkirtThatSixteenBitsReach) {
  const QzMapTileMesh mesh(nullptr, 2);
  // A size of 2 gives 4 x 4 vertices: 2 x 2 on the tile and a rim of 12. The strip zigzags between
  // two rows, and repeated indices, as in 7, 3, 3, 8, 8, 4, make triangles without area that lead
  // to the next row.
  EXPECT_THAT(*mesh.GetIBO()->GetIndices(),
              testing::ElementsAre(4, 0, 5, 1, 6, 2, 7, 3, 3, 8, 8, 4, 9, 5, 10, 6, 11, 7, 7, 12,
                                   12, 8, 13, 9, 14, 10, 15, 11, 11));
  const auto isSkirt = [](const auto& vertex) { return vertex.coord[2] != 0; };
  EXPECT_EQ(std::ranges::count_if(*mesh.GetVertices(), isSkirt), 12);
  EXPECT_THAT(mesh.GetVertices()->at(6).coord, testing::ElementsAre(1, 0, 0));
  // With a rim, 256 a side would need 258 * 258 = 66564 vertices, more than a 16-bit index can
  // tell apart, so the grid is held to 256 * 256.
  EXPECT_EQ(QzMapTileMesh(nullptr, 256).GetVertices()->size(), 65536u);
}

TEST_F(DrawnGround, BuildingsAreSeenThroughAsAWholeInViewsOfAnySize) {
  map.data->buildings = {{{0, 0}, 80, 80, red}, {{0, 100}, 80, 80, blue}};
  map.show(eParameterBool_ShowLandmarks);
  map.engine->SetRenderingMode(map.view, eRenderingMode_3DNorthUp);
  map.engine->SetDouble(map.view, eParameterDouble_LandmarkAlpha, 1);
  const Picture opaque = map.settle();
  EXPECT_THAT(map.colorAt({0, 90}), looksLike(red));
  EXPECT_GT(opaque.count(blue), 100);

  // The mean of red and the ground: (255 + 235) / 2 = 245, 230 / 2 = 115, 220 / 2 = 110. As many
  // of these pixels as there were opaque red ones means that the blue building behind does not
  // shine through.
  constexpr Rgba halfRed{245, 115, 110};
  map.engine->SetDouble(map.view, eParameterDouble_LandmarkAlpha, 0.5);
  EXPECT_NEAR(map.settle().count(halfRed), opaque.count(red), 5);

  // The two views differ in size and mode, and the probes are in their middle columns: 100 / 2 =
  // 50 and 100 + 156 / 2 = 178.
  map.engine->ResizeView(map.view, 0, 0, 100, 256);
  const auto* second = map.engine->CreateView(map.conf, 100, 56, 156, 200, 160, 1);
  map.engine->SetRenderingMode(second, eRenderingMode_2DNorthUp);
  const Picture picture = map.settle();
  EXPECT_THAT(picture.at(50, 128), looksLike(halfRed));
  EXPECT_THAT(picture.at(178, 100), looksLike(halfRed));
}

TEST_F(DrawnGround, TheDebugGridComesWithGraphs) {
  map.show(eParameterBool_ShowDebugGrid);
  map.lookAt({}, 0.4f);
  map.frame(40, 0);
  // These 32 MiB are logged between two runs of frames, so the graph holds a time without them and
  // a time with them.
  QzMapStatistics::Instance()->LogTexture(32 << 20);
  map.frame(30, 0);
  const Picture picture = map.picture();
  EXPECT_GT(picture.count({176, 172, 229}, 6), 500);  // the frames of loaded tiles
  for (const int x : {42, 99, 156, 213}) EXPECT_THAT(picture.at(x, 203), looksLike(black));
  EXPECT_THAT(picture.at(70, 203), Not(looksLike(black)));
  // The megabytes of the textures, half of the graph's height since half of its time.
  EXPECT_THAT(picture.at(50, 220), looksLike({107, 142, 35}));
  EXPECT_THAT(picture.at(35, 220), looksLike(black));
}

struct DrawnGroundInFog : DrawnGround {
  DrawnGroundInFog() : DrawnGround(R"({"hardcodes": {"fog": true}})") {}
};

TEST_F(DrawnGroundInFog, FadesWithTheDistance) {
  map.data->areas = {{"water", {square(50000)}}};
  map.data->roads = {{"wide", {{0, -2000}, {0, 0}}}};
  map.engine->SetRenderingMode(map.view, eRenderingMode_3DNorthUp);
  map.engine->SetDouble(map.view, eParameterDouble_Declination3D, -8);
  const Picture picture = map.settle();
  EXPECT_THAT(picture.at(10, 250), looksLike(water));
  EXPECT_THAT(picture.at(128, 250), looksLike(red));
  int hazyRows = 0;
  for (int y = 0; y < 128; ++y) {
    // Column 10 keeps clear of the road. A row counts when it is neither plain water nor plain
    // ground but on its way between them; a hard edge at the horizon would give hardly any such
    // rows.
    hazyRows += !picture.at(10, y).isNear(water, 4) && !picture.at(10, y).isNear(ground, 2);
  }
  EXPECT_GT(hazyRows, 3);
}

}  // namespace
