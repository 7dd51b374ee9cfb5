#pragma once

#include <string>
#include <vector>

#include "bus/EventHandler.h"
#include "navigation/session/TripParameters.h"
#include "navigation/traffic/TrafficAlerts.h"

namespace Qz::Navigation {

// The traffic along the whole route, leg by leg: fetches it for the host, keeps the last one, and
// speaks the incidents of a leg on request. For the bus thread only; it is neither made nor
// destroyed inside a bus handler.
class TrafficSummary : EventManager::EventHandlers<DerUvo::Events::TrafficDetailRequest,
                                                   Events::Internal::GetTrafficSummaryResponse,
                                                   DerUvo::Events::TrafficInfoRequest>,
                       EventManager::EventSources<Events::Internal::GetTrafficSummary,
                                                  DerUvo::Events::TrafficDetailResponse,
                                                  DerUvo::Events::TrafficDetailError> {
 public:
  TrafficSummary(NavAgent& agent, Guidance::AudioManager& audio, TrafficAlerts& alerts,
                 const TripParameters& trip);
  ~TrafficSummary() override { leaveBus(); }

  // The traffic location ids of the legs to avoid. A leg that there isn't has none.
  std::vector<std::string> edgeIdsOf(
      const DerUvo::Events::CheckForBetterRouteRequest& request) const;

 private:
  void handle(const DerUvo::Events::TrafficDetailRequest& request) override;
  void handle(const Events::Internal::GetTrafficSummaryResponse& answer) override;
  void handle(const DerUvo::Events::TrafficInfoRequest& request) override;

  void reportFailure(const Events::Internal::GetTrafficSummaryResponse& answer) const;
  void appendDestination(DerUvo::Events::TrafficDetailResponse& response) const;
  // -1 for unknown; one past the last on arrival.
  int currentLeg() const;

  NavAgent& m_agent;
  const FollowedRoute m_route{m_agent};
  Guidance::AudioManager& m_audio;
  TrafficAlerts& m_alerts;
  const TripParameters& m_trip;
  int32_t m_askedRoute = -1;  // the answer doesn't name it
  Events::Internal::GetTrafficSummaryResponse m_trafficSummary;
};

}  // namespace Qz::Navigation
