#pragma once

#include <vector>

#include "renderer/culling/QzMapCullView.h"

// Names that gave way while the vehicle carried the map along. One that came back would blink, so
// each stays away until its place leaves the view. A map that stands, or that the user moves, shows
// all that fits. For the drawing thread.
class QzMapDisplacedNames {
 public:
  // The view outlives it.
  explicit QzMapDisplacedNames(const QzMapCullView& view) : view_(view) {}

  // Once a frame, after the camera has moved.
  void Update(float seconds);
  void Add(QzMapPresentationPtr name) { names_.push_back(std::move(name)); }
  void Clear() { names_.clear(); }
  // Whether a name is one of them, or the same one in the same place, which another tile may have.
  bool Include(const QzMapCullObjectPresentation& name) const;

 private:
  const QzMapCullView& view_;
  std::vector<QzMapPresentationPtr> names_;
  float zoom_ = 0;  // the last frame's, and the point then looked at
  Qz::math::Point3d origin_;
  float pauseSeconds_ = 0;  // since that point last moved
};
