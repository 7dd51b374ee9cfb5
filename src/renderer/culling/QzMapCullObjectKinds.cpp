/*
 * Gives each kind of cull object its matrix by asking the camera for one at the object's position,
 * and makes the kind that a style calls for. The vehicle kinds read the position from the living
 * vehicle on each call, so they follow it without being told. Once it is gone, they fall back to
 * what the base class has stored.
 */
#include "renderer/culling/QzMapCullObjectKinds.h"

#include "renderer/styles/QzMapAnnotationParams.h"

using namespace Qz::math;

Matrixf QzMapModelAnnotationCullObject::ViewMatrix(const QzMapCamera& camera) const {
  return camera.GetViewMatrix(DM5Position(GetPositionDM5()));
}

Matrixf QzMapFixedAnnotationCullObject::ViewMatrix(const QzMapCamera& camera) const {
  return camera.GetFixedAnnotationViewMatrix(GetPositionDM5(), orientation_);
}

Matrixf QzMapFixedAnnotationCullObject::LyingFlat() { return Matrixf(RotateXNeg90<float>()); }

Matrixf QzMapSplattedAnnotationCullObject::ViewMatrix(const QzMapCamera& camera) const {
  return camera.GetSplattedAnnotationViewMatrix(GetPositionDM5(), degrees_);
}

// The base keeps a copy of the position for the time after the vehicle. With a null vehicle that
// is a default point, and the object acts as if its vehicle had already gone.
QzMapVehicleAnnotationCullObject::QzMapVehicleAnnotationCullObject(
    const std::shared_ptr<IQzMapVehicle>& vehicle, float priority, std::string immunityGroup)
    : QzMapCullObject(vehicle ? vehicle->GetPositionDM5().Raw() : Point3d(), priority,
                      std::move(immunityGroup)),
      vehicle_(vehicle) {}

Matrixf QzMapVehicleAnnotationCullObject::ViewMatrix(const QzMapCamera& camera) const {
  return vehicle_.expired() ? Matrixf() : camera.GetSpriteAnnotationViewMatrix(GetPositionDM5());
}

Point3d QzMapVehicleAnnotationCullObject::GetPositionDM5() const {
  const auto vehicle = vehicle_.lock();
  return vehicle ? vehicle->GetPositionDM5().Raw() : QzMapCullObject::GetPositionDM5();
}

// The stored copy is lifted too, so the last height outlives the vehicle, though x and y there do
// not follow it.
void QzMapVehicleAnnotationCullObject::SetElevationDM5(double elevation) {
  QzMapCullObject::SetElevationDM5(elevation);
  if (const auto vehicle = vehicle_.lock()) vehicle->SetElevationDM5(elevation);
}

Matrixf QzMapVehicleCullObject::ViewMatrix(const QzMapCamera& camera) const {
  // Held to the end, so that the vehicle cannot go between the reads of scale, position and
  // heading.
  const auto vehicle = vehicle_.lock();
  if (!vehicle) return {};
  const float scale = vehicle->GetScale();
  // Works from right to left: scale, turn about the model's own z, then lay down and place. A
  // heading of 90 turns it by -270 degrees. With the turn applied last, it would swing about the
  // eye's axis instead.
  return camera.GetFixedAnnotationViewMatrix(GetPositionDM5(),
                                             QzMapFixedAnnotationCullObject::LyingFlat()) *
         buildRotateZDeg(-180 - vehicle->GetHeading()) * Matrixf(Scale<float>(scale, scale, scale));
}

// Takes just the kind, the group and the rotation from the style; layer, cull distance and
// transition still need ApplyStyle. A shared priority record is passed on as it is, so a later
// change of bias reaches all objects that hold it.
QzMapCullObjectPtr QzMapMakeIconCullObject(const QzMapAnnotationParams& style,
                                           const Point3d& position,
                                           QzMapCullObject::Priority priority) {
  using Fixed = QzMapFixedAnnotationCullObject;
  const std::string& group = style.GetCullImmunityGroupName();
  switch (style.GetAnnotationType()) {
    case eAnnotationType_Fixed:
      return std::make_shared<Fixed>(
          position, priority, group,
          style.GetFixedAnnotationRotationMatrix().value_or(Fixed::LyingFlat()));
    case eAnnotationType_Billboard:
      return std::make_shared<QzMapBillboardAnnotationCullObject>(position, priority, group);
    case eAnnotationType_Splatted:
      return std::make_shared<QzMapSplattedAnnotationCullObject>(position, priority, group,
                                                                 style.GetRotation());
    default:
      return std::make_shared<QzMapSpriteAnnotationCullObject>(position, priority, group);
  }
}
