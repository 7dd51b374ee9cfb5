#pragma once

#include "renderer/styles/QzMapStyleParams.h"
#include "renderer/styles/QzMapZoomTable.h"

// The style of one kind of area. Its colour is that of the zoom level it was made for.
class QzMapPolygonParams : public QzMapStyleParams {
 public:
  QzMapPolygonParams(std::shared_ptr<QzMapConf> conf, std::string styleKey, uint32_t zoomLevel);

  QzMapColor GetColor() const { return color_; }
  void SetColor(QzMapColor color) { color_ = color; }
  bool Textured(uint32_t zoom = ownZoomLevel) const { return At(&Tables::textured, zoom); }

  // Read only when it is textured at some level.
  const std::string& Texture1(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::texture1, zoom);
  }
  double TextureWidth(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::textureWidth, zoom);
  }
  double TextureHeight(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::textureHeight, zoom);
  }
  double TextureStretchFactor(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::textureStretchFactor, zoom);
  }

 private:
  struct Tables {
    QzMapZoomTable<bool> textured;
    QzMapZoomTable<double> textureWidth, textureHeight, textureStretchFactor;
    QzMapZoomTable<std::string> texture1;
  };

  template <class T>
  typename std::vector<T>::const_reference At(QzMapZoomTable<T> Tables::*table,
                                              uint32_t zoom) const {
    return (*tables_.*table).At(zoom, GetZoomLevel());
  }

  std::shared_ptr<const Tables> tables_;
  QzMapColor color_{124, 124, 124, 255};
};
