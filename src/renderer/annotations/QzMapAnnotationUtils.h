#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "renderer/annotations/QzMapAnnotation.h"

namespace Qz::openGLMap {
class Model;
}

// The handles that the host gets for its annotations and placed models, in all views of an engine.
// They count from 1. The objects are only watched: one that has died is unknown. Any thread may
// call it, and it calls no annotation under its lock.
class QzMapAnnotationUtils {
 public:
  QzMapAnnotationId CreateAnnotationId(const std::shared_ptr<QzMapAnnotation>& annotation);
  QzMapCanvasModelId CreateCanvasModelId(const std::shared_ptr<Qz::openGLMap::Model>& model);
  // Each answers whether the handle was known.
  bool DestroyAnnotationId(QzMapAnnotationId id);
  bool DestroyCanvasModelId(QzMapCanvasModelId id);

  // Null also for an annotation of another kind.
  template <class Kind = QzMapAnnotation>
  std::shared_ptr<Kind> IdToAnnotation(QzMapAnnotationId id) const {
    return std::dynamic_pointer_cast<Kind>(Find(id));
  }
  QzMapAnnotationId AnnotationToId(const std::shared_ptr<QzMapAnnotation>& annotation) const;

  // Each answers whether it reached an annotation.
  bool SetEnabled(QzMapAnnotationId id, bool enabled) const;
  bool EnableAnnotation(QzMapAnnotationId id) const { return SetEnabled(id, true); }
  bool DisableAnnotation(QzMapAnnotationId id) const { return SetEnabled(id, false); }
  bool SetDrawMe(QzMapAnnotationId id, bool draw) const;
  bool UnhideAnnotation(QzMapAnnotationId id) const { return SetDrawMe(id, true); }
  bool HideAnnotation(QzMapAnnotationId id) const { return SetDrawMe(id, false); }
  bool SetLocation(QzMapAnnotationId id, const Qz::math::DM5Position& position) const;

 private:
  std::shared_ptr<QzMapAnnotation> Find(QzMapAnnotationId id) const;
  uintptr_t NextId();  // needs mutex_

  mutable std::mutex mutex_;
  uint32_t lastId_ = 0;
  std::map<uintptr_t, std::weak_ptr<QzMapAnnotation>> annotations_;
  std::map<uintptr_t, std::weak_ptr<Qz::openGLMap::Model>> models_;
};
