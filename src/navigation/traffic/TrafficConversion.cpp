#include "navigation/traffic/TrafficConversion.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "navigation/traffic/FollowedRoute.h"

namespace Qz::Navigation {
namespace {

using namespace DerUvo::Events;
using ServerIncident = ::Qz::Events::Internal::TrafficIncident;

constexpr int32_t lanesOfClosedRoad = 99;

TrafficIncidentType typeOf(int32_t serverType) {
  switch (serverType) {
    case 1:
      return TRAFFIC_INCIDENT_TYPE_ACCIDENT;
    case 2:
      return TRAFFIC_INCIDENT_TYPE_CONGESTION;
    case 3:
      return TRAFFIC_INCIDENT_TYPE_CONSTRUCTION;
    case 7:
      return TrafficIncidentType_6;
    case 8:
      return TrafficIncidentType_5;
    default:
      return TRAFFIC_INCIDENT_TYPE_OTHER;
  }
}

std::string detailsOf(const ServerIncident& incident) {
  std::string details;
  if (!incident.getCrossSt().empty()) details += "Near " + incident.getCrossSt();
  if (!incident.getMsg().empty()) details += " " + incident.getMsg();
  if (const int32_t lanes = incident.getLaneClosed(); lanes > 0) {
    details += " " + std::to_string(lanes);
    if (lanes >= lanesOfClosedRoad)
      details += " road closed";
    else
      details += lanes == 1 ? " lane closed" : " lanes closed";
  }
  return details;
}

struct IncidentWithOff {
  bool operator<(const IncidentWithOff& other) const {
    return std::tie(m_edgeIndex, m_lineIndex, m_offset) <
           std::tie(other.m_edgeIndex, other.m_lineIndex, other.m_offset);
  }

  ServerIncident m_incident;
  int32_t m_edgeIndex = -1;  // within its segment of the route
  int32_t m_lineIndex = -1;
  double m_offset = -1;
};

std::vector<IncidentWithOff> inOrderOfTravel(const ::Qz::Events::Internal::TrafficSegment& segment,
                                             const NavAgent& agent) {
  const int32_t routeId = FollowedRoute(agent).Id();
  std::vector<IncidentWithOff> incidents;
  for (const ServerIncident& incident : segment.allIncidents()) {
    IncidentWithOff placed{incident};
    const GeoPoint point = pointOfIncident(incident);
    double distance = 0;
    agent.SnapPointToEdge(point.latitudeInDegrees(), point.longitudeInDegrees(),
                          incident.getEdgeID(), routeId, placed.m_edgeIndex, placed.m_lineIndex,
                          distance, placed.m_offset);
    incidents.push_back(placed);
  }
  std::stable_sort(incidents.begin(), incidents.end());
  return incidents;
}

}  // namespace

TrafficIncident Convert(const ServerIncident& incident, const NavAgent& agent) {
  TrafficIncident result;
  if (const std::string details = detailsOf(incident); !details.empty())
    result.setIncidentdetails(details);
  if (incident.hasMsg()) result.setShortSummary(incident.getMsg());
  if (incident.hasType()) result.setIncidentType(typeOf(incident.getType()));
  if (incident.hasEdgeID())
    result.setIncidentRouteLeg(agent.GetSegmentIdByEdgeId(incident.getEdgeID()));
  if (incident.hasDelay()) result.setDelayInSeconds(incident.getDelay());
  if (incident.hasId()) result.setIncidentId(static_cast<uint64_t>(incident.getId()));
  if (incident.hasLat() && incident.hasLon()) {
    const GeoPoint point = pointOfIncident(incident);
    const int32_t distance = CountDistance(FollowedRoute(agent).GetCurrentPoint(), point);
    result.setMetersToIncident(static_cast<double>(Messages::metresOfRouteUnits(distance)));
    result.mutableLocation()
        .setLatitude(static_cast<float>(point.latitude) / 1e5f)
        .setLongitude(static_cast<float>(point.longitude) / 1e5f);
  }
  // The server counts from the worst, the host from the mildest.
  if (const int32_t severity = incident.getSeverity(); severity >= 1 && severity <= 3)
    result.setIncidentSeverity(static_cast<TrafficIncidentSeverity>(4 - severity));
  return result;
}

TrafficDetail Convert(const ::Qz::Events::Internal::TrafficSegment& segment,
                      const NavAgent& agent) {
  TrafficDetail detail;
  if (segment.hasPostedSpeed())
    detail.setLegFreeFlowSpeed(Messages::kmhOfRouteSpeed(segment.getPostedSpeed()));
  if (segment.hasAvgSpeed()) detail.setLegSpeed(Messages::kmhOfRouteSpeed(segment.getAvgSpeed()));
  if (segment.hasName()) detail.setDisplayStreetName(segment.getName());
  if (segment.hasLength())
    detail.setTotalLegDistanceInMeters(
        static_cast<double>(Messages::metresOfRouteUnits(segment.getLength())));
  for (const IncidentWithOff& placed : inOrderOfTravel(segment, agent))
    detail.appendIncidents(Convert(placed.m_incident, agent));
  return detail;
}

}  // namespace Qz::Navigation
