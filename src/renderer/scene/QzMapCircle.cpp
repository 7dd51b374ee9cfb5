/*
 * Builds a closed polygon around the origin and turns its outline into a textured strip;
 * QuarterStepsFor finds a number of steps to give the constructor.
 */
#include "renderer/scene/QzMapCircle.h"

#include <algorithm>
#include <numbers>

#include "geometry/Strips.h"

using namespace Qz::math;
using std::numbers::pi;

namespace {

constexpr uint32_t minSteps = 2, maxSteps = 256;
constexpr double maxTurnDegrees = 45;

}  // namespace

uint32_t QzMapCircle::QuarterStepsFor(double radius, double error) {
  if (!(radius > error)) return minSteps;
  // A side over an angle a strays by radius * (1 - cos(a / 2)). Radius 100 and error 1 give 5.55,
  // so 6 steps.
  const double steps = std::ceil(pi / 4 / std::acos(std::clamp(1 - error / radius, -1.0, 1.0)));
  // An error of 0 divides by zero above; infinity fails this test and gives 256 without the cast.
  return steps < maxSteps ? std::max(uint32_t(steps), minSteps) : maxSteps;
}

QzMapCircle::QzMapCircle(double radius, uint32_t quarterSteps) {
  for (uint32_t i = 0; i < 4 * quarterSteps; ++i) {
    const double angle = pi / 2 * i / quarterSteps;
    corners_.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  // Repeated exactly, as the computed sine of a full turn isn't quite 0.
  corners_.emplace_back(radius, 0, 0);
}

QzMapVBOPtr<VertexTP3> QzMapCircle::MakeLine(const Qz::Graphics::RenderInterfacePtr& device,
                                             double halfWidth) const {
  const auto strip = edgeToTriStrip(corners_, halfWidth, maxTurnDegrees);
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  vertices->reserve(strip->size());
  for (const TexturedPoint& point : *strip) addVertex(*vertices, point);
  return std::make_shared<QzMapVBO<VertexTP3>>(device, vertices);
}
