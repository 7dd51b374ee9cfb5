/*
 * Maps numbers, cast to opaque handles, to weak references. Annotations and models have a map each
 * but share the counter and the mutex, so no number is in use for both. The setters take a strong
 * reference under the lock and call the annotation after its release.
 */
#include "renderer/annotations/QzMapAnnotationUtils.h"

namespace {

uintptr_t numberOf(const void* handle) { return reinterpret_cast<uintptr_t>(handle); }

}  // namespace

// When the counter starts over, it passes by 0 and the handles in use.
uintptr_t QzMapAnnotationUtils::NextId() {
  // lastId_ has 32 bits, so 4294967295 is followed by 0. A number stays taken until its handle is
  // destroyed, even when its object has died.
  do ++lastId_;
  while (lastId_ == 0 || annotations_.contains(lastId_) || models_.contains(lastId_));
  return lastId_;
}

QzMapAnnotationId QzMapAnnotationUtils::CreateAnnotationId(
    const std::shared_ptr<QzMapAnnotation>& annotation) {
  std::lock_guard lock(mutex_);
  // The number is free, so emplace always inserts. A second call for the same annotation adds a
  // second handle.
  return reinterpret_cast<QzMapAnnotationId>(
      annotations_.emplace(NextId(), annotation).first->first);
}

QzMapCanvasModelId QzMapAnnotationUtils::CreateCanvasModelId(
    const std::shared_ptr<Qz::openGLMap::Model>& model) {
  std::lock_guard lock(mutex_);
  return reinterpret_cast<QzMapCanvasModelId>(models_.emplace(NextId(), model).first->first);
}

bool QzMapAnnotationUtils::DestroyAnnotationId(QzMapAnnotationId id) {
  std::lock_guard lock(mutex_);
  return annotations_.erase(numberOf(id)) > 0;
}

bool QzMapAnnotationUtils::DestroyCanvasModelId(QzMapCanvasModelId id) {
  std::lock_guard lock(mutex_);
  return models_.erase(numberOf(id)) > 0;
}

std::shared_ptr<QzMapAnnotation> QzMapAnnotationUtils::Find(QzMapAnnotationId id) const {
  std::lock_guard lock(mutex_);
  const auto found = annotations_.find(numberOf(id));
  return found != annotations_.end() ? found->second.lock() : nullptr;
}

// Compares owners: locking each entry could end another annotation's life under the lock.
QzMapAnnotationId QzMapAnnotationUtils::AnnotationToId(
    const std::shared_ptr<QzMapAnnotation>& annotation) const {
  std::lock_guard lock(mutex_);
  // A dead entry keeps its control block, so a new annotation at the old address doesn't match it.
  // Of several handles the lowest number is found.
  for (const auto& [number, known] : annotations_)
    if (!known.owner_before(annotation) && !annotation.owner_before(known))
      return reinterpret_cast<QzMapAnnotationId>(number);
  return nullptr;
}

bool QzMapAnnotationUtils::SetEnabled(QzMapAnnotationId id, bool enabled) const {
  const auto annotation = Find(id);
  if (annotation) annotation->SetEnabled(enabled);
  return annotation != nullptr;
}

bool QzMapAnnotationUtils::SetDrawMe(QzMapAnnotationId id, bool draw) const {
  const auto annotation = Find(id);
  if (annotation) annotation->SetDrawMe(draw);
  return annotation != nullptr;
}

bool QzMapAnnotationUtils::SetLocation(QzMapAnnotationId id,
                                       const Qz::math::DM5Position& position) const {
  const auto annotation = Find(id);
  // An unknown handle and a kind that can't be moved both give false.
  return annotation && annotation->SetLocation(position);
}
