#pragma once

#include <optional>

#include "geometry/DM5Position.h"

// The vehicle's marker, as the camera, the culling and the annotations follow it. They call it on
// the drawing thread, except that GetPositionDM5 and SetPosition may come from the host's too.
class IQzMapVehicle {
 public:
  virtual ~IQzMapVehicle() = default;

  virtual Qz::math::DM5Position GetPositionDM5() const = 0;
  // Degrees, clockwise from north.
  virtual float GetHeading() const = 0;
  // Where the road ahead leads, if that is known.
  virtual std::optional<float> GetPredictiveHeading() const = 0;
  // In km/h.
  virtual float GetSpeed() const = 0;
  // Of its model.
  virtual float GetScale() const = 0;

  virtual void SetPosition(const Qz::math::DM5Position& position) = 0;
  virtual void SetElevationDM5(double elevation) = 0;
};
