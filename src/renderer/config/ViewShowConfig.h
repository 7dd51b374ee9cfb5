/*
 * Holds a view's display switches in two forms. ViewShowConfig keeps live parameters, whose values
 * change as the settings are written; the mask is a plain number, fixed at the moment toMask
 * builds it. Code that must see one unchanging set of switches should take the mask once and test
 * its bits.
 */
#pragma once

#include <cstdint>

#include "renderer/config/QzMapParam.h"

// A declaration is enough here, since the constructor only takes a reference to a shared pointer.
class QzMapConf;

// What a view shows, as one set of bits that travels with tile requests.
using ViewShowConfigMask = uint32_t;

// The bits are combined with "or", so a new switch needs a bit that is free, and 1u << 31 is the
// highest that the 32-bit mask can hold.
enum eViewShow : ViewShowConfigMask {
  eShow_AerialPhotos = 1u << 0,
  eShow_Regions = 1u << 1,
  eShow_Roads = 1u << 2,
  eShow_2DText = 1u << 3,
  eShow_Car = 1u << 4,
  eShow_3DAnnotations = 1u << 5,
  eShow_ModelAnnotations = 1u << 6,
  eShow_2DAnnotations = 1u << 7,
  eShow_ScreenAnnotations = 1u << 8,
  // Shares bit 8 with the screen annotations: the bit is set when either switch is on, and the
  // mask cannot tell which.
  eShow_BillboardLabelAnnotations = eShow_ScreenAnnotations,
  eShow_Route = 1u << 10,
  eShow_DebugGrid = 1u << 11,
  eShow_TrafficHighlight = 1u << 12,
  eShow_TrafficIncidents = 1u << 13,
  eShow_Breadcrumbs = 1u << 14,
  eShow_RasterRoad = 1u << 15,
  eShow_3DText = 1u << 16,
  eShow_Landmarks = 1u << 17,
  eShow_Adi = 1u << 18,
  eShow_MapScale = 1u << 19,
  eShow_Sky = 1u << 20,
  eShow_TerrainAerial = 1u << 21,
  eShow_TerrainRasterRoad = 1u << 22,
  eShow_HeightmapAsRaster = 1u << 23,
  eShow_QzRasterRoad = 1u << 24,
  eShow_TerrainQzRasterRoad = 1u << 25,
  eShow_RangeRings = 1u << 26,
  eShow_LowDetail = 1u << 27,
};

// The switches of a view's settings that say what it shows; they follow the settings.
struct ViewShowConfig {
  explicit ViewShowConfig(const std::shared_ptr<QzMapConf>& conf);

  // Reads the settings at the moment of the call, so the answer may differ from that of a mask
  // made earlier.
  bool ShowTerrain() const {
    return *m_showTerrainAerial || *m_showTerrainRasterRoad || *m_showTerrainQzRasterRoad;
  }

  QzMapParam<bool> m_showAerialPhotos;
  QzMapParam<bool> m_showRegions;
  QzMapParam<bool> m_showRoads;
  QzMapParam<bool> m_show2dText;
  QzMapParam<bool> m_showCar;
  QzMapParam<bool> m_show3dAnnotations;
  QzMapParam<bool> m_showModelAnnotations;
  QzMapParam<bool> m_show2dAnnotations;
  QzMapParam<bool> m_showScreenAnnotations;
  QzMapParam<bool> m_showBillboardLabelAnnotations;
  QzMapParam<bool> m_showRoute;
  QzMapParam<bool> m_showDebugGrid;
  QzMapParam<bool> m_showTrafficHighlight;
  QzMapParam<bool> m_showTrafficIncidents;
  QzMapParam<bool> m_showBreadcrumbs;
  QzMapParam<bool> m_showRasterRoad;
  QzMapParam<bool> m_show3dText;
  QzMapParam<bool> m_showLandmarks;
  QzMapParam<bool> m_showAdi;
  QzMapParam<bool> m_showMapScale;
  QzMapParam<bool> m_showSky;
  QzMapParam<bool> m_showTerrainAerial;
  QzMapParam<bool> m_showTerrainRasterRoad;
  QzMapParam<bool> m_showHeightmapAsRaster;
  QzMapParam<bool> m_showQzRasterRoad;
  QzMapParam<bool> m_showTerrainQzRasterRoad;
  QzMapParam<bool> m_showRangeRings;
  QzMapParam<bool> m_lowDetail;
};

namespace ViewShowHelper {
ViewShowConfigMask toMask(const ViewShowConfig& show);
}

// Whether heights are needed: unlike the member, it counts the heightmap shown as a picture too.
constexpr bool ShowTerrain(ViewShowConfigMask mask) {
  // Any one of the four bits suffices. With only the heightmap picture on, the mask is 1u << 23
  // and this gives true, where the member function gives false.
  return mask & (eShow_TerrainAerial | eShow_TerrainRasterRoad | eShow_HeightmapAsRaster |
                 eShow_TerrainQzRasterRoad);
}
