#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "mapview/views/MapSurface.h"
#include "messages/conversions/Units.h"
#include "renderer/engine/IQzMapEngine.h"

namespace Qz::MapEngine {

// The host orders annotations from the front, the engine from the back; the vehicle has its own.
inline constexpr int vehicleZorder = 65;
constexpr eQzMapLayer LayerFromZorder(int zorder) {
  return zorder == vehicleZorder ? eAnnotationLayer_Vehicle
                                 : eAnnotationLayer_Max - std::max(zorder, -eAnnotationLayer_Max);
}
constexpr int ZorderFromLayer(eQzMapLayer layer) {
  return layer == eAnnotationLayer_Vehicle ? vehicleZorder : eAnnotationLayer_Max - layer;
}

struct AnnotationDetail {
  bool IsTouchable() const { return m_clickable && m_isEnabled && m_isShown; }

  const IQzMapEngine::Annotation* m_annotation = nullptr;  // none for an empty asset
  uint64_t m_pickableId = 0;
  double m_latitude = 0, m_longitude = 0;
  bool m_clickable = false;                   // and visible, as it was added
  bool m_isEnabled = true, m_isShown = true;  // it is seen while both are true
  int m_zorder = -1;
  std::string m_assetName;
  bool m_isSharedAsset = false;  // else the asset goes with the annotation
};

// Pixels of the drawing surface, counted from its bottom left.
struct SurfaceRect {
  int x = 0, y = 0, width = 0, height = 0;
};

// A view under the host's name for it.
struct OGLMapView {
  // A point of the surface as the engine takes it: from the view's top left.
  std::pair<uint32_t, uint32_t> toViewPixels(double x, double y) const {
    const auto whole = [](double value) { return std::max(Messages::cutToInt(value), 0); };
    return {whole(x - m_rect.x), whole(m_rect.height - y + m_rect.y)};
  }

  const IQzMapEngine::View* m_view = nullptr;
  IQzMapEngine::ConfPtr m_config;
  SurfaceRect m_rect;
  float m_viewScaleFactor = 1;
  bool m_closed = false;
  eOrientation m_orientation = eOrientation_PortraitBottom;  // as last set; frames follow later
  float m_margin = 0;  // around a region that is fitted, as a share of the view's size
  bool m_followVehicle = false;
  bool m_showAutoDeviationIndicator = false;
  bool m_frameAutoDeviationIndicator = false;  // until the user zooms
  bool m_isIndicatorPlaced = false;
  bool m_trafficIncidentsEnabled = false, m_trafficCamerasEnabled = false,
       m_speedTrapEnabled = false;
  std::map<std::string, AnnotationDetail> m_annotations = {};
  std::optional<TouchEvent> m_pinch = {};    // the last one, while two fingers are down
  std::vector<std::string> m_routeIds = {};  // those that show, in the order of drawing
};

}  // namespace Qz::MapEngine
