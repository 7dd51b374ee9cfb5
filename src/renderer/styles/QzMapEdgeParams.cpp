/*
 * Reads a line style's values for all zoom levels into one set of tables. The switches come first,
 * because they decide which of the optional tables are read at all.
 */
#include "renderer/styles/QzMapEdgeParams.h"

#include "renderer/styles/QzMapStyleParamsUtil.h"

QzMapEdgeParams::QzMapEdgeParams(std::shared_ptr<QzMapConf> conf, std::string styleKey,
                                 uint32_t zoomLevel)
    : QzMapStyleParams(std::move(conf), std::move(styleKey), zoomLevel) {
  const QzMapStyleParamsUtil style(*this);
  // Filled through a pointer that can still write, then kept as a pointer to const, so copies can
  // share the tables without changing them.
  auto tables = std::make_shared<Tables>();
  style.GetValue(".dashed", tables->dashed);
  style.GetValue(".outlined", tables->outlined);
  style.GetValue(".textured", tables->textured);
  style.GetValue(".draw_group1", tables->drawGroup1);
  style.GetValue(".color1", tables->color1);
  style.GetValue(".width1", tables->width1);
  style.GetValue(".texture1", tables->texture1);
  style.GetValue(".traffic_shift", tables->trafficShift);
  style.GetValue(".traffic_width", tables->trafficWidth);
  style.GetValue(".traffic_enabled", tables->trafficEnabled);
  style.GetValue(".traffic_texture", tables->trafficTexture);
  // One level is enough: a style dashed only at level 15 has its second line read for every level.
  // Otherwise these tables stay as constructed.
  if (tables->dashed.AnyTrue() || tables->outlined.AnyTrue()) {
    style.GetValue(".draw_group2", tables->drawGroup2);
    style.GetValue(".color2", tables->color2);
    style.GetValue(".width2", tables->width2);
    style.GetValue(".texture2", tables->texture2);
  }
  if (tables->dashed.AnyTrue()) {
    style.GetValue(".on_length_factor", tables->onLengthFactor);
    style.GetValue(".off_length_factor", tables->offLengthFactor);
  }
  if (tables->textured.AnyTrue()) {
    style.GetValue(".texture_width", tables->textureWidth);
    style.GetValue(".texture_height", tables->textureHeight);
    style.GetValue(".texture_stretchfactor", tables->textureStretchFactor);
  }
  tables_ = std::move(tables);
}
