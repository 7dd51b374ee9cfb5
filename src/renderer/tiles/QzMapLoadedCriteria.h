#pragma once

#include <cstdint>
#include <vector>

#include "renderer/config/QzMapEnums.h"

struct ViewShowConfig;

// A set of the contents that a tile must hold to be drawn.
enum eQzMapLoadedCriteria : uint32_t {
  eCriteriaNone = 0,
  eCriteriaRoads = 0x1,
  eCriteriaRegions = 0x2,
  eCriteriaRoadsAndRegions = eCriteriaRoads | eCriteriaRegions,
  eCriteriaRoute = 0x4,
  eCriteriaLandmarks = 0x8,
  eCriteriaAerial = 0x10,
  eCriteriaRasterRoad = 0x20,
  eCriteriaAerialWithLabels = 0x40,
  eCriteriaHeightmap = 0x80,
  eCriteriaTrafficFlow = 0x100,
  eCriteriaTrafficIncidents = 0x200,
  eCriteriaLabels = 0x400,
};

constexpr eQzMapLoadedCriteria operator|(eQzMapLoadedCriteria a, eQzMapLoadedCriteria b) {
  return eQzMapLoadedCriteria(uint32_t(a) | uint32_t(b));
}

// One kind of picture, and nothing else.
constexpr bool CriteriaIsRaster(eQzMapLoadedCriteria criteria) {
  return criteria == eCriteriaAerial || criteria == eCriteriaRasterRoad ||
         criteria == eCriteriaAerialWithLabels || criteria == eCriteriaHeightmap;
}

eQzMapLoadedCriteria QzMapGetRasterCriteria(eRasterEnable raster);

// All that a frame needs. Traffic is left out at zoom levels beyond its bounds.
eQzMapLoadedCriteria QzMapGetLoadedCriteria(const ViewShowConfig& show, eRasterEnable raster,
                                            uint32_t zoomLevel, uint32_t trafficFlowMaxZoom,
                                            uint32_t trafficIncidentMaxZoom);

// The criteria for which such a frame has render sets; never empty.
std::vector<eQzMapLoadedCriteria> QzMapCriteriaList(eQzMapLoadedCriteria loaded,
                                                    eRasterEnable raster);
