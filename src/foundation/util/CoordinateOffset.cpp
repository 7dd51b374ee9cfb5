#include "foundation/util/CoordinateOffset.h"

#include <cmath>
#include <mutex>
#include <numbers>

#include "foundation/util/Earth.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Navigation {
namespace {

using Foundation::Earth::radiansPerDegree;
using std::numbers::pi;

constexpr int outsideRegion = -1;

// Angles are counted in 1/1024 of an arc-second.
constexpr double unitsPerDegree = 3600 * 1024;
constexpr std::int64_t unitsNumerator = 4608, unitsDenominator = 125;  // per 1e-5 degree

constexpr double leastLongitude = 72.004, greatestLongitude = 137.8347;
constexpr double leastLatitude = 0.8293, greatestLatitude = 55.8271;
constexpr double centreLongitude = 105, centreLatitude = 35;

// The reference ellipsoid Krasovsky 1940.
constexpr double semiMajorAxis = 6378245;
constexpr double eccentricitySquared = 0.00669342162296594323;

constexpr std::int64_t dayMs = 24 * 3600 * 1000;
constexpr std::int64_t epochInWeekMs = 4 * dayMs;  // 1970 began on a Thursday

std::mutex noiseLock;  // guards the next
double casm_rr = 0;    // the last random number

// Seeds the random numbers with the time of the first fix.
void IniCasm(std::uint32_t time) { casm_rr = time == 0 ? 0.5 : std::fmod(time, 0.618); }

// The next random number, from 0 to below 1: the noise in metres.
double random_yj() {
  casm_rr = std::fmod(69621 * casm_rr + 0.7071, 2) / 2;
  return casm_rr;
}

// The sine by a short series: the frame is defined with it, not with the exact one.
double yj_sin2(double x) {
  double angle = std::fmod(std::abs(x), 2 * pi);
  bool isNegative = x < 0;
  if (angle > pi) {
    angle -= pi;
    isNegative = !isNegative;
  }
  double term = angle, sum = angle;
  for (int n = 3; n <= 11; n += 2) sum += term *= -angle * angle / (n * (n - 1));
  return isNegative ? -sum : sum;
}

// Two waves of the offset, in metres.
double sinePair(double x, double amplitude1, double frequency1, double amplitude2,
                double frequency2) {
  return (amplitude1 * yj_sin2(x * frequency1) + amplitude2 * yj_sin2(x * frequency2)) * 2 / 3;
}

// The offset to the east in metres, x degrees east and y degrees north of the centre.
double Transform_yj5(double x, double y) {
  return 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * std::sqrt(std::abs(x)) +
         sinePair(x, 20, 6 * pi, 20, 2 * pi) + sinePair(x, 20, pi, 40, pi / 3) +
         sinePair(x, 150, pi / 12, 300, pi / 30);
}

// The offset to the north, likewise.
double Transform_yjy5(double x, double y) {
  return -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * std::sqrt(std::abs(x)) +
         sinePair(x, 20, 6 * pi, 20, 2 * pi) + sinePair(y, 20, pi, 40, pi / 3) +
         sinePair(y, 160, pi / 12, 320, pi / 30);
}

// The square of the term by which the ellipsoid's radii change with the latitude.
double flattening(double latitude) {
  const double sine = yj_sin2(latitude * radiansPerDegree);
  return 1 - eccentricitySquared * sine * sine;
}

// Metres to the east as degrees of longitude.
double Transform_jy5(double latitude, double metres) {
  const double radius = semiMajorAxis / std::sqrt(flattening(latitude));
  return metres / (radius * std::cos(latitude * radiansPerDegree) * radiansPerDegree);
}

// Metres to the north as degrees of latitude.
double Transform_jyj5(double latitude, double metres) {
  const double radius =
      semiMajorAxis * (1 - eccentricitySquared) / std::pow(flattening(latitude), 1.5);
  return metres / (radius * radiansPerDegree);
}

// From 1e-5 degree, cut to the frame's own unit on the way.
double degreesOf(int coordinate) {
  return static_cast<double>(coordinate * unitsNumerator / unitsDenominator) / unitsPerDegree;
}

// The way back.
int coordinateOf(double degrees) {
  const auto units = static_cast<std::int64_t>(degrees * unitsPerDegree);
  return static_cast<int>(units * unitsDenominator / unitsNumerator);
}

// Adds offset and noise to coordinates in 1e-5 degree, if they lie in the region.
int Encrypt(int& latitude, int& longitude, std::uint32_t timeInWeek) {
  const double east = degreesOf(longitude), north = degreesOf(latitude);
  if (!isInShiftedRegion(north, east)) return outsideRegion;
  const double x = east - centreLongitude, y = north - centreLatitude;
  const double wave = yj_sin2(timeInWeek * radiansPerDegree);
  const double metresEast = Transform_yj5(x, y) + wave + random_yj();
  const double metresNorth = Transform_yjy5(x, y) + wave + random_yj();
  longitude = coordinateOf(east + Transform_jy5(north, metresEast));
  latitude = coordinateOf(north + Transform_jyj5(north, metresNorth));
  return 0;
}

// The same in degrees, under the lock.
int shift(double& latitude, double& longitude, std::uint32_t timeInWeek) {
  using Common::Util;
  int newLatitude = Util::ConvertCoordinate(latitude);
  int newLongitude = Util::ConvertCoordinate(longitude);
  const int result = Encrypt(newLatitude, newLongitude, timeInWeek);
  if (result != 0) return result;
  latitude = Util::ConvertCoordinate(newLatitude);
  longitude = Util::ConvertCoordinate(newLongitude);
  return 0;
}

}  // namespace

int EncryptGPS(double& latitude, double& longitude, std::int32_t time) {
  const std::int64_t timeMs = std::int64_t{static_cast<std::uint32_t>(time) * 100} * 10;
  const auto timeInWeek = static_cast<std::uint32_t>((timeMs + epochInWeekMs) % (7 * dayMs));
  const std::lock_guard lock(noiseLock);
  static bool isInitialised = false;
  if (!isInitialised) {
    Common::TaggedLog{"NavLocation"}("Initialize Encrypt");
    IniCasm(timeInWeek);
    isInitialised = true;
  }
  return shift(latitude, longitude, timeInWeek);
}

int s_ShiftLatLon(double& latitude, double& longitude) {
  const std::lock_guard lock(noiseLock);
  return shift(latitude, longitude, 0);
}

bool isInShiftedRegion(double latitude, double longitude) {
  return longitude >= leastLongitude && longitude <= greatestLongitude &&
         latitude >= leastLatitude && latitude <= greatestLatitude;
}

}  // namespace Qz::Navigation
