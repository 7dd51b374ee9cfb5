/*
 * Holds the routes under a mutex and serves their geometry tile by tile. Adding, clearing or
 * completing routes raises a flag; the next tile request then copies the list and builds a quad
 * tree for each route that has edges. The trees are used without the lock, which is why requests
 * must keep to one thread. Hit works on a copy of the list and on the full edges, not on the
 * trees.
 */
#include "renderer/routes/QzMapTileRouteProxy.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "renderer/camera/QzMapCamera.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/features/QzMapRouteData.h"
#include "renderer/routes/QzMapRouteQuadNode.h"

using namespace Qz::math;

namespace {

// The predicate refers to the name, so it must not outlive it.
auto named(const std::string& name) {
  return [&name](const QzMapRoutePtr& route) { return route->GetName() == name; };
}

// Seen from above, and in whichever copy of the world a route goes on.
std::optional<Point3d> nearestPoint(const QzMapEdgesPtr& edges, const Point3d& target,
                                    const QzMapCamera& camera) {
  if (!edges) return std::nullopt;
  std::optional<Point3d> nearest;
  double least = std::numeric_limits<double>::infinity();
  for (const QzMapEdge& edge : *edges) {
    if (!edge.points) continue;
    for (const Point3d& global : *edge.points) {
      const Point3d point = camera.WrapForCamera(global);
      const Vec2d way = noZ(point - target);
      // Turned round like this, the test also passes over a point whose distance is no number. Of
      // equal distances the first stays.
      if (!(dot(way, way) < least)) continue;
      least = dot(way, way);
      nearest = point;
    }
  }
  return nearest;
}

}  // namespace

QzMapTileRouteProxy::QzMapTileRouteProxy(const QzMapConfPtr& conf, uint32_t baseTileSize)
    : tolerance_(conf->GetParam<double>("view.route.smoothing_tolerance")),
      threshold_(conf->GetParam<double>("view.route.smoothing_threshold")),
      baseTileSize_(baseTileSize) {}

void QzMapTileRouteProxy::AddRoute(const QzMapRoutePtr& route) {
  if (!route) return;
  const std::lock_guard lock(mutex_);
  // A route that replaces one of its name goes to the end, not into the old place.
  std::erase_if(routes_, named(route->GetName()));
  routes_.push_back(route);
  rebuildNeeded_ = true;
}

void QzMapTileRouteProxy::ClearRoutes(const std::string& name) {
  const std::lock_guard lock(mutex_);
  std::erase_if(routes_, named(name));
  rebuildNeeded_ = true;
}

void QzMapTileRouteProxy::ClearRoutes() {
  const std::lock_guard lock(mutex_);
  routes_.clear();
  rebuildNeeded_ = true;
}

void QzMapTileRouteProxy::ReorderRoutes(const std::vector<std::string>& names) {
  const auto rank = [&](const QzMapRoutePtr& route) {
    return std::ranges::find(names, route->GetName());
  };
  const std::lock_guard lock(mutex_);
  // A name that isn't listed ranks as end(), the greatest, so its route comes to the front. Routes
  // A, B, C with the names C, A become B, A, C, and the route order, which runs backwards, C, A,
  // B. The trees are kept by name, so they need no rebuild.
  std::ranges::stable_sort(routes_, std::greater(), rank);
}

void QzMapTileRouteProxy::CompleteRoute() {
  const std::lock_guard lock(mutex_);
  rebuildNeeded_ = true;
}

QzMapTileRouteProxy::Routes QzMapTileRouteProxy::GetRoutes() const {
  const std::lock_guard lock(mutex_);
  return routes_;
}

QzMapTileRouteProxy::RouteOrder QzMapTileRouteProxy::BuildRouteOrder(const Routes& routes) {
  RouteOrder order;
  for (const QzMapRoutePtr& route : routes)
    order.emplace_front(QzMapCRC(route->GetName()), route->IsVisible());
  return order;
}

std::vector<AnnotationSearchResult> QzMapTileRouteProxy::Hit(const Point3d& point,
                                                             const QzMapCamera& camera) const {
  const Matrixf toDevice = *camera.GetProjectionMatrixPtr() * camera.GetCameraMatrix();
  const auto project = [&](const Point3d& global) {
    // The camera's origin is taken off while the numbers are still doubles; as floats, global
    // coordinates would lose their fine digits.
    return transform(toDevice, Point3f(toPoint(global - camera.GetOrigin().Raw())));
  };
  const Point3d target = camera.WrapForCamera(latLonToGlobal(point));
  const Point3f tap = project(target);

  std::vector<AnnotationSearchResult> results;
  for (const QzMapRoutePtr& route : GetRoutes()) {
    AnnotationSearchResult& result = results.emplace_back();
    result.pickable = std::make_shared<QzMapPickableRoute>(route->GetName());
    const auto nearest = nearestPoint(route->GetEdges(), target, camera);
    if (!nearest) continue;
    const Point3f seen = project(*nearest);
    if (std::abs(seen.x()) < 1 && std::abs(seen.y()) < 1) {
      // Device coordinates span 2 across the screen, hence half pixels: 0.1 apart at a width of
      // 1000 gives 100, which is 50 pixels.
      result.distance = std::hypot((seen.x() - tap.x()) * camera.GetScreenWidth(),
                                   (seen.y() - tap.y()) * camera.GetScreenHeight());
    }
  }
  return results;
}

void QzMapTileRouteProxy::BuildQuadTree() {
  Routes routes;
  {
    const std::lock_guard lock(mutex_);
    // Lowered under the same lock as the copy, so a change made during the build raises it again
    // for the next request.
    if (!std::exchange(rebuildNeeded_, false)) return;
    routes = routes_;
  }
  const QzMapRouteQuadNode::Smoothing smoothing{*tolerance_, *threshold_};
  trees_.clear();
  for (const QzMapRoutePtr& route : routes) {
    if (!route->GetEdges()) continue;
    trees_[route->GetName()] =
        std::make_shared<QzMapRouteQuadNode>(*route->GetEdges(), smoothing, baseTileSize_);
  }
}

void QzMapTileRouteProxy::RequestTile(const std::shared_ptr<QzMapTileRouteData>& request) {
  if (!request) return;
  BuildQuadTree();
  const QuadCoord coord = request->GetTileId().GetQuadCoord();
  for (const auto& [name, tree] : trees_) {
    // A route without a node here adds nothing, and the request still completes.
    if (QzMapRouteQuadNode* node = tree->FindNode(coord)) request->SetEdges(name, node->GetEdges());
  }
  request->SetRequestResult(eQzMapRequestResult_Complete);
}
