#pragma once

#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/config/QzMapConf.h"

// A vehicle that stands where a test puts it.
struct TestVehicle : IQzMapVehicle {
  Qz::math::DM5Position GetPositionDM5() const override { return position; }
  float GetHeading() const override { return heading; }
  std::optional<float> GetPredictiveHeading() const override { return headingAhead; }
  float GetSpeed() const override { return speed; }
  float GetScale() const override { return 1; }
  void SetPosition(const Qz::math::DM5Position& to) override { position = to; }
  void SetElevationDM5(double elevation) override { position.SetElevationMeters(elevation); }

  Qz::math::DM5Position position;
  float heading = 0;
  std::optional<float> headingAhead;
  float speed = 0;
};

// The camera of a view of 800 by 600 pixels with the built-in settings, and the vehicle at its
// centre.
struct TestView {
  using Point3d = Qz::math::Point3d;

  TestView() { vehicle->position = Camera().GetOrigin(); }

  const QzMapCamera& Camera() const { return cameras->GetMasterCamera(); }
  Point3d Centre() const { return Camera().GetOrigin().Raw(); }
  void Run(int frames, float seconds = 0.02f) {
    while (frames-- > 0) cameras->Update(seconds, vehicle);
  }
  // Ends any blend, and lets the tilt follow the zoom.
  void Settle() { Run(3, 5); }

  // Where a point in the eye's frame is drawn, in pixels from the top left.
  Qz::math::Point2f OnScreen(const Qz::math::Matrixf& view,
                             const Qz::math::Point3f& point = {}) const {
    const auto device = transform(*Camera().GetProjectionMatrixPtr() * view, point);
    return {(device.x() + 1) * 400, (1 - device.y()) * 300};
  }
  Qz::math::Point2f PixelOf(const Point3d& global) const {
    return OnScreen(Camera().GetViewMatrix(Qz::math::DM5Position(Camera().WrapForCamera(global))));
  }
  Point3d GroundAt(int x, int y) const {
    return Qz::math::DM5Position(cameras->GetTouchLatLon({x, y}).value()).Raw();
  }

  QzMapConfPtr conf = QzMapConf::DefaultView();
  std::shared_ptr<QzMapCameraManager> cameras =
      std::make_shared<QzMapCameraManager>(conf, 800, 600, 160, 256);
  std::shared_ptr<TestVehicle> vehicle = std::make_shared<TestVehicle>();
};

inline bool closeTo(const Qz::math::Point2f& pixel, float x, float y, float tolerance = 0.5f) {
  return magnitude(pixel - Qz::math::Point2f(x, y)) <= tolerance;
}
