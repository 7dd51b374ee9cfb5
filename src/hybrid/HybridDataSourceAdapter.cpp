#include "hybrid/HybridDataSourceAdapter.h"

#include "bus/EventBus.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "hybrid/ServerAddresses.h"
#include "hybrid/network/NetworkStatusDetector.h"
#include "messages/Constants.h"
#include "messages/conversions/Units.h"
#include "onboard/LocalAdapter.h"
#include "server/OffboardDataReformatter.h"

namespace Qz::Hybrid {
namespace {

using namespace Internal;
using Common::Util;
using EventManager::EventBus;
using Offboard::OffboardDataReformatter;
using Onboard::LocalAdapter;
using std::is_same_v;

// So soon after a reroute, a route of the device stays with the device.
constexpr int32_t quickRerouteSeconds = 19;
// How long a reroute may go without an answer before the same question counts again.
constexpr int32_t rerouteSeconds = 120;

constexpr Common::TaggedLog log{"HybridDataSourceAdapter"};

template <typename Event>
void toServer(const Request<Event>& request) {
  OffboardDataReformatter::GetInstance()->HandleDataServiceAdapterReq(request.event, request.onOk,
                                                                      request.onErr);
}

template <typename Event>
void toDevice(const Request<Event>& request) {
  LocalAdapter::GetInstance()->HandleDataServiceAdapterReq(request.event, request.onOk,
                                                           request.onErr);
}

template <typename Cancel>
void toBoth(const Cancel& event) {
  toDevice(Request<Cancel>{event});
  toServer(Request<Cancel>{event});
}

template <typename Event>
void broadcast(const Event& event) {
  EventBus::getMain()->broadcast(event);
}

// The server cannot reroute from a route that it does not know, but it can start a new one. It
// refuses a start in its answer, and a reroute with an error.
Request<StartNavigation> asStart(const Request<Reroute>& reroute) {
  StartNavigation start;
  start.setLastKnownHeading(Messages::cutToInt(reroute.event.getHeading()))
      .setNav(reroute.event.getNav());
  for (const auto& position : reroute.event.allLocations()) start.appendLocations(position);
  const auto onAnswer = [reroute](const auto& answer) {
    if (answer->getStatus() == 0) return reroute.succeed(*answer);
    NavigationDeviationError error;
    error.mutableNavError()
        .setError(Public::NAVIGATION_ERROR_CODE_FAILED)
        .setErrorString(answer->getStatusMessage());
    reroute.fail(error);
  };
  return {start, onAnswer, [reroute](const auto& startError, const auto&) {
            NavigationDeviationError error;
            error.mutableNavError().setError(startError->getNavError().getError());
            reroute.fail(error);
          }};
}

template <typename Handler>
void dismiss(std::shared_ptr<Handler>& handler) {
  if (handler) std::exchange(handler, nullptr)->cancel();
}

}  // namespace

std::shared_ptr<HybridDataSourceAdapter> HybridDataSourceAdapter::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<HybridDataSourceAdapter>(new HybridDataSourceAdapter);
  return *instance;
}

template <typename... Events>
void HybridDataSourceAdapter::Subscribe() {
  (EventBus::getMain()->subscribe<Events>([this](const Events& event) { handle(event); }, this),
   ...);
}

HybridDataSourceAdapter::HybridDataSourceAdapter() {
  // These subscribe as they are made, which a handler must not cause.
  LocalAdapter::GetInstance();
  NetworkStatusDetector::GetInstance();
  Subscribe<SearchPoi, ReverseGeocodeRequest, AutocompleteAddress, StartNavigation, GetRoutePlan,
            NavigateUsingRoute, Reroute, GetMapTile, CancelMapTile, GetEta,
            Public::StopNavigationRequest, Public::ApplicationLifecycletransitionRequest,
            Public::CancelStartNavigationRequest, Public::CancelRoutePlanRequest,
            Public::CancelNavigateUsingRouteRequest, Public::DebugSettingsRequest,
            Public::FeatureListUpdateRequest, RoutesTaken, RoutePlanResponse,
            Public::CheckForBetterRouteResponse, DynamicAvoidSegment, StaticAvoidSegment,
            DynamicMinimizeDelay, StaticMinimizeDelay>();
}

void HybridDataSourceAdapter::SetTaskManager(std::shared_ptr<Foundation::TaskManager> taskManager) {
  ++start_;
  handle(Public::StopNavigationRequest());
  taskManager_ = std::move(taskManager);
}

// ---- What it is told

void HybridDataSourceAdapter::handle(const Public::FeatureListUpdateRequest& list) {
  std::string text = "[FeatureListUpdateRequest] ";
  for (const Public::Feature& feature : list.allFeatures()) {
    if (feature.getName() == Constants::FE_HYBRID)
      isHybrid_ = feature.getStatus() == Public::FeatureStatus_Available;
    text += feature.getName() + ":" + std::to_string(feature.getStatus()) + "; ";
  }
  log(text);
}

void HybridDataSourceAdapter::handle(const Public::DebugSettingsRequest& settings) {
  for (const Public::DebugOption& option : settings.allSettings()) {
    if (option.getKey() != Constants::DEBUG_ENABLE_PREFER_OFF_BOARD) continue;
    log("Receive Client::SetPreferredNetworkModeRequest");
    preference_.preferLocal = option.getValue() != "1";
  }
}

void HybridDataSourceAdapter::handle(const Public::ApplicationLifecycletransitionRequest& change) {
  if (change.getTransition() != Public::ApplicationLifecycleTransition_LowMemory) return;
  OffboardDataReformatter::GetInstance()->FreeMemory();
  LocalAdapter::GetInstance()->FreeMemory();
}

void HybridDataSourceAdapter::handle(const RoutesTaken& event) {
  const NavigationResponse response = event.getAnswer();
  if (response.routesCount() == 0) return sessionManager_.ClearAllRecords();
  const bool isLocal = response.getDataSource() == Public::DataSource_Onboard;
  sessionManager_.RegisterGetNewRoute(isLocal ? ActionHandleLocal : ActionHandleNetwork);
  if (!isLocal)
    for (const Route& route : response.allRoutes()) devicesRoutes_.erase(route.getRouteId());
  // The route of another trip, as it begins. Answers to reroutes have no id.
  if (response.getRequestId() != 0 && response.getSegmentsChunkStartIndex() == 0) WithdrawReroute();
}

// Only a server opens a session.
void HybridDataSourceAdapter::handle(const RoutePlanResponse& plan) {
  for (const RouteSummary& route : plan.allRoutes()) {
    const std::string name = route.getRouteSummary().getRouteName();
    if (plan.hasNavSessionId())
      devicesRoutes_.erase(name);
    else
      devicesRoutes_.insert(name);
  }
}

// Only a server has better routes. Those that come too late aren't offered to the host.
void HybridDataSourceAdapter::handle(const Public::CheckForBetterRouteResponse& offer) {
  for (const Public::RouteSummary& route : offer.getPossibleRoutes().allRoutes())
    devicesRoutes_.erase(route.getRouteName());
}

// ---- The ways of a request

// Tiles have no ids that could be given anew, and the map's views outlast a start.
template <typename Event>
Request<Event> HybridDataSourceAdapter::Forwarded(const Event& event) {
  const auto publish = [this, start = start_.load()](const auto& answer, const auto&...) {
    if (is_same_v<Event, GetMapTile> || start == start_) broadcast(*answer);
  };
  Request<Event> request{event, publish};
  if constexpr (!is_same_v<ErrorOf<Event>, None>) request.onErr = publish;
  return request;
}

Request<Reroute> HybridDataSourceAdapter::Forwarded(const Reroute& event) {
  const auto publish = [this, own = reroute_.load()](const auto& answer, const auto&...) {
    if (own == reroute_)
      answeredReroute_ = own;
    else if (own != answeredReroute_)
      return;
    broadcast(*answer);
  };
  return {event, publish, publish};
}

bool HybridDataSourceAdapter::StartsOnDevice(bool alwaysPreferLocal) const {
  return isHybrid_ && (preference_.preferLocal || alwaysPreferLocal ||
                       !NetworkStatusDetector::GetInstance()->IsNetworkAvailable());
}

template <typename Event>
void HybridDataSourceAdapter::Choose(const Event& event, bool alwaysPreferLocal) {
  if (StartsOnDevice(alwaysPreferLocal))
    AskDeviceThenServer(Forwarded(event));
  else
    AskServer(Forwarded(event));
}

template <typename Event>
void HybridDataSourceAdapter::Record(ActionHandleMethod source) {
  if constexpr (is_same_v<Event, SearchPoi>) sessionManager_.RegisterPoiSearch(source);
  if constexpr (is_same_v<Event, NavigateUsingRoute>)
    sessionManager_.RegisterNavigateUsingRoute(source);
  if constexpr (is_same_v<Event, GetRoutePlan>) {
    const std::lock_guard lock(estimateLock_);
    sessionManager_.RegisterGetRoutePlan(source);
  }
}

template <typename Event>
void HybridDataSourceAdapter::AskServer(const Request<Event>& request) {
  Record<Event>(ActionHandleNetwork);
  toServer(request);
}

template <typename Event>
void HybridDataSourceAdapter::AskDeviceThenServer(const Request<Event>& request) {
  Record<Event>(ActionHandleLocal);
  toDevice(Request<Event>{request.event, request.onOk, [=, this](const auto& error, const auto&) {
                            if (!RetryOnServer(request, *error)) request.fail(*error);
                          }});
}

template <typename Event>
bool HybridDataSourceAdapter::RetryOnServer(const Request<Event>& request,
                                            const ErrorOf<Event>& error) {
  if constexpr (is_same_v<Event, GetRoutePlan>)
    if (error.getRoutePlanError().getError() ==
        Public::NAVIGATION_ERROR_CODE_ORIGIN_DESTINATION_TOO_CLOSE)
      return false;
  if (!hasServer(request.event)) return false;
  if constexpr (is_same_v<Event, GetMapTile>)
    AskServer(Forwarded(error.request));  // only the tiles that failed
  else
    AskServer(request);
  return true;
}

bool HybridDataSourceAdapter::RetryOnServer(const Request<Reroute>& request,
                                            const NavigationDeviationError&) {
  const Request<StartNavigation> start = asStart(request);
  if (!hasServer(start.event)) return false;
  sessionManager_.RegisterReroute(ActionHandleNetwork);
  toServer(start);
  return true;
}

void HybridDataSourceAdapter::StartTimedRoutePlan(const GetRoutePlan& event) {
  const auto sendOnboard = [this](const Request<GetRoutePlan>& request) {
    Record<GetRoutePlan>(ActionHandleLocal);  // no estimate may be queued behind it
    toDevice(request);
  };
  // A server that is late may hang, and would hold one of the few network workers.
  const auto withdraw = Public::CancelRoutePlanRequest().setRequestId(event.getRequestId());
  const auto onWin = [this, withdraw](ActionHandleMethod winner) {
    sessionManager_.RegisterGetRoutePlan(winner);
    if (winner == ActionHandleLocal) toServer(Request<Public::CancelRoutePlanRequest>{withdraw});
  };
  routePlanHandler_ =
      std::make_shared<HybridGetRoutePlanHandler>(Forwarded(event), sendOnboard, onWin);
  routePlanHandler_->start(toServer<GetRoutePlan>, taskManager_.get(), routePlanTimeoutMs);
}

void HybridDataSourceAdapter::StartTimedReroute(const Reroute& event) {
  const auto sendOnboard = [this](const Request<Reroute>& request) {
    toDevice(request);
    MarkLastRerouteRequestTime();
  };
  const auto sendOffboard = [](const Request<Reroute>& request) {
    if (request.event.getDataSource() != Public::DataSource_Onboard) return toServer(request);
    Request<StartNavigation> start = asStart(request);
    start.event.setNavSessionId("-1");
    toServer(start);
  };
  const auto onWin = [](ActionHandleMethod winner) {
    if (winner == ActionHandleLocal) OffboardDataReformatter::GetInstance()->CancelReroutes();
  };
  rerouteHandler_ = std::make_shared<HybridRerouteHandler>(Forwarded(event), sendOnboard, onWin);
  rerouteHandler_->start(sendOffboard, taskManager_.get(), rerouteTimeoutMs);
}

void HybridDataSourceAdapter::MarkLastRerouteRequestTime() {
  lastRerouteRequestTime_ = Util::GetTimestamp();
}

// At the end of what is known of a route a new one may be asked for each second, without the route.
// Each would dismiss the one before, and none would ever be answered.
bool HybridDataSourceAdapter::IsAskedAlready(const Reroute& event) const {
  return IsRerouteOpen() && event.getCurrentRoute().segmentsCount() == 0 &&
         lastRerouteRequestTime_ > Util::GetTimestamp() - rerouteSeconds;
}

void HybridDataSourceAdapter::WithdrawReroute() {
  answeredReroute_ = ++reroute_;
  dismiss(rerouteHandler_);
  OffboardDataReformatter::GetInstance()->CancelReroutes();
}

// ---- What it is asked

void HybridDataSourceAdapter::handle(const GetMapTile& event) {
  Choose(event, HybridPreference::alwaysPreferLocalMap);
}

void HybridDataSourceAdapter::handle(const AutocompleteAddress& event) {
  Choose(event, HybridPreference::alwaysPreferLocalAC);
}

void HybridDataSourceAdapter::handle(const ReverseGeocodeRequest& event) {
  Choose(event, HybridPreference::alwaysPreferLocalAC);
}

void HybridDataSourceAdapter::handle(const SearchPoi& event) {
  Choose(event, HybridPreference::alwaysPreferLocalAC);
}

void HybridDataSourceAdapter::handle(const StartNavigation& event) {
  Choose(event, HybridPreference::alwaysPreferLocalRouting);
}

// An earlier plan must not reach the device after this one, whose routes it would replace.
void HybridDataSourceAdapter::handle(const GetRoutePlan& event) {
  if (!isHybrid_ || !LocalAdapter::GetInstance()->IsAdapterAvailable())
    return AskServer(Forwarded(event));
  dismiss(routePlanHandler_);
  if (StartsOnDevice(HybridPreference::alwaysPreferLocalRouting))
    AskDeviceThenServer(Forwarded(event));
  else
    StartTimedRoutePlan(event);
}

void HybridDataSourceAdapter::handle(const Reroute& event) {
  if (IsAskedAlready(event)) return;
  if (IsRerouteOpen()) WithdrawReroute();
  ++reroute_;
  const bool followsQuickly = event.getDataSource() == Public::DataSource_Onboard &&
                              lastRerouteRequestTime_ >= Util::GetTimestamp() - quickRerouteSeconds;
  MarkLastRerouteRequestTime();
  if (!isHybrid_ || !LocalAdapter::GetInstance()->IsAdapterAvailable())
    return AskServer(Forwarded(event));
  if (followsQuickly || StartsOnDevice(HybridPreference::alwaysPreferLocalRouting))
    AskDeviceThenServer(Forwarded(event));
  else
    StartTimedReroute(event);
}

// Only the source of a route knows it.
void HybridDataSourceAdapter::handle(const NavigateUsingRoute& event) {
  if (!devicesRoutes_.contains(event.getPathId())) return AskServer(Forwarded(event));
  Record<NavigateUsingRoute>(ActionHandleLocal);
  toDevice(Forwarded(event));
}

// The device is spared while it plans or navigates.
void HybridDataSourceAdapter::handle(const GetEta& event) {
  const Request<GetEta> request = Forwarded(event);
  if (!isHybrid_) return toServer(request);
  toServer(Request<GetEta>{event, request.onOk, [=, this](const auto& error, const auto&) {
                             const std::lock_guard lock(estimateLock_);
                             const auto last = sessionManager_.GetLastNavigationActionRecord();
                             if (last && last->method == ActionHandleLocal)
                               request.fail(*error);
                             else
                               toDevice(request);
                           }});
}

// These leave no record: whoever navigates, the device included, still does.
template <typename Event>
requires std::is_same_v<ResultOf<Event>, Internal::DeciRerouteResponse>
void HybridDataSourceAdapter::handle(const Event& event) { toServer(Forwarded(event)); }

// ---- What is taken back. Timed handlers go first, or they might still turn to the device.

void HybridDataSourceAdapter::handle(const Public::StopNavigationRequest& event) {
  dismiss(routePlanHandler_);
  WithdrawReroute();
  toBoth(event);
  sessionManager_.ClearAllRecords();
}

void HybridDataSourceAdapter::handle(const Public::CancelRoutePlanRequest& event) {
  if (routePlanHandler_ && event.hasRequestId() &&
      event.getRequestId() == routePlanHandler_->event().getRequestId())
    dismiss(routePlanHandler_);
  toBoth(event);
}

void HybridDataSourceAdapter::handle(const Public::CancelStartNavigationRequest& event) {
  toBoth(event);
}

void HybridDataSourceAdapter::handle(const Public::CancelNavigateUsingRouteRequest& event) {
  toBoth(event);
}

void HybridDataSourceAdapter::handle(const CancelMapTile& event) { toBoth(event); }

}  // namespace Qz::Hybrid
