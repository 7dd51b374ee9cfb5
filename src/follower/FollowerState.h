#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <shared_mutex>

#include "follower/NavAgent.h"
#include "follower/engine/NavEngineAdapter.h"
#include "follower/route/RoutePosition.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::Navigation {

inline constexpr Common::TaggedLog agentLog{"NavAgent"};

enum class Arrival { Arrived, Arriving, Driving };

// What the parts of the route follower share. The locks, in the order in which they are taken:
//   1. taskGate, shared by the follower's tasks;
//   2. processLock, which keeps cycles, starts and stops apart;
//   3. routes.lock;
//   4. those of the service, of the audio manager, or of the adapter and the engine;
//   5. the lock of the tokens, which the engine's thread takes.
struct FollowerState {
  // Tasks end when the token that they were posted with is gone.
  using Token = std::shared_ptr<void>;
  static Token newToken() { return std::make_shared<char>(); }

  // Runs the work on the task manager, unless the token or the follower is gone by then.
  void post(const std::weak_ptr<void>& token, uint32_t delayMs, Foundation::TaskPriority priority,
            std::function<void()> work);

  // ---- Fixed by Init
  std::weak_ptr<NavAgent> owner;
  NavAgentService* service = nullptr;
  std::shared_ptr<NavEngineAdapter> engine;

  std::shared_mutex taskGate;
  bool isReleased = false;  // under the gate
  std::mutex processLock;
  bool isBacklightOn = false;  // because the follower switched it on; under the process lock

  // ---- Free of locks
  std::atomic<bool> laneAssistPreference = false;
  std::atomic<DerUvo::Events::BackLightOption> backlightPreference =
      DerUvo::Events::BACK_LIGHT_OPTION_NOT_CONTROLLED;
  std::atomic<bool> enableLaneAssist = false;
  std::atomic<bool> enableJunctionView = false;
  std::atomic<bool> enableDynamicGuidance = false;
  std::atomic<bool> enableAudio = false;
  std::atomic<bool> enableAutoReroute = false;
  std::atomic<bool> enableSimulation = false;
  std::atomic<bool> enablePredictor = false;
  std::atomic<bool> isPedestrian = false;
  std::atomic<int32_t> simulateNavSpeed = 30;  // m/s
  std::atomic<int32_t> searchAlongRange = 25000;
  std::atomic<NavigationMode> navigationMode = NavigationMode::NoRoute;
  std::atomic<Arrival> arrivalStatus = Arrival::Driving;

  // ---- Under routes.lock
  RouteSet routes;
  RoutePosition position{routes};
  bool onRoute = true;  // as the last cycle found it
  bool onRoad = true;

  // What each route starts anew with.
  struct PerRoute {
    double speed = 0;  // m/s
    bool audioReady = false;
    bool nearDestination = false;
    bool hasBeenOnRoute = false;
    bool deviationRerouting = false;  // a new route was asked for
    int32_t noTileFastCycles = 0;
  } drive;
};

inline Point pointOf(const NavLocation& fix) { return {fix.m_latitude, fix.m_longitude}; }

}  // namespace Qz::Navigation
