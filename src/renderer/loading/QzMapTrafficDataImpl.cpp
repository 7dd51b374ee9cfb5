#include "renderer/loading/QzMapTrafficDataImpl.h"

#include "renderer/proxies/QzMapStatistics.h"

namespace {

const Qz::Foundation::Topic topic("QzMapTrafficDataImpl");

QzMapTile::eTrafficReceived received(bool any) {
  return any ? QzMapTile::eTrafficSome : QzMapTile::eTrafficNone;
}

}  // namespace

QzMapTrafficDataImpl::QzMapTrafficDataImpl(const QzMapTileServices& services,
                                           const QzMapTilePtr& tile, bool lowDetail)
    : QzMapIconRequest(services, tile, lowDetail) {
  QzMapStatistics::Instance()->LogTrafficRequestCreated();
  if (const auto version = tile->GetVersion()) QzMapTileDataRequest::SetVersion(*version);
}

QzMapTrafficDataImpl::~QzMapTrafficDataImpl() {
  QzMapStatistics::Instance()->LogTrafficRequestDestroyed();
}

void QzMapTrafficDataImpl::NewTrafficFlow(const std::string& flowKey, const std::string& level) {
  m_flows[QzMapCRC(flowKey)] = "traffic." + level;
}

void QzMapTrafficDataImpl::CreateAnnotation(QzMapAnnotationParams params,
                                            QzMapPickablePtr pickable) {
  AddIcon(std::move(params), std::move(pickable), topic, "QzMapTrafficDataImpl");
}

void QzMapTrafficDataImpl::SetRequestResult(eQzMapRequestResult result) {
  QzMapStatistics::Instance()->LogTrafficRequestResult(result);
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  if (result != eQzMapRequestResult_Fail) {
    const auto incidents = received(HasIcons()), flows = received(!m_flows.empty());
    // Both also when there are none, or the old ones would stay on the roads.
    QueueIcons(tile, QzMapBillboardIconBuilder::eDestinationAnnotationIcons);
    tile->SetTrafficFlows(std::make_shared<QzMapTile::TrafficFlows>(std::exchange(m_flows, {})));
    tile->m_trafficIncidentsReceived = incidents;
    tile->m_trafficFlowsReceived = flows;
  }
  tile->SetTileDataResult(eTileDataType_Annotation, result);
  tile->SetTileDataResult(eTileDataType_Traffic, result);
}
