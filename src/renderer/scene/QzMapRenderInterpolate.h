#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// Blends a width that a style gives for whole zoom levels, in pixels, into global units at any
// zoom.
class QzMapRenderInterpolate {
 public:
  explicit QzMapRenderInterpolate(float zoom)
      : viewZoom_(zoom > 0 ? std::min(zoom, maxZoom) : 0),
        blend_(viewZoom_ - std::floor(viewZoom_)),
        viewScale_(double(1u << ViewZoomLevel())) {}

  // The whole levels at which the two values are to be read.
  uint32_t ViewZoomLevel() const { return uint32_t(viewZoom_); }
  uint32_t BlendZoomLevel() const { return ViewZoomLevel() + 1; }

  // It never shrinks with the zoom, so a style must not fall by more than half a level.
  double Interpolate(double atView, double atBlend) const {
    return (atView + std::abs(atView - 2 * atBlend) * blend_) * viewScale_;
  }

 private:
  static constexpr float maxZoom = 30;  // the whole world is less than a pixel there

  float viewZoom_;
  double blend_;
  double viewScale_;
};
