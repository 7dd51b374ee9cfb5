#include "navigation/traffic/TrafficSummary.h"

#include <algorithm>
#include <limits>

#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficConversion.h"
#include "prompts/AudioManager.h"

namespace Qz::Navigation {
namespace {

using namespace DerUvo::Events;
using ::Qz::Events::Internal::GetTrafficSummaryResponse;
using ::Qz::Events::Internal::TrafficSegment;
using ServiceLog::debug;

NavigationErrorCode errorOfStatus(int32_t status) {
  if (status == 2) return NavigationErrorCode_3;
  if (status == 4) return NavigationErrorCode_4;
  return NavigationErrorCode_5;
}

std::string describe(const TrafficDetailResponse& response) {
  std::string legs;
  int index = 0;
  for (const TrafficDetail& leg : response.allTrafficDetails())
    legs += ServiceLog::text("segment", index++, ": streetName = ", leg.getDisplayStreetName(),
                             " length = ", leg.getTotalLegDistanceInMeters(),
                             leg.getCurrentLeg() ? " isCurrentLeg " : "", "; ");
  return legs;
}

}  // namespace

TrafficSummary::TrafficSummary(NavAgent& agent, ::Qz::Guidance::AudioManager& audio,
                               TrafficAlerts& alerts, const TripParameters& trip)
    : EventHandlers(EventManager::subscribeLater),
      m_agent(agent),
      m_audio(audio),
      m_alerts(alerts),
      m_trip(trip) {
  joinBus();
}

void TrafficSummary::handle(const TrafficDetailRequest&) {
  debug("Receive Client::TrafficDetailReques");
  ::Qz::Events::Internal::GetTrafficSummary request;
  const TrafficAnchor at = m_route.Position();
  at.writeTo(request);
  m_askedRoute = at.routeId;
  broadcast(request);
}

void TrafficSummary::handle(const GetTrafficSummaryResponse& answer) {
  debug("Receive GetTrafficSummaryResponse ");
  if (!answer.hasStatus() || answer.getStatus() != 0 || m_askedRoute != m_route.Id())
    return reportFailure(answer);
  m_trafficSummary = answer;

  TrafficDetailResponse response;
  response.setStatus(NAVIGATION_STATUS_CODE_SUCCESS);
  for (const TrafficSegment& segment : answer.allTrafficSegments()) {
    response.appendTrafficDetails(Convert(segment, m_agent));
    m_agent.RetrieveTrafficSummaryAudios(segment);
  }
  appendDestination(response);
  if (const int leg = currentLeg(); leg >= 0 && leg < response.trafficDetailsCount())
    response.mutableTrafficDetails(leg).setCurrentLeg(true);
  if (answer.hasTotalDelay()) {
    response.setTrafficDelayInSeconds(static_cast<uint32_t>(answer.getTotalDelay()));
    m_agent.UpdateTrafficTotalDelay(static_cast<int32_t>(answer.getTotalDelay()));
  }
  if (answer.hasTimeStamp()) response.setObserveTime(static_cast<uint32_t>(answer.getTimeStamp()));
  debug("broadcast TrafficDetailResponse ", describe(response));
  broadcast(response);
}

void TrafficSummary::reportFailure(const GetTrafficSummaryResponse& answer) const {
  TrafficDetailError error;
  error.setError(errorOfStatus(answer.getStatus()));
  if (answer.hasErrorMessage()) error.setErrorString(answer.getErrorMessage());
  debug("broadcast TrafficDetailError for status not eq 0");
  broadcast(error);
}

void TrafficSummary::appendDestination(TrafficDetailResponse& response) const {
  const int legs = response.trafficDetailsCount();
  if (legs == 0) return;
  const PointOfInterest destination = m_trip.Destination();
  if (response.getTrafficDetails(legs - 1).getDisplayStreetName() !=
      destination.getAddress().getFormattedAddress())
    response.addTrafficDetails().setDisplayStreetName(nameOfDestination(destination));
}

int TrafficSummary::currentLeg() const {
  std::vector<float> ends;  // metres from the start
  float total = 0;
  for (const TrafficSegment& segment : m_trafficSummary.allTrafficSegments())
    ends.push_back(total += Messages::exactMetresOfRouteUnits(segment.getLength()));
  const auto length = static_cast<float>(m_agent.GetCurrentRouteLength());
  if (length <= 0 || total <= 0) return -1;

  const float travelled = length - static_cast<float>(m_agent.GetDistanceToDestination());
  const auto position = static_cast<float>(Messages::cutToInt(travelled * (length / total)));
  const auto leg = static_cast<int>(
      std::ranges::find_if(ends, [&](float end) { return end >= position; }) - ends.begin());
  const auto legs = static_cast<int>(ends.size());
  if (leg >= legs - 1 && m_agent.IsArrived()) return legs;
  return leg < legs ? leg : -1;
}

void TrafficSummary::handle(const TrafficInfoRequest& request) {
  if (!request.hasRouteLeg()) return;
  const TrafficSegment leg = m_trafficSummary.getTrafficSegments(request.getRouteLeg());
  if (leg.incidentsCount() > 0) m_audio.StopPlaying();
  for (TrafficAlerts::Incident& incident : listOf(leg.allIncidents())) {
    const int32_t distance = m_route.GetDistanceToEdgePoint(
        incident.getEdgeID(), pointOfIncident(incident), std::numeric_limits<int32_t>::max());
    m_alerts.HandleTrafficAudio(distance, incident.setRoutePathId(std::to_string(m_route.Id())));
  }
}

std::vector<std::string> TrafficSummary::edgeIdsOf(
    const CheckForBetterRouteRequest& request) const {
  std::vector<std::string> ids;
  for (int i = 0; i < request.segmentsToAvoidCount(); ++i) {
    const TrafficSegment leg = m_trafficSummary.getTrafficSegments(request.getSegmentsToAvoid(i));
    for (int j = 0; j < leg.tmcIDsCount(); ++j) ids.push_back(leg.getTmcIDs(j));
  }
  return ids;
}

}  // namespace Qz::Navigation
