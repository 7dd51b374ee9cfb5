#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "renderer/proxies/IQzMapProxies.h"

// Fetches aerial pictures ahead of need, on a thread of its own, so that the proxies' caches hold
// them when a view asks. It keeps none of them. Any thread may call it; its owner holds it until
// Stop has returned.
class IQzPreloader {
 public:
  struct ViewState {
    uint32_t zoomLevel = 0;
    double vehicleLatitude = 0;
    double vehicleLongitude = 0;
  };

  static std::shared_ptr<IQzPreloader> CreatePreloader(IQzMapProxyFactoryPtr factory);
  virtual ~IQzPreloader() = default;

  virtual void Start() = 0;
  // Requests in flight go on.
  virtual void Stop() = 0;

  // Once chosen, this one stays.
  virtual void SetStrategyAlongAllRoutes() = 0;
  virtual void SetStrategyAlongRoute(const std::string& name) = 0;
  virtual void SetStrategyRadiusFromCar(uint32_t rings) = 0;
  virtual void NotifyNewRoutes() = 0;

  // A zoom level that is new starts the strategy anew; the vehicle is that of the first view.
  virtual void SetEngineState(const std::vector<ViewState>& views) = 0;
  template <class View, class State>
  void SetEngineState(const std::map<View, State>& states) {
    std::vector<ViewState> views;
    views.reserve(states.size());
    for (const auto& [view, state] : states)
      views.push_back({uint32_t(state.zoomLevel), state.vehicleLatitude, state.vehicleLongitude});
    SetEngineState(views);
  }
};
