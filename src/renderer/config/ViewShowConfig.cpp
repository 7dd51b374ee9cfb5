/*
 * Ties a view's boolean settings to the bits of its mask through one table, which both functions
 * walk. The constructor uses a row's parameter to look up the setting and stores the hold in the
 * row's member; toMask later reads that member and adds the row's bit. The store is consulted only
 * at construction, while the values are read afresh for each mask.
 */
#include "renderer/config/ViewShowConfig.h"

#include "renderer/config/QzEnumToString.h"
#include "renderer/config/QzMapConf.h"

namespace {

using Show = ViewShowConfig;

// A new switch needs a row here besides its member and its bit. Without one it still compiles, but
// the member stays empty and reads false, and the bit is never set. The order of the rows does not
// affect the mask.
constexpr struct {
  QzMapParam<bool> Show::*member;
  eParameterBool parameter;
  eViewShow bit;
} switches[] = {
    {&Show::m_showAerialPhotos, eParameterBool_ShowAerialPhotos, eShow_AerialPhotos},
    {&Show::m_showRegions, eParameterBool_ShowRegions, eShow_Regions},
    {&Show::m_showRoads, eParameterBool_ShowRoads, eShow_Roads},
    {&Show::m_show2dText, eParameterBool_Show2DText, eShow_2DText},
    {&Show::m_showCar, eParameterBool_ShowCar, eShow_Car},
    {&Show::m_show3dAnnotations, eParameterBool_Show3DAnnotations, eShow_3DAnnotations},
    {&Show::m_showModelAnnotations, eParameterBool_ShowModelAnnotations, eShow_ModelAnnotations},
    {&Show::m_show2dAnnotations, eParameterBool_Show2DAnnotations, eShow_2DAnnotations},
    {&Show::m_showScreenAnnotations, eParameterBool_ShowScreenAnnotations, eShow_ScreenAnnotations},
    {&Show::m_showBillboardLabelAnnotations, eParameterBool_ShowBillboardLabelAnnotations,
     eShow_BillboardLabelAnnotations},
    {&Show::m_showRoute, eParameterBool_ShowRoute, eShow_Route},
    {&Show::m_showDebugGrid, eParameterBool_ShowDebugGrid, eShow_DebugGrid},
    {&Show::m_showTrafficHighlight, eParameterBool_ShowTrafficHighlight, eShow_TrafficHighlight},
    {&Show::m_showTrafficIncidents, eParameterBool_ShowTrafficIncidents, eShow_TrafficIncidents},
    {&Show::m_showBreadcrumbs, eParameterBool_ShowBreadcrumbs, eShow_Breadcrumbs},
    {&Show::m_showRasterRoad, eParameterBool_ShowRasterRoad, eShow_RasterRoad},
    {&Show::m_show3dText, eParameterBool_Show3DText, eShow_3DText},
    {&Show::m_showLandmarks, eParameterBool_ShowLandmarks, eShow_Landmarks},
    {&Show::m_showAdi, eParameterBool_ShowAdi, eShow_Adi},
    {&Show::m_showMapScale, eParameterBool_ShowMapScale, eShow_MapScale},
    {&Show::m_showSky, eParameterBool_ShowSky, eShow_Sky},
    {&Show::m_showTerrainAerial, eParameterBool_ShowTerrainAerial, eShow_TerrainAerial},
    {&Show::m_showTerrainRasterRoad, eParameterBool_ShowTerrainRasterRoad, eShow_TerrainRasterRoad},
    {&Show::m_showHeightmapAsRaster, eParameterBool_ShowHeightmapAsRaster, eShow_HeightmapAsRaster},
    {&Show::m_showQzRasterRoad, eParameterBool_ShowQzRasterRoad, eShow_QzRasterRoad},
    {&Show::m_showTerrainQzRasterRoad, eParameterBool_ShowTerrainQzRasterRoad,
     eShow_TerrainQzRasterRoad},
    {&Show::m_showRangeRings, eParameterBool_ShowRangeRings, eShow_RangeRings},
    {&Show::m_lowDetail, eParameterBool_LowDetail, eShow_LowDetail},
};

}  // namespace

// Needs a non-null conf, but does not keep it: each parameter shares ownership of its cell. A key
// missing now is logged and reads as the built-in setting, even if conf gains that key later.
ViewShowConfig::ViewShowConfig(const std::shared_ptr<QzMapConf>& conf) {
  for (const auto& each : switches)
    this->*each.member = conf->GetParam<bool>(QzEnumToString::toJSONLocation(each.parameter));
}

ViewShowConfigMask ViewShowHelper::toMask(const ViewShowConfig& show) {
  ViewShowConfigMask mask = 0;
  // The star reads the setting's value; the parameter's own truth would only tell whether its key
  // was found. Each switch is read separately, so a write during the loop may show in some bits
  // and not in others. With only the car and the sky on, the result is 0x10 | 0x100000 = 0x100010.
  for (const auto& each : switches)
    if (*(show.*each.member)) mask |= each.bit;
  return mask;
}
