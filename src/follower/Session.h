#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "bus/EventHandler.h"
#include "follower/CycleProcessor.h"
#include "follower/FollowerState.h"
#include "follower/GuidanceVoice.h"
#include "follower/Simulation.h"

namespace Qz::Navigation {

// Starts, grows and stops routes, sets the engine's mode, and brings the engine's notifications to
// the task manager. Any thread may call it; it takes the locks that it needs.
class Session : public NavEngineAdapterListener,
                EventManager::EventSource<Events::Internal::NavigationModeUpdate> {
 public:
  using RouteEvents = std::vector<Events::Internal::Route>;

  Session(FollowerState& state, GuidanceVoice& voice) : state_(state), voice_(voice) {}
  virtual ~Session() = default;

  void StartNewRouteNormal(const RouteEvents& events, bool isStatic, bool dataSource2,
                           bool complete);
  void StartNewRouteMixed(const RouteEvents& events, int32_t routeId, int32_t segmentIndex);
  void AppendSegments(const RouteEvents& events, bool dataSource2, bool complete);
  void AppendEdges(const std::vector<Events::Internal::Edge>& events, int32_t routeId,
                   int32_t first, int32_t last);
  void StopNavigation();

  void StartFollowMeMap();
  void StopFollowMeMap();
  void GoBackground();
  void GoForeground();
  void StartAccelerator();
  void OnLocationUpdated(const NavLocation& fix);

 private:
  void GotNotification(const NavEngineNotification& notification) override;

  Routes PrepareRouteData(const RouteEvents& events, bool buildStreetAudio, bool isLater = false);
  // These need the process lock.
  void LeaveRoute();
  void TurnOffBacklight();
  void WithdrawSignals();
  void StartNewRoute(const std::function<Routes()>& takeIn, bool isAudioReady);
  void StartEngine(const Routes& routes);
  void StartMatchingOnRoads();
  void ResetPerRouteStatus();
  // Also drops the notifications that are on their way.
  void Replace(FollowerState::Token& token, FollowerState::Token next);

  void PassOn(Routes grown);
  void PostEdgeCheck(const std::weak_ptr<void>& route);
  void GetEdges();
  bool IsGuiding() const { return state_.navigationMode == NavigationMode::Guidance; }

  FollowerState& state_;
  GuidanceVoice& voice_;
  Simulation simulation_{state_};
  std::atomic<bool> accelerometerStarted_ = false;

  // Under the process lock.
  CycleProcessor cycles_{state_, voice_};
  bool followMeMap_ = false;
  bool isInBackground_ = false;
  uint64_t lastOutdated_ = 0;  // the number of the last notification processed or dropped

  std::mutex tokenLock_;  // guards the rest
  FollowerState::Token routeToken_;
  FollowerState::Token followMeToken_ = FollowerState::newToken();
  uint64_t notificationCount_ = 0;
};

}  // namespace Qz::Navigation
