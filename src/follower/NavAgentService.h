#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "follower/location/NavLocation.h"
#include "messages/internal/Navigation.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace Qz::Foundation {
class TaskManager;
}

namespace Qz::Guidance {
class AudioManager;
}

// What the route follower needs of its owner, the navigation service, and of three of its helpers.
//
// The follower calls from any thread and under its own locks. So a lock that one of these functions
// takes is never held around a call of the follower, but for the calls that NavAgent names as free
// of locks. From inside they may ask the follower anything, but neither start nor stop a route.
namespace Qz::Navigation {

// What one cycle of the engine has to tell the host.
struct NavAgentStatus {
  std::optional<DerUvo::Events::NavigationStatus> navigationStatus;
  std::optional<DerUvo::Events::NavigationDeviation> deviation;
  std::optional<DerUvo::Events::SpeedLimitExceeded> speedLimitExceeded;
  std::optional<DerUvo::Events::CancelLimitExceeded> cancelLimitExceeded;
  std::optional<DerUvo::Events::VehiclePosition> vehiclePosition;
};

enum class NavAgentEventType : int32_t { GuidanceStarted = 1, GuidanceStopped = 2 };

class LocationSource {
 public:
  // An invalid fix while there is none.
  virtual NavLocation GetRecentLocation() = 0;
  // The newest first.
  virtual std::vector<NavLocation> GetRecentLocations(unsigned count) = 0;
  // Whether the source itself publishes each fix as the vehicle's position.
  virtual void StartUpdateVehiclePosition() = 0;
  virtual void StopUpdateVehiclePosition() = 0;
  // The accelerometer.
  virtual void StartLocationUpdate() = 0;
  virtual void StopLocationUpdate() = 0;

 protected:
  ~LocationSource() = default;
};

struct SpeedAlertResult {
  static constexpr int32_t exceeded = 1;

  int32_t severity = 3;
  bool changed = false;
};

class SpeedAlerts {
 public:
  // Both in km/h; the limit is 0 when it isn't known.
  virtual SpeedAlertResult CheckSpeedAlert(float speed, float limit,
                                           Events::Internal::NavigationRoadType roadType) = 0;
  // True when the driver was told that he exceeds the limit, and not yet that he no longer does.
  virtual bool ClearStatus() = 0;

 protected:
  ~SpeedAlerts() = default;
};

// One of the two is called in each cycle of a guided drive.
class SignalLog {
 public:
  virtual void GpsLoss() = 0;
  virtual void GpsRecover() = 0;

 protected:
  ~SignalLog() = default;
};

class NavAgentService {
 public:
  // These five take no lock, and give the same from NavAgent::Init on.
  virtual std::shared_ptr<Foundation::TaskManager> GetThreadPool() = 0;
  virtual std::shared_ptr<Guidance::AudioManager> GetAudioManager() = 0;  // may be empty
  virtual LocationSource& GetLocationProvider() = 0;
  virtual SpeedAlerts& GetSpeedLimitAlerter() = 0;
  virtual SignalLog& GetTripSummaryLogger() = 0;

  // ---- The trip. Both leave the argument as it is when there is no such place.
  virtual bool GetOrigin(DerUvo::Events::PointOfInterest& origin) = 0;
  virtual void GetDestination(DerUvo::Events::PointOfInterest& destination) = 0;

  // ---- Requests; true when one was sent.
  virtual bool IsRequestingEdges() = 0;
  virtual bool GetEdges(int32_t routeId, int32_t firstSegment, int32_t lastSegment) = 0;
  virtual bool RequestRerouting(const std::vector<NavLocation>& fixes,
                                const Events::Internal::Route& route, bool dataSource2,
                                bool completeRoute) = 0;
  // By NavDataUtil's keys. A tile without roads is asked for in every cycle.
  virtual bool GetTiles(const int64_t* tileIds, int count) = 0;

  // ---- News for the host.
  virtual void UpdateNavigationStatus(NavAgentStatus status) = 0;
  virtual void UpdateRouteSummary(const DerUvo::Events::RouteSummary& summary, bool finished) = 0;
  virtual void OnCurrentRouteChanged(int32_t routeId, bool previousRouteExists) = 0;
  virtual void BroadcastGuidancePlayNotification(DerUvo::Events::VoiceGuidanceType type) = 0;
  virtual void OnGuidanceResponse(const std::string& text, const std::string& data) = 0;
  virtual void OnGuidanceError(const std::string& text) = 0;
  virtual void TurnOnBacklight() = 0;
  virtual void TurnOffBacklight() = 0;

  // ---- Hooks.
  virtual void EnterJunctionView() {}
  virtual void LeaveJunctionView() {}
  virtual void GotNavigationEvent(NavAgentEventType) {}

 protected:
  ~NavAgentService() = default;
};

}  // namespace Qz::Navigation
