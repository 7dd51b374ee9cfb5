/*
 * Binds each setting of a view's tile choice and label rebuilding to its named parameter in the
 * configuration, so that users of the struct need no key strings.
 */
#include "renderer/loading/ViewBehaviorConfig.h"

#include "renderer/config/QzMapConf.h"

// The configuration must not be null, as the first initializer already dereferences it. Each type
// asked for here has to match that of the member in the header.
ViewBehaviorConfig::ViewBehaviorConfig(const QzMapConfPtr& conf)
    : m_oneLevelOnlyParam(conf->GetParam<bool>("view.defaults.show_only_one_tile_level")),
      m_disableAutoTileLevelSelection(
          conf->GetParam<bool>("view.defaults.disable_auto_tile_level_selection")),
      m_levelsPastIdealParam(conf->GetParam<double>("view.defaults.levels_past_ideal")),
      m_lodBiasParam(conf->GetParam<double>("view.defaults.lod_bias")),
      m_preloadParentTiles(conf->GetParam<bool>("view.preload_parent_tiles")),
      m_rebuildFlatLabels(conf->GetParam<bool>("text.rebuild_flat_labels")),
      m_switch2d3dDeclination(conf->GetParam<double>("text.switch_2d_3d_declination")),
      m_flatLabelRebuildFrameDelay(conf->GetParam<double>("text.flat_label_rebuild_frame_delay")),
      m_flatLabelRebuildZoomTolerance(
          conf->GetParam<double>("text.flat_label_rebuild_zoom_tolerance")) {}
