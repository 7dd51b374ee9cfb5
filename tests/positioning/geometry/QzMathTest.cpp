/*
 * Checks the helpers for headings, trigonometry, distances, projections, statistics and number
 * parsing against values worked out by hand or by the standard library. Headings are degrees
 * clockwise from north, and latitude comes before longitude. Fixed-point cosines use 8192 for 1,
 * so the 4096 passed to several helpers is the cosine of 60 degrees.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace {

constexpr double degree = M_PI / 180;

TEST(QzMath, HeadingArithmeticCrossesNorth) {
  EXPECT_EQ(QzMath::CalDeltaHeading(350, 10), 20);
  EXPECT_EQ(QzMath::CalDeltaHeading(10, 350), 20);
  EXPECT_EQ(QzMath::CalRelativeDeltaHeading(350, 10), 20);
  // The relative form has a sign: turning clockwise is positive.
  EXPECT_EQ(QzMath::CalRelativeDeltaHeading(10, 350), -20);
  // The result is 350 plus half of 20 and is not brought back to 0, so callers can meet a heading
  // of 360.
  EXPECT_EQ(QzMath::AverageHeading(350, 10), 360);
  EXPECT_EQ(QzMath::AverageHeading(80, 100), 90);
  EXPECT_TRUE(QzMath::bBetweenHeading(350, 20, 5));
  EXPECT_FALSE(QzMath::bBetweenHeading(350, 20, 180));
}

TEST(QzMath, HeadingBetweenPoints) {
  // Equal points give 90. The diagonals come out one degree low, at 44 and 224, and are expected
  // that way.
  struct {
    int lat;
    int lon;
    int heading;
  } const cases[] = {{0, 0, 90},     {100, 0, 0},       {0, -100, 270},
                     {100, 100, 44}, {-100, -100, 224}, {-100, 0, 180}};
  for (const auto& each : cases) {
    EXPECT_EQ(QzMath::CalHeading(0, 0, each.lat, each.lon), each.heading);
    EXPECT_EQ(QzMath::CalHeading(0.0, 0.0, double(each.lat), double(each.lon)), each.heading);
  }
  // At 60 degrees the 200 units of east count as 100, which gives the same 44 as the diagonal
  // above.
  EXPECT_EQ(QzMath::CalHeading(6000000, 0, 6000100, 200), 44) << "the latitude shrinks the east";
}

// Each of them against the true angle, in every direction and over short and long ways.
TEST(QzMath, CoarseHeadingsStayWithinTheirSteps) {
  // Steps of 3 from 1 leave out the multiples of 45, which are all divisible by 3.
  for (int heading = 1; heading < 360; heading += 3) {
    for (const double length : {5000.0, 8000000.0}) {
      const int lat = static_cast<int>(length * std::cos(heading * degree));
      const int lon = static_cast<int>(length * std::sin(heading * degree));
      const auto near = [&](int angle) { return QzMath::CalDeltaHeading(heading, angle % 360); };
      EXPECT_LE(near(QzMath::CalHeading(lat, lon)), 4) << heading;
      // The two points lie on either side of the equator and differ by exactly lat, even when that
      // is odd.
      EXPECT_LE(near(QzMath::Bearing(-lat / 2, 0, lat - lat / 2, lon)), 4) << heading;
      // Atan2 counts 256ths of a degree from east towards north. Taking it from 450 gives a
      // heading that may exceed 360, hence the remainder in the lambda.
      EXPECT_LE(near(450 - QzMath::Atan2(lat, lon) / 256), 1) << heading;
    }
  }
  EXPECT_EQ(QzMath::BearingEx(0, 0, 0, 5), 90);
  EXPECT_EQ(QzMath::Atan2(1, 1), 11264);
  EXPECT_EQ(QzMath::Atan2(0, 0), 0);
}

TEST(QzMath, FixedPointTrigonometry) {
  EXPECT_EQ(QzMath::CosY(0), 8192);
  EXPECT_EQ(QzMath::CosY(90), 0);
  EXPECT_EQ(QzMath::CosY(180), -8192);
  EXPECT_EQ(QzMath::CosY(-60), 4096);
  EXPECT_EQ(QzMath::SinY(90), 8192);
  // Two full turns either way, so angles outside one turn have to be reduced correctly.
  for (int angle = -720; angle <= 720; ++angle) {
    EXPECT_NEAR(QzMath::CosY(angle), 8192 * std::cos(angle * degree), 7) << angle;
    EXPECT_NEAR(QzMath::SinY(angle), 8192 * std::sin(angle * degree), 7) << angle;
    EXPECT_NEAR(QzMath::xSinY(-30000, static_cast<short>(angle)), -30000 * std::sin(angle * degree),
                25);
  }
}

TEST(QzMath, DistancesAlsoOfWholeContinents) {
  EXPECT_EQ(QzMath::RootSquareSum(3, 4), 5);
  EXPECT_EQ(QzMath::RootSquareSum(0, 0), 0);
  EXPECT_EQ(QzMath::RootSquareSumEx(0, 0), 0);
  EXPECT_NEAR(QzMath::RootSquareSumEx(3000000, -4000000), 5000000, 500);
  // The squares of the two longer sides no longer fit into 32 bits.
  for (const int length : {300, 260000, 3000000}) {
    const double expected = length * std::sqrt(1.25);  // at 60 degrees
    const auto side = static_cast<unsigned>(length);
    EXPECT_NEAR(QzMath::Distance(side, side, 4096), expected, 2);
    EXPECT_NEAR(QzMath::DistanceEx(length, -length, 4096), expected, 2);
  }
  // 100000 units make a degree, so both calls measure 0.01 degrees of longitude at latitude 60.
  EXPECT_NEAR(QzMath::distance_DM5(6000000, 0, 6000000, 1000), 500, 0.1);
  EXPECT_NEAR(QzMath::distance_DM(60, 0, 60, 0.01), 0.005, 1e-6);
  EXPECT_EQ(QzMath::CalDist(6000000, 0, 6000000, 1000), 500);
  // The way leads east, 30 degrees off the heading: 1000 times the cosine of 30 degrees is 866.
  // Against the heading the result is 0, not negative.
  EXPECT_EQ(QzMath::CalWalkDist(0, 0, 60, 0, 1000, 60), 866);
  EXPECT_EQ(QzMath::CalWalkDist(0, 0, 270, 0, 1000, 270), 0);
  EXPECT_EQ(QzMath::ScaleWalkDist(100, 10, 50, 57), 100);
  EXPECT_EQ(QzMath::ScaleWalkDist(100, 0, 50, 0), 50);
}

TEST(QzMath, ProjectionsShrinkLongitudes) {
  // Half a unit of north for each of east, at 60 degrees.
  EXPECT_DOUBLE_EQ(QzMath::ProjectEx({0, 200, 100}, {30, 80}, 0.5), 40);
  // The triple holds the line's north, east and length: 200 east shrink to 100. The point's 80
  // east become 40 along the line, its 30 north stay across it. CrossEx and Cross differ in sign.
  EXPECT_DOUBLE_EQ(QzMath::CrossEx({0, 200, 100}, {30, 80}, 0.5), 30);
  EXPECT_DOUBLE_EQ(QzMath::Cross(std::array<double, 3>{0, 200, 100}, {30, 80}, 4096), -30);
  EXPECT_EQ(QzMath::Project(std::array<int, 3>{0, 200, 100}, {30, 80}, 4096), 40);
  EXPECT_EQ(QzMath::Cross(std::array<int, 3>{0, 200, 100}, {30, 80}, 4096), -30);
  EXPECT_EQ(QzMath::ProjectEx({0, 0, 0}, {30, 80}, 0.5), 1);
  EXPECT_EQ(QzMath::projection_length({1, 1}, {1, 1}, 0, 1), 0);
}

TEST(QzMath, StatisticsScoresAndNumbers) {
  // Divides by one less than the number of values: squares of 1, 0 and 1 over 2 give 1.
  EXPECT_DOUBLE_EQ(QzMath::STDDEV(std::vector<int>{1, 2, 3}), 1);
  EXPECT_EQ(QzMath::STDDEV(std::vector<double>{1}), 0);
  EXPECT_DOUBLE_EQ(QzMath::STDDEV(std::vector<int>{1, 1, 1}, {2, 3, 4}), 1);
  EXPECT_EQ(QzMath::STDDEV(std::vector<int>{1}, {}), 65535);
  // Fits 50 * (1 - 20 / 16), so values beyond the limit score below zero.
  EXPECT_DOUBLE_EQ(QzMath::CalScore(20, 16, 50), -12.5);
  EXPECT_DOUBLE_EQ(QzMath::CalScore(0, 0, 30), 30);

  struct {
    const char* text;
    int number;
    bool whole;
  } const cases[] = {
      {"-12", -12, true}, {"12a", 12, false}, {"", 0, false}, {"99999999999", 2147483647, false}};
  for (const auto& each : cases) {
    // Not 0, so that the empty text shows that the number is written even on failure.
    int number = 1;
    EXPECT_EQ(QzMath::Str2Num(each.text, number), each.whole) << each.text;
    EXPECT_EQ(number, each.number) << each.text;
  }
  EXPECT_EQ(QzMath::atoi64("  -123456789012x"), -123456789012);
}

}  // namespace
