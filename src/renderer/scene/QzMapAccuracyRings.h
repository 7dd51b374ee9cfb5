#pragma once

#include <deque>
#include <optional>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/config/QzMapConf.h"

// The rings that show how well the position is known. While it is coarse they ripple out to its
// radius and vanish; once it is accurate a few run from the old radius to the new, where one stays.
// Geometry is around the origin, in global units. For the drawing thread.
class QzMapAccuracyRings {
 public:
  struct Ring {
    Ring() = default;
    Ring(float fromRadius, float toRadius, float fromWidth, float toWidth)
        : startRadius(fromRadius),
          endRadius(toRadius),
          radius(fromRadius),
          startWidth(fromWidth),
          endWidth(toWidth),
          width(fromWidth) {}

    // False once it has passed its end, where it then stands.
    bool Travel(float distance);

    float startRadius = 0, endRadius = 0, radius = 0;
    float startWidth = 0, endWidth = 0, width = 0;  // half-widths in pixels
    QzMapVBOPtr<Qz::math::VertexTP3> strip;
  };

  QzMapAccuracyRings(Qz::Graphics::RenderInterfacePtr device, const QzMapConf& conf);

  // Coarse with a radius of 0 turns them off.
  void Start(bool accurate, float radius);
  // Once a frame: moves them on by the time of QzMapClock. A metre has so many global units.
  const std::deque<Ring>& Advance(float zoom, float unitsPerMeter);
  QzMapColor GetColor() const { return color_; }

 private:
  struct Mode {
    Mode(const QzMapConf& conf, const std::string& name);

    float startWidth, endWidth;
    float speed;                  // metres a second
    std::optional<float> period;  // seconds between rings; without, none follows the first
  };

  const Mode& CurrentMode() const { return accurate_ ? accurateMode_ : coarseMode_; }
  void Move(float distance);
  void Emit(float seconds, float speed);
  void BuildStrips(float widthScale);

  const Qz::Graphics::RenderInterfacePtr device_;
  const float roundError_;
  const QzMapColor color_;
  const Mode coarseMode_, accurateMode_;
  const uint32_t maxAccurateRings_;

  bool accurate_ = false;
  bool restarted_ = false;
  Ring pattern_;  // of the next ring
  std::deque<Ring> rings_;
  uint32_t arrivedRings_ = 0;  // and dropped, since the last start
  float untilNextRing_ = 0;    // seconds
  float builtWidthScale_ = 0;
  QzMapClock::time_point lastAdvance_;
};
