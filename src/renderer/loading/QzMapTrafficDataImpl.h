#pragma once

#include "renderer/features/QzMapAnnotationData.h"
#include "renderer/loading/QzMapIconRequest.h"

// Brings a tile the levels of its traffic flows and the icons of its incidents. Its result is that
// of the tile's annotations too.
class QzMapTrafficDataImpl final : public QzMapIconRequest<QzMapTrafficData> {
 public:
  // It starts with the version of the tile's roads.
  QzMapTrafficDataImpl(const QzMapTileServices& services, const QzMapTilePtr& tile, bool lowDetail);
  ~QzMapTrafficDataImpl() override;

  void NewTrafficFlow(const std::string& flowKey, const std::string& level) override;
  void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr pickable) override;
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  QzMapTile::TrafficFlows m_flows;
};
