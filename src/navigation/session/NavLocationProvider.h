#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "bus/EventHandler.h"
#include "follower/NavAgentService.h"
#include "follower/location/AccelerateManager.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"

namespace Qz::Navigation {

// Where the host's fixes enter. It moves them into the frame of the map, keeps the last three and
// the last reliable heading, hands them on, and publishes them as the vehicle's position while the
// follower doesn't. Any thread may call; it is neither made nor destroyed inside a bus handler.
class NavLocationProvider final
    : public LocationSource,
      EventManager::EventHandlers<DerUvo::Events::LocationUpdatedRequest>,
      EventManager::EventSources<DerUvo::Events::VehiclePosition> {
 public:
  static constexpr unsigned keptFixes = 3;

  NavLocationProvider() : EventHandlers(EventManager::subscribeLater) {}
  ~NavLocationProvider() override { Release(); }

  // From now until Release, the receiver gets each fix that has a time, on the bus thread.
  void Init(std::function<void(const NavLocation&)> receiver);
  void Release() { leaveBus(); }

  NavLocation GetRecentLocation() override;
  // The first fix of all fills every place.
  std::vector<NavLocation> GetRecentLocations(unsigned count) override;
  // Whole degrees; -1 when the vehicle hasn't moved within the last hour, or the host is no longer
  // where it last did: it may have travelled on without the vehicle.
  int32_t GetLastKnownHeading() const;

  void StartUpdateVehiclePosition() override { m_bUpdateVehiclePosition = true; }
  void StopUpdateVehiclePosition() override { m_bUpdateVehiclePosition = false; }
  void StartLocationUpdate() override { m_accelerateManager.StartAccelerateUpdate(); }
  void StopLocationUpdate() override { m_accelerateManager.StopAccelerateUpdate(); }

 private:
  void handle(const DerUvo::Events::LocationUpdatedRequest& request) override;
  void CheckFillRecents(const NavLocation& fix);
  void Publish(const NavLocation& fix) const;

  std::function<void(const NavLocation&)> m_receiver;
  AccelerateManager m_accelerateManager;
  std::atomic<bool> m_bUpdateVehiclePosition = true;

  mutable std::mutex m_mutex;                  // guards the rest
  std::vector<NavLocation> m_recentLocations;  // the newest first
  NavLocation m_lastMovingFix;                 // the last one with a reliable heading
  NavLocation m_lastCreepingFix;               // with a rough one, as in a jam, or better
  int64_t m_lastKnownHeadingTime = -1;         // when it came, in seconds since 1970
};

// A fix as a route request takes it: with a speed, a heading, and an error of at most 200 m.
NavLocation FakeGpsErrorSize(NavLocation fix);

}  // namespace Qz::Navigation
