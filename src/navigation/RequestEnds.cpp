// How a request ends without a route: by an error, a cancel or a stop.

#include "navigation/NavigationService.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficAlerts.h"

namespace Qz::Navigation {
namespace {

using ServiceLog::debug;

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

void NavigationService::fail(const OpenRequest& request,
                             std::optional<Public::NavigationErrorCode> code,
                             const std::optional<std::string>& text, const std::string& logDetail) {
  session_.fail(request);
  sendError(request, code, text, logDetail);
  if (request.kind == OpenRequest::Reroute) StopNavigation(false);
}

void NavigationService::sendError(const OpenRequest& request,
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
void NavigationService::forwardError(OpenRequests::Kinds kinds, const Error& error,
                                     const char* name) {
  debug("Receive Internal::", name, " requestId=", error.getRequestId());
  const auto request = session_.requests().close(kinds, requestIdOf(error));
  if (!request) return ServiceLog::error("No matched request for the response: Internal::", name);
  if (request->kind == OpenRequest::Summary) return fail(*request, Public::NavigationErrorCode_3);
  fail(*request, codeOf(error), textOf(error));
}

void NavigationService::handle(const Internal::RoutePlanError& error) {
  forwardError({OpenRequest::RoutePlan}, error.getRoutePlanError(), "RoutePlanError");
}

void NavigationService::handle(const Internal::StartNavigationError& error) {
  forwardError({OpenRequest::StartNavigation}, error.getNavError(), "StartNavigationError");
}

void NavigationService::handle(const Internal::NavigateUsingRouteError& error) {
  forwardError({OpenRequest::UsingRoute, OpenRequest::Summary}, error.getUsingRouteError(),
               "NavigateUsingRouteError");
}

void NavigationService::handle(const Internal::AvoidIncidentAheadError& error) {
  forwardError({OpenRequest::AvoidIncident}, error.getNavError(), "AvoidIncidentAheadError");
}

void NavigationService::handle(const Internal::NavigationDeviationError& error) {
  debug("Receive Internal::NavigationDeviationError");
  if (const auto request = session_.requests().close({OpenRequest::Reroute}))
    fail(*request, codeOf(error.getNavError()), textOf(error.getNavError()));
  else
    ServiceLog::error("No matched request for the response: Internal:::NavigationDeviationError");
}

// ---- Cancels. The data layer hears them itself, but knows a request without an id by one of ours.

// A cancel counts when it has an id, whichever that is, unless we sent it.
template <typename Cancel>
void NavigationService::withdraw(const Cancel& cancel, OpenRequest::Kind kind) {
  if (session_.requests().isOurs(cancel.getRequestId())) return;
  debug("Receive Client::", cancel.getClassName(),
        " requestId=", cancel.hasRequestId() ? std::to_string(cancel.getRequestId()) : "none");
  if (!cancel.hasRequestId()) return;
  for (const OpenRequest& request : session_.cancel(kind)) {
    EventManager::EventMetadata seenByBus;  // so it isn't sent to the host
    if (request.id != request.hostId) broadcast(Cancel().setRequestId(request.id), seenByBus);
  }
}

void NavigationService::handle(const Public::CancelRoutePlanRequest& cancel) {
  withdraw(cancel, OpenRequest::RoutePlan);
}

void NavigationService::handle(const Public::CancelStartNavigationRequest& cancel) {
  withdraw(cancel, OpenRequest::StartNavigation);
}

void NavigationService::handle(const Public::CancelNavigateUsingRouteRequest& cancel) {
  withdraw(cancel, OpenRequest::UsingRoute);
}

void NavigationService::handle(const Public::CancelAvoidIncidentAheadRequest& cancel) {
  withdraw(cancel, OpenRequest::AvoidIncident);
}

// ---- Stops

// The stop doesn't wait for its response to come round: the host's next start may be before it.
void NavigationService::handle(const Public::StopNavigationRequest&) {
  debug("Receive Client::StopNavigationRequest");
  {
    const std::lock_guard lock(m_routeResponseMutex);  // no route is announced after the response
    ++hostStops_;
  }
  session_.refuseRoutes();
  ++ownStopResponses_;
  broadcast(Public::StopNavigationResponse());
  debug("Send Client::StopNavigationResponse");
  endSession();
}

// A host may stop by sending the response itself.
void NavigationService::handle(const Public::StopNavigationResponse&) {
  debug("Receive Client::StopNavigationResponse");
  if (ownStopResponses_ > 0) {
    --ownStopResponses_;
    return;
  }
  ++hostStops_;
  endSession();
}

void NavigationService::endSession() {
  StopNavigation(true);
  sessionIds_.ClearNavSessionId();
  m_navAgent->UpdateNavSessionId(NavSessionIds::none);
  session_.setPlansNavSessionId(NavSessionIds::none);
}

void NavigationService::ClearMemory() {
  StopNavigation(false);
  m_reroutedRouteId = -1;
}

void NavigationService::StopNavigation(bool stoppedByUser) {
  {
    const std::lock_guard lock(m_routeResponseMutex);
    endTrip(!stoppedByUser);
    m_navAgent->StopNavigation();
    trafficAlerts_->engine().Stop();
  }
  const std::vector<OpenRequest> unanswered = session_.stop();
  if (!stoppedByUser)
    for (const OpenRequest& request : unanswered)
      sendError(request, Public::NAVIGATION_ERROR_CODE_FAILED);
  m_requestingEdges = false;
}

}  // namespace Qz::Navigation
