/*
 * Works out where the sun, the moon and the stars stand for a time and place. The constructor
 * fills the buffers, with the stars already turned to their places and the sun and the moon on the
 * z axis. Update then finds the positions of these two from the date and makes a matrix for each
 * buffer. The hour only turns the sky as a whole; sun and moon move among the stars in steps of a
 * day.
 */
#include "renderer/scene/QzMapEphemeris.h"

#include <algorithm>
#include <numbers>
#include <span>

#include "renderer/config/QzMapColor.h"
#include "renderer/scene/QzMapStars.h"

using namespace Qz::math;
using std::numbers::pi;

namespace {

constexpr double arcSecond = toRadians(1.0 / 3600);
constexpr double sunDiameter = 1900 * arcSecond;
constexpr double moonDiameter = 1860 * arcSecond;
constexpr double starDiameter = 500 * arcSecond;  // at a brightness of 1

constexpr int cellsPerRow = 5;
constexpr int moonPhases = 24;
constexpr int discCell = 24;

// Orbits follow Paul Schlyter's "How to compute planetary positions", without perturbations. Their
// angles are degrees.
struct Orbit {
  double node, inclination, perihelion, eccentricity, meanAnomaly;
};
struct Equatorial {
  double rightAscension, declination;
};

Orbit sunOrbit(int day) {
  return {0, 0, 282.9404 + 4.70935e-5 * day, 0.016709 - 1.151e-9 * day,
          356.047 + 0.9856002585 * day};
}

Orbit moonOrbit(int day) {
  return {125.1228 - 0.0529538083 * day, 5.1454, 318.0634 + 0.1643573223 * day, 0.0549,
          115.3654 + 13.0649929509 * day};
}

// 1 January 2000 is day 1.
int dayNumber(const std::tm& time) {
  const int64_t year = int64_t(time.tm_year) + 1900, month = time.tm_mon + 1;
  // The divisions must drop their fractions, which makes the leap days come out: 1 March 2000
  // gives 734000 - 3501 + 91 + 1 - 730530 = 61, after months of 31 and 29 days.
  return int(367 * year - 7 * (year + (month + 9) / 12) / 4 + 275 * month / 9 + time.tm_mday -
             730530);
}

// Kepler's equation by Newton's method. For orbits this round, three steps reach the last digit.
double eccentricAnomaly(double mean, double e) {
  double anomaly = mean + e * std::sin(mean) * (1 + e * std::cos(mean));
  for (int step = 0; step < 3; ++step) {
    anomaly -= (anomaly - e * std::sin(anomaly) - mean) / (1 - e * std::cos(anomaly));
  }
  return anomaly;
}

Equatorial positionOn(const Orbit& orbit, double obliquity) {
  const double e = orbit.eccentricity;
  const double anomaly = eccentricAnomaly(toRadians(orbit.meanAnomaly), e);
  // The angle along the orbit from its nearest point, plus that point's own angle from the node.
  // The distance isn't needed, so a unit vector goes on from here.
  const double fromNode =
      std::atan2(std::sqrt(1 - e * e) * std::sin(anomaly), std::cos(anomaly) - e) +
      toRadians(orbit.perihelion);
  const Matrixd toEquator = Matrixd(RotateXDeg<double>(obliquity)) *
                            Matrixd(RotateZDeg<double>(orbit.node)) *
                            Matrixd(RotateXDeg<double>(orbit.inclination));
  const Vec3d p = transform(toEquator, Vec3d(std::cos(fromNode), std::sin(fromNode), 0));
  // Rounding can push z just past 1, where asin would give no number.
  return {std::atan2(p.y(), p.x()), std::asin(std::clamp(p.z(), -1.0, 1.0))};
}

// Turns the z axis onto a place of the sky.
Matrixf turnTo(const Equatorial& place) {
  // The y axis is the pole: a declination of 90 degrees leads to it, and at declination 0 a right
  // ascension of 90 degrees leads to x.
  return Matrixf(RotateYRad<float>(float(place.rightAscension))) *
         Matrixf(RotateXRad<float>(float(-place.declination)));
}

// A square around the z axis that faces the origin, as a strip.
std::array<TexturedPoint, 4> quadOf(double diameter, int cell) {
  const double side = std::sin(diameter / 2), z = std::cos(diameter / 2);
  // Cells count along the rows from the one with the highest v: cell 0 is column 0, row 4, and
  // cell 24 is column 4, row 0.
  const int column = cell % cellsPerRow, row = cellsPerRow - 1 - cell / cellsPerRow;
  const auto corner = [&](int x, int y) {
    return TexturedPoint({x ? side : -side, y ? side : -side, z},
                         {double(column + x) / cellsPerRow, double(row + y) / cellsPerRow});
  };
  return {corner(0, 0), corner(0, 1), corner(1, 0), corner(1, 1)};
}

std::shared_ptr<std::vector<VertexTP3>> discVertices(double diameter, int cell) {
  auto vertices = std::make_shared<std::vector<VertexTP3>>();
  for (const TexturedPoint& corner : quadOf(diameter, cell)) addVertex(*vertices, corner);
  return vertices;
}

std::shared_ptr<std::vector<VertexCTP3>> starVertices(double exaggeration, uint32_t maxStars) {
  const auto stars =
      std::span(QzMapStar::brightest).first(std::min<size_t>(maxStars, QzMapStar::count));
  auto vertices = std::make_shared<std::vector<VertexCTP3>>();
  vertices->reserve(6 * stars.size());
  for (const QzMapStar& star : stars) {
    // Magnitude -2 gives 1, magnitude 3 gives 0.41 and an alpha of 105, magnitude 8 gives 0. The
    // byte for alpha needs magnitudes within -2 to 8.
    const double brightness = std::exp2((8 - star.magnitude) / 10) - 1;
    const QzMapColor color(255, 255, 255, uint8_t(brightness * 255));
    const Matrixf place = turnTo({star.rightAscension, star.declination});
    const auto quad = quadOf(exaggeration * starDiameter * brightness, discCell);
    for (const int corner : {0, 1, 3, 0, 3, 2}) {
      const auto& [position, texCoord] = quad[corner];
      addVertex(*vertices, transform(place, Point3f(position)), texCoord, color.Packed());
    }
  }
  return vertices;
}

}  // namespace

QzMapEphemeris::QzMapEphemeris(const Qz::Graphics::RenderInterfacePtr& device, double exaggeration,
                               uint32_t maxStars)
    : moonDiameter_(exaggeration * moonDiameter),
      starfieldVBO_(
          std::make_shared<QzMapVBO<VertexCTP3>>(device, starVertices(exaggeration, maxStars))),
      sunVBO_(std::make_shared<QzMapVBO<VertexTP3>>(
          device, discVertices(exaggeration * sunDiameter, discCell))),
      moonVBO_(std::make_shared<QzMapVBO<VertexTP3>>(device, discVertices(moonDiameter_, 0))) {}

bool QzMapEphemeris::Update(const std::tm* time, double latitude, double longitude) {
  // Without a time, matrices and phase stay as they were.
  if (!time) return false;
  const int day = dayNumber(*time);
  const double obliquity = 23.4393 - 3.563e-7 * day;
  const Equatorial sun = positionOn(sunOrbit(day), obliquity);
  const Equatorial moon = positionOn(moonOrbit(day), obliquity);

  const double hours = time->tm_hour + time->tm_min / 60.0 + time->tm_sec / 3600.0;
  const double siderealTime =
      longitude + toRadians(wrapDeg(98.9818 + 0.985647352 * day + 15 * hours));
  // First the sky turns about the pole, then the pole tips from the zenith towards the north: not
  // at all at latitude 90, down to the horizon at 0.
  starfieldMatrix_ = Matrixf(RotateXRad<float>(float(latitude - pi / 2))) *
                     Matrixf(RotateYRad<float>(float(-siderealTime)));
  sunMatrix_ = starfieldMatrix_ * turnTo(sun);
  moonMatrix_ = starfieldMatrix_ * turnTo(moon);

  const Vec3d toSun(transform(sunMatrix_, Vec3f(0, 0, 1)));
  sunAzimuth_ = std::atan2(toSun.x(), toSun.z());
  sunElevation_ = -std::atan2(toSun.y(), std::hypot(toSun.x(), toSun.z()));

  const double turns = (sun.rightAscension - moon.rightAscension) / (2 * pi);
  // A moon a quarter turn ahead of the sun gives -0.25 turns, then 0.75 and phase 18. The
  // remainder catches a fraction that rounds up to 1.
  const int phase = int((turns - std::floor(turns)) * moonPhases) % moonPhases;
  // The matrices are new all the same; false here only says that the moon's quad keeps its cell.
  if (phase == moonPhase_) return false;
  moonPhase_ = phase;
  moonVBO_->Update(discVertices(moonDiameter_, phase), 0);
  return true;
}
