#pragma once

#include "renderer/config/QzMapColor.h"

class QzMapConf;

// Whether and how the footprints of flat labels are drawn, for debugging.
struct BoundingBoxDisplayConfig {
  BoundingBoxDisplayConfig() = default;
  // From an engine's settings.
  explicit BoundingBoxDisplayConfig(QzMapConf& conf);

  bool show = false;
  QzMapColor labelColor;
  QzMapColor orthogonalColor;
  QzMapColor optimizedColor;
};
