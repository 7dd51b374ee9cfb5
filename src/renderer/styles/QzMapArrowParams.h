#pragma once

#include <vector>

#include "renderer/config/QzMapColor.h"
#include "renderer/styles/QzMapStyleParams.h"

// The style of the turn arrows along a route.
class QzMapArrowParams : public QzMapStyleParams {
 public:
  QzMapArrowParams() = default;
  QzMapArrowParams(std::shared_ptr<QzMapConf> conf, std::string styleKey);

  QzMapColor GetOuterColor() const { return outerColor_; }
  QzMapColor GetInnerColor() const { return innerColor_; }
  void SetOuterColor(QzMapColor color) { outerColor_ = color; }
  void SetInnerColor(QzMapColor color) { innerColor_ = color; }

  // How far the arrow reaches before and after the turn, in outer widths.
  double LengthBackward() const { return lengthBackward_; }
  double LengthForward() const { return lengthForward_; }
  void SetLengthBackward(double length) { lengthBackward_ = length; }
  void SetLengthForward(double length) { lengthForward_ = length; }

  // Half widths by zoom level, at most 31; beyond either list's end nothing is drawn. They never
  // come from the default style.
  const std::vector<double>& OuterWidths() const { return outerWidths_; }
  const std::vector<double>& InnerWidths() const { return innerWidths_; }

  // Whether the outline's head has the outer width; else it has the inner one, pushed forward.
  bool DetachedHead() const { return detachedHead_; }
  // Whether a U-turn is drawn to the right.
  bool StretchRight() const { return stretchRight_; }
  void SetStretchRight(bool right) { stretchRight_ = right; }

 private:
  QzMapColor outerColor_{128, 51, 51, 255};
  QzMapColor innerColor_{255, 144, 0, 255};
  double lengthBackward_ = 0;
  double lengthForward_ = 0;
  bool detachedHead_ = false;
  bool stretchRight_ = false;
  std::vector<double> outerWidths_;
  std::vector<double> innerWidths_;
};
