#include "renderer/camera/QzMapCameraAttributes.h"

#include <algorithm>
#include <cmath>

#include "geometry/Angle.h"

using namespace Qz::math;

namespace {

using Record = QzMapCameraAttributes;

constexpr double Record::*numbers[] = {&Record::width,
                                       &Record::height,
                                       &Record::dotsPerInch,
                                       &Record::fov,
                                       &Record::zoom,
                                       &Record::zoomBias,
                                       &Record::predictiveZoom,
                                       &Record::predictiveDeclination,
                                       &Record::distance,
                                       &Record::range,
                                       &Record::heading,
                                       &Record::declination,
                                       &Record::verticalOffsetFactor,
                                       &Record::horizontalOffsetFactor,
                                       &Record::orientation,
                                       &Record::skyLowerFactor,
                                       &Record::billboardPerspective,
                                       &Record::annotationPerspective,
                                       &Record::annotationScale2D,
                                       &Record::annotationScale3D};

template <class Operation>
Record combine(Record a, const Record& b, Operation operation) {
  for (const auto field : numbers) a.*field = operation(a.*field, b.*field);
  a.origin = {operation(a.origin.X(), b.origin.X()), operation(a.origin.Y(), b.origin.Y()),
              operation(a.origin.ElevationMeters(), b.origin.ElevationMeters())};
  return a;
}

// The bounds are settings, and may be the wrong way round.
void setBetween(double& field, double value, double lower, double upper) {
  if (std::isfinite(value)) field = value < lower ? lower : std::min(value, upper);
}

}  // namespace

void Record::SetZoom(float value, double lower, double upper) {
  setBetween(zoom, value, lower, upper);
}

void Record::SetDeclination(double value, double lower, double upper) {
  setBetween(declination, value, lower, upper);
}

void Record::SetHeading(float value) {
  if (std::isfinite(value)) heading = value >= -180 && value < 180 ? value : wrapDeg<double>(value);
}

void Record::SetOrigin(const DM5Position& value) {
  static const double south = latToGlobal(-85), north = latToGlobal(85);
  if (!std::isfinite(value.X() + value.ElevationMeters()) || std::isnan(value.Y())) return;
  origin = value;
  origin.SetY(std::clamp(value.Y(), south, north));  // a pole's y is infinite
}

void Record::SetOriginElevation(double elevation) {
  if (std::isfinite(elevation)) origin.SetElevationMeters(elevation);
}

Record Record::Lerp(const Record& a, const Record& b, double t) {
  Record between = combine(a, b, [t](double from, double to) { return from + (to - from) * t; });
  for (const auto angle : {&Record::heading, &Record::declination, &Record::orientation})
    between.*angle = lerpDeg(a.*angle, b.*angle, t);
  return between;
}

Record operator*(const Record& a, double factor) {
  return combine(a, a, [factor](double value, double) { return value * factor; });
}

Record operator+(const Record& a, const Record& b) {
  return combine(a, b, [](double first, double second) { return first + second; });
}
