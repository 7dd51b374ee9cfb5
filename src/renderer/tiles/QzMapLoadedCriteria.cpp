#include "renderer/tiles/QzMapLoadedCriteria.h"

#include <iterator>
#include <utility>

#include "renderer/config/ViewShowConfig.h"

namespace {

// What is drawn on the terrain besides a picture.
constexpr auto draped = eCriteriaRoadsAndRegions | eCriteriaHeightmap | eCriteriaTrafficFlow |
                        eCriteriaTrafficIncidents;

// By eRasterEnable.
constexpr eQzMapLoadedCriteria rasterCriteria[] = {
    eCriteriaAerial,          eCriteriaAerialWithLabels,    eCriteriaRasterRoad,
    draped | eCriteriaAerial, draped | eCriteriaAerial,     draped | eCriteriaRasterRoad,
    eCriteriaRoads,           eCriteriaRasterRoad,          draped | eCriteriaRasterRoad,
};

}  // namespace

eQzMapLoadedCriteria QzMapGetRasterCriteria(eRasterEnable raster) {
  return uint32_t(raster) < std::size(rasterCriteria) ? rasterCriteria[raster] : eCriteriaNone;
}

eQzMapLoadedCriteria QzMapGetLoadedCriteria(const ViewShowConfig& show, eRasterEnable raster,
                                            uint32_t zoomLevel, uint32_t trafficFlowMaxZoom,
                                            uint32_t trafficIncidentMaxZoom) {
  const std::pair<eQzMapLoadedCriteria, bool> contents[] = {
      {eCriteriaRegions, *show.m_showRegions},
      {eCriteriaRoads, *show.m_showRoads},
      {eCriteriaRoute, *show.m_showRoute},
      {eCriteriaTrafficFlow, *show.m_showTrafficHighlight && zoomLevel <= trafficFlowMaxZoom},
      {eCriteriaTrafficIncidents,
       *show.m_showTrafficIncidents && zoomLevel <= trafficIncidentMaxZoom},
      {eCriteriaLandmarks, *show.m_showLandmarks},
  };
  eQzMapLoadedCriteria loaded = QzMapGetRasterCriteria(raster) | eCriteriaLabels;
  for (const auto& [criterion, shown] : contents) {
    if (shown) loaded = loaded | criterion;
  }
  return loaded;
}

std::vector<eQzMapLoadedCriteria> QzMapCriteriaList(eQzMapLoadedCriteria loaded,
                                                    eRasterEnable raster) {
  std::vector<eQzMapLoadedCriteria> list;
  for (const auto criterion : {eCriteriaRoads, eCriteriaRegions, eCriteriaRoute, eCriteriaLandmarks,
                               eCriteriaTrafficFlow, eCriteriaTrafficIncidents}) {
    if (loaded & criterion) list.push_back(criterion);
  }
  list.push_back(eCriteriaRoadsAndRegions);
  if (const auto picture = QzMapGetRasterCriteria(raster)) list.push_back(picture);
  return list;
}
