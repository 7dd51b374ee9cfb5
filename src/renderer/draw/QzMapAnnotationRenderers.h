#pragma once

#include <span>

#include "renderer/canvas/QzMapFrameInstructions.h"
#include "renderer/draw/QzMapDrawTools.h"

namespace Qz::openGLMap {
class ModelVBODeliverable;
}

// The renderers of what the host places on a view. Lower layers are drawn first.

// Pictures at fixed places of the screen.
struct QzMapAnnotation2DRenderer {
  void Render(const QzMapAnnotationLayers::Of<QzMapAnnotation2D>& layers,
              const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};

// Pictures that stand in the scene. On the tilted map the farthest is first, whatever its layer.
struct QzMapAnnotation3DRenderer {
  void Render(const QzMapAnnotationLayers::Of<QzMapAnnotation3D>& layers, const QzMapCamera& camera,
              bool showVehicle, bool flatMode) const;

  const QzMapDrawTools& tools;
  const QzMapParam<double> alphaTest;
};

// Models from files.
struct QzMapAnnotationModelRenderer {
  void Render(std::span<const QzMapModelRenderInstruction> models, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
  const QzMapParam<double> alphaTest;
};

// Pictures with a text, sized in pixels around a place of the map.
struct QzMapAnnotationScreenRenderer {
  void Render(const QzMapAnnotationLayers::Of<QzMapAnnotationScreen>& layers,
              const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};

// Models that the host assembles from shapes, in the order of those.
struct QzMapModelRenderer {
  void Render(const Qz::openGLMap::ModelVBODeliverable& model, const QzMapCamera& camera) const;

  const QzMapDrawTools& tools;
};
