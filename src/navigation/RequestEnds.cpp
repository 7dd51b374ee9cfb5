// How a request ends without a route: by an error, a cancel or a stop.

#include "navigation/NavigationService.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficAlerts.h"

namespace Qz::Navigation {
namespace {

using ServiceLog::debug;

// Tells our cancels from the host's. With the bus's own bit they aren't sent to the host.
constexpr uint32_t seenByUs = 1u << 30;

template <typename Error>
std::optional<Public::NavigationErrorCode> codeOf(const Error& error) {
  return valueIf(error.hasError(), error.getError());
}

template <typename Error>
std::optional<std::string> textOf(const Error& error) {
  return valueIf(error.hasErrorString(), error.getErrorString());
}

}  // namespace

// ---- Errors

void NavigationService::Fail(const OpenRequest& request,
                             std::optional<Public::NavigationErrorCode> code,
                             const std::optional<std::string>& text, const std::string& logDetail) {
  m_session.fail(request);
  if (request.kind == OpenRequest::Reroute && m_navAgent->IsOnKnownRoute())
    return debug("The vehicle is back on its route");
  SendError(request, code, text, logDetail);
  if (request.kind != OpenRequest::Reroute) return;
  StopFollowing(true);
  Drop(m_session.endDrive());
  DropBetterRouteCheck();
}

void NavigationService::SendError(const OpenRequest& request,
                                  std::optional<Public::NavigationErrorCode> code,
                                  const std::optional<std::string>& text,
                                  const std::string& logDetail) {
  const auto send = [&](auto error, const char* name, const char* codeLabel = " error = ") {
    if (code) error.setError(*code);
    if (text) error.setErrorString(*text);
    if constexpr (requires { error.hasRequestId(); }) error.setRequestId(request.hostId);
    broadcast(error);
    debug("Send Client::", name, logDetail, ServiceLog::reason(error, codeLabel));
  };
  switch (request.kind) {
    case OpenRequest::RoutePlan:
      return send(Public::RoutePlanError(), "RoutePlanError ", " Error = ");
    case OpenRequest::StartNavigation:
      return send(Public::StartNavigationError(), "StartNavigationError");
    case OpenRequest::UsingRoute:
      return send(Public::NavigateUsingRouteError(), "NavigateUsingRouteError");
    case OpenRequest::Summary:
      return send(Public::RouteSummaryError(), "RouteSummaryError");
    case OpenRequest::AvoidIncident:
      return send(Public::AvoidIncidentAheadError(), "AvoidIncidentAheadError");
    case OpenRequest::Reroute:
      return send(Public::NavigationDeviationError(), "NavigationDeviationError ");
  }
}

template <typename Error>
void NavigationService::ForwardError(OpenRequests::Kinds kinds, const Error& error,
                                     const char* name) {
  debug("Receive Internal::", name, " requestId=", error.getRequestId());
  const auto request = m_session.requests().close(kinds, requestIdOf(error));
  if (!request) return ServiceLog::error("No matched request for the response: Internal::", name);
  if (request->kind == OpenRequest::Summary) return Fail(*request, Public::NavigationErrorCode_3);
  Fail(*request, codeOf(error), textOf(error));
}

void NavigationService::handle(const Internal::RoutePlanError& error) {
  ForwardError({OpenRequest::RoutePlan}, error.getRoutePlanError(), "RoutePlanError");
}

void NavigationService::handle(const Internal::StartNavigationError& error) {
  ForwardError({OpenRequest::StartNavigation}, error.getNavError(), "StartNavigationError");
}

void NavigationService::handle(const Internal::NavigateUsingRouteError& error) {
  ForwardError({OpenRequest::UsingRoute, OpenRequest::Summary}, error.getUsingRouteError(),
               "NavigateUsingRouteError");
}

void NavigationService::handle(const Internal::AvoidIncidentAheadError& error) {
  ForwardError({OpenRequest::AvoidIncident}, error.getNavError(), "AvoidIncidentAheadError");
}

void NavigationService::handle(const Internal::NavigationDeviationError& error) {
  debug("Receive Internal::NavigationDeviationError");
  if (const auto request = m_session.requests().close({OpenRequest::Reroute}))
    Fail(*request, codeOf(error.getNavError()), textOf(error.getNavError()));
  else
    ServiceLog::error("No matched request for the response: Internal:::NavigationDeviationError");
}

// ---- Cancels. The data layer hears them itself, but only by the id of the request.

void NavigationService::HearCancels() {
  const auto hear = [this]<typename Cancel>(const Cancel&, OpenRequest::Kind kind) {
    EventManager::EventBus& bus = *EventManager::EventBus::getMain();
    bus.subscribeToEventWithMetadata<Cancel>(
        [this, kind, ours = seenByUs | bus.busId](const Cancel& cancel, const auto& metadata) {
          if (metadata.seenByBits != ours) Withdraw(cancel, kind);
        },
        this);
  };
  hear(Public::CancelRoutePlanRequest(), OpenRequest::RoutePlan);
  hear(Public::CancelStartNavigationRequest(), OpenRequest::StartNavigation);
  hear(Public::CancelNavigateUsingRouteRequest(), OpenRequest::UsingRoute);
  hear(Public::CancelAvoidIncidentAheadRequest(), OpenRequest::AvoidIncident);
}

// A cancel counts when it has an id, whichever that is.
template <typename Cancel>
void NavigationService::Withdraw(const Cancel& cancel, OpenRequest::Kind kind) {
  debug("Receive Client::", cancel.getClassName(),
        " requestId=", cancel.hasRequestId() ? std::to_string(cancel.getRequestId()) : "none");
  if (!cancel.hasRequestId()) return;
  // Even with that id: on the bus, the host's cancel may have overtaken our question.
  for (const OpenRequest& request : m_session.cancel(kind)) GiveUp(request);
}

void NavigationService::GiveUp(const OpenRequest& request) {
  const auto send = [&](auto cancel) {
    EventManager::EventMetadata seen{seenByUs};
    broadcast(cancel.setRequestId(request.id), seen);
  };
  switch (request.kind) {
    case OpenRequest::RoutePlan:
      return send(Public::CancelRoutePlanRequest());
    case OpenRequest::StartNavigation:
      return send(Public::CancelStartNavigationRequest());
    case OpenRequest::UsingRoute:
    case OpenRequest::Summary:
      return send(Public::CancelNavigateUsingRouteRequest());
    case OpenRequest::AvoidIncident:
      return send(Public::CancelAvoidIncidentAheadRequest());
    case OpenRequest::Reroute:  // it has no id to name it by
      return;
  }
}

void NavigationService::Drop(const std::vector<OpenRequest>& requests) {
  for (const OpenRequest& request : requests) {
    GiveUp(request);
    SendError(request, request.kind == OpenRequest::Summary ? Public::NavigationErrorCode_3
                                                            : Public::NAVIGATION_ERROR_CODE_FAILED);
  }
}

void NavigationService::DropBetterRouteCheck() {
  if (std::exchange(m_betterRouteCheck, std::nullopt))
    broadcast(Public::CheckForBetterRouteError().setError(Public::NAVIGATION_ERROR_CODE_FAILED));
}

// ---- Stops

// The stop doesn't wait for its response to come round: the host's next start may be before it.
void NavigationService::handle(const Public::StopNavigationRequest&) {
  debug("Receive Client::StopNavigationRequest");
  {
    const std::lock_guard lock(m_routeResponseMutex);  // no route is announced after the response
    ++m_hostStops;
  }
  m_session.refuseRoutes();
  ++m_ownStopResponses;
  broadcast(Public::StopNavigationResponse());
  debug("Send Client::StopNavigationResponse");
  EndSession();
}

// A host may stop by sending the response itself.
void NavigationService::handle(const Public::StopNavigationResponse&) {
  debug("Receive Client::StopNavigationResponse");
  if (m_ownStopResponses > 0) {
    --m_ownStopResponses;
    return;
  }
  ++m_hostStops;
  EndSession();
}

void NavigationService::EndSession() {
  StopNavigation(true);
  m_sessionIds.ClearNavSessionId();
  m_navAgent->UpdateNavSessionId(NavSessionIds::none);
  m_session.setPlansNavSessionId(NavSessionIds::none);
}

void NavigationService::ClearMemory() {
  StopNavigation(false);
  m_reroutedRouteId = -1;
}

void NavigationService::StopNavigation(bool stoppedByUser) {
  StopFollowing(!stoppedByUser);
  if (stoppedByUser) m_betterRouteCheck.reset();
  DropBetterRouteCheck();
  const std::vector<OpenRequest> unanswered = m_session.stop();
  broadcast(Internal::RoutesTaken());
  if (!stoppedByUser) return Drop(unanswered);
  for (const OpenRequest& request : unanswered) GiveUp(request);
}

void NavigationService::StopFollowing(bool isAutomatic) {
  const std::lock_guard lock(m_routeResponseMutex);
  EndTrip(isAutomatic);
  m_navAgent->StopNavigation();
  m_trafficAlerts->Engine().Stop();
  m_requestingEdges = false;
}

}  // namespace Qz::Navigation
