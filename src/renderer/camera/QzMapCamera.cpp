#include "renderer/camera/QzMapCamera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/Angle.h"
#include "renderer/camera/QzMapTileId.h"

using namespace Qz::math;

namespace {

// The eye distance at which a pixel of an annotation is one global unit.
constexpr float annotationDistance = 576.88818359375f;
constexpr double earthRadiusMeters = 6378100;  // of the map's world, see metersToGlobalAtLat
constexpr double pointsPerInch = 72;

Matrixf turnX(double degrees) { return Matrixf(RotateXDeg<float>(float(degrees))); }
Matrixf turnY(double degrees) { return Matrixf(RotateYDeg<float>(float(degrees))); }
Matrixf turnZ(double degrees) { return Matrixf(RotateZDeg<float>(float(degrees))); }
Matrixf standUp() { return Matrixf(RotateXPos90<float>()); }
Matrixf layDown() { return Matrixf(RotateXNeg90<float>()); }
Matrixf scale(float factor) { return Matrixf(Scale<float>(factor, factor, factor)); }
Matrixf moveBy(float x, float y, float z = 0) { return Matrixf(Vec3f(x, y, z)); }

}  // namespace

QzMapCamera::QzMapCamera(const QzMapCameraAttributes& attributes, double declination2D,
                         double declination3D)
    : attributes_(attributes) {
  const float eyeDistance = GetEyeDistance();
  const float tile =
      QzMapTileId::TileSize(zoomSpaceToZoomLevel(GetBiasedZoom()), GetBaseTileSize());
  nearClipPlane_ = 0.2f * eyeDistance;
  farClipPlane_ = 2 * GetRange() * tile + eyeDistance;
  projection_ = std::make_shared<Matrixf>(MakeProjection());

  const Matrixf rotation = turnX(-GetDeclination()) * turnY(GetHeading()) * layDown();
  cameraMatrix_ = moveBy(0, 0, -eyeDistance) * rotation;
  inverseCameraMatrix_ = invert(cameraMatrix_);
  skyMatrix_ = turnX(-attributes.skyLowerFactor) * rotation * standUp() *
               scale((nearClipPlane_ + farClipPlane_) / 2);

  // From the angles, not from the direction to the eye: straight from above that has no azimuth.
  const Matrixf azimuth = turnZ(-GetHeading());
  const Matrixf facing = azimuth * turnX(GetDeclination());
  scaledBase_ = scale(AnnotationScale(declination2D, declination3D)) * standUp();
  billboardBase_ = azimuth * scaledBase_;
  billboardLabelBase_ = facing * scaledBase_;
  flatPointBase_ = facing * standUp();
}

Matrixf QzMapCamera::MakeProjection() const {
  const Vec2f half = GetProjSize() * nearClipPlane_;
  const Vec2f screen = GetScreenSize();
  const Matrixf turn = turnZ(GetOrientation());
  const Vec3f offset =
      transform(turn, Vec3f(half.x() * GetHorizontalOffset() * GetScreenWidth() / screen.x(),
                            half.y() * GetVerticalOffset() * GetScreenHeight() / screen.y(), 0));
  return buildFrustum(-half.x() - offset.x(), half.x() - offset.x(), -half.y() - offset.y(),
                      half.y() - offset.y(), nearClipPlane_, farClipPlane_) *
         turn;
}

float QzMapCamera::AnnotationScale(double declination2D, double declination3D) const {
  const float plain =
      zoomSpaceToReal(GetBiasedZoom(), 1, GetBaseTileSize()) / annotationDistance * GetDistance();
  const double spread = std::abs(attributes_.annotationScale2D - attributes_.annotationScale3D);
  if (spread == 0) return plain;
  const double tiltRange = std::abs(declination2D - declination3D);
  const double flatness =
      tiltRange > 0 ? std::abs(GetDeclination() - declination3D) / tiltRange : 0;
  return float(plain * (attributes_.annotationScale3D - flatness * spread));
}

float QzMapCamera::GetEyeDistance() const {
  return zoomSpaceToReal(GetBiasedZoom(), GetDistance(), GetBaseTileSize());
}

double QzMapCamera::Sideways() const {
  return std::abs(std::remainder(attributes_.orientation / 90, 2));
}

float QzMapCamera::GetScreenWidth() const {
  return float(std::lerp(attributes_.width, attributes_.height, Sideways()));
}

float QzMapCamera::GetScreenHeight() const {
  return float(std::lerp(attributes_.height, attributes_.width, Sideways()));
}

Vec2f QzMapCamera::GetProjSize() const {
  return normalize(GetScreenSize()) * float(std::tan(toRadians(attributes_.fov) / 2));
}

float QzMapCamera::GetHorizontalFOV() const { return toDegrees(2 * GetProjSize().x()); }
float QzMapCamera::GetVerticalFOV() const { return toDegrees(2 * GetProjSize().y()); }

double QzMapCamera::GetMetersHorizontal() const {
  const double width = 2.0 * GetEyeDistance() * GetProjSize().x();
  const double longitudes = width / MaxGlobalCoordinate() * 2 * std::numbers::pi;
  const double latitude = toRadians(globalToLat(GetOrigin().Y()));
  const double sin2 = std::pow(std::sin(latitude), 2);
  const auto arc = [&](double cosine) {
    return std::acos(std::clamp(sin2 + (1 - sin2) * cosine, -1.0, 1.0));
  };
  const double shortWay = arc(std::cos(longitudes));
  return (longitudes > std::numbers::pi ? 2 * arc(-1) - shortWay : shortWay) * earthRadiusMeters;
}

double QzMapCamera::GetIdealDistance(uint32_t baseTileSize) const {
  const double unitsPerPoint = std::exp2(QzMapTileId::GetMaxZoom(baseTileSize));
  const double diagonalPoints =
      std::hypot(attributes_.width, attributes_.height) * pointsPerInch / attributes_.dotsPerInch;
  return diagonalPoints * unitsPerPoint / 2 / std::tan(toRadians(attributes_.fov) / 2);
}

Matrixf QzMapCamera::GetTranslationMatrix(const DM5Position& p) const {
  return Matrixf(Vec3f(p.Raw() - GetOrigin().Raw()));
}

Matrixf QzMapCamera::GetViewMatrix(const DM5Position& p) const {
  return cameraMatrix_ * GetTranslationMatrix(p);
}

Matrixf QzMapCamera::GetInverseTranslationMatrix(const DM5Position& p) const {
  return invert(GetTranslationMatrix(p));
}

Matrixf QzMapCamera::GetInverseViewMatrix(const DM5Position& p) const {
  return GetInverseTranslationMatrix(p) * inverseCameraMatrix_;
}

Point3d QzMapCamera::WrapForCamera(Point3d p) const {
  constexpr double world = MaxGlobalCoordinate();
  const double east = p.x() - GetOrigin().X();
  if (std::abs(east) > world / 2) p.x() -= std::copysign(world, east);
  return p;
}

Matrixf QzMapCamera::AnchorMatrix(const Point3d& p) const {
  return GetViewMatrix(DM5Position(WrapForCamera(p)));
}

Matrixf QzMapCamera::GetFlatPointViewMatrix(const Point3d& p) const {
  return AnchorMatrix(p) * flatPointBase_;
}

Matrixf QzMapCamera::GetSplattedAnnotationViewMatrix(const Point3d& p, double degrees) const {
  return AnchorMatrix(p) * layDown() * turnY(degrees) * scaledBase_;
}

Matrixf QzMapCamera::GetFixedAnnotationViewMatrix(const Point3d& p,
                                                  const Matrixf& orientation) const {
  return AnchorMatrix(p) * orientation * scaledBase_;
}

Matrixf QzMapCamera::GetBillboardAnnotationViewMatrix(const Point3d& p) const {
  return AnchorMatrix(p) * billboardBase_;
}

Matrixf QzMapCamera::GetBillboardLabelViewMatrix(const Point3d& p) const {
  return FacingMatrix(p, float(attributes_.billboardPerspective));
}

Matrixf QzMapCamera::GetSpriteAnnotationViewMatrix(const Point3d& p) const {
  return FacingMatrix(p, float(attributes_.annotationPerspective));
}

Matrixf QzMapCamera::FacingMatrix(const Point3d& p, float perspective) const {
  const Matrixf facing = AnchorMatrix(p) * billboardLabelBase_;
  if (perspective == 1) return facing;
  const float toAnchor = magnitude(Vec3f(facing[12], facing[13], facing[14]));
  const float toOrigin = -cameraMatrix_[14];
  return facing * scale((toAnchor + (toOrigin - toAnchor) * perspective) / toOrigin);
}

std::optional<Matrixf> QzMapCamera::GetAnnotationScreenMatrix(const Point3d& p) const {
  const Point3f anchor = transform(*projection_ * AnchorMatrix(p), Point3f());
  if (!(std::abs(anchor.z()) <= 1)) return std::nullopt;
  const Vec2f half = GetScreenSize() / 2;
  return buildOrtho2(-half.x(), half.x(), -half.y(), half.y()) *
         moveBy(anchor.x() * half.x(), anchor.y() * half.y()) * turnZ(GetOrientation());
}

Matrixf QzMapCamera::GetAnnotation2DMatrix() const {
  const Vec2f size = GetScreenSize();
  return buildOrtho2(0.f, size.x(), size.y(), 0.f) * moveBy(size.x() / 2, size.y() / 2) *
         turnZ(-GetOrientation()) * moveBy(-GetScreenWidth() / 2, -GetScreenHeight() / 2);
}

Point3f QzMapCamera::PixelToDevice(float x, float y, float depth) const {
  const Vec2f size = GetScreenSize();
  return {x / size.x() * 2 - 1, 1 - y / size.y() * 2, depth};
}

Ray<3, float> QzMapCamera::GetTouchRay(const Point<2, int>& pixel) const {
  const Point3f onNearPlane = PixelToDevice(float(pixel.x()), float(pixel.y()), -1);
  const Vec3f fromEye = toVec(transform(GetInverseProjectionMatrix(), onNearPlane));
  return {Eye(), normalize(transform(inverseCameraMatrix_, fromEye))};
}

std::optional<Vec3d> QzMapCamera::HitGround(const Ray<3, float>& ray) {
  const auto [hit, point] = intersect(Plane<float>{0, 0, 1, 0}, ray);
  if (!hit) return std::nullopt;
  return Vec3d(point.x(), point.y(), 0);
}
