/*
 * Checks that EncryptGPS moves positions inside its region by the expected offset and returns 0,
 * and that it refuses others without touching them.
 */
#include <gtest/gtest.h>

#include "foundation/util/CoordinateOffset.h"

namespace {

using Qz::Navigation::EncryptGPS;

TEST(CoordinateOffset, MovesFixesOfItsRegionOnly) {
  // Offsets of the frame, in 1e-5 degree; the noise is up to 2 metres.
  const struct {
    double latitude, longitude;
    int north, east;
  } cases[] = {{39.9, 116.4, 140, 624}, {31.2, 121.5, -203, 443}, {22.5, 114.1, -268, 512}};
  for (const auto& [latitude, longitude, north, east] : cases) {
    double newLatitude = latitude, newLongitude = longitude;
    EXPECT_EQ(EncryptGPS(newLatitude, newLongitude, 1'711'929'600), 0);
    // Two metres are about 1.8 units of latitude, so 4 leaves room for noise and rounding.
    EXPECT_NEAR((newLatitude - latitude) * 1e5, north, 4) << latitude;
    EXPECT_NEAR((newLongitude - longitude) * 1e5, east, 4) << longitude;
  }
  // The second has a longitude that occurs inside the region but a southern latitude; the last is
  // no position on Earth at all.
  const std::pair<double, double> elsewhere[] = {
      {52.52, 13.4}, {-33, 116}, {0, 0}, {1e300, -1e300}};
  for (const auto& [latitude, longitude] : elsewhere) {
    double newLatitude = latitude, newLongitude = longitude;
    EXPECT_NE(EncryptGPS(newLatitude, newLongitude, 0), 0);
    EXPECT_EQ(newLatitude, latitude);
    EXPECT_EQ(newLongitude, longitude);
  }
}

}  // namespace
