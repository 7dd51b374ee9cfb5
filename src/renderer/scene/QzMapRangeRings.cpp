/*
 * Shades all outside two circles and draws a line along each rim. SetRadii builds both shades into
 * one buffer and sets the scales so that the rings keep their old size at first; Approach then
 * brings the scales towards 1. GetBorders makes the lines on demand, as their width depends on the
 * view, and keeps them until that width or the radii change.
 */
#include "renderer/scene/QzMapRangeRings.h"

#include <algorithm>
#include <cmath>

#include "geometry/GlobalCoordinates.h"
#include "renderer/scene/QzMapCircle.h"

using namespace Qz::math;

namespace {

constexpr float radiusTolerance = 5;
constexpr double reach = 2.0 * MaxGlobalCoordinate();

// All between a circle and a square around the world: a fan from each corner of the square to its
// quarter of the circle, and a triangle along each side.
void addShade(std::vector<VertexP3>& vertices, const Polyline& circle) {
  const Point3d square[] = {
      {reach, reach, 0}, {-reach, reach, 0}, {-reach, -reach, 0}, {reach, -reach, 0}};
  const auto addTriangle = [&](std::initializer_list<Point3d> corners) {
    for (const Point3d& corner : corners) addVertex(vertices, corner);
  };
  // The last quarter reads circle[4 * steps], so one corner more than four times the steps is
  // needed: 33 corners give 8 steps. The circle has to start on the x axis and turn towards y to
  // match the square.
  const size_t steps = circle.size() / 4;
  for (size_t quarter = 0; quarter < 4; ++quarter) {
    const size_t end = (quarter + 1) * steps;
    for (size_t i = end - steps; i < end; ++i) {
      addTriangle({square[quarter], circle[i + 1], circle[i]});
    }
    addTriangle({square[quarter], square[(quarter + 1) % 4], circle[end]});
  }
}

}  // namespace

QzMapRangeRings::QzMapRangeRings(Qz::Graphics::RenderInterfacePtr device, const QzMapConf& conf)
    : device_(std::move(device)),
      roundError_(float(std::abs(*conf.GetParam<double>("vehicle.range_rings.round_error")))) {
  for (size_t i = 0; i < segments_.size(); ++i) {
    const std::string number = std::to_string(i + 1);
    segments_[i].color = conf.GetParam<std::string>("vehicle.range_rings.color" + number);
    segments_[i].borderColor =
        conf.GetParam<std::string>("vehicle.range_rings.border_color" + number);
  }
  for (const auto& width : conf.GetArray<double>("vehicle.range_rings.border_width")) {
    // The width doubles with each level: 3, 3 and 4 are kept as 3, 6 and 16.
    borderWidths_.push_back(std::ldexp(float(*width), int(borderWidths_.size())));
  }
}

void QzMapRangeRings::SetRadii(const std::array<float, 2>& radii) {
  const auto keeps = [&](int i) {
    // Compares with the radii last built, so small changes add up until they count. A change of
    // 5.9 is cut to 5 and still ignored.
    return std::trunc(std::abs(radii[i] - radii_[i])) <= radiusTolerance;
  };
  if (vbo_ && keeps(0) && keeps(1)) return;

  quarterSteps_ = QzMapCircle::QuarterStepsFor(std::max(radii[0], radii[1]), roundError_);
  const auto vertices = std::make_shared<std::vector<VertexP3>>();
  for (size_t i = 0; i < segments_.size(); ++i) {
    Segment& segment = segments_[i];
    // Going from 1000 to 2000 at scale 1 gives 0.5, and Approach(0.5) then makes it 0.75. This
    // needs the old radii_, so they are replaced only after the loop.
    if (vbo_) segment.scale *= radii_[i] / radii[i];
    segment.first = uint32_t(vertices->size());
    addShade(*vertices, QzMapCircle(radii[i], quarterSteps_).Corners());
    segment.count = uint32_t(vertices->size()) - segment.first;
  }
  radii_ = radii;
  vbo_ = std::make_shared<QzMapVBO<VertexP3>>(device_, vertices);
  // The width may stay the same while the radii change, so the borders have to be forced anew.
  builtBorderWidth_.reset();
}

void QzMapRangeRings::Approach(float share) {
  for (Segment& segment : segments_) segment.scale += share * (1 - segment.scale);
}

const QzMapRangeRings::Borders& QzMapRangeRings::GetBorders(float zoom, float distance) {
  if (!vbo_ || borderWidths_.empty()) return borders_;
  // Rounds to the nearest level, such as 2.6 to 3, and stays at the last width beyond the list.
  const size_t level =
      std::min<size_t>(QzMapTruncate<uint32_t>(zoom + 0.5), borderWidths_.size() - 1);
  const float width = borderWidths_[level] * distance;
  if (width == builtBorderWidth_) return borders_;
  builtBorderWidth_ = width;
  for (size_t i = 0; i < borders_.size(); ++i) {
    borders_[i] = radii_[i] > width ? QzMapCircle(radii_[i], quarterSteps_).MakeLine(device_, width)
                                    : nullptr;
  }
  return borders_;
}
