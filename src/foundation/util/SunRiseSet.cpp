#include "foundation/util/SunRiseSet.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double pi = 3.141592653589793;
constexpr double tpi = 2 * pi;
constexpr double rads = pi / 180;

constexpr double SunDia = 0.53;        // the sun's apparent diameter, degrees
constexpr double AirRefr = 34.0 / 60;  // refraction at the horizon, degrees
constexpr double civilTwilight = 6;    // how far below the horizon it ends, degrees

// Days since noon of 1 January 2000.
double FNday(int32_t year, int32_t month, int32_t day, double hour) {
  const int32_t days = 367 * year - 7 * (year + (month + 9) / 12) / 4 + 275 * month / 9 + day;
  return days - 730531.5 + hour / 24;
}

// The same angle within [0, 2 pi).
double FNrange(double angle) {
  const double turns = angle / tpi;
  const double rest = tpi * (turns - std::trunc(turns));
  return rest < 0 ? rest + tpi : rest;
}

struct Sun {
  double meanLongitude;
  double eclipticLongitude;
};

Sun FNsun(double days) {
  const double longitude = FNrange(280.461 * rads + 0.9856474 * rads * days);
  const double anomaly = FNrange(357.528 * rads + 0.9856003 * rads * days);
  return {longitude, FNrange(longitude + 1.915 * rads * std::sin(anomaly) +
                             0.02 * rads * std::sin(2 * anomaly))};
}

// Half the time, as an angle, for which the sun's centre is above the horizon lowered by a
// correction.
double hourAngle(double latitude, double declination, double correction) {
  const double product = std::tan(declination + correction) * std::tan(latitude * rads);
  if (product > 0.99999) return pi;  // it doesn't go below
  return std::asin(std::max(product, -1.0)) + pi / 2;
}

// Of sunrise. The correction lengthens the day on both halves of the globe.
double f0(double latitude, double declination) {
  const double correction = rads * (AirRefr + 0.5 * SunDia);
  return hourAngle(latitude, declination, latitude < 0 ? -correction : correction);
}

// Of the end of civil twilight.
double f1(double latitude, double declination) {
  const double correction = rads * civilTwilight;
  return hourAngle(latitude, declination, latitude < 0 ? -correction : correction);
}

float withinDay(double hours) {
  const float result = static_cast<float>(hours);
  if (result >= 24) return result - 24;
  return result < 0 ? result + 24 : result;
}

}  // namespace

SunCourse GenSunRiseSetInGMT(int32_t year, int32_t month, int32_t day, float latitude,
                             float longitude, float& rise, float& set) {
  const double days = FNday(year, month, day, 12);
  const Sun sun = FNsun(days);
  const double obliquity = 23.439 * rads - 0.0000004 * rads * days;
  const double rightAscension = std::atan2(std::cos(obliquity) * std::sin(sun.eclipticLongitude),
                                           std::cos(sun.eclipticLongitude));
  const double declination = std::asin(std::sin(obliquity) * std::sin(sun.eclipticLongitude));

  double difference = sun.meanLongitude - rightAscension;
  if (difference < pi) difference += tpi;
  const double equationOfTime = 1440 * (1 - difference / tpi);  // minutes

  const double sunrise = f0(latitude, declination);
  const double twilight = 12 * (f1(latitude, declination) - sunrise) / pi;
  const double noon = 12 - longitude / 15.0 + equationOfTime / 60;
  rise = withinDay(noon - 12 * sunrise / pi);
  set = withinDay(noon + 12 * sunrise / pi + twilight);
  if (sunrise >= pi) return SunCourse::StaysUp;
  return sunrise > 0 ? SunCourse::RisesAndSets : SunCourse::StaysDown;
}
