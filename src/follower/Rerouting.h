#pragma once

#include <optional>

#include "follower/FollowerState.h"

namespace Qz::Navigation {

// Asks the service for a new route. Under the route lock.
class Rerouting {
 public:
  explicit Rerouting(FollowerState& state) : state_(state) {}

  // For a vehicle that has left the route; true when it asked. It doesn't while the last request is
  // young and unanswered, nor at the place of that request.
  bool CheckDeviation(const NavEngineIndicator& found);
  // For a vehicle that has come to the end of what is known of the route; not while the last
  // request is young and unanswered.
  void RequestBeyondKnownRoute(const Route& route);

 private:
  bool IsAwaitingAnswer() const;
  void AwaitAnswer();
  bool IsNearLastRequest(const NavLocation& here) const;

  FollowerState& state_;
  // Of the last request, and of the last for a deviation; they outlast routes and sessions.
  uint32_t lastRerouteTicket_ = 0;
  std::optional<NavLocation> lastDeviationLocation_;
};

}  // namespace Qz::Navigation
