#pragma once

#include <memory>

#include "renderer/config/QzMapParam.h"

class QzMapConf;

// The settings of a view that steer its choice of tiles and the rebuilding of their labels.
struct ViewBehaviorConfig {
  explicit ViewBehaviorConfig(const std::shared_ptr<QzMapConf>& conf);

  QzMapParam<bool> m_oneLevelOnlyParam;
  QzMapParam<bool> m_disableAutoTileLevelSelection;
  QzMapParam<double> m_levelsPastIdealParam;
  QzMapParam<double> m_lodBiasParam;
  QzMapParam<bool> m_preloadParentTiles;
  QzMapParam<bool> m_rebuildFlatLabels;
  QzMapParam<double> m_switch2d3dDeclination;
  QzMapParam<double> m_flatLabelRebuildFrameDelay;
  QzMapParam<double> m_flatLabelRebuildZoomTolerance;
};
