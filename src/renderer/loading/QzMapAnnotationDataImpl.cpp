#include "renderer/loading/QzMapAnnotationDataImpl.h"

#include "renderer/proxies/QzMapStatistics.h"

namespace {

const Qz::Foundation::Topic topic("QzMapAnnotationDataImpl");

}  // namespace

QzMapAnnotationDataImpl::QzMapAnnotationDataImpl(const QzMapTileServices& services,
                                                 const QzMapTilePtr& tile, bool lowDetail)
    : QzMapIconRequest(services, tile, lowDetail) {
  QzMapStatistics::Instance()->LogTrafficRequestCreated();
}

QzMapAnnotationDataImpl::~QzMapAnnotationDataImpl() {
  QzMapStatistics::Instance()->LogTrafficRequestDestroyed();
}

void QzMapAnnotationDataImpl::CreateAnnotation(QzMapAnnotationParams params,
                                               QzMapPickablePtr pickable) {
  AddIcon(std::move(params), std::move(pickable), topic, "QzMapAnnotationData");
}

void QzMapAnnotationDataImpl::SetRequestResult(eQzMapRequestResult result) {
  QzMapStatistics::Instance()->LogTrafficRequestResult(result);
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  if (result == eQzMapRequestResult_Complete)
    QueueIcons(tile, QzMapBillboardIconBuilder::eDestinationAnnotationIcons);
  tile->SetTileDataResult(eTileDataType_Annotation, result);
}
