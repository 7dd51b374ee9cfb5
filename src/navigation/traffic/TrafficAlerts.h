#pragma once

#include <functional>
#include <optional>

#include "bus/EventHandler.h"
#include "navigation/traffic/FollowedRoute.h"
#include "navigation/traffic/TrafficAlertsEngine.h"

namespace Qz::Navigation {

// Joins the alerts engine to the server, the follower's route and prompts, and the host, whom it
// also tells when the announced incident is passed. Any thread may call; it is neither made nor
// destroyed inside a bus handler.
class TrafficAlerts : EventManager::EventHandlers<Events::Internal::GetTrafficAlertsResponse>,
                      EventManager::EventSources<Events::Internal::GetTrafficAlerts,
                                                 DerUvo::Events::TrafficIncidentsAhead> {
 public:
  using Incident = TrafficAlertsEngine::Incident;

  // `runTask` runs nothing once this object is gone.
  TrafficAlerts(NavAgent& agent, std::function<void(std::function<void()>, uint32_t)> runTask);
  ~TrafficAlerts() override { leaveBus(); }

  TrafficAlertsEngine& Engine() { return m_engine; }

  // Speaks an incident of the current route, the distance in route units.
  void HandleTrafficAudio(int32_t distance, const Incident& incident);

 private:
  struct TrafficPosition {
    GeoPoint point;
    int32_t edgeId;
    int32_t routePathId;
  };

  void handle(const Events::Internal::GetTrafficAlertsResponse& answer) override;

  void FetchTrafficAlerts();
  void HandleTrafficAhead(int32_t distance, const Incident& incident);
  void HandleUpdate();
  void WithdrawTrafficAhead();
  bool IsOnCurrentRoute(const Incident& incident) const;

  NavAgent& m_agent;
  const FollowedRoute m_route{m_agent};
  TrafficAlertsEngine m_engine;
  std::optional<TrafficPosition> m_trafficAheadPosition;  // only for the engine's callbacks
};

}  // namespace Qz::Navigation
