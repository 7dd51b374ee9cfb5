#pragma once

#include <map>

#include "renderer/features/QzMapRouteData.h"
#include "renderer/loading/QzMapTileRequest.h"

// Brings a tile its pieces of the routes, a package for each route. What the tile holds of other
// routes goes.
class QzMapTileRouteDataImpl final : public QzMapTileRequest<QzMapTileRouteData> {
 public:
  using QzMapTileRequest::QzMapTileRequest;

  void SetEdges(const std::string& routeName, const QzMapEdgesPtr& edges) override {
    m_routeEdges[routeName] = edges;
  }
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  std::map<std::string, QzMapEdgesPtr> m_routeEdges;
};
