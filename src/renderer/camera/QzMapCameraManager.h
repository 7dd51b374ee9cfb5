#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "renderer/camera/QzMapCamera.h"
#include "renderer/camera/QzMapCameraAnimation.h"
#include "renderer/camera/QzMapCameraFling.h"
#include "renderer/config/QzMapEnums.h"
#include "renderer/config/QzMapParam.h"

class IQzMapVehicle;
class QzMapConf;
class QzMapPath;

// Moves the camera of one view. Calls and gestures change a target; each Update blends towards it,
// follows the vehicle, lets flings run down and builds the frame's two cameras.
//
// It belongs to the drawing thread, except for the last group of members.
class QzMapCameraManager {
 public:
  using Pixel = Qz::math::Point<2, int>;
  using Point3d = Qz::math::Point3d;

  QzMapCameraManager(const std::shared_ptr<QzMapConf>& conf, uint32_t width, uint32_t height,
                     float dotsPerInch, uint32_t baseTileSize);

  // One frame. Without a vehicle there is nothing to follow.
  void Update(float seconds, const std::shared_ptr<const IQzMapVehicle>& vehicle);
  const QzMapCamera& GetMasterCamera() const { return master_; }
  // The same view one world's width away, for the tiles beyond the antimeridian.
  const QzMapCamera& GetSlaveCamera() const { return slave_; }
  bool IsAnimating() const;

  float GetZoom() const { return master_.GetZoom(); }
  float GetRange() const { return master_.GetRange(); }
  const Qz::math::DM5Position& GetLookAtPoint() const { return master_.GetOrigin(); }
  float GetScreenWidth() const { return master_.GetScreenWidth(); }
  float GetScreenHeight() const { return master_.GetScreenHeight(); }
  // The vehicle's in the heading-up modes, else north.
  float GetTargetHeading() const;

  // These start a blend.
  void SetZoom(float zoom);
  void ZoomBy(float levels) { SetZoom(float(target_.zoom) + levels); }
  // Also centres the ground under a pixel, and returns the point then looked at.
  Qz::math::LatLonHeight SetZoom(float zoom, uint32_t x, uint32_t y);
  void SetLookAtPoint(const Point3d& point);
  void SetLookAtPoint(const Point3d& point, float heading);
  // Shows a region in a rectangle of the screen, whose y counts from the bottom.
  void SetLookAtDiagonal(const Point3d& p0, const Point3d& p1, double x, double y, double width,
                         double height);
  void PanAlongPath(const QzMapPath& path);
  void SetOrientation(eOrientation orientation);
  void SetRenderingMode(eRenderingMode mode);
  void SetInteractionMode(eInteractionMode mode);
  // From what is on the screen to the target, in place of all other blends.
  void StartAnimation();

  // These start none.
  void SetPosition(const Qz::math::DM5Position& position);
  void SetElevation(double elevation) { target_.SetOriginElevation(elevation); }
  void SetScreenSize(uint32_t width, uint32_t height, float dotsPerInch);
  void BeginSmoothZoomIn() { smoothZoomRate_ = -float(*settings_.zoomSpeed); }
  void BeginSmoothZoomOut() { smoothZoomRate_ = float(*settings_.zoomSpeed); }
  void EndSmoothZoom() { smoothZoomRate_ = 0; }

  // With times, a fling has the finger's speed of the last 200 ms; without, that of the last frame.
  // Of the pinch value only the changes count.
  void HandleTouchEvent(eTouchEvent event, uint64_t milliseconds, const Pixel& pixel, float pinch);
  void HandleTouchEvent(eTouchEvent event, const Pixel& pixel, float pinch);

  // Any thread may call what follows.

  // A copy of the master camera.
  QzMapCamera PublishedCamera() const;
  // Nothing for a pixel above the horizon.
  std::optional<Qz::math::LatLonHeight> GetTouchLatLon(const Pixel& pixel) const;
  struct RegionFit {
    float zoom;
    Point3d lookAt;
  };
  // What shows a region in a rectangle as above: its limiting side, or else its diagonal, fitted.
  RegionFit CalcLookAtDiagonal(const Point3d& p0, const Point3d& p1, double x, double y,
                               double width, double height, bool fitAxes) const;

  eOrientation GetOrientation() const { return orientation_; }
  eRenderingMode GetRenderingMode() const { return renderingMode_; }
  eInteractionMode GetInteractionMode() const { return interactionMode_; }
  bool RenderingMode2D() const;
  double GetTargetDeclination(eRenderingMode mode) const;
  float GetTargetDeclination() const { return float(GetTargetDeclination(renderingMode_)); }

  // While the flag is set, until the next change of zoom, the tilt does not follow the zoom.
  void SetDeclinationTestFlg(bool fixed);
  bool DeclinationTestFlg() const;
  void SetDeclination3D(double degrees);
  // To be called before the setting is written; the next Update then starts a blend.
  void NotifyVerticalOffsetChange(double offset);
  void NotifyHorizontalOffsetChange(double offset);

  // The field of view along the diagonal, for so many degrees on the inch at the screen's centre.
  static double calcFOV(double degreesPerInch, double width, double height, double dotsPerInch);

 private:
  struct Settings {
    explicit Settings(const QzMapConf& conf);
    // Between the entries of the two nearest levels.
    double Declination3DAt(double zoom) const;

    QzMapParam<double> blendTime, zoomLowerBound, zoomUpperBound, zoomSpeed, eyeDistance,
        fovPerInch, declination2D, declinationLowerBound, declinationUpperBound, verticalOffset,
        horizontalOffset, skyLower, annotationScale2D, annotationScale3D, predictiveZoom,
        predictiveDeclination, zoomSensitivity, friction, headingSensitivity,
        declinationSensitivity;
    std::vector<QzMapParam<double>> declinations3D;  // by zoom level
  };

  // What a finger did between two events.
  struct Variance {
    uint64_t milliseconds = 0;
    Qz::math::Vec3d pan;
    double heading = 0;
    double declination = 0;
  };

  struct Touch {
    uint64_t milliseconds = 0;
    Pixel pixel;
    Qz::math::Ray<3, float> ray;
    float pinch = 0;
  };

  QzMapCameraAttributes InitialRecord(const QzMapConf& conf, uint32_t width, uint32_t height,
                                      float dotsPerInch, uint32_t baseTileSize) const;
  void SetScreen(QzMapCameraAttributes& record, uint32_t width, uint32_t height,
                 float dotsPerInch) const;
  void CopySettings(QzMapCameraAttributes& record) const;
  void SetTargetZoom(float zoom);
  // As a finger or its fling does. A blend that runs goes along, or it would hold the map back.
  void MoveTarget(const Qz::math::Vec3d& step, double levels = 0);
  void StartAnimation(const char* cause);
  void ClearAnimations(const char* cause);
  bool HeadingIsPrescribed() const;

  // The steps of a frame.
  void FollowZoomWithDeclination();
  void ReadVehicle(const IQzMapVehicle& vehicle);
  void FollowVehicle(const IQzMapVehicle& vehicle);
  QzMapCameraAttributes AdvanceBlends(double seconds);
  void UpdateCameras(const QzMapCameraAttributes& record);

  // Gestures. The time step is missing for events without times.
  void HandleTouch(eTouchEvent event, std::optional<uint64_t> timeStep, const Pixel& pixel,
                   float pinch);
  void PanCamera(eTouchEvent event, std::optional<uint64_t> timeStep, const Touch& touch);
  void OrbitCamera(eTouchEvent event, std::optional<uint64_t> timeStep, const Pixel& pixel);
  void AddSample(const Variance& sample);
  void StartFlingFromSamples(double frameSeconds);
  void RunFlings(double seconds);
  // A finger, or its fling, running or about to start, would carry the camera off its goal.
  void StopSliding();

  const Settings settings_;
  double declination3D_;  // for the zoom of the moment

  std::atomic<eInteractionMode> interactionMode_ = eInteractionMode_PanAndZoom;
  std::atomic<eRenderingMode> renderingMode_ = eRenderingMode_3DNorthUp;
  std::atomic<eOrientation> orientation_ = eOrientation_PortraitBottom;
  std::atomic<bool> blendWanted_ = false;

  QzMapCameraAttributes target_;
  std::deque<QzMapCameraAnimation> blends_;
  QzMapCamera master_;
  QzMapCamera slave_;
  float smoothZoomRate_ = 0;  // levels a second
  float vehicleHeading_ = 0;
  float predictiveZoom_ = 0;
  float predictiveDeclination_ = 0;
  bool jumped_ = false;  // the target moved without a blend, in this frame or since

  bool touching_ = false;
  bool sentAway_ = false;  // to a place, by a call, and not caught by a finger since
  Touch lastTouch_;
  std::deque<Variance> touchSamples_;  // the newest first
  QzMapCameraFling<Qz::math::Vec3d> panFling_;
  QzMapCameraFling<double> headingFling_;
  QzMapCameraFling<double> declinationFling_;

  mutable std::mutex mutex_;  // guards what follows
  QzMapCamera published_;
  double targetDeclination3D_;
  bool declinationFixed_ = false;
};
