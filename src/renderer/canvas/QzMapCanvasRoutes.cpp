/*
 * Requests routes, hands those that arrive to the store, and remembers which turn arrows were
 * switched so that later routes get the same treatment. SetArrows acts on the routes present and
 * records the wish, AddRoute replays the record on a new route, and CompleteRoute drops wishes
 * whose route has gone. arrowMutex_ keeps these three from interleaving.
 */
#include "renderer/canvas/QzMapCanvasRoutes.h"

#include <algorithm>

QzMapCanvasRoutes::QzMapCanvasRoutes(Qz::Graphics::RenderInterfacePtr device,
                                     IQzMapProxyFactoryPtr proxies,
                                     std::shared_ptr<QzMapStyleParamsFactory> styles,
                                     QzMapTileRouteProxyPtr store)
    : device_(std::move(device)),
      proxies_(std::move(proxies)),
      styles_(std::move(styles)),
      store_(std::move(store)) {}

std::vector<QzMapRoutePtr> QzMapCanvasRoutes::Find(const Name& name) const {
  std::vector<QzMapRoutePtr> found;
  for (const QzMapRoutePtr& route : store_->GetRoutes())
    if (!name || route->GetName() == *name) found.push_back(route);
  return found;
}

// The receiver shares ownership of this object, which must therefore itself be held by a
// shared_ptr.
void QzMapCanvasRoutes::ReloadRoutes(const Name& name) {
  const auto source = proxies_->GetRouteProxy();
  if (!source) return;
  if (name)
    source->RequestRoute(
        *name, std::make_shared<QzMapRouteByNameDataImpl>(*name, shared_from_this(), styles_));
  else
    source->RequestRoute(std::make_shared<QzMapRouteDataImpl>(shared_from_this(), styles_));
}

// Unlike the arrow switches this is not remembered, so a route that arrives later is unaffected.
void QzMapCanvasRoutes::SetRouteEnabled(const Name& name, bool enabled) {
  for (const QzMapRoutePtr& route : Find(name)) route->SetVisibility(enabled);
}

// Turn arrows

bool QzMapCanvasRoutes::ArrowSwitch::Covers(const ArrowSwitch& other) const {
  // A missing route or index stands for all. A switch for all arrows of a route covers one for its
  // arrow 3, but not the reverse.
  return (!route || route == other.route) && (!index || index == other.index);
}

void QzMapCanvasRoutes::ArrowSwitch::ApplyTo(QzMapRoute& target) const {
  if (index)
    enabled ? target.EnableArrow(*index) : target.DisableArrow(*index);
  else
    enabled ? target.EnableAllArrows() : target.DisableAllArrows();
}

void QzMapCanvasRoutes::SetArrows(ArrowSwitch wanted) {
  const std::lock_guard lock(arrowMutex_);
  for (const QzMapRoutePtr& route : Find(wanted.route)) {
    wanted.ApplyTo(*route);
    wanted.hasMetRoute = true;
  }
  // Order is meaning here: after "all on" and then "3 off" both stay, and a new route gets them in
  // that sequence.
  std::erase_if(arrowSwitches_, [&](const auto& earlier) { return wanted.Covers(earlier); });
  // An arrow starts disabled, so that needs no saying unless a wider switch says otherwise.
  if (wanted.enabled || std::ranges::any_of(arrowSwitches_, [&](const auto& earlier) {
        return earlier.Covers(wanted);
      }))
    arrowSwitches_.push_back(std::move(wanted));
}

void QzMapCanvasRoutes::AddRoute(const std::string& name, const QzMapArrowParams& arrowParams,
                                 const QzMapEdgesPtr& edges,
                                 const QzMapRoute::SegmentsPtr& segments,
                                 const Qz::math::Point3d& start, const Qz::math::Point3d& finish) {
  const auto route =
      std::make_shared<QzMapRoute>(device_, name, arrowParams, edges, segments, start, finish);
  // Held until the route is stored, else a switch set in between would miss it.
  const std::lock_guard lock(arrowMutex_);
  for (ArrowSwitch& wanted : arrowSwitches_) {
    if (wanted.route && wanted.route != name) continue;
    wanted.ApplyTo(*route);
    wanted.hasMetRoute = true;
  }
  store_->AddRoute(route);
}

// What was asked of a route goes with it: another may come under its name.
void QzMapCanvasRoutes::CompleteRoute() {
  store_->CompleteRoute();
  const std::lock_guard lock(arrowMutex_);
  // A named switch whose route has not come yet is kept waiting.
  std::erase_if(arrowSwitches_, [this](const ArrowSwitch& wanted) {
    return wanted.route && wanted.hasMetRoute && Find(wanted.route).empty();
  });
}
