/*
 * Checks how a vehicle position moves and turns: speed and heading become velocity components,
 * which Predict uses to shift the coordinates. The helper fills in those components, since setting
 * the speed alone would leave Predict without them. Headings run clockwise from north.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "positioning/model/TxVehicleLocation.h"

namespace {

using CPNL::TxVehicleLocation;

TxVehicleLocation moving(int heading, double speed, double lat = 0) {
  TxVehicleLocation location;
  location.m_nLat = lat;
  location.m_nHeading = static_cast<int16_t>(heading);
  location.m_nSpeed = speed;
  location.SpeedToVelocity();
  return location;
}

TEST(VehicleLocation, PredictsAlongItsVelocity) {
  TxVehicleLocation east = moving(90, 100);
  EXPECT_EQ(east.m_nVe, 100);
  EXPECT_EQ(east.m_nVn, 0);
  east.Predict(1000);
  EXPECT_EQ(east.m_nLon, 9);
  EXPECT_EQ(east.m_nLat, 0);

  // At 60 degrees a second of the same speed crosses twice as many units of longitude.
  TxVehicleLocation north = moving(90, 1000, 6000000);
  north.Predict(1000);
  EXPECT_NEAR(north.m_nLon, 200, 6);

  // Neither no time nor a very short one may shift the position, not even by a fraction.
  TxVehicleLocation still = moving(0, 1000);
  still.Predict(0);
  still.Predict(5);
  EXPECT_EQ(still.m_nLat, 0);
}

TEST(VehicleLocation, SpeedSurvivesTheWayThroughItsComponents) {
  for (int heading = 0; heading < 360; heading += 7) {
    TxVehicleLocation location = moving(heading, 2000);
    EXPECT_NEAR(location.VelocityToSpeed(), 2000, 4) << heading;
  }
}

// The method returns the quadrant, 0 to 3, and stores the heading as it looks when degrees of
// longitude are drawn as long as degrees of latitude. At 45 degrees north a heading of 45 becomes
// about 55, because the eastward part is divided by the cosine 0.71.
TEST(VehicleLocation, HeadingInDegreeCoordinatesLeansToTheEastAndWest) {
  for (int heading = 0; heading < 360; heading += 5) {
    for (const double lat : {0.0, 4500000.0, -6000000.0}) {
      TxVehicleLocation location = moving(heading, 0, lat);
      EXPECT_EQ(location.AdjustHeadingwithoutCoslat(), heading / 90);
      const double angle = heading * M_PI / 180;
      const double stretched =
          std::atan2(std::sin(angle) / std::cos(lat / 1e5 * M_PI / 180), std::cos(angle));
      // atan2 gives negative angles for westward headings; a full turn brings them into 0 to 360.
      const double expected = stretched < 0 ? stretched + 2 * M_PI : stretched;
      EXPECT_NEAR(location.m_nHeadingNoCoslat, expected * 180 / M_PI, 2) << heading << " " << lat;
    }
  }
}

TEST(VehicleLocation, NearnessIsStrict) {
  const TxVehicleLocation location;
  EXPECT_FALSE(location.CloseTo(location, 0));
  EXPECT_TRUE(location.CloseTo(location, 1));
}

}  // namespace
