#include "follower/Rerouting.h"

#include <cmath>

#include "follower/route/Shapes.h"
#include "foundation/util/RouteUnits.h"

namespace Qz::Navigation {

namespace {

constexpr unsigned fixesPerRequest = 3;
constexpr uint32_t patienceMs = 120'000;
constexpr double leastMetresBetweenRequests = 22.2632;  // and the way of a second

uint32_t ticket() { return static_cast<uint32_t>(Common::Util::GetTimeTicket()); }

}  // namespace

bool Rerouting::CheckDeviation(const NavEngineIndicator& found) {
  if (IsAwaitingAnswer()) return false;
  LocationSource& locations = state_.service->GetLocationProvider();
  const NavLocation here = found.isTileMatching && found.isOnRoad ? found.matchedLocation
                                                                  : locations.GetRecentLocation();
  if (IsNearLastRequest(here)) return false;

  Events::Internal::Route event;
  const Route* route = state_.position.GetRoute();
  if (route) route->ToRoute(event, true);
  state_.service->RequestRerouting(locations.GetRecentLocations(fixesPerRequest), event,
                                   route && route->dataSource2, !route || route->completeRoute);
  lastDeviationLocation_ = here;
  AwaitAnswer();
  return true;
}

void Rerouting::RequestBeyondKnownRoute(const Route& route) {
  if (IsAwaitingAnswer()) return;
  agentLog("Reroute due to lack of route data ahead.");
  state_.service->RequestRerouting(
      state_.service->GetLocationProvider().GetRecentLocations(fixesPerRequest), {},
      route.dataSource2, false);
  AwaitAnswer();
}

void Rerouting::AwaitAnswer() {
  lastRerouteTicket_ = ticket();
  state_.drive.deviationRerouting = true;
}

bool Rerouting::IsAwaitingAnswer() const {
  if (!state_.drive.deviationRerouting) return false;
  agentLog("is deviation rerouting");
  if (ticket() - lastRerouteTicket_ > patienceMs) return false;
  agentLog("don't request deviation as within 2 minutes or is currently rerouting");
  return true;
}

bool Rerouting::IsNearLastRequest(const NavLocation& here) const {
  if (!lastDeviationLocation_) return false;
  const NavLocation& last = *lastDeviationLocation_;
  const double degrees = (leastMetresBetweenRequests + (last.m_speed + here.m_speed) / 2) /
                         Foundation::routeMetresPerDegree;
  return std::abs(here.m_latitude - last.m_latitude) < degrees &&
         std::abs(here.m_longitude - last.m_longitude) < degrees;
}

}  // namespace Qz::Navigation
