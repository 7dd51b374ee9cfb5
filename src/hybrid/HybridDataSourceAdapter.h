#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "foundation/tasks/TaskManager.h"
#include "hybrid/SessionManager.h"
#include "hybrid/TimedHandler.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::Hybrid {

// Which requests go to the device first although there is a network.
struct HybridPreference {
  static constexpr bool alwaysPreferLocalRouting = false;
  static constexpr bool alwaysPreferLocalMap = true;
  static constexpr bool alwaysPreferLocalAC = false;  // all searches
  bool preferLocal = false;                           // all; the host's debug setting
};

// Takes every request for routes, places and tiles from the bus, chooses between the device and the
// server, and broadcasts the answers. Until the host switches "FE_HYBRID" on, the server gets all.
// From then on what fails on the device has a second chance on the server, and plans, reroutes and
// arrival times also the other way round.
//
// Choices are made on the bus thread; second chances on the thread of the source that failed.
class HybridDataSourceAdapter {
 public:
  // How long the server has to itself.
  static constexpr uint32_t routePlanTimeoutMs = 15'000, rerouteTimeoutMs = 10'000;

  // Made at the first call, which must come before the bus thread starts, and never destroyed.
  static std::shared_ptr<HybridDataSourceAdapter> GetInstance();
  // At each start of the SDK, while no bus thread runs. Answers to what an earlier one has asked
  // for stay away from then on: their ids are given anew.
  void SetTaskManager(std::shared_ptr<Foundation::TaskManager> taskManager);

 private:
  HybridDataSourceAdapter();
  template <typename... Events>
  void Subscribe();

  // What it is told.
  void handle(const Public::FeatureListUpdateRequest& list);
  void handle(const Public::DebugSettingsRequest& settings);
  void handle(const Public::ApplicationLifecycletransitionRequest& change);
  void handle(const Internal::RoutesTaken& event);
  void handle(const Internal::RoutePlanResponse& plan);
  void handle(const Public::CheckForBetterRouteResponse& offer);

  // What it is asked.
  void handle(const Internal::GetMapTile& event);
  void handle(const Internal::AutocompleteAddress& event);
  void handle(const Internal::ReverseGeocodeRequest& event);
  void handle(const Internal::SearchPoi& event);
  void handle(const Internal::StartNavigation& event);
  void handle(const Internal::GetRoutePlan& event);
  void handle(const Internal::Reroute& event);
  void handle(const Internal::NavigateUsingRoute& event);
  void handle(const Internal::GetEta& event);
  // The four traffic reroutes.
  template <typename Event>
  requires std::is_same_v<ResultOf<Event>, Internal::DeciRerouteResponse>
  void handle(const Event& event);

  // What is taken back.
  void handle(const Public::StopNavigationRequest& event);
  void handle(const Public::CancelRoutePlanRequest& event);
  void handle(const Public::CancelStartNavigationRequest& event);
  void handle(const Public::CancelNavigateUsingRouteRequest& event);
  void handle(const Internal::CancelMapTile& event);

  // With callbacks that put the answers on the bus as they are, while they are wanted.
  template <typename Event>
  Request<Event> Forwarded(const Event& event);
  Request<Internal::Reroute> Forwarded(const Internal::Reroute& event);
  bool StartsOnDevice(bool alwaysPreferLocal) const;
  template <typename Event>
  void Choose(const Event& event, bool alwaysPreferLocal);
  template <typename Event>
  void AskServer(const Request<Event>& request);
  template <typename Event>
  void AskDeviceThenServer(const Request<Event>& request);
  template <typename Event>
  void Record(ActionHandleMethod source);
  // After an error of the device; false when the server does not get the request.
  template <typename Event>
  bool RetryOnServer(const Request<Event>& request, const ErrorOf<Event>& error);
  bool RetryOnServer(const Request<Internal::Reroute>& request,
                     const Internal::NavigationDeviationError&);
  void StartTimedRoutePlan(const Internal::GetRoutePlan& event);
  void StartTimedReroute(const Internal::Reroute& event);
  void MarkLastRerouteRequestTime();
  bool IsRerouteOpen() const { return answeredReroute_ != reroute_; }
  bool IsAskedAlready(const Internal::Reroute& event) const;
  void WithdrawReroute();

  SessionManager sessionManager_;
  // No plan is recorded between an estimate's look at the records and its place in the device's
  // queue. Taken after a timed handler's lock, and before the device's.
  std::mutex estimateLock_;
  std::atomic<int32_t> lastRerouteRequestTime_ = 0;  // seconds since 1970
  // What is asked for is numbered, so that no answer comes that has lost its sense: by the start of
  // the SDK, and reroutes one by one. Of these the latest is wanted, and until it is answered the
  // later parts of the one before.
  std::atomic<uint32_t> start_ = 0, reroute_ = 0, answeredReroute_ = 0;

  // The bus thread's.
  HybridPreference preference_;
  bool isHybrid_ = false;
  // The names of the routes that the device has planned. Both sources may count from 1: a name
  // means the last route that bore it.
  std::set<std::string> devicesRoutes_;
  std::shared_ptr<HybridGetRoutePlanHandler> routePlanHandler_;
  std::shared_ptr<HybridRerouteHandler> rerouteHandler_;
  std::shared_ptr<Foundation::TaskManager> taskManager_;
};

}  // namespace Qz::Hybrid
