#pragma once

#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/culling/QzMapCullObject.h"

// The kinds of cull object: the camera's header tells how each stands.

template <Qz::math::Matrixf (QzMapCamera::*place)(const Qz::math::Point3d&) const>
class QzMapPlacedCullObject : public QzMapCullObject {
 public:
  using QzMapCullObject::QzMapCullObject;
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override {
    return (camera.*place)(GetPositionDM5());
  }
};

using QzMapSpriteAnnotationCullObject =
    QzMapPlacedCullObject<&QzMapCamera::GetSpriteAnnotationViewMatrix>;
using QzMapBillboardLabelCullObject =
    QzMapPlacedCullObject<&QzMapCamera::GetBillboardLabelViewMatrix>;
using QzMapBillboardAnnotationCullObject =
    QzMapPlacedCullObject<&QzMapCamera::GetBillboardAnnotationViewMatrix>;
using QzMapFlatPointCullObject = QzMapPlacedCullObject<&QzMapCamera::GetFlatPointViewMatrix>;

// In global units around its position, as the map itself.
class QzMapModelAnnotationCullObject : public QzMapCullObject {
 public:
  using QzMapCullObject::QzMapCullObject;
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override;
};

// The same, with the origin of a tile for its position.
using QzMapTileCullObject = QzMapModelAnnotationCullObject;

class QzMapFixedAnnotationCullObject : public QzMapCullObject {
 public:
  QzMapFixedAnnotationCullObject(const Point3d& position, Priority priority,
                                 std::string immunityGroup,
                                 const Qz::math::Matrixf& orientation = LyingFlat())
      : QzMapCullObject(position, std::move(priority), std::move(immunityGroup)),
        orientation_(orientation) {}
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override;

  // The orientation that lays it on the ground, its top to the north.
  static Qz::math::Matrixf LyingFlat();

 private:
  Qz::math::Matrixf orientation_;
};

class QzMapSplattedAnnotationCullObject : public QzMapCullObject {
 public:
  QzMapSplattedAnnotationCullObject(const Point3d& position, Priority priority,
                                    std::string immunityGroup, double degrees)
      : QzMapCullObject(position, std::move(priority), std::move(immunityGroup)),
        degrees_(degrees) {}
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override;

 private:
  double degrees_;
};

// A sprite at the vehicle, which it holds weakly and lifts with itself. Once the vehicle is gone it
// has the position at which it was made, and the identity for a matrix.
class QzMapVehicleAnnotationCullObject : public QzMapCullObject {
 public:
  QzMapVehicleAnnotationCullObject(const std::shared_ptr<IQzMapVehicle>& vehicle, float priority,
                                   std::string immunityGroup);
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override;
  Point3d GetPositionDM5() const override;
  void SetElevationDM5(double elevation) override;

 protected:
  std::weak_ptr<IQzMapVehicle> vehicle_;
};

// The vehicle's model, which also turns with it.
class QzMapVehicleCullObject : public QzMapVehicleAnnotationCullObject {
 public:
  using QzMapVehicleAnnotationCullObject::QzMapVehicleAnnotationCullObject;
  Qz::math::Matrixf ViewMatrix(const QzMapCamera& camera) const override;
};

// Of the kind that a style's annotation type names, in the style's immunity group; a sprite for the
// types that stand in no scene.
QzMapCullObjectPtr QzMapMakeIconCullObject(const QzMapAnnotationParams& style,
                                           const Qz::math::Point3d& position,
                                           QzMapCullObject::Priority priority);
