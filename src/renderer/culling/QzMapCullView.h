#pragma once

#include <memory>

#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/culling/QzMapCullObjectPresentation.h"

// What the camera shows of a presentation, as that was last built. For the drawing thread.
class QzMapCullView {
 public:
  QzMapCullView(const QzMapConf& conf, std::shared_ptr<const QzMapCameraManager> cameras);

  const QzMapCameraManager& Cameras() const { return *cameras_; }
  const QzMapCamera& Camera() const { return cameras_->GetMasterCamera(); }

  bool InView(const QzMapCullObjectPresentation& presentation) const;
  // In view, and not too near to the eye.
  bool OnScreen(const QzMapCullObjectPresentation& presentation) const;

 private:
  const std::shared_ptr<const QzMapCameraManager> cameras_;
  const QzMapParam<double> visibilityFraction_;
  const QzMapParam<bool> cullByNear_;
};
