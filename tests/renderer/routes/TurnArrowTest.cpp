/*
 * Measures the arrow built along a route: how far its shafts and heads reach, which side a U-turn
 * is pushed to, when it meets the next arrow, and what comes of unusable input. Lines go through
 * arrowOn, which wraps them as map edges far from zero and returns the render data for zoom 1. The
 * tests then take the bounds of single ranges of its vertex buffer.
 */
#include "../builders/BuildersFixture.h"
#include "renderer/routes/QzMapArrow.h"

namespace {

using namespace Qz::math;

// At zoom 1 it is 10 wide to each side, 8 inside, and reaches 40 back and 50 ahead.
QzMapArrowParams style(bool detachedHead = true) {
  // Lengths count in outer widths: 4 * 10 is the 40 back and 5 * 10 the 50 ahead. The outer table
  // covers zooms 0 to 2 but the inner one stops at 1, so zoom 2 has no complete style.
  const auto conf = std::make_shared<QzMapConf>(R"({"arrows": {"plain": {"detached_head": true,
      "length_backward": 4, "length_forward": 5, "outer_width": [5, 5, 5], "inner_width": [4, 4]}}})");
  conf->SetParam("arrows.plain.detached_head", detachedHead);
  return {conf, "arrows.plain"};
}

QzMapArrow::RenderData arrowOn(const std::vector<Polyline>& lines, uint32_t start, uint32_t next,
                               const QzMapArrowParams& params = style()) {
  // Near 2e7 a float moves in steps of 2, so edges 0.1 long survive only if the origin is
  // subtracted before coordinates are narrowed to float. Bounds are therefore relative to this
  // point.
  const Vec3d origin(1e7, 2e7, 0);
  const auto edges = std::make_shared<QzMapEdges>();
  for (const Polyline& line : lines) {
    Polyline& points = *edges->emplace_back("").points;
    for (const Point3d& point : line) points.push_back(point + origin);
  }
  return QzMapArrow(nullptr, params, edges, toPoint(origin), start, next).GetRenderData(1);
}

// East, then left to the north, with the flaws of real data.
const std::vector<Polyline> leftTurn{{{-100, 0, 0}, {-20, 0, 0}},
                                     {{-20, 0, 0}},
                                     {{-20, 0, 0}, {0, 0, 0}, {0, 0, 0}},
                                     {{0, 0, 0}, {0, 0, 0}},
                                     {{0, 0, 0}, {0, 30, 0}, {0, 30, 0}, {0, 90, 0}},
                                     {{0, 90, 0}, {0, 90.1, 0}},
                                     {{0, 90.1, 0}, {0, 100, 0}}};

TEST(TurnArrow, FollowsTheRouteAroundItsManeuver) {
  const auto arrow = arrowOn(leftTurn, 3, 5);
  const auto& vertices = *arrow.vbo->GetVertices();
  EXPECT_TRUE(allFinite(vertices));
  // Edge 3 starts at (0, 0), so the shaft runs from x = -40 to y = 50, and its own half width is
  // added at both ends: 10 gives -50 and 60, 8 gives -48 and 58.
  EXPECT_THAT(boundsOf(vertices, arrow.outerShaft), spans(-50, -10, 10, 60));
  EXPECT_THAT(boundsOf(vertices, arrow.innerShaft), spans(-48, -8, 8, 58));
  EXPECT_THAT(boundsOf(vertices, arrow.outerHead), spans(-17, 33, 17, 67));
  EXPECT_THAT(boundsOf(vertices, arrow.innerHead), spans(-13.6, 36.4, 13.6, 63.6));
  // The span runs to the end of the buffer, so the inner head has to be its last range.
  for (const VertexTP3& vertex : std::span(vertices).subspan(arrow.innerHead.first))
    EXPECT_EQ(vertex.tex_coord[1], vertex.coord[1] > 50 ? 32767 : 0);

  const auto attached = arrowOn(leftTurn, 3, 5, style(false));
  EXPECT_THAT(boundsOf(*attached.vbo->GetVertices(), attached.outerHead),
              spans(-13.6, 37.4, 13.6, 64.6));
  // At the ends of the route the arrow is cut short: the first has no road behind x = -100, and
  // the last goes back from 90.1 to 50.1 but ahead only to 100.
  const auto first = arrowOn(leftTurn, 0, 3), last = arrowOn(leftTurn, 6, 0);
  EXPECT_THAT(boundsOf(*first.vbo->GetVertices(), first.outerShaft), spans(-110, -10, -40, 10));
  EXPECT_THAT(boundsOf(*last.vbo->GetVertices(), last.outerShaft), spans(-10, 40.1, 10, 110));

  // Edge 5 starts at y = 90 and an arrow there would reach back 40 to y = 50, just where this one
  // ends. Edge 6 starts at 90.1, which leaves a gap of 0.1.
  EXPECT_TRUE(arrow.overlapsNext);
  EXPECT_FALSE(arrowOn(leftTurn, 3, 6).overlapsNext);
  EXPECT_FALSE(last.overlapsNext);
}

TEST(TurnArrow, PartsTheLegsOfAUTurnToTheSideAskedFor) {
  // The road away is 100 long and the arrow goes 50 along it, so half of away is where the head
  // would sit unmoved. The result is its shift to the east.
  const auto headOf = [](double degrees, bool right) {
    QzMapArrowParams params = style();
    params.SetStretchRight(right);
    const Point3d away(100 * std::sin(toRadians(degrees)), 100 * std::cos(toRadians(degrees)), 0);
    const auto arrow = arrowOn({{{0, -100, 0}, {0, 0, 0}}, {{0, 0, 0}, away}}, 1, 0, params);
    const Point3f head = QzMapFindBoundingRect(*arrow.vbo->GetVertices(), arrow.innerHead).center;
    return head.x() - away.x() / 2;
  };
  EXPECT_NEAR(headOf(180, true), 7, 0.01);
  EXPECT_NEAR(headOf(180, false), -7, 0.01);
  // The legs are parted only from a turn of about 160 degrees on; just below, the head stays on
  // the road.
  EXPECT_NEAR(headOf(160.1, true), 7, 0.2);
  EXPECT_NEAR(headOf(159.9, true), 0, 0.01);
}

TEST(TurnArrow, DrawsNothingWithoutAWidthOrARoadAndSaysSoOnce) {
  support::LogLines log;
  QzMapArrow arrow(nullptr, style(), std::make_shared<QzMapEdges>(), {}, 0, 0);
  // Zoom 2 fails for its missing inner width and zoom 1 for its lack of edges. Each is asked for
  // twice, yet logs one line.
  for (const uint32_t zoom : {1, 2, 1, 2}) EXPECT_FALSE(arrow.GetRenderData(zoom).vbo);
  EXPECT_EQ(log.count("QzMapArrow::BuildArrow(2): invalid parameters"), 1);
  EXPECT_EQ(log.count("empty geometry"), 1);
}

}  // namespace
