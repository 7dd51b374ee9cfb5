// What the service tells others of the follower's route and of the vehicle on it.

#include "navigation/NavigationService.h"
#include "navigation/session/ServiceLog.h"

namespace Qz::Navigation {
namespace {

using ServiceLog::coordinates;
using ServiceLog::debug;
using ServiceLog::textIf;
using ServiceLog::toFile;

std::string describe(const Public::NavigationStatus& status) {
  const Public::RouteTurn turn = status.getNextTurn();
  const Public::RouteProgress progress = status.getRouteProgress();
  return textIf(status.hasStatus(), "Status = ", status.getStatus()) +
         textIf(status.hasCurrentStreetName(), " CurrentStreet = ", status.getCurrentStreetName()) +
         textIf(turn.hasTurnType(), " TurnType = ", turn.getTurnType()) +
         textIf(turn.hasDisplayStreetName(), " NextStreet = ", turn.getDisplayStreetName()) +
         textIf(turn.hasDistanceToTurnInMeters(),
                " DistToTurn = ", turn.getDistanceToTurnInMeters()) +
         textIf(progress.hasMetersToDestination(),
                " DistToDest = ", progress.getMetersToDestination()) +
         textIf(progress.hasSecondsToDestination(), " ETA = ", progress.getSecondsToDestination()) +
         textIf(progress.hasNextTurnIndex(), " NextTurnIndex = ", progress.getNextTurnIndex()) +
         textIf(status.hasCurrentSpeedLimit(),
                " CurrentSpeedLimit = ", status.getCurrentSpeedLimit()) +
         textIf(status.hasAdiRoadLocation(),
                " AdiLocation = ", coordinates(status.getAdiRoadLocation()));
}

std::string describe(const Public::VehiclePosition& position) {
  return coordinates(position.getMatchedLocation()) +
         textIf(position.hasHeading(), " heading = ", position.getHeading()) +
         textIf(position.hasSpeed(), " speed = ", position.getSpeed()) +
         textIf(position.hasPositionErrorRadiusInMeters(),
                " errorsize = ", position.getPositionErrorRadiusInMeters()) +
         textIf(position.hasPositionStatus(), " status = ", position.getPositionStatus());
}

std::string describe(const Public::RouteSummary& summary) {
  std::string text = ServiceLog::text(" routeName = ", summary.getRouteName(),
                                      " time = ", summary.getTotalTimeInSeconds(),
                                      " distance = ", summary.getTotalDistanceInMeters());
  int index = 0;
  for (const Public::RouteTurn& turn : summary.allTurn())
    text += ServiceLog::text(
        " segment", index++, ":  streetName = ", turn.getDisplayStreetName(),
        " length = ", turn.getTotalLegDistanceInMeters(), turn.getCurrentLeg() ? " isCurrent" : "",
        textIf(turn.hasTurnLocation(), " location = ", coordinates(turn.getTurnLocation())), "; ");
  return text;
}

template <typename Event>
void addRouteLocations(Event& event, const std::vector<Point>& points) {
  for (const Point& point : points)
    event.addRouteLocation().setLatitude(point.latitude).setLongitude(point.longitude);
}

}  // namespace

// ---- Status

void NavigationService::UpdateNavigationStatus(NavAgentStatus status) {
  if (auto& event = status.navigationStatus) {
    if (Public::PointOfInterest place;
        !event->hasDestination() && m_session.followedTrip().GetDestination(place))
      event->setDestination(place);
    toFile("Send Client::NavigationStatus ", describe(*event));
    broadcast(*event);
  }
  const auto publish = [&](const auto& event, const char* line) {
    if (!event) return;
    toFile(line);
    broadcast(*event);
  };
  publish(status.deviation, "Send Client::NavigationDeviation");
  publish(status.speedLimitExceeded, "Send Client::SpeedLimitExceeded");
  publish(status.cancelLimitExceeded, "Send Client::CancelLimitExceeded");
  if (const auto& event = status.vehiclePosition) {
    toFile("Send Client::VehiclePosition ", describe(*event));
    broadcast(*event);
  }
}

void NavigationService::UpdateRouteSummary(const Public::RouteSummary& summary, bool finished) {
  Public::RouteSummaryResponse response;
  response.setSummary(summary).setIsFinished(finished);
  if (summary.hasRouteName()) response.setRouteName(summary.getRouteName());
  debug("UpdateRouteSummary() Send Events::RouteSummaryResponse ", describe(summary),
        " finished = ", finished);
  broadcast(response);
}

void NavigationService::handle(const Internal::NotifyMapEngineLoadRouteDataFinished&) {
  m_navAgent->UpdateRoute();
}

Public::NavigationDeviation NavigationService::DeviationToCurrentRoute() const {
  Public::RouteSummary summary;
  m_navAgent->GetRouteSummary(summary);
  return Public::NavigationDeviation().setNewRoute(summary);
}

void NavigationService::OnCurrentRouteChanged(int32_t routeId, bool hadCurrentRoute) {
  if (hadCurrentRoute) broadcast(DeviationToCurrentRoute());
  debug("OnCurrentRouteChanged() ", routeId, ",", hadCurrentRoute);
}

void NavigationService::TurnOnBacklight() {
  debug("EnterBacklightMode() Send Events::SwitchBacklight");
  broadcast(Public::SwitchBacklight().setStatus(Public::BacklightStatus_On));
}

void NavigationService::TurnOffBacklight() {
  debug("LeaveBacklightMode() Send Events::SwitchBacklight");
  broadcast(Public::SwitchBacklight().setStatus(Public::BacklightStatus_Off));
}

// ---- Prompts

void NavigationService::handle(const Public::GuidanceRequest& request) {
  debug("Receive Client::GuidanceRequest");
  const int32_t leg = request.hasRouteLeg() ? static_cast<int32_t>(request.getRouteLeg()) : -1;
  if (!m_navAgent->PlayUserVoiceGuidance(request.hasRouteLeg(), leg)) OnGuidanceError("");
}

void NavigationService::PlayAudioResponse(bool success, const std::string& text,
                                          const std::string& detail) {
  m_navAgent->PlayAudioResponse(success, text, detail);
}

void NavigationService::OnGuidanceResponse(const std::string& text, const std::string& audio) {
  broadcast(Public::Guidance().setTtsString(text).setMp3Data(audio));
  debug("Send Client::Guidance");
}

void NavigationService::OnGuidanceError(const std::string& text) {
  broadcast(Public::Guidance().setTtsString(text));
  debug("Send Client::Guidance Error");
}

void NavigationService::BroadcastGuidancePlayNotification(Public::VoiceGuidanceType type) {
  broadcast(Public::VoiceGuidancePlayNotification().setGuidanceType(type));
}

// ---- The way ahead

Public::Location NavigationService::VehicleLocation() {
  const NavLocation fix = m_locationProvider.GetRecentLocation();
  return Public::Location().setLatitude(fix.m_latitude).setLongitude(fix.m_longitude);
}

void NavigationService::handle(const Internal::GetSearchAlongInfo& request) {
  debug("Receive Internal::GetSearchAlongInfo");
  std::vector<Point> points;
  Internal::RouteIndex index;
  int32_t range = 0;
  m_navAgent->GetRouteInfo(points, index, range, request.getRequestId());

  Internal::SearchAlongInfo info;
  addRouteLocations(info, points);
  info.setRouteIndex(index)
      .setSearchAlongRangeInMeters(range)
      .setCurrentLocation(VehicleLocation())
      .setRequestId(request.getRequestId());
  if (m_session.navSessionId() != NavSessionIds::none)
    info.setNavSessionId(m_navAgent->GetNavSessionId());
  broadcast(info);
  debug("Send Internal::SearchAlongInfo");
  m_tripSummaryLogger.IncreaseSearchCount();
}

void NavigationService::handle(const Public::GetBillBoardAdsRequest& request) {
  if (!request.hasRouteName()) return;
  std::vector<Point> points;
  Internal::RouteIndex index;
  int32_t range = 0;
  m_navAgent->GetRouteInfo(points, index, range, -1);

  Internal::GetBillBoardAdsRequest question;
  question.setRouteName(request.getRouteName()).setNavSessionId(m_navAgent->GetNavSessionId());
  addRouteLocations(question, points);
  for (const NavLocation& fix :
       m_locationProvider.GetRecentLocations(NavLocationProvider::keptFixes)) {
    Public::VehiclePosition position = question.addLocations();
    fix.ToLocation(position);
  }
  broadcast(question);
}

}  // namespace Qz::Navigation
