#include <gmock/gmock.h>

#include <cmath>

#include "engine/geometry/CGeoPoint.h"
#include "engine/geometry/CommonMethod.h"
#include "engine/geometry/TileID.h"
#include "engine/geometry/TileUtil.h"

namespace {

using namespace micro;
using Qz::MapDb::BinPoint;

TEST(TileUtil, LatitudesFollowTheMercatorCurveBothWays) {
  const TileUtil& grid = *TileUtil::GetInstance();
  for (int32_t lat = -8505112; lat <= 8505112; lat += 97) {
    const double exact = (1 << 24) * (1 - std::asinh(std::tan(lat * M_PI / 18e6)) / M_PI);
    const int32_t y = grid.computeGlobal(lat);
    ASSERT_NEAR(y, exact, 6) << lat;
    ASSERT_NEAR(grid.computeLat(y), lat, 1);
  }
  for (const auto& [lat, y] : {std::pair{-8505112, 33554423},
                               {-8504073, 33543208},
                               {-132892, 16901091},
                               {0, 16777216},
                               {132892, 16653341},
                               {8505112, 9}}) {
    EXPECT_EQ(grid.computeGlobal(lat), y);
    EXPECT_EQ(grid.computeLat(y), lat);
  }
  EXPECT_EQ(grid.computeGlobal(9000000), 9);
  EXPECT_EQ(grid.computeLat(INT32_MAX), -8505112);
}

TEST(TileID, BoxesHaveAMarginWhereTheWorldGoesOn) {
  EXPECT_EQ(TileID(BaseIntLatLon{0, 0}, 0), TileID(65536, 65536, 0));
  EXPECT_EQ(TileID(BaseDoubleLatLon{37.12345, -122}, 5), TileID(659, 1592, 5));
  const std::tuple<TileID, int32_t, int32_t> cases[] = {{{0, 0, 17}, -18000000, 18140625},
                                                        {{0, 0, 0}, -18000000, -17999724},
                                                        {{131071, 131071, 0}, 17999724, 18000000},
                                                        {{0, 0, 16}, -18000000, 70312},
                                                        {{1, 1, 16}, -70312, 18000000},
                                                        {{2, 1, 15}, -35156, 9035156}};
  for (const auto& [id, west, east] : cases) {
    BaseIntLatLon min, max;
    id.GetBox(min, max);
    EXPECT_EQ(std::pair(min.lon, max.lon), std::pair(west, east));
    EXPECT_LT(min.lat, max.lat);
  }
  for (const TileID& id : {TileID(), TileID(0, 0, 18), TileID(2, 0, 16)})
    EXPECT_FALSE(id.IsValid());
}

TEST(CommonMethod, FindsTheNearestPointOfASlantedLine) {
  const auto at = [](int32_t x, int32_t y) { return BinPoint(x - 122400000, y + 37770000); };
  const BinPoint line[] = {at(0, 0), at(800, 600), at(800, 1600)};
  const struct {
    BinPoint from, nearest;
    double distance, ratio;
    int segment;
  } cases[] = {{at(400, 300), at(400, 300), 0, 0.25, 0},
               {at(340, 380), at(400, 300), 100e-6, 0.25, 0},
               {at(900, 600), at(800, 600), 100e-6, 0.5, 0},
               {at(830, 1640), at(800, 1600), 50e-6, 1, 1}};
  double distance = 0, ratio = 0;
  BinPoint nearest;
  int segment = 0;
  for (const auto& test : cases) {
    CommonMethod::CalcDistance(test.from, line, 3, distance, nearest, ratio, segment);
    EXPECT_EQ(nearest, test.nearest);
    EXPECT_NEAR(distance, test.distance, 1e-9);
    EXPECT_NEAR(ratio, test.ratio, 1e-6);
    EXPECT_EQ(segment, test.segment);
  }
  const BinPoint dot[] = {line[0], line[0]};
  CommonMethod::CalcDistance(line[1], dot, 2, distance, nearest, ratio, segment);
  EXPECT_EQ(ratio, 0);
}

TEST(CGeoPoint, MeasuresOnTheEarthAndInThePlane) {
  EXPECT_NEAR(CGeoPoint::EarthDist({{0, 0}, {1, 0}, {1, 0}, {1, 1}}), 2 * 111319.49, 0.01);
  EXPECT_NEAR(CGeoPoint::Dist({6000000, 0}, {6000030, 80}), 50, 1e-6);

  const QZ_DOUBLE_POINT line[] = {{0, 0}, {1, 0}, {2, 0}};
  QZ_DOUBLE_POINT foot;
  EXPECT_NEAR(CGeoPoint::DistToLineInMeter({3, 1}, line[0], line[1], foot), 111319.49, 0.01);
  const std::tuple<QZ_DOUBLE_POINT, double, double, long> cases[] = {
      {{1, 2}, 2, 1, 0}, {{1.5, -1}, 1, 1.5, 1}, {{5, 4}, 5, 2, 1}, {{-3, 0}, 3, 0, 0}};
  for (const auto& [from, distance, x, segment] : cases) {
    long index = -1;
    EXPECT_DOUBLE_EQ(CGeoPoint::NearestOfPL(from, line, 3, foot, index), distance);
    EXPECT_EQ(std::pair(foot.x, index), std::pair(x, segment));
  }
  EXPECT_TRUE(CGeoPoint::IsPtsInRect(line, 2, {0, 0}, {2, 1}));
  EXPECT_FALSE(CGeoPoint::IsPtsInRect(line, 3, {0, 0}, {2, 1}));

  std::string text;
  CGeoPoint::ToDM5String(std::vector<CGeoPoint>{{8.5, 50}, {8.50002, 49.99999}}, text);
  EXPECT_EQ(text, "2,5000000,850000,-1,2");
}

}  // namespace
