/*
 * Turns shapes given in degrees into vertex buffers and checks their size, place and texture, then
 * does the same through the baker. shapeOf and modelOf prepare the input, and ModelVBOGeometry
 * computes vertices and segments for one zoom. The baker adds state over time: Build makes the
 * geometry for a level, and Deliver hands it out one model at a time as a weak reference. Expected
 * coordinates count from the first point of the model's first shape.
 */
#include <thread>

#include "../builders/BuildersFixture.h"
#include "renderer/models/ModelVBOBaker.h"

namespace {

using namespace Qz::Graphics;
using namespace Qz::math;
using namespace Qz::openGLMap;

// From points in global units around the middle of the world.
Shape<LatLonAlt> shapeOf(eShapeType type, const std::vector<Point2d>& points,
                         ShapeAttributes attributes = {.width = 1}) {
  Shape<LatLonAlt> shape{type, {}, std::move(attributes)};
  // The middle of the world is latitude and longitude 0, so small offsets keep their size almost
  // exactly through the conversion to degrees and back.
  const double middle = MaxGlobalCoordinate() / 2.0;
  for (const Point2d& point : points)
    shape.points.push_back({globalToLat(middle + point.y()), globalToLon(middle + point.x()), 0});
  return shape;
}

ModelPtr modelOf(const Shape<LatLonAlt>& shape) {
  const auto model = std::make_shared<Model>();
  EXPECT_TRUE(model->Add(shape));
  return model;
}

const auto line = shapeOf(eShapeType_Polyline, {{50, 50}, {150, 50}});
const auto triangle = shapeOf(eShapeType_Polygon, {{50, 50}, {60, 50}, {50, 70}});

TEST(ShapeModel, TakesOnlyPlacesOfOneKind) {
  Model model;
  EXPECT_FALSE(model.Add(Shape<LatLonAlt>{eShapeType_Polyline, {{NAN, 0, 0}}}));
  EXPECT_FALSE(model.Add(Shape<XYZMetered>()));
  // A fresh model takes this line, as modelOf relies on, so an Add that was refused can still
  // settle what the model accepts afterwards.
  EXPECT_FALSE(model.Add(line));
  EXPECT_TRUE(model.GetShapes().empty());
}

TEST(ShapeModel, LinesWidenWithTheZoomAndAreasDoNot) {
  const ModelPtr model = modelOf(triangle);
  model->Add(line);
  model->Add(shapeOf(eShapeType_TexturedQuad, {{0, 0}, {1, 0}, {1, 1}}));
  // The zoom is rounded to a level, and the line reaches 2 to that power on either side: 2.4 gives
  // level 2 and 4 units, 2.5 gives level 3 and 8. An absurd zoom must give width 0, not infinite
  // vertices.
  for (const auto& [zoom, width] : {std::pair(2.4f, 4.f), {2.5f, 8.f}, {1e30f, 0.f}}) {
    const ModelVBOGeometry geometry(*model, zoom);
    // The quad with three corners makes no segment; pictures are made from two opposite corners or
    // from four.
    ASSERT_EQ(geometry.m_segments.size(), 2u);
    const auto &area = geometry.m_segments[0], &strip = geometry.m_segments[1];
    EXPECT_EQ(std::pair(area.vertexType, area.topology),
              std::pair(2, ePrimitiveTopology_Triangles));
    // The legs of the triangle are 10 and 20, so its area is 100 at each zoom.
    EXPECT_NEAR(areaOf(geometry.m_3dVertices, {area.first, area.count}), 100, 0.01);
    EXPECT_EQ(strip.attributes.textureName, "RoadTexture.png");
    // The line is 100 long and extends past both ends by half its breadth.
    EXPECT_THAT(boundsOf(geometry.m_3dTexturedVertices, {strip.first, strip.count}),
                spans(-width, -width, 100 + width, width));
  }
}

TEST(ShapeModel, APictureLiesNorthUpWhicheverCornersAreGiven) {
  const std::vector<Point2d> cases[] = {
      {{0, 0}, {10, 20}}, {{10, 0}, {0, 20}}, {{0, 0}, {10, 0}, {10, 20}, {0, 20}}};
  for (const auto& corners : cases) {
    const ModelVBOGeometry geometry(*modelOf(shapeOf(eShapeType_TexturedQuad, corners)), 0);
    EXPECT_NEAR(areaOf(geometry.m_3dTexturedVertices, {0, 6}), 200, 0.01);
    for (const VertexTP3& vertex : geometry.m_3dTexturedVertices) {
      // Coordinates count from the first corner, which lies at x = 10 in the second case, so its x
      // is added back. The first corner's y is 0 in all cases and needs no such step.
      EXPECT_EQ(vertex.tex_coord[0], vertex.coord[0] + corners[0].x() > 5 ? 32767 : 0);
      EXPECT_EQ(vertex.tex_coord[1], vertex.coord[1] > 10 ? 32767 : 0);
    }
  }
}

TEST(ShapeModel, APatternRepeatsAlongTheWholeLine) {
  // One copy is 40 long.
  ShapeAttributes pattern{.textureType = "pattern_texture",
                          .width = 5,
                          .textureName = "dots.png",
                          .textureWidth = 64,
                          .textureHeight = 32,
                          .textureStretchFactor = 2};
  const std::vector<Point2d> points{{0, 0}, {30, 0}, {100, 0}};
  const auto vertices = ModelVBOGeometry(*modelOf(shapeOf(eShapeType_Polyline, points, pattern)), 0)
                            .m_3dTexturedVertices;
  // The band is 10 broad, 5 to each side, and 100 long. An area of 1000 means that a patterned
  // line has no extra length at its ends and that its pieces do not overlap. The copy's length of
  // 40 is 10 * 64 / 32 * 2.
  EXPECT_NEAR(areaOf(vertices, {0, uint32_t(vertices.size())}), 1000, 0.1);
  for (uint32_t first = 0; first < vertices.size(); first += 6) {
    // Six vertices make one piece, which must not cross from one copy into the next, as a
    // coordinate of 32767 already means the end of the picture. Adding 1 keeps a piece that starts
    // at 39.999 in copy 1.
    const float copy = std::floor((boundsOf(vertices, {first, 6})[0] + 1) / 40);
    for (const VertexTP3& vertex : std::span(vertices).subspan(first, 6))
      EXPECT_NEAR(vertex.tex_coord[0] / 32767.0, vertex.coord[0] / 40 - copy, 0.001);
  }

  // A copy would now be 2e-19 long and the line would need 5e20 of them, so the number of pieces
  // must be bounded.
  pattern.textureStretchFactor = 1e-20;
  const ModelVBOGeometry fine(*modelOf(shapeOf(eShapeType_Polyline, points, pattern)), 0);
  EXPECT_LT(fine.m_3dTexturedVertices.size(), 100000u);
}

struct ModelBaker : BuildersFixture {
  // The addresses of three chars serve as distinct ids and are not read through.
  QzMapCanvasModelId id(int number) { return reinterpret_cast<QzMapCanvasModelId>(&ids[number]); }

  ModelVBOBaker baker{device, loader};
  char ids[3] = {};
};

TEST_F(ModelBaker, DeliversOneModelAFrameAndLinesAnewAtEachLevel) {
  const ModelPtr road = modelOf(line);
  baker.Build(10.4f);
  baker.AddModel(road, id(0));
  baker.AddModel(modelOf(triangle), id(1));
  baker.AddModel(modelOf(triangle), id(2));
  EXPECT_TRUE(baker.RemoveModel(id(2)));
  EXPECT_FALSE(baker.RemoveModel(id(2)));
  // The road has been added but not built yet, so there is nothing whose alpha could be set.
  EXPECT_FALSE(baker.SetModelAlphaValue(road, 9));
  baker.Build(10.4f);
  const auto first = baker.Deliver(), second = baker.Deliver();
  EXPECT_TRUE(!first.expired() && !second.expired() && baker.Deliver().expired());

  // The alpha may be set before, during or after this build and must succeed in each case. The
  // join makes sure that 8 is set on the finished rebuild, before it is delivered.
  std::thread builder([&] { baker.Build(10.6f); });
  EXPECT_TRUE(baker.SetModelAlphaValue(road, 7));
  builder.join();
  EXPECT_TRUE(baker.SetModelAlphaValue(road, 8));
  const auto wider = baker.Deliver();
  // Only the road is replaced at level 11, so exactly one of the earlier deliveries dies. Which
  // one came first is left open.
  EXPECT_NE(first.expired(), second.expired());
  const ModelVBODeliverable::Segment strip = wider.lock()->GetSegments().at(0);
  EXPECT_EQ(boundsOf(*wider.lock()->VBO<VertexTP3>()->GetVertices(), {0, strip.count})[3], 2048);
  EXPECT_EQ(std::pair(strip.attributes.color.alpha, strip.attributes.useColor),
            std::pair(uint8_t(8), true));
  loader->Pump();
  EXPECT_TRUE(strip.texture->IsLoaded());
  // 11.4 is still level 11, so nothing is built anew.
  baker.Build(11.4f);
  EXPECT_TRUE(baker.Deliver().expired());

  baker.RemoveModel(id(0));
  // Level 3 is new, but the one remaining model is an area, which does not depend on the level.
  baker.Build(3);
  EXPECT_TRUE(baker.Deliver().expired());
  EXPECT_TRUE(wider.expired());
}

TEST_F(ModelBaker, PixelsGoBeforeAName) {
  const ShapeAttributes both{.textureName = "poi.png",
                             .imageData = QzMapBytes(new uint8_t[8]()),
                             .imageWidth = 2,
                             .imageHeight = 1};
  const ModelVBOGeometry geometry(
      *modelOf(shapeOf(eShapeType_TexturedQuad, {{0, 0}, {9, 9}}, both)), 0);
  const ModelVBODeliverable delivered(device, geometry, loader);
  loader->Pump();
  // The eight bytes are two pixels of four bytes each, so a width of 2 shows that they were used
  // and not the named file.
  EXPECT_EQ(delivered.GetSegments().at(0).texture->GetImageWidth(), 2u);
}

}  // namespace
