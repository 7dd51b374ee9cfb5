#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "renderer/config/QzMapCRC.h"
#include "renderer/config/QzMapParam.h"
#include "renderer/config/QzMapPickables.h"
#include "renderer/proxies/IQzMapProxies.h"
#include "renderer/routes/QzMapRoute.h"

class QzMapCamera;
class QzMapConf;
class QzMapRouteQuadNode;

// The routes of the views that share a configuration, and the source of their pieces tile by tile.
// RequestTile is for the build thread alone, the rest for any.
class QzMapTileRouteProxy : public IQzMapTileRouteProxy {
 public:
  using Routes = std::deque<QzMapRoutePtr>;
  // The key of each route's data in the tiles, and whether it is visible.
  using RouteOrder = std::deque<std::pair<QzMapCRC, std::shared_ptr<const bool>>>;

  // It does not keep the configuration alive.
  QzMapTileRouteProxy(const std::shared_ptr<QzMapConf>& conf, uint32_t baseTileSize);

  // In the place of any of that name.
  void AddRoute(const QzMapRoutePtr& route);
  void ClearRoutes(const std::string& name);
  void ClearRoutes();
  // The named ones come first in the route order.
  void ReorderRoutes(const std::vector<std::string>& names);
  // The routes are cut anew at the next request.
  void CompleteRoute();

  // In the order of their placing.
  Routes GetRoutes() const;
  // The other way round.
  RouteOrder GetRouteOrder() const { return BuildRouteOrder(GetRoutes()); }
  static RouteOrder BuildRouteOrder(const Routes& routes);

  // For each route, how far its nearest point is from a geographic one (longitude in x) on the
  // screen, in half pixels; the distance is unset when that point is out of view.
  std::vector<AnnotationSearchResult> Hit(const Qz::math::Point3d& point,
                                          const QzMapCamera& camera) const;

  // Answers before it returns.
  void RequestTile(const std::shared_ptr<QzMapTileRouteData>& request) override;
  void CancelRequest(const std::shared_ptr<QzMapTileRouteData>&) override {}

 private:
  void BuildQuadTree();

  const QzMapParam<double> tolerance_;
  const QzMapParam<double> threshold_;
  const uint32_t baseTileSize_;
  std::map<std::string, std::shared_ptr<QzMapRouteQuadNode>> trees_;  // the build thread's

  mutable std::mutex mutex_;  // guards what follows
  Routes routes_;
  bool rebuildNeeded_ = false;
};

using QzMapTileRouteProxyPtr = std::shared_ptr<QzMapTileRouteProxy>;
