#pragma once

#include "renderer/features/QzMapAnnotationData.h"
#include "renderer/loading/QzMapIconRequest.h"

// Brings a tile the icons of the annotation source.
class QzMapAnnotationDataImpl final : public QzMapIconRequest<QzMapAnnotationData> {
 public:
  QzMapAnnotationDataImpl(const QzMapTileServices& services, const QzMapTilePtr& tile,
                          bool lowDetail);
  ~QzMapAnnotationDataImpl() override;

  void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr pickable) override;
  void SetRequestResult(eQzMapRequestResult result) override;
};
