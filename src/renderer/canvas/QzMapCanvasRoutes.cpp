#include "renderer/canvas/QzMapCanvasRoutes.h"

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

void QzMapCanvasRoutes::ReloadRoutes(const Name& name) {
  const auto source = proxies_->GetRouteProxy();
  if (!source) return;
  if (name)
    source->RequestRoute(
        *name, std::make_shared<QzMapRouteByNameDataImpl>(*name, shared_from_this(), styles_));
  else
    source->RequestRoute(std::make_shared<QzMapRouteDataImpl>(shared_from_this(), styles_));
}

void QzMapCanvasRoutes::SetRouteEnabled(const Name& name, bool enabled) {
  for (const QzMapRoutePtr& route : Find(name)) route->SetVisibility(enabled);
}

void QzMapCanvasRoutes::SetTurnArrowEnabled(const Name& name, uint32_t index, bool enabled) {
  for (const QzMapRoutePtr& route : Find(name))
    enabled ? route->EnableArrow(index) : route->DisableArrow(index);
}

void QzMapCanvasRoutes::SetAllTurnArrowsEnabled(bool enabled) {
  for (const QzMapRoutePtr& route : store_->GetRoutes())
    enabled ? route->EnableAllArrows() : route->DisableAllArrows();
}

void QzMapCanvasRoutes::AddRoute(const std::string& name, const QzMapArrowParams& arrowParams,
                                 const QzMapEdgesPtr& edges,
                                 const QzMapRoute::SegmentsPtr& segments,
                                 const Qz::math::Point3d& start, const Qz::math::Point3d& finish) {
  store_->AddRoute(
      std::make_shared<QzMapRoute>(device_, name, arrowParams, edges, segments, start, finish));
}
