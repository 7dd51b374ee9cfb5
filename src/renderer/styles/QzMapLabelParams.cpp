/*
 * Adds the values that only labels have to the common annotation style. The base constructor has
 * read its part by the time these bodies run.
 */
#include "renderer/styles/QzMapLabelParams.h"

#include "renderer/styles/QzMapStyleParamsUtil.h"

QzMapBillboardLabelParams::QzMapBillboardLabelParams(std::shared_ptr<QzMapConf> conf,
                                                     std::string styleKey, uint32_t zoomLevel)
    : QzMapAnnotationParams(std::move(conf), std::move(styleKey), zoomLevel) {
  // Built from *this because the arguments have been moved away.
  const QzMapStyleParamsUtil style(*this);
  style.GetValue(".cull_bounds_scale", cullBoundsScale_);
  style.GetValue(".icon_border_w", iconBorderWidth_);
}

QzMapFlatLabelParams::QzMapFlatLabelParams(std::shared_ptr<QzMapConf> conf, std::string styleKey,
                                           uint32_t zoomLevel)
    : QzMapAnnotationParams(std::move(conf), std::move(styleKey), zoomLevel) {
  const QzMapStyleParamsUtil style(*this);
  // These switches are false and the scale is 0 unless the style says otherwise.
  style.GetValue(".flip", flip_);
  style.GetValue(".label_four_ways", labelFourWays_);
  style.GetValue(".reshape_contextual", reshapeContextual_);
  style.GetValue(".upright", upright_);
  style.GetValue(".cull_bounds_scale", cullBoundsScale_);
}
