/*
 * Reads a building model's style, plus one switch that belongs to the whole view.
 */
#include "renderer/styles/QzMapLandmarkParams.h"

#include "renderer/config/QzMapConf.h"
#include "renderer/styles/QzMapStyleParamsUtil.h"

QzMapLandmarkParams::QzMapLandmarkParams(std::shared_ptr<QzMapConf> conf, std::string styleKey)
    : QzMapStyleParams(std::move(conf), std::move(styleKey), 0) {
  // Without settings the defaults stay; the next line would use a null pointer.
  if (!Config()) return;
  // A fixed path, not one below the style key, so all kinds share it.
  showLandmarks_ = Config()->GetParam<bool>("view.defaults.show_landmarks");
  const QzMapStyleParamsUtil style(*this);
  style.GetValue(".animation_time", transitionSeconds_);
  style.GetValue(".priority", priority_);
  style.GetValue(".immunity_group", immunityGroup_);
  style.GetValue(".always_visible", alwaysVisible_);
  style.GetValue(".alpha", alpha_);
}
