#pragma once

#include <memory>
#include <vector>

#include "renderer/canvas/QzMapAnnotationLayers.h"
#include "renderer/culling/QzMapCullBasedRenderInstructions.h"
#include "renderer/tiles/QzMapRenderSet.h"

class QzMapCullSystem;
struct ViewShowConfig;

struct QzMapModelRenderInstruction {
  std::shared_ptr<QzMapLabelVBO> vbo;  // separate triangles
  QzMapPresentationPtr presentation;
  std::shared_ptr<QzMapTexture> texture;  // loaded
};

// The labels, icons and models that the cull system shows in one frame, grouped by their buffers.
// No instruction is empty.
struct QzMapFrameInstructions {
  struct Sources {
    const ViewShowConfig& show;
    const QzMapCullSystem& cull;
    const QzMapAnnotationLayers& annotations;
    // The tiles that are drawn, those whose text may stay a while, and those with incidents.
    QzMapRenderSetPtr scene, text, incidents;
  };

  static QzMapFrameInstructions Generate(const Sources& sources);

  std::vector<QzMapBillboardLabelRenderInstruction> billboardLabels, labelAnnotations;
  std::vector<QzMapBillboardIconRenderInstruction> textIcons, incidentIcons;  // by rising layer
  std::vector<QzMapFlatLabelRenderInstruction> flatLabels;
  std::vector<QzMapModelRenderInstruction> models;
};
