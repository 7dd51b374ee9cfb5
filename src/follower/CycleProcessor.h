#pragma once

#include <optional>

#include "follower/FollowerState.h"
#include "follower/GuidanceVoice.h"
#include "follower/Rerouting.h"
#include "follower/TileSupply.h"
#include "follower/prediction/NavPredictor.h"

namespace Qz::Navigation {

// Turns what the engine found in a cycle into the follower's position, a status for the service,
// prompts, and requests for tiles and routes. The caller holds the process lock.
class CycleProcessor {
 public:
  CycleProcessor(FollowerState& state, GuidanceVoice& voice) : state_(state), voice_(voice) {}

  // Takes the route lock, and lets go of it before anything is played or published.
  void ProcessNavEngineNotification(const NavEngineNotification& notification);
  void StopPrediction();

 private:
  struct Outcome {
    std::optional<NavAgentStatus> status;
    std::optional<GuidanceVoice::Prompt> prompt;
    bool hasAskedForRoute = false;
  };

  Outcome Evaluate(const NavEngineNotification& notification);
  void TakePosition(const NavEngineNotification& notification);
  Outcome Guide(const NavEngineNotification& notification);
  bool IsAtEndOfKnownRoute() const;
  Outcome EndOfKnownRoute(const NavEngineNotification& notification);
  bool HasDeviated(const NavEngineIndicator& found);
  void FollowOnRoute(NavAgentStatus& record);
  void CheckSpeed(float limit, int32_t roadType, NavAgentStatus& record);
  void UpdateArrival(const NavEngineIndicator& found);
  void Predict(const NavAgentStatus& record);

  FollowerState& state_;
  GuidanceVoice& voice_;
  TileSupply tiles_{state_};
  Rerouting rerouting_{state_};
  std::optional<NavPredictor> predictor_;
};

}  // namespace Qz::Navigation
