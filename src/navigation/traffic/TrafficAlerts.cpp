#include "navigation/traffic/TrafficAlerts.h"

#include "messages/internal/Audio.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficConversion.h"

namespace Qz::Navigation {
namespace {

using DerUvo::Events::TrafficIncidentsAhead;
using ServiceLog::debug;

int32_t metresOf(int32_t distance) {
  return static_cast<int32_t>(Messages::metresOfRouteUnits(distance));
}

void logUnspoken(const TrafficAlerts::Incident& incident) {
  const auto number = [](bool isPresent, int64_t value) { return isPresent ? value : -1; };
  ServiceLog::error(
      "Block audio! Incidents has type of TYPE_MISC(6), which doesn't supported by any of audio "
      "rules.  Detail Info: ",
      incident.getRoutePathId(), ", ", number(incident.hasSeverity(), incident.getSeverity()), ", ",
      number(incident.hasId(), incident.getId()), ", ", incident.getAlertId(), ", ",
      number(incident.hasLat(), incident.getLat()), ", ",
      number(incident.hasLon(), incident.getLon()), ", ", incident.getMsg());
}

}  // namespace

TrafficAlerts::TrafficAlerts(NavAgent& agent,
                             std::function<void(std::function<void()>, uint32_t)> runTask)
    : EventHandlers(EventManager::subscribeLater),
      m_agent(agent),
      m_engine({
          .m_runTask = std::move(runTask),
          .m_fetchTrafficAlerts = [this] { FetchTrafficAlerts(); },
          .m_getCurrentPoint = [this] { return m_route.GetCurrentPoint(); },
          .m_getPointOnCurrentEdge =
              std::bind_front(&FollowedRoute::GetPointOnCurrentEdge, m_route),
          .m_getDistanceToEdgePoint =
              std::bind_front(&FollowedRoute::GetDistanceToEdgePoint, m_route),
          .m_playTrafficAudio = std::bind_front(&TrafficAlerts::HandleTrafficAudio, this),
          .m_showTrafficAhead = std::bind_front(&TrafficAlerts::HandleTrafficAhead, this),
          .m_withdrawTrafficAhead = [this] { WithdrawTrafficAhead(); },
          .m_update = [this] { HandleUpdate(); },
      }) {
  joinBus();
}

void TrafficAlerts::FetchTrafficAlerts() {
  Events::Internal::GetTrafficAlerts request;
  m_route.Position().writeTo(request);
  request.setShowTrafficCamera(m_engine.m_trafficCameraEnabled)
      .setShowSpeedTrap(m_engine.m_speedTrapEnabled);
  debug("Send GetTrafficAlerts request\nie::GetTrafficAlerts\nroutePathId=",
        request.getRoutePathId(), "\nsegmentIndex=", request.getSegmentIndex(),
        "\nEdgeIndex=", request.getEdgeIndex(), "\nAlertIDs=\nshowTrafficCamera=", std::boolalpha,
        request.getShowTrafficCamera(), "\nshowSpeedTrap=", request.getShowSpeedTrap(), "\n");
  broadcast(request);
}

void TrafficAlerts::handle(const Events::Internal::GetTrafficAlertsResponse& answer) {
  debug("Receive GetTrafficAlertsResponse and Save it");
  if (!answer.hasRoutePathId()) {  // the server wasn't reached
    debug("Don't have routepathid, Discard it");
    return m_engine.FetchAgainSoon();
  }
  const std::string routeId = std::to_string(m_route.Id());
  if (answer.getRoutePathId() != routeId) return debug("Traffic Not on current route, Discard it");
  if (answer.getStatus() != 0) return debug("The server has no alerts, Discard it");

  std::vector<Incident> incidents = listOf(answer.allIncidents());
  for (Incident& incident : incidents) incident.setRoutePathId(routeId);
  if (incidents.empty()) debug("Receive GetTrafficAlertsResponse don't have incidents ");
  m_engine.AddTrafficIncidents(incidents, routeId);
  if (answer.hasTotalDelay()) m_agent.UpdateTrafficTotalDelay(answer.getTotalDelay());
}

bool TrafficAlerts::IsOnCurrentRoute(const Incident& incident) const {
  return incident.getRoutePathId() == std::to_string(m_route.Id());
}

void TrafficAlerts::HandleTrafficAudio(int32_t distance, const Incident& incident) {
  if (!IsOnCurrentRoute(incident)) return debug("incident's route id incorrect, don't play");
  const int32_t type = incident.getType();
  if (type == IncidentType::camera) return m_agent.PlayCameraAhead();
  if (type == IncidentType::speedTrap) return m_agent.PlaySpeedTrap(metresOf(distance));

  debug("PlayTrafficAudio streetAudios=", incident.streetAudioCount(),
        "locAudios=", incident.locationAudioCount());
  if (type == IncidentType::miscellaneous) return logUnspoken(incident);
  m_agent.PlayIncident(metresOf(distance), type, listOf(incident.allStreetAudio()),
                       listOf(incident.allLocationAudio()), incident.getLaneClosed());
}

void TrafficAlerts::HandleTrafficAhead(int32_t distance, const Incident& incident) {
  if (!IsOnCurrentRoute(incident)) return debug("incident's route id incorrect, don't prompt");
  DerUvo::Events::TrafficIncident ahead = Convert(incident, m_agent);
  ahead.setMetersToIncident(metresOf(distance));
  broadcast(TrafficIncidentsAhead().appendIncidents(ahead));
  debug("Send TrafficIncidentsAhead: (0) type:", ahead.getIncidentType(),
        " severity:", ahead.getIncidentSeverity(),
        ServiceLog::textIf(ahead.hasLocation(), " ", ServiceLog::coordinates(ahead.getLocation())),
        "; ");
  m_trafficAheadPosition = {pointOfIncident(incident), incident.getEdgeID(), m_route.Id()};
}

void TrafficAlerts::HandleUpdate() {
  if (!m_trafficAheadPosition) return;
  const auto [point, edgeId, routeId] = *m_trafficAheadPosition;
  if (m_agent.HasPassedIncident(point.latitudeInDegrees(), point.longitudeInDegrees(), edgeId,
                                routeId))
    WithdrawTrafficAhead();
}

void TrafficAlerts::WithdrawTrafficAhead() {
  if (!std::exchange(m_trafficAheadPosition, std::nullopt)) return;
  broadcast(TrafficIncidentsAhead());
  debug("Send TrafficIncidentsAhead: empty for cancel");
}

}  // namespace Qz::Navigation
