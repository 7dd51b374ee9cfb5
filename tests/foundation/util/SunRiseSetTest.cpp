/*
 * Checks the hours of sunrise and sunset, given in UTC as fractions, against fixed values and
 * against the mirrored season of the other hemisphere.
 */
#include <gtest/gtest.h>

#include "foundation/util/SunRiseSet.h"

namespace {

TEST(SunRiseSet, TellsTheHoursInUtc) {
  // 120 degrees east are 120 / 15 = 8 hours: 6.04 - 8 + 24 = 22.04. Where the sun doesn't cross
  // the horizon, both hours are equal, near midnight if it stays up and near noon if not.
  const struct {
    int year, month, day;
    float latitude, longitude, rise, set;
  } cases[] = {
      {2013, 3, 21, 45, 0, 6.04f, 18.55f},
      {2013, 3, 21, 45, 120, 22.04f, 10.55f},  // eight hours earlier, over midnight
      {2013, 3, 21, 0, 0, 6.12f, 18.12f},
      {2013, 6, 21, 80, 0, 0.03f, 0.03f},     // the sun stays up
      {2013, 12, 21, 80, 0, 11.97f, 11.97f},  // and down
  };
  for (const auto& c : cases) {
    float rise, set;
    GenSunRiseSetInGMT(c.year, c.month, c.day, c.latitude, c.longitude, rise, set);
    EXPECT_NEAR(rise, c.rise, 0.01) << c.month << " " << c.latitude;
    EXPECT_NEAR(set, c.set, 0.01) << c.month << " " << c.latitude;
  }
}

TEST(SunRiseSet, TwilightLengthensTheSouthernDayToo) {
  float rise, set, northernRise, northernSet;
  GenSunRiseSetInGMT(2013, 12, 21, -45, 0, rise, set);
  GenSunRiseSetInGMT(2013, 6, 21, 45, 0, northernRise, northernSet);
  EXPECT_NEAR(set - rise, northernSet - northernRise, 0.05);
}

}  // namespace
