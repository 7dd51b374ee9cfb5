#pragma once

#include <array>
#include <vector>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapConf.h"

// Two circles around the vehicle that tell how far it can go: all beyond each is shaded, and a line
// follows its rim. Geometry is around the origin, in global units. For the drawing thread.
class QzMapRangeRings {
 public:
  struct Segment {
    QzMapParam<std::string> color, borderColor;
    uint32_t first = 0, count = 0;  // triangles of the shade
    float scale = 1;                // of shade and border, while it grows to a new radius
  };
  using Borders = std::array<QzMapVBOPtr<Qz::math::VertexTP3>, 2>;

  QzMapRangeRings(Qz::Graphics::RenderInterfacePtr device, const QzMapConf& conf);

  // A change of a few units is ignored.
  void SetRadii(const std::array<float, 2>& radii);
  // Goes this share of the way to the radii.
  void Approach(float share);

  // Null until there are radii.
  const QzMapVBOPtr<Qz::math::VertexP3>& GetVBO() const { return vbo_; }
  const std::array<Segment, 2>& GetSegments() const { return segments_; }
  // A strip each; null for a ring that is smaller than its line is wide.
  const Borders& GetBorders(float zoom, float distance);

 private:
  const Qz::Graphics::RenderInterfacePtr device_;
  const float roundError_;
  std::vector<float> borderWidths_;  // by zoom level, in global units

  std::array<float, 2> radii_{};
  std::array<Segment, 2> segments_;
  uint32_t quarterSteps_ = 0;
  QzMapVBOPtr<Qz::math::VertexP3> vbo_;
  Borders borders_;
  std::optional<float> builtBorderWidth_;
};
