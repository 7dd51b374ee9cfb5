#include "renderer/loading/QzMapTileRouteDataImpl.h"

#include "renderer/builders/QzMapOffsetEdgeBuilder.h"
#include "renderer/config/QzMapConf.h"

void QzMapTileRouteDataImpl::SetRequestResult(eQzMapRequestResult result) {
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  if (result == eQzMapRequestResult_Complete) {
    std::set<QzMapCRC> crossing;
    for (const auto& [name, edges] : m_routeEdges) crossing.emplace(name);
    tile->SetCrossingRoutes(std::move(crossing));
    for (const auto& [name, edges] : m_routeEdges) {
      Queue<QzMapOffsetEdgeBuilder>(tile, QzMapOffsetEdgeBuilder::eDestinationRoute, styles_, name,
                                    edges, *conf_->GetParam<double>("map.max_edge_segment_angle"));
    }
  }
  tile->SetTileDataResult(eTileDataType_Route, result);
}
