/*
 * Holds the switches and the position both here and in the cull object, and changes the two under
 * one lock so that they can't drift apart.
 */
#include "renderer/annotations/QzMapAnnotationModel.h"

using namespace Qz::math;

void QzMapAnnotationModel::SetEnabled(bool enabled) {
  std::lock_guard lock(mutex_);
  enabled_ = enabled;
  if (cullObject_) cullObject_->SetEnabled(enabled);
}

void QzMapAnnotationModel::SetDrawMe(bool draw) {
  std::lock_guard lock(mutex_);
  drawMe_ = draw;
  if (cullObject_) cullObject_->SetDrawMe(draw);
}

bool QzMapAnnotationModel::SetLocation(const DM5Position& position) {
  std::lock_guard lock(mutex_);
  position_ = position.Raw();
  if (cullObject_) cullObject_->SetPositionDM5(position);
  return true;
}

// Replays the stored state under the lock: a switch from another thread comes either before, and
// is replayed, or after, and reaches the new object. The object must not be null.
void QzMapAnnotationModel::SetCullObject(QzMapCullObjectPtr object) {
  std::lock_guard lock(mutex_);
  cullObject_ = std::move(object);
  cullObject_->SetEnabled(enabled_);
  cullObject_->SetDrawMe(drawMe_);
  cullObject_->SetPositionDM5(DM5Position(position_));
}

QzMapCullObjectPtr QzMapAnnotationModel::GetCullObject() const {
  std::lock_guard lock(mutex_);
  return cullObject_;
}

Point3d QzMapAnnotationModel::GetPosition() const {
  std::lock_guard lock(mutex_);
  return position_;
}

// This takes no lock, so it must not run beside the getters of these two.
void QzMapAnnotationModel::SetRenderData(RenderData data, std::shared_ptr<QzMapTexture> texture) {
  renderData_ = std::move(data);
  texture_ = std::move(texture);
}
