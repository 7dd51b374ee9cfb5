#pragma once

#include <mutex>

#include "renderer/annotations/QzMapAnnotation.h"

class QzMap3DModelBuilder;
template <class Builder>
class QzMapRenderData;

// A model that the host has placed. Its builder gives it a cull object, and later what to draw;
// switches and moves that come earlier take effect then. Only the render data and its texture are
// for the drawing thread alone.
class QzMapAnnotationModel : public QzMapAnnotation {
 public:
  using RenderData = std::shared_ptr<QzMapRenderData<QzMap3DModelBuilder>>;

  // The position is global.
  QzMapAnnotationModel(const Qz::math::Point3d& position, eQzMapLayer layer)
      : layer_(layer), position_(position) {}

  eQzMapLayer GetLayer() const { return layer_; }
  Qz::math::Point3d GetPosition() const;
  void SetEnabled(bool enabled) override;
  void SetDrawMe(bool draw) override;
  bool SetLocation(const Qz::math::DM5Position& position) override;
  QzMapCullObjectPtr GetCullObject() const override;
  void SetCullObject(QzMapCullObjectPtr object);

  void SetRenderData(RenderData data, std::shared_ptr<QzMapTexture> texture);
  const RenderData& GetRenderData() const { return renderData_; }
  const std::shared_ptr<QzMapTexture>& GetTexture() const { return texture_; }

 private:
  const eQzMapLayer layer_;
  RenderData renderData_;
  std::shared_ptr<QzMapTexture> texture_;

  mutable std::mutex mutex_;  // guards what follows
  Qz::math::Point3d position_;
  bool enabled_ = true;
  bool drawMe_ = true;
  QzMapCullObjectPtr cullObject_;
};
