#pragma once

#include <memory>
#include <optional>

#include "geometry/Matrix.h"
#include "geometry/Plane.h"
#include "renderer/camera/QzMapCameraAttributes.h"

// The matrices of one frame, computed once from a record. It never changes, so any thread may read
// a copy. World axes are x east, y north, z up. Matrices, rays and hits are relative to the origin,
// the point looked at: that keeps single precision enough. Pixels count from the top left.
class QzMapCamera {
 public:
  using Matrixf = Qz::math::Matrixf;
  using Point3d = Qz::math::Point3d;
  using DM5Position = Qz::math::DM5Position;

  // The declinations of the flat and of the tilted map steer only the size of annotations.
  QzMapCamera(const QzMapCameraAttributes& attributes, double declination2D, double declination3D);

  const QzMapCameraAttributes& GetAttributes() const { return attributes_; }
  const DM5Position& GetOrigin() const { return attributes_.origin; }
  float GetZoom() const { return float(attributes_.zoom); }
  float GetBiasedZoom() const { return attributes_.GetBiasedZoom(); }
  float GetDistance() const { return float(attributes_.distance); }
  float GetRange() const { return float(attributes_.range); }
  float GetHeading() const { return float(attributes_.heading); }
  float GetDeclination() const { return attributes_.GetDeclination(); }
  float GetOrientation() const { return float(attributes_.orientation); }
  float GetFov() const { return float(attributes_.fov); }
  float GetDotsPerInch() const { return float(attributes_.dotsPerInch); }
  uint32_t GetBaseTileSize() const { return attributes_.baseTileSize; }
  float GetHorizontalOffset() const { return float(attributes_.horizontalOffsetFactor); }
  float GetVerticalOffset() const { return float(attributes_.verticalOffsetFactor); }

  // From the eye to the origin, in global units.
  float GetEyeDistance() const;
  float GetNearClipPlane() const { return nearClipPlane_; }
  float GetFarClipPlane() const { return farClipPlane_; }
  Qz::math::Vec2f GetScreenSize() const {
    return Qz::math::Vec2f(attributes_.width, attributes_.height);
  }
  // As seen in the current orientation.
  float GetScreenWidth() const;
  float GetScreenHeight() const;
  // Half the view's extent at distance 1.
  Qz::math::Vec2f GetProjSize() const;
  // Twice that extent, taken for an angle and given in degrees.
  float GetHorizontalFOV() const;
  float GetVerticalFOV() const;
  // The view's width at the origin.
  double GetMetersHorizontal() const;
  // The eye distance at which a pixel of the world's tile is one point of the screen.
  double GetIdealDistance(uint32_t baseTileSize) const;

  const std::shared_ptr<const Matrixf>& GetProjectionMatrixPtr() const { return projection_; }
  const Matrixf& GetCameraMatrix() const { return cameraMatrix_; }
  const Matrixf& GetSkyMatrix() const { return skyMatrix_; }
  Matrixf GetTranslationMatrix(const DM5Position& p) const;
  Matrixf GetViewMatrix(const DM5Position& p) const;
  Matrixf GetInverseProjectionMatrix() const { return invert(*projection_); }
  const Matrixf& GetInverseCameraMatrix() const { return inverseCameraMatrix_; }
  Matrixf GetInverseTranslationMatrix(const DM5Position& p) const;
  Matrixf GetInverseViewMatrix(const DM5Position& p) const;

  // The copy of a point, east or west around the world, that is nearest to the origin.
  Point3d WrapForCamera(Point3d p) const;

  // For things drawn in their x-y plane around an anchor. Facing the eye, in global units:
  Matrixf GetFlatPointViewMatrix(const Point3d& p) const;
  // The others are scaled to keep their size at any zoom. On the ground, turned clockwise:
  Matrixf GetSplattedAnnotationViewMatrix(const Point3d& p, double degrees) const;
  // Upright, then turned by the caller's matrix:
  Matrixf GetFixedAnnotationViewMatrix(const Point3d& p, const Matrixf& orientation) const;
  // Upright, turned towards the eye:
  Matrixf GetBillboardAnnotationViewMatrix(const Point3d& p) const;
  // Facing the eye, each with its share of perspective:
  Matrixf GetBillboardLabelViewMatrix(const Point3d& p) const;
  Matrixf GetSpriteAnnotationViewMatrix(const Point3d& p) const;

  // From pixels around an anchor, y up, to the device; nothing for an anchor out of the depth
  // range.
  std::optional<Matrixf> GetAnnotationScreenMatrix(const Point3d& p) const;
  // From pixels of the oriented screen to the device.
  Matrixf GetAnnotation2DMatrix() const;

  // The device's coordinates reach from -1 to 1, y up.
  Qz::math::Point3f PixelToDevice(float x, float y, float depth = 0) const;
  Qz::math::Ray<3, float> GetTouchRay(const Qz::math::Point<2, int>& pixel) const;
  // Where a ray meets the level ground through the origin.
  static std::optional<Qz::math::Vec3d> HitGround(const Qz::math::Ray<3, float>& ray);

 private:
  Matrixf MakeProjection() const;
  float AnnotationScale(double declination2D, double declination3D) const;
  // How far the screen is turned on its side, from 0 to 1.
  double Sideways() const;
  Qz::math::Point3f Eye() const { return transform(inverseCameraMatrix_, Qz::math::Point3f()); }
  Matrixf AnchorMatrix(const Point3d& p) const;
  Matrixf FacingMatrix(const Point3d& p, float perspective) const;

  QzMapCameraAttributes attributes_;
  float nearClipPlane_;
  float farClipPlane_;
  std::shared_ptr<const Matrixf> projection_;
  Matrixf cameraMatrix_;
  Matrixf inverseCameraMatrix_;
  Matrixf skyMatrix_;
  Matrixf billboardLabelBase_;
  Matrixf billboardBase_;
  Matrixf scaledBase_;
  Matrixf flatPointBase_;
};
