#pragma once

#include "renderer/styles/QzMapStyleParams.h"
#include "renderer/styles/QzMapZoomTable.h"

// The style of one kind of line, for all zoom levels. Copies share the tables; a reference into
// them holds while any copy lives.
class QzMapEdgeParams : public QzMapStyleParams {
 public:
  QzMapEdgeParams(std::shared_ptr<QzMapConf> conf, std::string styleKey, uint32_t zoomLevel);

  bool Dashed(uint32_t zoom = ownZoomLevel) const { return At(&Tables::dashed, zoom); }
  bool Outlined(uint32_t zoom = ownZoomLevel) const { return At(&Tables::outlined, zoom); }
  bool Textured(uint32_t zoom = ownZoomLevel) const { return At(&Tables::textured, zoom); }
  const std::string& DrawGroup1(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::drawGroup1, zoom);
  }
  const QzMapColor& Color1(uint32_t zoom = ownZoomLevel) const { return At(&Tables::color1, zoom); }
  double Width1(uint32_t zoom = ownZoomLevel) const { return At(&Tables::width1, zoom); }
  const std::string& Texture1(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::texture1, zoom);
  }

  // The band that shows the traffic on it.
  double TrafficShift(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::trafficShift, zoom);
  }
  double TrafficWidth(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::trafficWidth, zoom);
  }
  bool TrafficEnabled(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::trafficEnabled, zoom);
  }
  const std::string& TrafficTexture(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::trafficTexture, zoom);
  }

  // The line below; read only when the style is dashed or outlined at some level.
  const std::string& DrawGroup2(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::drawGroup2, zoom);
  }
  const QzMapColor& Color2(uint32_t zoom = ownZoomLevel) const { return At(&Tables::color2, zoom); }
  double Width2(uint32_t zoom = ownZoomLevel) const { return At(&Tables::width2, zoom); }
  const std::string& Texture2(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::texture2, zoom);
  }

  // Read only when it is dashed at some level.
  double OnLengthFactor(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::onLengthFactor, zoom);
  }
  double OffLengthFactor(uint32_t zoom = ownZoomLevel) const {
    return At(&Tables::offLengthFactor, zoom);
  }

  // Read only when it is textured at some level.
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
    QzMapZoomTable<bool> dashed, outlined, textured, trafficEnabled;
    QzMapZoomTable<double> width1, trafficShift, trafficWidth, width2, onLengthFactor,
        offLengthFactor, textureWidth, textureHeight, textureStretchFactor;
    QzMapZoomTable<std::string> drawGroup1, texture1, trafficTexture, drawGroup2, texture2;
    QzMapZoomTable<QzMapColor> color1, color2;
  };

  template <class T>
  typename std::vector<T>::const_reference At(QzMapZoomTable<T> Tables::*table,
                                              uint32_t zoom) const {
    return (*tables_.*table).At(zoom, GetZoomLevel());
  }

  std::shared_ptr<const Tables> tables_;
};
