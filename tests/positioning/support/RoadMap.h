#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "positioning/geometry/QzMath.h"
#include "positioning/model/TxVehicleLocation.h"
#include "positioning/route/TxRouteManager.h"
#include "positioning/tiles/TxTile.h"

namespace CPNL::Test {

// Metres from the map's origin, which lies at 48 degrees north, 11 degrees east.
struct Place {
  double east = 0;
  double north = 0;
};

inline constexpr int32_t originLat = 4800000;
inline constexpr int32_t originLon = 1100000;
inline constexpr double metresPerUnit = 1.11316;
inline constexpr double metresPerSpeedUnit = 0.111316;

inline double units(double metres) { return metres / metresPerUnit; }

inline TxPoint at(Place place) {
  const double shrink = std::cos(originLat / 1e5 * M_PI / 180);
  return {originLat + static_cast<int32_t>(std::lround(units(place.north))),
          originLon + static_cast<int32_t>(std::lround(units(place.east) / shrink))};
}

// A host's fix; `speed` in metres per second.
inline TxVehicleLocation fixAt(Place place, int heading, double speed, int second) {
  const TxPoint point = at(place);
  TxVehicleLocation fix;
  fix.m_nLat = point.m_nLat;
  fix.m_nLon = point.m_nLon;
  fix.m_nHeading = static_cast<int16_t>(heading);
  fix.m_nSpeed = std::floor(speed / metresPerSpeedUnit);
  fix.SpeedToVelocity();
  fix.m_nSecTimeTag = second;
  fix.m_nErrSize = 4;
  fix.m_bIsValid = 1;
  fix.m_nFixSource = 1;
  return fix;
}

// A resolved road: travelled both ways at 10 m/s unless the caller changes that.
inline std::unique_ptr<TxEdge> road(int id, const std::vector<Place>& places, int direction = 2) {
  auto edge = std::make_unique<TxEdge>();
  edge->m_nEdgeID = id;
  edge->m_nRoadType = 4;
  edge->m_nRoadDir = static_cast<int8_t>(direction);
  edge->m_nDefaultSpeed = 90;
  for (const Place place : places) edge->m_vPoints.push_back(at(place));
  edge->Resolve();
  edge->m_nLength = static_cast<int32_t>(std::lround(edge->m_dLength));
  edge->ResolveTimeCost();
  return edge;
}

// Its box reaches `margin` units beyond the roads.
inline std::unique_ptr<TxTile> tileOf(int64_t id, std::vector<std::unique_ptr<TxEdge>> roads,
                                      int margin = 2000) {
  auto tile = std::make_unique<TxTile>();
  tile->m_nTileID = id;
  tile->SetBoundingBox(*roads.front());
  for (auto& edge : roads) {
    tile->m_nMinLat = std::min(tile->m_nMinLat, edge->m_nMinLat);
    tile->m_nMinLon = std::min(tile->m_nMinLon, edge->m_nMinLon);
    tile->m_nMaxLat = std::max(tile->m_nMaxLat, edge->m_nMaxLat);
    tile->m_nMaxLon = std::max(tile->m_nMaxLon, edge->m_nMaxLon);
    edge->m_FeatureID =
        TxIndex(QzMath::LOW(id), QzMath::LOW(id >> 32), edge->m_nEdgeID, 0, FID::TYPE_TILE_FEATURE);
    const TxIndex index = edge->m_FeatureID;
    tile->AddEdge(index, std::move(edge));
  }
  tile->m_nMinLat -= margin;
  tile->m_nMinLon -= margin;
  tile->m_nMaxLat += margin;
  tile->m_nMaxLon += margin;
  return tile;
}

// A segment over these roads, in the order of travel.
inline TxSegment segmentOf(std::vector<std::unique_ptr<TxEdge>> roads, int turnType = 0) {
  TxSegment segment;
  segment.m_nTurnType = turnType;
  segment.m_nSpeedLimit = 90;
  std::vector<std::shared_ptr<TxEdge>> edges;
  for (auto& edge : roads) {
    segment.m_Length += edge->m_nLength;
    edges.push_back(std::move(edge));
  }
  segment.SetEdges(std::move(edges));
  return segment;
}

// Gives the manager one route, ready for ResolveLink.
inline void setRoute(TxRouteManager& manager, int id, std::vector<TxSegment> segments) {
  auto route = std::make_unique<TxRoute>();
  route->m_nRouteID = id;
  route->m_vSegments = std::move(segments);
  TxRouteManager::Routes routes;
  routes.push_back(std::move(route));
  manager.ClearRouteData();
  manager.SetRoutes(std::move(routes), 0);
  manager.ResolveRoutes();
}

template <class... Part>
auto listOf(Part... parts) {
  std::vector<std::common_type_t<Part...>> list;
  (list.push_back(std::move(parts)), ...);
  return list;
}

}  // namespace CPNL::Test
