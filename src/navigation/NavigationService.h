#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "bus/EventHandler.h"
#include "follower/NavAgent.h"
#include "foundation/tasks/SerialQueue.h"
#include "messages/internal/MISLog.h"
#include "messages/internal/SearchPoi.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/BacklightEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "navigation/session/NavLocationProvider.h"
#include "navigation/session/NavSessionIds.h"
#include "navigation/session/PendingTiles.h"
#include "navigation/session/SpeedLimitAlerter.h"
#include "navigation/session/TripSession.h"
#include "navigation/session/TripSummaryLogger.h"
#include "prompts/GuidanceListener.h"
#include "reporting/FeatureController.h"

namespace Qz::Navigation {

namespace Public = DerUvo::Events;
namespace Internal = Events::Internal;

class TrafficAlerts;
class TrafficSummary;

// The host's counterpart for plans and trips. It turns the host's requests into requests to the
// data layer, hands the routes that come back to the follower, and tells the host what the follower
// finds. A request that is accepted gets one answer, unless the host cancels it or stops; one that
// comes while another of its kind is open gets none.
//
// The bus thread makes all decisions about the session. Routes and edges are handed to the follower
// by a worker, in the order of their arrival, and the follower calls back from any thread. Locks
// are taken in this order: m_routeResponseMutex, the alerts engine's, the follower's, those of the
// classes in session/, which call nobody.
//
// A process has one. It is neither made nor destroyed inside a bus handler.
class NavigationService final
    : public std::enable_shared_from_this<NavigationService>,
      NavAgentService,
      Guidance::GuidanceListener,
      EventManager::EventHandlers<
          Public::RoutePlanRequest, Internal::RoutePlanResponse, Internal::RoutePlanError,
          Public::StartNavigationRequest, Internal::StartNavigationError,
          Public::NavigateUsingRouteRequest, Internal::NavigateUsingRouteError,
          Public::AvoidIncidentAheadRequest, Internal::AvoidIncidentAheadError,
          Internal::NavigationDeviationError, Public::StopNavigationRequest,
          Public::StopNavigationResponse, Internal::NavigationResponse, Internal::GetEdgesResponse,
          Internal::MapTileResponse, Public::CheckForBetterRouteRequest,
          Public::CancelBetterRouteRequest, Internal::DeciRerouteResponse,
          Public::RouteSummaryRequest, Public::GuidanceRequest, Internal::GetSearchAlongInfo,
          Public::GetBillBoardAdsRequest, Internal::NotifyMapEngineLoadRouteDataFinished,
          Public::FeatureListUpdateRequest, Public::DebugSettingsRequest,
          Public::ServiceLocatorUpdateRequest, Public::OnNetworkStatusChangedRequest,
          Public::ApplicationLifecycletransitionRequest>,
      EventManager::EventSources<
          Public::RoutePlanResponse, Public::RoutePlanError, Public::StartNavigationResponse,
          Public::StartNavigationError, Public::NavigateUsingRouteResponse,
          Public::NavigateUsingRouteError, Public::AvoidIncidentAheadResponse,
          Public::AvoidIncidentAheadError, Public::CheckForBetterRouteResponse,
          Public::CheckForBetterRouteError, Public::RouteSummaryResponse, Public::RouteSummaryError,
          Public::StopNavigationResponse, Public::NavigationStatus, Public::NavigationDeviation,
          Public::NavigationDeviationError, Public::SpeedLimitExceeded, Public::CancelLimitExceeded,
          Public::VehiclePosition, Public::Guidance, Public::VoiceGuidancePlayNotification,
          Public::SwitchBacklight, Public::RegisterNetworkStatusUpdate,
          Public::CancelRoutePlanRequest, Public::CancelStartNavigationRequest,
          Public::CancelNavigateUsingRouteRequest, Public::CancelAvoidIncidentAheadRequest,
          Internal::GetRoutePlan, Internal::StartNavigation, Internal::NavigateUsingRoute,
          Internal::AvoidIncidentAhead, Internal::Reroute, Internal::GetEdges,
          Internal::DynamicAvoidSegment, Internal::DynamicMinimizeDelay,
          Internal::StaticAvoidSegment, Internal::StaticMinimizeDelay, Internal::SearchAlongInfo,
          Internal::GetBillBoardAdsRequest, Internal::ReportMISLog, Internal::RoutesTaken> {
 public:
  // The adapter is the follower's: see NavAgent::CreateInstance.
  static std::shared_ptr<NavigationService> CreateInstance(
      std::shared_ptr<NavEngineAdapter> adapter = {});
  ~NavigationService() override;

  // Once. Starts the positioning engine and joins the bus.
  void Init(std::shared_ptr<Foundation::TaskManager> threadPool, bool navLogEnabled);

  // Stops whatever runs and forgets it. For the bus thread.
  void ClearMemory();

 private:
  // A route, or a later part of one, with what the session was when it came.
  struct RouteAnswer {
    Internal::NavigationResponse response;
    std::optional<OpenRequest> request;  // the one that it closed; none for a later part
    bool isStatic = false;
  };

  explicit NavigationService(std::shared_ptr<NavEngineAdapter> adapter);

  // ---- NavigationService.cpp: life and settings
  void handle(const Public::FeatureListUpdateRequest& update) override;
  void handle(const Public::DebugSettingsRequest& update) override;
  void handle(const Public::ServiceLocatorUpdateRequest& update) override;
  void handle(const Public::OnNetworkStatusChangedRequest& change) override;
  void handle(const Public::ApplicationLifecycletransitionRequest& change) override;
  void UpdateSettingsFromNavParam(const Public::NavigationParameters& parameters);
  void ApplyAudioSettings(const Public::NavigationParameters& parameters);
  void StartTrafficEngine(bool isStatic);
  void RunTask(std::function<void()> function, uint32_t delayMs);

  std::shared_ptr<Foundation::TaskManager> GetThreadPool() override { return m_threadPool; }
  std::shared_ptr<Guidance::AudioManager> GetAudioManager() override { return m_audioManager; }
  LocationSource& GetLocationProvider() override { return m_locationProvider; }
  SpeedAlerts& GetSpeedLimitAlerter() override { return m_speedLimitAlerter; }
  SignalLog& GetTripSummaryLogger() override { return m_tripSummaryLogger; }
  bool GetOrigin(Public::PointOfInterest& place) override {
    return m_session.followedTrip().GetOrigin(place);
  }
  void GetDestination(Public::PointOfInterest& place) override {
    m_session.followedTrip().GetDestination(place);
  }

  // ---- RouteRequests.cpp: asking for routes
  void handle(const Public::RoutePlanRequest& request) override;
  void handle(const Public::StartNavigationRequest& request) override;
  void handle(const Public::NavigateUsingRouteRequest& request) override;
  void handle(const Public::RouteSummaryRequest& request) override;
  void handle(const Public::AvoidIncidentAheadRequest& request) override;
  void handle(const Public::CheckForBetterRouteRequest& request) override;
  void handle(const Public::CancelBetterRouteRequest&) override { m_betterRouteCheck.reset(); }
  bool RequestRerouting(const std::vector<NavLocation>& fixes, const Internal::Route& route,
                        bool onboardRoute, bool completeRoute) override;
  static bool Accept(bool isOpen, const char* name);
  template <typename Question>
  Question BeginTrip(const OpenRequest& open);
  Internal::NavigateUsingRoute UsingRouteRequest(const std::string& routeName,
                                                 const OpenRequest& open);
  void FetchForSummary(const std::string& routeName);
  void ReportGettingRoute(const Public::NavigationParameters& trip);
  // These two are false when there is no fix. The host's positions go before our own.
  template <typename Question>
  bool AddFixes(Question& question, const std::vector<Public::Position>& positions = {});
  template <typename Question>
  bool AddVehicle(Question& question);
  template <typename Question>
  void RequestDynamic(Question question, const char* name);
  template <typename Question>
  void RequestStatic(Question question, const char* name);

  // ---- RequestEnds.cpp: errors, cancels and stops
  void handle(const Internal::RoutePlanError& error) override;
  void handle(const Internal::StartNavigationError& error) override;
  void handle(const Internal::NavigateUsingRouteError& error) override;
  void handle(const Internal::AvoidIncidentAheadError& error) override;
  void handle(const Internal::NavigationDeviationError& error) override;
  void handle(const Public::StopNavigationRequest& request) override;
  void handle(const Public::StopNavigationResponse& response) override;
  // Closes the request, if it still is open, and sends the error of its kind. Without a way back to
  // the route the drive ends.
  void Fail(const OpenRequest& request, std::optional<Public::NavigationErrorCode> code,
            const std::optional<std::string>& text = {}, const std::string& logDetail = {});
  void SendError(const OpenRequest& request, std::optional<Public::NavigationErrorCode> code,
                 const std::optional<std::string>& text = {}, const std::string& logDetail = {});
  template <typename Error>
  void ForwardError(OpenRequests::Kinds kinds, const Error& error, const char* name);
  void HearCancels();
  template <typename Cancel>
  void Withdraw(const Cancel& cancel, OpenRequest::Kind kind);
  // Tells the data layer, but not the host, that nobody waits for the answer any more.
  void GiveUp(const OpenRequest& request);
  // For what the end of a drive or a new trip has made void; the host gets its errors.
  void Drop(const std::vector<OpenRequest>& requests);
  void DropBetterRouteCheck();
  void EndSession();
  void StopNavigation(bool stoppedByUser);
  void StopFollowing(bool isAutomatic);

  // ---- RouteAnswers.cpp: what the data layer delivers
  void handle(const Internal::RoutePlanResponse& answer) override;
  void handle(const Internal::DeciRerouteResponse& answer) override;
  void handle(const Internal::NavigationResponse& answer) override;
  void handle(const Internal::GetEdgesResponse& answer) override;
  void handle(const Internal::MapTileResponse& answer) override;
  bool IsRequestingEdges() override { return m_requestingEdges; }
  bool GetEdges(int32_t routeId, int32_t firstSegment, int32_t lastSegment) override;
  bool GetTiles(const int64_t* keys, int count) override;
  Public::RouteSummary PlannedRoute(const Public::RouteSummary& summary,
                                    const Public::NavigationParameters& trip);
  void TakeRoutes(RouteAnswer answer);
  // Queues work for the follower, which runs under m_routeResponseMutex unless the host has
  // stopped.
  void HandOver(std::function<void()> work);
  void HandleRouteResponseTask(const RouteAnswer& answer);
  void AppendEdgesTask(const Internal::GetEdgesResponse& answer);
  void GiveRoutes(const RouteAnswer& answer, bool isReroute);
  void PlayNewRouteAudio();
  void AnnounceRoute(const OpenRequest& request, const Internal::NavigationResponse& response);
  void ConfirmUsingRoute(const std::string& routeName, int32_t requestId);
  int32_t MetresOnRoute() const;
  void StartTrip(const std::string& routeId);
  void EndTrip(bool isAutomatic);

  // ---- RouteReports.cpp: what the follower tells, and what is asked of it
  void handle(const Public::GuidanceRequest& request) override;
  void handle(const Internal::GetSearchAlongInfo& request) override;
  void handle(const Public::GetBillBoardAdsRequest& request) override;
  void handle(const Internal::NotifyMapEngineLoadRouteDataFinished& notice) override;
  void UpdateNavigationStatus(NavAgentStatus status) override;
  void UpdateRouteSummary(const Public::RouteSummary& summary, bool finished) override;
  void OnCurrentRouteChanged(int32_t routeId, bool hadCurrentRoute) override;
  void BroadcastGuidancePlayNotification(Public::VoiceGuidanceType type) override;
  void PlayAudioResponse(bool success, const std::string& text, const std::string& detail) override;
  void OnGuidanceResponse(const std::string& text, const std::string& audio) override;
  void OnGuidanceError(const std::string& text) override;
  void TurnOnBacklight() override;
  void TurnOffBacklight() override;
  Public::NavigationDeviation DeviationToCurrentRoute() const;
  Public::Location VehicleLocation();

  // ---- The parts; each guards itself.
  std::shared_ptr<Foundation::TaskManager> m_threadPool;
  Misc::FeatureController m_featureController;
  TripSession m_session;  // parts of it are for the bus thread only
  PendingTiles m_tiles;
  NavLocationProvider m_locationProvider;
  SpeedLimitAlerter m_speedLimitAlerter;
  TripSummaryLogger m_tripSummaryLogger;
  const std::shared_ptr<Guidance::AudioManager> m_audioManager;
  const std::shared_ptr<NavAgent> m_navAgent;
  std::unique_ptr<TrafficAlerts> m_trafficAlerts;
  std::unique_ptr<TrafficSummary> m_trafficSummary;

  // ---- For the bus thread only.
  NavSessionIds m_sessionIds;
  bool m_networkLost = false;
  std::optional<int32_t> m_betterRouteCheck;  // the id of the one that waits for its answer
  int m_ownStopResponses = 0;                 // on their way over the bus

  // ---- Shared with the workers.
  const std::shared_ptr<Foundation::SerialQueue> m_handOvers =
      std::make_shared<Foundation::SerialQueue>();
  std::mutex m_routeResponseMutex;     // held by whoever starts or stops the follower
  int32_t m_metresOnFormerRoutes = 0;  // of this trip; under that mutex
  std::atomic<uint32_t> m_hostStops = 0;
  std::atomic<int32_t> m_reroutedRouteId = -1;
  std::atomic<bool> m_requestingEdges = false;
  std::atomic<bool> m_isInBackground = false;
};

}  // namespace Qz::Navigation
