/*
 * Extends the annotation style for two kinds of label. The added values are read in the
 * constructors and have no setters, while the inherited ones can still be changed on a copy.
 */
#pragma once

#include "renderer/styles/QzMapAnnotationParams.h"

// The style of a label that faces the viewer on a sign.
class QzMapBillboardLabelParams : public QzMapAnnotationParams {
 public:
  // Leaves the scale and the border width at 0.
  QzMapBillboardLabelParams() = default;
  QzMapBillboardLabelParams(std::shared_ptr<QzMapConf> conf, std::string styleKey,
                            uint32_t zoomLevel);

  double GetCullBoundsScale() const { return cullBoundsScale_; }
  double GetIconBorderWidth() const { return iconBorderWidth_; }

 private:
  double cullBoundsScale_ = 0;
  double iconBorderWidth_ = 0;
};

// The style of text that lies on the map.
class QzMapFlatLabelParams : public QzMapAnnotationParams {
 public:
  // Leaves all four switches off and the scale at 0.
  QzMapFlatLabelParams() = default;
  QzMapFlatLabelParams(std::shared_ptr<QzMapConf> conf, std::string styleKey, uint32_t zoomLevel);

  bool Flip() const { return flip_; }
  bool LabelFourWays() const { return labelFourWays_; }
  bool ReshapeContextual() const { return reshapeContextual_; }
  bool Upright() const { return upright_; }
  double GetCullBoundsScale() const { return cullBoundsScale_; }

 private:
  bool flip_ = false;
  bool labelFourWays_ = false;
  bool reshapeContextual_ = false;
  bool upright_ = false;
  // Separate from the billboard label's scale, though both are read from ".cull_bounds_scale".
  double cullBoundsScale_ = 0;
};
