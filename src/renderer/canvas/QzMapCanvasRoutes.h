#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "renderer/routes/QzMapRouteDataImpl.h"
#include "renderer/routes/QzMapTileRouteProxy.h"

// One view's way to the routes of its configuration. Make it under a shared pointer. It is for the
// drawing thread; the answers to its requests may come on any, and after the view has ended.
class QzMapCanvasRoutes : public IQzMapRouteCanvas,
                          public std::enable_shared_from_this<QzMapCanvasRoutes> {
 public:
  // Where a name may be missing, that means all routes.
  using Name = std::optional<std::string>;

  QzMapCanvasRoutes(Qz::Graphics::RenderInterfacePtr device, IQzMapProxyFactoryPtr proxies,
                    std::shared_ptr<QzMapStyleParamsFactory> styles, QzMapTileRouteProxyPtr store);

  const QzMapTileRouteProxyPtr& Store() const { return store_; }
  std::vector<QzMapRoutePtr> Find(const Name& name) const;

  // Asks the route proxy, if there is one.
  void ReloadRoutes(const Name& name);
  void ReorderRoutes(const std::vector<std::string>& names) { store_->ReorderRoutes(names); }
  void SetRouteEnabled(const Name& name, bool enabled);
  // Also for a route that is still to come, and when it is loaded again.
  void SetTurnArrowEnabled(const Name& name, uint32_t index, bool enabled) {
    SetArrows({name, index, enabled});
  }
  void SetAllTurnArrowsEnabled(bool enabled) { SetArrows({{}, {}, enabled}); }
  // Whether an answer has come since the last call, so that the tiles must load their routes anew.
  bool TakeChange() { return changed_.exchange(false); }

 private:
  // Without a route or an index it is for all.
  struct ArrowSwitch {
    bool Covers(const ArrowSwitch& other) const;
    void ApplyTo(QzMapRoute& route) const;

    Name route;
    std::optional<uint32_t> index;
    bool enabled;
    bool hasMetRoute = false;
  };

  void SetArrows(ArrowSwitch wanted);

  void ClearRoutes() override { store_->ClearRoutes(); }
  void ClearRoutes(const std::string& name) override { store_->ClearRoutes(name); }
  void AddRoute(const std::string& name, const QzMapArrowParams& arrowParams,
                const QzMapEdgesPtr& edges, const QzMapRoute::SegmentsPtr& segments,
                const Qz::math::Point3d& start, const Qz::math::Point3d& finish) override;
  void CompleteRoute() override;
  void ReloadTileRoute() override { changed_ = true; }

  const Qz::Graphics::RenderInterfacePtr device_;
  const IQzMapProxyFactoryPtr proxies_;
  const std::shared_ptr<QzMapStyleParamsFactory> styles_;
  const QzMapTileRouteProxyPtr store_;
  std::atomic<bool> changed_ = false;

  std::mutex arrowMutex_;  // guards the next, and its match with the store's routes
  std::vector<ArrowSwitch> arrowSwitches_;  // in the order of their coming
};
