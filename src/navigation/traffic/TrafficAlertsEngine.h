#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "messages/internal/Navigation.h"
#include "navigation/traffic/GeoPoint.h"

namespace Qz::Navigation {

// The types of an internal TrafficIncident that aren't like the others.
struct IncidentType {
  static constexpr int32_t miscellaneous = 6;
  static constexpr int32_t camera = 7;
  static constexpr int32_t speedTrap = 8;
};

// Decides which incidents, cameras and speed traps ahead are held, which of them the driver is told
// about, and when. It has no thread, network or route of its own. Distances are in route units.
//
// Any thread may call. The callbacks run under the engine's lock, so one at a time, and must not
// call it back.
class TrafficAlertsEngine {
 public:
  using Incident = Events::Internal::TrafficIncident;

  // All must be given.
  struct Callbacks {
    // Runs the function on a worker after the milliseconds, if the engine still lives.
    std::function<void(std::function<void()>, uint32_t)> m_runTask;
    std::function<void()> m_fetchTrafficAlerts;
    std::function<GeoPoint()> m_getCurrentPoint;
    std::function<GeoPoint(int32_t index)> m_getPointOnCurrentEdge;
    // Along the route; -1 when the point isn't ahead within the limit.
    std::function<int32_t(int32_t edgeId, GeoPoint, int32_t limit)> m_getDistanceToEdgePoint;
    std::function<void(int32_t distance, const Incident&)> m_playTrafficAudio;
    std::function<void(int32_t distance, const Incident&)> m_showTrafficAhead;
    std::function<void()> m_withdrawTrafficAhead;  // what was shown last is no more
    std::function<void()> m_update;                // every second
  };

  explicit TrafficAlertsEngine(Callbacks callbacks) : m_callbacks(std::move(callbacks)) {}

  // For each new route, also while it runs: it forgets what the former had and fetches at once, but
  // leaves the first words to the directions.
  void Start();
  void Stop();
  // For an answer that was lost on the way.
  void FetchAgainSoon();
  // One answer of the server, in the order of the route. It has all incidents that there still are,
  // but not each camera and speed trap.
  void AddTrafficIncidents(const std::vector<Incident>& incidents, const std::string& routePathId);
  void ReduceMemoryUsage();

  // What is spoken. All kinds are shown.
  std::atomic<bool> m_trafficEnabled = true;
  std::atomic<bool> m_trafficCameraEnabled = true;
  std::atomic<bool> m_speedTrapEnabled = true;

 private:
  struct IncidentData {
    explicit IncidentData(const Incident& incident) { m_trafficIncident.copyFrom(incident); }

    Incident m_trafficIncident;
    bool m_bPlayed = false;
  };
  using Held = std::vector<std::shared_ptr<IncidentData>>;

  // All of these with the lock held.
  void PostUpdate(uint32_t delayMs);
  void DoUpdate();
  void DoFetch();
  void UpdateDisplay();
  void UpdateAudio();

  bool IsPurgedIncident(const Incident& incident) const;
  void PurgeGroup();
  void FindFirstGroup();

  // Whether the alert counts as done.
  bool CallPlayTrafficAlert(const Incident& incident, int32_t distance);
  void CallUpdateTrafficAlert(const Incident& incident, int32_t distance);
  bool IsInSight(const Incident& camera) const;
  bool IsSpoken(int32_t type) const;  // by now

  int32_t AlertDistance(const Incident& incident) const;

  const Callbacks m_callbacks;

  std::mutex m_mutex;  // guards the rest
  bool m_bNavigationMode = false;
  uint32_t m_beats = 0;      // tells an update of this start from one of an earlier
  uint32_t m_updates = 0;    // since the start, one a second
  uint32_t m_nextFetch = 0;  // the number of the update that it comes with
  std::string m_currentRoutePathId;
  Held m_incidents;  // cameras and traps, then the others by distance
  std::shared_ptr<IncidentData> m_currentIncident;  // the worst of the first group
  size_t m_groupCount = 0;
  std::vector<int32_t> m_purgedEdgeIds;  // of the group passed last
  std::optional<uint32_t> m_lastAheadUpdateTick;
  std::optional<GeoPoint> m_lastAlertPoint;  // of a camera or trap
};

}  // namespace Qz::Navigation
