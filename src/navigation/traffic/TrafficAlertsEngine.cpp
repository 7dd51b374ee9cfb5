#include "navigation/traffic/TrafficAlertsEngine.h"

#include <algorithm>
#include <ranges>

#include "navigation/session/ServiceLog.h"

namespace Qz::Navigation {
namespace {

using Common::Util;
using ServiceLog::text;
using ServiceLog::textIf;

constexpr uint32_t updateIntervalMs = 1000;
constexpr uint32_t updatesBetweenFetches = 300;
constexpr uint32_t updatesAfterLostAnswer = 60;
constexpr uint32_t updatesBeforeJamsAreSpoken = 15;
constexpr uint32_t announcementPauseMs = 5000;

constexpr int32_t groupDistance = 2000;
constexpr int32_t ignoreDistance = 15'000;
constexpr int32_t sameCameraDistance = 249;

constexpr Common::TaggedLog log{"TrafficAlertsEngine"};

bool IsCameraOrSpeedTrap(const TrafficAlertsEngine::Incident& incident) {
  return incident.getType() == IncidentType::camera ||
         incident.getType() == IncidentType::speedTrap;
}

int32_t GetIncidentMaxAlertDistance(int32_t type) {
  if (type == IncidentType::camera) return 506;
  if (type == IncidentType::speedTrap) return 796;
  return ignoreDistance;
}

bool areOnOppositeSides(int32_t a, int32_t b, int32_t middle) {
  return (a < middle && b > middle) || (a > middle && b < middle);
}

}  // namespace

// ---- The beat

void TrafficAlertsEngine::Start() {
  const std::lock_guard lock(m_mutex);
  log("StartTrafficAlertsEngine");
  if (!std::exchange(m_bNavigationMode, true)) m_lastAlertPoint.reset();
  ++m_beats;
  m_updates = m_nextFetch = 0;
  m_incidents.clear();
  m_purgedEdgeIds.clear();
  m_currentIncident.reset();
  m_callbacks.m_withdrawTrafficAhead();
  PostUpdate(0);
}

void TrafficAlertsEngine::Stop() {
  const std::lock_guard lock(m_mutex);
  log("StopTrafficAlertsEngine");
  m_bNavigationMode = false;
  ++m_beats;
  m_callbacks.m_withdrawTrafficAhead();
}

void TrafficAlertsEngine::FetchAgainSoon() {
  const std::lock_guard lock(m_mutex);
  m_nextFetch = std::min(m_nextFetch, m_updates + updatesAfterLostAnswer);
}

void TrafficAlertsEngine::PostUpdate(uint32_t delayMs) {
  const auto task = [this, beat = m_beats] {
    const std::lock_guard lock(m_mutex);
    if (beat == m_beats) DoUpdate();
  };
  m_callbacks.m_runTask(task, delayMs);
}

void TrafficAlertsEngine::DoUpdate() {
  UpdateDisplay();
  UpdateAudio();
  if (m_updates == m_nextFetch) DoFetch();
  ++m_updates;
  PostUpdate(updateIntervalMs);
}

void TrafficAlertsEngine::DoFetch() {
  log("DoFetch");
  m_nextFetch = m_updates + updatesBetweenFetches;
  m_callbacks.m_fetchTrafficAlerts();
}

void TrafficAlertsEngine::UpdateDisplay() {
  if (!m_currentIncident || AlertDistance(m_currentIncident->m_trafficIncident) <= 0) {
    PurgeGroup();
    FindFirstGroup();
  }
  if (m_currentIncident) {
    const Incident& incident = m_currentIncident->m_trafficIncident;
    if (const int32_t distance = AlertDistance(incident); distance > 0)
      CallUpdateTrafficAlert(incident, distance);
  }
  m_callbacks.m_update();
}

// Each camera and trap that has come near, and the jam that had to wait.
void TrafficAlertsEngine::UpdateAudio() {
  for (auto next = m_incidents.rbegin(); next != m_incidents.rend(); ++next) {
    const auto& held = *next;
    const Incident& incident = held->m_trafficIncident;
    if (held->m_bPlayed || (!IsCameraOrSpeedTrap(incident) && held != m_currentIncident)) continue;
    held->m_bPlayed = CallPlayTrafficAlert(incident, AlertDistance(incident));
    if (held->m_bPlayed) return;
  }
}

// ---- What is held

void TrafficAlertsEngine::AddTrafficIncidents(const std::vector<Incident>& incidents,
                                              const std::string& routePathId) {
  const std::lock_guard lock(m_mutex);
  if (routePathId != m_currentRoutePathId) m_incidents.clear();
  m_currentRoutePathId = routePathId;

  Held cameras, former, others;
  for (const auto& held : m_incidents)
    (IsCameraOrSpeedTrap(held->m_trafficIncident) ? cameras : former).push_back(held);
  const auto idOf = [](const auto& held) { return held->m_trafficIncident.getId(); };
  std::string clips;
  for (const Incident& incident : incidents) {
    if (IsCameraOrSpeedTrap(incident)) {
      if (std::ranges::count(cameras, incident.getId(), idOf) == 0)
        cameras.push_back(std::make_shared<IncidentData>(incident));
      continue;
    }
    clips += text("StreetAudioCount=", incident.streetAudioCount(),
                  "LocationAudioCount=", incident.locationAudioCount());
    if (const auto held = std::ranges::find(former, incident.getId(), idOf); held != former.end()) {
      (*held)->m_trafficIncident.setSeverity(incident.getSeverity());
      others.push_back(*held);
      former.erase(held);
    } else if (!IsPurgedIncident(incident)) {
      others.push_back(std::make_shared<IncidentData>(incident));
    }
  }
  log.info(text("CameraOrSpeedTraps:", cameras.size(), "Misc Incidents:", others.size()));
  log(text("Misc Incidents:", clips, "Misc data=", others.size()));

  m_incidents = std::move(cameras);
  m_incidents.insert(m_incidents.end(), others.begin(), others.end());
  log.info(text("Processed TrafficAlerts:", m_incidents.size()));
  if (m_currentIncident && std::ranges::count(m_incidents, m_currentIncident) == 0) {
    m_currentIncident.reset();
    m_callbacks.m_withdrawTrafficAhead();
  }
  FindFirstGroup();
}

bool TrafficAlertsEngine::IsPurgedIncident(const Incident& incident) const {
  return std::ranges::count(m_purgedEdgeIds, incident.getEdgeID()) > 0;
}

// A camera at the front stays, and with it all that lies behind it. So does a group that was passed
// before jams are spoken: what is still ahead of it has to be told.
void TrafficAlertsEngine::PurgeGroup() {
  m_purgedEdgeIds.clear();
  if (m_updates <= updatesBeforeJamsAreSpoken) return;
  for (size_t i = 0; i < m_groupCount && !m_incidents.empty(); ++i) {
    const Incident& incident = m_incidents.front()->m_trafficIncident;
    if (IsCameraOrSpeedTrap(incident)) return;
    if (incident.hasId()) m_purgedEdgeIds.push_back(incident.getEdgeID());
    m_incidents.erase(m_incidents.begin());
  }
}

void TrafficAlertsEngine::FindFirstGroup() {
  if (m_incidents.empty()) return;
  m_groupCount = 0;
  size_t firstIndex = 0;
  int32_t firstDistance = 0;
  for (size_t i = 0; i < m_incidents.size(); ++i) {
    const Incident& incident = m_incidents[i]->m_trafficIncident;
    const int32_t distance = AlertDistance(incident);
    if (distance <= 0) continue;  // a far camera must not hide the jams before it
    const bool isFirst = m_groupCount == 0;
    if (isFirst) {
      firstIndex = i;
      firstDistance = distance;
    }
    if (distance - firstDistance >= groupDistance) continue;
    ++m_groupCount;
    if (isFirst || incident.getSeverity() < m_currentIncident->m_trafficIncident.getSeverity())
      m_currentIncident = m_incidents[i];
  }
  if (m_groupCount == 0) return log.info("FindFirstGroup Can not find data");

  const Incident& worst = m_currentIncident->m_trafficIncident;
  if (!m_currentIncident->m_bPlayed) {
    log("CallPlayTrafficAlert...");
    if (!CallPlayTrafficAlert(worst, AlertDistance(worst))) return;
    log("CallPlayTrafficAlert... Set Played");
    m_currentIncident->m_bPlayed = true;
  }
  log.info("FindFirstGroup group count= ", m_groupCount, "m_incidents=", m_incidents.size());
  Common::TaggedLog{"TrafficAlertsEngine:"}.info(
      "FirstIncident:FirstGroupCount=", m_groupCount, "FirstIncidentIndex=", firstIndex,
      "\nAudio Played\n", textIf(worst.hasType(), "Type", worst.getType()));
}

void TrafficAlertsEngine::ReduceMemoryUsage() {
  const std::lock_guard lock(m_mutex);
  if (m_incidents.empty()) return;
  m_incidents.clear();
  m_purgedEdgeIds.clear();
  m_groupCount = 0;
}

// ---- Alerts

bool TrafficAlertsEngine::CallPlayTrafficAlert(const Incident& incident, int32_t distance) {
  if (distance <= 0 || distance > GetIncidentMaxAlertDistance(incident.getType())) return false;
  const bool isCamera = IsCameraOrSpeedTrap(incident);
  if (isCamera && m_lastAlertPoint) {
    if (!IsInSight(incident)) return false;
    if (CountDistance(pointOfIncident(incident), *m_lastAlertPoint) <= sameCameraDistance) {
      log("Too close");
      return true;
    }
  }
  CallUpdateTrafficAlert(incident, distance);
  if (!IsSpoken(incident.getType())) return false;
  log("PlayAudio...");
  m_callbacks.m_playTrafficAudio(distance, incident);
  if (isCamera) m_lastAlertPoint = pointOfIncident(incident);
  return true;
}

// Seen from the start of the vehicle's edge, it lies beyond the vehicle, and near it.
bool TrafficAlertsEngine::IsInSight(const Incident& camera) const {
  const GeoPoint vehicle = m_callbacks.m_getCurrentPoint();
  const GeoPoint start = m_callbacks.m_getPointOnCurrentEdge(0);
  const GeoPoint point = pointOfIncident(camera);
  return !areOnOppositeSides(vehicle.latitude, point.latitude, start.latitude) &&
         !areOnOppositeSides(vehicle.longitude, point.longitude, start.longitude) &&
         CountDistance(point, start) >= CountDistance(vehicle, start) &&
         CountDistance(point, vehicle) <= GetIncidentMaxAlertDistance(camera.getType());
}

bool TrafficAlertsEngine::IsSpoken(int32_t type) const {
  if (type == IncidentType::camera) return m_trafficCameraEnabled;
  if (type == IncidentType::speedTrap) return m_speedTrapEnabled;
  return m_trafficEnabled && m_updates >= updatesBeforeJamsAreSpoken;
}

void TrafficAlertsEngine::CallUpdateTrafficAlert(const Incident& incident, int32_t distance) {
  const auto now = static_cast<uint32_t>(Util::GetTimeTicket());
  if (m_lastAheadUpdateTick && now - *m_lastAheadUpdateTick < announcementPauseMs) return;
  m_callbacks.m_showTrafficAhead(distance, incident);
  m_lastAheadUpdateTick = now;
}

// As the limit of a query, each of the constants counts as metres.
int32_t TrafficAlertsEngine::AlertDistance(const Incident& incident) const {
  return m_callbacks.m_getDistanceToEdgePoint(
      incident.getEdgeID(), pointOfIncident(incident),
      Messages::routeUnitsOfMetres(GetIncidentMaxAlertDistance(incident.getType())));
}

}  // namespace Qz::Navigation
