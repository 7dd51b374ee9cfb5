#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "renderer/config/QzMapConf.h"
#include "renderer/scene/QzMapEphemeris.h"
#include "renderer/scene/QzMapPreethamSkyDome.h"

// Keeps a view's sky in step with the time and the place looked at. For the drawing thread.
class QzMapCanvasSky {
 public:
  QzMapCanvasSky(const Qz::Graphics::RenderInterfacePtr& device, const QzMapConf& conf);

  // Once a frame, with the seconds since 1970; it computes once a minute. Degrees.
  void Update(int64_t now, double latitude, double longitude);
  // The next Update computes.
  void Invalidate() { computedAt_.reset(); }

  const QzMapPreethamSkyDome& Dome() const { return dome_; }
  const QzMapEphemeris& Ephemeris() const { return ephemeris_; }
  QzMapColor GroundColor() const { return QzMapColor(*groundColor_); }
  // For an elevation of the sun as the ephemeris gives it.
  double Turbidity(double sunElevation) const;

 private:
  const QzMapParam<double> artificialTime_;  // seconds that each frame adds to the clock
  const QzMapParam<double> horizonTurbidity_, dayTurbidity_, nightTurbidity_, turbiditySlope_;
  const QzMapParam<double> alphaScale_;
  const QzMapParam<std::string> groundColor_;
  QzMapPreethamSkyDome dome_;
  QzMapEphemeris ephemeris_;
  int64_t artificialSeconds_ = 0;
  std::optional<int64_t> computedAt_;
};
