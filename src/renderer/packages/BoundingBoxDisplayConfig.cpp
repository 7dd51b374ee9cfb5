/*
 * Copies the debug switch and the colours out of the settings at construction, so later changes to
 * the settings do not reach an existing object.
 */
#include "renderer/packages/BoundingBoxDisplayConfig.h"

#include "renderer/config/QzMapConf.h"

namespace {

// The part completes the key: "label" reads the setting that ends in "bounding_box_color.label".
QzMapColor colorOf(QzMapConf& conf, const std::string& part) {
  return QzMapColor(
      *conf.GetParam<std::string>("debug.bounding_box.flat_feature_bounding_box_color." + part));
}

}  // namespace

BoundingBoxDisplayConfig::BoundingBoxDisplayConfig(QzMapConf& conf)
    : show(*conf.GetParam<bool>("debug.bounding_box.show_bounding_box_for_flat_feature")),
      labelColor(colorOf(conf, "label")),
      orthogonalColor(colorOf(conf, "orthogonal")),
      optimizedColor(colorOf(conf, "optimized")) {}
