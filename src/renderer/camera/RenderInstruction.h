#pragma once

#include <memory>

#include "renderer/camera/QzMapCamera.h"

// Places one tile for one of the cameras that see it.
struct RenderInstruction {
  RenderInstruction(const QzMapCamera& camera, const Qz::math::Point3d& tileOrigin)
      : modelView(std::make_shared<Qz::math::Matrixf>(
            camera.GetViewMatrix(Qz::math::DM5Position(tileOrigin)))) {}

  std::shared_ptr<const Qz::math::Matrixf> modelView;
};
