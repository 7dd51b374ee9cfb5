#pragma once

#include <atomic>
#include <optional>

#include "follower/FollowerState.h"

namespace Qz::Navigation {

// Drives along the first route at a fixed speed, and gives the engine a fix each second.
class Simulation {
 public:
  explicit Simulation(FollowerState& state) : state_(state) {}

  // Both under the route lock. The start returns the first fix; without a shape nothing starts.
  std::optional<NavLocation> StartSimulateLocation();
  void StopSimulateNavigation();

  // For any thread.
  bool IsRunning() const { return isRunning_; }

 private:
  void PostStep(const std::weak_ptr<void>& loop);
  void UpdateSimulateLocationTask();
  void GetNextSimulateLocation(int32_t now);

  FollowerState& state_;
  std::atomic<bool> isRunning_ = false;

  // Under the route lock.
  FollowerState::Token loop_;
  RoutePosition cursor_{state_.routes};  // the last shape point that was passed
  int32_t budget_ = 0;                   // metres driven beyond it
  NavLocation fix_;
};

}  // namespace Qz::Navigation
