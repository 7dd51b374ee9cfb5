#pragma once

#include <atomic>

#include "renderer/culling/QzMapCullObject.h"

// Something that the host has placed on a view, as the registry and the layers handle it. Any
// thread may switch or move it.
class QzMapAnnotation {
 public:
  virtual ~QzMapAnnotation() = default;

  // It is drawn only while both are true.
  virtual void SetEnabled(bool enabled) = 0;
  virtual void SetDrawMe(bool draw) = 0;
  // False for a kind that has no place on the map.
  virtual bool SetLocation(const Qz::math::DM5Position& position) = 0;
  // Null for a kind that takes no part in culling.
  virtual QzMapCullObjectPtr GetCullObject() const = 0;
};

// One whose switches and place are those of its cull object, which it must have from the start.
class QzMapCulledAnnotation : public QzMapAnnotation {
 public:
  void SetEnabled(bool enabled) override { GetCullObject()->SetEnabled(enabled); }
  void SetDrawMe(bool draw) override { GetCullObject()->SetDrawMe(draw); }
  bool SetLocation(const Qz::math::DM5Position& position) override {
    GetCullObject()->SetPositionDM5(position);
    return true;
  }
};

// One that is sized in pixels and never culled.
class QzMapOverlayAnnotation : public QzMapAnnotation {
 public:
  void SetEnabled(bool enabled) override { enabled_ = enabled; }
  void SetDrawMe(bool draw) override { drawMe_ = draw; }
  bool IsEnabled() const { return enabled_; }
  bool IsVisible() const { return enabled_ && drawMe_; }
  QzMapCullObjectPtr GetCullObject() const override { return nullptr; }

  // On the drawing thread.
  void AttachPickable(QzMapPickablePtr pickable) { pickable_ = std::move(pickable); }
  const QzMapPickablePtr& GetPickable() const { return pickable_; }

 private:
  std::atomic<bool> enabled_ = true;
  std::atomic<bool> drawMe_ = true;
  QzMapPickablePtr pickable_;
};
