/*
 * Runs the builders for roads, traffic, areas, arrows, pictures and buildings on a small tile and
 * examines the render data they leave in it. A builder makes its vertices from the shapes it is
 * given, and Deliver puts them into the tile, in groups named by draw group and in ranges that can
 * be drawn at once. Most tests use a straight road of three points, so that ranges can be told by
 * their bounds.
 */
#include "BuildersFixture.h"
#include "renderer/builders/QzMapArrowBuilder.h"
#include "renderer/builders/QzMapLandmarkBuilder.h"
#include "renderer/builders/QzMapOffsetEdgeBuilder.h"
#include "renderer/builders/QzMapPolygonBuilder.h"
#include "renderer/builders/QzMapRasterTileBuilder.h"
#include "renderer/models/QzMapModel.h"

namespace {

using namespace Qz::math;
using testing::ElementsAre;

const Polyline straight{{0, 0, 0}, {100, 0, 0}, {200, 0, 0}};
// Lines without points, length or direction, one that turns back on itself, one that only rises, a
// very long one, and ones with NaN or with a number too large for a float.
const std::vector<Polyline> degenerateLines{
    {},
    {{5, 5, 0}},
    {{5, 5, 0}, {5, 5, 0}},
    {{0, 0, 0}, {0, 0, 0}, {90, 0, 0}, {90, 0, 0}, {0, 0, 0}},
    {{0, 0, 0}, {0, 0, 90}},
    {{0, 0, 0}, {2e6, 0, 0}},
    {{0, 0, 0}, {NAN, 9, 0}, {9, 0, 0}},
    {{0, 0, 0}, {1e300, 9, 0}, {9, 0, 0}},
};

QzMapEdge edgeOf(const std::string& kind, Polyline points = straight) {
  return QzMapEdge("edge." + kind, std::make_shared<Polyline>(std::move(points)));
}

struct GroundBuilders : BuildersFixture {
  // Without a route name the edges go to the tile's roads, otherwise to the data of that route.
  // Returns the builder's vertex count, taken before the delivery.
  uint32_t deliver(QzMapEdges edges, const std::string& route = "") {
    QzMapOffsetEdgeBuilder builder(device, tile,
                                   route.empty() ? QzMapOffsetEdgeBuilder::eDestinationRoads
                                                 : QzMapOffsetEdgeBuilder::eDestinationRoute,
                                   styles, route, std::make_shared<QzMapEdges>(std::move(edges)),
                                   45);
    const uint32_t count = builder.Count();
    EXPECT_TRUE(builder.Deliver());
    return count;
  }
  // The result refers into the tile, so it has to be read before the next delivery or a change of
  // tile.
  const QzMapTile::PolygonData& deliver(QzMapPolygons polygons) {
    QzMapPolygonBuilder(device, tile, std::make_shared<QzMapPolygons>(std::move(polygons)), styles)
        .Deliver();
    return tile->GetPolygonRenderData();
  }
  const std::vector<QzMapEdgeSegment>& group(const char* name) const {
    // Groups are found by the checksum of their name; at() throws if the builder has not made the
    // group.
    return tile->GetOffsetEdgeRenderData()->GetSegments().at(QzMapCRC(name));
  }
};

auto segment(const std::string& kind, eEdgeType type, uint32_t count) {
  return testing::Truly([=](const QzMapEdgeSegment& actual) {
    return actual.styleKey == "edge." + kind && actual.type == type && actual.count == count;
  });
}

TEST_F(GroundBuilders, RoadsOfOneStyleShareADrawAndTheirOutlineTheirVertices) {
  const uint32_t one = deliver({edgeOf("street")});
  // Neighbours of one style share a range within their group. The highway goes to other groups, so
  // the first two streets still meet there, while the small street keeps the third apart to
  // preserve the order.
  const QzMapEdges roads{edgeOf("street"), edgeOf("highway"), edgeOf("street"),
                         edgeOf("smallstreet"), edgeOf("street")};
  // Five roads cost five times the vertices of one although they have both fill and outline,
  // because both passes draw the same ones.
  EXPECT_EQ(deliver(roads), 5 * one);
  const auto pass = [&](eEdgeType type) {
    return ElementsAre(segment("street", type, 2 * one), segment("smallstreet", type, one),
                       segment("street", type, one));
  };
  EXPECT_THAT(group("edge5"), pass(eEdgeFill));
  EXPECT_THAT(group("edge4"), pass(eEdgeOutline));
  EXPECT_THAT(group("edge8"), ElementsAre(segment("highway", eEdgeOutline, one)));
  // The highway's outline and fill start at the same vertex even though they lie in different
  // groups.
  EXPECT_EQ(group("edge8")[0].first, group("edge9")[0].first);
  EXPECT_FALSE(tile->GetOffsetTrafficRenderData());
  EXPECT_FALSE(tile->GetOffsetPatternedEdgeRenderData());

  deliver(roads, "home");
  EXPECT_EQ(
      tile->GetOffsetRouteRenderData(QzMapCRC("home"))->GetSegments().at(QzMapCRC("edge5")).size(),
      4u);
  // The route has its own data, so the roads delivered before it are unchanged.
  EXPECT_EQ(group("edge5").size(), 3u);
}

TEST_F(GroundBuilders, TheStyleDecidesWhichStripsALineGets) {
  // Each style loses its strips in another way: ghost by its colours, thin by having no width, and
  // bare loses just the outline, which has no draw group. Traffic depends on its own width, so
  // ghost and bare still have it.
  conf->ExtendFromJSON(R"({"edge": {"ghost": {"outlined": true, "color1": "#00", "color2": "#00"},
                                    "thin": {"width1": [0], "width2": [0], "traffic_width": [0]},
                                    "bare": {"outlined": true, "draw_group2": ""}}})");
  const struct {
    const char* kind;
    std::set<eEdgeType> passes;
    bool traffic;
  } cases[] = {
      {"street", {eEdgeFill, eEdgeOutline}, true},
      {"bare", {eEdgeFill}, true},
      {"ferryboat", {eEdgeDash, eEdgeDashBackground}, false},
      {"chinadisputedborder", {eEdgeDashBackground}, false},
      {"rail", {eEdgeTextured}, false},
      {"ghost", {}, true},
      {"thin", {}, false},
  };
  for (const auto& [kind, passes, traffic] : cases) {
    QzMapEdge edge = edgeOf(kind);
    edge.rightTraffic.push_back({QzMapCRC("flow"), 0, 2, ""});
    deliver({edge});
    // A copy, as the patterned groups are merged into it and the tile's own data should stay as
    // they are.
    QzMapEdgeSegments groups = tile->GetOffsetEdgeRenderData()->GetSegments();
    if (const auto& patterned = tile->GetOffsetPatternedEdgeRenderData())
      groups.merge(patterned->GetSegments());
    std::set<eEdgeType> made;
    // One edge is delivered at a time, so the first segment speaks for its group.
    for (const auto& [name, segments] : groups) made.insert(segments.at(0).type);
    EXPECT_EQ(made, passes) << kind;
    EXPECT_EQ(bool(tile->GetOffsetTrafficRenderData()), traffic) << kind;
  }
}

TEST_F(GroundBuilders, DashesGrowWithTheZoomWhileTheirOffsetsStayUnits) {
  tile = std::make_shared<QzMapTile>(QzMapTileId(0, 0, 10, 256), device, conf, styles, nullptr);
  // A dash and its gap are (3 + 2) * 0.6 * 1024 long.
  deliver({edgeOf("ferryboat", {{0, 0, 0}, {60 * 3072, 0, 0}})});
  // Vertices at the same end of a dash fall together here; rounding keeps float noise from parting
  // them.
  std::set<float> dashEnds;
  for (const VertexTP2O& vertex : verticesOf(tile->GetOffsetEdgeRenderData())) {
    dashEnds.insert(std::round(vertex.coord[0]));
    // The offsets are not multiplied by the zoom's 1024 as the dash lengths are.
    EXPECT_LT(std::hypot(vertex.offset_vec[0], vertex.offset_vec[1]), 1.5);
  }
  // The line is 60 times 3072 long, so it has 60 dashes with two ends each; the 2 allows for what
  // happens at the ends of the line.
  EXPECT_NEAR(dashEnds.size(), 2 * 60, 2);
}

TEST_F(GroundBuilders, TrafficLiesOnItsSideOverItsPoints) {
  QzMapEdge road = edgeOf("street");
  // The numbers are a first point and a count of stretches. The road's last point is 2, so a run
  // that starts there covers nothing and is left out, as is one that starts far beyond. The count
  // of b is cut to the one stretch that is left, from 100 to 200.
  road.leftTraffic = {{QzMapCRC("a"), 0, 1, ""}, {QzMapCRC("at the end"), 2, 1, ""}};
  road.rightTraffic = {{QzMapCRC("b"), 1, UINT32_MAX, ""}, {QzMapCRC("far"), UINT32_MAX, 2, ""}};
  deliver({road});
  const auto& data = tile->GetOffsetTrafficRenderData();
  const std::vector<TrafficSegment>& runs = data->GetSegments().at(QzMapCRC("traffic"));
  ASSERT_EQ(runs.size(), 2u);
  for (const auto& [run, flow, from, shift] :
       {std::tuple(runs[0], "a", 0.f, 1), std::tuple(runs[1], "b", 100.f, -1)}) {
    EXPECT_EQ(run.m_flow, QzMapCRC(flow));
    EXPECT_EQ(run.m_style, "edge.street");
    // The vertices lie on the road's middle line on both sides; left or right is told only by the
    // sign of the shift.
    EXPECT_THAT(boundsOf(verticesOf(data), {run.m_first, run.m_count}),
                spans(from, 0, from + 100, 0));
    EXPECT_EQ(verticesOf(data)[run.m_first].shift_vec[1], shift);
  }
}

TEST_F(GroundBuilders, AreasKeepTheirOrderAndTheirHoles) {
  const Polyline square{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  const Polyline hole{{2, 2, 0}, {2, 6, 0}, {6, 6, 0}, {6, 2, 0}};
  const auto& data = deliver(QzMapPolygons{{{square}, "", "polygon.water"},
                                           {{square, hole}, "", "polygon.water"},
                                           {{square}, "", "polygon.park"},
                                           {{square}, "", "polygon.water"}});
  std::vector<std::pair<std::string, size_t>> groups;
  for (const auto& [key, polygons] : data->GetSegments()) groups.emplace_back(key, polygons.size());
  // The last water area does not join the first two, since that would draw it before the park.
  EXPECT_THAT(groups, ElementsAre(std::pair("polygon.water", 2), std::pair("polygon.park", 1),
                                  std::pair("polygon.water", 1)));
  // The square of 100 less the hole of 4 * 4.
  EXPECT_EQ(areaOf(verticesOf(data), data->GetSegments()[0].polygons[1]), 84);

  // No polygons at all still deliver, and the empty result replaces the earlier areas.
  QzMapPolygonBuilder(device, tile, nullptr, styles).Deliver();
  EXPECT_EQ(tile->GetPolygonRenderData()->VertexCount(), 0u);
}

TEST_F(GroundBuilders, DegenerateShapesGiveOnlyNumbersAndCostNothingElse) {
  QzMapEdges edges;
  QzMapPolygons polygons{{{}, "", "polygon.water"}};
  for (const Polyline& line : degenerateLines) {
    for (const char* kind : {"street", "ferryboat", "rail"})
      edges.emplace_back(edgeOf(kind, line)).leftTraffic = {{QzMapCRC("flow"), 0, 9, ""}};
    polygons.push_back({{line}, "", "polygon.water"});
  }
  // The sound shapes come last, so they show whether the broken ones before them have done harm.
  edges.push_back(edgeOf("highway"));
  // Has an empty first ring and a doubled point, and still gives its triangle of 4 * 4 / 2.
  polygons.push_back({{{}, {{0, 0, 0}, {0, 0, 0}, {4, 0, 0}, {0, 4, 0}}}, "", "polygon.park"});

  EXPECT_LT(deliver(edges), 50'000u) << "far from the limit at which all roads are dropped";
  EXPECT_TRUE(allFinite(verticesOf(tile->GetOffsetEdgeRenderData())));
  EXPECT_TRUE(allFinite(verticesOf(tile->GetOffsetTrafficRenderData())));
  EXPECT_TRUE(allFinite(verticesOf(tile->GetOffsetPatternedEdgeRenderData())));
  // The highway covers its full 200 units, unmoved by the lines before it.
  EXPECT_THAT(boundsOf(verticesOf(tile->GetOffsetEdgeRenderData()), group("edge9").at(0)),
              spans(0, 0, 200, 0));
  const auto& areas = deliver(polygons);
  // The sum is over all areas, so it also shows that the degenerate ones add nothing; a single NaN
  // would spoil it.
  EXPECT_EQ(areaOf(verticesOf(areas), {0, areas->VertexCount()}), 8);
}

TEST_F(GroundBuilders, ArrowsEndAtTheirTipAndKeepALeastLength) {
  // Half a width is 3 * 4 units.
  const struct {
    QzMapTileArrow arrow;
    std::array<float, 4> bounds;
  } cases[] = {
      {{{0, 0, 0}, {100, 0, 0}, ArrowStyleFull}, {0, -12, 100, 12}},
      {{{0, 90, 0}, {0, 100, 0}, eQzMapArrowStyle(7)}, {-12, 76, 12, 100}},
      {{{0, 0, 0}, {100, 0, 0}, ArrowStyleHeadOnly}, {85.6, -12, 100, 12}},
      {{{0, 0, 0}, {100, 0, 0}, ArrowStyleLine}, {0, -3, 100, 3}},
  };
  for (const auto& [arrow, b] : cases) {
    // The arrow without length and the one with NaN come first and have to leave neither a range
    // nor a vertex.
    const QzMapTileArrows arrows{{{1, 1, 0}, {1, 1, 0}}, {{NAN, 0, 0}, {1, 1, 0}}, arrow};
    // The two colours differ in their first component, which tells below which one was used: 1 for
    // arrows, 2 for lines.
    QzMapArrowBuilder(device, tile, 3, {1, 0, 0, 255}, 25, {2, 0, 0, 255},
                      std::make_shared<QzMapTileArrows>(arrows))
        .Deliver();
    const auto& data = tile->GetArrowRenderData();
    const bool isLine = arrow.style == ArrowStyleLine;
    const auto& ranges = isLine ? data->GetSegments().labelLines : data->GetSegments().arrows;
    ASSERT_EQ(ranges.size(), 1u);
    EXPECT_EQ(ranges[0].count, data->VertexCount());
    EXPECT_THAT(boundsOf(verticesOf(data), ranges[0]), spans(b[0], b[1], b[2], b[3]));
    // An area as large as the bounds means a full rectangle, with its triangles running the right
    // way.
    EXPECT_NEAR(areaOf(verticesOf(data), ranges[0]), (b[2] - b[0]) * (b[3] - b[1]), 0.1);
    EXPECT_EQ(verticesOf(data)[0].color[0], isLine ? 2 : 1);
  }
}

TEST_F(GroundBuilders, PicturesLieNorthUpWhetherTheyHaveArrivedOrNot) {
  const auto texture = loader->AsyncLoad("poi.png", Qz::Graphics::eColorFormat_RGBA, false,
                                         Qz::Graphics::eSamplerAddressMode_Clamp);
  // The corners are given as the greatest and the least. The first picture has no texture yet and
  // still gets its segment, so the second one is at index 1.
  const QzMapRasterImages images{{nullptr, "a", {8, 4, 0}, {0, 0, 0}, 0},
                                 {texture, "b", {8, 9, 0}, {0, 4, 0}, 64}};
  QzMapRasterTileBuilder(device, tile, QzMapRasterTileData::eAerial, images).Deliver();
  const auto data = tile->GetRasterTileRenderData(QzMapRasterTileData::eAerial);
  const QzMapRasterSegment& second = data->GetSegments().at(1);
  EXPECT_EQ(second.m_texture, texture);
  // From (0, 4) to (8, 9) is 8 * 5; the positive sign shows that the triangles run anticlockwise.
  EXPECT_EQ(areaOf(verticesOf(data), {second.m_first, second.m_count}), 40);
  // The second picture's vertices are the last, so the span may run to the end. Its texture is at
  // its largest in the east and the north.
  for (const VertexTP3& vertex : std::span(verticesOf(data)).subspan(second.m_first)) {
    EXPECT_THAT(vertex.tex_coord,
                ElementsAre(vertex.coord[0] == 8 ? 32767 : 0, vertex.coord[1] == 9 ? 32767 : 0));
  }
}

TEST_F(GroundBuilders, BuildingsArePackedOnceForAllTilesThatShareThem) {
  const auto landmarks = std::make_shared<QzMapLandmarks>();
  for (const int count : {36, 0, 12}) {
    // The position repeats the count, so that a segment can be matched to its model below.
    const auto model = std::make_shared<QzMapLandmarkModel>(
        Point3d(count, 0, 0), styles->GetLandmarkParams("landmark.default"), "");
    // One NaN drops its whole triangle, so these three vertices are not among the 48.
    for (const float x : {0.f, NAN, 0.f}) model->AddVertex({x, 0, 0}, {});  // left out
    for (int i = 0; i < count; ++i) model->AddVertex({}, {});
    landmarks->AddModel(model);
  }
  QzMapLandmarkBuilder first(device, tile, landmarks);
  EXPECT_EQ(first.Count(), 48u);
  first.Deliver();
  const auto data = tile->GetLandmarks().at(0)->GetRenderData();
  // The model without vertices keeps an empty segment, so segments and models have the same
  // indices, and the third starts right after the 36 of the first.
  const QzMapLandmarkSegment& last = data->GetSegments().at(2);
  EXPECT_EQ(std::tuple(last.first, last.count, last.position.x()), std::tuple(36, 12, 12));

  QzMapLandmarkBuilder(device, tile, landmarks).Deliver();
  // The packed data belong to the landmarks and not to the tile, so a second builder finds them
  // ready and keeps them.
  EXPECT_EQ(landmarks->GetRenderData(), data);
}

TEST_F(GroundBuilders, APackageEndsWithItsTileOrItsDevice) {
  // Without a device the delivery still reports that it is done, but the tile gets no data.
  QzMapPolygonBuilder withoutDevice({}, tile, nullptr, styles);
  EXPECT_TRUE(withoutDevice.Deliver());
  EXPECT_FALSE(tile->GetPolygonRenderData());

  QzMapPolygonBuilder late(device, tile, nullptr, styles);
  // The exchange hands over the test's only reference, which ends with this statement. That the
  // tile is gone then shows that the waiting builder does not keep it alive.
  const QzMapTileWeakPtr dropped = std::exchange(tile, nullptr);
  EXPECT_TRUE(dropped.expired());
  // True means that there is nothing left to do, and that holds for a tile that has gone as well.
  EXPECT_TRUE(late.Deliver());
}

}  // namespace
