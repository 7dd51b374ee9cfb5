/*
 * Reads an area style's color and, where it is needed, its texture tables.
 */
#include "renderer/styles/QzMapPolygonParams.h"

#include "renderer/styles/QzMapStyleParamsUtil.h"

QzMapPolygonParams::QzMapPolygonParams(std::shared_ptr<QzMapConf> conf, std::string styleKey,
                                       uint32_t zoomLevel)
    : QzMapStyleParams(std::move(conf), std::move(styleKey), zoomLevel) {
  const QzMapStyleParamsUtil style(*this);
  auto tables = std::make_shared<Tables>();
  style.GetValue(".color", color_);
  style.GetValue(".textured", tables->textured);
  // True if any zoom level is textured; the four tables are then read for all levels, else they
  // stay as constructed.
  if (tables->textured.AnyTrue()) {
    style.GetValue(".texture1", tables->texture1);
    style.GetValue(".texture_width", tables->textureWidth);
    style.GetValue(".texture_height", tables->textureHeight);
    style.GetValue(".texture_stretchfactor", tables->textureStretchFactor);
  }
  // Handed over last, once the tables are filled.
  tables_ = std::move(tables);
}
