#include "navigation/session/TripSession.h"

#include <algorithm>

#include "navigation/session/NavSessionIds.h"

namespace Qz::Navigation {

using DerUvo::Events::NavigationParameters;

namespace {

// What a request makes of the state while it is open, and what is left when it brings nothing.
struct Course {
  TripSession::SessionState whileOpen, afterwards;
};

std::optional<Course> courseOf(OpenRequest::Kind kind) {
  switch (kind) {
    case OpenRequest::RoutePlan:
      return Course{TripSession::SessionPlanningRoute, TripSession::SessionIdle};
    case OpenRequest::StartNavigation:
      return Course{TripSession::SessionStartingNavigation, TripSession::SessionIdle};
    case OpenRequest::UsingRoute:
    case OpenRequest::Summary:
      return Course{TripSession::SessionRequestingRoute, TripSession::SessionRouteReady};
    default:
      return std::nullopt;
  }
}

bool continuesTrip(OpenRequest::Kind kind) { return !courseOf(kind); }

bool lists(const Trip& trip, const std::string& routeName) {
  return std::ranges::count(trip.routes, routeName) > 0;
}

}  // namespace

// ---- The host asks

bool TripSession::open(OpenRequest& request) {
  if (!m_requests.open(request)) return false;
  m_sessionState = courseOf(request.kind)->whileOpen;
  m_useStaticRoute = request.kind == OpenRequest::Summary;
  return true;
}

bool TripSession::begin(OpenRequest& request, const NavigationParameters& trip) {
  request.trip = {.navSessionId = NavSessionIds::none};
  request.trip.parameters.copyFrom(trip);
  if (!open(request)) return false;
  m_planned = request.trip;
  m_navSessionId = NavSessionIds::none;
  if (!m_hasRoute) setFollowed(request.trip);
  m_sessionActive = true;
  return true;
}

bool TripSession::choose(OpenRequest& request, const std::string& routeName, bool isHeld) {
  request.trip = tripOf(routeName, isHeld);
  return open(request);
}

void TripSession::look(OpenRequest& request, const std::string& routeName) {
  request.trip = tripOf(routeName, false);
  open(request);
}

Trip TripSession::tripOf(const std::string& routeName, bool isHeld) const {
  if (lists(m_planned, routeName)) return m_planned;
  if (m_hasRoute && (isHeld || lists(m_followed, routeName))) return m_followed;
  return {m_planned.parameters, m_navSessionId, m_planned.routes};
}

void TripSession::setFollowed(const Trip& trip) {
  m_followed = trip;
  m_followedTrip.Set(trip.parameters);
}

// ---- The data layer answers

void TripSession::planned(const OpenRequest& request, const std::vector<std::string>& routeNames) {
  m_sessionState = SessionRouteReady;
  m_planned = request.trip;
  m_planned.routes = routeNames;
}

void TripSession::offered(const std::vector<std::string>& routeNames) {
  for (const std::string& name : routeNames) {
    std::erase(m_planned.routes, name);
    if (!lists(m_followed, name)) m_followed.routes.push_back(name);
  }
}

TripSession::Followed TripSession::follow(const std::optional<OpenRequest>& request,
                                          bool isNewRoute) {
  const bool isForSummary = request ? request->kind == OpenRequest::Summary : m_useStaticRoute;
  if (request && !continuesTrip(request->kind)) {
    setFollowed(request->trip);
    if (m_planned.routes == m_followed.routes) m_planned.routes.clear();
  }
  Followed result{.isStatic = isForSummary || m_followedTrip.Get().getIsStaticNavigation()};
  // What was asked for before the host chose this route must not take its place.
  if (request && !isForSummary && request->kind != OpenRequest::Reroute) {
    m_requests.abandon({OpenRequest::Reroute});
    result.outdated = m_requests.abandon({OpenRequest::Summary});
  }
  if (isNewRoute) {
    m_sessionState = SessionNavigating;
    m_hasRoute = true;
    m_isDriving = !result.isStatic;
    if (m_isDriving) m_useStaticRoute = false;
  }
  return result;
}

void TripSession::fail(const OpenRequest& request) {
  m_requests.close({request.kind}, request.id);
  if (const auto course = courseOf(request.kind)) m_sessionState = course->afterwards;
}

// ---- It ends

std::vector<OpenRequest> TripSession::cancel(OpenRequest::Kind kind) {
  std::vector<OpenRequest> cancelled = m_requests.abandon({kind});
  const auto course = courseOf(kind);
  if (!course || m_sessionState != course->whileOpen) return cancelled;
  m_sessionState = course->afterwards;
  // The session ends with the request that opened it, unless a drive or another request needs it.
  if (m_sessionState == SessionIdle) m_sessionActive = m_hasRoute || !m_requests.isEmpty();
  return cancelled;
}

std::vector<OpenRequest> TripSession::stop() {
  m_requests.abandon({OpenRequest::Reroute});
  std::vector<OpenRequest> unanswered = m_requests.abandon(
      {OpenRequest::RoutePlan, OpenRequest::StartNavigation, OpenRequest::UsingRoute,
       OpenRequest::AvoidIncident, OpenRequest::Summary});
  m_planned = {};
  setFollowed({});
  m_sessionState = SessionIdle;
  m_hasRoute = m_isDriving = m_useStaticRoute = false;
  return unanswered;
}

bool TripSession::isStaticRoute() const {
  return (m_useStaticRoute && m_sessionState != SessionRouteReady) ||
         m_planned.parameters.getIsStaticNavigation();
}

}  // namespace Qz::Navigation
