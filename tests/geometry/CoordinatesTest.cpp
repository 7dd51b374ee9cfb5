/*
 * Checks the map's coordinates, from latitude and longitude to a square Mercator world and back,
 * and the types that build on them: tiles, points on the sphere and positions along a route.
 * Heights pass through the conversions unchanged. The table for the projection is shared state
 * that changes latToGlobal for all callers until it is switched off.
 */
#include "Near.h"
#include "geometry/DM5Position.h"
#include "geometry/QuadCoord.h"
#include "geometry/RoutePos.h"

namespace Qz::math {
namespace {

constexpr double world = 1 << 25, half = 1 << 24;

TEST(GlobalCoordinates, AreMercator) {
  // Longitude 180 wraps to 0 here and stays at the right edge without wrapping.
  EXPECT_THAT(latLonToGlobal(0, 180, 7), isAt(0, half, 7));
  EXPECT_THAT(latLonToGlobalNoWrap(Point3d(180, 0, 7)), isAt(world, half, 7));
  EXPECT_NEAR(latToGlobal(66.51326044), world * 0.75, 0.01);  // the border of a known tile
  EXPECT_THAT(globalToLatLon(latLonToGlobal(-33.9, 151.2, 5)), isAt(151.2, -33.9, 5));
  // At 60 degrees the projection stretches by 1 / cos 60 = 2: 1000 * 2^25 / 40075017 * 2 = 1674.6.
  EXPECT_NEAR(metersToGlobalAtLat(1000, 60), 1674.6, 0.1);
  EXPECT_EQ(DM5Position::toLatLonHeight({half + 0.9, half, 2.9}).Longitude(), 0);

  // Whole turns are dropped but the sign stays, and y is left alone; Wrap below also holds y
  // within the world.
  EXPECT_THAT(globalWrapPoint({-world - 5, -1, 0}), isAt(-5, -1));
  DM5Position beyond(world + 3, world + 3, 1);
  beyond.Wrap();
  EXPECT_THAT(beyond.Raw(), isAt(3, world, 1));
}

TEST(GlobalCoordinates, TheTableFollowsTheFormulaAndEndsWithTheWorld) {
  const double exact = latToGlobal(48.1);
  buildMercatorTable(64);
  EXPECT_TRUE(isUsingMercatorTable());
  EXPECT_NEAR(latToGlobal(48.1), exact, 0.5);
  EXPECT_NE(latToGlobal(48.1), exact);
  EXPECT_EQ(latToGlobal(89), world);
  EXPECT_EQ(latToGlobal(-89), 0);
  EXPECT_EQ(latToGlobal(NAN), 0);
  // Zero switches the table off, without which later tests would get its approximate values.
  buildMercatorTable(0);
  EXPECT_EQ(latToGlobal(48.1), exact);
}

TEST(ZoomSpace, RoundsToLevels) {
  // 2^3 * 256 * 0.5 = 1024.
  EXPECT_FLOAT_EQ(zoomSpaceToReal(3, 0.5, 256), 1024);
  EXPECT_FLOAT_EQ(realToZoomSpace(1024, 0.5, 256), 3);
  // Halves round up, the result stays within 0 to 15, and NaN becomes 0.
  for (const auto& [zoom, level] :
       {std::pair(-0.6f, 0), {14.49f, 14}, {14.5f, 15}, {1e30f, 15}, {NAN, 0}}) {
    EXPECT_EQ(zoomSpaceToZoomLevel(zoom), level) << zoom;
  }
}

TEST(QuadCoord, KnowsItsFamilyAndItsOrder) {
  const QuadCoord parent(3, 5, 3), child(parent, eQuadrantMaxXMinY);
  // 2 * 3 + 1 = 7 and 2 * 5 + 0 = 10; the span is 2^4.
  EXPECT_EQ(testing::PrintToString(child), "(X:7, Y:10, Level:4, Span:16)");
  EXPECT_EQ(getParent(child), parent);
  EXPECT_EQ(getParent({}), QuadCoord());
  // Tiles are ordered by level, then by Y, then by X.
  EXPECT_LT(QuadCoord(9, 9, 1), QuadCoord(0, 0, 2));
  EXPECT_LT(QuadCoord(9, 0, 4), QuadCoord(5, 1, 4));
}

TEST(Sphere, MeasuresAndInterpolates) {
  const LatLonHeight west(45, -90, 9), east(45, 90, 0);
  // The way leads over the pole, 45 + 45 degrees.
  EXPECT_NEAR(sphericalDistance(west, east), M_PI / 2, 1e-12);
  EXPECT_NEAR(slerp(west, east, 0.5).Latitude(), 90, 1e-5);
  EXPECT_EQ(slerp(west, west, 0.5), west);
  EXPECT_NEAR(getMercatorHeading({0, 179, 0}, {0, -179, 0}), -90, 1e-9);
  EXPECT_TRUE(LatLonHeight(-90, 180, 0).Valid());
  EXPECT_FALSE(LatLonHeight(NAN, 0, 0).Valid());
}

TEST(RoutePos, MovesAlongItsRoute) {
  const double metre = 180 / M_PI / 6371010;
  // The repeated point makes a leg of no length, which has to be passed over. 120 metres are the
  // first 100 and 20 of the last 50, so index 2 and 0.4.
  const auto route = std::make_shared<std::deque<LatLonHeight>>();
  *route = {{0, 0, 0}, {100 * metre, 0, 0}, {100 * metre, 0, 0}, {100 * metre, 50 * metre, 0}};
  const RoutePos ahead = RoutePos(route) + 120;
  EXPECT_EQ(ahead.getIndex(), 2u);
  EXPECT_NEAR(ahead.getT(), 0.4, 1e-6);
  EXPECT_NEAR(ahead.getHeading(), 90, 1e-6);
  EXPECT_NEAR((ahead - 30).getLatLon().Latitude() / metre, 90, 1e-4);
  // Going back stops at the start, while going beyond the end makes the position invalid.
  EXPECT_EQ((ahead - 500).getLatLon(), route->front());
  EXPECT_FALSE((ahead + 500).valid());
  EXPECT_EQ((RoutePos() + 1).getLatLon(), LatLonHeight());
}

}  // namespace
}  // namespace Qz::math
