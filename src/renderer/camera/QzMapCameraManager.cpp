#include "renderer/camera/QzMapCameraManager.h"

#include <algorithm>
#include <cmath>

#include "foundation/log/TopicLog.h"
#include "geometry/Angle.h"
#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/config/QzMapConf.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic cameraTopic("QzMapCamera");
const Qz::Foundation::Topic wrapTopic("CameraWrap");

constexpr double world = MaxGlobalCoordinate();
constexpr double lastDeclinationLevel = 16;
constexpr double usualDeclination3D = -45;
// A smaller change of position or heading is no movement.
constexpr double leastJump = 0.0001;

bool isFlat(eRenderingMode mode) {
  return mode >= eRenderingMode_2D && mode <= eRenderingMode_2DHeadingUp;
}
bool isNorthUp(eRenderingMode mode) {
  return mode == eRenderingMode_3DNorthUp || mode == eRenderingMode_2DNorthUp;
}
bool isHeadingUp(eRenderingMode mode) {
  return mode == eRenderingMode_3DHeadingUp || mode == eRenderingMode_2DHeadingUp;
}

// The way to the copy of the world that lies beyond the nearer antimeridian.
double toOtherCopy(const QzMapCameraAttributes& record) {
  return record.origin.X() > world / 2 ? -world : world;
}

QzMapCameraAttributes shifted(QzMapCameraAttributes record, double x) {
  record.origin.SetX(record.origin.X() + x);
  return record;
}

LatLonHeight toLatLon(const Point3d& global) {
  LatLonHeight position(globalToLat(global), globalToLon(global), global.z());
  if (!position.Valid()) position.Wrap();
  return position;
}

}  // namespace

QzMapCameraManager::Settings::Settings(const QzMapConf& conf)
    : blendTime(conf.GetParam<double>("view.default_blend_time")),
      zoomLowerBound(conf.GetParam<double>("view.default_zoom_lower_bound")),
      zoomUpperBound(conf.GetParam<double>("view.default_zoom_upper_bound")),
      zoomSpeed(conf.GetParam<double>("view.default_zoom_speed")),
      eyeDistance(conf.GetParam<double>("view.default_eye_distance")),
      fovPerInch(conf.GetParam<double>("view.default_fov_per_inch")),
      declination2D(conf.GetParam<double>("view.default_declination_2d")),
      declinationLowerBound(conf.GetParam<double>("view.default_declination_lower_bound")),
      declinationUpperBound(conf.GetParam<double>("view.default_declination_upper_bound")),
      verticalOffset(conf.GetParam<double>("view.default_vertical_offset")),
      horizontalOffset(conf.GetParam<double>("view.default_horizontal_offset")),
      skyLower(conf.GetParam<double>("sky.lower")),
      annotationScale2D(conf.GetParam<double>("view.default_annotation_scale_2d")),
      annotationScale3D(conf.GetParam<double>("view.default_annotation_scale_3d")),
      predictiveZoom(conf.GetParam<double>("view.predictive_zoom")),
      predictiveDeclination(conf.GetParam<double>("view.predictive_declination")),
      zoomSensitivity(conf.GetParam<double>("touch.zoom_sensitivity")),
      friction(conf.GetParam<double>("touch.friction_factor")),
      headingSensitivity(conf.GetParam<double>("touch.heading_sensitivity")),
      declinationSensitivity(conf.GetParam<double>("touch.declination_sensitivity")),
      declinations3D(conf.GetArray<double>("view.default_declination_3d")) {
  if (declinations3D.empty())
    declinations3D.push_back(conf.GetParamNoLog<double>("view.default_declination_3d"));
}

double QzMapCameraManager::Settings::Declination3DAt(double zoom) const {
  const auto entry = [&](size_t level) {
    return declinations3D[std::min(level, declinations3D.size() - 1)].ValueOr(usualDeclination3D);
  };
  zoom = zoom > 0 ? std::min(zoom, lastDeclinationLevel) : 0;
  const auto level = size_t(zoom);
  return std::lerp(entry(level), entry(level + 1), zoom - double(level));
}

QzMapCameraManager::QzMapCameraManager(const std::shared_ptr<QzMapConf>& conf, uint32_t width,
                                       uint32_t height, float dotsPerInch, uint32_t baseTileSize)
    : settings_(*conf),
      declination3D_(settings_.Declination3DAt(
          std::floor(*conf->GetParam<double>("view.default_zoom") + 0.5))),
      target_(InitialRecord(*conf, width, height, dotsPerInch, baseTileSize)),
      master_(target_, *settings_.declination2D, declination3D_),
      slave_(shifted(target_, toOtherCopy(target_)), *settings_.declination2D, declination3D_),
      published_(master_),
      targetDeclination3D_(declination3D_) {}

QzMapCameraAttributes QzMapCameraManager::InitialRecord(const QzMapConf& conf, uint32_t width,
                                                        uint32_t height, float dotsPerInch,
                                                        uint32_t baseTileSize) const {
  const auto setting = [&](const char* key) { return *conf.GetParam<double>(key); };
  QzMapCameraAttributes record;
  SetScreen(record, width, height, dotsPerInch);
  CopySettings(record);
  record.SetOrigin(DM5Position(LatLonHeight(
      setting("view.default_lat"), setting("view.default_lon"), setting("view.default_alt"))));
  record.zoom = setting("view.default_zoom");
  record.zoomBias = setting("view.defaults.zoom_bias");
  record.range = setting("view.default_range");
  record.SetHeading(float(setting("view.default_heading")));
  record.declination = declination3D_;
  record.billboardPerspective = setting("view.billboard_perspective");
  record.annotationPerspective = setting("view.annotation_perspective");
  record.baseTileSize = baseTileSize;
  return record;
}

void QzMapCameraManager::SetScreen(QzMapCameraAttributes& record, uint32_t width, uint32_t height,
                                   float dotsPerInch) const {
  record.width = std::max(width, 1u);
  record.height = std::max(height, 1u);
  if (dotsPerInch > 0 && std::isfinite(dotsPerInch)) record.dotsPerInch = dotsPerInch;
  record.fov = calcFOV(*settings_.fovPerInch, record.width, record.height, record.dotsPerInch);
}

void QzMapCameraManager::CopySettings(QzMapCameraAttributes& record) const {
  const auto copy = [](double& field, double value) {
    if (std::isfinite(value)) field = value;
  };
  copy(record.verticalOffsetFactor, *settings_.verticalOffset);
  copy(record.horizontalOffsetFactor, *settings_.horizontalOffset);
  copy(record.distance, *settings_.eyeDistance);
  copy(record.annotationScale2D, *settings_.annotationScale2D);
  copy(record.annotationScale3D, *settings_.annotationScale3D);
  copy(record.skyLowerFactor, *settings_.skyLower);
  copy(record.fov, calcFOV(*settings_.fovPerInch, record.width, record.height, record.dotsPerInch));
}

double QzMapCameraManager::calcFOV(double degreesPerInch, double width, double height,
                                   double dotsPerInch) {
  const double inches = std::hypot(width, height) / dotsPerInch;
  return toDegrees(2 * std::atan(inches * std::tan(toRadians(degreesPerInch) / 2)));
}

void QzMapCameraManager::Update(float seconds,
                                const std::shared_ptr<const IQzMapVehicle>& vehicle) {
  if (!(seconds > 0) || !std::isfinite(seconds)) seconds = 0;
  jumped_ = false;
  if (blendWanted_.exchange(false)) StartAnimation();
  FollowZoomWithDeclination();
  CopySettings(target_);
  target_.predictiveZoom = predictiveZoom_;
  target_.predictiveDeclination = predictiveDeclination_;
  if (vehicle) ReadVehicle(*vehicle);
  if (smoothZoomRate_ != 0 && seconds != 0) {
    SetDeclinationTestFlg(false);
    SetTargetZoom(master_.GetZoom() + seconds * smoothZoomRate_);
  }
  if (vehicle && interactionMode_ == eInteractionMode_FollowVehicle) FollowVehicle(*vehicle);
  RunFlings(seconds);

  // Whatever a drag did, the tilt is that of the rendering mode.
  target_.SetDeclination(GetTargetDeclination(), *settings_.declinationLowerBound,
                         *settings_.declinationUpperBound);
  UpdateCameras(blends_.empty() ? target_ : AdvanceBlends(seconds));
  QZ_LOG(wrapTopic, Verbose) << "Camera Lat: " << globalToLat(master_.GetOrigin().Y())
                             << " Lon: " << globalToLon(master_.GetOrigin().X())
                             << "\nSlave Camera Lat: " << globalToLat(slave_.GetOrigin().Y())
                             << " Lon: " << globalToLon(slave_.GetOrigin().X());
}

void QzMapCameraManager::FollowZoomWithDeclination() {
  std::lock_guard lock(mutex_);
  if (declinationFixed_) return;
  targetDeclination3D_ = declination3D_ = settings_.Declination3DAt(master_.GetZoom());
}

void QzMapCameraManager::ReadVehicle(const IQzMapVehicle& vehicle) {
  const std::optional<float> ahead = vehicle.GetPredictiveHeading();
  vehicleHeading_ = ahead ? *ahead : vehicle.GetHeading();
  const float speed = ahead && std::isfinite(vehicle.GetSpeed()) ? vehicle.GetSpeed() : 0;
  predictiveZoom_ = speed * float(*settings_.predictiveZoom) / 100;
  predictiveDeclination_ = speed * float(*settings_.predictiveDeclination) / 100;
}

void QzMapCameraManager::FollowVehicle(const IQzMapVehicle& vehicle) {
  SetPosition(vehicle.GetPositionDM5());
  if (touching_ || !HeadingIsPrescribed()) return;
  const double before = target_.heading;
  target_.SetHeading(GetTargetHeading());
  jumped_ |= std::abs(target_.heading - before) > leastJump;
}

// What one blend leaves of the frame goes to the next, so that a path of many short segments takes
// the blend time too.
QzMapCameraAttributes QzMapCameraManager::AdvanceBlends(double seconds) {
  if (HeadingIsPrescribed()) target_.SetHeading(GetTargetHeading());
  blends_.back().SetDestination(target_);
  while (!blends_.empty()) {
    QzMapCameraAnimation& blend = blends_.front();
    blend.IncrementTime(seconds);
    if (!blend.Finished()) return blend.GetCurrent();
    seconds = blend.Overrun();
    blends_.pop_front();
  }
  return target_;
}

void QzMapCameraManager::UpdateCameras(const QzMapCameraAttributes& record) {
  const double shift = toOtherCopy(record);
  master_ = QzMapCamera(record, *settings_.declination2D, declination3D_);
  slave_ = QzMapCamera(shifted(record, shift), *settings_.declination2D, declination3D_);
  if (record.origin.X() < 0 || record.origin.X() > world) {
    QZ_LOG(wrapTopic, Info) << "Switching master/slave camera";
    std::swap(master_, slave_);
    target_ = shifted(target_, shift);
    for (QzMapCameraAnimation& blend : blends_) blend.Shift(shift);
  }
  std::lock_guard lock(mutex_);
  published_ = master_;
}

bool QzMapCameraManager::IsAnimating() const {
  return !blends_.empty() || blendWanted_ || jumped_ || panFling_.Moving() ||
         headingFling_.Moving() || declinationFling_.Moving();
}

void QzMapCameraManager::StartAnimation() {
  blends_.clear();
  blends_.emplace_back(master_.GetAttributes(), target_, float(*settings_.blendTime), true);
}

void QzMapCameraManager::StartAnimation(const char* cause) {
  StartAnimation();
  QZ_LOG(cameraTopic, Info) << "Animation Started: " << cause;
}

void QzMapCameraManager::ClearAnimations(const char* cause) {
  blends_.clear();
  QZ_LOG(cameraTopic, Info) << "Animations cleared: " << cause;
}

void QzMapCameraManager::SetTargetZoom(float zoom) {
  target_.SetZoom(zoom, *settings_.zoomLowerBound, *settings_.zoomUpperBound);
}

void QzMapCameraManager::MoveTarget(const Vec3d& step, double levels) {
  const QzMapCameraAttributes before = target_;
  target_.SetOrigin(DM5Position(target_.origin.Raw() + step));
  SetTargetZoom(float(target_.zoom + levels));
  for (QzMapCameraAnimation& blend : blends_)
    blend.Shift(target_.origin.X() - before.origin.X(), target_.origin.Y() - before.origin.Y(),
                target_.zoom - before.zoom);
}

void QzMapCameraManager::SetZoom(float zoom) {
  SetDeclinationTestFlg(false);
  SetTargetZoom(zoom);
  StartAnimation("SetZoom(float zoom)");
}

LatLonHeight QzMapCameraManager::SetZoom(float zoom, uint32_t x, uint32_t y) {
  SetDeclinationTestFlg(false);
  SetTargetZoom(zoom);
  if (const auto hit = QzMapCamera::HitGround(master_.GetTouchRay(Pixel(int(x), int(y)))))
    target_.SetOrigin(DM5Position(master_.GetOrigin().Raw() + *hit));
  StopSliding();
  StartAnimation("SetZoom(float zoom, uint32_t x, uint32_t y)");
  return toLatLon(target_.origin.Raw());
}

void QzMapCameraManager::SetLookAtPoint(const Point3d& point) {
  StopSliding();
  target_.SetOrigin(DM5Position(point));
  StartAnimation("SetLookAtPoint(qzgm::Point3d const &pos)");
}

void QzMapCameraManager::SetLookAtPoint(const Point3d& point, float heading) {
  StopSliding();
  target_.SetHeading(heading);
  target_.SetOrigin(DM5Position(point));
  StartAnimation("SetLookAtPoint(qzgm::Point3d const &pos, float heading)");
}

void QzMapCameraManager::SetPosition(const DM5Position& position) {
  const Point3d before = target_.origin.Raw();
  target_.SetOrigin(position);
  jumped_ |= magnitude(noZ(target_.origin.Raw() - before)) > leastJump;
}

void QzMapCameraManager::SetOrientation(eOrientation orientation) {
  constexpr double degrees[] = {0, 180, -90, 90};
  orientation_ = orientation;
  if (orientation >= eOrientation_PortraitBottom && orientation <= eOrientation_LandscapeRight)
    target_.orientation = degrees[orientation];
  StartAnimation("SetOrientation()");
}

void QzMapCameraManager::SetRenderingMode(eRenderingMode mode) {
  renderingMode_ = mode;
  if (isNorthUp(mode)) target_.SetHeading(0);
  StartAnimation("SetRenderingMode()");
}

void QzMapCameraManager::SetInteractionMode(eInteractionMode mode) {
  // The end of a touch may be lost, and would be waited for.
  if (mode == eInteractionMode_FollowVehicle) touching_ = false;
  if (interactionMode_.exchange(mode) == mode) return;
  // A finger that leads the map out of following holds it, also on its way to the vehicle.
  if (touching_) target_.origin = master_.GetOrigin();
  if (!touching_ || !blends_.empty()) StartAnimation("SetInteractionMode()");
}

void QzMapCameraManager::SetScreenSize(uint32_t width, uint32_t height, float dotsPerInch) {
  SetScreen(target_, width, height, dotsPerInch);
  // The later blends of a path would bring the old size back.
  if (blends_.size() > 1) blends_.erase(blends_.begin() + 1, blends_.end());
  if (!blends_.empty()) blends_.front().SetOrigin(target_);
  UpdateCameras(target_);
  QZ_LOG(cameraTopic, Info) << "Animations Cleared: SetScreenSize()";
}

bool QzMapCameraManager::HeadingIsPrescribed() const {
  return isNorthUp(renderingMode_) || isHeadingUp(renderingMode_);
}

float QzMapCameraManager::GetTargetHeading() const {
  return isHeadingUp(renderingMode_) ? vehicleHeading_ : 0;
}

bool QzMapCameraManager::RenderingMode2D() const { return isFlat(renderingMode_); }

double QzMapCameraManager::GetTargetDeclination(eRenderingMode mode) const {
  if (isFlat(mode)) return *settings_.declination2D;
  std::lock_guard lock(mutex_);
  return mode >= eRenderingMode_3D && mode <= eRenderingMode_3DHeadingUp ? targetDeclination3D_ : 0;
}

void QzMapCameraManager::SetDeclinationTestFlg(bool fixed) {
  std::lock_guard lock(mutex_);
  declinationFixed_ = fixed;
}

bool QzMapCameraManager::DeclinationTestFlg() const {
  std::lock_guard lock(mutex_);
  return declinationFixed_;
}

void QzMapCameraManager::SetDeclination3D(double degrees) {
  std::lock_guard lock(mutex_);
  if (std::isfinite(degrees)) targetDeclination3D_ = degrees;
}

void QzMapCameraManager::NotifyVerticalOffsetChange(double offset) {
  if (offset != *settings_.verticalOffset) blendWanted_ = true;
}

void QzMapCameraManager::NotifyHorizontalOffsetChange(double offset) {
  if (offset != *settings_.horizontalOffset) blendWanted_ = true;
}

QzMapCamera QzMapCameraManager::PublishedCamera() const {
  std::lock_guard lock(mutex_);
  return published_;
}

std::optional<LatLonHeight> QzMapCameraManager::GetTouchLatLon(const Pixel& pixel) const {
  const QzMapCamera camera = PublishedCamera();
  const auto hit = QzMapCamera::HitGround(camera.GetTouchRay(pixel));
  if (!hit) return std::nullopt;
  return toLatLon(camera.GetOrigin().Raw() + *hit);
}
