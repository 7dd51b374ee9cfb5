#pragma once

#include "renderer/features/QzMapLabel.h"

// What a tile keeps to build its flat labels anew at every zoom. It never changes.
struct QzMapFlatLabelBuildData {
  QzMapLabelsPtr labels;
  double maxCurveAngle = 0;       // degrees from one glyph to the next
  double maxCurveAngleRange = 0;  // degrees between any two
  // For debugging: labels that bend more are shown too, and all in the colour of their verdict.
  bool showCulledLabels = false;
};
