/*
 * Keeps how a building model is shown, culled and faded. The style's values are copied in once and
 * can then be changed per object, while the view's switch is kept as a parameter.
 */
#pragma once

#include "renderer/config/QzMapParam.h"
#include "renderer/styles/QzMapStyleParams.h"

// The style of one kind of building model.
class QzMapLandmarkParams : public QzMapStyleParams {
 public:
  QzMapLandmarkParams(std::shared_ptr<QzMapConf> conf, std::string styleKey);

  const std::string& GetCullImmunityGroupName() const { return immunityGroup_; }
  void SetCullImmunityGroupName(std::string name) { immunityGroup_ = std::move(name); }
  double GetPriority() const { return priority_; }
  double GetPriorityBias() const { return priorityBias_; }
  void SetPriorityBias(double bias) { priorityBias_ = bias; }
  // A priority of 3 with a bias of 0.5 gives 3.5; the styled priority itself has no setter.
  double GetBiasedPriority() const { return priority_ + priorityBias_; }
  double GetTransitionDuration() const { return transitionSeconds_; }
  void SetTransitionDuration(double seconds) { transitionSeconds_ = seconds; }
  double GetAlpha() const { return alpha_; }
  void SetAlpha(double alpha) { alpha_ = alpha; }
  bool GetAlwaysVisible() const { return alwaysVisible_; }
  void SetAlwaysVisible(bool always) { alwaysVisible_ = always; }
  // The view's switch, which follows the settings.
  const QzMapParam<bool>& GetShowLandmarkParam() const { return showLandmarks_; }

 private:
  // Used when the style names no group.
  std::string immunityGroup_ = "landmark";
  double priority_ = 0;
  double priorityBias_ = 0;
  // In seconds, read from ".animation_time"; 0 if the style has none.
  double transitionSeconds_ = 0;
  double alpha_ = 1;
  bool alwaysVisible_ = false;
  // Stays default-constructed when the style is made without settings.
  QzMapParam<bool> showLandmarks_;
};
